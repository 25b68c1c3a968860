// The walk over an application's items and the field log, as sequences of items.
#include <gtest/gtest.h>

#include <string>

#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "object_layer/survey/all_iterator.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/mixed_log.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"
#include "object_layer/survey_queries.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Shared ground for the walks and the log: a database in memory that knows the survey's queries,
// and a transaction that is open before a derived fixture creates its members. The order of the
// members matters, since the job is built on the storages and the transaction is destroyed before
// both.
struct SurveyTest : testing::Test {
  SurveyTest() {
    teachSurveyQueries(storages);
    transaction.begin();
  }

  template <class T>
  T* create() {
    return createObject<T>(&job.database);
  }

  MemoryStorages storages;
  MemoryJob job{storages};
  d_TransactionC transaction;
};

struct AllIteratorTest : SurveyTest {
  // Gives the item its time and ties it to the fixture's application. Free codes name their
  // application through a different setter, hence the choice at compile time.
  template <class T>
  T* createItem(double time) {
    T* const item = create<T>();
    item->setTimeStamp(time);
    if constexpr (std::is_same_v<T, FreeCodeC>) {
      item->setCreatorApplication(d_RefC<ApplicationC>(application));
    } else {
      item->setApplication(d_RefC<ApplicationC>(application));
    }
    return item;
  }
  // The time is passed inside the measurement data, as its second argument. Each of the three
  // pointers may be null, which leaves the measurement without that companion.
  ZNTMeasurementC* createMeasurement(double time, ZNTInstrumentSetupC* setup,
                                     ZNTCalibrationC* calibration, ZNTCorrectionC* correction) {
    ZNTMeasurementC* const measurement = create<ZNTMeasurementC>();
    measurement->setApplication(d_RefC<ApplicationC>(application));
    measurement->setZNTMeasData(ZNTMeasDataC(L"", time, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
                                             0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0));
    measurement->setZNTInstrumentSetup(d_RefC<ZNTInstrumentSetupC>(setup));
    measurement->setZNTCalibration(d_RefC<ZNTCalibrationC>(calibration));
    measurement->setZNTCorrection(d_RefC<ZNTCorrectionC>(correction));
    return measurement;
  }
  template <class T>
  T* createWith(InstrumentInfoC* instrument) {
    T* const object = create<T>();
    object->setInstrumentInfo(d_RefC<InstrumentInfoC>(instrument));
    return object;
  }

  // The types of the items from here on.
  static std::string rest(AllIteratorC& walk) {
    // Each type is a single digit, so one character stands for one item. The walk is used up
    // afterwards.
    std::string types;
    for (; walk.not_done(); walk.advance()) {
      types += std::to_string(walk.getTypeOfCurrentItem());
    }
    return types;
  }
  // Walks over all items of the application except the types in the mask. Bit n - 1 leaves out
  // type n: 0x10 drops the measurements, which are type 5.
  std::string walkWithout(std::uint32_t mask) {
    AllIteratorC walk;
    application->selectAllRelatedItems(walk, mask, nullptr);
    return rest(walk);
  }

  // Runs after the base constructor, so the transaction that createObject works in has already
  // begun.
  ApplicationC* application = create<ApplicationC>();
};

}  // namespace

