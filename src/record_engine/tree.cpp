/*
 * Keeps entries sorted by index, key, value and piece in trees of linked pages, where several
 * indexes may share a tree. A search turns a Bound into a Spot: descend goes from the root to a
 * leaf, noting the tree in lastTree and the pages passed in path_, and the other searches go on
 * along the links between leaves. Adding inserts one piece at a time and splits overfull pages
 * upwards along path_, so a split needs a full descent just before it. The shortcuts in leaves_
 * and gaps_ are dropped whenever pages_.restored() has changed.
 */
#include "record_engine/tree.h"

#include <algorithm>
#include <cstring>

namespace surveyjob::engine {

// Bounds one walk along page links, which may form a circle in a damaged file. Short walks do not
// ask for the number of pages; with mostPages() at 100 the limit is 164 and step 165 fails.
class Tree::Walk {
public:
  explicit Walk(const Pages& pages) : pages_(pages) {}

  void step() {
    constexpr std::uint64_t unchecked = 64;
    if (++steps_ >= unchecked) {
      if (most_ == 0) {
        most_ = pages_.mostPages() + unchecked;
      }
      require(steps_ <= most_);
    }
  }

private:
  const Pages& pages_;
  std::uint64_t steps_ = 0;
  std::uint64_t most_ = 0;
};

// ---- Searching

bool Tree::isBefore(Entry entry, const Bound& bound) const {
  // The order is index, key, value, piece, and each edge of a Bound decides at its own level. Only
  // beforeIndex and behindIndex do without a key; the others read bound.key.
  if (entry.index() != bound.index) {
    return entry.index() < bound.index;
  }
  if (bound.where == Bound::beforeIndex || bound.where == Bound::behindIndex) {
    return bound.where == Bound::behindIndex;
  }
  // Records themselves have empty texts as keys.
  const bool hasKeys = bound.index != recordIndex || *entry.key() != 0 || *bound.key != 0;
  if (const int order = hasKeys ? rules_.compare(bound.index, entry.key(), bound.key) : 0;
      order != 0) {
    return order < 0;
  }
  if (bound.where == Bound::beforeKey || bound.where == Bound::behindKey) {
    return bound.where == Bound::behindKey;
  }
  // The signed difference orders numbers across the wrap: 5 - 7 gives -2, and 0xFFFFFFFF comes
  // before 0. It is a consistent order only for values less than 2^31 apart.
  if (const auto order = static_cast<std::int32_t>(entry.value() - bound.value); order != 0) {
    return order < 0;
  }
  return bound.where == Bound::behindValue || entry.piece() < bound.piece;
}

// Guesses that record numbers on a page follow one another: if the first is 100, record 103 should
// be at place 3. The entry there is checked, as gaps or further pieces shift the places; -1 tells
// the caller to search.
int Tree::placeOfRecord(const Page& page, std::uint32_t number, int piece) {
  if (page.count() != 0) {
    const std::uint32_t distance = number - page.entry(0).value();
    // A number below the first one wraps to a huge distance and fails here too.
    if (distance < static_cast<std::uint32_t>(page.count())) {
      const auto place = static_cast<int>(distance);
      const Entry there = page.entry(place);
      if (there.index() == recordIndex && there.value() == number && there.piece() == piece) {
        return place;
      }
    }
  }
  return -1;
}

Spot Tree::recordIn(std::uint32_t leaf, std::uint32_t number) {
  Page& page = pages_.at(leaf);
  const int place = placeOfRecord(page, number, 0);
  if (place < 0) {
    return {};
  }
  // This way bypasses descend, so the tree that gap and reserve work on has to be set here.
  lastTree = pages_.header.treeOf(recordIndex);
  return {&page, place};
}

// Answers the first place whose entry is not before the bound, or count() if all are before it.
int Tree::search(const Page& page, const Bound& bound) const {
  int low = 0;
  int high = page.count();
  if (bound.index == recordIndex && bound.where == Bound::at && high > 2) {
    if (const int place = placeOfRecord(page, bound.value, bound.piece); place >= 0) {
      return place;
    }
    // Also above the leaves the numbers grow evenly.
    const std::int64_t first = page.entry(0).value();
    const std::int64_t distance = bound.value - first;
    const std::int64_t range = page.entry(high - 1).value() - first;
    if (distance > 0 && distance < range) {
      // With 11 entries from 100 to 200, number 150 gives 50 * 10 / 100, so place 5. If entry 5 is
      // before the bound the search goes on from 6; if only entry 4 is, 5 is the answer; otherwise
      // it goes on below. The range is above 0 here, as it exceeds a positive distance.
      const auto guess = static_cast<int>(distance * (high - 1) / range);
      if (isBefore(page.entry(guess), bound)) {
        low = guess + 1;
      } else if (guess == 0 || isBefore(page.entry(guess - 1), bound)) {
        return guess;
      } else {
        high = guess - 1;
      }
    }
  }
  // Entries below low are before the bound, those from high on are not.
  while (low < high) {
    const int middle = (low + high) / 2;
    if (isBefore(page.entry(middle), bound)) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

// A place between the first and the last entry of a leaf is in that leaf, as is one behind all
// entries of the tree.
Spot Tree::nearby(const Bound& bound) {
  // Restored pages may have lost entries or changed their use, so remembered leaves no longer
  // count.
  if (leavesSince_ != pages_.restored()) {
    leavesSince_ = pages_.restored();
    std::ranges::fill(leaves_, Leaves{});
  }
  const auto [grown, found] = leaves_[bound.index];
  for (const std::uint32_t number : {grown, found != grown ? found : Leaves::unknown}) {
    Page* const leaf = pages_.atHand(number);
    const int count = leaf ? leaf->count() : 0;
    if (count == 0) {
      continue;
    }
    // Behind the last entry the place may be in the next leaf, unless there is none. A bound not
    // behind the first entry may likewise belong to the leaf before.
    if (isBefore(leaf->entry(count - 1), bound)) {
      if (leaf->next() == noPage) {
        return {leaf, count};
      }
    } else if (isBefore(leaf->entry(0), bound)) {
      return {leaf, search(*leaf, bound)};
    }
  }
  return {};
}

// The place may equal the count of the leaf, so callers must check it before they read an entry.
Spot Tree::descend(const Bound& bound) {
  lastTree = pages_.header.treeOf(bound.index);
  require(lastTree <= indexCount);
  if (pages_.inOperation()) {  // who only reads mostly goes elsewhere
    // A hit here leaves path_ untouched, which is why add forgets the leaves before it splits.
    if (const Spot spot = nearby(bound)) {
      return spot;
    }
  }
  const std::uint32_t height = pages_.header.height(lastTree);
  require(height >= 1 && height <= mostLevels);
  Page* page = &pages_.at(pages_.header.root(lastTree));
  Walk walk(pages_);
  for (std::uint32_t level = height - 1;; --level) {
    // The level must fall by one with each child, so damaged child links cannot keep the descent
    // going.
    require(page->level() == level);
    int at = search(*page, bound);
    if (level == 0) {
      leaves_[bound.index].found = page->number;
      return {page, at};
    }
    // When an inner page is split, the child of its last entry also becomes the leftmost of the
    // right page. A bound behind all entries therefore belongs further right.
    while (at == page->count() && page->next() != noPage) {
      walk.step();
      page = &pages_.at(static_cast<std::uint32_t>(page->next()));
      require(page->level() == level);
      at = search(*page, bound);
    }
    path_[level] = page->number;
    page = &pages_.at(page->child(at));
    page->preload();
  }
}

Spot Tree::find(int index, const std::uint8_t* key, std::uint32_t value) {
  const Spot spot = descend({index, Bound::at, key, value});
  // The descent only gives the place where the entry would be, so index, value and key are
  // compared.
  const bool isThere = spot.at < spot.page->count() && spot.isAt(index, value) &&
                       rules_.compare(index, spot.entry().key(), key) == 0;
  return isThere ? spot : Spot{};
}

Spot Tree::behind(const Bound& bound) {
  Spot spot = descend(bound);
  if (spot.at < spot.page->count()) {
    return spot;
  }
  const auto from = static_cast<std::int32_t>(spot.page->number);
  // Deleting can leave runs of empty leaves. If 6 and 7 between 5 and 8 are empty, the first
  // search from 5 notes the gap 5 to 8 and the next one jumps straight to 8.
  std::int32_t to = gap().from == from ? gap().to : spot.page->next();
  for (Walk walk(pages_); to != noPage; to = spot.page->next()) {
    walk.step();
    spot = {&pages_.at(static_cast<std::uint32_t>(to)), 0};
    require(spot.page->level() == 0);
    if (spot.page->count() != 0) {
      break;
    }
  }
  gap() = {from, to};
  return to != noPage ? spot : Spot{};
}

// The gap belongs to lastTree, so the tree must have been set by a search before this is called.
Tree::Gap& Tree::gap() {
  if (gapsSince_ != pages_.restored()) {
    gapsSince_ = pages_.restored();
    std::ranges::fill(gaps_, Gap{});
  }
  return gaps_[lastTree];
}

void Tree::fillGap(const Page& leaf) {
  const auto number = static_cast<std::int32_t>(leaf.number);
  Gap& known = gap();
  if (known.from == noPage || number == known.from || number == known.to) {
    return;
  }
  // A leaf about to be filled must not be jumped over. In a gap from 5 to 8, filling 6 leaves 6 to
  // 8, and filling 7 leaves 5 to 7.
  if (leaf.previous() == known.from) {
    known.from = number;
  } else if (leaf.next() == known.to) {
    known.to = number;
  } else {
    known = {};  // it may lie in the middle
  }
}

// The place found is the first not before the bound, so the entry in front of it, perhaps on an
// earlier leaf, is the last one before it.
Spot Tree::before(const Bound& bound) {
  return previous(descend(bound));
}

Spot Tree::next(Spot spot) {
  Walk walk(pages_);
  // An empty page fails the test even at place 0 and is passed over. A place of -1 is allowed at
  // the start; remove depends on that.
  for (++spot.at; spot.at >= spot.page->count(); spot.at = 0) {
    if (spot.page->next() == noPage) {
      return {};
    }
    walk.step();
    spot.page = &pages_.at(static_cast<std::uint32_t>(spot.page->next()));
    require(spot.page->level() == 0);
  }
  return spot;
}

Spot Tree::previous(Spot spot) {
  Walk walk(pages_);
  for (--spot.at; spot.at < 0; spot.at = spot.page->count() - 1) {
    if (spot.page->previous() == noPage) {
      return {};
    }
    walk.step();
    spot.page = &pages_.at(static_cast<std::uint32_t>(spot.page->previous()));
    require(spot.page->level() == 0);
  }
  return spot;
}

std::size_t Tree::read(Spot spot, std::uint8_t* data, std::size_t capacity) {
  const int index = spot.entry().index();
  const std::uint32_t value = spot.entry().value();
  std::size_t length = 0;
  // The spot must be at piece 0, and the pieces must follow without a hole.
  for (int piece = 0;; ++piece) {
    const Entry entry = spot.entry();
    require(entry.index() == index && entry.value() == value && entry.piece() == piece,
            Status::brokenPieces);
    const int head = 7 + rules_.length(index, entry.key(), static_cast<std::size_t>(entry.size()));
    const auto size = static_cast<std::size_t>(entry.size() - head);
    if (length < capacity) {
      // Copies no more than fits but goes on counting, so the answer is the full length even when
      // it exceeds capacity.
      std::memcpy(data + length, entry.bytes + head, std::min(size, capacity - length));
    }
    length += size;
    if (entry.last()) {
      return length;
    }
    spot = next(spot);
    require(static_cast<bool>(spot), Status::brokenPieces);
  }
}

// ---- Changing

bool Tree::add(int index, const IDX_KEY& key, std::uint32_t value, const std::uint8_t* data,
               std::size_t length) {
  require(key.length <= maxKeyLength && length <= longestValue(key.length), Status::outOfRange);
  // An entry has 7 bytes before its key and at most 251 in all. With a key of 44 bytes a piece
  // holds 200, so 450 bytes become pieces of 200, 200 and 50, the last one marked 0x82.
  const std::size_t most = 244 - key.length;
  std::uint8_t entry[256];
  entry[1] = static_cast<std::uint8_t>(index);
  store(entry + 3, value);
  std::memcpy(entry + 7, key.bytes, key.length);
  for (int piece = 0;; ++piece) {
    // Each piece searches anew, because inserting the one before may have split the leaf.
    const Spot spot = descend({index, Bound::at, entry + 7, value, piece});
    Page& page = *spot.page;
    if (spot.at < page.count()) {
      const Entry there = page.entry(spot.at);
      if (there.index() == index && there.value() == value && there.piece() == piece &&
          rules_.compare(index, there.key(), entry + 7) == 0) {
        return false;
      }
    }
    const std::size_t size = std::min(length, most);
    length -= size;
    // The first byte holds the size of the entry less one: a key of 10 and data of 20 bytes make
    // 37 bytes, stored as 36.
    entry[0] = static_cast<std::uint8_t>(6 + key.length + size);
    entry[2] = static_cast<std::uint8_t>(length == 0 ? piece | 0x80 : piece);
    if (size != 0) {
      std::memcpy(entry + 7 + key.length, data, size);
      data += size;
    }
    pages_.change(page);
    // This must happen while the leaf is still empty, or behind would go on skipping it.
    if (page.count() == 0) {
      fillGap(page);
    }
    page.insert(spot.at, entry);
    leaves_[index].grown = page.number;
    // The insert may overfill the page for a moment; a negative free() is what split works from.
    if (page.free() < 0) {
      leaves_[index] = {};  // the next search passes the pages above, which the split needs
      (void)descend({index, Bound::at, entry + 7, value, piece});
      split(page);
    }
    if (length == 0) {
      return true;
    }
  }
}

// Splits an overfull page, and those above it as far as needed.
void Tree::split(Page& leaf) {
  constexpr int half = 503;
  Page* left = &leaf;
  while (left->free() < 0) {
    reserve(1);
    const std::uint16_t level = left->level();
    Page& right = pages_.take(level);

    // The rightmost page of a level keeps what fits: records added in order fill their pages.
    const int total = Page::capacity - left->free();
    const int limit = left->next() == noPage ? Page::capacity : half;
    int kept = 0;
    int size = 0;
    // Entries stay on the left up to the limit, and beyond it while the rest is too large for one
    // page. At least one stays, since an entry has at most 256 bytes.
    while (size + left->entry(kept).size() < limit || total - size > Page::capacity) {
      size += left->entry(kept++).size();
    }
    const Entry last = left->entry(kept - 1);
    std::uint8_t bound[256];
    const int head = 7 + rules_.length(last.index(), last.key(), maxKeyLength + 1);
    std::memcpy(bound, last.bytes, static_cast<std::size_t>(head));
    // The bound is the head of the last entry kept plus four bytes of page number. With a key of
    // 10 bytes the head is 17, the bound 21, and its first byte 20.
    bound[0] = static_cast<std::uint8_t>(head + 3);
    store(bound + head, right.number);
    if (level != 0) {
      right.setLeftmost(last.child());
    }
    left->moveTail(kept, right);
    // The new right page now stands directly before the empty leaves, so the known gap starts from
    // it.
    if (level == 0 && gap().from == static_cast<std::int32_t>(left->number)) {
      gap().from = static_cast<std::int32_t>(right.number);
    }

    right.setNext(left->next());
    right.setPrevious(static_cast<std::int32_t>(left->number));
    if (left->next() != noPage) {
      Page& after = pages_.at(static_cast<std::uint32_t>(left->next()));
      pages_.change(after);
      after.setPrevious(static_cast<std::int32_t>(right.number));
    }
    left->setNext(static_cast<std::int32_t>(right.number));

    const std::uint32_t height = pages_.header.height(lastTree);
    // The root itself was split: a new root gets both halves as children and the tree grows by one
    // level, which ends the work.
    if (level + 1U == height) {
      require(height < mostLevels);
      Page& root = pages_.take(static_cast<std::uint16_t>(level + 1));
      root.setLeftmost(left->number);
      root.insert(0, bound);
      pages_.header.setTree(lastTree, root.number, height + 1);
      return;
    }
    Page* above = &pages_.at(path_[level + 1]);
    int at = 0;
    // Places run up to count() inclusive, as a page has one child more than entries. If children
    // 4, 7, 9 have 7 split into 7 and 12, the bound goes in at place 1 and they become 4, 7, 12,
    // 9.
    for (Walk walk(pages_); above->child(at) != left->number;) {
      if (++at > above->count()) {
        require(above->next() != noPage);
        walk.step();
        above = &pages_.at(static_cast<std::uint32_t>(above->next()));
        require(above->level() == level + 1);
        at = 0;
      }
    }
    pages_.change(*above);
    above->insert(at, bound);
    // The page above may be overfull now and is then split in the next round.
    left = above;
  }
}

bool Tree::remove(int index, const IDX_KEY& key, std::uint32_t value) {
  Spot spot = find(index, key.bytes, value);
  if (!spot || spot.entry().piece() != 0) {
    return false;
  }
  for (int piece = 0;; ++piece) {
    const bool last = spot.entry().last();
    pages_.change(*spot.page);
    // A leaf emptied here stays linked in the tree; searches and steps pass over it.
    spot.page->erase(spot.at);
    if (last) {
      return true;
    }
    // The following entry has moved into the erased place, so step back one for next to arrive at
    // it.
    --spot.at;
    spot = next(spot);
    // The pieces of a damaged value may end without a last one.
    if (!spot.isOf(index) || spot.entry().value() != value || spot.entry().piece() <= piece) {
      return true;
    }
  }
}

// ---- Trees and room

void Tree::reserve(std::uint32_t entries) {
  // One entry can split a page on each level and add a new root: at height 3 that makes four
  // pages.
  pages_.reserve((pages_.header.height(lastTree) + 1) * entries);
}

void Tree::setTree(int index, int tree) {
  Header& header = pages_.header;
  // Root 0 means that the tree has no page yet; it starts as a single empty leaf. lastTree is set
  // before reserve, which takes the height from it.
  if (header.root(tree) == 0) {
    const Page& root = pages_.take(0);
    header.setTree(tree, root.number, 1);
    lastTree = tree;
    reserve(1);
  }
  header.setTreeOf(index, tree);
  // The remembered leaves may belong to the tree the index was in before.
  leaves_[index] = {};
}

}  // namespace surveyjob::engine
