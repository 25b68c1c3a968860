// Points: what joins which record, what is refused, searches, and satellite measurements.
#include <surveyjob/values.h>

#include <cmath>
#include <ctime>
#include <functional>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "storage_library/points/main_coordinate.h"
#include "storage_library/points/point_filter.h"
#include "storage_library/points/point_record.h"
#include "storage_library/record_support.h"
#include "storage_library/records/spatial_searches.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using enum KV7_COMPTYPE;
using enum KV7_SEQUENCE;
using storage::hasCoordinate;
using storage::hasIdentity;

constexpr auto byId = KV7_KEYTYPE::PointId;
constexpr auto byNumber = KV7_KEYTYPE::PointNumber;
// A find with this key only begins a search: the first point is delivered by the following read
// with Next. That is why walks over the map start with Next, while walks along an index start with
// First or Last.
constexpr auto onMap = KV7_KEYTYPE::Spatial;

KV7_PNTINFO info(const std::string& id) {
  KV7_PNTINFO point;
  setText(point.PointID, id);
  return point;
}

// Datum 1 and system 3 are those that inArea searches. A coordinate with other values would be on
// another map and not be found there.
KV7_COORD coordinate(std::uint32_t point, char coordinateClass, double x = 0, double y = 0) {
  KV7_COORD coord;
  coord.APntNum = point;
  coord.coordinateClass = static_cast<std::uint8_t>(coordinateClass);
  coord.CSysK = 3;
  coord.DatmK = 1;
  coord.X = x;
  coord.Y = y;
  return coord;
}

class Points : public RecordTest {
protected:
  std::uint32_t addInfo(const std::string& id) { return add(info(id)); }
  // The coordinate is a copy, so the number that the add writes into it reaches the caller only as
  // the result. The caller's own structure keeps its old number.
  std::uint32_t addCoordinate(KV7_COORD coord) {
    EXPECT_EQ(KV7_Add(job, coord, nullptr, nullptr), KV7_OK);
    return coord.PntNum;
  }
  KV7_PNTCOORD record(std::uint32_t number) {
    KV7_PNTCOORD point;
    KV7_ITERATORSTATE state = {.recordNumber = number, .index = 19};
    EXPECT_EQ(KV7_Read(job, point, state, Current, 0), KV7_OK) << number;
    return point;
  }
  /// The numbers that a walk delivers.
  template <class Structure>
  std::vector<std::uint32_t> walk(Structure structure, KV7_ITERATORSTATE state, KV7_SEQUENCE first,
                                  KV7_SEQUENCE onwards) {
    // The state is a copy too, so a caller can start several walks from the same one. The loop
    // ends at any status but KV7_OK, so an error looks like the end of the walk and shows as
    // missing numbers.
    std::vector<std::uint32_t> numbers;
    for (KV7_SEQUENCE next = first; KV7_Read(job, structure, state, next, 0) == KV7_OK;
         next = onwards) {
      std::uint32_t number = 0;
      // Relies on each structure that is walked beginning with its 32-bit record number. For
      // KV7_COORD that is the number of the coordinate, not of its point.
      std::memcpy(&number, &structure, sizeof number);
      numbers.push_back(number);
    }
    return numbers;
  }
  std::vector<std::uint32_t> inArea(double x1, double y1, double x2, double y2) {
    KV7_PNTFILTER filter;
    filter.rectangles[0] = {
        .isSet = 1,
        .rectangle = {
            .DatmK = 1, .CSysK = 3, .first = {.X = x1, .Y = y1}, .second = {.X = x2, .Y = y2}}};
    EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    KV7_PNTCOORD point;
    KV7_ITERATORSTATE state;
    EXPECT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_OK);
    std::vector<std::uint32_t> numbers = walk(point, state, Next, Next);
    EXPECT_EQ(KV7_FinalizeIteration(job, KV7_RECTYPE::Point, state), KV7_OK);
    // A finished search delivers nothing more, even if its state is used again.
    EXPECT_EQ(KV7_Read(job, point, state, Next, 0), KV7_NO_MORE_RECORDS);
    KV7_ClearFilter(job, KV7_RECTYPE::Point);
    // The order on the map says nothing about the numbers, so they are sorted to make them
    // comparable.
    std::sort(numbers.begin(), numbers.end());
    return numbers;
  }
};

using Numbers = std::vector<std::uint32_t>;

