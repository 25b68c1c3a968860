// Making, opening and closing record files, and what keeps the processes that share one apart.
//
// They see each other only through locks on bytes of the file head that hold no data, and through
// the header's update count:
//
//   user slot s     held by its owner from open to close; names the owner of record locks
//   reader byte s   held by that process while it reads
//   all 161 reader bytes and the header's byte: held by the one who writes
//
// A reader waits for the header's byte before it takes its own, so that writers get their turn.
#include <algorithm>
#include <cstring>

#include "record_engine/open_file.h"

namespace surveyjob::engine {

using platform::Access;
using platform::Existing;
using platform::File;
using platform::FileError;
using platform::Share;

// ---- Brackets

void OpenFile::lock(std::uint64_t offset, std::uint64_t length) {
  require(file_.lock(offset, length) == FileError::none, Status::lockFailed);
}

void OpenFile::lockForReading() {
  for (;;) {
    if (file_.isLockedByOther(headerByte)) {
      lock(headerByte);
      (void)file_.unlock(headerByte);
    }
    lock(readerByte());
    if (dedicated_) {
      return;
    }
    pages_.refresh();
    if (!pages_.interruptedList()) {
      return;
    }
    // A writer died. What it left is put in place under its locks, then all begins anew.
    (void)file_.unlock(readerByte());
    lockForWriting();
    unlockAfterWriting();
  }
}

void OpenFile::lockForWriting() {
  if (readDepth_ != 0) {
    (void)file_.unlock(readerByte());  // else two readers that want to write wait for each other
  }
  lock(headerByte);
  if (pages_.securityLevel != 4) {
    lock(readerBytes, userSlots);
  }
  if (!dedicated_) {
    pages_.refresh();
    if (pages_.interruptedList()) {
      lock(readerBytes, userSlots);
      pages_.putInPlace();
    }
  }
}

void OpenFile::unlockAfterWriting() {
  if (readDepth_ != 0) {
    (void)file_.lock(readerByte());
    if (userSlot_ > 0) {
      (void)file_.unlock(readerBytes, static_cast<std::uint64_t>(userSlot_));
    }
    (void)file_.unlock(readerByte() + 1, headerByte - readerByte());
  } else {
    (void)file_.unlock(readerBytes, userSlots + 1);
  }
}

Status OpenFile::enterRead() {
  if (pages_.refuses()) {
    return Status::pageFailed;
  }
  if (readDepth_ == 0 && lockedBefore_.empty() && shared()) {
    auto body = [this] {
      lockForReading();
      return Status::ok;
    };
    if (const Status status = guarded(body); status != Status::ok) {
      (void)file_.unlock(readerBytes, userSlots + 1);
      return status;
    }
  }
  ++readDepth_;
  return Status::ok;
}

// A key type without a form lets the outermost operation answer so.
Status OpenFile::result(Status status) {
  if (rules_.formless && readDepth_ == 0 && lockedBefore_.empty()) {
    rules_.formless = false;
    return status == Status::ok ? Status::formless : status;
  }
  return status;
}

// Brackets that were entered before the file was closed and opened again have ended.
Status OpenFile::leaveRead(Status status) {
  if (readDepth_ == 0) {
    return Status::notOpen;
  }
  --readDepth_;
  if (readDepth_ == 0 && lockedBefore_.empty() && shared() &&
      file_.unlock(readerByte()) != FileError::none) {
    status = Status::lockFailed;
  }
  return result(status);
}

Status OpenFile::enterWrite() {
  if (readOnly_) {
    return Status::readOnly;
  }
  if (pages_.refuses()) {
    return Status::pageFailed;
  }
  const bool outermost = lockedBefore_.empty();
  auto body = [&] {
    lockedBefore_.reserve(lockedBefore_.size() + 1);
    if (outermost && shared()) {
      lockForWriting();
    }
    require(!outermost || pages_.securityLevel != 4 || !pages_.interrupted(),
            Status::interruptedWriter);
    pages_.begin();
    return Status::ok;
  };
  const Status status = guarded(body);
  if (status == Status::ok) {
    lockedBefore_.push_back(lockedRecord_);
  } else if (outermost && shared()) {
    unlockAfterWriting();
  }
  return status;
}

Status OpenFile::leaveWrite(Status status) {
  if (lockedBefore_.empty()) {
    return Status::notOpen;
  }
  const bool outermost = lockedBefore_.size() == 1;
  if (status != Status::ok) {
    pages_.takeBack();
  } else if (!outermost) {
    pages_.keep();
  } else {
    auto body = [this] {
      if (pages_.securityLevel == 4 && shared() && pages_.hasChanges()) {
        lock(readerBytes, userSlots);
      }
      return pages_.finish();
    };
    status = guarded(body);
    if (pages_.inOperation()) {
      pages_.takeBack();
    }
  }
  if (status != Status::ok) {
    lockedRecord_ = lockedBefore_.back();
  }
  lockedBefore_.pop_back();
  if (outermost && shared()) {
    unlockAfterWriting();
  }
  return result(status);
}

void OpenFile::completeEnd(bool hasList) noexcept {
  pages_.complete(hasList);
  lockedBefore_.pop_back();
  if (shared()) {
    unlockAfterWriting();
  }
  rules_.formless = false;
}

// ---- Opening

Status OpenFile::open(IDX_FILE& face, const std::string& path, char mode, int access,
                      std::span<const IDX_KEYDEF> keys) {
  if (face.open_) {
    (void)close(face);
  }
  face.path_ = path;
  face.systemError_ = FileError::none;
  face.currentRecord = IDX_NONE;
  face.presetRecord = IDX_NONE;
  face.lockNotRequired = false;
  if (mode == 'D' && access == 1) {
    mode = 'E';
  }
  // Where sharing is refused, or all user slots are taken, it may still work alone.
  Status status = Status::openFailed;
  for (const char tried : {mode, 'E'}) {
    auto file = std::make_unique<OpenFile>(face);
    status = file->openWith(path, tried, access, keys);
    if (status == Status::ok) {
      face.open_ = std::move(file);
      face.systemError_ = FileError::none;
      return status;
    }
    if (tried == 'E' || (status != Status::openFailed && status != Status::noUserSlot &&
                         status != Status::lockFailed)) {
      break;
    }
  }
  return status == Status::lockFailed ? Status::openFailed : status;
}

Status OpenFile::openWith(const std::string& path, char mode, int access,
                          std::span<const IDX_KEYDEF> keys) {
  mode_ = mode;
  readOnly_ = access == 1;
  dedicated_ = mode == 'D';
  pages_.alone = mode == 'E';
  pages_.securityLevel = mode == 'E' ? 3 : 1;
  const Share share = mode == 'E' ? Share::none : mode == 'S' ? Share::readWrite : Share::read;
  const FileError error = file_.open(path, readOnly_ ? Access::read : Access::readWrite, share);
  if (error != FileError::none) {
    face_.systemError_ = error;
    return Status::openFailed;
  }
  auto body = [&] {
    // Others may be writing, or may have died while writing: nothing is read before all is in
    // place.
    if (shared()) {
      lock(headerByte);
      lock(readerBytes, userSlots);
    }
    pages_.refresh();
    if (pages_.interrupted()) {
      return Status::interruptedWriter;
    }
    const Status status = rules_.adopt(keys, pages_.header);
    if (status != Status::ok) {
      return status;
    }
    pages_.putInPlace();
    if (shared()) {
      takeUserSlot();
    }
    return Status::ok;
  };
  const Status status = guarded(body);
  if (shared()) {
    (void)file_.unlock(readerBytes, userSlots + 1);
  }
  return status == Status::lockFailed && !shared() ? Status::pageFailed : status;
}

// The owner of a slot may have died and left locks of records. Who may not write cannot remove
// them, and takes another slot.
void OpenFile::takeUserSlot() {
  const auto locksOf = [this](int slot, auto body) {
    Spot spot = tree_.behind({lockIndex, Bound::beforeIndex});
    // One process has one lock; more are only found where a damaged file leads in a circle.
    for (int locks = 0; spot.isOf(lockIndex); ++locks) {
      require(locks < 100 * userSlots);
      std::uint8_t owner[2] = {};
      if (tree_.read(spot, owner, sizeof owner) == sizeof owner &&
          load<std::uint16_t>(owner) == slot) {
        body(spot);
      }
      spot = tree_.next(spot);
    }
  };
  for (int slot = 0; slot < userSlots; ++slot) {
    const std::uint64_t byte = userSlotBytes + static_cast<std::uint64_t>(slot);
    if (file_.isLockedByOther(byte) || file_.tryLock(byte) != FileError::none) {
      continue;
    }
    struct Lock {
      IDX_KEY key;
      std::uint32_t value;
    };
    std::vector<Lock> left;
    locksOf(slot, [&](Spot spot) {
      Cursor cursor;
      set(cursor, spot);
      left.push_back({cursor.key, cursor.value});
    });
    if (!left.empty() && readOnly_) {
      (void)file_.unlock(byte);
      continue;
    }
    if (!left.empty()) {
      pages_.begin();
      for (const Lock& lock : left) {
        tree_.remove(lockIndex, lock.key, lock.value);
      }
      const Status status = pages_.finish();
      require(status == Status::ok, status);
    }
    userSlot_ = slot;
    return;
  }
  throw Failure{Status::noUserSlot};
}

Status OpenFile::close(IDX_FILE& face) {
  if (!face.open_) {
    return Status::notOpen;
  }
  OpenFile& file = *face.open_;
  Status status = Status::ok;
  // Brackets of the caller that are still open end without effect.
  while (!file.lockedBefore_.empty()) {
    (void)file.leaveWrite(Status::notFound);
  }
  if (file.file_.access() == Access::readWrite) {
    file.readOnly_ = false;
    const Status released = file.releaseLock();
    status = file.writing([&] { return file.pages_.writeWaiting(); });
    if (status == Status::ok) {
      status = file.writing([&] { return file.pages_.tidy(); });
    }
    if (status == Status::ok) {
      status = released;
    }
  }
  face.open_ = nullptr;
  face.currentRecord = IDX_NONE;
  return status == Status::ok ? status : Status::pageFailed;
}

Status OpenFile::flush() {
  if (!lockedBefore_.empty()) {
    return Status::ok;  // the end of the bracket writes
  }
  return pages_.writeWaiting();
}

Status OpenFile::setSecurityLevel(int level) {
  if (level < 0 || level > 4) {
    return Status::notFound;
  }
  if (shared() && (level == 2 || level == 3)) {
    level = 1;
  }
  if (level != 0) {
    if (const Status status = flush(); status != Status::ok) {
      return status;
    }
  }
  pages_.securityLevel = level;
  return Status::ok;
}

Status OpenFile::setIndexTree(int index, int tree) {
  if (index < 1 || index > indexCount || tree < 1 || tree > indexCount) {
    return Status::outOfRange;
  }
  return writing([&] {
    tree_.setTree(index, tree);
    return Status::ok;
  });
}

// ---- Creating

namespace {

// The whole new file: header, an empty leaf for each tree, and pages in reserve.
std::vector<std::uint8_t> newFile(Header& header, std::span<const IDX_INDEXTREE> trees) {
  std::uint32_t fresh = 1;
  std::uint32_t count = 10;
  for (const IDX_INDEXTREE& tree : trees) {
    if (header.root(tree.tree) == 0) {
      header.setTree(tree.tree, fresh++, 1);
      if (count - fresh < 2) {
        count += 10;
      }
    }
    header.setTreeOf(tree.index, tree.tree);
  }
  header.set(Header::nextFreshPage, fresh);
  header.set(Header::pageCount, count);
  std::vector<std::uint8_t> bytes(pageOffset(count));
  std::memcpy(bytes.data(), header.bytes, Header::size);
  Page leaf;
  leaf.clear(0);
  for (std::uint32_t page = 0; page < fresh; ++page) {
    std::memcpy(bytes.data() + pageOffset(page), leaf.bytes, pageSize);
  }
  return bytes;
}

}  // namespace

Status OpenFile::create(IDX_FILE& face, const std::string& path, char mode, int variant,
                        std::span<const IDX_KEYDEF> keys, std::span<const IDX_INDEXTREE> trees,
                        std::span<const std::uint8_t> customBlock) {
  if (variant < 1 || variant > 3) {
    return Status::badVariant;
  }
  const auto isBad = [](const IDX_INDEXTREE& tree) {
    return tree.index < 1 || tree.index > indexCount || tree.tree < 1 || tree.tree > indexCount;
  };
  if (customBlock.size() > Header::customCapacity || std::ranges::any_of(trees, isBad)) {
    return Status::outOfRange;
  }
  Header header = Header::ofNewFile(variant);
  Status status = KeyRules::declare(keys, header);
  if (status == Status::ok) {
    status = KeyRules().adopt(keys, header);
  }
  if (status != Status::ok) {
    return status;
  }
  header.setCustomBlock(customBlock.data(), customBlock.size());
  if (face.open_) {
    (void)close(face);
  }
  face.path_ = path;
  face.systemError_ = makeFile(path, newFile(header, trees));
  switch (face.systemError_) {
    case FileError::none:
      return open(face, path, mode, 2, keys);
    case FileError::exists:
    case FileError::inUse:  // somebody else is just making it
      return Status::fileExists;
    default:
      return Status::writeFailed;
  }
}

// The file has a name of its own until it is complete: a half-made one could be neither opened nor
// created.
FileError OpenFile::makeFile(const std::string& path, const std::vector<std::uint8_t>& bytes) {
  if (platform::fileExists(path)) {
    return FileError::exists;
  }
  const std::string temporary = path + '~';
  File file;
  FileError error = file.create(temporary, Share::none, Existing::replace);
  if (error != FileError::none) {
    return error;
  }
  error = file.write(0, bytes.data(), bytes.size());
  if (error == FileError::none) {
    error = file.flush();
  }
  if (error == FileError::none) {
    error = file.rename(path, Existing::refuse);
    if (error == FileError::none) {
      error = platform::flushDirectory(platform::directoryOf(path));
      if (error == FileError::none) {
        return error;
      }
      (void)file.rename(temporary, Existing::replace);
    }
  }
  file.close();
  (void)platform::removeFile(temporary);
  return error;
}

}  // namespace surveyjob::engine
