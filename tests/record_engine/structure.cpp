/*
 * Reads a closed record file into memory and checks it from the header down through each tree,
 * level by level from the root. The constructor of the checker does all the work, and the caller
 * gets the first fault found, with the place where it was met, or an empty text. The header and
 * the key rules come first, because pages are accepted and entries compared by them. One table of
 * the pages met is shared by all trees: it shows a page that is used twice and, at the end, one
 * that no tree has reached.
 */
#include "record_engine/structure.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include "record_engine/keys.h"
#include "record_engine/page.h"
#include "support/disk.h"

namespace surveyjob::engine {
namespace {

class Checker {
public:
  Checker(const std::string& path, std::span<const IDX_KEYDEF> keys) : bytes_(test::getFile(path)) {
    std::memcpy(header_.bytes, bytes_.data(), Header::size);
    expect(header_.accept() && rules_.adopt(keys, header_) == Status::ok, "header");
    expect(bytes_.size() == pageOffset(header_[Header::pageCount]), "length of the file");
    seen_.resize(header_[Header::nextFreshPage]);
    for (int tree = 0; tree <= indexCount && fault_.empty(); ++tree) {
      if (tree == 0 || header_.root(tree) != 0) {
        where_ = "tree " + std::to_string(tree);
        checkTree(tree);
      }
    }
    where_ = "all";
    expect(std::ranges::count(seen_, false) == 0, "a page belongs to no tree");
  }

  const std::string& fault() const { return fault_; }

private:
  using Level = std::vector<std::unique_ptr<Page>>;

  // Keeps the first fault only, as later ones may just follow from it. The result lets a caller
  // stop where going on would make no sense.
  bool expect(bool condition, const char* what) {
    if (!condition && fault_.empty()) {
      fault_ = where_ + ": " + what;
    }
    return condition;
  }

  // Index first, then key, then value, then piece. Entries with equal keys thus still have one
  // fixed order, and checkNeighbours() can demand that each is greater than the last.
  int compare(Entry a, Entry b) const {
    if (a.index() != b.index()) {
      return a.index() - b.index();
    }
    if (const int order = rules_.compare(a.index(), a.key(), b.key()); order != 0) {
      return order;
    }
    return a.value() != b.value() ? (a.value() < b.value() ? -1 : 1) : a.piece() - b.piece();
  }

  std::unique_ptr<Page> read(std::uint32_t number, std::uint32_t level) {
    auto page = std::make_unique<Page>();
    // The range is tested first, since the number indexes seen_ and gives the offset in bytes_.
    if (!expect(number < seen_.size() && !seen_[number], "a page is not in use, or used twice")) {
      return nullptr;
    }
    seen_[number] = true;
    std::memcpy(page->bytes, &bytes_[pageOffset(number)], pageSize);
    page->number = number;
    const bool isSound = page->accept(rules_) && page->level() == level &&
                         std::all_of(page->bytes + pageSize - page->free(), page->bytes + pageSize,
                                     [](std::uint8_t byte) { return byte == 0; }) &&
                         (level != 0 || page->leftmost() == 0);
    return expect(isSound, "unsound page") ? std::move(page) : nullptr;
  }

  void checkTree(int tree) {
    std::vector<std::uint32_t> numbers = {header_.root(tree)};
    Level above;
    // Runs from the root down to level 0: a height of 3 gives the levels 2, 1 and 0.
    for (std::uint32_t level = header_.height(tree); level-- != 0;) {
      Level pages;
      for (const std::uint32_t number : numbers) {
        pages.push_back(read(number, level));
        if (!pages.back()) {
          return;
        }
      }
      checkNeighbours(pages);
      checkBounds(above, pages);
      numbers.clear();
      for (const auto& page : pages) {
        // What the last entry of a page names, the next page names once more.
        expect(level == 0 || numbers.empty() || numbers.back() == page->leftmost(),
               "leftmost child");
        // Only the first page of a level adds its leftmost child. If it names 5, 6 and 7, the next
        // page has 7 as its leftmost and adds what comes after.
        for (int i = numbers.empty() ? 0 : 1; level != 0 && i <= page->count(); ++i) {
          numbers.push_back(page->child(i));
        }
      }
      above = std::move(pages);
    }
  }

  void checkNeighbours(const Level& pages) {
    Entry last{nullptr};
    for (std::size_t i = 0; i < pages.size(); ++i) {
      const auto numberAt = [&](std::size_t at) {
        return at < pages.size() ? static_cast<std::int32_t>(pages[at]->number) : noPage;
      };
      // For the first page i - 1 wraps to the largest size_t, which is not below the size, so
      // noPage is expected there.
      expect(pages[i]->next() == numberAt(i + 1) && pages[i]->previous() == numberAt(i - 1),
             "neighbours");
      for (int at = 0; at < pages[i]->count(); ++at) {
        const Entry entry = pages[i]->entry(at);
        // last is carried from page to page, so the order is checked across their borders too.
        expect(!last.bytes || compare(last, entry) < 0, "order of entries");
        last = entry;
      }
    }
  }

  // An entry above bounds what stands in the page before it and what in the one that it names.
  void checkBounds(const Level& above, const Level& pages) {
    std::size_t child = 0;
    for (const auto& parent : above) {
      // child runs on over the whole level. A parent with two entries uses children 0, 1 and 2,
      // and the next parent starts with 2 as its left one, because neighbours share that child.
      // For the root there is no level above and nothing to do.
      for (int at = 0; at < parent->count() && expect(child + 1 < pages.size(), "children");
           ++at, ++child) {
        const Page& left = *pages[child];
        const Page& right = *pages[child + 1];
        expect(left.count() == 0 || compare(left.entry(left.count() - 1), parent->entry(at)) <= 0,
               "an entry behind its bound");
        expect(right.count() == 0 || compare(right.entry(0), parent->entry(at)) > 0,
               "an entry before its bound");
      }
    }
  }

  test::Bytes bytes_;
  Header header_;
  KeyRules rules_;
  std::vector<bool> seen_;
  std::string where_ = "file";
  std::string fault_;
};

}  // namespace

std::string structureFault(const std::string& path, std::span<const IDX_KEYDEF> keys) {
  return Checker(path, keys).fault();
}

}  // namespace surveyjob::engine
