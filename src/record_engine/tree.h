// The entries of a record file: up to 20 indexes, ordered by index, key, value and piece, in one
// shared tree or in trees of their own.
//
// Deleting leaves emptied leaves where they are; searches pass over them, and remember how far. A
// split keeps the last entry of the left half as the bound that the page above gets for the right
// half.
#pragma once

#include <cstdint>

#include "record_engine/keys.h"
#include "record_engine/pages.h"

namespace surveyjob::engine {

/// A place between two entries.
struct Bound {
  enum Where : std::uint8_t {
    beforeIndex,  // before all entries of the index
    beforeKey,    // before all with this key
    at,           // before the entry of this key, value and piece
    behindValue,  // behind all pieces of this key and value
    behindKey,
    behindIndex,
  };

  int index;
  Where where;
  const std::uint8_t* key = nullptr;
  std::uint32_t value = 0;
  int piece = 0;
};

/// An entry of a leaf; no page: there is none.
struct Spot {
  Page* page = nullptr;
  int at = 0;

  explicit operator bool() const { return page != nullptr; }
  Entry entry() const { return page->entry(at); }
  bool isOf(int index) const { return page && entry().index() == index; }
  bool isAt(int index, std::uint32_t value) const {
    return isOf(index) && entry().value() == value;
  }
};

class Tree {
public:
  Tree(Pages& pages, const KeyRules& rules) : pages_(pages), rules_(rules) {}

  /// The first entry of this key and value; none: there is none. It looks at one leaf alone.
  Spot find(int index, const std::uint8_t* key, std::uint32_t value);
  /// The first entry behind a place, of whatever index.
  Spot behind(const Bound& bound);
  /// The last entry before a place.
  Spot before(const Bound& bound);
  Spot next(Spot spot);
  Spot previous(Spot spot);
  /// A record in the leaf of another one. None: it has to be looked for.
  Spot recordIn(std::uint32_t leaf, std::uint32_t number);

  /// Adds a value in as many pieces as it takes. False: it is there already.
  bool add(int index, const IDX_KEY& key, std::uint32_t value, const std::uint8_t* data,
           std::size_t length);
  /// Removes a value with all its pieces. False: it is not there.
  bool remove(int index, const IDX_KEY& key, std::uint32_t value);
  /// Copies a value's data from its first piece on, as much as fits. Answers its whole length.
  std::size_t read(Spot first, std::uint8_t* data, std::size_t capacity);

  /// The longest value that fits into 128 pieces.
  static constexpr std::size_t longestValue(std::size_t keyLength) {
    return 128 * (244 - keyLength);
  }

  /// Gives an index a tree, which is made if there is none of this number.
  void setTree(int index, int tree);
  /// Sees to it that there are pages for so many new entries in the tree last descended.
  void reserve(std::uint32_t entries);
  /// The tree last descended. Its height tells `reserve` how many pages an entry may need. A
  /// look-up on the side, for a lock or a free number, restores it afterwards: files grow by the
  /// same steps whichever program writes them.
  int lastTree = 0;

  /// Whether an entry lies before a place.
  bool isBefore(Entry entry, const Bound& bound) const;

private:
  static constexpr std::uint32_t mostLevels = 32;

  int search(const Page& page, const Bound& bound) const;
  /// Numbers mostly follow one another: then the first one of a page tells the place of the others.
  /// -1: not here.
  static int placeOfRecord(const Page& page, std::uint32_t number, int piece);
  /// The place in the leaf in which an entry of this bound belongs; it may be its end.
  Spot descend(const Bound& bound);
  /// Leaves of an index in which the next search mostly ends while records are added.
  struct Leaves {
    static constexpr std::uint32_t unknown = ~0U;
    std::uint32_t grown = unknown;  // has got the last entry
    std::uint32_t found = unknown;  // where the last search from the root has ended
  };
  /// The place, if it is in one of these; no page otherwise.
  Spot nearby(const Bound& bound);
  void split(Page& leaf);
  /// Two leaves of a tree without any entry between them, as the last search has found them. Many
  /// searches in a row end before the same emptied leaves.
  struct Gap {
    std::int32_t from = noPage;  // noPage: not known
    std::int32_t to = noPage;    // noPage: the end of the tree
  };
  /// That of the tree last descended.
  Gap& gap();
  /// To be called before an entry is put into an empty leaf.
  void fillGap(const Page& leaf);
  /// Counts the pages of a walk along a level; a damaged file may lead in a circle.
  class Walk;

  Pages& pages_;
  const KeyRules& rules_;
  Gap gaps_[indexCount + 1];
  std::uint64_t gapsSince_ = 0;
  Leaves leaves_[indexCount + 1];
  std::uint64_t leavesSince_ = 0;
  std::uint32_t path_[mostLevels] = {};  // the pages passed by the last descent from a root
};

}  // namespace surveyjob::engine
