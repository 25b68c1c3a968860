// The parameters of projections and transformations, through handles.
#include <gtest/gtest.h>

#include <memory>
#include <type_traits>
#include <typeinfo>

#include "interface/job.h"
#include "interface/stored_job.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// What is alike in projections and transformations.
auto* parametersOf(const DbProjectionC& object) {
  return object.GetProjectionParameters();
}
auto* parametersOf(const DbTransformationC& object) {
  return object.GetTransformationParameters();
}
// An overload is picked by the class of the object, so expectKept() can treat a projection and a
// transformation with the same code.
void give(DbProjectionC& object, const DbProjectionParamC* parameters) {
  object.SetProjectionParameters(parameters);
}
void give(DbTransformationC& object, const DbTransformationParamC* parameters) {
  object.SetTransformationParameters(parameters);
}
std::uint32_t kindOf(const DbProjectionParamC& parameters) {
  return parameters.GetProjectionKind();
}
std::uint32_t kindOf(const DbTransformationParamC& parameters) {
  return parameters.GetTransformationKind();
}

/// Sets a value, unless the parameters are const; tells whether they have it.
#define VALUE(NAME)                                                           \
  [](auto& parameters, int number) {                                          \
    const auto value = static_cast<decltype(parameters.Get##NAME())>(number); \
    if constexpr (requires { parameters.Set##NAME(value); }) {                \
      parameters.Set##NAME(value);                                            \
    }                                                                         \
    return parameters.Get##NAME() == value;                                   \
  }

/// Each value has a number of its own, so that none can stand in another one's place.
template <class Parameters, class... Values>
bool haveAll(Parameters& parameters, [[maybe_unused]] int first, Values... values) {
  // The fold calls the functions from left to right with first, first + 1 and so on: with first =
  // 1, FalseE gets 1, FalseN 2 and Phi0 3. The call stands before && all, so a value that fails
  // does not keep the later ones from being set. Without any values the answer is true.
  bool all = true;
  ((all = values(parameters, first++) && all), ...);
  return all;
}

struct Parameters : testing::Test {
  Storages storages;
};

/// The one object of its class in the job.
template <class Extent>
struct OnlyOne {
  // The job comes in at each call instead of being kept, so one OnlyOne serves before and after
  // reopen().
  auto in(const StoredJob& job) const { return Extent(&job.database).SelectElement(nullptr); }
};

struct StoredParameters : StoredJobTest {
  DbTransactionC transaction;

  // Kind is the class of parameters to try, kind the number they must report, and values are VALUE
  // functions in the order that gives them their numbers. The values must survive copying, being
  // given to the stored object, and reopening the job.
  template <class Kind, class Stored, class... Values>
  void expectKept(std::uint32_t kind, const Stored& stored, Values... values) {
    SCOPED_TRACE(typeid(Kind).name());
    // The second round shifts each value by one, so what the first round left in the stored object
    // cannot pass for the new values. It also gives 0 to the first value of the list.
    for (const int first : {1, 0}) {
      // The pointer is to const, so haveAll() finds no setter to call and merely compares. The
      // ASSERT leaves this lambda alone; the rest of expectKept() still runs.
      const auto expectAll = [&](const auto* parameters) {
        const auto* const found = dynamic_cast<const Kind*>(parameters);
        ASSERT_NE(found, nullptr);
        EXPECT_EQ(kindOf(*found), kind);
        EXPECT_TRUE(haveAll(*found, first, values...));
      };
      Kind made;
      EXPECT_TRUE(haveAll(made, first, values...));
      // The copies are taken in three ways before made changes below, so each must hold values of
      // its own.
      const Kind copy(made);
      Kind assigned;
      assigned = made;
      const std::unique_ptr<API::BaseC> clone(made.Clone());

      transaction.Begin();
      const auto reference = stored.in(*job);
      auto& object = *reference.Ptr();
      // The object has to copy the values: the next line changes made, and made is gone at the end
      // of the round while the object stays in the job.
      give(object, &made);
      haveAll(made, first + 1, values...);  // no business of the others
      // Null must leave the present parameters as they are, and an object given its own parameters
      // must not lose them while copying. The checks below still expect the values of line one of
      // this sequence, those given from made.
      give(object, nullptr);
      give(object, parametersOf(object));
      expectAll(&copy);
      expectAll(&assigned);
      expectAll(clone.get());
      expectAll(parametersOf(object));
      // decltype(object) is a reference, so decay_t is needed to make a real copy of the object.
      // That temporary lives until the end of the full expression, long enough for expectAll() to
      // read its parameters.
      expectAll(parametersOf(std::decay_t<decltype(object)>(object)));
      transaction.Commit();

      // Everything is looked up afresh after reopening, so the values now have to come from what
      // the transaction has stored.
      reopen();
      transaction.Begin();
      expectAll(parametersOf(*stored.in(*job).Ptr()));
      transaction.Commit();
    }
  }
};

}  // namespace

TEST_F(StoredParameters, OfProjectionsAreKept) {
  transaction.Begin();
  // The single projection is reused by all the calls below. Each of them therefore also replaces
  // the parameters of another class that the call before has left, for example kind 1 by kind 2.
  DbProjectionC::CreateProjection(&job->database)->SetName(L"P");
  transaction.Commit();
  const OnlyOne<DbProjectionExtentC> stored;
  expectKept<DbUndefinedPrjParamC>(0, stored);
  expectKept<DbTransverseMercatorPrjParamC>(1, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0),
                                            VALUE(Lambda0), VALUE(Scale0), VALUE(ZoneWidth));
  // ZoneNumber and Hemisphere are 1 and 2 in the first round, 0 and 1 in the second.
  expectKept<DbUtmPrjParamC>(2, stored, VALUE(ZoneNumber), VALUE(Hemisphere));
  expectKept<DbLambertPrjParamC>(3, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0),
                                 VALUE(Lambda0), VALUE(Phi), VALUE(Scale));
  expectKept<DbCustomizedPrjParamC>(4, stored, VALUE(CustPrjKind));
  expectKept<DbObliqueMercatorPrjParamC>(5, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0),
                                         VALUE(Lambda0), VALUE(Angle), VALUE(Scale),
                                         VALUE(AngleChoice));
  expectKept<DbCassiniSoldnerPrjParamC>(6, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0),
                                        VALUE(Lambda0));
  expectKept<DbMercatorPrjParamC>(7, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Lambda0));
  expectKept<DbLambert2PrjParamC>(8, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0),
                                  VALUE(Lambda0), VALUE(Phi1), VALUE(Phi2));
  expectKept<DbPolarStereographicPrjParamC>(9, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0),
                                            VALUE(Lambda0), VALUE(Scale));
  // Standing first, Rectify is given 1 and then 0. Further back it would get a number other than 0
  // in both rounds, which could not be told from its default of true.
  expectKept<DbRectifiedSkewedOrthoPrjParamC>(10, stored, VALUE(Rectify), VALUE(FalseE),
                                              VALUE(FalseN), VALUE(Phi0), VALUE(Lambda0),
                                              VALUE(Angle), VALUE(Scale), VALUE(AngleChoice));
  expectKept<DbDoubleStereographicPrjParamC>(11, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0),
                                             VALUE(Lambda0), VALUE(Scale));
  expectKept<DbTransverseMercatorXXPrjParamC>(
      12, stored, VALUE(FalseE), VALUE(FalseN), VALUE(Phi0), VALUE(Lambda0), VALUE(Scale0),
      VALUE(ZoneWidth), VALUE(ShiftdX), VALUE(ShiftdY), VALUE(Rotation), VALUE(Scale));
}

