// Average points as they are stored, and the points that they are made from.
#include <gtest/gtest.h>

#include "object_layer/core/transaction.h"
#include "object_layer/error_of.h"
#include "object_layer/measured_point.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey_queries.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Point = MeasuredPoint;
using PointRef = d_RefC<TechnicalPointC>;

// A job in memory and a manager that is given pointers to other members of the fixture. The
// manager is declared last, so it is destroyed before what it points to; the storages stand before
// the job that is built on them.
struct AveragePointTest : testing::Test {
  AveragePointTest() {
    teachSurveyQueries(storages);
    // The average that is made later must show this status, which it can only have from the
    // prototype.
    prototype.modifyStatus(0x40, 0);
    manager.setDatabase(&job.database);
    manager.setAveragePointList(&list);
    manager.setAveragePointPrototype(&prototype);
    manager.setConverter(&converter);
  }

  // Stores the points under one id. The last one comes back.
  PointRef store(const wchar_t* pointId, const std::vector<MeasuredPoint>& points) {
    d_TransactionC transaction;
    transaction.begin();
    // One abstract point for the whole call makes its points measurements of the same thing. With
    // no points to store, the reference that comes back is null.
    auto* const abstractPoint = createObject<AbstractPointC>(&job.database, pointId);
    PointRef last;
    for (const MeasuredPoint& each : points) {
      auto* const point = createObject<TechnicalPointC>(&job.database, each.make());
      point->setAbstractPoint(d_RefC<AbstractPointC>(abstractPoint));
      transaction.checkpoint();
      last = point;
    }
    transaction.commit();
    return last;
  }
  // Another measurement of the same point.
  void storeBeside(const PointRef& point, const MeasuredPoint& measured) {
    d_TransactionC transaction;
    transaction.begin();
    auto* const added = createObject<TechnicalPointC>(&job.database, measured.make());
    // Sharing the abstract point puts the new measurement beside the given one, without its id
    // being needed.
    added->setAbstractPoint(point->getAbstractPoint());
    transaction.commit();
  }
  // Averages are counted like measurements: two points of P1, one of P2 and one average make 4.
  std::size_t stored() { return storages.database("A").objects[2].size(); }

  // The time stamps in the list, each with the internal state if there is one.
  std::string build(const PointRef& point, bool includeExcluded,
                    const TechPointCoordinateSystemFilterC* constraints, bool markOutside) {
    // A local list leaves the one that the manager was given untouched. Time stamps need a single
    // digit to be told apart in the text: "9!75" is 9 with an internal state, then 7 and 5.
    SimpleAveragePointListC built;
    manager.buildAvrgPointList(&job.database, point.ptr(), &built, includeExcluded, constraints,
                               markOutside);
    std::string text;
    for (const AveragePointListEntryC* entry : entriesOf(&built)) {
      text += std::to_string(static_cast<int>(entry->timeStamp));
      text += entry->internalState != 0 ? "!" : "";
    }
    return text;
  }

  MemoryStorages storages;
  MemoryJob job{storages};
  TechnicalPointC prototype;
  CVT::ConverterC converter;
  SimpleAveragePointListC list;
  AverageManagerC manager;
};

}  // namespace

TEST_F(AveragePointTest, IsMadeAndThenKeptUpToDate) {
  const PointRef point = store(L"P1", {Point(0, 0, 5).at(1), Point(0.04, 0, 5).at(3)});
  // This one lies between the points of P1 and is newer than they are. If it were mixed in, the
  // average would get the time stamp 9.
  store(L"P2", {Point(0.02, 0, 5).at(9)});
  // The constraints look at the points, as long as these can be read.
  TechPointCoordinateSystemFilterC grid({3, 1, 1}, true, false, false);
  manager.setTargetCRSConstraints(&grid);

  const PointRef average = manager.maintainAveragePoint(point);
  // After a success the manager's list is empty again, whereas a failure on the way can leave
  // entries in it.
  EXPECT_EQ(list.getSize(), 0U);
  EXPECT_EQ(stored(), 4U);
  storeBeside(point, Point(0.05, 0, 5).at(4));
  // The average that exists is updated in place: the count grows from 4 to 5 by the added
  // measurement alone.
  EXPECT_EQ(manager.maintainAveragePoint(point), average);
  EXPECT_EQ(stored(), 5U);

  d_TransactionC transaction;
  // This can begin only now, since maintainAveragePoint refuses to run inside an active
  // transaction.
  transaction.begin();
  // (0 + 0.04 + 0.05) / 3, so the measurement that was added later has been taken in.
  EXPECT_NEAR(average->getPosition().point.x, 0.03, 1e-12);
  EXPECT_EQ(average->getCoordinateClass(), 30U);
  EXPECT_EQ(average->getTimeStamp(), 3);  // of the newest point at that time
  EXPECT_EQ(average->getStatus(), 0x40U);
  EXPECT_EQ(average->getAbstractPoint(), point->getAbstractPoint());
  EXPECT_EQ(manager.getAveragePoint(&job.database, point.ptr()), average);
}