TEST_F(Points, TheFirstCoordinateJoinsItsPoint) {
  const std::uint32_t point = addInfo("P1");
  // A point that has only an identity gives its record to the first coordinate, so both have one
  // number. The second coordinate needs a record of its own, with the coordinate flag alone; it
  // still tells the id of its point. One point with two coordinates thus makes two records.
  EXPECT_EQ(addCoordinate(coordinate(point, '#', 1, 2)), point);
  const std::uint32_t second = addCoordinate(coordinate(point, '#', 3, 4));
  EXPECT_NE(second, point);
  EXPECT_EQ(record(point).info.InfFlg, hasIdentity | hasCoordinate);
  EXPECT_EQ(record(second).info.InfFlg, hasCoordinate);
  EXPECT_STREQ(record(second).info.PointID, "P1");
  EXPECT_EQ(record(second).coord.APntNum, point);
  EXPECT_EQ(count(KV7_RECTYPE::Point), 2U);

  KV7_PNTCOORD whole = {.info = info("P2"), .coord = coordinate(0, '#')};
  ASSERT_EQ(KV7_Add(job, whole, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(whole.info.APntNum, whole.coord.PntNum);
  EXPECT_EQ(whole.coord.APntNum, whole.coord.PntNum);
  EXPECT_STREQ(whole.info.PointID, "P2");

  const std::uint32_t other = addInfo("P3");  // it was measured under the wrong id
  ASSERT_EQ(KV7_DelByKey(job, whole.coord), KV7_OK);
  whole.coord.APntNum = other;
  // The structure still carries the number that it had at P2. The new point has no coordinate yet,
  // so its record is used and the number is replaced by that of P3.
  EXPECT_EQ(addCoordinate(whole.coord), other);
}

// Programs write -1 for no number, which the file would not keep.
TEST_F(Points, APointWithANumberThatNoneCanHaveGetsAnother) {
  KV7_PNTCOORD whole = {.info = info("P1"), .coord = coordinate(0, '#', 1, 2)};
  whole.info.APntNum = IDX_NONE;
  ASSERT_EQ(KV7_Add(job, whole, nullptr, nullptr), KV7_OK);
  // The search compares the number on the map with the one handed back. Both must be the newly
  // assigned one, or the map would point to a record that does not exist.
  EXPECT_EQ(inArea(1, 2, 1, 2), Numbers{whole.info.APntNum});
  KV7_COORD second = coordinate(whole.info.APntNum, '#', 3, 4);
  second.PntNum = IDX_NONE;
  const std::uint32_t added = addCoordinate(second);
  EXPECT_EQ(inArea(3, 4, 3, 4), Numbers{added});
  KV7_PNTINFO identity = info("P2");
  identity.APntNum = IDX_NONE;
  EXPECT_STREQ(record(add(identity)).info.PointID, "P2");
}

// Also in a job with lines, whose corners may have waited for it.
TEST_F(Points, TheCoordinateAddedLastIsTheCurrentOne) {
  addFeature("line");
  const std::uint32_t point = addInfo("P");
  addCoordinate(coordinate(point, '#'));
  const std::uint32_t last = addCoordinate(coordinate(point, '#'));
  KV7_COORD current;
  KV7_ITERATORSTATE state;
  // The state names no record, so Current means the one that the job dealt with last. The second
  // coordinate has a number other than the point, which tells it apart from the point's own
  // record.
  EXPECT_EQ(KV7_Read(job, current, state, Current, 0), KV7_OK);
  EXPECT_EQ(current.PntNum, last);
}

TEST_F(Points, RefusesWhatDoesNotFit) {
  const auto addStatus = [&](const std::string& id) {
    KV7_PNTINFO point = info(id);
    return KV7_Add(job, point);
  };
  EXPECT_EQ(addStatus(""), KV7_INVALID_DATA);
  // Ids have 1 to 48 characters: 49 are refused and not cut off, 48 are accepted.
  EXPECT_EQ(addStatus(std::string(49, 'x')), KV7_INVALID_DATA);
  EXPECT_EQ(addStatus(std::string(48, 'x')), KV7_OK);
  const std::uint32_t point = addInfo("P1");
  EXPECT_EQ(addStatus("P1"), KV7_DUPLICATE_KEY);
  // P and P10 share their beginning with P1 but are ids of their own. A comparison by prefix would
  // refuse them.
  EXPECT_EQ(addStatus("P"), KV7_OK);
  EXPECT_EQ(addStatus("P10"), KV7_OK);
  KV7_PNTINFO deleted{.APntNum = point};
  ASSERT_EQ(KV7_DeleteAbstractPoint(job, deleted), KV7_OK);
  EXPECT_EQ(addStatus("P1"), KV7_DUPLICATE_KEY);  // a deleted one is in the way as well

  const std::uint32_t other = addInfo("P2");
  const auto coordinateStatus = [&](std::uint32_t number, char coordinateClass) {
    KV7_COORD coord = coordinate(number, coordinateClass);
    return KV7_Add(job, coord, nullptr, nullptr);
  };
  EXPECT_EQ(coordinateStatus(0, '#'), KV7_REFERENCE_VIOLATED);
  // A point that is marked as deleted takes no coordinate, just as the number 0, which names no
  // point.
  EXPECT_EQ(coordinateStatus(point, '#'), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(coordinateStatus(other, '3'), KV7_OK);
  // Classes such as '3' and '4' may occur once at a point, and '#' as often as needed.
  EXPECT_EQ(coordinateStatus(other, '3'), KV7_DUPLICATE_KEY);
  EXPECT_EQ(coordinateStatus(other, '4'), KV7_OK);
  EXPECT_EQ(coordinateStatus(other, '#'), KV7_OK);
  EXPECT_EQ(coordinateStatus(other, '#'), KV7_OK);

  KV7_PNTCOORD nowhere = {.info = info("P3"), .coord = coordinate(0, '#', NAN, 1)};
  EXPECT_EQ(KV7_Add(job, nowhere, nullptr, nullptr), KV7_SPATIAL_INDEX_REFUSED);
  KV7_COORD lost = coordinate(other, '#', 1, INFINITY);
  EXPECT_EQ(KV7_Add(job, lost, nullptr, nullptr), KV7_INVALID_DATA);
  // A key with a class of three digits does not fit behind the longest id.
  KV7_PNTCOORD longest = {.info = info(std::string(48, 'y')), .coord = coordinate(0, 'z')};
  // As a number 'z' is 122, so it takes three digits, where '3' with 51 takes two.
  EXPECT_EQ(KV7_Add(job, longest, nullptr, nullptr), KV7_INVALID_DATA);
  // Five identities are stored: the long id, P1, P, P10 and P2. The first coordinate of P2 shares
  // its record, and the three others have their own, which makes 5 + 3 = 8. None of the refused
  // calls has left a record.
  EXPECT_EQ(count(KV7_RECTYPE::Point), 8U);
}

// The old average would hide the new one.
TEST_F(Points, ADeletedCoordinateDoesNotComeBackBesideItsSuccessor) {
  KV7_COORD old = coordinate(addInfo("P1"), '3', 1, 2);
  KV7_COORD successor = coordinate(old.APntNum, '3', 5, 6);
  ASSERT_EQ(KV7_Add(job, old, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(KV7_DeleteTechnicalPoint(job, old), KV7_OK);
  ASSERT_EQ(KV7_Add(job, successor, nullptr, nullptr), KV7_OK);
  // Clearing the status takes the deletion mark away. While the successor lives, the point would
  // then have two coordinates of class '3', so the update is refused and the successor stays the
  // main one. Once the successor is marked itself, the same update goes through.
  old.status = 0;
  EXPECT_EQ(KV7_Update(job, old, nullptr, nullptr), KV7_DUPLICATE_KEY);
  KV7_PNTCOORD main;
  EXPECT_EQ(KV7_GetMain(job, "P1", main), KV7_OK);
  EXPECT_EQ(main.coord.X, 5);
  ASSERT_EQ(KV7_DeleteTechnicalPoint(job, successor), KV7_OK);
  EXPECT_EQ(KV7_Update(job, old, nullptr, nullptr), KV7_OK);
}

TEST_F(Points, DeletesOnePartAfterTheOther) {
  const std::uint32_t point = addInfo("P1");
  addCoordinate(coordinate(point, '#', 1, 2));
  KV7_PNTINFO identity{.APntNum = point};
  KV7_COORD coord{.PntNum = point};
  // Identity and coordinate lie in the same record here, but each is deleted for itself. While a
  // live coordinate is there, the identity can be neither removed nor marked.
  EXPECT_EQ(KV7_DelByKey(job, identity), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(KV7_DeleteAbstractPoint(job, identity), KV7_REFERENCE_VIOLATED);

  ASSERT_EQ(KV7_DeleteTechnicalPoint(job, coord), KV7_OK);
  EXPECT_EQ(record(point).coord.status, 1U);
  EXPECT_EQ(record(point).coord.X, 1);  // the number alone stands for what is stored
  // A coordinate that is only marked still needs its point, so the identity cannot be removed. It
  // can be marked, though, since nothing that lives refers to it any more.
  EXPECT_EQ(KV7_DelByKey(job, identity), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(KV7_DeleteAbstractPoint(job, identity), KV7_OK);
  EXPECT_EQ(record(point).info.InfFlg, 1 | hasIdentity | hasCoordinate);

  ASSERT_EQ(KV7_DelByKey(job, coord), KV7_OK);
  // The delete fills the structure with what was stored, though the caller gave only the number.
  EXPECT_EQ(coord.Y, 2);
  // The record stays because the marked identity is still in it. Its coordinate fields are back at
  // 0, it is off the map, and a second delete finds no coordinate.
  EXPECT_EQ(record(point).info.InfFlg, 1 | hasIdentity);
  EXPECT_EQ(record(point).coord.X, 0);
  EXPECT_EQ(inArea(0, 0, 9, 9), Numbers());
  EXPECT_EQ(KV7_DelByKey(job, coord), KV7_NOT_FOUND);
  EXPECT_EQ(KV7_DelByKey(job, identity), KV7_OK);
  EXPECT_EQ(count(KV7_RECTYPE::Point), 0U);
  EXPECT_GT(addInfo("P2"), point);  // a line may still name the old one
  KV7_PNTCOORD whole;
  // A record is deleted in its parts, coordinate first and then identity. The structure for both
  // together is not accepted.
  EXPECT_EQ(KV7_DelByKey(job, whole), KV7_NOT_OFFERED);
}

TEST_F(Points, ANewIdReachesAllRecordsOfThePoint) {
  const std::uint32_t point = addInfo("P1");
  const std::uint32_t neighbour = addInfo("P10");
  addCoordinate(coordinate(point, '#', 1, 2));
  const std::uint32_t second = addCoordinate(coordinate(point, '3', 3, 4));
  KV7_PNTINFO changed = info("Q");
  changed.APntNum = point;
  // The caller's status bit reaches every record of the point. The flags for identity and
  // coordinate are kept for each record, although the caller did not set them: the first record
  // has both, the second one only that of the coordinate.
  changed.InfFlg = 0x0008;
  ASSERT_EQ(KV7_Update(job, changed), KV7_OK);
  EXPECT_STREQ(changed.PointID, "Q");
  for (const std::uint32_t number : {point, second}) {
    EXPECT_STREQ(record(number).info.PointID, "Q");
  }
  EXPECT_EQ(record(point).info.InfFlg, 0x0008 | hasIdentity | hasCoordinate);
  EXPECT_EQ(record(second).info.InfFlg, 0x0008 | hasCoordinate);
  EXPECT_STREQ(record(neighbour).info.PointID, "P10");

  setText(changed.PointID, "P10");
  EXPECT_EQ(KV7_Update(job, changed), KV7_DUPLICATE_KEY);
  KV7_PNTINFO deleted{.APntNum = neighbour};
  ASSERT_EQ(KV7_DeleteAbstractPoint(job, deleted), KV7_OK);
  // An update may take the id of a point that is marked as deleted, while an add may not. From
  // here on two points are called P10, one alive and one marked.
  EXPECT_EQ(KV7_Update(job, changed), KV7_OK);
  // Two of the id, but only one of them lives.
  KV7_PNTINFO third = info("P10");
  third.APntNum = addInfo("R");
  EXPECT_EQ(KV7_Update(job, third), KV7_DUPLICATE_KEY);
  KV7_PNTINFO revived = info("P10");
  // The fresh structure has no deletion mark, so this update would bring the neighbour back to
  // life under P10. That is refused until the living P10 gets another name.
  revived.APntNum = neighbour;
  EXPECT_EQ(KV7_Update(job, revived), KV7_DUPLICATE_KEY);
  setText(changed.PointID, "P11");  // only its own records change
  EXPECT_EQ(KV7_Update(job, changed), KV7_OK);
  EXPECT_EQ(KV7_Update(job, revived), KV7_OK);
  setText(changed.PointID, "\nP");  // ends at the line feed
  EXPECT_EQ(KV7_Update(job, changed), KV7_INVALID_DATA);
  // The rename from P10 to P11 must follow the number of the point and not its id, or the records
  // of the marked neighbour would have changed as well.
  EXPECT_STREQ(record(neighbour).info.PointID, "P10");
  EXPECT_STREQ(record(second).info.PointID, "P11");
}

TEST_F(Points, ACoordinateThatMovesLeavesAHomeBehind) {
  const std::uint32_t target = addInfo("T");
  const std::uint32_t code = addCodeDescriptor("C");
  const auto addCode = [&](std::uint32_t point) {
    KV7_CODE_INSTANCE instance;
    instance.CInstOType = 1;
    instance.CInstONum = point;
    instance.CInstDescrNum = code;
    return add(instance);
  };
  const auto ownerOf = [&](std::uint32_t instance) {
    KV7_CODE_INSTANCE found;
    KV7_ITERATORSTATE state = {.recordNumber = instance, .index = 19};
    EXPECT_EQ(KV7_Read(job, found, state, Current, 0), KV7_OK);
    return found.CInstONum;
  };
  // Takes over everything stored except the point and X. The 7 shows later that the new ordinate
  // was kept together with the new point.
  const auto move = [&](std::uint32_t number, std::uint32_t point) {
    KV7_COORD coord = record(number).coord;
    coord.APntNum = point;
    coord.X = 7;
    return KV7_Update(job, coord, nullptr, nullptr);
  };
  // Another coordinate becomes the point's home, and keeps its status.
  constexpr std::uint16_t status = 0x2002;
  KV7_PNTINFO withStatus = info("A");
  withStatus.InfFlg = status;
  const std::uint32_t shared = add(withStatus);
  addCoordinate(coordinate(shared, '#'));
  const std::uint32_t second = addCoordinate(coordinate(shared, '#'));
  const std::uint32_t third = addCoordinate(coordinate(shared, '#'));
  const std::uint32_t sharedCode = addCode(shared);
  // The record that moves is the home of A. Its number stays with the coordinate, so the identity
  // has to go: the second coordinate's record takes it over, with the status bits. The third
  // coordinate and the code are turned to the new home, as they would otherwise refer to a point
  // of another id.
  ASSERT_EQ(move(shared, target), KV7_OK);
  EXPECT_STREQ(record(shared).info.PointID, "T");
  EXPECT_EQ(record(shared).info.InfFlg, hasCoordinate);
  EXPECT_EQ(record(shared).coord.X, 7);
  EXPECT_EQ(record(second).info.InfFlg, hasIdentity | hasCoordinate | status);
  EXPECT_EQ(record(second).coord.APntNum, second);
  EXPECT_EQ(record(third).coord.APntNum, second);
  EXPECT_EQ(ownerOf(sharedCode), second);
  // A point without another coordinate gets a record of its own.
  const std::uint32_t alone = addInfo("B");
  // B1 starts like B but is another point, so it must not be taken for a remaining record of B.
  addInfo("B1");
  addCoordinate(coordinate(alone, '#'));
  const std::uint32_t aloneCode = addCode(alone);
  ASSERT_EQ(move(alone, target), KV7_OK);
  // The code leads to the new home, whose number the call does not report. That record holds an
  // identity and nothing else.
  const std::uint32_t home = ownerOf(aloneCode);
  EXPECT_NE(home, alone);
  EXPECT_STREQ(record(home).info.PointID, "B");
  EXPECT_EQ(record(home).info.InfFlg, hasIdentity);
  // Back again, from a record that is nobody's home.
  ASSERT_EQ(move(alone, home), KV7_OK);
  EXPECT_STREQ(record(alone).info.PointID, "B");
  // The home has room for a coordinate, but this one has a record already and keeps its number.
  // Programs that remember the number still find it.
  EXPECT_EQ(record(alone).coord.APntNum, home);
  EXPECT_EQ(inArea(7, 0, 7, 0), (Numbers{shared, alone}));
}

TEST_F(Points, AreFoundByTheirKeys) {
  const std::uint32_t a = addInfo("A");
  const std::uint32_t b = addInfo("B");
  // The lambda first adds class '3', which joins the record of B, and then hands over class '4',
  // which gets record b2. In the order of ids the records are a, b, b2, c.
  const std::uint32_t b2 = addCoordinate([&] {
    addCoordinate(coordinate(b, '3'));
    KV7_COORD coord = coordinate(b, '4');
    coord.Time = 5;
    return coord;
  }());
  const std::uint32_t c = addInfo("C");
  struct Case {
    const char* id;
    KV7_COMPTYPE comparison;
    std::uint32_t found;
  };
  // A found number of 0 stands for no result. Greater than B must pass both records of B and
  // arrive at c. At most BB ends at b2, the last record of B, and not at the first.
  const Case cases[] = {{"B", Equal, b},          {"AA", Equal, 0},     {"A", Greater, b},
                        {"B", Greater, c},        {"C", Greater, 0},    {"AA", GreaterOrEqual, b},
                        {"B", GreaterOrEqual, b}, {"B", Less, a},       {"A", Less, 0},
                        {"BB", LessOrEqual, b2},  {"C", LessOrEqual, c}};
  for (const Case& one : cases) {
    KV7_PNTCOORD point = {.info = info(one.id), .coord = {}};
    KV7_ITERATORSTATE state;
    const short status = KV7_Find(job, point, state, byId, one.comparison, 0);
    EXPECT_EQ(status, one.found ? KV7_OK : KV7_NOT_FOUND) << one.id;
    EXPECT_EQ(state.recordNumber, one.found) << one.id;
  }
  KV7_COORD coord{.Time = 5};
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Find(job, coord, state, KV7_KEYTYPE::CoordinateTime, Equal, 0), KV7_OK);
  EXPECT_EQ(coord.PntNum, b2);
  EXPECT_EQ(KV7_Find(job, coord, state, byId, Equal, 0), KV7_BAD_KEY_TYPE);
  KV7_PNTFILTER filter;  // passes over the first one of the time, not on to another time
  filter.classMode = filter.classCount = 1;
  filter.classes[0] = '4';
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  // Only the class '3' coordinate of B has the time 0, and the filter refuses it. The next one in
  // the index has the time 5, so an equal search must end there, though that one would pass the
  // filter.
  coord = {.Time = 0};
  EXPECT_EQ(KV7_Find(job, coord, state, KV7_KEYTYPE::CoordinateTime, Equal, 0), KV7_NOT_FOUND);
  const std::uint32_t accepted = addCoordinate(coordinate(c, '4'));
  EXPECT_EQ(KV7_Find(job, coord, state, KV7_KEYTYPE::CoordinateTime, Equal, 0), KV7_OK);
  EXPECT_EQ(coord.PntNum, accepted);
  ASSERT_EQ(KV7_DelByKey(job, coord), KV7_OK);
  // Switches the filter off, since it would also hide coordinates from the searches and walks
  // below.
  ASSERT_EQ(KV7_SetPntFilterActive(job, 0), KV7_OK);
  coord.PntNum = a;  // has no coordinate
  EXPECT_EQ(KV7_Find(job, coord, state, byNumber, Equal, 0), KV7_NOT_FOUND);
  // The number is set again because the search before may have changed the structure. With
  // GreaterOrEqual the search passes the record without a coordinate and goes on to the next one.
  coord.PntNum = a;
  EXPECT_EQ(KV7_Find(job, coord, state, byNumber, GreaterOrEqual, 0), KV7_OK);
  EXPECT_EQ(coord.PntNum, b);
  KV7_PNTINFO identity{.APntNum = b2};  // has no identity
  EXPECT_EQ(KV7_Find(job, identity, state, byNumber, Equal, 0), KV7_NOT_FOUND);
  EXPECT_EQ(KV7_Find(job, identity, state, onMap, Equal, 0), KV7_BAD_KEY_TYPE);

  // A walk delivers the records that have the part asked for: identities give a, b and c,
  // coordinates give b and b2, and the structure for both gives all four.
  EXPECT_EQ(walk(KV7_PNTINFO(), {0, 1}, First, Next), (Numbers{a, b, c}));
  EXPECT_EQ(walk(KV7_PNTINFO(), {0, 1}, Last, Previous), (Numbers{c, b, a}));
  EXPECT_EQ(walk(KV7_COORD(), {0, 1}, First, Next), (Numbers{b, b2}));
  EXPECT_EQ(walk(KV7_COORD(), {0, 19}, Last, Previous), (Numbers{b2, b}));
  EXPECT_EQ(walk(KV7_PNTCOORD(), {0, 1}, First, Next), (Numbers{a, b, b2, c}));

  // All equal ones come before a smaller one, not only the first.
  addCoordinate(coordinate(b, '#'));
  identity = info("B");
  EXPECT_EQ(KV7_Find(job, identity, state, byId, LessOrEqual, 0), KV7_OK);
  // Three records have the id B by now, but only b holds the identity that the structure asks for.
  // A search that looked at one of the equal records and then went on to A would miss it.
  EXPECT_EQ(identity.APntNum, b);
  coord = {.Time = 0};
  EXPECT_EQ(KV7_Find(job, coord, state, KV7_KEYTYPE::CoordinateTime, LessOrEqual, 0), KV7_OK);
}

TEST_F(Points, AnIterationGoesOnBesideChanges) {
  Numbers points;
  for (const char* id : {"A", "B", "C", "D", "E"}) {
    points.push_back(addInfo(id));
  }
  KV7_PNTINFO point;
  KV7_ITERATORSTATE state{.index = 1};
  ASSERT_EQ(KV7_Read(job, point, state, First, 0), KV7_OK);
  ASSERT_EQ(KV7_Read(job, point, state, Next, 0), KV7_OK);
  KV7_PNTINFO gone{.APntNum = points[1]};
  // The record on which the iteration stands is deleted, and BB is added right behind its place.
  // The iteration has to remember the key and not only the record, or it could not find BB as the
  // next one.
  ASSERT_EQ(KV7_DelByKey(job, gone), KV7_OK);
  addInfo("BB");
  ASSERT_EQ(KV7_Read(job, point, state, Next, 0), KV7_OK);
  EXPECT_STREQ(point.PointID, "BB");
  ASSERT_EQ(KV7_Read(job, point, state, Previous, 0), KV7_OK);
  EXPECT_STREQ(point.PointID, "A");
  // A step beyond the beginning changes nothing: the iteration still stands on A, so Next gives BB
  // and not A once more.
  EXPECT_EQ(KV7_Read(job, point, state, Previous, 0), KV7_NO_MORE_RECORDS);
  ASSERT_EQ(KV7_Read(job, point, state, Next, 0), KV7_OK);
  EXPECT_STREQ(point.PointID, "BB");

  // Behind a record that is gone, the others of its point follow.
  for (const char coordinateClass : {'3', '4', '5'}) {
    addCoordinate(coordinate(points[0], coordinateClass));
  }
  KV7_PNTCOORD whole;
  state = {.recordNumber = 0, .index = 1};
  ASSERT_EQ(KV7_Read(job, whole, state, First, 0), KV7_OK);
  // Stands on class '4' now, behind '3', which shares the record of the point. After this one is
  // deleted the walk has to go on at '5', and neither start again at '3' nor leave the point.
  ASSERT_EQ(KV7_Read(job, whole, state, Next, 0), KV7_OK);
  KV7_COORD deleted{.PntNum = whole.coord.PntNum};
  ASSERT_EQ(KV7_DelByKey(job, deleted), KV7_OK);
  ASSERT_EQ(KV7_Read(job, whole, state, Next, 0), KV7_OK);
  EXPECT_EQ(whole.coord.coordinateClass, '5');
}

// A coordinate does not tell its id, and behind a deleted one nobody else does.
TEST_F(Points, AWalkOverIdsDeletesWhatItMeets) {
  for (const bool readsOthers : {false, true}) {
    std::uint32_t point = 0;
    for (const char* id : {"A", "B"}) {
      point = addInfo(id);
      for (const char coordinateClass : {'3', '4', '5'}) {
        addCoordinate(coordinate(point, coordinateClass));
      }
    }
    KV7_COORD coord;
    KV7_ITERATORSTATE state = {.recordNumber = 0, .index = 1};
    while (KV7_Read(job, coord, state, Next, 0) == KV7_OK) {
      KV7_COORD met = coord;
      EXPECT_EQ(KV7_DelByKey(job, met), KV7_OK);
      if (readsOthers) {
        // Reading another record in between changes what the job has dealt with last. The walk
        // must not depend on that, so the second pass does the same with such a read after each
        // deletion.
        record(point);
      }
    }
    // Each point had three records. Two of them disappear with their coordinates, and the one with
    // the identity remains.
    EXPECT_EQ(count(KV7_RECTYPE::Point), 2U);
    for (const char* id : {"A", "B"}) {
      KV7_PNTINFO identity = info(id);
      KV7_ITERATORSTATE found;
      ASSERT_EQ(KV7_Find(job, identity, found, byId, Equal, 0), KV7_OK);
      // Succeeds only if no coordinate is left at the point, and empties the job for the second
      // pass.
      ASSERT_EQ(KV7_DelByKey(job, identity), KV7_OK);
    }
  }
}

// A search on the map delivers numbers of points, which features have too.
TEST_F(Points, ASearchForPointsFindsNoFeatures) {
  // Makes sure that point and feature have the same number, without which the test would show
  // nothing.
  ASSERT_EQ(addCoordinate(coordinate(addInfo("A"), '#', 1, 1)), addFeature("F"));
  KV7_PNTFILTER filter;
  filter.rectangles[0] = {
      .isSet = 1,
      .rectangle = {
          .DatmK = 1, .CSysK = 3, .first = {.X = -1e9, .Y = -1e9}, .second = {.X = 1e9, .Y = 1e9}}};
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_PNTCOORD point;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_OK);
  KV7_FEATURE feature;
  // The search began for points, so a read for features ends at once, although the number would
  // fit a feature. The search itself is not used up by this, as the next read shows.
  EXPECT_EQ(KV7_Read(job, feature, state, Next, 0), KV7_NO_MORE_RECORDS);
  EXPECT_EQ(KV7_Read(job, point, state, Next, 0), KV7_OK);
}

// A damaged page hides entries. What may stand there is neither doubled nor left without its point.
TEST_F(Points, ADamagedIndexLetsNothingThrough) {
  const std::uint32_t point = addInfo("A");
  for (int i = 0; i < 100; ++i) {
    addCoordinate(coordinate(point, '#'));
  }
  KV7_COORD single = coordinate(point, '3');
  addCoordinate(single);
  KV7_COORD first{.PntNum = point};
  // The first coordinate shared the record of the point. Without it that record holds the identity
  // alone, so whether it may be deleted depends on finding the other records in the index.
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);  // the point's own record holds no coordinate
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X01";
  const Bytes sound = getFile(path);
  // Starts at the second page of 1024 bytes and leaves the first one whole. Each round begins with
  // the sound bytes, so that exactly one page is damaged at a time.
  for (std::size_t page = 1024; page < sound.size(); page += 1024) {
    SCOPED_TRACE(page);
    Bytes bytes = sound;
    std::fill_n(&bytes[page], 1024, 'x');
    putFile(path, bytes);
    const short handle = open("Job");
    KV7_COORD again = single;
    // Any refusal will do, whichever page is hit. The add would make a second coordinate of class
    // '3', and the delete would leave a hundred coordinates without their point. Uncertainty must
    // therefore count as a no.
    EXPECT_NE(KV7_Add(handle, again, nullptr, nullptr), KV7_OK);
    KV7_PNTINFO home{.APntNum = point};
    EXPECT_NE(KV7_DelByKey(handle, home), KV7_OK);
    EXPECT_EQ(KV7_Close(handle), KV7_OK);
  }
}

/// Filters with one condition each, and then with main coordinates only.
std::vector<KV7_PNTFILTER> filtersForWalks() {
  // The filters keep pointers to these three, so they must outlive the function and are static.
  static const char id[][49] = {"P3"};
  static const KV7_IDRANGE range = {"P2", "P5"};
  static const KV7_TIMERANGE time = {2, 4};
  std::vector<KV7_PNTFILTER> filters(7);
  filters[1].pointCount = 1;
  filters[1].pointIds = id;
  filters[2].idRangeCount = 1;
  filters[2].idRanges = &range;
  filters[3].timeRangeCount = 1;
  filters[3].timeRanges = &time;
  filters[4].classMode = 2;
  filters[4].classCount = 1;
  filters[4].classes[0] = '#';
  filters[5].datumMode = 1;
  filters[5].datumCount = 1;
  filters[5].datums[0] = 1;
  setText(filters[6].idPattern, "P*1");
  // The bound is a fixed 7, since the vector grows inside the loop. The filter is copied before
  // push_back, which may move the elements. The result has 14 filters: filter 0 has no condition,
  // 7 to 13 repeat 0 to 6 with main coordinates only, and every second of these uses the full
  // choice.
  for (std::size_t i = 0; i < 7; ++i) {
    KV7_PNTFILTER filter = filters[i];
    filter.mainOnly = 1;
    filter.fullMainChoice = i % 2;
    filters.push_back(filter);
  }
  return filters;
}

// Along every index, both ways, in steps that a scan allowance cuts short, and beside another
// iteration.
TEST_F(Points, WalksMeetWhatTheFilterAccepts) {
  std::mt19937 random(1);
  std::vector<std::uint32_t> points;
  for (int i = 0; i < 30; ++i) {
    points.push_back(addInfo("P" + std::to_string(i)));
  }
  for (int i = 0; i < 150; ++i) {
    // Half of the draws give class '#', the others '3' or '4'. A second '3' or '4' at the same
    // point is refused, which is why the status of the add is ignored. What was really stored is
    // read back below.
    KV7_COORD coord = coordinate(points[random() % points.size()], "##34"[random() % 4]);
    coord.Time = random() % 6;
    coord.DatmK = random() % 3;
    coord.HghtK = random() % 2;
    coord.status = random() % 8 == 0;
    (void)KV7_Add(job, coord, nullptr, nullptr);
  }
  std::vector<KV7_PNTCOORD> all;
  // Read before a filter is set, so that it has every record against which the filters are then
  // judged.
  for (const std::uint32_t number : walk(KV7_PNTCOORD(), {0, 19}, First, Next)) {
    all.push_back(record(number));
  }
  const auto passes = [&](const KV7_PNTFILTER& filter, const KV7_PNTCOORD& point) {
    KV7_PNTCOORD main;
    bool result = false;
    // With main coordinates only, the expectation comes from KV7_GetMain, which works with the
    // filter of the job. The filter has to be set before this is called. Otherwise the inner test
    // decides about each record alone, without any walk.
    return filter.mainOnly != 0
               ? KV7_GetMain(job, point.info.PointID, main) == KV7_OK &&
                     main.coord.PntNum == point.coord.PntNum
               : storage::onJob(job,
                                [&](storage::Job& open) {
                                  result = passesPointFilter(open, KV7_RECTYPE::Point, point);
                                  return storage::Status::ok;
                                }) == KV7_OK &&
                     result;
  };
  for (const KV7_PNTFILTER& filter : filtersForWalks()) {
    ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    Numbers expected;
    std::set<std::string> ids;
    for (const KV7_PNTCOORD& point : all) {
      if (passes(filter, point)) {
        expected.push_back(point.info.APntNum);
        ids.insert(point.info.PointID);
      }
    }
    for (int i = 0; i < 30; ++i) {
      KV7_PNTCOORD point;
      point.info = info("P" + std::to_string(i));
      // The ids are sorted as text, so P10 comes before P2. The first accepted id that is not less
      // must be the result of GreaterOrEqual, and the one before it that of Less. The word none
      // matches no id, so a hit where none is expected fails.
      const auto next = ids.lower_bound(point.info.PointID);
      KV7_PNTCOORD previous = point;
      KV7_ITERATORSTATE state;
      if (KV7_Find(job, point, state, byId, GreaterOrEqual, 0) == KV7_OK) {
        EXPECT_EQ(point.info.PointID, next == ids.end() ? "none" : *next);
      } else {
        EXPECT_EQ(next, ids.end());
      }
      if (KV7_Find(job, previous, state, byId, Less, 0) == KV7_OK) {
        EXPECT_EQ(previous.info.PointID, next == ids.begin() ? "none" : *std::prev(next));
      } else {
        EXPECT_EQ(next, ids.begin());
      }
    }
    for (const std::uint16_t index : {1, 3, 4, 19}) {
      for (const KV7_SEQUENCE onwards : {Next, Previous}) {
        Numbers found;
        KV7_PNTCOORD point;
        KV7_ITERATORSTATE state = {.recordNumber = 0, .index = index};
        short status = KV7_Read(job, point, state, onwards == Next ? First : Last, 1);
        // A scan allowance of 1 lets a read stop before it has found a record. Such a status is
        // neither KV7_OK nor the end, so the loop continues with the same state. A loop that
        // stopped at the first other status would lose the rest.
        for (; status != KV7_NO_MORE_RECORDS; status = KV7_Read(job, point, state, onwards, 1)) {
          if (status == KV7_OK) {
            found.push_back(point.info.APntNum);
          }
          // Another iteration jumps to the end of the same index after every step. The first one
          // must still go on from its own state.
          KV7_PNTINFO other;
          KV7_ITERATORSTATE otherState = {.recordNumber = 0, .index = index};
          (void)KV7_Read(job, other, otherState, Last, 0);
        }
        // Each index has its own order and half of the walks run backwards, so only the set of
        // numbers is compared. A number delivered twice would still show.
        std::sort(found.begin(), found.end());
        EXPECT_EQ(found, expected) << index;
      }
    }
  }
}

TEST_F(Points, ADamagedRecordHidesNoOther) {
  for (int i = 10; i < 30; ++i) {
    KV7_PNTCOORD point;
    point.info = info("P" + std::to_string(i));
    point.coord = coordinate(0, '#', i);
    std::string blob = "blob" + std::to_string(i);  // its end is that of the record
    point.coord.blob = blob.data();
    point.coord.blobSize = static_cast<std::uint16_t>(blob.size());
    ASSERT_EQ(KV7_Add(job, point, nullptr, nullptr), KV7_OK);
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X01";
  Bytes bytes = getFile(path);
  const std::string mark = "blob15";
  // The text is unique to one record, so a single changed byte damages that record alone. The job
  // was closed before, so the bytes in the file are complete and nothing overwrites the change.
  const auto place = std::search(bytes.begin(), bytes.end(), mark.begin(), mark.end());
  ASSERT_NE(place, bytes.end());
  *place = 'x';
  putFile(path, bytes);
  const short handle = open("Job");
  for (const auto key : {byId, byNumber}) {
    KV7_PNTCOORD point;
    KV7_ITERATORSTATE state;
    EXPECT_EQ(KV7_Find(handle, point, state, key, GreaterOrEqual, 0), KV7_OK);
    // A read hands out memory for the blob, which the caller has to give back after each success.
    EXPECT_EQ(KV7_FreeBlobMemory(handle, point), KV7_OK);
    int found = 0;
    for (auto next = First; KV7_Read(handle, point, state, next, 0) == KV7_OK; next = Next) {
      ++found;
      EXPECT_EQ(KV7_FreeBlobMemory(handle, point), KV7_OK);
    }
    // Twenty points were added and one of them is damaged. The walk has to pass over it and go on,
    // instead of ending there.
    EXPECT_EQ(found, 19);
  }
}

TEST_F(Points, MainCoordinatesOnly) {
  const std::uint32_t a = addInfo("A");  // without coordinates
  const std::uint32_t b = addInfo("B");
  KV7_COORD flat = coordinate(b, '#', 1, 1);
  // The older coordinate has a height and the newer one has not. The simple choice takes the first
  // one, b; the full choice takes the one with the height in spite of its age.
  flat.Time = 9;
  addCoordinate(flat);
  KV7_COORD high = coordinate(b, '#', 2, 2);
  high.HghtK = 2;
  high.Time = 3;
  const std::uint32_t main = addCoordinate(high);
  const std::uint32_t c = addInfo("C");
  addCoordinate(coordinate(c, '3', 3, 3));
  EXPECT_NE(a, 0U);

  KV7_PNTCOORD point;
  EXPECT_EQ(KV7_GetMain(job, "A", point), KV7_NOT_FOUND);
  EXPECT_EQ(KV7_GetMain(job, "?", point), KV7_NOT_FOUND);
  ASSERT_EQ(KV7_GetMain(job, "B", point), KV7_OK);  // without a full choice the first one
  EXPECT_EQ(point.coord.PntNum, b);
  EXPECT_EQ(point.coord.mainFlags, 1U);

  KV7_PNTFILTER filter;
  filter.mainOnly = 1;
  filter.fullMainChoice = 1;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  ASSERT_EQ(KV7_SetPntFilterActive(job, 1), KV7_OK);
  // The id that is searched lies in the structure that receives the result. The call has to be
  // done with the id before it writes there.
  ASSERT_EQ(KV7_GetMain(job, point.info.PointID, point), KV7_OK);  // it is B still
  EXPECT_EQ(point.coord.PntNum, main);
  const Numbers expected = {main, c};
  const Numbers backwards = {c, main};
  for (const std::uint16_t index : {1, 3, 19}) {
    Numbers forwards = walk(KV7_PNTCOORD(), {0, index}, First, Next);
    // Index 3 does not follow the ids, so the first comparison ignores the order. The two walks
    // along index 1 check the order as well.
    std::sort(forwards.begin(), forwards.end());
    EXPECT_EQ(forwards, expected) << index;
  }
  EXPECT_EQ(walk(KV7_PNTCOORD(), {0, 1}, First, Next), expected);
  EXPECT_EQ(walk(KV7_PNTCOORD(), {0, 1}, Last, Previous), backwards);

  // No record has this number, so there is nothing on which the iteration could stand.
  KV7_ITERATORSTATE gone = {.recordNumber = 4711, .index = 1};
  EXPECT_EQ(KV7_Read(job, point, gone, Current, 0), KV7_NO_MORE_RECORDS);
}

// A point that is watched all year has thousands. The choice is not made anew for each of them.
TEST_F(Points, TheMainOneOfManyCoordinates) {
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  std::mt19937 random(1);
  Numbers expected;
  for (unsigned i = 1; i <= 30; ++i) {
    // The first point gets 10,000 coordinates and the others 20 to 300. addInfo is evaluated once
    // for each vector, so all copies belong to the same point.
    std::vector<KV7_COORD> all(i == 1 ? 10'000 : 10 * i,
                               coordinate(addInfo("P" + std::to_string(i)), '#'));
    std::vector<const KV7_COORD*> candidates;
    for (KV7_COORD& each : all) {
      each.HghtK = random() % 2;
      each.Time = random() % 50;
      // About i in a hundred coordinates get a known quality. The share thus grows from 1 to 30
      // percent, and the choice has to deal with points where few or many have one.
      each.quality = {.flags = static_cast<std::uint8_t>(random() % 100 < i ? 7 : 0),
                      .scale = static_cast<float>(1 + random() % 3),
                      .cofactors = {1, 0, 0, 1, 0, 1}};
      each.PntNum = addCoordinate(each);
      candidates.push_back(&each);
    }
    // The expected one comes from choosing among all candidates at once, which the walk must
    // match. Points are filled one after the other, so the numbers are ascending, as a walk by
    // number delivers them.
    expected.push_back(storage::chooseMainCoordinate(candidates)->PntNum);
  }
  KV7_PNTFILTER filter;
  filter.mainOnly = 1;
  filter.fullMainChoice = 1;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  EXPECT_EQ(walk(KV7_PNTCOORD(), {0, 19}, First, Next), expected);
}

// Hundreds of prisms are measured in rounds: the choice outlasts a step, but no change.
TEST_F(Points, TheMainOnesOfPointsThatAreMeasuredInRounds) {
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  constexpr std::uint32_t points = 300;
  constexpr std::uint32_t rounds = 100;
  const std::clock_t start = std::clock();
  Numbers prisms;
  for (std::uint32_t i = 0; i < points; ++i) {
    prisms.push_back(addInfo(std::to_string(i)));
  }
  Numbers expected;
  for (std::uint32_t i = 0; i < points * rounds; ++i) {
    KV7_COORD coord = coordinate(prisms[i % points], '#');
    // Each prism gets exactly one later coordinate. As 300 is a multiple of 100, i % rounds
    // depends on the prism alone: prism 250 has its later one in round 50, where i is 15250. The
    // chosen ones are therefore spread over all rounds.
    const bool isLatest = i / points == i % rounds;
    coord.Time = isLatest ? 2 : 1;
    coord.PntNum = addCoordinate(coord);
    if (isLatest) {
      expected.push_back(coord.PntNum);
    }
  }
  const std::clock_t filled = std::clock();
  KV7_PNTFILTER filter;
  filter.mainOnly = 1;
  filter.fullMainChoice = 1;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  EXPECT_EQ(walk(KV7_PNTCOORD(), {0, 19}, First, Next), expected);
  // The limit is relative to the time for filling, so it holds on slow and fast machines. Choosing
  // anew for each of the 30,000 coordinates would look at 100 candidates every time.
  EXPECT_LT(std::clock() - filled, 2 * (filled - start));

  KV7_COORD latest{.PntNum = expected.back()};
  ASSERT_EQ(KV7_DelByKey(job, latest), KV7_OK);
  // Without its later coordinate the last prism has 99 of the same time, of which the first
  // counts; it shares the record of the point. That number is small, so the list must be sorted
  // again. A choice kept from the walk before would still name the deleted one.
  expected.back() = prisms.back();  // now the first one counts
  std::ranges::sort(expected);
  EXPECT_EQ(walk(KV7_PNTCOORD(), {0, 19}, First, Next), expected);
}

TEST_F(Points, AKeyWithoutItsEndHoldsNoWalkUp) {
  Numbers expected;
  for (const char* id : {"A", "A\t"}) {
    expected.push_back(addInfo(id));
    addCoordinate(coordinate(expected.back(), '#'));
  }
  const auto addDamaged = [&](storage::Job& open) {
    storage::StoredRecord record(storage::pointClass());
    const KV7_PNTCOORD point = {.info = info("A"), .coord = coordinate(1, '#')};
    EXPECT_EQ(record.takeFrom(&point), storage::Status::ok);
    // takeFrom has built a proper key, which is overwritten here by the bare id. KV7_Add would
    // build the key itself, so the record is inserted directly.
    setText(record.as<storage::PointRecord>().idKey, "A");
    return KV7_InsertCurrent(open, record);
  };
  ASSERT_EQ(storage::onJob(job, addDamaged), KV7_OK);
  KV7_PNTFILTER filter;
  filter.mainOnly = 1;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_PNTCOORD point;
  KV7_ITERATORSTATE state = {.recordNumber = 0, .index = 1};
  for (const std::uint32_t number : expected) {  // the tab comes before the end of an id
    // Backwards the walk meets A first and then A with the tab. The damaged key comes before both,
    // and reaching it has to end the walk instead of leading back to A.
    ASSERT_EQ(KV7_Read(job, point, state, number == expected[0] ? Last : Previous, 0), KV7_OK);
    EXPECT_EQ(point.coord.PntNum, number);
  }
  EXPECT_EQ(KV7_Read(job, point, state, Previous, 0), KV7_NO_MORE_RECORDS);
}

TEST(MainCoordinate, Choice) {
  const auto make = [](std::uint8_t system, std::uint8_t height, std::uint8_t known, float scale,
                       double time) {
    KV7_COORD coord;
    coord.CSysK = system;
    coord.HghtK = height;
    coord.Time = time;
    coord.quality = {.flags = known, .scale = scale, .cofactors = {4, 0, 0, 5, 0, 7}};
    return coord;
  };
  float quality = 0;
  // The quality is the scale times the root of the summed diagonal cofactors: 2 * sqrt(4 + 5) = 6
  // in the plane and 2 * sqrt(4 + 5 + 7) = 8 in space. Flags of 3 are enough for two dimensions,
  // and three need 7. System 1 gives no quality, even with all flags set.
  EXPECT_EQ(storage::positionQuality(2, make(3, 1, 3, 2, 0), quality), storage::Status::ok);
  EXPECT_EQ(quality, 6);
  EXPECT_EQ(storage::positionQuality(3, make(3, 1, 7, 2, 0), quality), storage::Status::ok);
  EXPECT_EQ(quality, 8);
  EXPECT_EQ(storage::positionQuality(2, make(1, 1, 7, 2, 0), quality), storage::Status::noQuality);

  struct Case {
    std::vector<KV7_COORD> candidates;
    int chosen;
  };
  // The chosen value is an index, and -1 means that none can be the main one. In the fourth case
  // the last two have equal quality and the first of them wins, though the other is later. In the
  // fifth the third one has quality only for the plane, so it counts as unknown, and time decides
  // for the second.
  const Case cases[] = {
      {{}, -1},
      {{make(5, 1, 7, 1, 1)}, -1},
      {{make(2, 0, 3, 1, 9), make(2, 1, 0, 0, 1), make(3, 0, 3, 1, 9)}, 1},  // dimension first
      {{make(3, 1, 7, 2, 9), make(3, 1, 7, 1, 1), make(3, 1, 7, 1, 2)}, 1},  // then quality
      {{make(3, 1, 0, 0, 2), make(3, 1, 0, 0, 9), make(3, 1, 3, 1, 5)}, 1},  // then time
      {{make(3, 1, 0, 0, 0)}, -1},
  };
  for (const Case& one : cases) {
    std::vector<const KV7_COORD*> candidates;
    for (const KV7_COORD& each : one.candidates) {
      candidates.push_back(&each);
    }
    const KV7_COORD* const chosen = storage::chooseMainCoordinate(candidates);
    // The candidates point into the vector of the case, so subtracting its start gives the index.
    // The message tells the number of the case.
    EXPECT_EQ(chosen ? chosen - one.candidates.data() : -1, one.chosen) << &one - cases;
  }
}

TEST_F(Points, TheMapFollowsThem) {
  const std::uint32_t a = addInfo("A");
  addCoordinate(coordinate(a, '#', 1, 1));
  const std::uint32_t b = addInfo("B");
  addCoordinate(coordinate(b, '#', 5, 5));
  KV7_COORD placeless = coordinate(b, '2', 1, 1);  // not on the map
  addCoordinate(placeless);
  EXPECT_EQ(inArea(0, 0, 9, 9), (Numbers{a, b}));
  // The corners may be given in any order: from (9, 9) to (5, 5) is the same area as the other way
  // round, and its edge belongs to it.
  EXPECT_EQ(inArea(9, 9, 5, 5), (Numbers{b}));
  const double unknown = std::numeric_limits<double>::quiet_NaN();  // it lies in no direction
  EXPECT_EQ(inArea(unknown, unknown, unknown, unknown), Numbers());
  EXPECT_EQ(inArea(5, 5, unknown, 9), Numbers());
  KV7_COORD moved = record(a).coord;
  moved.X = 6;
  ASSERT_EQ(KV7_Update(job, moved, nullptr, nullptr), KV7_OK);
  // The entry at the old place must be gone as well, not only a new one be added.
  EXPECT_EQ(inArea(0, 0, 2, 2), Numbers());
  EXPECT_EQ(inArea(6, 1, 6, 1), (Numbers{a}));

  ASSERT_EQ(KV7_SetQuadTreeActive(job, 0), KV7_OK);
  // This change happens while the map is switched off, so the map still has the point at X = 6.
  // Switching it on again has to bring in what was missed.
  moved.X = 8;
  ASSERT_EQ(KV7_Update(job, moved, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(KV7_SetQuadTreeActive(job, 1), KV7_OK);
  EXPECT_EQ(inArea(8, 1, 8, 1), (Numbers{a}));  // built anew

  const std::uint32_t between = addInfo("C");
  addCoordinate(coordinate(between, '#', 6, 3));
  KV7_PNTFILTER areas;
  // A at (8, 1) lies in the first area and B at (5, 5) in the second. C at (6, 3) is in neither,
  // but it is inside the rectangle around both, from (4, 1) to (9, 5). A search over that
  // surrounding rectangle would deliver C wrongly.
  areas.rectangles[0] = {.isSet = 1, .rectangle = {1, 3, 0, {8, 1}, {9, 2}}};
  areas.rectangles[1] = {.isSet = 1, .rectangle = {1, 3, 0, {4, 4}, {5, 5}}};
  const auto onMapIn = [&] {
    EXPECT_EQ(KV7_SetFilter(job, areas), KV7_OK);
    // The areas belong to the search and not to the filtering of records, so they are used even
    // though the filter is switched off.
    EXPECT_EQ(KV7_SetPntFilterActive(job, 0), KV7_OK);
    KV7_PNTCOORD point;
    KV7_ITERATORSTATE state;
    EXPECT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_OK);
    EXPECT_EQ(KV7_ClearFilter(job, KV7_RECTYPE::Point), KV7_OK);  // the search has its areas
    Numbers numbers = walk(point, state, Next, Next);
    std::sort(numbers.begin(), numbers.end());
    return numbers;
  };
  EXPECT_EQ(onMapIn(), (Numbers{a, b}));
  // Without areas everything on the map of this datum and system is found, C included.
  areas.rectangles[0].isSet = areas.rectangles[1].isSet = 0;  // names a tree all the same
  EXPECT_EQ(onMapIn(), (Numbers{a, b, between}));
  KV7_COORD gone{.PntNum = between};
  ASSERT_EQ(KV7_DelByKey(job, gone), KV7_OK);

  KV7_PNTFILTER nearest;
  // From (5, 4) B at (5, 5) is 1 away and A at (8, 1) about 4.2, so B comes first. Reading with
  // First starts the same search again, in the same order.
  nearest.distanceSort = {.DatmK = 1, .CSysK = 3, .HghtK = 0, .point = {.X = 5, .Y = 4}, .isOn = 1};
  ASSERT_EQ(KV7_SetFilter(job, nearest), KV7_OK);
  KV7_PNTCOORD point;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_OK);
  EXPECT_EQ(walk(point, state, Next, Next), (Numbers{b, a}));
  EXPECT_EQ(walk(point, state, First, Next), (Numbers{b, a}));
  nearest.distanceSort.point.X = unknown;
  ASSERT_EQ(KV7_SetFilter(job, nearest), KV7_OK);
  {
    const TestDisk disk;
    EXPECT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_NOT_FOUND);
    EXPECT_TRUE(disk.events().empty());  // the map is sound, and not built anew
  }
  // There is no map for this datum, which is an error of the caller, unlike a place that merely
  // has no neighbours.
  nearest.distanceSort.DatmK = 3;
  ASSERT_EQ(KV7_SetFilter(job, nearest), KV7_OK);
  EXPECT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_INVALID_DATA);
}

// Who moves what a search finds, moves each point once.
TEST_F(Points, ASearchOnTheMapFindsMovedPointsOnce) {
  for (const char* id : {"A", "B", "C"}) {
    addCoordinate(coordinate(addInfo(id), '#', 1, 1));
  }
  KV7_PNTFILTER filter;
  filter.rectangles[0] = {.isSet = 1, .rectangle = {1, 3, 0, {0, 0}, {100, 100}}};
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_COORD point;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_OK);
  // The first pass goes on from the find, and the second starts the same search again. The points
  // move from 1 to 11 and then to 21, so they stay inside the area and could be met again at their
  // new places.
  for (const KV7_SEQUENCE begin : {Next, First}) {
    int found = 0;
    for (KV7_SEQUENCE next = begin; KV7_Read(job, point, state, next, 0) == KV7_OK; next = Next) {
      point.X += 10;
      point.Y += 10;
      ASSERT_EQ(KV7_Update(job, point, nullptr, nullptr), KV7_OK);
      // Stops a search that keeps meeting its own moved points, which would otherwise run until
      // they leave the area.
      ASSERT_LE(++found, 3);
    }
    EXPECT_EQ(found, 3);
  }
}

// What is found only in a map for which there is no room is not missing.
TEST_F(Points, ASearchOnTheMapEndsOnlyWithItsLastPoint) {
  for (const char* id : {"A", "B"}) {
    addCoordinate(coordinate(addInfo(id), '#', 1, 1));
  }
  KV7_PNTFILTER filter;
  filter.distanceSort = {1, 3, 0, {}, 1};
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_COORD point;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_OK);
  ASSERT_EQ(KV7_Read(job, point, state, Next, 0), KV7_OK);
  ASSERT_EQ(KV7_SetQuadTreeActive(job, 0), KV7_OK);
  // C is added while the map is off, so only a map that is built anew knows it.
  addCoordinate(coordinate(addInfo("C"), '#', 2, 2));
  ASSERT_EQ(KV7_SetQuadTreeActive(job, 1), KV7_OK);  // the map has to be built anew
  {
    TestDisk disk(false);
    disk.failAt(1, platform::FileError::diskFull, 0, true);
    // The search already knows B, so it is delivered although the map cannot be built. After A and
    // B one point remains. The walk below finds C once the disk has room again; an end reported
    // too early would have lost it.
    EXPECT_EQ(KV7_Read(job, point, state, Next, 0), KV7_OK);
  }
  EXPECT_EQ(walk(point, state, Next, Next).size(), 1U);
}

// A file that could not take what is safe already tells nothing until it can. A map that is built
// meanwhile must not be taken for that of a job without points.
TEST_F(Points, NoMapIsMadeOfPointsThatCanNotBeRead) {
  struct FailingFile : ScopedHook {
    Verdict before(const platform::FileEvent& event) override {
      // Every call but a read fails, and only for this one file. Others can still be written,
      // among them that of a map.
      const bool fails = event.call != platform::FileCall::read && event.path.ends_with("Job.X01");
      return {fails ? platform::FileError::failed : platform::FileError::none};
    }
  };
  addCoordinate(coordinate(addInfo("A"), '#', 1, 1));
  KV7_PNTFILTER filter;
  filter.distanceSort = {1, 3, 0, {}, 1};
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  const std::uint32_t other = addInfo("B");
  ASSERT_EQ(KV7_SetQuadTreeActive(job, 0), KV7_OK);
  KV7_COORD point;
  KV7_ITERATORSTATE state;
  {
    const FailingFile disk;
    // The add is acknowledged although this file cannot be written. The search then has to report
    // the error: a map made from the file as it stands would lack this point.
    addCoordinate(coordinate(other, '#', 2, 2));
    ASSERT_EQ(KV7_SetQuadTreeActive(job, 1), KV7_OK);
    EXPECT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_CANNOT_WRITE_FILE);
  }
  ASSERT_EQ(KV7_Find(job, point, state, onMap, Equal, 0), KV7_OK);
  // With the file writable again, the same search finds both points. No incomplete map was kept
  // from the failed attempt.
  EXPECT_EQ(walk(point, state, Next, Next).size(), 2U);
}

