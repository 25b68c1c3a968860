// Header and pages of one open file in memory. An operation changes them here only; savepoints take
// its changes back, and the end of the outermost one writes them (page_file.h).
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "record_engine/keys.h"
#include "record_engine/page_cache.h"
#include "record_engine/page_file.h"

namespace surveyjob::engine {

class Pages {
public:
  Pages(PageFile& file, const KeyRules& rules) : file_(file), rules_(rules) {}
  ~Pages();
  Pages(const Pages&) = delete;
  Pages& operator=(const Pages&) = delete;

  /// The header as the operation under way sees it.
  Header header;

  // ---- Pages. References stay good while the operation asks for a few more, and longer if it
  // changed the page.

  Page& at(std::uint32_t number) {
    Page* const page = atHand(number);
    return page ? *page : read(number);
  }
  /// Null for one that is not in memory.
  Page* atHand(std::uint32_t number) {
    Page* const page = inMemory(number);
    if (page) {
      cache_.use(page);
    }
    return page;
  }
  /// To be called before a page is changed.
  void change(Page& page);
  /// A page that was not in use, as an empty node.
  Page& take(std::uint16_t level);
  /// Sees to it that so many pages can be taken.
  void reserve(std::uint32_t pages);
  /// Another number after each change of any page, and at each opening.
  std::uint64_t stamp() const { return stamp_; }
  /// Another number after each change by another process.
  std::uint64_t generation() const { return generation_; }
  /// Another number whenever pages may hold something else than this file object has put into them.
  std::uint64_t restored() const { return generation_ + takenBack_; }
  /// More pages than this no chain of the file can have.
  std::uint64_t mostPages() const;

  // ---- Savepoints

  void begin();
  /// Ends a savepoint that is not the outermost one.
  void keep();
  void takeBack();
  bool inOperation() const { return depth_ != 0; }
  bool hasChanges() const { return !saved_.empty() || !header.sameButForCount(file_.header()); }

  // ---- The file

  /// Ends the outermost savepoint. If it fails, nothing of it has happened.
  Status finish();
  /// The same in two steps, see PageFile::prepare. The list is empty when there is nothing to
  /// write, or all may wait. As long as it is not safe, all can be taken back.
  Status prepare(bool mayWait, std::vector<std::uint8_t>& list);
  void complete(bool hasList) noexcept;
  /// Whether the changes of the operation under way may wait at level 0.
  bool canWait() const;
  bool hasWaiting() const { return !waiting_.empty(); }
  /// Writes what waits.
  Status writeWaiting();
  /// Forgets all pages, also what waits, and takes the header from the file.
  void reload();
  void refresh() {
    if (file_.refresh()) {
      reload();
    }
  }
  void putInPlace(NewestImages joint = {}) {
    file_.putInPlace(std::move(joint));
    reload();
  }

  int securityLevel = 3;
  /// Nobody else can change the file: changes may wait in memory at level 0.
  bool alone = true;

  /// The cache takes a page away.
  void forget(Page& page);
  void forgetAll();

private:
  struct Saved {
    Page* page;
    std::uint64_t before;  // the savepoint that held the newest copy until then
    bool fresh;            // it was not in use before
    bool wasDirty;
    std::unique_ptr<std::uint8_t[]> copy;
  };
  struct Savepoint {
    std::uint64_t serial;
    std::size_t begin;  // of its copies in saved_
    Header header;
  };

  static constexpr std::uint32_t tableSize = 1024;
  static constexpr std::size_t mostSpare = 64;

  Page* inMemory(std::uint32_t number) const {
    const std::uint32_t table = number / tableSize;
    return table < tables_.size() && tables_[table] ? tables_[table][number % tableSize] : nullptr;
  }
  Page& read(std::uint32_t number);
  void readAhead(std::uint32_t first);
  Page& adopt(Page* page, std::uint32_t number);
  void save(Page& page, bool fresh);
  void spare(std::unique_ptr<std::uint8_t[]>& copy);
  void endSavepoint();

  void followFile();
  bool collect(bool mayWait);
  void settle();
  void letGo(Page* page);

  PageFile& file_;
  const KeyRules& rules_;
  PageCache& cache_ = PageCache::instance();

  std::vector<std::unique_ptr<Page*[]>> tables_;  // by number
  std::vector<Page*> pages_;                      // those that are in memory
  std::vector<Page*> waiting_;                    // changed by earlier operations at level 0
  std::vector<Saved> saved_;
  std::vector<Savepoint> savepoints_;
  std::vector<std::unique_ptr<std::uint8_t[]>> spareCopies_;
  std::size_t depth_ = 0;
  std::uint64_t serial_ = 0;
  std::uint64_t stamp_ = lastStamp + 1;
  static inline std::uint64_t lastStamp = 0;  // of any file that was closed
  std::uint64_t generation_ = 1;
  std::uint64_t takenBack_ = 0;
  std::uint32_t lastRead_ = 0;
  std::uint32_t readInRow_ = 0;  // each not far behind the one before
  std::vector<Page*> ending_;    // what has to be written now
  bool waits_ = false;           // or may wait
};

}  // namespace surveyjob::engine