TEST_F(AveragePointTest, IsNotMadeFromTooLittle) {
  // The excluded point does not count, which leaves one, and one is too little for a new average.
  const PointRef single = store(L"P1", {Point(0, 0, 5).at(1), Point(1, 0, 5).excluded()});
  EXPECT_TRUE(manager.maintainAveragePoint(single).is_null());
  EXPECT_EQ(stored(), 2U);

  // An average point that there is follows a single one too.
  MeasuredPoint average(9, 9, 9);
  // Class 30 marks a stored point as an average. Its position of 9 must give way to that of the
  // single measurement.
  average.position.coordinateClass = 30;
  storeBeside(single, average);
  const PointRef present = manager.maintainAveragePoint(single);
  EXPECT_EQ(stored(), 3U);
  d_TransactionC transaction;
  transaction.begin();
  EXPECT_EQ(present->getPosition().point.x, 0);
  EXPECT_EQ(present->getCoordinateClass(), 30U);
}

TEST_F(AveragePointTest, NeedsItsSettingsAndItsOwnTransactions) {
  const PointRef point = store(L"P1", {Point(0, 0, 5), Point(0, 0, 5)});
  const auto maintain = [&] { manager.maintainAveragePoint(point); };
  EXPECT_EQ(errorOf([&] { manager.maintainAveragePoint(PointRef()); }), ERR_Invalid_Reference);
  {
    // Leaving the block ends this transaction without a commit, so the calls that follow do not
    // find it active.
    d_TransactionC transaction;
    transaction.begin();
    EXPECT_EQ(errorOf(maintain), ERR_Transaction_Active);
  }
  manager.setConverter(nullptr);
  EXPECT_EQ(errorOf(maintain), ERR_Null_Pointer);
  // The two entries were gathered before the converter was missed, and they stay in the list.
  EXPECT_EQ(list.getSize(), 2U);
  manager.setConverter(&converter);
  // Here the average is computed but can't be stored. The count of 2 afterwards shows that nothing
  // half made is left.
  storages.failAt("A: insert");
  EXPECT_EQ(errorOf(maintain), ERR_Corrupt_Data);
  EXPECT_EQ(stored(), 2U);
  manager.setAveragePointPrototype(nullptr);
  EXPECT_EQ(errorOf(maintain), ERR_Null_Pointer);
  EXPECT_EQ(stored(), 2U);
  manager.setAveragePointPrototype(&prototype);
  maintain();  // no transaction is left over
  EXPECT_EQ(stored(), 3U);
}

TEST_F(AveragePointTest, IsComputedWithoutBeingStored) {
  const PointRef point = store(L"P1", {Point(0, 0, 5), Point(0.04, 0, 5)});
  const PointRef single = store(L"P2", {Point(0, 0, 5)});
  d_TransactionC transaction;
  transaction.begin();
  PositionC mean;
  AverageManagerC::CalcInfoT info;
  manager.recalcAveragePosition(*single.ptr(), &mean, &info);
  // A single point is not averaged: the result has class 50 instead of the 30 of an average, and
  // no entries are reported.
  EXPECT_EQ(mean.coordinateClass, 50U);
  EXPECT_EQ(info.ulNumEntries, 0U);
  manager.recalcAveragePosition(*point.ptr(), &mean, &info);
  EXPECT_NEAR(mean.point.x, 0.02, 1e-12);
  EXPECT_EQ(info.ulNumUsed, 2U);
  EXPECT_EQ(list.getSize(), 0U);
  EXPECT_EQ(errorOf([&] { manager.recalcAveragePosition(*point.ptr(), nullptr, &info); }),
            ERR_Null_Pointer);
  transaction.commit();
  // Two points of P1 and one of P2: the computed means added nothing.
  EXPECT_EQ(stored(), 3U);
}