// A search that is still used goes on, though a program has left all others unfinished.
TEST_F(Points, SearchesOnTheMapDoNotRunOut) {
  Numbers points;
  for (const char* id : {"A", "B", "C", "D"}) {
    points.push_back(addCoordinate(coordinate(addInfo(id), '#', 1, 1)));
  }
  KV7_PNTFILTER filter;
  filter.distanceSort = {1, 3, 0, {0, 0}, 1};
  // All four points lie at the same distance, so the order of the search is the order in which
  // they were added. That allows the comparison with points at the end.
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_COORD point;
  KV7_ITERATORSTATE used;
  Numbers found;
  const auto readOn = [&] {
    EXPECT_EQ(KV7_Read(job, point, used, Next, 0), KV7_OK);
    found.push_back(point.PntNum);
  };
  const auto begin = [&](KV7_ITERATORSTATE search) {
    EXPECT_EQ(KV7_Find(job, point, search, onMap, Equal, 0), KV7_OK);
    return search;
  };
  used = begin({});
  readOn();
  for (int i = 0; i < 200; ++i) {
    begin({});
  }
  readOn();
  ASSERT_EQ(storage::onJob(job,
                           [](storage::Job& open) {
                             auto& searches = open.memory<storage::SpatialSearches>();
                             // Fills the table of searches to 65535 entries, so that the next one
                             // finds it full. The entries are made directly, which is much faster
                             // than as many finds.
                             for (; searches.running.size() < 0xFFFF; ++searches.begun) {
                               searches.running[++searches.last];
                             }
                             return storage::Status::ok;
                           }),
            KV7_OK);
  readOn();
  begin({});
  // The search that was begun first has been read from again and again, so it must not be the one
  // that has to make room.
  readOn();
  EXPECT_EQ(found, points);
}

