/*
 * Writes the changes of several files as one checksummed entry of a log, and puts them in place
 * from there when a file could not take them or a process died. keep gathers the lists of the
 * brackets and hands them to write, which appends behind end_; settle flushes the files and lets
 * the log begin anew. In the other direction read turns the log into lists and whole files, which
 * remove, recover, mend and show put in place. A failed write leaves isInDoubt_ set until its
 * beginning has been struck out, and until then nothing more is written.
 */
#include "record_engine/commit_file.h"

#include <algorithm>
#include <cstring>

#include "record_engine/bytes.h"
#include "record_engine/open_file.h"

using namespace surveyjob::engine;
using surveyjob::platform::Access;
using surveyjob::platform::Existing;
using surveyjob::platform::File;
using surveyjob::platform::FileError;
using surveyjob::platform::Share;

namespace {

constexpr char mark[9] = "SJ joint";
constexpr std::size_t headSize = 32;
constexpr std::size_t nameSize = 8;
constexpr std::uint64_t usualSize = std::uint64_t{1} << 20;

// These values stand in the file, so their order must not change.
enum Kind : std::uint64_t { listOfPages, wholeFile };

bool ok(FileError error) {
  return error == FileError::none;
}

// The path needs a dot, since substr throws when rfind finds none.
std::string extensionOf(const std::string& path) {
  return path.substr(path.rfind('.'));
}

// For what was left behind.
void require(FileError error) {
  switch (error) {
    case FileError::none:
      return;
    case FileError::inUse:
      throw Failure{Status::lockedByOther};
    case FileError::accessDenied:
    case FileError::readOnlyMedium:
      throw Failure{Status::readOnly};
    default:
      throw Failure{Status::writeFailed};
  }
}

// Appends a head of 32 bytes and the content, filled up with zeros to a multiple of 32: 70 bytes
// take 32 + 96 = 128. The head has room for 8 bytes of the extension, its dot included, so a
// longer one would be cut. The pointer may be null only with size 0.
void addPart(std::vector<std::uint8_t>& entry, const std::string& extension, Kind kind,
             const void* bytes, std::size_t size) {
  const std::size_t at = entry.size();
  entry.resize(at + headSize + (size + headSize - 1) / headSize * headSize);
  std::memcpy(entry.data() + at, extension.data(), std::min(extension.size(), nameSize));
  store<std::uint64_t>(entry.data() + at + 8, size);
  store<std::uint64_t>(entry.data() + at + 16, kind);
  if (size != 0) {
    std::memcpy(entry.data() + at + headSize, bytes, size);
  }
}

// Puts lists in place in a closed file, if it needs them.
void finishFile(const std::string& path, NewestImages lists) {
  // Opening without sharing makes a file that is in use elsewhere fail here as lockedByOther,
  // before anything of it is changed.
  File file;
  const FileError opened = file.open(path, Access::readWrite, Share::none);
  if (opened == FileError::notFound) {
    return;  // removed since
  }
  require(opened);
  PageFile pages(file);
  const auto look = [&] {
    (void)pages.refresh();
    return Status::ok;
  };
  // A damaged file keeps the others from being changed, not from being read.
  require(guarded(look) == Status::ok, Status::writeFailed);
  pages.putInPlace(std::move(lists));
  require(pages.tidy() == Status::ok, Status::writeFailed);
}

}  // namespace

// ---- Operations