TEST_F(AveragePointTest, IsMadeFromThePointsOfOneId) {
  MeasuredPoint average(0, 0, 0);
  average.position.coordinateClass = 30;
  // The time stamps tell the points apart: 5 is on the grid, 9 is ellipsoidal, 7 is excluded and 6
  // is an average. The reference is to the last one, so the lists below are built for the average
  // itself.
  const PointRef point =
      store(L"P1", {Point(0, 0, 0).at(5), Point(0, 0, 0).at(9).in(2, 0, 1),
                    Point(0, 0, 0).at(7).excluded(), Point(average).at(6).in(2, 0, 1)});
  const PointRef nameless = store(L"", {Point(0, 0, 0).at(1)});
  store(L"P2", {Point(0, 0, 0).at(4)});
  d_TransactionC transaction;
  transaction.begin();
  PointRef const measured(
      manager.getAveragePoint(&job.database, L"P1", {}));  // the last one, which is an average
  EXPECT_EQ(measured, point);
  const TechPointCoordinateSystemFilterC grid({3, 1, 1}, false, false, false);
  // The newest comes first. The average 6 and the 4 of P2 are missing from every list, and the
  // excluded 7 appears only when it is asked for.
  EXPECT_EQ(build(point, false, nullptr, false), "95");
  EXPECT_EQ(build(point, true, nullptr, false), "975");
  // The 9 is not in the system of the filter. It is dropped here, and kept with an internal state
  // when the last argument is true.
  EXPECT_EQ(build(point, true, &grid, false), "75");
  EXPECT_EQ(build(point, true, &grid, true), "9!75");
  // An empty id joins nothing, so not even the point itself is listed.
  EXPECT_EQ(build(nameless, true, nullptr, false), "");
  EXPECT_TRUE(manager.getAveragePoint(&job.database, L"", {}).is_null());

  manager.setDoHomogenousAveraging(true);
  // Homogeneous averaging keeps to the system of the given point, here 2, 0, 1, so the 5 and the 7
  // on the grid drop out.
  EXPECT_EQ(build(point, true, nullptr, false), "9");
  EXPECT_TRUE(manager.getAveragePoint(&job.database, L"P1", {3, 1, 1}).is_null());
  EXPECT_EQ(manager.getAveragePoint(&job.database, L"P1", {2, 0, 1}), point);

  const TechnicalPointC transient;
  // A point that was never stored gives another error than no point at all. Likewise a null id is
  // an error, while the empty id above merely finds nothing.
  EXPECT_EQ(errorOf([&] { manager.getAveragePoint(&job.database, &transient); }),
            ERR_Null_Reference);
  EXPECT_EQ(errorOf([&] { manager.getAveragePoint(&job.database, nullptr); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { manager.getAveragePoint(&job.database, nullptr, {}); }),
            ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { manager.getAveragePoint(nullptr, L"P1", {}); }), ERR_Null_Pointer);
}

TEST_F(AveragePointTest, GivesPointsTheStatusFromTheList) {
  const PointRef point = store(L"P1", {Point(0, 0, 5).forced(), Point(0.04, 0, 5)});
  d_TransactionC transaction;
  transaction.begin();
  EXPECT_EQ(manager.buildAvrgPointList(&job.database, point.ptr(), &list, false, nullptr, false),
            2U);
  // Building appends to what the list holds, and the number returned is the size of the whole
  // list, not of what was added.
  EXPECT_EQ(manager.buildAvrgPointList(&job.database, point.ptr(), &list, false, nullptr, false),
            4U);
  EXPECT_EQ(manager.countEntriesWithModifiedStatus(&list), 0U);
  AveragePointListEntryC* const forced = list.getFirstEntry();
  forced->tempStatus = AveragePointListEntryC::excluded;
  EXPECT_EQ(manager.countEntriesWithModifiedStatus(&list), 1U);
  // Both points have two entries by now, yet only the entry whose temporary status was changed is
  // counted and written back.
  EXPECT_EQ(manager.transferTempStatusToTechPoints(&list), 1U);
  EXPECT_EQ(forced->technicalPoint->getAveragingStatus(), 1U);
  EXPECT_EQ(errorOf([&] { manager.countEntriesWithModifiedStatus(nullptr); }), ERR_Null_Pointer);
}
