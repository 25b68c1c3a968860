// What the tests of the record engine keep in their files: items with a unique name, a time, and a
// compound key of group (descending) and place; and a model of a file to compare it with.
#pragma once

#include <cstdint>
#include <map>
#include <random>
#include <set>
#include <string>

#include "record_engine/record_file.h"

namespace surveyjob::engine {

struct Item {
  std::string name;  // index 1, unique
  double time = 0;   // index 2
  std::int32_t group = 0;
  std::string place;  // index 3: group, place
  std::string data;

  bool operator==(const Item&) const = default;
};

extern const std::span<const IDX_KEYDEF> itemKeys;
/// Indexes 1 and 2 have trees of their own.
extern const std::span<const IDX_INDEXTREE> itemTrees;

Status insert(IDX_FILE& file, const Item& item);
Status rewrite(IDX_FILE& file, const Item& item);
Status erase(IDX_FILE& file);
Status read(IDX_FILE& file, Item& item);

/// What a file holds.
struct State {
  std::map<std::uint32_t, Item> records;
  std::set<std::uint32_t> freed;
  std::uint32_t serial = 1;
  std::string custom;

  bool operator==(const State&) const = default;
};

/// Reads everything: by number, and by each key forwards, backwards and searched for. What does not
/// agree is told in `fault`.
State readAll(IDX_FILE& file, std::string& fault);

/// One operation, or several in a bracket.
struct Operation {
  enum Kind { add, change, remove, setCustom, several };
  Kind kind = add;
  std::uint32_t number = 0;
  Item item;
  std::vector<Operation> parts;
};

/// With SURVEYJOB_PATIENCE=20 in the environment the random tests look twenty times as long.
int patience();

using Random = std::mt19937;
std::string someText(Random& random, int least, int most);
Item someItem(Random& random, int mostData = 160);
/// Adds an item to the state and answers the operation that does so.
Operation addTo(State& state, Item item);
/// A random operation on this state, which becomes the one after it.
Operation nextOperation(Random& random, State& state, int partsMost = 6);
/// So many of them in one bracket.
Operation severalOperations(Random& random, State& state, int parts);
Status apply(IDX_FILE& file, const Operation& operation);
/// Makes a closed file in which so many operations have been done. False: something failed.
bool makeFile(const std::string& path, int operations, unsigned seed, State& state);

}  // namespace surveyjob::engine