Status IDX_COMMITFILE::keep(std::span<IDX_BRACKET* const> brackets, bool mayWait,
                            const Whole* whole) {
  // Up to the write everything can fail, after it nothing.
  std::vector<PageFile*> changed;
  const Status status = guarded([&] {
    std::vector<std::uint8_t> entry(headSize);
    std::vector<std::uint8_t> list;
    changed.reserve(brackets.size());
    // Room is made now so that push_back behind the write needs no memory and cannot throw.
    users_.reserve(users_.size() + brackets.size());
    for (IDX_BRACKET* bracket : brackets) {
      OpenFile& file = bracket->file();
      if (const Status prepared = file.pages().prepare(mayWait, list); prepared != Status::ok) {
        return prepared;
      }
      if (!list.empty()) {
        const std::string& path = bracket->file_->path();
        addPart(entry, extensionOf(path), listOfPages, list.data(), list.size());
        // Lets the page file fetch its lists from this log later. The function holds this object's
        // address, so the object must outlive its use.
        file.pageFile().jointLists = [this, path] { return imagesOf(path); };
        changed.push_back(&file.pageFile());
      }
    }
    if (whole) {
      addPart(entry, whole->extension, wholeFile, whole->bytes.data(), whole->bytes.size());
    }
    // An entry that is still only its head means that no bracket changed anything, and the log is
    // neither made nor written.
    return entry.size() == headSize || write(entry) ? Status::ok : Status::writeFailed;
  });
  if (status != Status::ok) {
    return status;
  }
  // From here on the operation counts as kept. The whole file is still to be written by the
  // caller, and until tellWritten the log may not begin anew.
  needsWhole_ |= whole != nullptr;
  // The files are noted only after the write, because write may call settle, which empties users_.
  // Each is noted once, so that settle flushes it once.
  for (PageFile* file : changed) {
    if (std::ranges::find(users_, file) == users_.end()) {
      users_.push_back(file);
    }
  }
  for (IDX_BRACKET* bracket : brackets) {
    bracket->complete(std::ranges::find(changed, &bracket->file().pageFile()) != changed.end());
  }
  return Status::ok;
}

// Somebody else may write it from now on, so it must not come back from here.
void IDX_COMMITFILE::tellWritten(const Whole& whole) {
  // Cleared before the write, so that a settle within it may already begin the log anew.
  needsWhole_ = false;
  (void)guarded([&] {
    std::vector<std::uint8_t> entry(headSize);
    // A part of size 0 makes read drop the older content of this extension.
    addPart(entry, whole.extension, wholeFile, nullptr, 0);
    return write(entry) ? Status::ok : Status::writeFailed;
  });
}

Status IDX_COMMITFILE::mend(const std::string& path) {
  return guarded([&] {
    // Only needed after a flush of places has failed. The file must be closed by then, since
    // finishFile opens it without sharing.
    if (isNeeded_) {
      finishFile(path, imagesOf(path));
    }
    return Status::ok;
  });
}

FileError IDX_COMMITFILE::open() {
  if (file_.isOpen()) {
    return FileError::none;
  }
  // A log that begins with the mark may hold operations of another program, so it is left as it is
  // and reported.
  File left;
  char begin[8];
  if (ok(left.open(path_, Access::read, Share::none)) && ok(left.read(0, begin, sizeof begin)) &&
      std::memcmp(begin, mark, sizeof begin) == 0) {
    return FileError::exists;
  }
  // Our own handle must be gone before the file is created without sharing.
  left.close();
  // Writing the first 1,048,576 bytes in advance means that entries within them later overwrite
  // what is there and don't make the file grow.
  const std::vector<std::uint8_t> zeros(usualSize);
  FileError error = file_.create(path_, Share::none, Existing::replace);
  if (!ok(error)) {
    return error;
  }
  error = file_.write(0, zeros.data(), zeros.size());
  if (ok(error)) {
    error = file_.flush();
  }
  if (ok(error)) {
    error = surveyjob::platform::flushDirectory(surveyjob::platform::directoryOf(path_));
  }
  if (!ok(error)) {
    file_.close();
    (void)surveyjob::platform::removeFile(path_);
    return error;
  }
  end_ = 0;
  // The mark fills the upper 32 bits and the entries count in the lower ones: with mark 5 the
  // first entry has the number 5 * 2^32 + 1.
  number_ = makeMark_ ? std::uint64_t{makeMark_()} << 32 : 0;
  return error;
}

bool IDX_COMMITFILE::write(std::vector<std::uint8_t>& entry) {
  // An entry in doubt begins at end_, just where the new one will go. It has to be struck out
  // first.
  if (!ok(open()) || !strikeOut()) {
    return false;
  }
  // With end_ at 1,048,000, an entry of 1,056 bytes would pass 1,048,576, so the log is settled
  // first. If settle cannot begin anew, the entry is appended all the same and the file grows; an
  // oversized entry at position 0 is written as it is.
  if (end_ + entry.size() > usualSize && end_ != 0) {
    settle();
  }
  std::memcpy(entry.data(), mark, 8);
  store<std::uint64_t>(entry.data() + 8, 0);
  store<std::uint64_t>(entry.data() + 16, number_ + 1);
  store<std::uint64_t>(entry.data() + 24, entry.size());
  // Comes last, since it covers the whole entry with its number and length, and with this field 0.
  store(entry.data() + 8, checksum(entry));
  if (!ok(file_.writeFlushed(end_, entry.data(), entry.size()))) {
    // end_ and number_ stay as they were, so strikeOut finds the beginning of the failed entry and
    // the next one takes its number.
    isInDoubt_ = true;  // the disk may have all of it
    (void)strikeOut();
    return false;
  }
  ++number_;
  end_ += entry.size();
  return true;
}

