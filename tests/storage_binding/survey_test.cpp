// A small survey on real files: points with several positions, the stations and instruments of a
// day, attached files, and the job itself.
#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include <cstring>
#include <filesystem>
#include <functional>
#include <sstream>

#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/catalogue/job_attachment.h"
#include "object_layer/core/database_event.h"
#include "object_layer/core/extent.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/gps_reference_station.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "object_layer/survey/znt_measurement.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/storage.h"
#include "storage_binding/survey_day.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Order = SortCriterionC<TechnicalPointC>;
// The numbers go into SortCriterionC as they are, so the order of these names matters: byNumber is
// 0 and onMap is 4.
enum : std::uint32_t { byNumber, byId, byTime, byApplication, onMap };

const CoordinateReferenceSystemC grid(3, 1, 1);

// The height is 100 throughout, while the rectangles in the tests have 0 in both corners. The
// positions are found nevertheless, so the height plays no part in those searches.
PositionC at(double x, double y, std::uint32_t coordinateClass = 35) {
  PositionC position;
  position.system = grid;
  position.point = {x, y, 100};
  position.coordinateClass = coordinateClass;
  return position;
}

// Gives the kind of the error that the action raises, or 0 if it raises none. Exceptions of other
// types pass through and fail the test.
std::uint32_t errorOf(const std::function<void()>& action) {
  try {
    action();
    return 0;
  } catch (const DbErrorC& error) {
    return error.GetKind();
  }
}

// Gives each test a new job of its own and short ways to fill and query it. The helpers reach the
// database through the member job, so they work on the new one after reopen; pointers and
// references taken before that belong to the old one.
class SurveyTest : public DatabaseTest {
protected:
  // The point alone cannot be committed: it needs a position by then, which measure supplies.
  AbstractPointC* newPoint(const wchar_t* id) {
    return createObject<AbstractPointC>(&job->database, id);
  }
  // The result is the object itself, so a test can go on changing it before the transaction writes
  // it.
  TechnicalPointC* measure(AbstractPointC* point, double x, double y, double time = 0) {
    auto* position = createObject<TechnicalPointC>(&job->database);
    position->setAbstractPoint(d_RefC<AbstractPointC>(point));
    position->setPosition(at(x, y));
    position->setTimeStamp(time);
    return position;
  }
  // The id is taken literally, not as a pattern. If the point has several positions, this gives
  // just one of them.
  d_RefC<TechnicalPointC> find(const wchar_t* id) {
    const TechPointIdFilterC filter(id, false);
    return d_ExtentC<TechnicalPointC>(&job->database).select_element(&filter);
  }
  /// Ids and places of the positions that a query gives, in its order.
  std::string positions(const FilterC<TechnicalPointC>* filter, std::uint32_t criterion = byNumber,
                        SortorderEnumT order = SO_Ascending) {
    // Entries are written as a space, the id, a colon and x, such as " A:10 A:11", so one
    // comparison of strings checks both the selection and its order.
    const Order sorting(order, criterion);
    std::ostringstream text;
    d_IteratorC<TechnicalPointC> iterator;
    d_ExtentC<TechnicalPointC>(&job->database).select(filter, &sorting, iterator);
    for (d_RefC<TechnicalPointC> each; iterator.next(each);) {
      const WStringC<16> id(each->getAbstractPoint()->getPointId());
      // Room for sixteen characters of up to three bytes each and the final zero: 16 * 3 + 1 = 49.
      char name[49];
      id.convertToUtf8(name, sizeof name);
      text << ' ' << name << ':' << each->getPosition().point.x;
    }
    return text.str();
  }
  void reopen() {
    // The old job has to be closed first. Assigning the new one directly would open the files
    // while the old one still held them.
    job.reset();
    job = std::make_unique<OpenJob>(directory, "JOB");
  }

  std::unique_ptr<OpenJob> job = newJob();
};

