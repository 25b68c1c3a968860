// What keeps the processes that share a record file apart.
//
// They see each other only through locks on bytes of the file head that hold no data, and through
// the header's update count:
//
//   user slot s     held by its owner from open to close; names the owner of record locks
//   reader byte s   held by that process while it reads
//   all 161 reader bytes and the header's byte: held by the one who writes; at security level 4 the
//                   readers' only while it changes the file
//
// A reader waits for the header's byte before it takes its own, so that writers get their turn.
#include "record_engine/open_file.h"

namespace surveyjob::engine {

using platform::FileError;

// ---- Brackets

void OpenFile::lock(std::uint64_t offset, std::uint64_t length) {
  require(file_.lock(offset, length) == FileError::none, Status::lockFailed);
}

void OpenFile::lockOutOthers() {
  lock(headerByte);
  lock(readerBytes, userSlots);
}

void OpenFile::lockForReading() {
  for (;;) {
    if (file_.isLockedByOther(headerByte)) {
      lock(headerByte);
      (void)file_.unlock(headerByte);
    }
    lock(readerByte());
    pages_.refresh();
    if (!pageFile_.interruptedList()) {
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
  if (pages_.securityLevel == 4) {
    lock(headerByte);  // who reads may go on until something is written
  } else {
    lockOutOthers();
  }
  pages_.refresh();
  if (pageFile_.interruptedList()) {
    lockOutOthers();
    pages_.putInPlace();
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

bool OpenFile::mended() {
  if (isOutside()) {
    (void)guarded([this] {
      if (shared()) {
        lockOutOthers();
      }
      pageFile_.mend(!shared());
      return Status::ok;
    });
    if (shared()) {
      pages_.reload();
      unlockAfterWriting();
    }
  }
  return !pageFile_.refuses();
}

Status OpenFile::beginReading() {
  const Status status = guarded([this] {
    lockForReading();
    return Status::ok;
  });
  if (status != Status::ok) {
    (void)file_.unlock(readerBytes, userSlots + 1);
  }
  return status;
}

bool OpenFile::endReading() {
  return file_.unlock(readerByte()) == FileError::none;
}

// A key type without a form lets the outermost operation answer so.
Status OpenFile::resultOfFormless(Status status) {
  if (!isOutside()) {
    return status;
  }
  rules_.formless = false;
  return status == Status::ok ? Status::formless : status;
}

Status OpenFile::enterWrite() {
  if (readOnly_) {
    return Status::readOnly;
  }
  if (pageFile_.refuses() && !mended()) {
    return Status::pageFailed;
  }
  const bool outermost = lockedBefore_.empty();
  auto body = [&] {
    lockedBefore_.reserve(lockedBefore_.size() + 1);
    if (outermost && shared()) {
      lockForWriting();
    }
    require(!outermost || pages_.securityLevel != 4 || !pageFile_.interrupted(),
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
    status = guarded([this] {
      if (pages_.securityLevel == 4 && shared() && pages_.hasChanges()) {
        lockOutOthers();
      }
      return pages_.finish();
    });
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

// ---- User slots

// The owner of a slot may have died and left locks of records. Who may not write cannot remove
// them, and takes another slot.
void OpenFile::takeUserSlot() {
  for (int slot = 0; slot < userSlots; ++slot) {
    const std::uint64_t byte = userSlotBytes + static_cast<std::uint64_t>(slot);
    if (file_.isLockedByOther(byte) || file_.tryLock(byte) != FileError::none) {
      continue;
    }
    std::vector<Cursor> left;
    Spot spot = tree_.behind({lockIndex, Bound::beforeIndex});
    // One process has one lock; more are only found where a damaged file leads in a circle.
    for (int locks = 0; spot.isOf(lockIndex); ++locks) {
      require(locks < 100 * userSlots);
      std::uint8_t owner[2] = {};
      if (tree_.read(spot, owner, sizeof owner) == sizeof owner &&
          load<std::uint16_t>(owner) == slot) {
        set(left.emplace_back(), spot);
      }
      spot = tree_.next(spot);
    }
    if (!left.empty() && readOnly_) {
      (void)file_.unlock(byte);
      continue;
    }
    if (!left.empty()) {
      pages_.begin();
      for (const Cursor& lock : left) {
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

}  // namespace surveyjob::engine
