#include "record_engine/pages.h"

#include <algorithm>
#include <cstring>

namespace surveyjob::engine {

using platform::FileError;

Pages::Pages(platform::File& file, const KeyRules& rules) : file_(file), rules_(rules) {}

Pages::~Pages() {
  forgetAll();
  lastStamp = std::max(lastStamp, stamp_);
}

// ---- Pages in memory

Page& Pages::read(std::uint32_t number) {
  require(static_cast<std::int32_t>(number) >= 0, Status::negativePage);
  require(number < header[Header::nextFreshPage], Status::freshPage);
  require(cache_.size != 0, Status::pageFailed);
  Page* page = cache_.acquire();
  FileError error = FileError::none;
  if (const std::uint8_t* image = notInPlace_.find(number)) {
    std::memcpy(page->bytes, image, pageSize);
  } else {
    error = file_.read(pageOffset(number), page->bytes, pageSize);
  }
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
  if (readInRow_ > 2 && notInPlace_.empty()) {
    readAhead(number + 1);
  }
  return *page;
}

// A page that is damaged is left to who asks for it.
void Pages::readAhead(std::uint32_t first) {
  constexpr std::uint32_t most = 64;
  std::uint8_t bytes[most * pageSize];
  std::size_t have = 0;
  const std::uint32_t count = std::min(most, header[Header::nextFreshPage] - first);
  (void)file_.read(pageOffset(first), bytes, count * pageSize, &have);
  lastRead_ = first + count;
  for (std::uint32_t i = 0; i < have / pageSize; ++i) {
    if (!inMemory(first + i)) {
      Page* page = cache_.acquire();
      std::memcpy(page->bytes, bytes + i * pageSize, pageSize);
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
    std::uint8_t begin[14];
    require(file_.read(pageOffset(head), begin, sizeof begin) == FileError::none,
            Status::pageFailed);
    require(load<std::uint16_t>(begin + 12) == freeLevel);
    header.set(Header::freePageHead, load<std::uint32_t>(begin + 4));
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
  if (available < pages) {
    require(count < 0x7FFF0000, Status::pageFailed);
    header.set(Header::pageCount, count + std::max(pages - available, step));
  }
}

std::uint64_t Pages::mostPages() const {
  std::uint64_t size = 0;
  return file_.size(size) == FileError::none ? size / pageSize + pages_.size() : pages_.size();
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
  header.set(Header::pageCount, std::max(header[Header::pageCount], inFile_[Header::pageCount]));
  header.set(Header::updateCount, inFile_[Header::updateCount]);
}

}  // namespace surveyjob::engine