TEST_F(SurveyTest, PointsAreFoundTomorrow) {
  inTransaction([&] {
    auto* day = createObject<ApplicationC>(&job->database, L"Day", 0, 1);
    AbstractPointC* const a = newPoint(L"A");
    AbstractPointC* const a1 = newPoint(L"A1");
    AbstractPointC* const b = newPoint(L"B");
    // The positions are created in an order that is neither that of the ids nor that of the times,
    // so the sort orders below give different texts. Only this one has a creator application.
    measure(b, 30, 5, 3)->setCreatorApplication(d_RefC<ApplicationC>(day));
    measure(a, 10, 5, 1);
    measure(a1, 20, 5, 2);
    measure(a, 11, 5, 4);
  });
  reopen();

  d_TransactionC transaction;
  transaction.begin();
  // Without a filter or another criterion the order is by number, here the order in which the
  // positions were created.
  EXPECT_EQ(positions(nullptr), " B:30 A:10 A1:20 A:11");
  EXPECT_EQ(positions(nullptr, byId), " A:10 A:11 A1:20 B:30");
  EXPECT_EQ(positions(nullptr, byTime, SO_Descending), " A:11 B:30 A1:20 A:10");
  const TechPointIdFilterC exact(L"A", false), pattern(L"A*", true);
  EXPECT_EQ(positions(&exact), " A:10 A:11");
  EXPECT_EQ(positions(&pattern, byId), " A:10 A:11 A1:20");
  const TechPointIdRangeFilterC range(L"A1", L"B");
  // Both ends belong to the range: B is included, and A is left out because it comes before A1.
  EXPECT_EQ(positions(&range, byId), " A1:20 B:30");
  const TechPointTimeRangeFilterC morning(1.5, 3);
  // The upper limit is included, too: of the times 1, 2, 3 and 4, the range from 1.5 to 3 takes 2
  // and 3.
  EXPECT_EQ(positions(&morning, byTime), " A1:20 B:30");
  const d_RefC<ApplicationC> day = d_ExtentC<ApplicationC>(&job->database).select_element(nullptr);
  const TechPointApplicationFilterC ofDay(day), ofNone;
  EXPECT_EQ(positions(&ofDay), " B:30");
  // The filter without an application selects the positions that have no creator, and not all of
  // them.
  EXPECT_EQ(positions(&ofNone, byApplication), " A:10 A1:20 A:11");
  const TechPointCoordinateSystemFilterC sameSystem(grid, false, false, false);
  EXPECT_EQ(positions(&sameSystem, byId), " A:10 A:11 A1:20 B:30");

  // Covers x from 10.5 to 20: 11 lies inside, 20 on the edge and still counts, 10 and 30 are
  // outside.
  const TechPointRectangleFilterC area(RectangleC(grid, {10.5, 0, 0}, {20, 9, 0}));
  EXPECT_EQ(positions(&area), " A1:20 A:11");
  // The map may give the same positions in a different order, so only the lengths of the two texts
  // are compared.
  EXPECT_EQ(positions(&area, onMap).size(), positions(&area).size());
  const TechPointDistanceSortFilterC nearest(grid, {21, 5, 0});
  // From x = 21 the distances are 1 to A1, 9 to B, 10 to A:11 and 11 to A:10.
  EXPECT_EQ(positions(&nearest, onMap), " A1:20 B:30 A:11 A:10");

  const d_ExtentC<TechnicalPointC> extent(&job->database);
  EXPECT_EQ(extent.cardinality(), 4u);
  // The key and its point are plain local objects that never enter the database; the search only
  // reads the id from them.
  TechnicalPointC key;
  AbstractPointC point(L"A1");
  key.setAbstractPoint(d_RefC<AbstractPointC>(&point));
  d_IteratorC<TechnicalPointC> iterator;
  extent.setup_iterator(nullptr, iterator);
  const Order ids(SO_Ascending, byId), places(SO_Ascending, onMap), back(SO_Descending, onMap);
  ASSERT_TRUE(extent.find(iterator, key, &ids, CT_Equal));
  EXPECT_EQ(iterator.get_element()->getTimeStamp(), 2);
  // The nearest one before A1 is the last position of A. It has two, with the times 1 and 4, and
  // the later number comes last.
  ASSERT_TRUE(extent.find(iterator, key, &ids, CT_Less));
  EXPECT_EQ(iterator.get_element()->getTimeStamp(), 4);

  // The map serves only queries that have an area. A search by key, or a selection without a
  // filter, is refused and not answered in some other order.
  EXPECT_EQ(errorOf([&] { extent.find(iterator, key, &places, CT_Equal); }), ERR_Wrong_Index);
  EXPECT_EQ(errorOf([&] { extent.select(nullptr, &places, iterator); }), ERR_Wrong_Index);
  // The map has no descending order, not even with an area.
  EXPECT_EQ(errorOf([&] { extent.select(&area, &back, iterator); }), ERR_Not_Implemented);
  // A filter without any rectangle names no system to search in, which is an error and not an
  // empty result.
  const TechPointRectangleFilterC nowhere;
  EXPECT_EQ(errorOf([&] { extent.select(&nowhere, nullptr, iterator); }),
            ERR_Wrong_Coordinate_System);
  // A status bit that is not known is refused as well, and the transaction can still be committed
  // after these errors.
  const TechPointStatusFilterC unknown(0x40, 0);
  EXPECT_EQ(errorOf([&] { extent.select(&unknown, nullptr, iterator); }), ERR_Invalid_Enum_Value);
  transaction.commit();
}

TEST_F(SurveyTest, PointsAreFoundInAreasOfSeveralSystems) {
  const CoordinateReferenceSystemC other(3, 2, 1);
  inTransaction([&] {
    measure(newPoint(L"A"), 1, 1);
    PositionC place = at(2, 2);
    place.system = other;
    // Replaces the whole position, system included, so B lies in the other system only.
    measure(newPoint(L"B"), 2, 2)->setPosition(place);
  });
  inTransaction([&] {
    TechPointRectangleFilterC areas;
    // The rectangles have the same corners and differ in their system. Each point can match just
    // one of them, so both systems have to be searched to find A and B.
    for (const CoordinateReferenceSystemC& system : {grid, other}) {
      areas.appendRectangle(RectangleC(system, {0, 0, 0}, {9, 9, 0}));
    }
    EXPECT_EQ(positions(&areas, onMap), " A:1 B:2");
  });
}

TEST_F(SurveyTest, MainPositionsAreChosenInTheSystemThatIsAskedFor) {
  d_RefC<TechnicalPointC> measured;
  inTransaction([&] {
    AbstractPointC* const point = newPoint(L"A");
    measured = d_RefC<TechnicalPointC>(measure(point, 1, 1));
    // The same point gets a second position, of class 30 instead of 35 and in a system with
    // another kind of datum. Without a filter for the system, this one is the main position.
    PositionC average = at(2, 2, 30);
    average.system.datumKind = 2;
    measure(point, 2, 2)->setPosition(average);
  });
  TechPointMainPointFilterC main;
  TechPointCoordinateSystemFilterC inGrid(grid, false, false, false);
  FilterListC<TechnicalPointC> both;
  both.appendFilter(&main);
  both.appendFilter(&inGrid);
  inTransaction([&] {
    EXPECT_EQ(positions(&main), " A:2");
    // The choice is made among the positions of the grid. If the filters were applied one after
    // the other, A:2 would be chosen first and then dropped, and nothing would be left.
    EXPECT_EQ(positions(&both), " A:1");
    // Who looks for the other one does not get it in its place.
    const d_ExtentC<TechnicalPointC> extent(&job->database);
    const Order ids(SO_Ascending, byId);
    d_IteratorC<TechnicalPointC> iterator;
    extent.select(&main, &ids, iterator);
    // The position exists and is named exactly, but the iterator carries the filter for main
    // positions, which passes it over.
    EXPECT_FALSE(extent.find(iterator, *measured.ptr(), &ids, CT_Same_Object));
  });
}

