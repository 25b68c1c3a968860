/*
 * Holds the header and pages of one file in memory and carries an operation from its first change
 * to its end. Pages enter through `read` or `take`. `change` puts a copy into saved_ before the
 * bytes differ, and each open savepoint owns a stretch of that list. At the end `collect` picks
 * what must be written, the PageFile writes it, and `settle` marks the pages clean or lets them
 * wait. Dirty pages are off the cache's list, so the cache does not give them up.
 */
#include "record_engine/pages.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace surveyjob::engine {

using platform::FileError;

// At level 0 changes wait until there are so many pages of them.
constexpr std::size_t mostWaiting = 16'384;

Pages::~Pages() {
  forgetAll();
  // The next Pages starts at lastStamp + 1, so a mark remembered from this file cannot match one
  // opened later.
  lastStamp = std::max(lastStamp, stamp_);
}

// ---- Pages in memory

Page& Pages::read(std::uint32_t number) {
  require(static_cast<std::int32_t>(number) >= 0, Status::negativePage);
  require(number < header[Header::nextFreshPage], Status::freshPage);
  require(cache_.size != 0, Status::pageFailed);
  Page* page = cache_.acquire();
  const FileError error = file_.read(number, page->bytes);
  if (error != FileError::none || !page->accept(rules_)) {
    cache_.release(page);
    throw Failure{error == FileError::none        ? Status::badPage
                  : error == FileError::shortRead ? Status::shortRead
                                                  : Status::pageFailed};
  }
  std::memset(page->bytes + pageSize, 0, sizeof page->bytes - pageSize);
  adopt(page, number);
  cache_.list(page);
  // Records added one after the other stand side by side, and are mostly read so.
  readInRow_ = number - lastRead_ <= 4 ? readInRow_ + 1 : 0;
  lastRead_ = number;
  // The distance is unsigned, so a step back is huge and resets the count. After page 100 with
  // count 0, reads of 101, 103 and 104 make it 3, and reading ahead starts at 105.
  if (readInRow_ > 2) {
    readAhead(number + 1);
  }
  return *page;
}

// A page that is damaged is left to who asks for it.
void Pages::readAhead(std::uint32_t first) {
  constexpr std::uint32_t most = 64;
  const std::uint32_t count = std::min(most, header[Header::nextFreshPage] - first);
  // Some programs have threads whose whole stack is not larger.
  const auto bytes = std::make_unique_for_overwrite<std::uint8_t[]>(count * pageSize);
  // As if the page behind the batch had been read: after 105 to 168 a request for 169 has distance
  // 0 and reads ahead again.
  lastRead_ = first + count;
  for (std::uint32_t i = 0, have = file_.readMany(first, count, bytes.get()); i < have; ++i) {
    if (!inMemory(first + i)) {
      Page* page = cache_.acquire();
      std::memcpy(page->bytes, bytes.get() + i * pageSize, pageSize);
      if (page->accept(rules_)) {
        std::memset(page->bytes + pageSize, 0, sizeof page->bytes - pageSize);
        adopt(page, first + i);
        cache_.list(page);
      } else {
        cache_.release(page);
      }
    }
  }
}

Page& Pages::adopt(Page* page, std::uint32_t number) {
  const std::uint32_t table = number / tableSize;
  try {
    if (table >= tables_.size()) {
      tables_.resize(table + 1);
    }
    if (!tables_[table]) {
      tables_[table] = std::make_unique<Page*[]>(tableSize);
    }
    pages_.push_back(page);
  } catch (...) {
    cache_.release(page);
    throw;
  }
  page->owner = this;
  page->number = number;
  page->slot = static_cast<std::uint32_t>(pages_.size() - 1);
  tables_[table][number % tableSize] = page;
  cache_.use(page);
  return *page;
}

// The last page of pages_ fills the gap, so no search is needed. Entries in saved_ and waiting_
// are left to the caller.
void Pages::forget(Page& page) {
  tables_[page.number / tableSize][page.number % tableSize] = nullptr;
  pages_[page.slot] = pages_.back();
  pages_[page.slot]->slot = page.slot;
  pages_.pop_back();
  cache_.release(&page);
}

void Pages::forgetAll() {
  while (!pages_.empty()) {
    forget(*pages_.back());
  }
  waiting_.clear();
  ++stamp_;
  ++generation_;
}

void Pages::reload() {
  forgetAll();
  header = file_.header();
}

