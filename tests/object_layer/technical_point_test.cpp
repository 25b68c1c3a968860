// Technical points: satellite measurements, leaving an abstract point, filters in memory.
#include <gtest/gtest.h>

#include "object_layer/catalogue/code_instance.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point_filters.h"
#include "support/memory_storage.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Data that can be recognized by its station number alone, which stationOf reads back.
SDI::GPSMeasDataImplC measurement(std::uint32_t station) {
  SDI::GPSMeasDataImplC data;
  data.referenceStationId = station;
  return data;
}

// Like a storage's: knows that there is a measurement and reads it when somebody asks.
class StoredContainer : public GPSMeasDataContainerC {
public:
  // Station 0: the measurement can't be read.
  explicit StoredContainer(std::uint32_t station)
      : GPSMeasDataContainerC(nullptr), station_(station) {
    // Claims data before any has been read, so hasGPSMeasData can answer without a read.
    hasData_ = true;
  }
  // Copies the state too: the clone of an unread container is unread and does its own reading
  // later.
  GPSMeasDataContainerC* clone() const override { return new StoredContainer(*this); }
  bool getData(SDI::GPSMeasDataImplC* data) override {
    if (!isRead_ && hasData_) {
      // Set before the read can fail. The error is raised once; later calls skip this part and
      // find no data.
      isRead_ = true;
      hasData_ = station_ != 0;
      if (!hasData_) {
        ODM::raise(ODM::ERR_No_Data);
      }
      data_.referenceStationId = station_;
    }
    return GPSMeasDataContainerC::getData(data);
  }
  void setData(const SDI::GPSMeasDataImplC& data) override {
    GPSMeasDataContainerC::setData(data);
    // Without this, the next getData would read the station of the constructor over the data just
    // set.
    isRead_ = true;
  }

private:
  std::uint32_t station_;
  bool isRead_ = false;
};

// Reading goes through the container, so for an unread one this is the moment of the read. 0 means
// that there is no data, or data with station 0.
std::uint32_t stationOf(const TechnicalPointC& point) {
  SDI::GPSMeasDataImplC data;
  return point.getGPSMeasData(&data) ? data.referenceStationId : 0;
}

struct TechnicalPointTest : testing::Test {
  TechnicalPointTest() {
    // Replaces the storage's way of making containers with one that counts, so the tests can tell
    // when the storage was asked for one.
    storages.makeContainer = [this](const SDI::GPSMeasDataImplC* data) {
      ++containers;
      return new GPSMeasDataContainerC(data);
    };
    transaction.begin();
  }
  TechnicalPointC* createWith(std::uint32_t station) {
    auto* const point = createObject<TechnicalPointC>(&job.database);
    // The container is handed over directly, so it doesn't add to the count.
    point->setGPSMeasDataContainer(std::make_unique<StoredContainer>(station));
    transaction.checkpoint();
    return point;
  }

  int containers = 0;  // that the storage has made
  MemoryStorages storages;
  MemoryJob job{storages};
  d_TransactionC transaction;
};

}  // namespace

TEST_F(TechnicalPointTest, CarriesSatelliteMeasurementsThatNobodyHasRead) {
  const TechnicalPointC* const stored = createWith(7);
  EXPECT_EQ(stationOf(TechnicalPointC(*stored)), 7U);
  TechnicalPointC assigned;
  assigned = *stored;
  EXPECT_EQ(stationOf(assigned), 7U);
  // Copying and assigning points in memory carry the measurement along without asking the storage
  // for a container.
  EXPECT_EQ(containers, 0);
  // A point created in the database gets its container from the storage, even when it is made from
  // another point. The count rises to 1.
  EXPECT_EQ(stationOf(*createObject<TechnicalPointC>(&job.database, *stored)), 7U);
  EXPECT_EQ(containers, 1);

  assigned = TechnicalPointC();  // an empty measurement remains
  EXPECT_TRUE(assigned.hasGPSMeasData());
  EXPECT_EQ(stationOf(assigned), 0U);

  auto* const created = createObject<TechnicalPointC>(&job.database);
  EXPECT_FALSE(created->hasGPSMeasData());
  created->setGPSMeasData(measurement(8));
  // The new point had no container until data was set, and that one came from the storage too.
  EXPECT_EQ(containers, 2);
  EXPECT_EQ(stationOf(*created), 8U);
}

TEST_F(TechnicalPointTest, TakesBackTheFormerSatelliteMeasurement) {
  auto* const point = createWith(7);
  auto* const application = createObject<ApplicationC>(&job.database);
  transaction.checkpoint();
  const std::uint32_t id = point->getObjectId().getUniqueId();
  point->setGPSMeasData(measurement(8));
  // There has to be something to delete, or the failure set up on the next line would not occur.
  d_ObjectC::deleteObject(application);
  storages.failAt("A: delete");
  EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_Corrupt_Data);
  // Looks at the storage's own object, found by class 2 and the point's number, and not at the
  // pointer from before the failed commit.
  const auto& stored =
      static_cast<const TechnicalPointC&>(*storages.database("A").objects[2].at(id));
  EXPECT_EQ(stationOf(stored), 7U);
  EXPECT_TRUE(stored.getGPSMeasDataContainer()->isModified());  // so it is written
}