TEST_F(SurveyTest, IdsHaveAllCharacters) {
  // The character lies beyond U+FFFF: it takes two units in UTF-16 and four bytes in UTF-8, so the
  // id must survive both conversions whole.
  inTransaction([&] { measure(newPoint(L"\U0001F332"), 1, 1); });
  // But one, behind which an id would be lost.
  EXPECT_EQ(errorOf([&] { inTransaction([&] { measure(newPoint(L"A\nB"), 1, 1); }); }),
            ERR_Corrupt_Text);
  inTransaction([&] {
    // A range without limits selects everything. That only the tree is listed shows that the
    // refused transaction left nothing behind.
    const TechPointIdRangeFilterC every;
    EXPECT_EQ(positions(&every), " \U0001F332:1");
  });
}

// Who keeps a list of the points adds a position to one that he knows.
TEST_F(SurveyTest, ObserversHearOfAPointBeforeItsPositions) {
  struct Observer : DatabaseObserverI {
    void notify(const DatabaseEventC* event) override { classes.push_back(event->classId); }
    std::vector<DomainClassIDEnumT> classes;
  } observer;
  job->database.addObserver(&observer);
  inTransaction([&] {
    measure(newPoint(L"A"), 1, 1);
    measure(newPoint(L"B"), 2, 2);
  });
  // The observer is a local object while the job belongs to the fixture and lives longer, so it
  // has to be removed before the test ends.
  job->database.removeObserver(&observer);
  // The objects were created as point, position, point, position. The events come sorted by class
  // instead: both points (1), then both positions (2).
  EXPECT_EQ(observer.classes, (std::vector<DomainClassIDEnumT>{1, 1, 2, 2}));
}

// The first position shares its record with the point, which gets another one when that moves.
TEST_F(SurveyTest, PointsKeepTheirPositionsWhenOneMoves) {
  inTransaction([&] {
    AbstractPointC* const a = newPoint(L"A");
    measure(a, 1, 1);
    measure(a, 2, 2);
    measure(newPoint(L"B"), 3, 3);
  });
  d_TransactionC transaction;
  transaction.begin();
  const d_RefC<AbstractPointC> a = find(L"A")->getAbstractPoint();
  const d_RefC<AbstractPointC> b = find(L"B")->getAbstractPoint();
  const d_RefC<TechnicalPointC> first = find(L"A");
  // Taken before the move, to check that the object in memory remains the same point when its
  // record gets another number.
  AbstractPointC* const loaded = a.ptr();
  // A's first position goes to B. As the point A shared that record, it is the point that needs a
  // new one, and the position keeps its number.
  first->setAbstractPoint(b);
  first->setPosition(at(1.5, 1));
  transaction.checkpoint();
  EXPECT_STREQ(loaded->getPointId(), L"A");
  // The object has the new number while the reference still has the old one, so the two do not
  // compare equal.
  EXPECT_FALSE(d_RefC<AbstractPointC>(loaded) == a);
  // The moved position was written before B:3 and kept its number, so it comes first among those
  // of B.
  EXPECT_EQ(positions(nullptr, byId), " A:2 B:1.5 B:3");

  // Both with a new point, and with the reference that has the old number.
  first->setAbstractPoint(d_RefC<AbstractPointC>(newPoint(L"C")));
  // The object in memory carries the new number, so the position must be added to A as it is now
  // stored.
  measure(loaded, 4, 4);
  transaction.checkpoint();
  EXPECT_EQ(positions(nullptr, byId), " A:2 A:4 B:3 C:1.5");
  transaction.commit();
  transaction.begin();
  // The reference still has the number from before the move and must lead to A all the same: B's
  // remaining position appears as A:3 below, also after the job has been opened again.
  find(L"B")->setAbstractPoint(a);
  transaction.commit();
  reopen();
  transaction.begin();
  EXPECT_EQ(positions(nullptr, byId), " A:2 A:3 A:4 C:1.5");
  transaction.commit();
}

// The number that a point would have had is the next one's: references that were kept don't go
// there.
TEST_F(SurveyTest, PointsKeepTheirNumbersWhenAMoveIsRefused) {
  d_RefC<AbstractPointC> a, b;
  inTransaction([&] {
    a = measure(newPoint(L"A"), 1, 1)->getAbstractPoint();
    b = measure(newPoint(L"B"), 2, 2)->getAbstractPoint();
  });
  EXPECT_EQ(errorOf([&] {
              inTransaction([&] {
                // The move would give A a new number, but deleting B while it gets this position
                // makes the transaction fail, and with it the change of number.
                find(L"A")->setAbstractPoint(b);
                // Deletes through a temporary copy, so that the kept reference b is not changed by
                // the call.
                d_RefC<AbstractPointC>(b).delete_object();
              });
            }),
            ERR_Reference_Violated);
  // Takes the next number, which is the one that A would have got in the refused move.
  inTransaction([&] { measure(newPoint(L"C"), 3, 3); });
  inTransaction([&] {
    find(L"A").delete_object();
    d_RefC<AbstractPointC>(a).delete_object();
  });
  EXPECT_EQ(
      errorOf([&] {
        // The reference names a deleted point, so the error is the right answer. Had it been
        // redirected to the new number, it would lead to C and the call would succeed.
        inTransaction([&] { createObject<TechnicalPointC>(&job->database)->setAbstractPoint(a); });
      }),
      ERR_Reference_Violated);
}