// True when nothing is in doubt. The doubt ends only when the zeros have been flushed, since
// before that a power cut could bring the entry back.
bool IDX_COMMITFILE::strikeOut() {
  if (isInDoubt_ && surveyjob::engine::strikeOut(file_, end_) && ok(file_.flush())) {
    isInDoubt_ = false;
  }
  return !isInDoubt_;
}

void IDX_COMMITFILE::settle() {
  for (PageFile* file : users_) {
    // Every file is flushed, also after one has failed. Once set, isNeeded_ is not cleared again,
    // so the log keeps its entries from then on.
    isNeeded_ |= !file->flushPlaces();
  }
  users_.clear();
  if (!isNeeded_ && !needsWhole_ && !isInDoubt_) {
    if (end_ > usualSize) {
      (void)file_.setSize(usualSize);
    }
    // Old entries stay behind the new ones, but their numbers end the reading: if entry 6
    // overwrites entry 1 and is as long, entry 2 follows where 7 is expected.
    end_ = 0;
  }
}

bool IDX_COMMITFILE::remove() {
  // Without an open log the answer depends on whether a file of this name is there; one that is
  // stays for recover.
  if (!file_.isOpen()) {
    return !surveyjob::platform::fileExists(path_);
  }
  settle();
  const Status placed = guarded([&] {
    // By now the file of this name may be what another program has left, which had the medium.
    if (!file_.isKnown()) {
      require(file_.open(path_, Access::readWrite, Share::none));
      // Compares the mark in the file with the upper half of number_, so that another program's
      // log is not struck out.
      require(read(file_).mark == number_ >> 32, Status::writeFailed);
    }
    require(strikeOut(), Status::writeFailed);
    if (isNeeded_ || needsWhole_) {
      // Without its medium none of the files would be found, and nothing put in place.
      require(surveyjob::platform::fileExists(path_), Status::writeFailed);
      putInPlace(path_, read(file_));
    }
    // The name may come back after a power cut, but then it means nothing any more.
    require(surveyjob::engine::strikeOut(file_, 0) && ok(file_.flush()), Status::writeFailed);
    return Status::ok;
  });
  // After a failure the log is closed but keeps its name, and recover can finish the work.
  file_.close();
  if (placed == Status::ok) {
    (void)surveyjob::platform::removeFile(path_);
  }
  return placed == Status::ok;
}

// ---- What was left behind

