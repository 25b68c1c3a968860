/*
 * Gives the record engine's tests items to store, a model of what a file should then hold, and
 * random work to do on both. nextOperation changes the model first and answers an operation, which
 * apply then carries out on the file. readAll builds a second model from the file, to be compared
 * with the first. Operations must be applied in the order they were drawn, because the model has
 * already foretold the record numbers.
 */
#include "record_engine/items.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace surveyjob::engine {
namespace {

struct Raw {
  char name[60];
  double time;
  std::int32_t group;
  char place[12];
  std::uint16_t length;
  void* data;
};

// The segments name entries of the fields below, counted from 0: 2 is group, which sorts
// descending, and 3 is place.
constexpr IDX_KEYSEG placeSegments[] = {{5, 2, 0, true}, {0, 3}};
constexpr IDX_KEYDEF keys[] = {{1, 0}, {2, 7}, {3, 8, placeSegments}};
constexpr IDX_INDEXTREE trees[] = {{1, 1}, {2, 2}};
constexpr IDX_FIELD fields[] = {
    keyed(textField(offsetof(Raw, name), sizeof Raw::name), 1, 0, 'U'),
    keyed(plainField('D', offsetof(Raw, time)), 2, 7),
    plainField('I', offsetof(Raw, group)),
    textField(offsetof(Raw, place), sizeof Raw::place),
    partField(offsetof(Raw, length), offsetof(Raw, data)),
    compoundField(3),
};

// Zeroing and copying one character less than the room keep the texts terminated: a name of 70
// characters is cut to 59. The data is not copied but pointed to, so the item must outlive the
// result.
Raw rawOf(const Item& item) {
  Raw raw{};
  item.name.copy(raw.name, sizeof raw.name - 1);
  raw.time = item.time;
  raw.group = item.group;
  item.place.copy(raw.place, sizeof raw.place - 1);
  raw.length = static_cast<std::uint16_t>(item.data.size());
  raw.data = const_cast<char*>(item.data.data());
  return raw;
}

}  // namespace

const std::span<const IDX_KEYDEF> itemKeys = keys;
const std::span<const IDX_INDEXTREE> itemTrees = trees;

Status insert(IDX_FILE& file, const Item& item) {
  const Raw raw = rawOf(item);
  return IDX_Insert(file, fields, &raw);
}

Status rewrite(IDX_FILE& file, const Item& item) {
  const Raw raw = rawOf(item);
  return IDX_Rewrite(file, fields, &raw);
}

Status erase(IDX_FILE& file) {
  return IDX_Delete(file, fields);
}

Status read(IDX_FILE& file, Item& item) {
  // The first read has no room for data and learns its length; the second fills the string made to
  // that size.
  Raw raw{};
  Status status = IDX_Read(file, fields, &raw);
  if (status == Status::ok) {
    item = {raw.name, raw.time, raw.group, raw.place, std::string(raw.length, '\0')};
    raw.data = item.data.data();
    status = IDX_Read(file, fields, &raw);
  }
  return status;
}