// Programs that work with storage.h know more of a position than objects do.
TEST_F(SurveyTest, PositionsKeepWhatObjectsLack) {
  inTransaction([&] { measure(newPoint(L"A"), 1, 1); });
  // The handle belongs to the same open job, so the calls below change records beside the object
  // layer and without its knowledge.
  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  KV7_SESSIONINFO session;
  std::strcpy(session.name, "morning");
  ASSERT_EQ(KV7_Add(handle, session), KV7_OK);
  KV7_TRFSET system;
  std::strcpy(system.name, "grid");
  ASSERT_EQ(KV7_Add(handle, system), KV7_OK);
  // Reads the position from the file, past any object in memory. There is only one in the job, and
  // its time is not negative, so the search from 0 finds it.
  const auto stored = [&] {
    KV7_COORD position;
    KV7_ITERATORSTATE state;
    EXPECT_EQ(KV7_Find(handle, position, state, KV7_KEYTYPE::CoordinateTime,
                       KV7_COMPTYPE::GreaterOrEqual, 0),
              KV7_OK);
    return position;
  };
  KV7_COORD position = stored();
  // Adding the session and the set has filled in their numbers, so both must be added before the
  // position can name them.
  position.session = session.number;
  position.transformationSet = static_cast<std::uint16_t>(system.key);
  position.flags = 4;
  position.spareValue1 = 1.5;
  ASSERT_EQ(KV7_Update(handle, position, nullptr, nullptr), KV7_OK);

  // Only the time is changed through the object. The fields set above are unknown to it and have
  // to remain in the record when it is written.
  inTransaction([&] { find(L"A")->setTimeStamp(1); });
  position = stored();
  EXPECT_EQ(position.Time, 1);
  EXPECT_EQ(position.session, session.number);
  EXPECT_EQ(position.transformationSet, system.key);
  EXPECT_EQ(position.flags, 4);
  EXPECT_EQ(position.spareValue1, 1.5);

  // The set is gone from here on, and the position must remain writable nevertheless.
  ASSERT_EQ(KV7_DelByKey(handle, system), KV7_OK);
  inTransaction([&] {  // also what is stored when the object has been read already
    // The order matters: the object is read first, then the record is changed behind it, then the
    // object is changed. Writing it must start from the record as it is stored by then, or the
    // value 2.5 would be lost.
    TechnicalPointC* const object = find(L"A").ptr();
    position = stored();
    position.spareValue1 = 2.5;
    ASSERT_EQ(KV7_Update(handle, position, nullptr, nullptr), KV7_OK);
    object->setTimeStamp(2);
  });
  EXPECT_EQ(stored().Time, 2);
  EXPECT_EQ(stored().spareValue1, 2.5);
}

TEST_F(SurveyTest, StationsAndControlPointsKeepWhatObjectsLack) {
  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  KV7_GPS_REFERENCESTATION station;
  station.status = 0x101;
  ASSERT_EQ(KV7_Add(handle, station), KV7_OK);
  KV7_TRANSFORM transformation;
  std::strcpy(transformation.name, "grid");
  ASSERT_EQ(KV7_Add(handle, transformation), KV7_OK);
  KV7_TRF_CONTROL pair;
  // The pair names its transformation by key, so the transformation has to be added first.
  pair.ulTrfNum = transformation.key;
  std::strcpy(pair.source.PointID, "A");
  std::strcpy(pair.dest.PointID, "A");
  pair.source.undulation = pair.dest.undulation = 47.5f;
  ASSERT_EQ(KV7_Add(handle, pair), KV7_OK);

  inTransaction([&] {
    // Changes the reference id only; the status 0x101 in the same record has to remain.
    d_ExtentC<GpsReferenceStationC>(&job->database).select_element(nullptr)->setReferenceId(7);
    const d_RefC<ControlPointPairC> points =
        d_ExtentC<ControlPointPairC>(&job->database).select_element(nullptr);
    // Starts from a copy of the source point, so only the coordinates differ from what was stored.
    TransformationControlPointC elsewhere(points->getSourcePoint());
    elsewhere.setCoordinatePoint({1, 2, 3});
    points->setSourcePoint(elsewhere);
  });
  KV7_ITERATORSTATE stations, pairs;
  ASSERT_EQ(KV7_Read(handle, station, stations, KV7_SEQUENCE::First, 0), KV7_OK);
  EXPECT_EQ(station.referenceId, 7);
  EXPECT_EQ(station.status, 0x101);
  ASSERT_EQ(KV7_Read(handle, pair, pairs, KV7_SEQUENCE::First, 0), KV7_OK);
  // The value belongs to a place. The source point has moved and loses it; the destination has not
  // and keeps its 47.5.
  EXPECT_EQ(pair.source.undulation, 0);
  EXPECT_EQ(pair.dest.undulation, 47.5f);
}

