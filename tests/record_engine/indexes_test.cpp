// Indexes of all key types, simple and compound, beside a model that knows nothing of pages:
// finding and stepping give what the model gives, while records come, change and go.
#include <gtest/gtest.h>

#include <strings.h>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "record_engine/items.h"
#include "record_engine/structure.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

// One value of a thing: a text, bytes, or a number at the beginning.
struct Value {
  // Aligned for the widest number. Texts get at most 20 characters, so a zero byte always ends
  // them.
  alignas(8) std::uint8_t bytes[22];
  // Set for values of letter B only. Texts end at their zero, and numbers have the width of their
  // type.
  std::uint16_t length;

  template <class Number>
  Number as() const {
    Number number;
    std::memcpy(&number, bytes, sizeof number);
    return number;
  }
  const char* text() const { return reinterpret_cast<const char*>(bytes); }
};

constexpr std::size_t valueCount = 14;

// Values start as zeros, which the texts need for their end. The note is not owned: with() points
// it at a string that has to outlive the call.
struct Thing {
  Value values[valueCount] = {};
  std::uint16_t noteLength = 0;
  char* note = nullptr;
};

// Letter i gives the kind of value i. The first 11 values each have the simple index i + 1; the
// last three appear in keys only as segments of compound ones.
constexpr char letters[valueCount + 1] = "SSBIHLFDMUBCCP";
// Of the indexes 1 to 11. The others are compound.
constexpr int simpleTypes[] = {0, 1, 2, 3, 4, 5, 6, 7, 9, 10, 18};
constexpr int simpleCount = 11;
constexpr int keyCount = 15;

// NaN equals NaN and sorts behind every number, which plain comparisons would not give: NaN
// against 1 answers 1, NaN against NaN answers 0.
template <class Number>
int compareNumbers(const Value& a, const Value& b) {
  const auto x = a.as<Number>();
  const auto y = b.as<Number>();
  if constexpr (std::is_floating_point_v<Number>) {
    if (std::isnan(x) || std::isnan(y)) {
      return int{std::isnan(x)} - int{std::isnan(y)};
    }
  }
  return x < y ? -1 : int{x > y};
}

// Only the sign of the answer counts. `most` limits texts and bytes and means nothing for numbers.
// Narrow types read the beginning of a wider value: on a little-endian machine 70,000 as type 10
// is 4,464.
int compareValues(int type, std::size_t most, const Value& a, const Value& b) {
  switch (type) {
    case 0: {
      // Going through text() cuts at the zero byte; comparing std::string treats bytes above 127
      // as greater than ASCII.
      const std::string x = std::string(a.text()).substr(0, most);
      const std::string y = std::string(b.text()).substr(0, most);
      return x.compare(y);
    }
    case 1:
      return ::strncasecmp(a.text(), b.text(), most);
    case 3:
    case 5:
      return compareNumbers<std::int32_t>(a, b);
    case 4:
      return compareNumbers<std::int16_t>(a, b);
    case 6:
      return compareNumbers<float>(a, b);
    case 7:
      return compareNumbers<double>(a, b);
    case 9:
      // Byte by byte, not as a number. On a little-endian machine 1 begins with 01 00 and 0xFF00
      // with 00 FF, so 1 is the greater one.
      return std::memcmp(a.bytes, b.bytes, 6);
    case 10:
      return compareNumbers<std::uint16_t>(a, b);
    case 21:
      return compareNumbers<std::int8_t>(a, b);
    case 22:
      return compareNumbers<std::uint8_t>(a, b);
    case 23:
      return compareNumbers<std::uint32_t>(a, b);
    default: {
      // Here the stored length counts, and a value that is the beginning of another sorts before
      // it.
      const std::string x(a.text(), std::min<std::size_t>(a.length, most));
      const std::string y(b.text(), std::min<std::size_t>(b.length, most));
      return x.compare(y);
    }
  }
}