// Instruments, set-ups, calibrations and corrections are items of types 1 to 4. They appear ahead
// of a measurement when they differ from what was given before.
TEST_F(AllIteratorTest, GivesWhatChangedBeforeEachMeasurement) {
  auto* const ownInstrument = create<InstrumentInfoC>();
  auto* const setup = createWith<ZNTInstrumentSetupC>(ownInstrument);
  auto* const otherSetup = createWith<ZNTInstrumentSetupC>(create<InstrumentInfoC>());
  auto* const calibration = createWith<ZNTCalibrationC>(ownInstrument);
  auto* const otherCalibration = createWith<ZNTCalibrationC>(create<InstrumentInfoC>());
  auto* const correction = create<ZNTCorrectionC>();
  application->setInstrumentInfo(d_RefC<InstrumentInfoC>(ownInstrument));
  application->setInstrumentSetup(d_RefC<ZNTInstrumentSetupC>(setup));
  // The application's own instrument and set-up open the walk as "12". This measurement adds
  // calibration and correction, "345"; the calibration's instrument is the one already given. The
  // second measurement changes nothing and gives just "5".
  createMeasurement(1, setup, calibration, correction);
  createMeasurement(2, setup, calibration, correction);
  // The other set-up brings its instrument, "125". A missing correction gives no item, and it
  // doesn't make the walk forget the former one either.
  createMeasurement(3, otherSetup, calibration, nullptr);
  // Set-up and calibration both change, each with a different instrument, hence the two 1s in
  // "11235". The correction is the one given before the first measurement, so no 4 appears.
  createMeasurement(4, setup, otherCalibration, correction);
  transaction.checkpoint();

  // Leaving out a type removes its digit and nothing else. With 0x10 the measurements vanish, but
  // the items that they bring still come: "1123" for the fourth.
  const struct {
    std::uint32_t excluded;
    std::string items;  // with each measurement what comes before it
  } cases[] = {
      {0, std::string("12") + "345" + "5" + "125" + "11235"},
      {0x01, std::string("2") + "345" + "5" + "25" + "235"},
      {0x02, std::string("1") + "345" + "5" + "15" + "1135"},
      {0x04, std::string("12") + "45" + "5" + "125" + "1125"},
      {0x08, std::string("12") + "35" + "5" + "125" + "11235"},
      {0x10, std::string("12") + "34" + "" + "12" + "1123"},
      {0xFF, ""},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(walkWithout(each.excluded), each.items) << each.excluded;
  }

  AllIteratorC walk;
  application->selectAllRelatedItems(walk, 0x02, nullptr);
  EXPECT_EQ(rest(walk), cases[2].items);
  // Back to the first item, with the same exclusion still in force.
  walk.reset();
  while (walk.getTypeOfCurrentItem() != AllIteratorTypes::IT_ZNT_Measurement) {
    walk.advance();
  }
  // Goes from the first measurement to the second, before which nothing changed.
  walk.advance();
  walk.advance();  // the instrument of the other set-up, which is excluded and current
  // An excluded set-up isn't given as an item, yet the walk keeps track of it, so a caller can
  // still ask which one applies.
  EXPECT_EQ(walk.getCurrentZNTInstrumentSetup(), d_RefC<ZNTInstrumentSetupC>(otherSetup));
  application->selectAllRelatedItems(walk, 0x01, nullptr);
  // Masks add up when the same walk is selected again: 0x02 from before and 0x01 now make 0x03.
  EXPECT_EQ(walk.getExcludeMask(), 0x03U);
}

// Measurements, point results, free codes and feature results are types 5 to 8. Items of the same
// time come in the order of their types, so "76" for times 0 and 1 is followed by "5678" for time
// 2.
TEST_F(AllIteratorTest, MergesFourStreamsByTime) {
  createMeasurement(2, nullptr, nullptr, nullptr);
  createItem<PointResultC>(2);
  createItem<PointResultC>(1);
  createItem<FreeCodeC>(0);
  createItem<FreeCodeC>(2);
  createItem<FeatureResultC>(2);
  create<FreeCodeC>()->setTimeStamp(1);  // of no application
  transaction.checkpoint();
  EXPECT_EQ(walkWithout(0), "765678");
  EXPECT_EQ(walkWithout(0x20), "7578");
  // 0xD0 has the bits of types 5, 7 and 8, which leaves the two point results.
  EXPECT_EQ(walkWithout(0xD0), "66");

  AllIteratorC walk;
  application->selectAllRelatedItems(walk, 0, nullptr);
  walk.advance();
  // Copied in the middle of the walk: the copy starts at the same item, and running the original
  // to its end must not move it.
  AllIteratorC copy(walk);
  EXPECT_EQ(copy.getCurrentPointResult(), walk.getCurrentPointResult());
  EXPECT_EQ(rest(walk), "65678");
  EXPECT_EQ(rest(copy), "65678");
  EXPECT_EQ(errorOf([&] { walk.advance(); }), ERR_Iterator_Exhausted);
  EXPECT_EQ(errorOf([&] { walk.getCurrentFreeCode(); }), ERR_Iterator_Exhausted);

  // A program that knows no time may have written any.
  createItem<FreeCodeC>(-1);
  transaction.checkpoint();
  // Time -1 counts as an ordinary time before 0, so the new code comes first and two 7s open the
  // walk.
  EXPECT_EQ(walkWithout(0), "7765678");
}