// Reading this container raises an error. Neither a change to the point nor a persistent copy of
// it may fail for that reason.
TEST_F(TechnicalPointTest, GoesOnWithoutAnUnreadableSatelliteMeasurement) {
  auto* const point = createWith(0);
  point->setTimeStamp(3);  // the transaction keeps an image of the point
  EXPECT_EQ(point->getState(), d_ObjectC::State::modified);
  // The point still claims a measurement, while the persistent copy, which needs the data, ends up
  // without one.
  EXPECT_TRUE(point->hasGPSMeasData());
  EXPECT_FALSE(createObject<TechnicalPointC>(&job.database, *point)->hasGPSMeasData());
}

// A point with number 5 that leaves abstract point 5 remembers it, even when it goes on from 6 to
// 7. Returning to 5 clears the memory. A point that started at 6 has nothing to remember, since 6
// isn't its number.
TEST_F(TechnicalPointTest, RemembersTheAbstractPointWhoseNumberItHas) {
  const auto idOf = [this](DomainClassIDEnumT classId, std::uint32_t number) {
    return d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), classId, number);
  };
  const auto abstractPoint = [&](std::uint32_t number) {
    return d_RefC<AbstractPointC>(d_Ref_AnyC(idOf(1, number)));
  };
  const struct {
    std::uint32_t from, over, to;
    bool moves;
  } cases[] = {
      {5, 5, 6, true}, {5, 5, 5, false}, {6, 6, 5, false}, {5, 6, 7, true}, {5, 6, 5, false}};
  for (const auto& [from, over, to, moves] : cases) {
    TechnicalPointC point;
    point.setAbstractPoint(abstractPoint(from));
    // The number is given after the first abstract point, so that first assignment can't count as
    // a move.
    point.setObjectId(idOf(2, 5));
    point.setAbstractPoint(abstractPoint(over));
    point.setAbstractPoint(abstractPoint(to));
    EXPECT_EQ(point.isAbstractPointMoved(), moves);
    EXPECT_EQ(point.getPreviousAbstractPoint(), moves ? abstractPoint(from) : abstractPoint(0));
    if (moves) {
      // Going back to the remembered abstract point undoes the move.
      point.setAbstractPoint(point.getPreviousAbstractPoint());
      EXPECT_EQ(point.getAbstractPoint(), abstractPoint(from));
      EXPECT_FALSE(point.isAbstractPointMoved());
      // Moves the point again, so that mark_clean below has something to forget.
      point.setAbstractPoint(abstractPoint(to));
    }
    point.mark_clean();
    EXPECT_FALSE(point.isAbstractPointMoved());
    EXPECT_TRUE(point.getPreviousAbstractPoint().is_null());
  }
}

TEST_F(TechnicalPointTest, FollowsItsAbstractPointToAnotherNumber) {
  auto* const abstractPoint = createObject<AbstractPointC>(&job.database);
  auto* const point = createObject<TechnicalPointC>(&job.database);
  auto* const code = createObject<CodeInstanceC>(&job.database);
  point->setAbstractPoint(d_RefC<AbstractPointC>(abstractPoint));
  code->setOwner(d_RefC<AbstractPointC>(abstractPoint));
  transaction.checkpoint();

  const d_Ref_AnyC after(d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), 1, 99));
  abstractPoint->setObjectId(after.getObjectId());
  // The abstract point already has number 99, and the references to it still have to follow. This
  // is no change made by a user, so the point stays clean and doesn't count as moved.
  transaction.replaceAbstractPointReference(code->getOwner(), after);
  EXPECT_EQ(point->getAbstractPoint().ptr(), abstractPoint);
  EXPECT_EQ(code->getOwner().resolve(), abstractPoint);
  EXPECT_EQ(point->getState(), d_ObjectC::State::clean);
  EXPECT_FALSE(point->isAbstractPointMoved());
}