// The bytes that a value adds to a key.
std::string formOf(int type, std::size_t most, const Value& value) {
  // Indexed by key type; 0 marks the types whose length depends on the value.
  constexpr std::size_t widths[24] = {0, 0, 0, 4, 2, 4, 4, 8, 0, 6, 2, 0,
                                      0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 4};
  if (const std::size_t width = widths[type]; width != 0) {
    return {value.text(), width};
  }
  if (type <= 1) {
    // The zero is added after cutting: "abc" with a limit of 2 becomes "ab" and a zero.
    return std::string(value.text()).substr(0, most) + '\0';
  }
  const std::size_t length = std::min<std::size_t>(value.length, most);
  // One byte of length comes first, so zero bytes within the value do no harm.
  return static_cast<char>(length) + std::string(value.text(), length);
}

// The model's form of a segment. Where the engine is given a limit of 0 for none, `most` holds
// 242, more than any value here has.
struct Segment {
  int type;
  std::size_t value;
  std::size_t most;
  bool descending;
};

struct Cursor {
  // `unknown` means that the model predicts nothing until the next find or a step to either end.
  // `unset` is the state after opening: next gives the first record, previous gives nothing.
  enum State { unknown, unset, beforeFirst, on, behindLast };
  State state = unset;
  // A copy, so that stepping can go on from this place after the record has changed or gone.
  Thing thing;
  std::uint32_t number = 0;
};

// Can be copied as a whole, which is how add() and operate() go back to an earlier state.
struct Contents {
  std::map<std::uint32_t, std::pair<Thing, std::string>> things;  // with their notes
  std::set<std::uint32_t> freed;
  // The number that a new record gets when no freed one is left, unless it is taken.
  std::uint32_t serial = 1;
};

class Indexes : public testing::TestWithParam<unsigned> {
protected:
  // The seed settles fields, keys, unique indexes and trees before any file exists, so a failing
  // seed can be run again with the same layout.
  Indexes() {
    for (std::size_t i = 0; i < valueCount; ++i) {
      const std::size_t at = i * sizeof(Value);
      IDX_FIELD field = letters[i] == 'S'   ? textField(at, sizeof Value::bytes)
                        : letters[i] == 'B' ? bytesField(at + offsetof(Value, length), at, 22)
                                            : plainField(letters[i], at);
      if (i < simpleCount) {
        const int index = static_cast<int>(i) + 1;
        // Index 11 is never unique, and for it no random number is drawn either.
        unique_[index] = i < 10 && random_() % 12 == 0;
        field = keyed(field, index, simpleTypes[i], unique_[index] ? 'U' : 'D');
        segments_[index] = {{simpleTypes[i], i, 242, false}};
        keys_.push_back({field.keyNo, field.keyType});
      }
      // Values without a key of their own join the template too, since compound keys and read()
      // need them.
      fields_.push_back(field);
    }
    fields_.push_back(partField(offsetof(Thing, noteLength), offsetof(Thing, note)));
    for (int index = simpleCount + 1; index <= keyCount; ++index) {
      for (std::size_t count = 1 + random_() % 4; count != 0; --count) {
        const std::size_t value = random_() % valueCount;
        const int type = typeFor(letters[value]);
        // Half of the segments have no limit, the others one of 1 to 6, short enough to make
        // different texts equal.
        const std::size_t most = random_() % 2 == 0 ? 0 : 1 + random_() % 6;
        const bool descending = random_() % 2 == 0;
        // The same segment twice, once for the model and once for the engine. Both must say the
        // same, except for the limit of 0.
        segments_[index].push_back({type, value, most != 0 ? most : 242, descending});
        given_[index].push_back({static_cast<std::uint8_t>(type), static_cast<std::uint32_t>(value),
                                 static_cast<std::uint8_t>(most), descending});
      }
      unique_[index] = random_() % 8 == 0;
      fields_.push_back(compoundField(index, unique_[index] ? 'U' : 'D'));
      // Stands behind the loop, so that the definition is made from the full list of segments.
      keys_.push_back({static_cast<std::uint8_t>(index), 8, given_[index]});
    }
    // Goes beyond the 15 keys, so that trees are also given to the index of the records and to
    // unused ones.
    for (std::uint8_t index = 1; index <= 20; ++index) {
      if (random_() % 3 == 0) {
        trees_.push_back({index, static_cast<std::uint8_t>(1 + random_() % 20)});
      }
    }
  }

