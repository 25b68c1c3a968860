/*
 * Keeps a sparse array as a tree of pages: an index is split into a slot and one child per level,
 * and a lookup follows these down from the top page, loading pages on first use. Reading leaves
 * absent pages absent and yields 0, while asking for a changeable number creates them and marks
 * the way down as changed. Storing follows those marks, children before parents.
 */
#include "geometry/quad_tree_numbers.h"

#include <utility>

namespace surveyjob::geometry {

// Always even: with only numbers[4] set the count stops at 6, and a blank page gives 0.
std::uint32_t NumberTable::Page::used() const {
  std::uint32_t count = pageNumbers;
  while (count > 0 && numbers[count - 2] == 0 && numbers[count - 1] == 0) {
    count -= 2;
  }
  return count;
}

NumberTable::Way NumberTable::wayTo(std::uint64_t index) {
  Way way;
  // Index 1000 gives slot 244 and child[1] = 3, with 0 for the higher levels.
  way.slot = static_cast<std::uint32_t>(index % pageNumbers);
  index /= pageNumbers;
  for (unsigned level = 1; level <= maxLevel; ++level) {
    way.child[level] = static_cast<std::uint32_t>(index % pageLinks);
    index /= pageLinks;
  }
  return way;
}

bool NumberTable::reaches(const Way& way) const {
  // Level 0 alone reaches indices 0 to 251; index 252 has child[1] = 1 and needs level 1.
  for (unsigned level = maxLevel; level > level_; --level) {
    if (way.child[level] != 0) {
      return false;
    }
  }
  return true;
}

std::unique_ptr<NumberTable::Page> NumberTable::makePage(PartLink link, unsigned level) {
  auto page = std::make_unique<Page>();
  if (level > 0) {
    page->below = std::make_unique<std::array<std::unique_ptr<Page>, pageLinks>>();
  }
  // Without a place the page stays blank. Numbers past the stored count stay 0, which restores
  // what used() cut off.
  if (link.place != 0) {
    ByteReader reader(storage_.read(link));
    const std::size_t count = reader.left() / 4;
    if (reader.left() % 4 != 0 || count > pageNumbers || (level > 0 && count % 2 != 0)) {
      throw TreeFailure{};
    }
    for (std::size_t i = 0; i < count; ++i) {
      page->numbers[i] = reader.take<std::uint32_t>();
    }
    page->place = link.place;
    page->size = static_cast<std::uint16_t>(4 * count);
  }
  return page;
}

NumberTable::Page* NumberTable::top() {
  if (!top_ && topLink_.place != 0) {
    top_ = makePage(topLink_, level_);
  }
  return top_.get();
}

NumberTable::Page* NumberTable::pageBelow(Page& page, unsigned level, std::uint32_t child) {
  std::unique_ptr<Page>& below = (*page.below)[child];
  if (!below && page.link(child).place != 0) {
    below = makePage(page.link(child), level - 1);
  }
  return below.get();
}

std::uint32_t NumberTable::get(std::uint64_t index) {
  const Way way = wayTo(index);
  Page* page = reaches(way) ? top() : nullptr;
  for (unsigned level = level_; page && level > 0; --level) {
    page = pageBelow(*page, level, way.child[level]);
  }
  return page ? page->numbers[way.slot] : 0;
}

std::uint32_t& NumberTable::at(std::uint64_t index) {
  const Way way = wayTo(index);
  if (!top()) {
    top_ = makePage({}, level_);
  }
  while (!reaches(way)) {
    // What is the top now becomes the first page below a new one.
    auto higher = makePage({}, level_ + 1);
    // An unchanged old top is not stored again, so without this copy its link would be lost.
    higher->numbers[0] = top_->place;  // 0 for one that was never stored
    higher->numbers[1] = topLink_.checksum;
    higher->isChanged = true;
    (*higher->below)[0] = std::move(top_);
    top_ = std::move(higher);
    ++level_;
  }
  Page* page = top_.get();
  // store() goes down only through changed pages, so the whole way needs the mark. The storage
  // clears it in finish(); a later change must come through at() again.
  page->isChanged = true;
  for (unsigned level = level_; level > 0; --level) {
    Page* below = pageBelow(*page, level, way.child[level]);
    if (!below) {
      (*page->below)[way.child[level]] = makePage({}, level - 1);
      below = (*page->below)[way.child[level]].get();
    }
    page = below;
    page->isChanged = true;
  }
  return page->numbers[way.slot];
}

void NumberTable::read(ByteReader& reader) {
  top_.reset();
  topLink_.place = reader.take<std::uint32_t>();
  topLink_.checksum = reader.take<std::uint32_t>();
  level_ = reader.take<std::uint8_t>();
  if (level_ > maxLevel) {
    throw TreeFailure{};
  }
}

void NumberTable::write(ByteWriter& writer) {
  if (top_ && top_->isChanged) {
    topLink_ = store(*top_, level_);
  }
  writer.put<std::uint32_t>(topLink_.place);
  writer.put<std::uint32_t>(topLink_.checksum);
  writer.put<std::uint8_t>(static_cast<std::uint8_t>(level_));
}

PartLink NumberTable::store(Page& page, unsigned level) {
  // Children go first because their new places and checksums are part of this page's bytes.
  for (std::uint32_t child = 0; level > 0 && child < pageLinks; ++child) {
    Page* below = (*page.below)[child].get();
    if (below && below->isChanged) {
      const PartLink link = store(*below, level - 1);
      page.numbers[2 * child] = link.place;
      page.numbers[2 * child + 1] = link.checksum;
    }
  }
  // The storage holds a pointer to the page until finish() or cancel(), so the page must live that
  // long.
  return storage_.write(page, std::as_bytes(std::span(page.numbers).first(page.used())));
}

}  // namespace surveyjob::geometry
