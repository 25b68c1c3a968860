// Header and pages of one open file, and how their changes get into it.
//
// An operation changes pages and header in memory only. Savepoints take its changes back; the end
// of the outermost one writes them (write_out.cpp) in this order:
//
//   1  growth: zero pages behind the last page; new pages in great number as they are
//   2  the list: the header and all other changed pages (change_list.h). It goes behind the last
//      page or, when several files end an operation together, into their joint one (commit_file.h)
//   3  flush. The operation is done: whoever finds the list puts it in place
//   4  the pages in their places
//   5  the header
//
// Steps 4 and 5 are flushed some time later. Should they fail, or be lost with a process or the
// power, they are done once more from the lists.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "platform/file.h"
#include "record_engine/change_list.h"
#include "record_engine/failure.h"
#include "record_engine/header.h"
#include "record_engine/keys.h"
#include "record_engine/page.h"
#include "record_engine/page_cache.h"

namespace surveyjob::engine {

class Pages {
public:
  Pages(platform::File& file, const KeyRules& rules);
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

  // ---- The file

  /// Ends the outermost savepoint. If it fails, nothing of it has happened.
  Status finish();
  /// The same in two steps, for files that end an operation together: the caller makes the list
  /// safe in between. It is empty when there is nothing to write, or all may wait. While it is not
  /// safe, all can be taken back; after that nothing fails any more.
  Status prepare(bool mayWait, std::vector<std::uint8_t>& list);
  void complete(bool hasList) noexcept;
  /// Where the lists of such operations are found.
  std::function<NewestImages()> jointLists;
  /// Makes what went to its places safe. False when it could not be made good either.
  bool flushPlaces() noexcept;
  /// Whether the changes of the operation under way may wait at level 0.
  bool canWait() const;
  bool hasWaiting() const { return !waiting_.empty(); }
  /// Gives up what waits.
  void dropWaiting() {
    forgetAll();
    header = ofFile();
  }
  /// Writes what waits at level 0.
  Status writeWaiting();

  /// Reads the header if another process has changed the file since the last time.
  void refresh();
  /// Whether a writer died before everything was in its place. Call putInPlace then, under the
  /// writer's locks.
  bool interruptedList() const;
  /// Finishes what a dead writer, or a power cut, left behind: the file's own lists, or joint ones
  /// if they are newer. Who may not write keeps it in memory.
  void putInPlace(NewestImages joint = {});
  /// Before the file is closed: flushes it and cuts off what stands behind the last page.
  Status tidy();

  /// Whether a writer at level 4 stopped in the middle.
  bool interrupted() const;
  /// After a failure that could not be repaired all operations are refused until it can.
  bool refuses() const { return refuses_; }
  /// Tries that again: the disk may be well by now. Between operations, under the writer's locks.
  void mend();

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

  bool flush();
  bool flushed() { return !unflushed_ || flush(); }
  bool put(std::uint64_t offset, const void* data, std::size_t size);
  bool collect(bool mayWait);
  void settle();
  void letGo(Page* page);
  Status makeList(bool isJoint, std::vector<std::uint8_t>& list);
  Status write();
  Status writeMarked();
  void putOut();
  std::vector<Page*> takeFresh(std::size_t mostBytes);
  bool grow(const std::vector<Page*>& fresh);
  bool writeInPlace(const std::vector<Page*>& pages);
  /// Whether the last operation has ended with other files.
  bool wasJoint() const { return joint_ == inFile_[Header::updateCount]; }
  void repair() noexcept;
  bool place(const NewestImages& images);
  void followFile();
  /// The header that the file has, or would have if we might write.
  const Header& ofFile() const { return notInPlace_.empty() ? inFile_ : notInPlace_.header(); }
  bool accept(Header& header);

  platform::File& file_;
  const KeyRules& rules_;
  PageCache& cache_ = PageCache::instance();

  Header inFile_;                                 // the header as it stands in the file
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
  NewestImages notInPlace_;      // what we may not write, but the file needs
  std::vector<Page*> ending_;    // what has to be written now
  bool waits_ = false;           // or may wait
  std::uint32_t joint_ = 0;      // the last operation that ended with other files
  bool unflushed_ = false;       // something has been written since the last flush
  bool written_ = false;         // or since the file was tidied up
  bool refuses_ = false;
  std::uint64_t failedList_ = 0;  // what stands there must not be put in place; 0: nothing does
};

}  // namespace surveyjob::engine