  // Picks a key type that fits the letter and never reads beyond the width of the value. Several
  // types for one letter let the same bytes be ordered in several ways.
  int typeFor(char letter) {
    const auto one = [&](std::initializer_list<int> types) {
      return *(types.begin() + random_() % types.size());
    };
    switch (letter) {
      case 'S':
        return one({0, 1});
      case 'B':
        return one({2, 16, 20});
      case 'H':
      case 'U':
        return one({4, 10, 21, 22});
      case 'F':
        return 6;
      case 'D':
        return 7;
      case 'M':
        return 9;
      case 'C':
        return one({21, 22});
      default:
        return one({3, 5, 23, 4, 10, 22});
    }
  }

  template <class Number>
  void put(Value& value, std::initializer_list<Number> numbers) {
    const Number number = *(numbers.begin() + random_() % numbers.size());
    std::memcpy(value.bytes, &number, sizeof number);
  }

  // Few different values, so that many are equal.
  Thing someThing() {
    Thing thing;
    // Half of the things have texts of up to 20 characters and unusual numbers; the others keep to
    // three characters and a handful of numbers, which makes equal keys common.
    const bool rare = random_() % 2 == 0;
    for (std::size_t i = 0; i < valueCount; ++i) {
      Value& value = thing.values[i];
      switch (letters[i]) {
        case 'S':
        case 'B': {
          // Both cases of a letter for the type that ignores case, an underscore that lies between
          // capitals and small letters, and two bytes above 127.
          static constexpr char some[] = "aAbBz_\xC3\xE4";
          const std::size_t length = random_() % (rare ? 21 : 4);
          for (std::size_t k = 0; k < length; ++k) {
            value.bytes[k] = static_cast<std::uint8_t>(some[random_() % 8]);
          }
          value.length = letters[i] == 'B' ? static_cast<std::uint16_t>(length) : 0;
          break;
        }
        case 'F':
          put(value, {0.F, -1.F, 1.5F, 1e30F, -std::numeric_limits<float>::infinity(), NAN});
          break;
        case 'D':
          put(value, {0., -0., -1., 2.5, 1e300, std::numeric_limits<double>::infinity(), -1e-300,
                      std::nan("")});
          break;
        case 'M':
          put(value, {std::uint16_t{0}, std::uint16_t{1}, std::uint16_t{0xFF00}});
          // The sixth byte varies as well, so a comparison that stops early would be noticed.
          value.bytes[5] = static_cast<std::uint8_t>(random_() % 2);
          break;
        case 'C':
          put(value, {std::int8_t{0}, std::int8_t{1}, std::int8_t{-1}, std::int8_t{-128}});
          break;
        case 'H':
        case 'U':
          put(value, {std::int16_t{0}, std::int16_t{1}, std::int16_t{-1}, std::int16_t{-32768}});
          break;
        default:
          put(value, {0, 1, -1, 70'000, std::numeric_limits<int>::min(),
                      rare ? static_cast<int>(random_()) : 2});
      }
    }
    return thing;
  }

  IDX_FILE& file() { return sides_[side_].file; }
  std::span<Cursor> cursors() { return sides_[side_].cursors; }

  // ---- The model

  int compareKeys(int index, const Thing& a, const Thing& b, std::size_t segments = 99) const {
    if (index == IDX_RECORDS) {
      return 0;
    }
    for (const Segment& segment : segments_[index]) {
      if (segments-- == 0) {
        break;
      }
      const int order = compareValues(segment.type, segment.most, a.values[segment.value],
                                      b.values[segment.value]);
      if (order != 0) {
        return segment.descending ? -order : order;
      }
    }
    return 0;
  }

  // The first record (or the last) for which `compare` answers that it stands where it is wanted.
  template <class Wanted>
  std::uint32_t outermost(int index, bool first, Wanted isWanted) const {
    // Stays IDX_NONE if no record is wanted, for instance in an empty file.
    std::uint32_t found = IDX_NONE;
    const Thing* best = nullptr;
    for (const auto& [number, entry] : contents_.things) {
      const Thing& thing = entry.first;
      if (!isWanted(thing, number)) {
        continue;
      }
      // Records come in the order of their numbers.
      const int order = best ? compareKeys(index, thing, *best) : 0;
      // Among equal keys the first is the one with the lowest number and the last the one with the
      // highest. With equal keys in records 3, 5 and 9, `<` keeps 3 and `>=` moves on to 9.
      if (!best || (first ? order < 0 : order >= 0)) {
        best = &thing;
        found = number;
      }
    }
    return found;
  }

