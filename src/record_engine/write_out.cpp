// How the changes of an operation get into the file, and what is done after a failure, a kill or a
// power cut. The steps stand in pages.h.
#include <algorithm>
#include <cstring>

#include "record_engine/pages.h"

namespace surveyjob::engine {
namespace {

using platform::FileError;

// At level 0 changes wait until there are so many pages of them.
constexpr std::size_t mostWaiting = 16'384;
// Longer joint lists leave the new pages out, which costs another flush.
constexpr std::size_t mostTogether = std::size_t{1} << 20;

bool ok(FileError error) {
  return error == FileError::none;
}

// Kept from list to list, unless it was a long one. Never destroyed: files may still be closed when
// the program ends.
std::vector<std::uint8_t>& listBuffer() {
  static auto& buffer = *new std::vector<std::uint8_t>;
  if (buffer.capacity() > (std::size_t{1} << 20)) {
    buffer = {};
  }
  return buffer;
}

}  // namespace

bool Pages::flush() {
  const bool isFlushed = ok(file_.flush());
  unflushed_ &= !isFlushed;
  return isFlushed;
}

bool Pages::put(std::uint64_t offset, const void* data, std::size_t size) {
  unflushed_ = written_ = true;
  return ok(file_.write(offset, data, size));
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
    const bool same = !waits_ && !saved.fresh &&
                      std::memcmp(saved.copy.get(), saved.page->bytes, saved.page->used()) == 0;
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
  const bool isSame = alone ? header.sameButForNumbers(inFile_) : header.sameButForCount(inFile_);
  return !ending_.empty() || !isSame;
}

Status Pages::finish() {
  if (collect(true)) {
    const Status status = securityLevel == 4 ? writeMarked() : write();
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
  return collect(mayWait) ? makeList(true, list) : Status::ok;
}

void Pages::complete(bool hasList) noexcept {
  if (hasList) {
    joint_ = header[Header::updateCount];
    putOut();
  }
  settle();
}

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
  if (page->dirty) {
    page->dirty = false;
    cache_.list(page);
  }
}

Status Pages::writeWaiting() {
  if (waiting_.empty() && header.sameButForCount(ofFile())) {
    return Status::ok;
  }
  ending_ = waiting_;
  const Status status = write();
  if (status == Status::ok) {
    waits_ = false;
    settle();
  }
  return status;
}

// ---- Writing

// Makes the list of the header and of the pages in ending_, and the file ready for it. On failure
// the file is as before, but may have grown.
Status Pages::makeList(bool isJoint, std::vector<std::uint8_t>& list) {
  if (refuses_) {
    return Status::pageFailed;
  }
  std::ranges::sort(ending_, {}, &Page::number);
  const std::vector<Page*> fresh = takeFresh(isJoint ? mostTogether : listPlaceSize);
  // Joint lists and those behind the pages don't reach back to each other.
  if ((isJoint != wasJoint() && !flushed()) || !grow(fresh) || (!fresh.empty() && !flushed())) {
    repair();
    return Status::writeFailed;
  }
  header.set(Header::updateCount, countAfter(inFile_[Header::updateCount]));
  composeList(header, ending_, list);
  return Status::ok;
}

// Writes the header and the pages in ending_. On failure the file is as before, but may have grown.
Status Pages::write() {
  std::vector<std::uint8_t>& list = listBuffer();
  if (const Status status = makeList(false, list); status != Status::ok) {
    return status;
  }
  const std::uint32_t count = header[Header::updateCount];
  const std::uint32_t pageCount = header[Header::pageCount];
  const std::uint64_t place = listPlace(pageCount, count);
  const std::size_t first = std::min<std::size_t>(list.size(), listPlaceSize);
  const bool isLong = first < list.size();
  // What is written over, or not reached from this list, must not be needed any more.
  bool written = (!isLong && hasList(file_, pageCount, count - 1)) || flushed();
  if (written && isLong) {
    written = put(longListPlace(pageCount), list.data() + first, list.size() - first);
  }
  if (written) {
    // A flush of the whole file now and then: the pages of the lists before are safe with it, and
    // their places free.
    const bool whole = isLong || count % (listPlaces / 2) == 0;
    written = whole ? put(place, list.data(), first) && flush()
                    : ok(file_.writeFlushed(place, list.data(), first));
  }
  if (!written) {
    failedList_ = place;
    repair();
    return Status::writeFailed;
  }
  putOut();
  return Status::ok;
}

// Level 4: a mark stays in the file if the writer dies.
Status Pages::writeMarked() {
  const auto mark = [this](std::uint16_t value) {
    return put(markerOffset, &value, sizeof value) && flush();
  };
  const bool isMarked = mark(markerValue);
  const Status status = isMarked ? write() : Status::writeFailed;
  refuses_ |= !mark(0) || !isMarked;
  return status;
}

// The operation is done; the rest can be made good from the list.
void Pages::putOut() {
  inFile_ = header;
  if (!writeInPlace(ending_) || !put(0, header.bytes, Header::size)) {
    repair();
  }
}

// New pages in great number go to their places at once: nothing names them before the list does.
std::vector<Page*> Pages::takeFresh(std::size_t mostBytes) {
  if (ending_.size() * pageSize <= mostBytes) {
    return {};
  }
  const auto first =
      std::ranges::lower_bound(ending_, inFile_[Header::nextFreshPage], {}, &Page::number);
  std::vector<Page*> fresh(first, ending_.end());
  ending_.erase(first, ending_.end());
  return fresh;
}

// Neighbours go out together. What was written in large pieces the system also reads faster.
bool Pages::writeInPlace(const std::vector<Page*>& pages) {
  constexpr std::size_t most = 4096;
  static std::uint8_t together[most * pageSize];
  for (std::size_t i = 0; i < pages.size();) {
    std::size_t run = 1;
    while (run < most && i + run < pages.size() &&
           pages[i + run]->number == pages[i]->number + run) {
      ++run;
    }
    const std::uint8_t* bytes = pages[i]->bytes;
    if (run > 1) {
      for (std::size_t k = 0; k < run; ++k) {
        std::memcpy(together + k * pageSize, pages[i + k]->bytes, pageSize);
      }
      bytes = together;
    }
    if (!put(pageOffset(pages[i]->number), bytes, run * pageSize)) {
      return false;
    }
    i += run;
  }
  return true;
}

// Writes the new pages at the end: those given, and zeros behind them. When they reach the places
// of the lists, these move: then nothing may be left that needs a list, and the header must tell
// the new place.
bool Pages::grow(const std::vector<Page*>& fresh) {
  const std::uint32_t oldCount = inFile_[Header::pageCount];
  const std::uint32_t newCount = header[Header::pageCount];
  if (newCount <= oldCount) {
    return writeInPlace(fresh);
  }
  const bool moves = listPlace(oldCount, 0) != listPlace(newCount, 0);
  if ((moves && !flush()) || !writeInPlace(fresh)) {
    return false;
  }
  const std::uint32_t first =
      fresh.empty() ? oldCount : std::max(oldCount, fresh.back()->number + 1);
  static constexpr std::size_t most = 64 * pageSize;
  static constexpr std::uint8_t zeros[most] = {};
  for (std::uint64_t at = pageOffset(first), end = pageOffset(newCount); at < end;) {
    const std::size_t size = std::min<std::uint64_t>(end - at, most);
    if (!put(at, zeros, size)) {
      return false;
    }
    at += size;
  }
  if (moves) {
    Header grown = inFile_;
    grown.set(Header::pageCount, newCount);
    grown.set(Header::updateCount, countAfter(inFile_[Header::updateCount]));
    if (!put(0, grown.bytes, Header::size)) {
      return false;
    }
    inFile_ = grown;
  }
  return true;
}

// ---- After failures

bool Pages::flushPlaces() noexcept {
  if (!flushed()) {
    repair();
  }
  return !refuses_;
}

// A failed write or flush may have cost pages of earlier operations that the system still held, so
// their lists are put in place once more. The list of the operation that failed is struck out.
void Pages::repair() noexcept {
  refuses_ = true;  // and stays so when something fails
  (void)guarded([&] {
    if ((failedList_ != 0 && !strikeOut(file_, failedList_)) || !flush()) {
      return Status::writeFailed;
    }
    failedList_ = 0;
    refuses_ = !place(wasJoint() ? jointLists() : readLists(file_, inFile_)) || !flush();
    return Status::ok;
  });
}

void Pages::mend() {
  const std::uint64_t known = generation_;
  if (!alone && !wasJoint()) {  // nobody else changes files that have joint lists
    refresh();
  }
  if (generation_ == known) {
    repair();
  } else {  // others have gone on
    putInPlace();
    refuses_ = false;
  }
}

// If the number of pages is damaged, lists must not be written over pages in use or far behind the
// file, nor pages be cut off.
bool Pages::accept(Header& header) {
  const std::uint32_t used = header[Header::nextFreshPage];
  const std::uint32_t count = header[Header::pageCount];
  std::uint64_t size = 0;
  if (ok(file_.size(size)) && (used > count || pageOffset(count) > size)) {
    const auto held = static_cast<std::uint32_t>(std::max(size / pageSize, std::uint64_t{1}) - 1);
    header.set(Header::pageCount, used <= held ? used : std::min(count, held));
  }
  return header.accept();
}

// Of each page only the newest image is written: another process may go on at any moment, and must
// not meet an older one. Each step can be interrupted and done again.
bool Pages::place(const NewestImages& images) {
  for (const auto& [page, image] : images.pages) {
    if (!put(pageOffset(page), image, pageSize)) {
      return false;
    }
  }
  const Header& header = images.empty() ? inFile_ : images.header();
  // After a power cut the pages in reserve may be missing.
  const std::uint64_t end = pageOffset(header[Header::pageCount]);
  std::uint64_t size = 0;
  if (!ok(file_.size(size)) || (size < end && !ok(file_.setSize(end))) || !flush() ||
      !put(0, header.bytes, Header::size)) {
    return false;
  }
  inFile_ = header;
  return true;
}

// ---- What others did

void Pages::refresh() {
  Header found;
  const FileError error = file_.read(0, found.bytes, Header::size);
  require(error != FileError::shortRead, Status::notARecordFile);
  require(ok(error), Status::lockFailed);
  const std::uint32_t count = found[Header::updateCount];
  if (count == inFile_[Header::updateCount] && count != 0) {
    return;
  }
  require(accept(found), Status::notARecordFile);
  forgetAll();
  notInPlace_ = {};
  unflushed_ = true;  // whatever others have written
  header = inFile_ = found;
}

bool Pages::interruptedList() const {
  ChangeList list;
  return readList(file_, ofFile()[Header::pageCount], countAfter(ofFile()[Header::updateCount]),
                  list);
}

void Pages::putInPlace(NewestImages joint) {
  NewestImages images = readLists(file_, inFile_);
  require(images.empty() || flush(), Status::writeFailed);  // they must be safe themselves
  // An operation of this file alone has flushed everything before it.
  const Header& newest = images.empty() ? inFile_ : images.header();
  if (!joint.empty() &&
      !isAfter(newest[Header::updateCount], joint.header()[Header::updateCount])) {
    images = std::move(joint);
  }
  const bool mayWrite = file_.access() == platform::Access::readWrite;
  if (images.empty()) {
    // A number of pages that was mended tells everybody where lists are, before there are any.
    Header found;
    if (mayWrite && ok(file_.read(0, found.bytes, Header::size)) &&
        found[Header::pageCount] != inFile_[Header::pageCount]) {
      require(put(0, inFile_.bytes, Header::size) && flush(), Status::writeFailed);
    }
    // A list that was only begun goes when the file is closed.
    std::uint64_t size = 0;
    written_ |= mayWrite && ok(file_.size(size)) && size > listPlace(inFile_[Header::pageCount], 0);
    return;
  }
  forgetAll();
  if (mayWrite) {
    require(place(images), Status::writeFailed);
  } else {
    notInPlace_ = std::move(images);
  }
  header = ofFile();
}

Status Pages::tidy() {
  const std::uint64_t end = pageOffset(inFile_[Header::pageCount]);
  std::uint64_t size = 0;
  if (!written_) {
    return Status::ok;
  }
  if (!flush() || !ok(file_.size(size)) || (size > end && !ok(file_.setSize(end)))) {
    return Status::pageFailed;
  }
  written_ = false;
  return Status::ok;
}

bool Pages::interrupted() const {
  std::uint16_t mark = 0;
  return ok(file_.read(markerOffset, &mark, sizeof mark)) && mark == markerValue;
}

}  // namespace surveyjob::engine
