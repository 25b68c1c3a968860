/*
 * Runs random puts, removals and lookups on the table and on a std::map side by side and compares
 * what both find at each step. The key is the class and number of an id, the value an address that
 * nobody reads through.
 */
#include "object_layer/core/object_table.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "object_layer/core/database.h"

using namespace ODM;

TEST(ObjectTable, DoesWhatAMapDoes) {
  const d_DatabaseC database;
  int objects[8];  // only their addresses count
  // The fixed seed repeats the same steps in each run, so a failure can be reproduced.
  std::mt19937 random(1);
  const auto anyOf = [&](std::size_t count) { return random() % count; };
  // Three classes times 5, 100 or 3000 numbers give 15, 300 or 9000 possible keys, from constant
  // reuse to a well-filled table.
  for (const std::uint32_t numbers : {5, 100, 3000}) {
    ObjectTableC table;
    std::map<std::pair<DomainClassIDEnumT, std::uint32_t>, d_ObjectC*> model;
    for (int step = 0; step < 20'000; ++step) {
      const auto classId = static_cast<DomainClassIDEnumT>(1 + anyOf(3));
      const auto number = static_cast<std::uint32_t>(1 + anyOf(numbers));
      const d_ObjectC::ObjectIdC id(database.getRegistryHandle(), classId, number);
      auto* const object = reinterpret_cast<d_ObjectC*>(&objects[anyOf(std::size(objects))]);
      const auto present = model.find({classId, number});
      const ObjectTableC::EntryT* const found = table.find(id);
      ASSERT_EQ(found != nullptr, present != model.end());
      ASSERT_TRUE(!found || found->object == present->second);
      if (anyOf(2) == 0) {
        table.put(id, object);
        model[{classId, number}] = object;
      } else {
        table.remove(id, object);  // nothing, when it has another one
        if (present != model.end() && present->second == object) {
          model.erase(present);
        }
      }
    }
    std::size_t entries = 0;
    for (const ObjectTableC::EntryT& entry : table) {
      // Iteration also passes places that hold no entry, with a uniqueId of 0; the numbers above
      // start from 1 to stay apart from these.
      entries += entry.uniqueId != 0;
    }
    EXPECT_EQ(entries, model.size());
  }
}