  // Joins the forms of the first `count` segments. A compound key begins with a byte for the
  // length of all that follows; a simple one has none.
  std::string keyOf(int index, const Thing& thing, std::size_t count = 99) const {
    std::string key;
    for (const Segment& segment : segments_[index]) {
      if (count-- != 0) {
        key += formOf(segment.type, segment.most, thing.values[segment.value]);
      } else {
        break;
      }
    }
    return index > simpleCount ? static_cast<char>(key.size()) + key : key;
  }

  // ---- Both

  void arrive(int index, Status status, std::uint32_t expected, Cursor::State otherwise) {
    // A failed assertion leaves only this function, so callers with more to do have to ask
    // HasFatalFailure(). Without a record only the state changes; the thing last stood on is kept
    // but no longer used.
    ASSERT_EQ(status, expected != IDX_NONE ? Status::ok : Status::notFound);
    ASSERT_EQ(file().currentRecord, expected);
    Cursor& cursor = cursors()[index];
    if (expected == IDX_NONE) {
      cursor.state = otherwise;
    } else {
      cursor = {Cursor::on, contents_.things.at(expected).first, expected};
    }
  }

  void find() {
    const int index = 1 + static_cast<int>(random_() % keyCount);
    const auto& things = contents_.things;
    // Half of the searches, if there are records, take their key from one of them, as random keys
    // would often miss.
    const Thing wanted = things.empty() || random_() % 2 == 0
                             ? someThing()
                             : std::next(things.begin(), random_() % things.size())->second.first;
    // A compound key may be given by its leading segments alone, and then all records that share
    // them count as equal.
    const std::size_t count = 1 + random_() % segments_[index].size();
    const auto compare = static_cast<IDX_COMPARE>(1 + random_() % 5);
    const std::string key = keyOf(index, wanted, count);
    // With 0 this is the first record at or above the key, with 1 the first above it.
    const auto first = [&](int least) {
      return outermost(index, true, [&](const Thing& thing, std::uint32_t) {
        return compareKeys(index, thing, wanted, count) >= least;
      });
    };
    const auto last = [&] {
      return outermost(index, false, [&](const Thing& thing, std::uint32_t) {
        return compareKeys(index, thing, wanted, count) < 0;
      });
    };
    // For all but `greater` the search begins at or above the key, which also shows whether an
    // equal one exists.
    std::uint32_t expected = first(compare == IDX_COMPARE::greater ? 1 : 0);
    const bool same =
        expected != IDX_NONE && compareKeys(index, things.at(expected).first, wanted, count) == 0;
    // An equal key makes `lessOrEqual` stop at the first of the equals, not the last. With keys 3,
    // 5, 5, 8, a search for 5 finds the first 5, while one for 6 finds the second.
    if (compare == IDX_COMPARE::less || (compare == IDX_COMPARE::lessOrEqual && !same)) {
      expected = last();
    } else if (compare == IDX_COMPARE::equal && !same) {
      expected = IDX_NONE;
    }
    const Status status = IDX_Find(file(), index, key.data(), 'N', compare);
    // After a miss the model doesn't say where the index stands.
    arrive(index, status, expected, Cursor::unknown);
    if (expected != IDX_NONE) {
      EXPECT_EQ(IDX_StandsOnKey(file(), index, key.data()),
                compareKeys(index, things.at(expected).first, wanted, count) == 0);
    }
  }