// A long walk asks its tester now and then, who may write the record that was read last.
TEST_F(SurveyTest, WalksSeeWhatIsWrittenInTheirPauses) {
  struct Writer : DbAbortTesterI {
    bool IsAbortRequested() override {
      // Writes the prepared record each time it is asked, and stops the walk only if that fails.
      return KV7_Update(handle, position, nullptr, nullptr) != KV7_OK;
    }
    short handle = 0;
    KV7_COORD position;
  } writer;
  PositionC last = at(9, 9);
  last.system.datumKind = 2;
  inTransaction([&] {
    AbstractPointC* const point = newPoint(L"A");
    // Eight positions in the grid that do not match the filter. The walk has to pass them before
    // it gets to the ninth, the only one that matches.
    for (int i = 1; i < 9; ++i) {
      measure(point, i, i);
    }
    measure(point, 9, 9)->setPosition(last);
  });
  writer.handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Read(writer.handle, writer.position, state, KV7_SEQUENCE::Last, 0), KV7_OK);
  // Changed in memory only. The file still has the time 0 when the walk begins; the first call of
  // the tester writes the 7.
  writer.position.Time = 7;
  inTransaction([&] {
    const TechPointCoordinateSystemFilterC filter(last.system, false, false, false);
    const d_ExtentC<TechnicalPointC> extent(&job->database);
    // Giving 0 here would mean that the walk had used a record read before the pause.
    EXPECT_EQ(extent.select_element(&filter, nullptr, &writer)->getTimeStamp(), 7);
  });
}

// They may go along the map; a program that begins to read without a search does not.
TEST_F(SurveyTest, QueriesLeaveTheOrderOfRecords) {
  inTransaction([&] {
    measure(newPoint(L"A"), 1, 1);
    // The position has to be written before the map is searched in the same transaction.
    d_TransactionC::current()->checkpoint();
    const TechPointRectangleFilterC area(RectangleC(grid, {0, 0, 0}, {9, 9, 0}));
    EXPECT_EQ(positions(&area, onMap), " A:1");
  });
  KV7_COORD position;
  // The state is new and no search has set an order for it, so the reading must begin with a
  // usable order even though the query before it used the map.
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Read(KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle(), position,
                     state, KV7_SEQUENCE::First, 0),
            KV7_OK);
}

TEST_F(SurveyTest, PointsExchangeTheirIds) {
  const wchar_t* const ids[] = {L"A", L"B", L"C"};
  inTransaction([&] {
    for (int i = 0; i < 3; ++i) {
      measure(newPoint(ids[i]), i, 0);
    }
  });
  inTransaction([&] {
    d_RefC<AbstractPointC> points[3];
    // The points are collected before any is renamed; afterwards a search for B could find the
    // former A.
    for (int i = 0; i < 3; ++i) {
      points[i] = find(ids[i])->getAbstractPoint();
    }
    // The ids move round in a circle: A becomes B, B becomes C and C becomes A. Whatever order
    // they are written in, one point takes an id that another still has.
    for (int i = 0; i < 3; ++i) {
      points[i]->setPointId(ids[(i + 1) % 3]);
    }
  });
  // Sorted by number, the positions stay in their old order with x = 0, 1 and 2; only the ids have
  // moved.
  inTransaction([&] { EXPECT_EQ(positions(nullptr), " B:0 C:1 A:2"); });
}

// A measurement that has lost its position is not taken for that of the next one.
TEST_F(SurveyTest, PointsAreMeasuredAgain) {
  d_RefC<TechnicalPointC> deleted;
  d_RefC<ZNTMeasurementC> measurement;
  inTransaction([&] {
    recordDay(job->database, 1);
    deleted = measure(newPoint(L"A"), 1, 1);
    // Writes the position, so that it has its number before the measurement names it.
    d_TransactionC::current()->checkpoint();
    measurement = d_ExtentC<ZNTMeasurementC>(&job->database).select_element(nullptr);
    measurement->setResultTechPoint(deleted);
  });
  inTransaction([&] {
    AbstractPointC* const point = deleted->getAbstractPoint().ptr();
    d_ObjectC::deleteObject(deleted.ptr());
    // The deletion is written on its own, so the new position cannot simply take over the record
    // of the old one. The point has no position at this moment; it must get one before the commit,
    // which refuses a point without any.
    d_TransactionC::current()->checkpoint();
    measure(point, 2, 2);
  });
  KV7_COORD again;
  inTransaction([&] {
    // The measurement keeps its reference, which now leads to nothing, and above all not to the
    // new position of the same point.
    EXPECT_FALSE(measurement->getResultTechPoint().IsInDB());
    EXPECT_EQ(find(L"A")->getPosition().point.x, 2);
    // The reference still tells its number though the object is gone.
    again.PntNum = measurement->getResultTechPoint().getObjectId().getUniqueId();
  });
  again.APntNum = again.PntNum;  // the deleted one comes back
  EXPECT_EQ(KV7_Add(KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle(), again,
                    nullptr, nullptr),
            KV7_OK);
  // A record with the old number is enough to make the reference valid again, so the number in the
  // measurement had not been changed.
  inTransaction([&] { EXPECT_TRUE(measurement->getResultTechPoint().IsInDB()); });
}