TEST_F(StoredParameters, OfTransformationsAreKept) {
  transaction.Begin();
  // As with projections, OnlyOne relies on there being a single transformation, which passes
  // through the kinds 0 to 6 one after the other.
  DbTransformationC::CreateTransformation(&job->database)->SetName(L"T");
  transaction.Commit();
  const OnlyOne<DbTransformationExtentC> stored;
  expectKept<DbUndefinedTrfParamC>(0, stored);
  expectKept<DbHelmert3dTrfParamC>(1, stored, VALUE(Flags), VALUE(HeightKind),
                                   VALUE(RotationOriginalX), VALUE(RotationOriginalY),
                                   VALUE(RotationOriginalZ), VALUE(ShiftdX), VALUE(ShiftdY),
                                   VALUE(ShiftdZ), VALUE(RotationX), VALUE(RotationY),
                                   VALUE(RotationZ), VALUE(Scale), VALUE(ModelKind));
  expectKept<DbHelmert2dTrfParamC>(2, stored, VALUE(Flags), VALUE(RotationOriginalX),
                                   VALUE(RotationOriginalY), VALUE(ShiftdX), VALUE(ShiftdY),
                                   VALUE(Rotation), VALUE(Scale), VALUE(ModelKind));
  expectKept<DbAffine2dTrfParamC>(3, stored, VALUE(X0), VALUE(Y0), VALUE(A0), VALUE(A1), VALUE(A2),
                                  VALUE(B0), VALUE(B1), VALUE(B2));
  expectKept<DbApprox1dTrfParamC>(4, stored, VALUE(Flags), VALUE(HeightKind), VALUE(X0), VALUE(Y0),
                                  VALUE(ParA), VALUE(ParB), VALUE(ParC));
  // HeightKind is the one value compared here; the location and height transformations take no
  // part.
  expectKept<DbHybrid3dTrfParamC>(5, stored, VALUE(HeightKind));
  // Seventeen values, so NumberPosObservations is 17 in the first round and 16 in the second.
  expectKept<DbAffineCol3dTrfParamC>(
      6, stored, VALUE(HeightKind), VALUE(X0), VALUE(Y0), VALUE(Z0), VALUE(A11), VALUE(A12),
      VALUE(A21), VALUE(A22), VALUE(A31), VALUE(A32), VALUE(Phi0), VALUE(Lambda0), VALUE(SigXY),
      VALUE(SigH), VALUE(CharDist), VALUE(NumberObservations), VALUE(NumberPosObservations));
}