  void step() {
    const int index =
        random_() % 16 == 0 ? IDX_RECORDS : 1 + static_cast<int>(random_() % keyCount);
    for (int steps = 1 + static_cast<int>(random_() % 5); steps != 0; --steps) {
      auto move = static_cast<IDX_MOVE>(1 + random_() % 4);
      // A copy, because arrive() overwrites the original while the step is still judged by the old
      // place.
      const Cursor cursor = cursors()[index];
      // From an unknown place the result of next or previous cannot be foretold, so the step goes
      // to the first record instead.
      if (cursor.state == Cursor::unknown && move < IDX_MOVE::first) {
        move = IDX_MOVE::first;
      }
      const auto all = [](const Thing&, std::uint32_t) { return true; };
      // Orders by key and then by number, against the copy in the cursor. The record itself need
      // not exist any more.
      const auto beyond = [&](bool forwards) {
        return [&, forwards](const Thing& thing, std::uint32_t number) {
          int order = compareKeys(index, thing, cursor.thing);
          order = order != 0 ? order : number < cursor.number ? -1 : int{number > cursor.number};
          return forwards ? order > 0 : order < 0;
        };
      };
      // These two stand for steps that lead nowhere, such as previous before the first record or
      // next behind the last: nothing is found and the place stays.
      std::uint32_t expected = IDX_NONE;
      Cursor::State otherwise = cursor.state;
      if (move == IDX_MOVE::first ||
          (move == IDX_MOVE::next &&
           (cursor.state == Cursor::unset || cursor.state == Cursor::beforeFirst))) {
        expected = outermost(index, true, all);
        otherwise = Cursor::beforeFirst;
      } else if (move == IDX_MOVE::last ||
                 (move == IDX_MOVE::previous && cursor.state == Cursor::behindLast)) {
        expected = outermost(index, false, all);
        otherwise = Cursor::behindLast;
      } else if (cursor.state == Cursor::on) {
        const bool forwards = move == IDX_MOVE::next;
        expected = outermost(index, forwards, beyond(forwards));
        // Running off an end is remembered, so that a step back from there gives the outermost
        // record again.
        otherwise = forwards ? Cursor::behindLast : Cursor::beforeFirst;
      }
      arrive(index, IDX_Step(file(), index, move), expected, otherwise);
      if (HasFatalFailure()) {
        return;
      }
    }
  }

  // A unique key is taken, or any key by a record of the same number.
  bool isTaken(const Thing& thing, std::uint32_t number, bool isNew) const {
    for (int index = 1; index <= keyCount; ++index) {
      if (std::ranges::any_of(contents_.things, [&](const auto& other) {
            // When a record is changed, its own old entry is no obstacle, hence isNew. A new
            // record with a preset number in use also clashes in indexes that are not unique, if
            // the key is equal.
            return (other.first == number ? isNew : unique_[index]) &&
                   compareKeys(index, other.second.first, thing) == 0;
          })) {
        return true;
      }
    }
    return false;
  }

  std::string someNote() {
    // Nine in ten notes have up to 60 characters, nearly all others up to 2,000, and one in a
    // hundred up to 30,000, which needs many pieces.
    return someText(random_, 0, random_() % 10 != 0 ? 60 : random_() % 10 != 0 ? 2'000 : 30'000);
  }
  // Takes the thing by value, so the one kept in the model never points at a note.
  static Thing with(Thing thing, std::string& note) {
    thing.note = note.data();
    thing.noteLength = static_cast<std::uint16_t>(note.size());
    return thing;
  }
  void forgetCursors() {
    for (Cursor& cursor : cursors()) {
      cursor.state = Cursor::unknown;
    }
  }

  void add() {
    const Thing thing = someThing();
    std::string note = someNote();
    const Thing record = with(thing, note);
    std::uint32_t number = 0;
    Status expected = Status::ok;
    // Changed on trial and adopted only if the insertion succeeds, so a failed one uses up no
    // number.
    Contents after = contents_;
    if (random_() % 12 == 0) {
      // Now and then the caller chooses the number, which may be in use, freed, or ahead of the
      // serial.
      number = file().presetRecord = 1 + static_cast<std::uint32_t>(random_() % 400);
      if (after.things.contains(number)) {
        expected = Status::recordExists;
      }
      after.freed.erase(number);
    } else {
      // The lowest freed number is used first.
      while (number == 0 && !after.freed.empty()) {
        number = *after.freed.begin();
        after.freed.erase(number);
      }
      // Preset numbers may have got ahead of the serial. If it is 5 and record 5 exists, the new
      // record gets 6 and the serial becomes 7.
      while (number == 0 || after.things.contains(number)) {
        number = after.serial++;
      }
    }
    // Comes after the check of the number because a duplicate key is what gets reported when both
    // apply.
    if (isTaken(thing, number, true)) {
      expected = Status::duplicate;
    }
    ASSERT_EQ(IDX_Insert(file(), fields_, &record), expected);
    // The preset number holds for one attempt, even a failed one.
    EXPECT_EQ(file().presetRecord, IDX_NONE);
    if (expected != Status::ok) {
      forgetCursors();
      return;
    }
    ASSERT_EQ(file().currentRecord, number);
    contents_ = std::move(after);
    contents_.things[number] = {thing, note};
    // An insertion sets every index of this side to the new record; the cursors of the other side
    // stay where they are.
    for (Cursor& cursor : cursors()) {
      cursor = {Cursor::on, thing, number};
    }
  }