// Its former measurements keep the new positions out of the point's own record.
TEST_F(SurveyTest, FeaturesKeepPointsThatAreMeasuredAgain) {
  d_RefC<TechnicalPointC> position;
  d_RefC<FeatureC> trees;
  inTransaction([&] {
    recordDay(job->database, 1);
    position = measure(newPoint(L"A"), 1, 1);
    // The number is needed below as the id of a vertex, and it is fixed once the position has been
    // written.
    d_TransactionC::current()->checkpoint();
    d_ExtentC<ZNTMeasurementC>(&job->database)
        .select_element(nullptr)
        ->setResultTechPoint(position);
    GMP::Point3DC place(1, 1, 0);
    // The id ties the vertex to the position: when the point is measured again, the feature looks
    // up the new place by it.
    place.GetVertex().SetID(static_cast<std::int32_t>(position->getObjectId().getUniqueId()));
    const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
    const GMP::RefCountPtrC<GMP::SpatialReferenceC> system = new GMP::UnknownCoordinateSystemC(3);
    system->SetCoordinateReferenceSystem({3, 1, 0});
    group->SetSpatialReference(system.get());
    group->AddPoints({&place, 1});
    auto* const feature = createObject<FeatureC>(&job->database);
    feature->setFeatureId(L"trees");
    feature->setGeometry(FeatureC::GeometryPtrC(group.get()));
    feature->modifyStatus(4, 0);  // it follows its points
    trees = d_RefC<FeatureC>(feature);
  });
  for (const int x : {2, 3, 4}) {
    inTransaction([&] {
      // Fetched before the position is deleted, because the point is reached through it.
      AbstractPointC* const point = position->getAbstractPoint().ptr();
      position.delete_object();
      d_TransactionC::current()->checkpoint();
      // In this round the feature is written while its point has no position at all. The tie
      // between the two has to survive that.
      if (x == 3) {  // another day
        trees->setFeatureType(0);
        d_TransactionC::current()->checkpoint();
      }
      position = measure(point, x, 1);
    });
    inTransaction([&] {
      const auto geometry = trees->getGeometry();
      const auto& group = static_cast<const GMP::MultipointC&>(*geometry);
      ASSERT_EQ(group.GetPointCount(), 1u);
      // The position has x as its first coordinate and 1 as its second. The geometry has the axes
      // the other way round, so x is found in Y.
      EXPECT_EQ(group.GetPoint(0)->GetVertex().GetY(), x);
      trees->setFeatureType(static_cast<std::uint8_t>(x));  // stores the geometry as it is now
    });
  }
  inTransaction([&] {  // no tree any more: it is deleted, and taken out of the group
    // Only marked, not removed: the position can still be read and leads to its point in the next
    // transaction.
    position->modifyStatus(TechnicalPointC::logDeleted, 0);
    const auto geometry = trees->getGeometry();
    static_cast<GMP::MultipointC&>(*geometry).RemovePoints(0, 1);
    trees->setGeometry(geometry);
  });
  // The new position belongs to a point whose vertex was taken out, so it must not bring the
  // vertex back.
  inTransaction([&] { measure(position->getAbstractPoint().ptr(), 5, 1); });
  inTransaction([&] {
    const auto geometry = trees->getGeometry();
    EXPECT_EQ(static_cast<const GMP::MultipointC&>(*geometry).GetPointCount(), 0u);
  });
}

// Results may still name a deleted position. No other one takes its number, not even in a point
// that has moved.
TEST_F(SurveyTest, NumbersOfDeletedPositionsStayFree) {
  d_RefC<TechnicalPointC> deleted;
  inTransaction([&] {
    measure(newPoint(L"A"), 1, 1);
    measure(newPoint(L"B"), 2, 2);
    deleted = measure(newPoint(L"C"), 3, 3);
  });
  inTransaction([&] {
    // Point and position go together; a point left without a position could not be committed.
    d_ObjectC::deleteObject(deleted->getAbstractPoint().ptr());
    d_ObjectC::deleteObject(deleted.ptr());
  });
  inTransaction([&] {
    const d_RefC<AbstractPointC> a = find(L"A")->getAbstractPoint();
    AbstractPointC* const loaded = a.ptr();
    // The two moves below leave A and then B in need of new numbers. This is where the number of
    // the deleted position could be handed out again by mistake.
    find(L"A")->setAbstractPoint(find(L"B")->getAbstractPoint());
    d_TransactionC::current()->checkpoint();
    measure(loaded, 4, 4);
    find(L"B")->setAbstractPoint(d_RefC<AbstractPointC>(newPoint(L"D")));
    d_TransactionC::current()->checkpoint();
    // If the number had been given to another record, the reference would lead there and be valid.
    EXPECT_FALSE(deleted.IsInDB());
  });
  inTransaction([&] {  // a point that is measured again
    deleted = find(L"A");
    const d_RefC<AbstractPointC> a = deleted->getAbstractPoint();
    d_ObjectC::deleteObject(deleted.ptr());
    // Writes the deletion before the point is measured again, so the new position is created when
    // the old number is already unused.
    d_TransactionC::current()->checkpoint();
    measure(a.ptr(), 5, 5);
  });
  inTransaction([&] {
    EXPECT_FALSE(deleted.IsInDB());
    EXPECT_EQ(find(L"A")->getPosition().point.x, 5);
  });
}

TEST_F(SurveyTest, PointsAreMarkedAndDeleted) {
  inTransaction([&] {
    measure(newPoint(L"A"), 1, 1);
    measure(newPoint(L"B"), 2, 2);
  });
  inTransaction([&] {
    const d_RefC<TechnicalPointC> a = find(L"A");
    a->modifyStatus(TechnicalPointC::logDeleted, 0);
    // The mark on the position and the one on the point are separate and are set one by one;
    // neither removes a record.
    a->getAbstractPoint()->modifyStatus(AbstractPointC::markedDeleted, 0);
    find(L"B")->getAbstractPoint()->setPointId(L"B2");
  });
  const TechPointStatusFilterC marked(TechnicalPointC::logDeleted, 0);
  inTransaction([&] {  // what corrects a whole day meets the deleted ones, too
    d_ExtentC<TechnicalPointC>(&job->database).select_element(&marked)->setTimeStamp(3);
  });
  inTransaction([&] {
    const TechPointIdFilterC all;
    EXPECT_EQ(positions(nullptr), " A:1 B2:2");
    // The id filter leaves out marked positions even when it names no id, while a query without a
    // filter gives them as well.
    EXPECT_EQ(positions(&all), " B2:2");
    EXPECT_EQ(positions(&marked), " A:1");
    const d_RefC<TechnicalPointC> a =
        d_ExtentC<TechnicalPointC>(&job->database).select_element(&marked);
    EXPECT_EQ(a->getTimeStamp(), 3);
    EXPECT_EQ(a->getAbstractPoint()->getStatus(), 1u);
    // The point is reached through the position, so it is deleted first.
    d_ObjectC::deleteObject(a->getAbstractPoint().ptr());
    d_ObjectC::deleteObject(a.ptr());
  });
  inTransaction([&] {
    EXPECT_EQ(positions(nullptr), " B2:2");
    EXPECT_EQ(d_ExtentC<TechnicalPointC>(&job->database).cardinality(), 1u);
    newPoint(L"Lonely");
    // A point without a position is found out at the commit and not when it is created.
    EXPECT_EQ(errorOf([] { d_TransactionC::current()->commit(); }), ERR_Parent_Without_Child);
    // The failed commit has ended the transaction. A new one is begun, so that inTransaction has
    // one to finish.
    d_TransactionC::current()->begin();
  });
}