State readAll(IDX_FILE& file, std::string& fault) {
  State state;
  // Keeps the first fault; a text already there when readAll is called stays as well.
  const auto expect = [&](bool condition, const std::string& what) {
    if (!condition && fault.empty()) {
      fault = what;
    }
    return condition;
  };
  const IDX_READBRACKET bracket(file);
  std::uint32_t count = 0;
  expect(IDX_GetRecordCount(file, count) == Status::ok, "no record count");
  Status status = IDX_Step(file, IDX_RECORDS, IDX_MOVE::first);
  for (; status == Status::ok; status = IDX_Step(file, IDX_RECORDS, IDX_MOVE::next)) {
    const std::uint32_t number = file.currentRecord;
    // A record that can't be read ends the comparison, since the orders below are worked out from
    // complete records.
    if (!expect(read(file, state.records[number]) == Status::ok,
                "record " + std::to_string(number) + " can't be read")) {
      return state;
    }
  }
  expect(status == Status::notFound, "stepping on the records fails");
  expect(state.records.size() == count, "wrong record count");

  for (int index = 1; index <= 3; ++index) {
    const std::string name = "index " + std::to_string(index) + ": ";
    std::vector<std::uint32_t> found;
    for (status = IDX_Step(file, index, IDX_MOVE::first); status == Status::ok;
         status = IDX_Step(file, index, IDX_MOVE::next)) {
      found.push_back(file.currentRecord);
    }
    expect(status == Status::notFound, name + "stepping fails");
    std::vector<std::uint32_t> expected;
    for (const auto& [number, item] : state.records) {
      expected.push_back(number);
    }
    // Records come in by rising number and the sort is stable, so equal keys are expected in the
    // order of their numbers. Index 3 swaps the groups to sort them descending: group 2 comes
    // before group -1, because (-1, x.place) < (2, y.place).
    std::ranges::stable_sort(expected, [&](std::uint32_t a, std::uint32_t b) {
      const Item& x = state.records[a];
      const Item& y = state.records[b];
      return index == 1   ? x.name < y.name
             : index == 2 ? x.time < y.time
                          : std::pair(y.group, x.place) < std::pair(x.group, y.place);
    });
    expect(found == expected, name + "wrong records or order");
    std::vector<std::uint32_t> backwards;
    for (status = IDX_Step(file, index, IDX_MOVE::last); status == Status::ok;
         status = IDX_Step(file, index, IDX_MOVE::previous)) {
      backwards.push_back(file.currentRecord);
    }
    std::ranges::reverse(backwards);
    expect(backwards == expected, name + "differs backwards");
    for (const auto& [number, item] : state.records) {
      const Raw raw = rawOf(item);
      IDX_KEY key;
      // Key and number together name the entry, so records with equal times are told apart.
      const bool there = IDX_GetField(file, index, fields, &raw, -1, key) == Status::ok &&
                         IDX_SetPosition(file, index, key.bytes, number) == Status::ok;
      if (!expect(there, name + "record " + std::to_string(number) + " not found by its key")) {
        break;
      }
    }
  }
  // Index 18 lists the freed numbers; the count the file keeps of them is compared with this list
  // below.
  for (status = IDX_Step(file, 18, IDX_MOVE::first); status == Status::ok;
       status = IDX_Step(file, 18, IDX_MOVE::next)) {
    state.freed.insert(file.currentRecord);
  }
  std::size_t length = 0;
  char custom[243];
  expect(IDX_GetCustomHeader(file, custom, sizeof custom, length) == Status::ok, "custom block");
  state.custom.assign(custom, length);
  std::uint32_t freed = 0;
  expect(IDX_GetNumbers(file, state.serial, freed) == Status::ok && freed == state.freed.size(),
         "wrong count of freed numbers");
  return state;
}

int patience() {
  const char* text = std::getenv("SURVEYJOB_PATIENCE");
  // Text that is no number gives 0 and is raised to 1.
  return text ? std::max(std::atoi(text), 1) : 1;
}

// Both bounds are included: 8 and 30 give 8 + random() % 23. most must not be less than least.
std::string someText(Random& random, int least, int most) {
  std::string text(
      static_cast<std::size_t>(
          least + static_cast<int>(random() % static_cast<unsigned>(most - least + 1))),
      ' ');
  for (char& c : text) {
    c = static_cast<char>('a' + random() % 26);
  }
  return text;
}

// Times below 1000 and groups from -3 to 3 let equal keys occur in indexes 2 and 3. The braces
// draw the values from left to right, which keeps a seed's sequence the same.
Item someItem(Random& random, int mostData) {
  return {someText(random, 8, 30), static_cast<double>(random() % 1000),
          static_cast<std::int32_t>(random() % 7) - 3, someText(random, 0, 3),
          someText(random, 0, mostData)};
}