TEST_F(Points, OneThatIsNotAddedGetsNoNumber) {
  addInfo("A");
  KV7_PNTCOORD point = {.info = info("B"), .coord = coordinate(0, '#', 1, 1)};
  short status = KV7_DISK_FULL;
  // The disk fails at the first call, then at the second, and so on, until the add no longer
  // reaches the failing one. The same structure is used each time, so a number left behind by a
  // failed add would go into the next try.
  for (std::uint64_t call = 1; status != KV7_OK; ++call) {
    TestDisk disk(false);
    disk.failAt(call);
    status = KV7_Add(job, point, nullptr, nullptr);
    ASSERT_EQ(point.info.APntNum == 0, status != KV7_OK) << call;
  }
}

TEST_F(Points, AnAddReachesTheDiskWithOneFlush) {
  const auto addNext = [&](const char* id) {
    KV7_PNTCOORD point = {.info = info(id), .coord = coordinate(0, '#', 1, 1)};
    EXPECT_EQ(KV7_Add(job, point, nullptr, nullptr), KV7_OK);
  };
  for (const char* id : {"A", "B", "C", "D", "E", "F", "G", "H"}) {
    TestDisk disk;
    addNext(id);
    int flushes = 0;
    for (const DiskEvent& event : disk.events()) {
      // A flush can be a call of its own or part of a write, and both count.
      flushes +=
          event.call == platform::FileCall::flush || event.call == platform::FileCall::writeFlushed;
    }
    // From C on exactly one flush is allowed: none would acknowledge what may be lost, and more
    // would make each add slower.
    EXPECT_TRUE(*id < 'C' || flushes == 1) << id << ' ' << flushes;  // the first ones make files
  }
}

