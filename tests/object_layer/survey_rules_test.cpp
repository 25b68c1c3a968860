// What is particular to single classes of the survey.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

#include "object_layer/catalogue/code_instance.h"
#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/gps_reference_station.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/vector.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"
#include "object_layer/survey_queries.h"

using namespace ODM;
using namespace surveyjob::test;

// Two gates guard the type: the constructor refuses 65536, and setApplType looks at both the old
// and the new value. errorOf gives the number of the error that the call raises, and 0 where it
// raises none.
TEST(ApplicationTest, KeepsTheTypeThatItWasMadeWith) {
  EXPECT_EQ(errorOf([] { ApplicationC application(0, 65536); }), ERR_Wrong_Application_Type);
  // A change succeeds here from 0 or from 15000, and with a target between 15000 and 65535. 14999
  // can't become 15000 because the old value is below the range, and 7 can't even be set to 7
  // again.
  const struct {
    std::uint32_t from, to, error;
  } cases[] = {{0, 14999, ERR_Wrong_Application_Type},
               {0, 15000, 0},
               {0, 65535, 0},
               {0, 65536, ERR_Wrong_Application_Type},
               {14999, 15000, ERR_Wrong_Application_Type},
               {15000, 20000, 0},
               {7, 7, ERR_Wrong_Application_Type}};
  for (const auto& each : cases) {
    ApplicationC application(0, each.from);
    EXPECT_EQ(errorOf([&] { application.setApplType(each.to); }), each.error);
    // A refused change must leave the former type in place, so 14999 is still 14999 after the
    // attempt to make it 15000.
    EXPECT_EQ(application.getApplType(), each.error == 0 ? each.to : each.from);
  }
}

// With results included, the comparison is not symmetric: it goes by what the object on the left
// has. An application without settings passes over those of the other one, but one with settings
// misses them in the other.
TEST(ApplicationTest, ComparesTheResultsThatItHas) {
  ApplicationC without;
  ApplicationC with;
  // Asking for settings by name is enough to give the application some, which is why the return
  // value isn't needed.
  with.getGenericSettings("settings");
  EXPECT_TRUE(without.isEqual(with, true));
  EXPECT_FALSE(with.isEqual(without, true));
  // Now both sides have settings, but under different names, so the comparison that succeeded
  // above fails.
  without.getGenericSettings("others");
  EXPECT_FALSE(without.isEqual(with, true));
}

TEST(ApplicationTest, FindsWhatBelongsToIt) {
  MemoryStorages storages;
  teachSurveyQueries(storages);
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const application = createObject<ApplicationC>(&job.database);
  const auto addResult = [&](ApplicationC* to, double time) {
    auto* const result = createObject<PointResultC>(&job.database);
    result->setApplication(d_RefC<ApplicationC>(to));
    result->setTimeStamp(time);
  };
  // The later time is created first, so that the order by time below can't come from the order of
  // creation.
  addResult(application, 2);
  addResult(application, 1);
  // A result of another application, which must not raise the count of 2 below.
  addResult(createObject<ApplicationC>(&job.database), 3);
  EXPECT_FALSE(application->hasPointResults());  // none of them is stored
  // The queries look at what is stored, so the results are found from this checkpoint on, before
  // any commit.
  transaction.checkpoint();
  EXPECT_TRUE(application->hasPointResults());
  EXPECT_FALSE(application->hasFeatureResults());
  EXPECT_FALSE(application->hasZNTMeasurements());

  const PointResultSetC& results = application->getPointResultSet();
  EXPECT_EQ(results.cardinality(), 2U);
  const SortCriterionC<PointResultC> byTime(SO_Ascending, PointResultTypes::SC_APPLICATION_TIME);
  d_IteratorC<PointResultC> iterator;
  results.select(nullptr, &byTime, iterator);
  EXPECT_EQ(iterator.get_element()->getTimeStamp(), 1);
  // The set is already limited to its application. A second parent filter clashes with that limit,
  // even though it names the same application.
  PointResParentFilterC parent{d_RefC<ApplicationC>(application)};
  EXPECT_EQ(errorOf([&] { results.count(&parent); }), ERR_Filters_Clash);
  // A copy of an application is an object of its own to which no result refers, so its set is
  // empty while the original's has two.
  EXPECT_EQ(ApplicationC(*application).getPointResultSet().cardinality(), 0U);
}

