// What a total station measured, with its instruments and set-ups, and what applications made of
// it, through their handles.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <tuple>
#include <vector>

#include "interface/handle_rules.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

/// A measurement with these two values; the others don't matter here.
SDI::ZNTMeasDataC measured(double time, std::uint32_t status) {
  // Time is the second argument and status the last but one. They are told from the zeros by
  // position alone, so a parameter added to the constructor could shift them without a compile
  // error.
  return SDI::ZNTMeasDataC(new ZNTMeasDataC(L"prism", time, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
                                            0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, status, 0));
}

class Measurements : public HandleRulesTest {
protected:
  /// Another point in the job; within a transaction.
  DbTechnicalPointC* newPoint(const wchar_t* id) {
    // The id belongs to an abstract point, which the handle's own creation function isn't given.
    // It is therefore created in the object layer, in the same database, and attached through the
    // implementation.
    auto* const point = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    point->GetImpl()->setAbstractPoint(
        d_RefC<AbstractPointC>(createObject<AbstractPointC>(job->database.GetImpl(), id)));
    return point;
  }
};

}  // namespace

// The classes come in order of dependency: the instrument before the calibration and the set-up
// that refer to it, and all of these before the measurement. A block moved up could ask
// first<...>() for an object that doesn't exist yet.
TEST_F(Measurements, KeepTheirAttributes) {
  using Info = DbInstrumentInfoC;
  const SDI::InstrumentInfoDataC instrument(new InstrumentInfoDataC(
      L"Station", 1, "type", "family", "serial", "distance", 0.5F, 1, 2, 3, 4));
  expectKept<InstrumentInfoFamily>(
      &Info::CreateInstrumentInfo,
      {data(&Info::SetInstrumentInfoData, &Info::GetInstrumentInfoData, instrument,
            &InstrumentInfoDataC::getTargetSearchFwVersion),
       value(&Info::SetInstrumentGroup, &Info::GetInstrumentGroup, 3)});

  using Calibration = DbZNTCalibrationC;
  // The eight numbers all differ, so a getter that read a neighbouring field would return a
  // different value.
  expectKept<ZNTCalibrationFamily>(
      &Calibration::CreateZNTCalibration,
      {data(&Calibration::SetZNTCalibrationData, &Calibration::GetZNTCalibrationData,
            SDI::ZNTCalibrationDataC(new ZNTCalibrationDataC(1, 2, 3, 4, 5, 6, 7, 8)),
            &ZNTCalibrationDataC::getVerticalLKRError),
       reference(&Calibration::SetInstrumentInfo, &Calibration::GetInstrumentInfo,
                 first<InstrumentInfoFamily>())});

  using Correction = DbZNTCorrectionC;
  expectKept<ZNTCorrectionFamily>(
      &Correction::CreateZNTCorrection,
      {data(&Correction::SetZNTCorrectionData, &Correction::GetZNTCorrectionData,
            SDI::ZNTCorrectionDataC(
                new ZNTCorrectionDataC(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13)),
            &ZNTCorrectionDataC::getCorrectionFlag),
       value(&Correction::SetModificationTime, &Correction::GetModificationTime, 57484.5)});

  // The set-up below has three references to technical points, and first<TechnicalPointFamily>()
  // needs a committed one to find.
  commit([&] { newPoint(L"P"); });
  using Setup = DbZNTInstrumentSetupC;
  expectKept<ZNTInstrumentSetupFamily>(
      &Setup::CreateZNTInstrumentSetup,
      {data(&Setup::SetZNTSetupData, &Setup::GetZNTSetupData,
            SDI::ZNTSetupDataC(new ZNTSetupDataC(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13)),
            &ZNTSetupDataC::getInstrHeightSource),
       value(&Setup::SetModificationTime, &Setup::GetModificationTime, 57484.5),
       reference(&Setup::SetStationTechPoint, &Setup::GetStationTechPoint,
                 first<TechnicalPointFamily>()),
       reference(&Setup::SetSourceStationTechPoint, &Setup::GetSourceStationTechPoint,
                 first<TechnicalPointFamily>()),
       reference(&Setup::SetBackSideTechPoint, &Setup::GetBackSideTechPoint,
                 first<TechnicalPointFamily>()),
       reference(&Setup::SetInstrumentInfo, &Setup::GetInstrumentInfo,
                 first<InstrumentInfoFamily>())});

  // Both the measurement and the point result below refer to an application, so one has to be
  // stored first.
  commit([&] { DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Day"); });
  using Measurement = DbZNTMeasurementC;
  expectKept<ZNTMeasurementFamily>(
      &Measurement::CreateZNTMeasurement,
      {reference(&Measurement::SetResultTechPoint, &Measurement::GetResultTechPoint,
                 first<TechnicalPointFamily>()),
       reference(&Measurement::SetZNTInstrumentSetup, &Measurement::GetZNTInstrumentSetup,
                 first<ZNTInstrumentSetupFamily>()),
       reference(&Measurement::SetZNTCalibration, &Measurement::GetZNTCalibration,
                 first<ZNTCalibrationFamily>()),
       reference(&Measurement::SetApplication, &Measurement::GetApplication,
                 first<ApplicationFamily>()),
       reference(&Measurement::SetZNTCorrection, &Measurement::GetZNTCorrection,
                 first<ZNTCorrectionFamily>()),
       data(&Measurement::SetZNTMeasData, &Measurement::GetZNTMeasData, measured(57484.5, 2),
            &ZNTMeasDataC::getTimeStamp),
       value(&Measurement::SetMeasurementPurpose, &Measurement::GetMeasurementPurpose, 255),
       result(&Measurement::GetMeasurementResult, &Measurement::PeekMeasurementResult,
              &Measurement::SetMeasurementResult)});
  // Assignment compiles but isn't a way to duplicate a measurement: the purpose of the target
  // stays 0 although the source holds 2.
  Measurement one, other;
  other.SetMeasurementPurpose(2);
  one = other;  // copies nothing
  EXPECT_EQ(one.GetMeasurementPurpose(), 0u);

  using Result = DbPointResultC;
  // A role name may have up to 16 characters, and the filter test further down relies on the same
  // limit. The sequence number uses all four bytes, so a field of 16 bits would show up by
  // returning 0x5678.
  expectKept<PointResultFamily>(
      &Result::CreatePointResult,
      {text(16, &Result::SetRoleName, &Result::GetRoleName),
       value(&Result::SetTimeStamp, &Result::GetTimeStamp, 57484.5),
       value(&Result::SetSequenceNumber, &Result::GetSequenceNumber, 0x12345678),
       reference(&Result::SetTechnicalPoint, &Result::GetTechnicalPoint,
                 first<TechnicalPointFamily>()),
       reference(&Result::SetApplication, &Result::GetApplication, first<ApplicationFamily>()),
       flags(&Result::ModifyPointResultFlag, &Result::GetPointResultFlag),
       result(&Result::GetGenericPointResData, &Result::PeekGenericPointResData,
              &Result::SetGenericPointResData)});
}

namespace {

/// The queries for one class in a job that is open, each against a plain loop over all objects.
template <class Family>
class Queries {
public:
  using Object = typename Family::Object;
  using Filter = typename Family::Filter;
  using Iterator = typename Family::Iterator;
  using Test = std::function<bool(const Object&)>;
  using GetSet = const typename Family::Set* (DbApplicationC::*)() const;

  // The getter is passed as a pointer to a member of DbApplicationC, so the same checks serve both
  // GetZNTMeasurementSet and GetPointResultSet.
  Queries(const DbDatabaseC& database, GetSet getSet) : database_(database), getSet_(getSet) {}

  /// Also for a copy of the filter and for a list of it.
  void expect(Filter& filter, const Test& test) const {
    // The clone comes back as the base class and is owned here. If it had the wrong class, the
    // dynamic_cast below would give null, which selects everything, and the comparison would fail
    // for a test that rejects some object.
    const std::unique_ptr<DbAnyFilterC> clone(filter.Clone());
    // With a single entry it makes no difference how the list combines its filters, so it must
    // find just what the filter finds.
    typename Family::FilterList list(true);
    list.AppendFilter(&filter);
    for (const Filter* each :
         {&filter, dynamic_cast<Filter*>(clone.get()), static_cast<Filter*>(&list)}) {
      expectFound(each, test);
    }
  }
  void expectAll() const {
    // A null filter stands for no restriction. It also makes expectFound check the set functions
    // that take no filter.
    expectFound(nullptr, [](const Object&) { return true; });
  }
  /// The criterion sorts by these keys.
  template <class Key>
  void expectOrder(std::uint32_t criterion, Key key) const {
    // The same expectations run for several criteria, so a failure message has to name the one in
    // use.
    SCOPED_TRACE(criterion);
    for (const SortorderEnumT order : {SO_Ascending, SO_Descending}) {
      const typename Family::SortCriterion sorting(order, criterion);
      Iterator iterator;
      extent().Select(nullptr, &sorting, iterator);
      auto keys = keysIn(iterator, key);
      // A result that lost elements could still be sorted, so the size is compared too. Sorting
      // results by technical point, for example, must return all 60 and not just the 45 that have
      // a point.
      EXPECT_EQ(keys.size(), extent().Cardinality());
      // A descending result read backwards must ascend, so one check serves both orders: 3, 3, 1
      // becomes 1, 3, 3. Equal keys may come in any order among themselves.
      if (order == SO_Descending) {
        std::ranges::reverse(keys);
      }
      EXPECT_TRUE(std::ranges::is_sorted(keys));
    }
  }
  /// What belongs to an application comes in the order of these keys.
  template <class Key>
  void expectOrderInSets(Key key) const {
    // No sort criterion is passed to Select here, so the order has to come from the set itself.
    for (DbApplicationC* const application : applications()) {
      Iterator iterator;
      (application->*getSet_)()->Select(nullptr, nullptr, iterator);
      EXPECT_TRUE(std::ranges::is_sorted(keysIn(iterator, key)));
    }
  }
  std::uint32_t errorWith(const Filter& filter) const {
    // The filter is built by the caller, outside errorOf. An exception from its constructor would
    // thus fail the test, and only an error raised by the query counts.
    return errorOf([&] { extent().Count(&filter); });
  }

  // The pointers are kept after the references from GetElement are gone. The test uses them only
  // while its transaction is open.
  std::vector<DbApplicationC*> applications() const {
    std::vector<DbApplicationC*> found;
    DbApplicationIteratorC iterator;
    DbApplicationExtentC(&database_).SetupIterator(nullptr, iterator);
    for (; iterator.Not_done(); iterator.Advance()) {
      found.push_back(iterator.GetElement().Ptr());
    }
    return found;
  }

private:
  typename Family::Extent extent() const { return typename Family::Extent(&database_); }

  template <class Key>
  static auto keysIn(Iterator& iterator, Key key) {
    // The element type follows from the key function, so a key can be a number, a pair or a tuple.
    // Pairs and tuples compare their first parts first, which is how an order by application and
    // then by time is checked. The function must return a value, as a vector cannot hold
    // references.
    std::vector<decltype(key(std::declval<const Object&>()))> keys;
    for (; iterator.Not_done(); iterator.Advance()) {
      keys.push_back(key(*iterator.GetElement().Ptr()));
    }
    return keys;
  }

  static std::vector<std::uint32_t> numbersIn(Iterator& iterator, const Test& test) {
    std::vector<std::uint32_t> numbers;
    // This runs the iterator to its end, so it has to be reset or set up again before another
    // pass.
    for (; iterator.Not_done(); iterator.Advance()) {
      if (const auto element = iterator.GetElement(); test(*element.Ptr())) {
        numbers.push_back(element->GetUniqueId());
      }
    }
    // Sorting makes two results comparable whatever order they came in. Duplicates stay, so an
    // object delivered twice makes the comparison fail.
    std::ranges::sort(numbers);
    return numbers;
  }

  // The expected numbers come from walking all objects and applying the test in plain code.
  // Select, Count, ExistsElement and SelectElement of the extent must agree with them, and then
  // the set of each application must agree with the part that belongs to it.
  void expectFound(const Filter* filter, const Test& test) const {
    // What a query selected is collected unfiltered. Applying the test again would hide objects
    // that the query should have left out.
    const Test every = [](const Object&) { return true; };
    Iterator all, selected;
    extent().SetupIterator(nullptr, all);
    extent().Select(filter, nullptr, selected);
    const auto expected = numbersIn(all, test);
    EXPECT_EQ(numbersIn(selected, every), expected);
    EXPECT_EQ(extent().Count(filter), expected.size());
    EXPECT_EQ(extent().ExistsElement(filter), !expected.empty());
    EXPECT_EQ(extent().SelectElement(filter).IsNull(), expected.empty());
    for (DbApplicationC* const application : applications()) {
      const auto& set = *(application->*getSet_)();
      EXPECT_EQ(set.GetParent(), application);
      // The earlier pass has used up this iterator. Without the reset the expected numbers would
      // be empty for every application.
      all.Reset();
      // Membership is decided by comparing addresses, so GetApplication must lead to the same
      // object that the application iterator delivered.
      const auto ofApplication = numbersIn(all, [&](const Object& object) {
        return object.GetApplication().Ptr() == application && test(object);
      });
      set.Select(filter, nullptr, selected);
      EXPECT_EQ(numbersIn(selected, every), ofApplication);
      EXPECT_EQ(set.Count(filter), ofApplication.size());
      // SetupIterator, Cardinality and IsEmpty see the whole set, so their answers match the
      // expected numbers only when nothing is filtered.
      if (!filter) {
        set.SetupIterator(nullptr, selected);
        EXPECT_EQ(numbersIn(selected, every), ofApplication);
        EXPECT_EQ(set.Cardinality(), ofApplication.size());
        EXPECT_EQ(set.IsEmpty(), ofApplication.empty());
      }
    }
  }

  // This is a reference because a database cannot be copied, so the database must outlive the
  // queries.
  const DbDatabaseC& database_;
  GetSet getSet_;
};

}  // namespace

// All data is derived from a running index with different periods, so that applications, points,
// states and roles mix. The job is reopened before the queries, and they are then compared with
// plain loops over the same objects.
TEST_F(Measurements, AreFoundByFiltersAndApplications) {
  commit([&] {
    DbApplicationC* const applications[] = {DbApplicationC::CreateApplication(&job->database),
                                            DbApplicationC::CreateApplication(&job->database)};
    applications[0]->SetApplId(L"A");
    applications[1]->SetApplId(L"B");
    DbTechnicalPointC* const points[] = {newPoint(L"1"), newPoint(L"2"), newPoint(L"3")};
    const DbZNTCorrectionRefC correction(DbZNTCorrectionC::CreateZNTCorrection(&job->database));
    const DbInstrumentInfoRefC instrument(DbInstrumentInfoC::CreateInstrumentInfo(&job->database));
    const DbZNTCalibrationRefC calibration(DbZNTCalibrationC::CreateZNTCalibration(&job->database));
    calibration->SetInstrumentInfo(instrument);
    const DbZNTInstrumentSetupRefC setup(
        DbZNTInstrumentSetupC::CreateZNTInstrumentSetup(&job->database));
    setup->SetStationTechPoint(points[0]);
    setup->SetInstrumentInfo(instrument);
    // The last two values share no bit and together fill 16 bits. 0x8019 contains 1, 8 and 0x8000,
    // which the filter refuses in a mask, so a stored status may hold bits that cannot be asked
    // for.
    const std::uint32_t states[] = {0, 2, 4, 6, 0x4000, 0x7FE6, 0x8019};
    // The names are near misses of each other, by a prefix, a longer ending or the case of a
    // letter, so a comparison that isn't exact finds too much.
    const char* const roles[] = {"R", "Role", "role", "Roles", "S"};
    for (int i = 0; i < 60; ++i) {
      auto* const measurement = DbZNTMeasurementC::CreateZNTMeasurement(&job->database);
      measurement->SetApplication(applications[i % 2]);
      // Dividing by 2 first keeps the point independent of the application: in every six steps
      // both applications meet all three points, which makes ten measurements for each pair.
      measurement->SetResultTechPoint(points[i / 2 % 3]);
      measurement->SetZNTInstrumentSetup(setup);
      measurement->SetZNTCalibration(calibration);
      measurement->SetZNTCorrection(correction);
      // As 7 and 60 have no common factor, the times are 0 to 59, each once, but not in order of
      // creation: index 8 gives 56 and index 9 gives 3. An order by id therefore cannot pass for
      // an order by time.
      measurement->SetZNTMeasData(measured(i * 7 % 60, states[i % 7]));
      auto* const result = DbPointResultC::CreatePointResult(&job->database);
      result->SetApplication(applications[i % 2]);
      result->SetRoleName(roles[i % 5]);
      result->SetSequenceNumber(static_cast<std::uint32_t>(i * 7 % 60));
      // The factor 11 also yields each value once but in another sequence than the 7 above, so
      // sorting by time and by sequence number can be told apart.
      result->SetTimeStamp(i * 11 % 60);
      // Every fourth result has no point, 15 in all, to show how queries treat a null reference.
      // The condition also keeps the index within the three points.
      result->SetTechnicalPoint(i % 4 == 3 ? nullptr : points[i % 4]);
      // The flags run through 0 to 3, which are all combinations of two bits.
      result->ModifyPointResultFlag(static_cast<std::uint16_t>(i % 4), 0);
    }
  });
  // After this the queries work on what was stored, not on the handles that were just filled.
  reopen();
  DbTransactionC transaction;
  transaction.Begin();

  const Queries<ZNTMeasurementFamily> measurements(job->database,
                                                   &DbApplicationC::GetZNTMeasurementSet);
  using Measurement = DbZNTMeasurementC;
  const auto taken = [](const Measurement& m) {
    return std::pair(m.GetApplication()->GetUniqueId(),
                     m.GetZNTMeasData().GetImpl()->getTimeStamp());
  };
  measurements.expectAll();
  measurements.expectOrder(Measurement::SC_ID,
                           [](const Measurement& m) { return m.GetUniqueId(); });
  // The reference is followed without a null check, which works because every measurement above
  // was given a point. Results need the check further down.
  measurements.expectOrder(Measurement::SC_RESULT_TECH_POINT, [](const Measurement& m) {
    return m.GetResultTechPoint()->GetUniqueId();
  });
  measurements.expectOrder(Measurement::SC_APPLICATION_TIME, taken);
  measurements.expectOrderInSets(taken);
  DbZNTMeasStatusFilterC state;
  // All positive bits must be set and no negative bit may be. With 2 and 4, for instance, only the
  // state 2 passes, since 6 and 0x7FE6 contain the 4 as well; that leaves nine of the 60
  // measurements.
  for (const auto& [positive, negative] :
       {std::pair(0u, 0u), {2u, 0u}, {6u, 0u}, {0u, 0x4000u}, {2u, 4u}, {0x7FE6u, 0u}}) {
    state.SetPositiveMask(positive);
    state.SetNegativeMask(negative);
    EXPECT_EQ(state.GetPositiveMask(), positive);
    EXPECT_EQ(state.GetNegativeMask(), negative);
    measurements.expect(state, [=](const Measurement& m) {
      const std::uint32_t status = m.GetZNTMeasData().GetImpl()->getMeasurementStatus();
      return (status & positive) == positive && (status & negative) == 0;
    });
  }
  for (const std::uint32_t unknown : {1u, 8u, 0x8000u}) {
    EXPECT_EQ(measurements.errorWith(DbZNTMeasStatusFilterC(unknown)), ERR_Invalid_Enum_Value);
    EXPECT_EQ(measurements.errorWith(DbZNTMeasStatusFilterC(0, unknown)), ERR_Invalid_Enum_Value);
  }
  // A filter whose reference is null doesn't restrict anything, so it finds all measurements and
  // not those without a point.
  DbZNTMeasTechPointFilterC ofPoint{DbTechnicalPointRefC()};
  measurements.expect(ofPoint, [](const Measurement&) { return true; });
  // Any point will do here, because the expectation below is computed from the one that was
  // delivered.
  const DbTechnicalPointRefC point = DbTechnicalPointExtentC(&job->database).SelectElement(nullptr);
  ofPoint.SetTechPointRef(point);
  EXPECT_EQ(ofPoint.GetTechPointRef().Ptr(), point.Ptr());
  measurements.expect(
      ofPoint, [&](const Measurement& m) { return m.GetResultTechPoint().Ptr() == point.Ptr(); });

  const Queries<PointResultFamily> results(job->database, &DbApplicationC::GetPointResultSet);
  using Result = DbPointResultC;
  // The role name is copied into a std::string so that the texts are compared; a plain character
  // pointer in the tuple would compare addresses.
  const auto inRole = [](const Result& r) {
    return std::tuple(r.GetApplication()->GetUniqueId(), std::string(r.GetRoleName()),
                      r.GetSequenceNumber());
  };
  results.expectAll();
  results.expectOrder(Result::SC_ID, [](const Result& r) { return r.GetUniqueId(); });
  results.expectOrder(Result::SC_TECHNICAL_POINT, [](const Result& r) {
    const DbTechnicalPointRefC point = r.GetTechnicalPoint();
    // Results without a point count as 0, so they must come first in ascending order and last in
    // descending order.
    return point.IsNull() ? 0 : point->GetUniqueId();
  });
  results.expectOrder(Result::SC_APPLICATION_ROLE, inRole);
  results.expectOrder(Result::SC_APPLICATION_TIME, [](const Result& r) {
    return std::pair(r.GetApplication()->GetUniqueId(), r.GetTimeStamp());
  });
  results.expectOrderInSets(inRole);
  DbPointResStatusFilterC flags;
  // With flags from 0 to 3, the pair 1 and 2 leaves only the value 1, and the pair 0 and 3 only
  // the value 0.
  for (const auto& [positive, negative] : {std::pair(0, 0), {1, 0}, {3, 0}, {1, 2}, {0, 3}}) {
    flags.SetPositiveMask(static_cast<std::uint16_t>(positive));
    flags.SetNegativeMask(static_cast<std::uint16_t>(negative));
    EXPECT_EQ(flags.GetPositiveMask(), positive);
    EXPECT_EQ(flags.GetNegativeMask(), negative);
    results.expect(flags, [=](const Result& r) {
      return (r.GetPointResultFlag() & positive) == positive &&
             (r.GetPointResultFlag() & negative) == 0;
    });
  }
  EXPECT_EQ(results.errorWith(DbPointResStatusFilterC(4)), ERR_Invalid_Enum_Value);
  // No result has this role, so this covers the empty answer: ExistsElement is false and
  // SelectElement returns a null reference.
  DbPointResRolenameFilterC role("nobody");
  results.expect(role, [](const Result&) { return false; });
  // The empty name comes last and lifts the restriction again, so the same filter object then
  // finds every result.
  for (const char* const name : {"Role", "R", ""}) {
    role.SetRolename(name);
    EXPECT_STREQ(role.GetRolename(), name);
    results.expect(
        role, [=](const Result& r) { return *name == 0 || std::string(r.GetRoleName()) == name; });
  }
  // The text has 17 characters, one more than allowed. The refused call leaves the filter as it
  // was, with the empty name from the last round of the loop.
  EXPECT_EQ(errorOf([&] { role.SetRolename("seventeen letters"); }), ERR_Text_Too_Long);
  EXPECT_STREQ(role.GetRolename(), "");
  EXPECT_EQ(errorOf([] { DbPointResRolenameFilterC("seventeen letters"); }), ERR_Text_Too_Long);

  // What belongs to an application is also found from outside; its set has that filter already.
  DbZNTMeasParentFilterC taker{DbApplicationRefC()};
  DbPointResParentFilterC maker{DbApplicationRefC()};
  // A null parent doesn't restrict either, so all 60 objects are counted; with an application set,
  // its 30 remain.
  EXPECT_EQ(DbZNTMeasurementExtentC(&job->database).Count(&taker), 60u);
  EXPECT_EQ(DbPointResultExtentC(&job->database).Count(&maker), 60u);
  for (DbApplicationC* const application : results.applications()) {
    taker.SetParent(application);
    maker.SetParent(application);
    // A reference to a point is accepted by the compiler and refused only when the call runs. The
    // application set before it stays in place, as the next line shows.
    EXPECT_EQ(errorOf([&] { taker.SetParent(point); }), ERR_Wrong_Type);
    EXPECT_EQ(DbApplicationRefC(taker.GetParent()).Ptr(), application);
    EXPECT_EQ(maker.GetParent().Ptr(), application);
    EXPECT_EQ(DbZNTMeasurementExtentC(&job->database).Count(&taker), 30u);
    EXPECT_EQ(DbPointResultExtentC(&job->database).Count(&maker), 30u);
    // The clash is reported even though both filters name the same application, so a parent filter
    // is for the extent and not for a set.
    EXPECT_EQ(errorOf([&] { application->GetZNTMeasurementSet()->Count(&taker); }),
              ERR_Filters_Clash);
  }
  // An application that isn't in any database still has its sets. They are empty and answer
  // queries without an error, and the iterator is finished from the start.
  const DbApplicationC unstored;
  DbPointResultIteratorC nothing;
  unstored.GetPointResultSet()->Select(nullptr, nullptr, nothing);
  EXPECT_FALSE(nothing.Not_done());
  EXPECT_TRUE(unstored.GetZNTMeasurementSet()->IsEmpty());
  EXPECT_EQ(unstored.GetZNTMeasurementSet()->Cardinality(), 0u);
}