// ---- Satellite measurements

struct Told {
  std::uint32_t record;
  std::string point, link, job;
  int flags;
  std::uint32_t measured = 0;
  bool operator==(const Told&) const = default;
};
std::vector<Told> told;
// All three callbacks return this. With 0 they agree, and with 1 they refuse, which the library
// has to pass on as a failed call.
int answer = 0;

int save(const ODM::PositionC*, const SDI::GPSMeasDataImplC*,
         SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA& block) {
  std::strcpy(block.linkText, "gps");
  // The link that the test program invents for a new measurement. The pair gps and 77 must then
  // appear in the stored coordinate.
  block.linkNumber = 77;
  return answer;
}
int update(const SDI::GPSMeasDataImplC* data,
           SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA& block) {
  told.push_back({block.recordNumber, block.pointId, block.linkText, block.jobPath, block.flags,
                  data ? data->referenceStationId : 0});
  return answer;
}
int read(SDI::GPSMeasDataImplC* data, SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA& block) {
  // Puts the number of the link into the data, so a test can see from the station which
  // measurement was read.
  data->referenceStationId = block.linkNumber;
  return answer;
}

class Measurements : public Points {
protected:
  Measurements() {
    auto* const program = SDI::VyxMdbInterface::getVyxMdbInterface();
    program->set_pfSaveMdbPointRecord(save);
    program->set_pfUpdateMdbPointRecord(update);
    program->set_pfReadMdbPointRecord(read);
    // Both variables are shared by all tests in the program, so each test has to start with them
    // reset.
    told.clear();
    answer = 0;
    KV7_SESSIONINFO newSession;
    setText(newSession.name, "today");
    EXPECT_EQ(KV7_Add(job, newSession), KV7_OK);
    session = newSession.number;
  }
  ~Measurements() override {
    // The interface is one object for the whole program. Without this the callbacks would still be
    // called in tests that expect none.
    auto* const program = SDI::VyxMdbInterface::getVyxMdbInterface();
    program->set_pfSaveMdbPointRecord(nullptr);
    program->set_pfUpdateMdbPointRecord(nullptr);
    program->set_pfReadMdbPointRecord(nullptr);
  }
  std::uint32_t counted() const { return countedIn(job, session); }