  void change() {
    // There must be a record; operate() sees to that by adding one when there is none. The same
    // holds for remove() and read().
    auto& [number, entry] =
        *std::next(contents_.things.begin(), random_() % contents_.things.size());
    Thing thing = entry.first;
    const Thing other = someThing();
    for (std::size_t i = 0; i < valueCount; ++i) {
      // About a quarter of the values change, so some keys usually stay as they were.
      if (random_() % 4 == 0) {
        thing.values[i] = other.values[i];
      }
    }
    std::string note = random_() % 2 == 0 ? entry.second : someNote();
    const Thing record = with(thing, note);
    file().currentRecord = number;
    if (isTaken(thing, number, false)) {
      ASSERT_EQ(IDX_Rewrite(file(), fields_, &record), Status::duplicate);
      forgetCursors();
      return;
    }
    ASSERT_EQ(IDX_Rewrite(file(), fields_, &record), Status::ok);
    ASSERT_EQ(file().currentRecord, number);
    for (int index = 1; index <= keyCount; ++index) {
      // Compares bytes, not order: "a" turned into "A" is equal where case is ignored, yet the key
      // is rewritten and the index moves to it. Where the bytes stay, so does the cursor.
      if (keyOf(index, thing) != keyOf(index, entry.first)) {
        cursors()[index] = {Cursor::on, thing, number};
      }
    }
    cursors()[IDX_RECORDS] = {Cursor::on, thing, number};
    // Last, because the loop above still needs the old keys.
    entry = {thing, note};
  }

  void remove() {
    const auto entry = std::next(contents_.things.begin(), random_() % contents_.things.size());
    file().currentRecord = entry->first;
    ASSERT_EQ(IDX_Delete(file(), fields_), Status::ok);
    ASSERT_EQ(file().currentRecord, IDX_NONE);
    // The cursors stay at the place of the deleted record, and next or previous goes on from
    // there. They copy it before the entry is erased.
    for (Cursor& cursor : cursors()) {
      cursor = {Cursor::on, entry->second.first, entry->first};
    }
    contents_.freed.insert(entry->first);
    contents_.things.erase(entry);
  }

  void read() {
    const auto& [number, entry] =
        *std::next(contents_.things.begin(), random_() % contents_.things.size());
    file().currentRecord = number;
    // Filled with other values first, so that a field which the engine fails to set is likely to
    // show.
    Thing found = someThing();
    // No room for the note is given yet, and the read still tells its length. The second one, with
    // a buffer of that size, fetches it.
    ASSERT_EQ(IDX_Read(file(), fields_, &found), Status::ok);
    cursors()[IDX_RECORDS] = {Cursor::on, entry.first, number};
    ASSERT_EQ(found.noteLength, entry.second.size());
    std::string note(found.noteLength, '\0');
    found.note = note.data();
    ASSERT_EQ(IDX_Read(file(), fields_, &found), Status::ok);
    ASSERT_EQ(note, entry.second);
    for (int index = 1; index <= keyCount; ++index) {
      ASSERT_EQ(compareKeys(index, found, entry.first), 0) << index;
      IDX_KEY key;
      // The key that the engine takes from the record has to match the model's byte for byte.
      ASSERT_EQ(IDX_GetField(file(), index, fields_, &found, -1, key), Status::ok);
      const std::string expected = keyOf(index, found);
      ASSERT_EQ(std::string(reinterpret_cast<const char*>(key.bytes), key.length), expected);
      if (random_() % 4 == 0) {
        ASSERT_EQ(IDX_SetPosition(file(), index, key.bytes, number), Status::ok);
        cursors()[index] = {Cursor::on, entry.first, number};
      }
    }
  }