// Foretells the number the engine will hand out: the lowest freed one, else the serial. With 2 and
// 4 freed and serial 6 it is 2.
Operation addTo(State& state, Item item) {
  Operation operation;
  if (state.freed.empty()) {
    operation.number = state.serial++;
  } else {
    operation.number = *state.freed.begin();
    state.freed.erase(operation.number);
  }
  state.records[operation.number] = operation.item = std::move(item);
  return operation;
}

Operation nextOperation(Random& random, State& state, int partsMost) {
  Operation operation;
  // Needs at least one record, which the chance of 0 below sees to.
  const auto pick = [&] {
    return std::next(state.records.begin(),
                     static_cast<std::ptrdiff_t>(random() % state.records.size()))
        ->first;
  };
  const int mostData = random() % 8 != 0 ? 160 : 1500;
  constexpr std::size_t most = 80;
  // Under five records 0 forces an addition. At 80 records additions are ruled out: a chance below
  // 72 changes a record and the rest remove one.
  const unsigned chance = state.records.size() < 5 ? 0 : random() % 100;
  if (chance < 45 && state.records.size() < most) {
    return addTo(state, someItem(random, mostData));
  } else if (chance < 72) {
    operation.kind = Operation::change;
    operation.number = pick();
    Item& item = state.records[operation.number];
    const Item other = someItem(random, mostData);
    // Group stays as it is, and name, time and place change now and then, so rewrites meet both
    // kept and moved keys.
    item.data = other.data;
    if (random() % 3 != 0) {
      item.name = other.name;
    }
    if (random() % 2 != 0) {
      item.time = other.time;
      item.place = other.place;
    }
    operation.item = item;
  } else if (chance < 90 || state.records.size() >= most) {
    operation.kind = Operation::remove;
    operation.number = pick();
    state.records.erase(operation.number);
    state.freed.insert(operation.number);
  } else if (chance < 95 || partsMost == 0) {
    operation.kind = Operation::setCustom;
    operation.item.data = state.custom = someText(random, 0, 243);
  } else {
    return severalOperations(random, state,
                             2 + static_cast<int>(random() % static_cast<unsigned>(partsMost)));
  }
  return operation;
}

// Passing 0 keeps the parts from being brackets themselves. They are drawn in order, each from the
// state the one before has left.
Operation severalOperations(Random& random, State& state, int parts) {
  Operation operation;
  operation.kind = Operation::several;
  while (parts-- != 0) {
    operation.parts.push_back(nextOperation(random, state, 0));
  }
  return operation;
}

Status apply(IDX_FILE& file, const Operation& operation) {
  file.currentRecord = operation.number;
  switch (operation.kind) {
    case Operation::add: {
      const Status status = insert(file, operation.item);
      // The engine's own choice of number must agree with the model's, or the operation counts as
      // failed.
      return status == Status::ok && file.currentRecord != operation.number ? Status::recordExists
                                                                            : status;
    }
    case Operation::change:
      return rewrite(file, operation.item);
    case Operation::remove:
      return erase(file);
    case Operation::setCustom:
      return IDX_SetCustomHeader(file, operation.item.data.data(), operation.item.data.size());
    default: {
      IDX_BRACKET bracket(file);
      for (const Operation& part : operation.parts) {
        // Leaving before keep() takes back the parts already done.
        if (const Status status = apply(file, part); status != Status::ok) {
          return status;
        }
      }
      return bracket.keep();
    }
  }
}

bool makeFile(const std::string& path, int operations, unsigned seed, State& state) {
  (void)platform::removeFile(path);
  Random random(seed);
  state = {};
  IDX_FILE file;
  bool isGood = IDX_Create(file, path, 'E', 1, itemKeys, itemTrees) == Status::ok &&
                IDX_SetSecurityLevel(file, 0) == Status::ok;
  while (isGood && operations-- != 0) {
    isGood = apply(file, nextOperation(random, state)) == Status::ok;
  }
  // Closes even after a failure, because the call stands before isGood.
  return IDX_Close(file) == Status::ok && isGood;
}

}  // namespace surveyjob::engine
