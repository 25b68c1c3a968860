// A growing table of numbers in pages of the object file: 0 wherever nothing was put. A quad tree
// keeps in one which node an object is in, and in another where its nodes stand.
//
//   page of level 0: 252 x u32, the numbers
//   page above:      126 x (u32 place, u32 checksum) of the pages below, place 0 for none
//
// Pairs of zeros at the end of a page are not stored. Pages are read when they are needed.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "geometry/quad_tree_storage.h"
#include "platform/bytes.h"

namespace surveyjob::geometry {

using platform::ByteReader;
using platform::ByteWriter;

class NumberTable {
public:
  explicit NumberTable(TreeStorage& storage) : storage_(storage) {}

  /// The stored form of a table is its top page, 0 without one, and the level of that. Writing it
  /// stores the pages that have changed.
  static constexpr std::uint32_t storedSize = 9;
  void read(ByteReader& reader);
  void write(ByteWriter& writer);

  std::uint32_t get(std::uint64_t index);
  /// The number itself, to be changed. Its page is in memory from now on, so that asking again
  /// cannot fail.
  std::uint32_t& at(std::uint64_t index);

private:
  static constexpr std::uint32_t pageNumbers = 252;
  static constexpr std::uint32_t pageLinks = pageNumbers / 2;
  static constexpr unsigned maxLevel = 5;  // enough for 33 bits

  struct Page : TreePart {
    std::array<std::uint32_t, pageNumbers> numbers{};
    std::unique_ptr<std::array<std::unique_ptr<Page>, pageLinks>> below;  // those in memory

    PartLink link(std::uint32_t child) const {
      return {numbers[2 * child], numbers[2 * child + 1]};
    }
    std::uint32_t used() const;  // numbers, up to the last pair that is not 0
  };
  struct Way {  // through the pages to a number
    std::uint32_t slot;
    std::array<std::uint32_t, maxLevel + 1> child;  // by the level of the page
  };
  static Way wayTo(std::uint64_t index);
  bool reaches(const Way& way) const;  // or the table is too low for it

  std::unique_ptr<Page> makePage(PartLink link, unsigned level);
  Page* top();
  Page* pageBelow(Page& page, unsigned level, std::uint32_t child);
  PartLink store(Page& page, unsigned level);

  TreeStorage& storage_;
  std::unique_ptr<Page> top_;
  PartLink topLink_;
  unsigned level_ = 0;
};

}  // namespace surveyjob::geometry
