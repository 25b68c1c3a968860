/*
 * Tests the pattern match on ids, and the point filter against one point held in memory. Each
 * check sets a filter on the job and asks whether the point passes when read as a point, its info
 * or a coordinate. Criteria add up, so the filter is emptied between groups of checks.
 */
#include "storage_library/points/point_filter.h"
#include "storage_library/record_support.h"

namespace surveyjob::test {
namespace {

using enum KV7_RECTYPE;
using storage::matchesPattern;

TEST(Pattern, Characters) {
  struct Case {
    const char* pattern;
    const char* text;
    bool matches;
  };
  constexpr Case cases[] = {
      {"*a*ab", "aab", true}, {"P?", "P1", true},
      {"P?", "P", false},     {"P?", "P12", false},
      {"?", "\u00E4", true},  {"??", "\u00E4", false},
      {"*", "", true},        {"", "", true},
      {"", "a", false},       {"a*", "ab\u00E4", true},
      {"a*b", "acb", true},   {"a*b", "acbc", false},
      {"*?", "", false},      {"*\u00E4?", "x\u00E4\u00F6", true},
  };
  for (const Case& one : cases) {
    EXPECT_EQ(matchesPattern(one.pattern, one.text), one.matches) << one.pattern << ' ' << one.text;
  }
}

class PointFilter : public RecordTest {
protected:
  // The point has the number 7 and its coordinate 8, which shows the number that a filter looks
  // at.
  PointFilter() {
    setText(point.info.PointID, "P17");
    point.info.APntNum = 7;
    point.info.InfFlg = 0xC000;
    point.coord.PntNum = 8;
    point.coord.APntNum = 7;
    point.coord.DatmK = 1;
    point.coord.CSysK = 3;
    point.coord.HghtK = 2;
    point.coord.coordinateClass = '3';
    point.coord.status = 4;
    point.coord.Time = 100;
    point.coord.X = 10;
    point.coord.Y = 20;
  }
  // The filter belongs to the job and is no argument of passesPointFilter, so it has to be set
  // before onJob hands over the open job.
  bool passes(const KV7_PNTFILTER& filter, KV7_RECTYPE readAs = Point) {
    EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    bool result = false;
    EXPECT_EQ(storage::onJob(job,
                             [&](storage::Job& open) {
                               result = passesPointFilter(open, readAs, point);
                               return storage::Status::ok;
                             }),
              KV7_OK);
    return result;
  }
  KV7_PNTCOORD point;
};

TEST_F(PointFilter, IdsAndNumbers) {
  KV7_PNTFILTER filter;
  EXPECT_TRUE(passes(filter));
  const std::uint32_t numbers[] = {1, 7};
  filter.pointCount = 2;
  filter.pointNumbers = numbers;
  EXPECT_TRUE(passes(filter));
  EXPECT_FALSE(passes(filter, Coordinate));  // that has a number of its own
  // pointCount serves the ids as well as the numbers. Cut to 1 it leaves just P1, which stops the
  // point but not the coordinate, for which ids are not compared.
  filter.pointNumbers = nullptr;
  const char ids[][49] = {"P1", "P17"};
  filter.pointIds = ids;
  EXPECT_TRUE(passes(filter));
  filter.pointCount = 1;
  EXPECT_FALSE(passes(filter));
  EXPECT_TRUE(passes(filter, Coordinate));

  filter = {};
  const KV7_IDRANGE ranges[] = {{"A", "B"}, {"P17", ""}};
  filter.idRangeCount = 2;
  filter.idRanges = ranges;
  EXPECT_TRUE(passes(filter));
  filter.idRangeCount = 1;
  EXPECT_FALSE(passes(filter));
  filter = {};
  setText(filter.idPattern, "*7");
  EXPECT_TRUE(passes(filter));
  setText(filter.idPattern, "*8");
  EXPECT_FALSE(passes(filter));
}

TEST_F(PointFilter, Values) {
  KV7_PNTFILTER filter;
  // Of the bits in 5 (4 and 1) the status 4 has one: mode 1 wants both, mode 2 is content with
  // either.
  filter.positiveStatusMode = 1;
  filter.positiveStatusMask = 5;
  EXPECT_FALSE(passes(filter));
  EXPECT_TRUE(passes(filter, PointInfo));
  filter.positiveStatusMode = 2;
  EXPECT_TRUE(passes(filter));

  filter = {};
  filter.classMode = 1;
  filter.classCount = 1;
  filter.classes[0] = '4';
  EXPECT_FALSE(passes(filter));
  filter.mainOnly = 1;  // the choice of the main coordinate looks at it
  EXPECT_TRUE(passes(filter));
  filter = {};
  filter.datumMode = 1;
  filter.datumCount = 2;
  filter.datums[1] = 2;
  EXPECT_TRUE(passes(filter));  // the first value is 0, and there is no list of classes
  filter.datums[0] = 3;
  EXPECT_FALSE(passes(filter));
  filter = {};
  filter.heightMode = 2;
  EXPECT_FALSE(passes(filter));  // without values it excludes all
  filter.heightMode = 1;
  EXPECT_TRUE(passes(filter));

  filter = {};
  // Both ends belong to a range, so 100 to 100 takes the Time 100.
  const KV7_TIMERANGE times[] = {{1, 2}, {100, 100}};
  filter.timeRangeCount = 2;
  filter.timeRanges = times;
  EXPECT_TRUE(passes(filter));
  filter.timeRangeCount = 1;
  EXPECT_FALSE(passes(filter));

  filter = {};
  // A slot counts by its isSet, even if those before it are empty. The point (10, 20) on the
  // corner is inside; a Y of 19 shuts it out until slot 0 lets it in, as one matching rectangle is
  // enough.
  filter.rectangles[2].isSet = 1;
  filter.rectangles[2].rectangle = {1, 3, 0, {0, 0}, {10, 20}};
  EXPECT_TRUE(passes(filter));
  filter.rectangles[2].rectangle.second.Y = 19;
  EXPECT_FALSE(passes(filter));
  filter.rectangles[0].isSet = 1;
  filter.rectangles[0].rectangle = {1, 3, 0, {10, 0}, {0, 20}};  // the corners in any order
  EXPECT_TRUE(passes(filter));
}

TEST_F(PointFilter, Codes) {
  KV7_CODEGROUP group;
  setText(group.CGrpName, "trees");
  KV7_CODE_DESCRIPTOR oak;
  setText(oak.CDeID, "oak");
  oak.CDeSCut = 0x7FFFFFFF;
  oak.CDeGrpNum = add(group);
  const std::uint32_t codes[] = {add(oak), addCodeDescriptor("house")};
  // Codes are looked up in the job by point number, so the 7 of the fixture gives way to that of a
  // stored point.
  point.info.APntNum = point.coord.APntNum = addPoint("P17");
  KV7_PNTFILTER filter;
  filter.codeGroupCount = 1;
  filter.codeGroups = &oak.CDeGrpNum;
  EXPECT_FALSE(passes(filter));
  add(KV7_CODE_INSTANCE{0, 1, 0, point.info.APntNum, codes[0]});
  EXPECT_TRUE(passes(filter));
  // Now house alone decides, and the point only has oak, so it fails although its group still
  // fits.
  filter.codeDescriptorCount = 1;  // goes before the groups
  filter.codeDescriptors = &codes[1];
  EXPECT_FALSE(passes(filter));
  filter.codeDescriptorCount = 2;
  filter.codeDescriptors = codes;
  EXPECT_TRUE(passes(filter, PointInfo));
  point.coord = {};  // a point without a coordinate has codes all the same
  EXPECT_TRUE(passes(filter));
}

TEST_F(PointFilter, WhatIsRefused) {
  const auto refused = [&](auto change) {
    KV7_PNTFILTER filter;
    change(filter);
    return KV7_SetFilter(job, filter) == KV7_INVALID_DATA;
  };
  EXPECT_TRUE(refused([](KV7_PNTFILTER& filter) { filter.pointCount = 1; }));
  EXPECT_TRUE(refused([](KV7_PNTFILTER& filter) { filter.idRangeCount = 1; }));
  EXPECT_TRUE(refused([](KV7_PNTFILTER& filter) { filter.positiveFlagsMode = 3; }));
  EXPECT_TRUE(refused([](KV7_PNTFILTER& filter) { filter.datums[1] = 1; }));
  EXPECT_TRUE(refused([](KV7_PNTFILTER& filter) {
    filter.classMode = 1;
    filter.classCount = 11;
  }));
  // Eleven classes are refused above with classMode 1; without a mode the same count is accepted.
  EXPECT_FALSE(refused([](KV7_PNTFILTER& filter) { filter.classCount = 11; }));
}

}  // namespace
}  // namespace surveyjob::test
