// A page in memory: a node of a tree.
//
//   0   u32 leftmost child (leaves: 0)      12  u16 level: 0 leaf, 0xFFFF free page
//   4   i32 next page of the level, or -1   14  i16 number of entries
//   8   i32 previous page, or -1            16  i16 free bytes behind the entries
//   18  entries, in order, without gaps; behind them zeros
//
// An entry:
//   0   u8 number of bytes that follow
//   1   u8 index
//   2   u8 piece: 0 to 127, and 0x80 on the last one of a value
//   3   u32 value: the number of the record that it belongs to
//   7   the key, then in leaves data, else the u32 child that holds what is above this entry
#pragma once

#include <cstdint>

#include "record_engine/bytes.h"
#include "record_engine/header.h"

namespace surveyjob::engine {

class KeyRules;
class Pages;

constexpr std::uint16_t freeLevel = 0xFFFF;
constexpr std::int32_t noPage = -1;

/// A view of one entry.
struct Entry {
  const std::uint8_t* bytes;

  int size() const { return bytes[0] + 1; }
  int index() const { return bytes[1]; }
  int piece() const { return bytes[2] & 0x7F; }
  bool last() const { return (bytes[2] & 0x80) != 0; }
  std::uint32_t value() const { return load<std::uint32_t>(bytes + 3); }
  const std::uint8_t* key() const { return bytes + 7; }
  std::uint32_t child() const { return load<std::uint32_t>(bytes + size() - 4); }
};

class Page {
public:
  static constexpr int entriesAt = 18;
  static constexpr int capacity = 1006;
  static constexpr int longestEntry = 253;

  /// Where it belongs. The cache and Pages keep these.
  Pages* owner = nullptr;
  std::uint32_t number = 0;
  std::uint32_t slot = 0;       // in the owner's list of its pages
  bool dirty = false;           // differs from the file
  std::uint64_t savepoint = 0;  // the newest one that holds a copy of it
  std::uint64_t lastUse = 0;    // the clock of the cache
  std::uint64_t listed = 0;
  Page* newer = nullptr;
  Page* older = nullptr;

  std::uint32_t leftmost() const { return load<std::uint32_t>(bytes); }
  std::int32_t next() const { return load<std::int32_t>(bytes + 4); }
  std::int32_t previous() const { return load<std::int32_t>(bytes + 8); }
  std::uint16_t level() const { return load<std::uint16_t>(bytes + 12); }
  int count() const { return count_; }
  /// Behind so many bytes it has only zeros.
  std::size_t used() const { return starts_[count_]; }
  int free() const { return capacity + entriesAt - starts_[count_]; }
  void setLeftmost(std::uint32_t page) { store(bytes, page); }
  void setNext(std::int32_t page) { store(bytes + 4, page); }
  void setPrevious(std::int32_t page) { store(bytes + 8, page); }

  Entry entry(int at) const { return {bytes + starts_[at]}; }
  /// The page below that holds what lies before entry `at`, and behind the one before it.
  std::uint32_t child(int at) const { return at == 0 ? leftmost() : entry(at - 1).child(); }

  /// Makes it an empty node without neighbours.
  void clear(std::uint16_t level);
  /// The page may then be too full by one entry, until it is split.
  void insert(int at, const std::uint8_t* entry);
  void erase(int at);
  /// Moves the entries from `at` on to the end of another page.
  void moveTail(int at, Page& to);

  /// Lets the processor load all of it at once. A search would wait for each part that it looks at.
  void preload() const {
    for (std::size_t i = 0; i < pageSize; i += 64) {
      __builtin_prefetch(bytes + i);
    }
  }
  /// Finds the entries of a page that was read. False: it is damaged.
  bool accept(const KeyRules& rules);
  /// Takes the used bytes that it had before.
  void restore(const std::uint8_t* before);

  alignas(8) std::uint8_t bytes[pageSize + longestEntry + 3];

private:
  void setCount(int count);

  int count_ = 0;
  std::uint16_t starts_[180];  // of each entry; behind them the end of the last one
};

}  // namespace surveyjob::engine