// The new ones are written when the old ones have gone. Results name them by the numbers that they
// get then.
TEST_F(SurveyTest, PositionsAndPointsAreReplaced) {
  constexpr std::uint32_t control = 45;  // of which a point has one
  inTransaction([&] {
    createObject<ApplicationC>(&job->database, L"Day", 0, 1);
    measure(newPoint(L"A"), 1, 1)->setPosition(at(1, 1, control));
    measure(newPoint(L"B"), 2, 2);
  });
  inTransaction([&] {
    const d_RefC<TechnicalPointC> former = find(L"A");
    // For a moment the point has two positions of the class of which it may have one. This is
    // allowed only because the old one is deleted before the commit, and the deletion has to be
    // written first.
    TechnicalPointC* const present = measure(former->getAbstractPoint().ptr(), 3, 3);
    present->setPosition(at(3, 3, control));
    GenericResultAccessorC result;
    result.attachApplResult(d_ExtentC<ApplicationC>(&job->database).select_element(nullptr).ptr(),
                            "Control");
    VariantC value;
    // The position is new and has no stored number yet. The result must be written with the number
    // that it gets in the end, which the check after reopening shows.
    value.setTechPointRefVal(d_RefC<TechnicalPointC>(present));
    result.setVariant("position", value);
    d_ObjectC::deleteObject(former.ptr());
  });
  reopen();
  inTransaction([&] {
    const auto application = d_ExtentC<ApplicationC>(&job->database).select_element(nullptr);
    VariantC value;
    ASSERT_TRUE(application->peekGenericResult()->getVariant("position", value));
    EXPECT_EQ(value.getTechPointRefVal()->getPosition().point.x, 3);

    const d_RefC<TechnicalPointC> former = find(L"A");
    // The new point has the id of one that still exists and is deleted only in the next lines, so
    // two points are called A until then.
    find(L"B")->setAbstractPoint(d_RefC<AbstractPointC>(newPoint(L"A")));
    d_ObjectC::deleteObject(former->getAbstractPoint().ptr());
    d_ObjectC::deleteObject(former.ptr());
  });
  inTransaction([&] { EXPECT_EQ(positions(nullptr), " A:2"); });
}

// Neither the file of joint changes stays behind, nor places of points that are gone.
TEST_F(SurveyTest, AnEmptiedJobIsEmptyTomorrow) {
  inTransaction([&] {
    for (int i = 0; i < 50; ++i) {
      measure(newPoint((L"P" + std::to_wstring(i)).c_str()), i, 0);
    }
  });
  reopen();
  // Made after reopen, because the extent keeps the address of the database that is open now.
  const d_ExtentC<TechnicalPointC> extent(&job->database);
  inTransaction([&] {
    d_IteratorC<TechnicalPointC> iterator;
    extent.setup_iterator(nullptr, iterator);
    for (d_RefC<TechnicalPointC> each; iterator.next(each);) {
      // The point is reached through its position and therefore deleted before it. The iterator
      // must go on although the object it has just given is gone.
      d_ObjectC::deleteObject(each->getAbstractPoint().ptr());
      each.delete_object();
    }
  });
  // Closes the files explicitly, because the directory is checked before the job is opened again.
  job->database.close();
  for (const auto& file : std::filesystem::directory_iterator(directory)) {
    EXPECT_NE(file.path().extension(), ".X25");
  }
  reopen();
  inTransaction([&] {
    // Wide enough for the former places, whose x ran from 0 to 49, so a place left behind on the
    // map would show.
    const TechPointRectangleFilterC everywhere(RectangleC(grid, {-1, -1, 0}, {99, 99, 0}));
    EXPECT_EQ(positions(nullptr), "");
    EXPECT_EQ(positions(&everywhere, onMap), "");
    // An emptied map has to take new places again.
    measure(newPoint(L"New"), 5, 5);
    d_TransactionC::current()->checkpoint();
    EXPECT_EQ(positions(&everywhere, onMap), " New:5");
  });
}

