// How the changes of an operation get into the file, and what is done after a failure, a kill or a
// power cut. The steps stand in pages.h.
#include <algorithm>
#include <cstring>

#include "record_engine/change_list.h"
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
  unflushed_ = true;
  return ok(file_.write(offset, data, size));
}

// ---- The end of an operation

// Puts the pages to be written into ending_; false when there is nothing to write, or all may wait.
bool Pages::collect(bool mayWait) {
  ending_.clear();
  ending_.reserve(saved_.size() + waiting_.size());
  const bool waits = mayWait && alone && securityLevel == 0;
  for (const Saved& saved : saved_) {
    const bool same = !waits && !saved.fresh &&
                      std::memcmp(saved.copy.get(), saved.page->bytes, saved.page->used()) == 0;
    if (!saved.wasDirty && !same) {
      ending_.push_back(saved.page);
    }
  }
  waits_ = waits && waiting_.size() + ending_.size() < mostWaiting;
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
    if (const Status status = write(std::move(ending_)); status != Status::ok) {
      takeBack();
      return status;
    }
  }
  settle();
  return Status::ok;
}

bool Pages::canWait() const {
  return alone && securityLevel == 0 && waiting_.size() + saved_.size() < mostWaiting;
}

Status Pages::prepare(bool mayWait, std::vector<std::uint8_t>& list) {
  list.clear();
  if (!collect(mayWait)) {
    return Status::ok;
  }
  if (refuses_) {
    return Status::pageFailed;
  }
  written_ = true;
  std::ranges::sort(ending_, {}, &Page::number);
  const std::vector<Page*> fresh = takeFresh(ending_, mostTogether);
  // What operations of this file alone have changed is not reached from a joint list.
  const bool wasJoint = joint_ == inFile_[Header::updateCount];
  if ((!wasJoint && !flushed()) || !grow(fresh) || (!fresh.empty() && !flush())) {
    wasJoint ? void(flushPlaces()) : repair(0);
    return Status::writeFailed;
  }
  header.set(Header::updateCount, countAfter(inFile_[Header::updateCount]));
  composeList(header, ending_, list);
  return Status::ok;
}

void Pages::complete(bool hasList) noexcept {
  if (hasList) {
    joint_ = header[Header::updateCount];
    if (!putOut(ending_)) {
      placeAgain();
    }
  }
  settle();
}

// What went to its places without a flush may be lost.
void Pages::placeAgain() noexcept {
  refuses_ = true;
  try {
    refuses_ = joint_ != inFile_[Header::updateCount] || !place(jointLists());
  } catch (...) {
    // Stays refused.
  }
}

bool Pages::flushPlaces() noexcept {
  if (!flushed()) {
    placeAgain();
    refuses_ = refuses_ || !flush();
  }
  return !refuses_;
}

void Pages::settle() {
  if (waits_) {
    waits_ = false;
    waiting_.insert(waiting_.end(), ending_.begin(), ending_.end());
    endSavepoint();
    return;
  }
  for (const Saved& saved : saved_) {
    if (saved.page->dirty) {  // changed and changed back, or in its place already
      saved.page->dirty = false;
      cache_.list(saved.page);
    }
  }
  letGo(waiting_);  // new ones went to their places before the list
  waiting_.clear();
  endSavepoint();
}

Status Pages::writeWaiting() {
  if (waiting_.empty() && header.sameButForCount(inFile_)) {
    return Status::ok;
  }
  const Status status = write(waiting_);
  if (status == Status::ok) {
    waiting_.clear();
  } else {
    header.set(Header::updateCount, inFile_[Header::updateCount]);
  }
  return status;
}

// Writes these pages and the header. On failure the file is as before, but may have grown.
Status Pages::write(std::vector<Page*> pages) {
  if (refuses_) {
    return Status::pageFailed;
  }
  written_ = true;
  std::ranges::sort(pages, {}, &Page::number);
  if (securityLevel == 4) {
    return writeMarked(pages);
  }
  const std::vector<Page*> fresh = takeFresh(pages, listPlaceSize);
  if (!grow(fresh)) {
    repair(0);
    return Status::writeFailed;
  }
  const std::uint32_t last = inFile_[Header::updateCount];
  const std::uint32_t count = countAfter(last);
  const std::uint32_t pageCount = header[Header::pageCount];
  header.set(Header::updateCount, count);

  std::vector<std::uint8_t>& list = listBuffer();
  composeList(header, pages, list);
  const std::uint64_t place = listPlace(pageCount, count);
  const std::size_t first = std::min<std::size_t>(list.size(), listPlaceSize);
  const bool isLong = first < list.size();

  if (joint_ == last && !flushPlaces()) {
    return Status::writeFailed;
  }
  // What is written over, or not reached from this list, must not be needed any more.
  if ((isLong || !fresh.empty() || !hasList(file_, pageCount, count - 1)) && !flush()) {
    repair(0);
    // The system may take the header for written now. If the lists have moved, only it tells where.
    refuses_ |= !put(0, inFile_.bytes, Header::size) || !flush();
    return Status::writeFailed;
  }
  // A flush of the whole file now and then: the pages of the lists before are safe with it, and
  // their places free.
  const bool whole = isLong || count % (listPlaces / 2) == 0;
  bool written = !isLong || put(longListPlace(pageCount), list.data() + first, list.size() - first);
  if (written) {
    written = whole ? put(place, list.data(), first) && flush()
                    : ok(file_.writeFlushed(place, list.data(), first));
  }
  if (!written) {
    repair(place);
    return Status::writeFailed;
  }

  if (!putOut(pages)) {
    repair(0);
  }
  letGo(fresh);
  return Status::ok;
}