TEST_F(AllIteratorTest, PassesOverWhatIsDeletedMeanwhile) {
  auto* const first = createMeasurement(1, nullptr, create<ZNTCalibrationC>(), nullptr);
  auto* const second = createMeasurement(2, nullptr, create<ZNTCalibrationC>(), nullptr);
  auto* const result = createItem<PointResultC>(3);
  transaction.checkpoint();
  AllIteratorC walk;
  application->selectAllRelatedItems(walk, 0, nullptr);
  EXPECT_EQ(walk.getTypeOfCurrentItem(), AllIteratorTypes::IT_ZNT_Calibration);
  // The walk stands on the calibration that this measurement brought. With the measurement gone,
  // the next step must go straight to what the second one brings.
  d_ObjectC::deleteObject(first);
  walk.advance();
  EXPECT_EQ(walk.getTypeOfCurrentItem(), AllIteratorTypes::IT_ZNT_Calibration);
  d_ObjectC::deleteObject(second);
  d_ObjectC::deleteObject(result);
  // Nothing is left behind the second calibration, so the walk has to end here without touching
  // the deleted objects.
  walk.advance();
  EXPECT_FALSE(walk.not_done());

  // Another task does it, between two transactions.
  createMeasurement(1, nullptr, nullptr, nullptr);
  // The reference is kept so that the object can be deleted in a later transaction than the one
  // that created it.
  d_RefC<PointResultC> next(createItem<PointResultC>(2));
  createItem<FreeCodeC>(3);
  transaction.checkpoint();
  application->selectAllRelatedItems(walk, 0, nullptr);
  transaction.commit();
  transaction.begin();
  next.delete_object();
  transaction.commit();
  transaction.begin();
  // The walk was selected two transactions ago and still goes on. It passes over the deleted
  // result at time 2 and gives the measurement and the free code.
  EXPECT_EQ(rest(walk), "57");
}