TEST_F(SurveyTest, IteratorsOnTheMapGoTheirOwnWays) {
  inTransaction([&] {
    for (int i = 0; i < 20; ++i) {
      measure(newPoint((L"P" + std::to_wstring(i)).c_str()), i, 0);
    }
  });
  d_TransactionC transaction;
  transaction.begin();
  const d_ExtentC<TechnicalPointC> extent(&job->database);
  // Holds x from 5 to 14 with both edges, which makes ten of the twenty positions.
  const TechPointRectangleFilterC area(RectangleC(grid, {5, -1, 0}, {14, 1, 0}));
  const Order places(SO_Ascending, onMap);
  // Thousands of iterators are open on the map at once, so none may depend on a position that they
  // share.
  std::vector<d_IteratorC<TechnicalPointC>> iterators(3000);
  for (d_IteratorC<TechnicalPointC>& each : iterators) {
    extent.select(&area, &places, each);
  }
  // A copy walks by itself: the one that it was copied from still stands on the first element
  // afterwards.
  d_IteratorC<TechnicalPointC> one = iterators[0];
  std::vector<d_RefC<TechnicalPointC>> seen;
  for (; one.not_done(); one.advance()) {
    // The order on the map is not known beforehand, so it is recorded here and the later steps are
    // compared with it.
    seen.push_back(one.get_element());
  }
  ASSERT_EQ(seen.size(), 10u);
  EXPECT_TRUE(iterators[0].get_element() == seen[0]);
  iterators[0].advance();
  d_IteratorC<TechnicalPointC> two = iterators[0];
  two.stepBack();
  EXPECT_TRUE(two.get_element() == seen[0]);
  // Removes the iterator that two was copied from together with 1999 others; the copy has to work
  // without them.
  iterators.erase(iterators.begin(), iterators.begin() + 2000);
  // With true the iterator goes to the last element instead of the first.
  two.reset(true);
  EXPECT_TRUE(two.get_element() == seen[9]);
  two.stepBack();
  EXPECT_TRUE(two.get_element() == seen[8]);
  two.advance();
  EXPECT_TRUE(two.get_element() == seen[9]);
  transaction.commit();
  job->database.close();
  // An iterator that outlives the open database reports an error instead of reading on.
  EXPECT_EQ(errorOf([&] { two.advance(); }), ERR_Database_Closed);
}

TEST_F(SurveyTest, StationsInstrumentsAndAttachments) {
  // A run of 0xE9 bytes is not valid UTF-8, so the path is kept only if it is stored byte by byte,
  // without conversion.
  const std::string path(240, '\xE9');
  inTransaction([&] {
    auto* station = createObject<GpsReferenceStationC>(&job->database);
    station->setReferenceId(7);
    station->setStationPoint(d_RefC<TechnicalPointC>(measure(newPoint(L"S"), 1, 1)));
    station->setCoordinateReferenceSystem({1, 2, 3});
    station->setCoordinates({4, 5, 6});
    // Thirty characters that take three bytes each in UTF-8, 90 in total; none may be lost on the
    // way to the file and back.
    station->setAntennaName(std::wstring(30, L'\x20AC').c_str());
    station->setAntennaHeight(1.5f);
    // Created second but with the lower id, so the sorted query below must turn the order round.
    // It has no station point, which is allowed.
    createObject<GpsReferenceStationC>(&job->database)->setReferenceId(3);
    auto* instrument = createObject<InstrumentInfoC>(&job->database);
    instrument->setInstrumentInfoData(InstrumentInfoDataC(
        L"Instrument", 1, "type", "family", "0123456789ABCDEF", "edm", 0.5f, 2, 3, 4, 5));
    // 200 is above 127, so it comes back right only if a byte is read without a sign.
    instrument->setInstrumentGroup(200);
    auto* attachment = createObject<JobAttachmentC>(&job->database);
    attachment->setIdentifier(L"photo");
    attachment->setFilePath(path.c_str());
    attachment->setKind(2);
  });
  reopen();
  inTransaction([&] {
    const SortCriterionC<GpsReferenceStationC> byReference(SO_Ascending, 1);
    d_IteratorC<GpsReferenceStationC> stations;
    d_ExtentC<GpsReferenceStationC>(&job->database).select(nullptr, &byReference, stations);
    EXPECT_EQ(stations.get_element()->getReferenceId(), 3);
    stations.advance();
    const GpsReferenceStationC& station = *stations.get_element().ptr();
    EXPECT_STREQ(station.getStationPoint()->getAbstractPoint()->getPointId(), L"S");
    EXPECT_TRUE(station.getCoordinateReferenceSystem().isEqual({1, 2, 3}));
    EXPECT_EQ(station.getCoordinates().z, 6);
    EXPECT_EQ(station.getAntennaName(), std::wstring(30, L'\x20AC'));
    EXPECT_EQ(station.getAntennaHeight(), 1.5f);

    const d_RefC<InstrumentInfoC> instrument =
        d_ExtentC<InstrumentInfoC>(&job->database).select_element(nullptr);
    EXPECT_STREQ(instrument->getInstrumentInfoData().getInstrumentSerialNum(), "0123456789ABCDEF");
    EXPECT_EQ(instrument->getInstrumentInfoData().getTargetSearchFwVersion(), 5u);
    EXPECT_EQ(instrument->getInstrumentGroup(), 200u);
    instrument->setInstrumentInfoData(
        InstrumentInfoDataC(L"", 0, "seventeen letters", "", "", "", 0, 0, 0, 0, 0));
    EXPECT_EQ(errorOf([] { d_TransactionC::current()->commit(); }), ERR_Text_Too_Long);
    // As the commit failed, the rest of the checks needs a new transaction.
    d_TransactionC::current()->begin();

    const d_RefC<JobAttachmentC> attachment =
        d_ExtentC<JobAttachmentC>(&job->database).select_element(nullptr);
    EXPECT_EQ(attachment->getFilePath(), path);
    EXPECT_STREQ(attachment->getIdentifier(), L"photo");
    // No result was ever given to the attachment, and peeking has to say so with null.
    EXPECT_EQ(attachment->peekGenericResult(), nullptr);
  });
}

}  // namespace