// New pages in great number go to their places at once: nothing names them before the list does.
std::vector<Page*> Pages::takeFresh(std::vector<Page*>& sorted, std::size_t mostBytes) const {
  if (sorted.size() * pageSize <= mostBytes) {
    return {};
  }
  const auto first =
      std::ranges::lower_bound(sorted, inFile_[Header::nextFreshPage], {}, &Page::number);
  std::vector<Page*> fresh(first, sorted.end());
  sorted.erase(first, sorted.end());
  return fresh;
}

// The operation is done; the rest can be made good from the list.
bool Pages::putOut(const std::vector<Page*>& pages) {
  inFile_ = header;
  seenCount_ = header[Header::updateCount];
  const bool isOut = writeInPlace(pages) && put(0, header.bytes, Header::size);
  letGo(pages);
  return isOut;
}

// What is written the cache may give up again.
void Pages::letGo(const std::vector<Page*>& pages) {
  for (Page* page : pages) {
    if (page->dirty) {
      page->dirty = false;
      cache_.list(page);
    }
  }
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
    seenCount_ = grown[Header::updateCount];
  }
  return true;
}

// Level 4: in place at once, under a mark that stays if the writer dies.
Status Pages::writeMarked(const std::vector<Page*>& pages) {
  const auto mark = [this](std::uint16_t value) {
    return put(markerOffset, &value, sizeof value) && flush();
  };
  if (!mark(markerValue) || !grow()) {
    refuses_ = !mark(0);
    return Status::writeFailed;
  }
  header.set(Header::updateCount, countAfter(inFile_[Header::updateCount]));
  if (!writeInPlace(pages) || !put(0, header.bytes, Header::size) || !flush() || !mark(0)) {
    refuses_ = true;
    return Status::writeFailed;
  }
  inFile_ = header;
  seenCount_ = header[Header::updateCount];
  letGo(pages);
  return Status::ok;
}

// ---- After failures

// A failed write or flush may have cost pages of earlier operations that the system still held, so
// their lists are put in place once more. The list of the operation that failed is struck out.
void Pages::repair(std::uint64_t listPlace) {
  refuses_ = true;  // and stays so when something fails
  failedList_ = listPlace;
  (void)guarded([&] {
    Header header;
    if ((listPlace != 0 && !strikeOut(file_, listPlace)) || !readHeader(header) || !flush()) {
      return Status::pageFailed;
    }
    failedList_ = 0;
    inFile_ = header;
    seenCount_ = header[Header::updateCount];
    refuses_ = !place(readLists(file_, header));
    return Status::ok;
  });
}

void Pages::mend() {
  if (securityLevel == 4) {
    return;  // the mark in the file tells what has happened
  }
  Header found;
  if (joint_ == inFile_[Header::updateCount]) {
    placeAgain();  // others don't change files that have joint lists
  } else if (!alone && readHeader(found) &&
             found[Header::updateCount] != inFile_[Header::updateCount]) {
    refresh();  // others have gone on
    putInPlace();
    refuses_ = false;
    return;
  } else {
    repair(failedList_);
  }
  refuses_ = refuses_ || !put(0, inFile_.bytes, Header::size) || !flush();
  followFile();
}

bool Pages::readHeader(Header& header) {
  return ok(file_.read(0, header.bytes, Header::size)) && accept(header);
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
  if (images.empty()) {
    return true;
  }
  if (!flush()) {
    return false;
  }
  for (const auto& [page, image] : images.pages) {
    if (!put(pageOffset(page), image, pageSize)) {
      return false;
    }
  }
  const Header& header = images.header();
  if (!flush() || !put(0, header.bytes, Header::size)) {
    return false;
  }
  written_ = true;
  inFile_ = header;
  seenCount_ = header[Header::updateCount];
  return true;
}

// ---- What others did

void Pages::refresh() {
  Header found;
  const FileError error = file_.read(0, found.bytes, Header::size);
  require(error != FileError::shortRead, Status::notARecordFile);
  require(ok(error), Status::lockFailed);
  if (found[Header::updateCount] == seenCount_) {
    return;
  }
  require(accept(found), Status::notARecordFile);
  forgetAll();
  notInPlace_ = nullptr;
  unflushed_ = true;  // whatever others have written
  header = inFile_ = found;
  seenCount_ = found[Header::updateCount];
}

bool Pages::interruptedList() const {
  const std::uint32_t pageCount = inFile_[Header::pageCount];
  ChangeList list;
  return readList(file_, pageCount, countAfter(inFile_[Header::updateCount]), list);
}

void Pages::putInPlace() {
  NewestImages images = readLists(file_, inFile_);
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
    require(flush(), Status::pageFailed);
    inFile_ = images.header();
    notInPlace_ = std::make_unique<NewestImages>(std::move(images));
  }
  header = inFile_;
}

void Pages::show(NewestImages&& joint) {
  if (needs(joint, inFile_, readLists(file_, inFile_))) {
    forgetAll();
    header = inFile_ = joint.header();
    notInPlace_ = std::make_unique<NewestImages>(std::move(joint));
  }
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