TEST(TechnicalPointFiltersTest, TestPointsInMemory) {
  PositionC position;
  position.system = {3, 1, 2};
  position.point = {10, 20, 0};
  position.coordinateClass = 35;
  TechnicalPointC point;
  point.setPosition(position);
  TechnicalPointC nowhere(point);
  // Differs from the first point in its coordinate class alone, and that is enough for the
  // rectangle to refuse it.
  nowhere.setCoordinateClass(50);

  const auto rectangle = [](double x1, double y1, double x2, double y2) {
    return RectangleC({3, 1, 2}, {x1, y1, 0}, {x2, y2, 0});
  };
  TechPointRectangleFilterC inRectangle(rectangle(10, 0, 15, 20));
  EXPECT_TRUE(inRectangle.meets_condition(&point));  // on its corner
  EXPECT_FALSE(inRectangle.meets_condition(&nowhere));
  // The first appended rectangle takes the place of the one given to the constructor. The point's
  // x of 10 lies beyond 9, so it no longer passes.
  EXPECT_EQ(inRectangle.appendRectangle(rectangle(0, 0, 9, 30)), 0U);
  EXPECT_FALSE(inRectangle.meets_condition(&point));
  EXPECT_EQ(inRectangle.appendRectangle(rectangle(5, 5, 15, 25)), 0U);
  EXPECT_EQ(inRectangle.appendRectangle(rectangle(9, 9, 0, 0)), 0U);
  // Three appended rectangles are the limit. The fourth is refused with 1, and the count stays at
  // 3.
  EXPECT_EQ(inRectangle.appendRectangle(rectangle(0, 0, 1, 1)), 1U);
  EXPECT_EQ(inRectangle.getNumOfRectangles(), 3U);
  // One matching rectangle is enough: the point lies in the second, from (5, 5) to (15, 25), but
  // not in the first.
  EXPECT_TRUE(inRectangle.meets_condition(&point));
  // The third rectangle has its corners the wrong way round, 9 before 0, which is reported here
  // and not when it is appended.
  EXPECT_EQ(inRectangle.checkConsistency(), 2U);
  RectangleC third;
  EXPECT_EQ(inRectangle.getRectangleAt(2, &third), 0U);
  EXPECT_EQ(third.minimum.x, 9);
  EXPECT_EQ(inRectangle.getRectangleAt(3, &third), 2U);
  // Index 3 is out of range as well, but the missing target is reported first.
  EXPECT_EQ(inRectangle.getRectangleAt(3, nullptr), 3U);
  inRectangle.clearRectangles();
  // After clearing, the filter is consistent again, unlike one that was made without a rectangle,
  // which reports 1.
  EXPECT_EQ(inRectangle.checkConsistency(), 0U);
  EXPECT_EQ(TechPointRectangleFilterC().checkConsistency(), 1U);
  EXPECT_EQ(TechPointDistanceSortFilterC({4, 0, 0}, {}).checkConsistency(), 1U);

  // A flag that is true waives one part of the comparison with the point's {3, 1, 2}: height the
  // third number, datum the second, kind the first. Each refused row differs in just the part that
  // its false flag still compares.
  const struct {
    CoordinateReferenceSystemC system;
    bool height, datum, kind, passes;
  } systems[] = {{{3, 1, 2}, false, false, false, true},
                 {{3, 1, 1}, false, true, true, false},
                 {{3, 2, 2}, true, false, true, false},
                 {{2, 1, 2}, true, true, false, false},
                 {{2, 2, 1}, true, true, true, true}};
  for (const auto& each : systems) {
    const TechPointCoordinateSystemFilterC filter(each.system, each.height, each.datum, each.kind);
    EXPECT_EQ(filter.meets_condition(&point), each.passes);
  }

  EXPECT_TRUE(TechPointApplicationFilterC().meets_condition(&point));
  EXPECT_FALSE(TechPointMainPointFilterC().meets_condition(&point));  // is left to the storage
  EXPECT_EQ(errorOf([&] { inRectangle.meets_condition(static_cast<TechnicalPointC*>(nullptr)); }),
            ERR_Null_Pointer);
}

TEST(TechnicalPointFiltersTest, CheckTheirValues) {
  const std::wstring longest(16, L'x');
  const std::wstring tooLong(17, L'x');
  TechPointIdFilterC id;
  EXPECT_STREQ(id.getComparisonString(), L"*");
  EXPECT_TRUE(id.getUseWildcardsFlag());
  id.setComparisonString(longest.c_str());
  EXPECT_EQ(errorOf([&] { id.setComparisonString(tooLong.c_str()); }), ERR_Text_Too_Long);
  // The refused text of 17 characters leaves the former one of 16 in place.
  EXPECT_EQ(id.getComparisonString(), longest);
  const TechPointIdRangeFilterC range;
  // By default the range runs from character 1 to character 0xFFFF.
  EXPECT_STREQ(range.getStartPointId(), L"\x1");
  EXPECT_STREQ(range.getEndPointId(), L"\xFFFF");
  TechPointInstrumentGroupFilterC groups(4, true);
  // The constructor's group sits at index 0 and is the only one, so index 1 is already out of
  // range.
  EXPECT_EQ(groups.getInstrumentGroupAt(0), 4U);
  EXPECT_EQ(errorOf([&] { groups.getInstrumentGroupAt(1); }), ERR_Out_Of_Range);
  EXPECT_EQ(TechPointStatusFilterC().getNegativeMask(), 1U);
}