// Needs an open savepoint. The first change within the innermost one saves a copy; later ones find
// its serial on the page and move just the stamp.
void Pages::change(Page& page) {
  ++stamp_;
  if (page.savepoint != savepoints_[depth_ - 1].serial) {
    save(page, false);
  }
}

void Pages::spare(std::unique_ptr<std::uint8_t[]>& copy) {
  if (copy && spareCopies_.size() < mostSpare) {
    spareCopies_.push_back(std::move(copy));
  }
}

void Pages::save(Page& page, bool fresh) {
  std::unique_ptr<std::uint8_t[]> copy;
  if (!fresh) {
    if (spareCopies_.empty()) {
      copy = std::make_unique_for_overwrite<std::uint8_t[]>(pageSize);
    } else {
      copy = std::move(spareCopies_.back());
      spareCopies_.pop_back();
    }
    std::memcpy(copy.get(), page.bytes, page.used());
  }
  saved_.push_back({&page, page.savepoint, fresh, page.dirty, std::move(copy)});
  page.savepoint = savepoints_[depth_ - 1].serial;
  if (!page.dirty) {
    if (page.older) {
      cache_.unlist(&page);
    }
    page.dirty = true;
  }
}

Page& Pages::take(std::uint16_t level) {
  const std::uint32_t head = header[Header::freePageHead];
  std::uint32_t number = head;
  if (head != 0xFFFFFFFF) {
    require(head < header[Header::nextFreshPage], Status::pageOutOfOrder);
    require(inMemory(head) == nullptr);
    std::uint8_t free[pageSize];
    require(file_.read(head, free) == FileError::none, Status::pageFailed);
    // Checked before the link at byte 4 becomes the new head, so that a damaged chain is not
    // followed.
    require(load<std::uint16_t>(free + 12) == freeLevel);
    header.set(Header::freePageHead, load<std::uint32_t>(free + 4));
  } else {
    number = header[Header::nextFreshPage];
    require(number < header[Header::pageCount], Status::pageFailed);
    header.set(Header::nextFreshPage, number + 1);
  }
  require(cache_.size != 0, Status::pageFailed);
  if (saved_.size() == saved_.capacity()) {
    saved_.reserve(2 * saved_.size() + 64);  // a page that is in use must also be in this list
  }
  Page& page = adopt(cache_.acquire(), number);
  page.clear(level);
  ++stamp_;
  save(page, true);
  return page;
}

void Pages::reserve(std::uint32_t pages) {
  constexpr std::uint32_t step = 10;
  const std::uint32_t count = header[Header::pageCount];
  const std::uint32_t available = count - header[Header::nextFreshPage];
  // The chain of free pages is not counted. With 100 pages, 98 of them used, a wish for 5 lacks 3
  // and adds 10; one for 15 lacks 13 and adds 13.
  if (available < pages) {
    require(count < 0x7FFF0000, Status::pageFailed);
    header.set(Header::pageCount, count + std::max(pages - available, step));
  }
}

std::uint64_t Pages::mostPages() const {
  return file_.length() + pages_.size();
}

// ---- Savepoints

void Pages::begin() {
  spareCopies_.reserve(mostSpare);  // putting copies back must not fail
  if (savepoints_.size() == depth_) {
    savepoints_.emplace_back();
  }
  Savepoint& savepoint = savepoints_[depth_++];
  savepoint.serial = ++serial_;
  savepoint.begin = saved_.size();
  savepoint.header = header;
}

// Hands the inner copies to the outer savepoint. With serials 7 outside and 9 inside, a page
// changed in both has `before` 7, and its newer copy is dropped; one changed inside alone keeps
// its entry, so that the outer one can still take it back.
void Pages::keep() {
  const Savepoint& inner = savepoints_[--depth_];
  const std::uint64_t outer = savepoints_[depth_ - 1].serial;
  std::size_t end = inner.begin;
  for (std::size_t i = inner.begin; i < saved_.size(); ++i) {
    saved_[i].page->savepoint = outer;
    if (saved_[i].before != outer) {
      std::swap(saved_[end++], saved_[i]);
    }
  }
  while (saved_.size() > end) {
    spare(saved_.back().copy);
    saved_.pop_back();
  }
}

void Pages::endSavepoint() {
  for (Saved& saved : saved_) {
    spare(saved.copy);
  }
  saved_.clear();
  depth_ = 0;
}

