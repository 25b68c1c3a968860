#include <algorithm>
#include <cstring>

#include "record_engine/page_file.h"

namespace surveyjob::engine {
namespace {

using platform::FileError;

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

// ---- Reading

FileError PageFile::read(std::uint32_t page, std::uint8_t* bytes) const {
  if (const std::uint8_t* image = notInPlace_.find(page)) {
    std::memcpy(bytes, image, pageSize);
    return FileError::none;
  }
  return file_.read(pageOffset(page), bytes, pageSize);
}

std::uint32_t PageFile::readMany(std::uint32_t first, std::uint32_t count,
                                 std::uint8_t* bytes) const {
  std::size_t size = 0;
  if (notInPlace_.empty()) {
    (void)file_.read(pageOffset(first), bytes, count * pageSize, &size);
  }
  return static_cast<std::uint32_t>(size / pageSize);
}

std::uint64_t PageFile::length() const {
  std::uint64_t size = 0;
  return ok(file_.size(size)) ? size / pageSize : 0;
}

// ---- Writing

bool PageFile::flush() {
  const bool isFlushed = ok(file_.flush());
  unflushed_ &= !isFlushed;
  return isFlushed;
}

bool PageFile::put(std::uint64_t offset, const void* data, std::size_t size) {
  unflushed_ = written_ = true;
  return ok(file_.write(offset, data, size));
}

Status PageFile::prepare(Header& header, std::vector<Page*>& pages, std::vector<std::uint8_t>& list,
                         bool isJoint) {
  if (refuses_) {
    return Status::pageFailed;
  }
  std::ranges::sort(pages, {}, &Page::number);
  const std::vector<Page*> fresh = takeFresh(pages, isJoint ? mostTogether : listPlaceSize);
  // Joint lists and those behind the pages don't reach back to each other.
  if ((isJoint != wasJoint() && !flushed()) || !grow(header[Header::pageCount], fresh) ||
      (!fresh.empty() && !flushed())) {
    repair();
    return Status::writeFailed;
  }
  header.set(Header::updateCount, countAfter(inFile_[Header::updateCount]));
  composeList(header, pages, list);
  return Status::ok;
}

Status PageFile::write(Header& header, std::vector<Page*>& pages) {
  std::vector<std::uint8_t>& list = listBuffer();
  if (const Status status = prepare(header, pages, list, false); status != Status::ok) {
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
  putOut(header, pages);
  return Status::ok;
}

Status PageFile::writeMarked(Header& header, std::vector<Page*>& pages) {
  const bool isMarked = setMark(markerValue);
  const Status status = isMarked ? write(header, pages) : Status::writeFailed;
  if (!setMark(0) || !isMarked) {
    repair();
  }
  return status;
}

bool PageFile::setMark(std::uint16_t value) {
  isMarked_ = true;
  const bool isSet = put(markerOffset, &value, sizeof value) && flush();
  isMarked_ = !isSet || value != 0;
  return isSet;
}

void PageFile::complete(const Header& header, const std::vector<Page*>& pages) noexcept {
  joint_ = header[Header::updateCount];
  putOut(header, pages);
}

// The operation is done; the rest can be made good from the list.
void PageFile::putOut(const Header& header, const std::vector<Page*>& pages) noexcept {
  inFile_ = header;
  if (!writeInPlace(pages) || !put(0, header.bytes, Header::size)) {
    repair();
  }
}

// New pages in great number go to their places at once: nothing names them before the list does.
std::vector<Page*> PageFile::takeFresh(std::vector<Page*>& sorted, std::size_t mostBytes) const {
  if (sorted.size() * pageSize <= mostBytes) {
    return {};
  }
  const auto first =
      std::ranges::lower_bound(sorted, inFile_[Header::nextFreshPage], {}, &Page::number);
  std::vector<Page*> fresh(first, sorted.end());
  sorted.erase(first, sorted.end());
  return fresh;
}

// Neighbours go out together. What was written in large pieces the system also reads faster.
bool PageFile::writeInPlace(const std::vector<Page*>& pages) {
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
bool PageFile::grow(std::uint32_t newCount, const std::vector<Page*>& fresh) {
  const std::uint32_t oldCount = inFile_[Header::pageCount];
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

bool PageFile::flushPlaces() noexcept {
  if (!flushed()) {
    repair();
  }
  return !refuses_;
}

// A failed write or flush may have cost pages of earlier operations that the system still held, so
// their lists are put in place once more. The list of the operation that failed is struck out.
void PageFile::repair() noexcept {
  refuses_ = true;  // and stays so when something fails
  (void)guarded([&] {
    if ((failedList_ != 0 && !strikeOut(file_, failedList_)) || !flush()) {
      return Status::writeFailed;
    }
    failedList_ = 0;
    refuses_ =
        !place(wasJoint() ? jointLists() : readLists(file_, inFile_)) || (isMarked_ && !setMark(0));
    return Status::ok;
  });
}

// Others may have gone on, or begun to put the failed list in place. Nobody else changes files that
// have joint lists.
void PageFile::mend(bool isAlone) {
  if (!isAlone && !wasJoint() && (refresh() || interruptedList())) {
    failedList_ = 0;
  }
  repair();
}

// If the number of pages is damaged, lists must not be written over pages in use or far behind the
// file, nor pages be cut off.
bool PageFile::accept(Header& header) const {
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
bool PageFile::place(const NewestImages& images) {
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
      !put(0, header.bytes, Header::size) || !flush()) {
    return false;
  }
  inFile_ = header;
  return true;
}

// ---- What others did

bool PageFile::refresh() {
  Header found;
  const FileError error = file_.read(0, found.bytes, Header::size);
  require(error != FileError::shortRead, Status::notARecordFile);
  require(ok(error), Status::lockFailed);
  const std::uint32_t count = found[Header::updateCount];
  if (count == inFile_[Header::updateCount] && count != 0) {
    return false;
  }
  require(accept(found), Status::notARecordFile);
  notInPlace_ = {};
  unflushed_ = true;  // whatever others have written
  inFile_ = found;
  return true;
}

bool PageFile::interruptedList() const {
  const Header& newest = header();
  ChangeList list;
  return readList(file_, newest[Header::pageCount], countAfter(newest[Header::updateCount]), list);
}

void PageFile::putInPlace(NewestImages joint) {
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
    // What was only begun, growth or a list, goes when the file is closed.
    std::uint64_t size = 0;
    written_ |= mayWrite && ok(file_.size(size)) && size > pageOffset(inFile_[Header::pageCount]);
  } else if (mayWrite) {
    require(place(images), Status::writeFailed);
  } else {
    notInPlace_ = std::move(images);
  }
}

Status PageFile::tidy() {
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

bool PageFile::interrupted() const {
  std::uint16_t mark = 0;
  return ok(file_.read(markerOffset, &mark, sizeof mark)) && mark == markerValue;
}

}  // namespace surveyjob::engine
