/*
 * Replaces one item of a set filled with 3, 1, 2 and checks that the new one stands in the place
 * of the old.
 */
#include "object_layer/core/ordered_set.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

TEST(OrderedSet, ReplacesInPlace) {
  // Replacing 1 by 2, which is already there, leaves a single 2 in the place of the 1; an item
  // that is missing changes nothing.
  const struct {
    int from, to;
    bool isThere;
    std::vector<int> items;
  } cases[] = {{1, 9, true, {3, 9, 2}},
               {1, 1, true, {3, 1, 2}},
               {1, 2, true, {3, 2}},
               {9, 1, false, {3, 1, 2}}};
  for (const auto& each : cases) {
    SCOPED_TRACE(testing::Message() << each.from << " by " << each.to);
    ODM::OrderedSetC<int> set;
    for (const int item : {3, 1, 2}) {
      set.add(item);
    }
    const auto item = std::find(set.begin(), set.end(), each.from);  // callers have it from the set
    EXPECT_EQ(set.replace(each.isThere ? *item : each.from, each.to), each.isThere);
    EXPECT_EQ(std::vector<int>(set.begin(), set.end()), each.items);
    // Each item must still be found by its value after the replacement.
    for (const int item : each.items) {
      EXPECT_TRUE(set.remove(item));
    }
    EXPECT_TRUE(set.empty());
  }
}