void Pages::takeBack() {
  const Savepoint& savepoint = savepoints_[--depth_];
  while (saved_.size() > savepoint.begin) {
    Saved& saved = saved_.back();
    Page& page = *saved.page;
    if (saved.fresh) {
      forget(page);
    } else {
      page.restore(saved.copy.get());
      page.savepoint = saved.before;
      // A page that was dirty before stays so; the others are as in the file again, and the cache
      // may have them.
      if (!saved.wasDirty) {
        page.dirty = false;
        cache_.list(&page);
      }
      spare(saved.copy);
    }
    saved_.pop_back();
  }
  header = savepoint.header;
  followFile();
  ++stamp_;
  ++takenBack_;
}

// What an operation that failed has left in the file's header: growth stays.
void Pages::followFile() {
  const Header& inFile = file_.header();
  // Also after a write that failed: with 100 pages in the savepoint and 110 in the file, 110
  // holds.
  header.set(Header::pageCount, std::max(header[Header::pageCount], inFile[Header::pageCount]));
  header.set(Header::updateCount, inFile[Header::updateCount]);
}

// ---- The end of an operation

bool Pages::canWait() const {
  return alone && securityLevel == 0 && waiting_.size() + saved_.size() < mostWaiting;
}

// Puts the pages to be written into ending_; false when there is nothing to write, or all may wait.
bool Pages::collect(bool mayWait) {
  waits_ = mayWait && canWait();
  ending_.clear();
  ending_.reserve(saved_.size() + waiting_.size());
  for (const Saved& saved : saved_) {
    // When all may wait, unchanged pages are not sorted out: they are dirty, and `settle` cleans
    // them later by way of waiting_.
    const bool same = !waits_ && !saved.fresh &&
                      std::memcmp(saved.copy.get(), saved.page->bytes, saved.page->used()) == 0;
    // What was dirty before the operation is in waiting_ already and must not be listed twice.
    if (!saved.wasDirty && !same) {
      ending_.push_back(saved.page);
    }
  }
  if (waits_) {
    waiting_.reserve(waiting_.size() + ending_.size());  // settling must not fail
    return false;
  }
  ending_.insert(ending_.end(), waiting_.begin(), waiting_.end());
  // A number that was handed out goes to the file with the next change. Nothing has it before that,
  // so after a kill it may be handed out again.
  const Header& inFile = file_.header();
  // In a shared file a number handed out is written at once, or another process could hand it out
  // too.
  const bool isSame = alone ? header.sameButForNumbers(inFile) : header.sameButForCount(inFile);
  return !ending_.empty() || !isSame;
}

Status Pages::finish() {
  if (collect(true)) {
    const Status status =
        securityLevel == 4 ? file_.writeMarked(header, ending_) : file_.write(header, ending_);
    if (status != Status::ok) {
      takeBack();
      return status;
    }
  }
  settle();
  return Status::ok;
}

Status Pages::prepare(bool mayWait, std::vector<std::uint8_t>& list) {
  list.clear();
  return collect(mayWait) ? file_.prepare(header, ending_, list) : Status::ok;
}

void Pages::complete(bool hasList) noexcept {
  if (hasList) {
    file_.complete(header, ending_);
  }
  settle();
}

// Goes through saved_, not ending_: pages found unchanged are missing there, but dirty too.
void Pages::settle() {
  if (waits_) {
    waiting_.insert(waiting_.end(), ending_.begin(), ending_.end());
  } else {
    for (const Saved& saved : saved_) {
      letGo(saved.page);
    }
    for (Page* page : waiting_) {
      letGo(page);
    }
    waiting_.clear();
  }
  endSavepoint();
}

// What is in the file the cache may give up again.
void Pages::letGo(Page* page) {
  // A page can be in saved_ and waiting_ at once; it must be listed once.
  if (page->dirty) {
    page->dirty = false;
    cache_.list(page);
  }
}

// For the time between operations, because `settle` ends all savepoints. After a failure the pages
// go on waiting.
Status Pages::writeWaiting() {
  if (waiting_.empty() && header.sameButForCount(file_.header())) {
    return Status::ok;
  }
  ending_ = waiting_;
  const Status status = file_.write(header, ending_);
  if (status == Status::ok) {
    // Otherwise `settle` would put the same pages into waiting_ again.
    waits_ = false;
    settle();
  }
  return status;
}

}  // namespace surveyjob::engine