// Set-ups and points are written after applications.
TEST(ApplicationTest, RefersToWhatIsStoredAfterIt) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  ZNTInstrumentSetupC* setup = nullptr;
  // Creates the application before its set-up and leaves the set-up in the outer variable, where
  // its identity can be read after the checkpoint.
  const auto applicationWithSetup = [&] {
    auto* const application = createObject<ApplicationC>(&job.database);
    setup = createObject<ZNTInstrumentSetupC>(&job.database);
    application->setInstrumentSetup(d_RefC<ZNTInstrumentSetupC>(setup));
    return application;
  };
  ApplicationC* const application = applicationWithSetup();
  auto* const point = createObject<TechnicalPointC>(&job.database);
  VariantC value;
  value.setTechPointRefVal(d_RefC<TechnicalPointC>(point));
  EXPECT_EQ(value.getTechPointRefVal().ptr(), point);
  // The second way to refer to a later object: the reference sits inside a variant of the
  // settings, not in a member of the application.
  application->getGenericSettings("settings")->setVariant("station", value);
  transaction.checkpoint();
  // Filling in the numbers of the set-up and the point must not leave the application modified
  // once the checkpoint is over.
  EXPECT_EQ(application->getState(), d_ObjectC::State::clean);
  const d_RefC<ApplicationC> stored(application);
  const d_ObjectC::ObjectIdC setupId = setup->getObjectId();
  const d_ObjectC::ObjectIdC pointId = point->getObjectId();
  transaction.commit();

  transaction.begin();
  EXPECT_EQ(stored->getInstrumentSetup().getObjectId(), setupId);
  // The variable still holds the point from above, so the test has to stop if the variant isn't
  // found; the comparison after it would prove nothing.
  ASSERT_TRUE(stored->peekGenericSettings()->getVariant("station", value));
  EXPECT_EQ(value.getTechPointRefVal().getObjectId(), pointId);

  applicationWithSetup();
  // The second application also needs an update after its set-up has got a number. When that
  // update fails, the insertion before it has to be taken back, which leaves the one application
  // of the first commit.
  storages.failAt("A: update");
  EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_Corrupt_Data);
  EXPECT_EQ(storages.database("A").objects[ClassTraits<ApplicationC>::id].size(), 1U);
}

TEST(MeasurementParentFilterTest, ComparesWholeIdentities) {
  MemoryStorages storages;
  MemoryJob a(storages, "A");
  MemoryJob b(storages, "B");
  // Same number and, by default use below, same class: references made for a and b then differ in
  // nothing but the database.
  const auto reference = [](const MemoryJob& job, DomainClassIDEnumT classId) {
    return d_Ref_AnyC(d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), classId, 5));
  };
  ZNTMeasurementC measurement;
  // A filter without a parent passes a measurement that has no application.
  ZNTMeasParentFilterC filter{d_Ref_AnyC()};
  EXPECT_TRUE(filter.meets_condition(&measurement));
  measurement.setApplication(d_RefC<ApplicationC>(reference(a, 3)));
  filter.setParent(reference(b, 3));
  EXPECT_FALSE(filter.meets_condition(&measurement));
  // Class 2 is not the class of applications. The refused parent must not replace the former one,
  // which the next line checks.
  EXPECT_EQ(errorOf([&] { filter.setParent(reference(a, 2)); }), ERR_Wrong_Type);
  EXPECT_EQ(filter.getParent(), reference(b, 3));

  // Neither application has been stored, so a comparison by number couldn't tell them apart. The
  // filter has to notice that they are different objects.
  const ApplicationC one, two;  // without numbers
  measurement.setApplication(d_RefC<ApplicationC>(&one));
  for (const ApplicationC* const parent : {&one, &two}) {
    filter.setParent(d_RefC<ApplicationC>(parent));
    EXPECT_EQ(filter.meets_condition(&measurement), parent == &one);
  }
}