TEST_F(AllIteratorTest, RefusesWhatItCantDo) {
  AllIteratorC walk;
  // The application hasn't been stored yet, so it has no connection through which its items could
  // be selected.
  EXPECT_EQ(errorOf([&] { application->selectAllRelatedItems(walk, 0, nullptr); }),
            ERR_Invalid_Connection);
  EXPECT_EQ(errorOf([&] { AllIteratorC copy(walk); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { walk.reset(); }), ERR_Null_Reference);
  EXPECT_EQ(errorOf([&] { walk.advance(); }), ERR_Iterator_Exhausted);
  EXPECT_EQ(errorOf([&] { walk.stepBack(); }), ERR_Not_Implemented);
  transaction.checkpoint();
  walk.bindDatabase(&job.database);
  walk.setApplication(d_RefC<ApplicationC>(application));
  // A database and an application set by hand are not enough: reset needs a walk that
  // selectAllRelatedItems has prepared.
  EXPECT_EQ(errorOf([&] { walk.reset(); }), ERR_Invalid_Iterator);
}

// ---- The field log

namespace {

// Writes each item of the log as a letter and its time, so that a whole log can be compared as one
// string.
struct MixedLogTest : SurveyTest {
  TechnicalPointC* createPoint(double time, std::uint32_t status = 0) {
    auto* const point = create<TechnicalPointC>();
    point->setTimeStamp(time);
    point->modifyStatus(status, 0);
    return point;
  }
  FreeCodeC* createCode(double time) {
    auto* const code = create<FreeCodeC>();
    code->setTimeStamp(time);
    return code;
  }
  FeatureC* createFeature(double time) {
    auto* const feature = create<FeatureC>();
    // Features are placed in the log by their creation time, while points and codes use their time
    // stamp.
    feature->setCreationTime(time);
    return feature;
  }

  // "P1": the technical point at time 1.
  static std::string item(const MixedLogIteratorC& log) {
    switch (log.getTypeOfCurrentItem()) {
      case MixedLogIteratorTypes::IT_Technical_Point:
        return "P" + number(log.getCurrentTechPoint()->getTimeStamp());
      case MixedLogIteratorTypes::IT_Free_Code:
        return "C" + number(log.getCurrentFreeCode()->getTimeStamp());
      case MixedLogIteratorTypes::IT_Feature:
        return "F" + number(log.getCurrentFeature()->getCreationTime());
    }
    return "";
  }
  // Cuts off the fraction, so the tests keep to whole times; -1 becomes "-1".
  static std::string number(double time) { return std::to_string(static_cast<int>(time)); }
  // The items from here on, in one of the directions.
  static std::string rest(MixedLogIteratorC& log, void (MixedLogIteratorC::*step)()) {
    std::string items;
    for (; log.not_done(); (log.*step)()) {
      items += item(log);
    }
    return items;
  }
  std::string wholeLog(bool freeCodesLast, SortorderEnumT order, bool includeDeleted = false) {
    MixedLogIteratorC log;
    MixedLogC(&job.database).setupIterator(log, freeCodesLast, order, includeDeleted, nullptr);
    return rest(log, &MixedLogIteratorC::advance);
  }
};

}  // namespace

// At time 3 a point, a feature and a code meet. The flag puts the code behind the other two,
// "P3F3C3", or ahead of them, "C3P3F3". Descending order is the exact reverse, so there the flag
// brings the code first.
TEST_F(MixedLogTest, OrdersItemsByTime) {
  createPoint(1);
  createPoint(3);
  createPoint(4, TechnicalPointC::logDeleted);
  createPoint(5)->setCoordinateClass(30);  // an average is no observation
  createCode(3);
  createCode(2);
  createFeature(-1);
  createFeature(3);
  transaction.checkpoint();
  EXPECT_EQ(wholeLog(true, SO_Ascending), "F-1P1C2P3F3C3");
  EXPECT_EQ(wholeLog(false, SO_Ascending), "F-1P1C2C3P3F3");
  EXPECT_EQ(wholeLog(true, SO_Descending), "C3F3P3C2P1F-1");
  EXPECT_EQ(wholeLog(false, SO_Descending), "F3P3C3C2P1F-1");
  // Including deleted points brings back P4, but not the average at time 5.
  EXPECT_EQ(wholeLog(true, SO_Ascending, true), "F-1P1C2P3F3C3P4");

  MixedLogIteratorC log;
  MixedLogC(&job.database).setupIterator(log, true, SO_Ascending, false, nullptr);
  // Places the iterator on the last item instead of the first, ready for stepping back.
  log.reset(true);
  EXPECT_EQ(rest(log, &MixedLogIteratorC::stepBack), "C3F3P3C2P1F-1");
  EXPECT_EQ(errorOf([&] { log.stepBack(); }), ERR_Iterator_Exhausted);
  EXPECT_EQ(errorOf([&] { log.getCurrentFeature(); }), ERR_Iterator_Exhausted);
}

// Changing direction is the hard part of a merged log, because each of its streams must turn at
// the right place. The test turns at every item and compares identities, not just times.
TEST_F(MixedLogTest, TurnsAtEveryItem) {
  for (int time = 0; time < 4; ++time) {
    createPoint(time);
    // Makes ties within a kind as well: codes at 0, 0, 2, 2 and features at 3, 3, 2, 2. Items that
    // share kind and time must keep their order after a turn.
    createCode(time / 2 * 2);
    createFeature(3 - time / 2);
  }
  transaction.checkpoint();
  for (const SortorderEnumT order : {SO_Ascending, SO_Descending}) {
    MixedLogIteratorC log;
    MixedLogC(&job.database).setupIterator(log, true, order, false, nullptr);
    std::vector<d_Ref_AnyC> items;
    const auto current = [&log]() -> d_Ref_AnyC {
      switch (log.getTypeOfCurrentItem()) {
        case MixedLogIteratorTypes::IT_Technical_Point:
          return log.getCurrentTechPoint();
        case MixedLogIteratorTypes::IT_Free_Code:
          return log.getCurrentFreeCode();
        default:
          return log.getCurrentFeature();
      }
    };
    for (; log.not_done(); log.advance()) {
      items.push_back(current());
    }
    // The loops below use the size and the indexes of this list, so a wrong count stops the test
    // here.
    ASSERT_EQ(items.size(), 12U);
    // Up to each item, back to the first one, and on to the end.
    for (std::size_t turn = 0; turn < items.size(); ++turn) {
      log.reset();
      for (std::size_t i = 0; i < turn; ++i) {
        log.advance();
      }
      // With turn 2 this checks items 2 and 1 and stops on item 0. Another step back would leave
      // the log, and the way forward couldn't start from there.
      for (std::size_t i = turn; i > 0; --i) {
        EXPECT_EQ(current(), items[i]) << turn;
        log.stepBack();
      }
      for (std::size_t i = 0; i < items.size(); ++i, log.advance()) {
        EXPECT_EQ(current(), items[i]) << turn;
      }
      EXPECT_FALSE(log.not_done());
    }
  }
}

TEST_F(MixedLogTest, CanBeLimitedToOneApplication) {
  const d_RefC<ApplicationC> application(create<ApplicationC>());
  const d_RefC<ApplicationC> other(create<ApplicationC>());
  // The wanted application's items lie between those of the other one, so taking the first or the
  // last of each kind would not pass.
  for (const auto& creator : {other, application, other}) {
    createPoint(1)->setCreatorApplication(creator);
    createCode(2)->setCreatorApplication(creator);
    createFeature(3)->setCreatorApplication(creator);
  }
  transaction.checkpoint();
  MixedLogIteratorC log;
  const d_RefC<ApplicationC> stored(application.ptr());
  MixedLogC(&job.database).selectByApplication(stored, log, true, SO_Ascending, false, nullptr);
  EXPECT_EQ(log.getCreatorApplication(), stored);
  log.advance();

  // Copy and assignment are made on C2. Each must keep its own position: the original runs
  // forwards, the copy backwards, and the assigned one stays.
  MixedLogIteratorC copy(log);
  MixedLogIteratorC assigned;
  assigned = log;
  EXPECT_EQ(rest(log, &MixedLogIteratorC::advance), "C2F3");
  EXPECT_EQ(rest(copy, &MixedLogIteratorC::stepBack), "C2P1");
  EXPECT_EQ(item(assigned), "C2");
  // The application is taken from the same iterator that is being set up, so it must survive the
  // clearing of the former selection. The iterator was at its end and starts again at P1.
  MixedLogC(&job.database)
      .selectByApplication(log.getCreatorApplication(), log, true, SO_Ascending, false, nullptr);
  EXPECT_EQ(rest(log, &MixedLogIteratorC::advance), "P1C2F3");
  // Binding to a database drops the application and the selection. Until the next selection, the
  // iterator can be neither reset nor copied.
  log.bindDatabase(&job.database);
  EXPECT_TRUE(log.getCreatorApplication().is_null());
  EXPECT_EQ(errorOf([&] { log.reset(); }), ERR_Invalid_Iterator);
  EXPECT_EQ(errorOf([&] { MixedLogIteratorC another(log); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { MixedLogC none(nullptr); }), ERR_Invalid_Connection);
}