  std::uint16_t session;
};

TEST_F(Measurements, FollowTheirCoordinate) {
  const SDI::GPSMeasDataImplC data;
  const std::uint32_t point = addInfo("A");
  KV7_COORD coord = coordinate(point, '#', 1, 1);
  coord.session = session;
  answer = 1;
  // The other program refuses to save, so the coordinate is not added either. The add that follows
  // can therefore take the record of the point.
  EXPECT_EQ(KV7_Add(job, coord, &data, nullptr), KV7_INVALID_DATA);
  answer = 0;
  ASSERT_EQ(KV7_Add(job, coord, &data, nullptr), KV7_OK);
  EXPECT_EQ(record(point).coord.MdbRecNum, 77U);
  EXPECT_STREQ(record(point).coord.mdbLink, "gps");
  EXPECT_TRUE(told.empty());
  // A coordinate with a measurement is not counted in its session, although it names one.
  EXPECT_EQ(counted(), 0U);

  SDI::GPSMeasDataImplC found;
  EXPECT_EQ(KV7_ReadMDBRecord(job, {.number = 77, .link = "gps"}, &found), KV7_OK);
  EXPECT_EQ(found.referenceStationId, 77U);

  // The other program owns what it has measured.
  coord.X = 9;
  coord.averagingStatus = 3;
  // No data come along, but the link is still in the structure. X therefore keeps the measured
  // value, while the averaging status belongs to the job and is changed.
  ASSERT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(record(point).coord.X, 1);
  EXPECT_EQ(record(point).coord.averagingStatus, 3);
  const std::string path = directory + "Job";
  EXPECT_EQ(told, (std::vector<Told>{{point, "A", "gps", path, 0}}));

  // Without its link the coordinate is the job's own, and counts.
  told.clear();
  coord.MdbRecNum = 0;
  std::memset(coord.mdbLink, 0, sizeof coord.mdbLink);
  coord.X = 9;
  answer = 1;
  // Taking the link away needs the agreement of the other program. If it refuses, the new X must
  // not be stored either.
  EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_INVALID_DATA);
  EXPECT_EQ(record(point).coord.X, 1);
  answer = 0;
  ASSERT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(record(point).coord.X, 9);
  // The telling names the old link, which the coordinate no longer has, and carries the flag 1.
  // Without it the other program could not know which of its measurements is meant.
  EXPECT_EQ(told.back(), (Told{point, "A", "gps", path, 1}));
  EXPECT_EQ(counted(), 1U);
  ASSERT_EQ(KV7_DelByKey(job, coord), KV7_OK);
  EXPECT_EQ(counted(), 0U);
}

