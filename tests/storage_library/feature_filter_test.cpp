// What the filter of features lets pass, in order and on the map.
#include <functional>
#include <random>

#include "storage_library/feature_support.h"

namespace surveyjob::test {
namespace {

using enum KV7_COMPTYPE;
using enum KV7_SEQUENCE;
using FeatureFilter = FeatureTest;

TEST_F(FeatureFilter, TheFilterSelectsTheSameInOrderAndOnTheMap) {
  // The fixed seed gives the same features and filters in each run, so a round that fails can be
  // repeated.
  std::mt19937 random(7);
  const auto number = [&](int limit) { return static_cast<int>(random() % limit); };
  std::vector<std::uint32_t> others;  // never found on the map
  for (int i = 0; i < 60; ++i) {
    // Each of the five kinds of geometry comes twelve times, at places from 0 to 99.
    const Geometry geometry = oneOfEach(number(100), number(100))[i % 5];
    KV7_FEATURE each = feature("F" + std::to_string(i), geometry.get());
    each.FeaTy = static_cast<std::uint8_t>(number(3));
    // Gives 0, 0x200, 0x400 or 0x600, so that features have none, one or both of the bits in the
    // mask used below.
    each.status = static_cast<std::uint32_t>(number(4)) << 9;
    ASSERT_EQ(KV7_Add(job, each, 0), KV7_OK);
    if (geometry->GetGeometryType() == GMP::GeometryBaseC::TerrainModel) {
      others.push_back(each.key);
    }
  }
  std::size_t found = 0;
  for (int round = 0; round < 200; ++round) {
    KV7_FEATUREFILTER filter;
    const int areas = 1 + number(3);
    for (int i = 0; i < areas; ++i) {  // corners in any order
      filter.rectangles[i] = area(number(110), number(110), number(110), number(110));
    }
    // Mode 0 leaves the condition out, 1 takes the listed types and 2 takes the others. The count
    // may be 0 as well, so an empty list is tried with every mode.
    filter.geometryTypeMode = static_cast<std::uint32_t>(number(3));
    filter.geometryTypeCount = static_cast<std::uint16_t>(number(3));
    filter.geometryTypes[0] = 4 + number(2);
    filter.geometryTypes[1] = 6;
    filter.featureTypeMode = static_cast<std::uint32_t>(number(3));
    filter.featureTypeCount = 1;
    filter.negativeStatusMode = static_cast<std::uint32_t>(number(3));
    filter.negativeStatusMask = 0x600;
    ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    Numbers inOrder = walk(job, KV7_KEYTYPE::FeatureNumber);
    Numbers byTypes = walk(job, KV7_KEYTYPE::FeatureTypes);
    // The two indexes deliver in different orders, and only the selection is compared.
    std::ranges::sort(byTypes);
    EXPECT_EQ(byTypes, inOrder);
    // Terrain models pass the filter in order but are not on the map, so they are taken out before
    // the comparison.
    std::erase_if(inOrder, [&](auto each) { return std::ranges::count(others, each) > 0; });
    Numbers onTheMap = walk(job, KV7_KEYTYPE::Spatial);
    std::ranges::sort(onTheMap);
    EXPECT_EQ(onTheMap, inOrder) << "round " << round;
    found += inOrder.size();
  }
  // Guards against filters so narrow that the comparisons would be between empty lists.
  EXPECT_GT(found, 500U);
}

TEST_F(FeatureFilter, ASearchWithoutAnAreaFindsAllOfATree) {
  const std::uint32_t number = addFeature("line", longLine(3, 1).get());
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = area(5, 5, 6, 6);
  // The coordinates stay, but they no longer count. The line lies outside them and would not be
  // found if they did.
  filter.rectangles[0].isSet = 0;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  ASSERT_EQ(KV7_SetFeatureFilterActive(job, 0), KV7_OK);
  EXPECT_EQ(walk(job, KV7_KEYTYPE::Spatial), Numbers{number});
  // A search on the map needs a filter that is set, even if it is not active. Without one it is
  // refused, rather than finding nothing.
  ASSERT_EQ(KV7_ClearFilter(job, KV7_RECTYPE::Feature), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Find(job, found, state, KV7_KEYTYPE::Spatial, Equal, 0), KV7_INVALID_DATA);
}

TEST_F(FeatureFilter, TheFilterKnowsManyConditions) {
  const auto all = oneOfEach(0, 0);
  // The status bits tell the three apart: a has 0x2, b has 0x6 and c gets 0x4.
  const std::uint32_t a = addFeature("a", all[1].get(), 0x2);
  const std::uint32_t b = addFeature("b", all[2].get(), 0x6);
  KV7_FEATURE third = feature("c", all[3].get());
  third.status = 0x4;
  third.FeaTy = 7;
  ASSERT_EQ(KV7_Add(job, third, 0), KV7_OK);
  const std::uint32_t c = third.key;
  KV7_CODEGROUP group;
  setText(group.CGrpName, "group");
  KV7_CODE_DESCRIPTOR descriptor;
  setText(descriptor.CDeID, "code");
  descriptor.CDeSCut = 0x7FFFFFFF;
  descriptor.CDeGrpNum = add(group);
  const std::uint32_t code = add(descriptor);
  add(KV7_CODE_INSTANCE{0, 3, 0, b, code});
  // The same code at a point, which must not bring in a feature that happens to have the number of
  // that point.
  add(KV7_CODE_INSTANCE{0, 1, 0, addPoint("P"), code});
  // Sets a filter with just the conditions given and returns what passes, so the cases don't
  // influence each other.
  const auto selected = [&](const std::function<void(KV7_FEATUREFILTER&)>& set) {
    KV7_FEATUREFILTER filter;
    set(filter);
    EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    return walk(job, KV7_KEYTYPE::FeatureTypes);
  };
  using Filter = KV7_FEATUREFILTER;
  EXPECT_EQ(selected([](Filter&) {}), (Numbers{a, b, c}));
  // The order of the list differs from the order of the features, and the result follows the
  // features.
  const char ids[][49] = {"c", "a"};
  const std::uint32_t numbers[] = {b, a};
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.featureCount = 2;
              filter.featureIds = ids;
            }),
            (Numbers{a, c}));
  // Names and numbers must both match. The names allow c and a, the numbers b and a, which leaves
  // a.
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.featureCount = 2;
              filter.featureIds = ids;
              filter.featureNumbers = numbers;
            }),
            Numbers{a});
  const std::uint32_t otherGroup = 4711;
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.codeDescriptorCount = filter.codeGroupCount = 1;
              filter.codeDescriptors = &code;
              filter.codeGroups = &otherGroup;  // codes win
            }),
            Numbers{b});
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.codeGroupCount = 1;
              filter.codeGroups = &descriptor.CDeGrpNum;
            }),
            Numbers{b});
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.codeGroupCount = 1;
              filter.codeGroups = &otherGroup;
            }),
            Numbers{});
  // Mode 1 takes the listed types and mode 2 all others. Only c has type 7.
  for (const auto& [mode, expected] : {std::pair{1, Numbers{c}}, {2, Numbers{a, b}}}) {
    EXPECT_EQ(selected([&](Filter& filter) {
                filter.featureTypeMode = static_cast<std::uint32_t>(mode);
                filter.featureTypeCount = 1;
                filter.featureTypes[0] = 7;
              }),
              expected);
  }
  // With mode 1 all bits of the mask must be set, which holds for b alone. With mode 2 one is
  // enough, which holds for all three. The negative condition refuses exactly what the positive
  // one would take.
  for (const auto& [mode, positive, negative] :
       {std::tuple{1, Numbers{b}, Numbers{a, c}}, {2, Numbers{a, b, c}, Numbers{}}}) {
    EXPECT_EQ(selected([&](Filter& filter) {
                filter.positiveStatusMode = static_cast<std::uint32_t>(mode);
                filter.positiveStatusMask = 0x6;
              }),
              positive);
    EXPECT_EQ(selected([&](Filter& filter) {
                filter.negativeStatusMode = static_cast<std::uint32_t>(mode);
                filter.negativeStatusMask = 0x6;
              }),
              negative);
  }
  // b with 0x6 and c with 0x4 have the bit and are refused. a with 0x2 doesn't.
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.negativeStatusMode = 2;
              filter.negativeStatusMask = 0x4;
            }),
            Numbers{a});
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.geometryTypeMode = 2;
              filter.geometryTypeCount = 2;
              filter.geometryTypes[0] = 4;
              filter.geometryTypes[1] = 6;
            }),
            Numbers{b});
  // Touching is enough, and other coordinate systems don't count.
  EXPECT_EQ(selected([&](Filter& filter) { filter.rectangles[2] = area(5, 5, 9, 9); }).size(), 3U);
  // Just 0.1 further along the first coordinate, the area no longer touches any of the three.
  EXPECT_EQ(selected([&](Filter& filter) { filter.rectangles[0] = area(5.1, 5, 9, 9); }).size(),
            0U);
  EXPECT_EQ(selected([&](Filter& filter) { filter.rectangles[0] = area(0, 0, 9, 9, 3, 2); }).size(),
            0U);
}