TEST_F(Parameters, BeginWithTheirDefaults) {
  EXPECT_TRUE(DbRectifiedSkewedOrthoPrjParamC().GetRectify());
  EXPECT_EQ(DbCustomizedPrjParamC(5).GetCustPrjKind(), 5u);
  EXPECT_EQ(DbCustomizedPrjParamC().GetCustPrjKind(), 0u);
  // The default height kind depends on the class: 1 for this one, 2 for the three that follow.
  EXPECT_EQ(DbHelmert3dTrfParamC().GetHeightKind(), 1u);
  EXPECT_EQ(DbApprox1dTrfParamC().GetHeightKind(), 2u);
  EXPECT_EQ(DbAffineCol3dTrfParamC().GetHeightKind(), 2u);
  const DbHybrid3dTrfParamC hybrid;
  EXPECT_EQ(hybrid.GetHeightKind(), 2u);
  EXPECT_TRUE(hybrid.GetLocationTransformation().IsNull());
  EXPECT_TRUE(hybrid.GetHeightTransformation().IsNull());
}

TEST_F(Parameters, AreOfOneKindOnly) {
  const DbTransverseMercatorPrjParamC mercator;
  // A handle can be made for an object of another class. It still reports the kind of that object,
  // 1, but access to what only its own class has ends in ERR_Null_Pointer.
  const DbUtmPrjParamC wrong(objectOf(mercator));
  EXPECT_EQ(errorOf([&] { (void)wrong.GetZoneNumber(); }), ERR_Null_Pointer);
  EXPECT_EQ(wrong.GetProjectionKind(), 1u);
  DbUtmPrjParamC utm;
  EXPECT_EQ(errorOf([&] { utm = wrong; }), ERR_Null_Pointer);
  DbProjectionC projection(L"a", 0, 0, &utm);
  // The cast chooses the constructor that takes an implementation, here none at all.
  const DbUtmPrjParamC empty(static_cast<API::ImplObjectC*>(nullptr));
  EXPECT_EQ(errorOf([&] { projection.SetProjectionParameters(&empty); }), ERR_Null_Pointer);
  // The refused parameters must leave the projection as it was, with the kind 2 of utm.
  EXPECT_EQ(projection.GetProjectionKind(), 2u);
  EXPECT_EQ(DbProjectionC(L"a", 0, 0, nullptr).GetProjectionKind(), 0u);
}

// Parameters and who has them may go in any order.
TEST_F(Parameters, OutliveNobody) {
  // Held by pointers so that each can be destroyed at a chosen moment.
  auto made = std::make_unique<DbUtmPrjParamC>();
  made->SetZoneNumber(32);
  auto first = std::make_unique<DbProjectionC>(L"first", 1, 0, made.get());
  DbProjectionC second;
  second.SetProjectionParameters(first->GetProjectionParameters());
  // view is a second handle for the object of made, own one for the copy that first holds. Their
  // different fates below show that these are two objects.
  const DbUtmPrjParamC view(objectOf(*made));
  const DbUtmPrjParamC own(objectOf(*first->GetProjectionParameters()));
  made.reset();
  // A handle whose object is gone must report an error. The copy in first does not depend on made
  // and still has zone 32.
  EXPECT_EQ(errorOf([&] { (void)view.GetZoneNumber(); }), ERR_Null_Pointer);
  EXPECT_EQ(own.GetZoneNumber(), 32u);
  *first = *first;
  *first = DbProjectionC();
  // Assigning first to itself and then a default projection replaces its parameters, so own has
  // lost its object, while second keeps the copy it took earlier.
  EXPECT_EQ(errorOf([&] { (void)own.GetZoneNumber(); }), ERR_Null_Pointer);
  first.reset();
  EXPECT_EQ(second.GetProjectionKind(), 2u);
}