TEST_F(Measurements, ARefusedChangeTellsNobody) {
  const SDI::GPSMeasDataImplC data;
  const std::uint32_t point = addInfo("A");
  KV7_COORD coord = coordinate(point, '#', 1, 1);
  ASSERT_EQ(KV7_Add(job, coord, &data, nullptr), KV7_OK);
  addCoordinate(coordinate(point, 'z'));
  KV7_PNTINFO renamed = info(std::string(48, 'x'));  // leaves no room for the second one's class
  renamed.APntNum = point;
  // The second coordinate has class 'z', whose three digits do not fit behind 48 characters. The
  // first one, with the measurement, could be renamed, so the whole point must be checked before
  // anyone is told.
  EXPECT_EQ(KV7_Update(job, renamed), KV7_INVALID_DATA);
  coord.MdbRecNum = 0;
  std::memset(coord.mdbLink, 0, sizeof coord.mdbLink);
  coord.X = NAN;
  EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_INVALID_DATA);
  // The link is still there: the ordinate was refused before the measurement was given up.
  EXPECT_EQ(record(point).coord.MdbRecNum, 77U);
  coord = coordinate(point, '#', NAN, 1);
  coord.MdbRecNum = 5;
  setText(coord.mdbLink, "mdb");
  EXPECT_EQ(KV7_Add(job, coord, nullptr, nullptr), KV7_INVALID_DATA);
  EXPECT_TRUE(told.empty());
}