TEST_F(FeatureFilter, ScanAllowances) {
  for (int i = 0; i < 250; ++i) {
    KV7_FEATURE each = feature("F" + std::to_string(i), longLine(2, i).get());
    // One feature in 250 passes the filter, after 240 that don't, so a reading has to go far to
    // reach it.
    each.FeaTy = i == 240 ? 1 : 0;
    ASSERT_EQ(KV7_Add(job, each, 0), KV7_OK);
  }
  KV7_FEATUREFILTER filter;
  // Covers every line, so the type of the feature decides alone, on the map as well.
  filter.rectangles[0] = area(-1, -1, 1, 1000);
  filter.featureTypeMode = 1;
  filter.featureTypeCount = 1;
  filter.featureTypes[0] = 1;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  for (const auto key : {KV7_KEYTYPE::Spatial, KV7_KEYTYPE::FeatureNumber}) {
    KV7_FEATURE found;
    KV7_ITERATORSTATE state;
    (void)KV7_Find(job, found, state, key, Equal, 0);
    int calls = 1;
    short status = KV7_Read(job, found, state, First, 1);
    // The reading has paused, not ended: Next goes on from where it stopped. Until then found
    // shows a feature that the filter doesn't let pass.
    while (status == KV7_SCAN_ALLOWANCE_USED) {
      EXPECT_EQ(found.FeaTy, 0);
      status = KV7_Read(job, found, state, Next, 1);
      ++calls;
    }
    EXPECT_EQ(status, KV7_OK);
    EXPECT_EQ(found.FeaTy, 1);
    // A pause after every few records would be useless. 241 features in three calls make about 80
    // for each.
    EXPECT_LE(calls, 3);
    // An allowance of 0 sets no limit, so this goes through to the end in one call. The feature
    // found last stays in place.
    EXPECT_EQ(KV7_Read(job, found, state, Next, 0), KV7_NO_MORE_RECORDS);
    EXPECT_EQ(found.FeaTy, 1);
  }
  // Index 7 begins anew with each geometry type: only that ends a reading.
  addFeature("area", oneOfEach(0, 0)[3].get());
  filter = {};
  filter.geometryTypeMode = 1;
  filter.geometryTypeCount = 1;
  // None of the features has this geometry type. The index can tell so without going through all
  // 251, so even an allowance of 1 leads to the end and not to a pause.
  filter.geometryTypes[0] = 2;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Find(job, found, state, KV7_KEYTYPE::FeatureTypes, Equal, 0), KV7_NOT_FOUND);
  EXPECT_EQ(KV7_Read(job, found, state, First, 1), KV7_NO_MORE_RECORDS);
}

}  // namespace
}  // namespace surveyjob::test