  void operate(int depth) {
    const unsigned chance = random_() % 100;
    // While growing, 28 of 100 operations add and 12 remove; while shrinking it is the other way
    // round. With no records left only adding is possible.
    if (contents_.things.empty() || chance < (grows_ ? 28 : 12)) {
      add();
    } else if (chance < 40) {
      remove();
    } else if (chance < 52) {
      change();
    } else if (chance < 60) {
      read();
    } else if (chance < 78) {
      // Brackets may stand within brackets, three deep; at depth 3 a step takes their place.
      find();
    } else if (chance < 96 || depth == 3) {
      step();
    } else {
      IDX_BRACKET bracket(file());
      // Taken before the first operation within, so that taking back restores numbers and serial
      // as well as records.
      const Contents before = contents_;
      for (unsigned count = random_() % 20; count != 0 && !HasFatalFailure(); --count) {
        operate(depth + 1);
      }
      if (random_() % 2 == 0) {
        ASSERT_EQ(bracket.keep(), Status::ok);
      } else {
        bracket.takeBack();
        contents_ = before;
        // Taking back restores the contents, but the model makes no claim about where the indexes
        // stand afterwards.
        forgetCursors();
      }
    }
  }

  void openAnew(const std::string& path, bool create) {
    const char mode = "ESD"[random_() % 3];
    // side_ is the loop variable, as file() and cursors() go by it. In mode S the first side may
    // create the file and the second opens the same one.
    for (side_ = 0; side_ < (mode == 'S' ? 2 : 1); ++side_) {
      ASSERT_EQ(create && side_ == 0 ? IDX_Create(file(), path, mode, 1, keys_, trees_)
                                     : IDX_Open(file(), path, mode, 2, keys_),
                Status::ok);
      ASSERT_EQ(IDX_SetSecurityLevel(file(), random_() % 4 != 0 ? 0 : 3), Status::ok);
      file().lockNotRequired = true;
      std::ranges::fill(cursors(), Cursor{});
    }
    // The loop has left it behind the sides in use, at 2 in mode S, where there is none.
    side_ = 0;
  }
  void closeAll() {
    for (Side& side : sides_) {
      ASSERT_TRUE(!side.file.isOpen() || IDX_Close(side.file) == Status::ok);
    }
  }
  // Called between whole operations only, so a bracket begins and ends on the same side.
  void takeTurns() { side_ = sides_[1].file.isOpen() ? random_() % 2 : 0; }

  Random random_{GetParam()};
  std::vector<IDX_FIELD> fields_;
  std::vector<IDX_KEYDEF> keys_;
  std::vector<IDX_INDEXTREE> trees_;
  // Indexes count from 1, so place 0 stays empty here and in the two arrays below.
  std::vector<Segment> segments_[keyCount + 1];
  std::vector<IDX_KEYSEG> given_[keyCount + 1];
  bool unique_[keyCount + 1] = {};
  bool grows_ = true;
  Contents contents_;

private:
  // In mode 'S' two processes, as it were, work on the file in turn.
  struct Side {
    IDX_FILE file;
    // By index number, with room for IDX_RECORDS beside the keys.
    Cursor cursors[20];
  };
  Side sides_[2];
  std::size_t side_ = 0;
};

TEST_P(Indexes, GiveWhatTheModelGives) {
  const std::string path = test::testDirectory() + "indexes";
  (void)platform::removeFile(path);
  // Even seeds run with a very small setting and odd ones with a large one.
  IDX_SetCacheSettings(GetParam() % 2 == 0 ? 10 : 30'000);
  openAnew(path, true);
  for (int i = 0; i < 4'000 && !HasFatalFailure(); ++i) {
    SCOPED_TRACE("operation " + std::to_string(i));
    // Also true at the start, so the empty file is checked first. Growing and shrinking then
    // alternate every 700 operations, and each time the mode is drawn anew.
    if (i % 700 == 0) {
      grows_ = !grows_ || i == 0;
      closeAll();
      // Reads the file by its path, after all sides have closed it.
      ASSERT_EQ(structureFault(path, keys_), "");
      openAnew(path, false);
    }
    takeTurns();
    operate(0);
  }
  // The setting is not tied to a file, so it is put back for the tests that follow.
  IDX_ResetCacheSettings();
}

// Twelve seeds from 1 on, multiplied by patience() for longer runs.
INSTANTIATE_TEST_SUITE_P(Seeds, Indexes,
                         testing::Range(1U, 1U + 12U * static_cast<unsigned>(patience())));

}  // namespace
}  // namespace surveyjob::engine