TEST(CodeOwnersTest, HaveCodesOfTheirOwn) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const point = createObject<AbstractPointC>(&job.database);
  auto* const code = createObject<FreeCodeC>(&job.database);
  // One code for each kind of owner: a set that mixed up the owners would count 2 or 0 instead of
  // 1.
  createObject<CodeInstanceC>(&job.database)->setOwner(d_RefC<AbstractPointC>(point));
  createObject<CodeInstanceC>(&job.database)->setOwner(d_RefC<FreeCodeC>(code));
  transaction.checkpoint();
  EXPECT_EQ(point->getCodeInstanceSet().cardinality(), 1U);
  EXPECT_EQ(code->getCodeInstanceSet().cardinality(), 1U);

  AbstractPointC const copy(*point);
  // The set points back to the object that contains it. Copying and assigning must both keep that
  // pointer on the target, or the set would answer for the source.
  EXPECT_EQ(copy.getCodeInstanceSet().getOwner(), &copy);
  *point = copy;
  EXPECT_EQ(point->getCodeInstanceSet().getOwner(), point);
}

TEST(GpsReferenceStationTest, ExchangesStationData) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const station = createObject<GpsReferenceStationC>(&job.database);
  // One number carries two values: 0x102 is 1 * 256 + 2, so the exchanged data shows position type
  // 2 and antenna flag 1.
  station->setReferencePositionType(0x102);
  station->setHorizontalAntennaOffset(0.5F);
  station->setAntennaName(L"old");
  transaction.checkpoint();

  SDI::GPSRefStationDataImplC data;
  station->getStationData(data);
  EXPECT_EQ(data.positionType, 2);
  EXPECT_EQ(data.antennaMeasFlag, 1);
  EXPECT_STREQ(data.antennaName, L"old");

  // With no terminator in the array, the reader has to stop by length. The station ends up with a
  // name of 30 characters.
  std::fill(std::begin(data.antennaName), std::end(data.antennaName), L'x');  // not terminated
  data.antennaMeasFlag = 0;
  station->setStationData(data);
  EXPECT_EQ(station->getState(), d_ObjectC::State::modified);
  EXPECT_EQ(station->getAntennaName(), std::wstring(30, L'x'));
  // The flag of 0 in the data doesn't show here: the type still reads 1, and the offset is still
  // 0.5.
  EXPECT_EQ(station->getAntennaMeasType(), 1);
  EXPECT_EQ(station->getHorizontalAntennaOffset(), 0.5F);
}

TEST(VectorTest, ComparesNearlyEqualValues) {
  VectorC vector(L"v");
  vector.setHorizDistance(100);
  VectorC other(vector);
  // The next double above 100 is only about 1.4e-14 away and counts as equal, while a difference
  // of 0.001 further down does not.
  other.setHorizDistance(std::nextafter(100.0, 101.0));
  EXPECT_TRUE(vector.isEqual(other, true));
  other.setHorizDistance(100.001);
  EXPECT_FALSE(vector.isEqual(other, true));
  // Makes the distances equal again, so that the bearing alone decides the last comparison.
  other = vector;
  other.setBearing({0, 1, false, 0});
  EXPECT_FALSE(vector.isEqual(other, true));
}

// A refused object from storage frees what it was given to own.
TEST(StoredObjectsTest, AreRefusedWithTextsThatAreTooLong) {
  struct Observer : GenericResultObserverI {
    // Adds 1 for a notification of kind 1 and 0 for other kinds.
    void notify(std::uint32_t kind, GenericResultC*) override { destroyed += kind == 1; }
    int destroyed = 0;
  } observer;
  auto result = std::make_unique<GenericResultC>("", 100);
  result->setObserver(&observer);
  const d_ObjectC::ObjectIdC id;
  EXPECT_EQ(
      errorOf([&] { PointResultC(id, "12345678901234567", 0, std::move(result), 0, {}, {}, 0); }),
      ERR_Text_Too_Long);
  // The 17 characters make the constructor raise after the result was handed over. The variable
  // result is still in scope here, so a count of 1 means that the constructor's side freed it, and
  // did so once.
  EXPECT_EQ(observer.destroyed, 1);
}