// What a longer operation has told the other program is told back when it is dropped.
TEST_F(Measurements, OfADroppedChangeAreWhatTheyWere) {
  const SDI::GPSMeasDataImplC data;
  const std::uint32_t point = addInfo("A");
  const std::uint32_t other = addInfo("B");
  KV7_COORD stored = coordinate(point, '#', 1, 1);
  ASSERT_EQ(KV7_Add(job, stored, &data, nullptr), KV7_OK);
  const std::function<short()> changes[] = {
      [&] {
        KV7_PNTINFO renamed = info("C");
        renamed.APntNum = point;
        return KV7_Update(job, renamed);
      },
      [&] {
        KV7_COORD coord = stored;
        coord.APntNum = other;
        return KV7_Update(job, coord, nullptr, nullptr);
      },
      // From here on the measurement goes, or is replaced.
      [&] { return KV7_Update(job, stored, &data, nullptr); },
      [&] {
        KV7_COORD coord = stored;
        coord.MdbRecNum = 0;
        std::memset(coord.mdbLink, 0, sizeof coord.mdbLink);
        return KV7_Update(job, coord, nullptr, nullptr);
      },
      [&] {
        KV7_COORD coord{.PntNum = point};
        return KV7_DeleteTechnicalPoint(job, coord);
      },
      [&] {
        KV7_COORD coord{.PntNum = point};
        return KV7_DelByKey(job, coord);
      },
  };
  const auto drop = [&](const std::function<short()>& change) {
    told.clear();
    EXPECT_EQ(storage::onJob(job,
                             [&](auto&) {
                               EXPECT_EQ(change(), KV7_OK);
                               // The change itself succeeds, and then the operation around it
                               // reports a failure, which takes back everything done inside.
                               return storage::Status::notFound;
                             }),
              KV7_NOT_FOUND);
  };
  const std::string path = directory + "Job";
  for (const auto& change : changes) {
    drop(change);
    // One telling comes from the change and one from taking it back. The last one must describe
    // the state before, with the old id, link and flag 0.
    EXPECT_EQ(told.size(), 2U);
    EXPECT_NE(told.front(), told.back());
    // For the changes 0 and 1 the measurement was never touched, so no data are needed. From 2 on
    // it was dropped or replaced and has to be handed back; the 77 shows that it was read through
    // its link beforehand.
    const std::uint32_t measured = &change - changes < 2 ? 0 : 77;
    EXPECT_EQ(told.back(), (Told{point, "A", "gps", path, 0, measured}));
    EXPECT_EQ(record(point).coord.MdbRecNum, 77U);
  }

  KV7_COORD added = coordinate(other, '#', 1, 1);
  drop([&] { return KV7_Add(job, added, &data, nullptr); });
  // An add has no earlier state to return to. A single telling, with the flag 1, gives up the
  // measurement that was saved for it.
  EXPECT_EQ(told, (std::vector<Told>{{other, "B", "gps", path, 1}}));
}

// A session does not count coordinates with a measurement, so they don't keep it from going.
TEST_F(Measurements, OutliveTheirSession) {
  const SDI::GPSMeasDataImplC data;
  KV7_COORD coord = coordinate(addInfo("A"), '#', 1, 1);
  coord.session = session;
  ASSERT_EQ(KV7_Add(job, coord, &data, nullptr), KV7_OK);
  KV7_SESSIONINFO gone{.number = session};
  // The session goes although a coordinate still names it, because its count is 0.
  ASSERT_EQ(KV7_DelByKey(job, gone), KV7_OK);
  coord.averagingStatus = 3;
  // The update carries the number of a session that no longer exists. This must not matter for a
  // coordinate with a measurement, or it could never be changed again. One without a measurement
  // would be counted, so adding it is refused.
  EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(record(coord.PntNum).coord.averagingStatus, 3);
  KV7_COORD other = coordinate(coord.APntNum, '#', 1, 1);
  other.session = session;
  EXPECT_EQ(KV7_Add(job, other, nullptr, nullptr), KV7_REFERENCE_VIOLATED);
}

TEST_F(Measurements, ACoordinateCanBeLinkedLater) {
  KV7_COORD coord = coordinate(addInfo("A"), '#', 1, 1);
  ASSERT_EQ(KV7_Add(job, coord, nullptr, nullptr), KV7_OK);
  coord.MdbRecNum = 5;
  setText(coord.mdbLink, "mdb");
  coord.X = 2;
  ASSERT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(record(coord.PntNum).coord.MdbRecNum, 5U);
  // Until this update the coordinate was the job's own, so the new X is taken together with the
  // link. From then on the measurement decides about it.
  EXPECT_EQ(record(coord.PntNum).coord.X, 2);
  EXPECT_EQ(told.size(), 1U);
}

TEST_F(Measurements, ARefusedDeleteTellsNobody) {
  const std::uint32_t point = addInfo("A");
  KV7_COORD coord = coordinate(point, '#', 1, 1);
  coord.session = session;
  addCoordinate(coord);
  KV7_VECTOR vector;
  setText(vector.VectorID, "V");
  vector.basePoint = point;
  add(vector);
  coord.PntNum = point;
  // The vector has this point as its base, so the coordinate cannot go. The count of the session
  // and the entry on the map must both be as before, whichever of them the delete deals with
  // first.
  EXPECT_EQ(KV7_DelByKey(job, coord), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(counted(), 1U);
  EXPECT_EQ(inArea(1, 1, 1, 1), (Numbers{point}));
}

}  // namespace
}  // namespace surveyjob::test