IDX_COMMITFILE::Content IDX_COMMITFILE::read(const File& log) {
  Content content;
  std::uint64_t size = 0;
  require(ok(log.size(size)), Status::pageFailed);
  std::uint64_t number = 0;
  // Reading ends quietly at the first head or checksum that doesn't fit, because that is how the
  // end of the log looks. A read that fails raises instead, as entries might be lost unnoticed.
  // The first entry may have any number; each further one must be one higher.
  for (std::uint64_t at = 0; at + headSize <= size;) {
    std::uint8_t head[headSize];
    require(ok(log.read(at, head, sizeof head)), Status::pageFailed);
    const auto length = load<std::uint64_t>(head + 24);
    if (std::memcmp(head, mark, 8) != 0 || length > size - at || length < headSize ||
        length % headSize != 0 || (number != 0 && load<std::uint64_t>(head + 16) != number + 1)) {
      break;
    }
    std::vector<std::uint8_t> entry(length);
    require(ok(log.read(at, entry.data(), length)), Status::pageFailed);
    const auto sum = load<std::uint64_t>(entry.data() + 8);
    store<std::uint64_t>(entry.data() + 8, 0);
    if (sum != checksum(entry)) {
      break;
    }
    number = load<std::uint64_t>(head + 16);
    content.mark = static_cast<std::uint32_t>(number >> 32);
    at += length;
    for (std::size_t i = headSize; i < length;) {
      const auto* name = reinterpret_cast<const char*>(entry.data() + i);
      const std::string extension(name, strnlen(name, nameSize));
      const auto partSize = load<std::uint64_t>(entry.data() + i + 8);
      const auto kind = load<std::uint64_t>(entry.data() + i + 16);
      i += headSize;
      // The checksum was right, so a part that makes no sense here is no end of the log but
      // damage, and raises. Without a slash the extension can't lead putInPlace into another
      // folder.
      require(partSize <= length - i && extension.find('/') == std::string::npos,
              Status::pageFailed);
      const std::uint8_t* bytes = entry.data() + i;
      if (kind == wholeFile) {  // empty: it has been written
        content.wholes.erase(extension);
        if (partSize != 0) {
          content.wholes[extension].assign(bytes, bytes + partSize);
        }
      } else {
        ChangeList list;
        list.bytes.assign(bytes, bytes + partSize);
        require(list.accept(), Status::pageFailed);
        // Entries are read oldest first, so the newest list ends up last, as newestOf expects.
        content.lists[extension].push_back(std::move(list));
      }
      i += (partSize + headSize - 1) / headSize * headSize;
    }
  }
  return content;
}

// What has failed must not come back from here.
NewestImages IDX_COMMITFILE::imagesOf(const std::string& path) {
  // An entry in doubt may be whole on the disk, and read would take it for a kept one.
  require(strikeOut(), Status::writeFailed);
  return newestOf(read(file_).lists[extensionOf(path)]);
}

Status IDX_COMMITFILE::recover(const std::string& path, const AcceptsMark& accepts) {
  return guarded([&] {
    File log;
    FileError opened = log.open(path, Access::readWrite, Share::none);
    if (opened == FileError::notFound) {
      return Status::ok;
    }
    const bool isReadOnly =
        opened == FileError::accessDenied || opened == FileError::readOnlyMedium;
    // Reading is still worthwhile: an empty log needs nothing done, and only one with content
    // makes the answer readOnly.
    if (isReadOnly) {
      opened = log.open(path, Access::read, Share::none);
    }
    require(opened);
    Content content = read(log);
    if (accepts && !accepts(content.mark)) {
      content = {};
    }
    if (isReadOnly) {
      return content.lists.empty() && content.wholes.empty() ? Status::ok : Status::readOnly;
    }
    // A dead process may have left it in the system's memory only. If the power failed behind the
    // first of the files, the others would miss what that one has.
    require(ok(log.flush()), Status::writeFailed);
    // The log is struck out only after everything is in place. A failure before that raises and
    // leaves the entries, so that recover can run again.
    putInPlace(path, std::move(content));
    require(surveyjob::engine::strikeOut(log, 0) && ok(log.flush()), Status::writeFailed);
    log.close();
    (void)surveyjob::platform::removeFile(path);
    return Status::ok;
  });
}

void IDX_COMMITFILE::putInPlace(const std::string& path, Content content) {
  // For a log a/job.x and the extension .y the file is a/job.y. Lists go first, then whole files,
  // which replace the old content completely.
  const std::string name = path.substr(0, path.rfind('.'));
  for (auto& [extension, lists] : content.lists) {
    finishFile(name + extension, newestOf(lists));
  }
  for (const auto& [extension, bytes] : content.wholes) {
    if (surveyjob::platform::fileExists(name + extension)) {  // not removed since
      require(surveyjob::platform::writeFile(name + extension, bytes.data(), bytes.size()));
      require(surveyjob::platform::flushDirectory(surveyjob::platform::directoryOf(path)));
    }
  }
}

Status IDX_COMMITFILE::show(const std::string& path, IDX_FILE& file) {
  return guarded([&] {
    File log;
    // Shares reading and writing, so that it opens beside others that allow it. The log itself is
    // not changed, and without one the file is shown as it is.
    const FileError opened = log.open(path, Access::read, Share::readWrite);
    if (opened != FileError::notFound) {
      require(opened);
      OpenFile::of(file)->pages().putInPlace(newestOf(read(log).lists[extensionOf(file.path())]));
    }
    return Status::ok;
  });
}
