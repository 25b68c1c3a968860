// Share modes are locks on four bytes far behind any data:
//
//   shareBytes + 0   held by who may write
//              + 1   held by everybody who has the file open
//              + 2   held by who forbids others to write
//              + 3   held by who forbids others to read
//
// Whoever opens the file looks for bytes that exclude its wish, and then takes its own, shared:
// always neighbours, so that one call does it.
#include "platform/file.h"

#include <fcntl.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "platform/process.h"
#include "platform/system.h"

namespace surveyjob::platform {

namespace {

// The four bytes end at 2^62 + 3, which still fits into a signed 64-bit off_t.
constexpr std::uint64_t shareBytes = std::uint64_t{1} << 62;
constexpr std::uint64_t writes = shareBytes;
constexpr std::uint64_t isOpenByte = shareBytes + 1;
constexpr std::uint64_t forbidsWriting = shareBytes + 2;
constexpr std::uint64_t forbidsReading = shareBytes + 3;

// The braces also set l_pid to 0, which the F_OFD commands demand. A length of 0 means everything
// from the offset on.
struct flock lockRequest(short type, std::uint64_t offset, std::uint64_t length) {
  struct flock request{};
  request.l_type = type;
  request.l_whence = SEEK_SET;
  request.l_start = static_cast<off_t>(offset);
  request.l_len = static_cast<off_t>(length);
  return request;
}

// Asks as if for an exclusive lock, because that one collides with shared locks as well. Locks of
// the same open file description don't count. If the system can't answer, the bytes are taken for
// locked.
bool isLocked(int descriptor, std::uint64_t offset, std::uint64_t length) {
  struct flock request = lockRequest(F_WRLCK, offset, length);
  return ::fcntl(descriptor, F_OFD_GETLK, &request) != 0 || request.l_type != F_UNLCK;
}

FileError setLock(int descriptor, int command, short type, std::uint64_t offset,
                  std::uint64_t length) {
  struct flock request = lockRequest(type, offset, length);
  int result;
  do {
    // A signal can interrupt the waiting form of the call, F_OFD_SETLKW; it is then simply made
    // again.
    result = ::fcntl(descriptor, command, &request);
  } while (result != 0 && errno == EINTR);
  // POSIX lets a system report a lock held by others as EACCES or as EAGAIN. EACCES has to be
  // caught here, since for other calls it means missing permission.
  return result == 0 ? FileError::none : errno == EACCES ? FileError::inUse : lastError();
}

/// Takes the share mode, or finds that somebody else's excludes it. Who writes and shares nothing
/// locks its bytes exclusively. Looking alone would not keep other machines out: some networks
/// don't show them shared locks.
FileError takeShare(int descriptor, Access access, Share share) {
  const bool writing = access == Access::readWrite;
  if (writing && share == Share::none) {
    // Locks all four bytes, forbidsReading - writes + 1 = 4. Every other share mode includes
    // isOpenByte, so anybody who has the file open makes this one call fail, and no look is needed
    // before it.
    return setLock(descriptor, F_OFD_SETLK, F_WRLCK, writes, forbidsReading - writes + 1);
  }
  bool excluded = false;
  switch (share) {
    case Share::none:
      // A reader who shares nothing tolerates nobody, whatever the others do with the file.
      excluded = isLocked(descriptor, isOpenByte, 1);
      break;
    case Share::read:
      // Who forbids writing must find no writer. Then the case below applies as well: the others
      // must not forbid what is wanted here.
      excluded = isLocked(descriptor, writes, 1);
      [[fallthrough]];
    case Share::readWrite:
      // Opening for writing includes reading, so a writer looks at both forbidding bytes, a reader
      // only at the last.
      excluded = excluded || (writing ? isLocked(descriptor, forbidsWriting, 2)
                                      : isLocked(descriptor, forbidsReading, 1));
      break;
  }
  if (excluded) {
    return FileError::inUse;
  }
  // Reading with Share::read takes bytes 1 to 2, writing with Share::read 0 to 2, and reading with
  // Share::none 1 to 3. The locks are shared, so openers whose wishes agree can hold the same
  // byte: two readers with Share::read both hold 1 and 2. A second writer with Share::read finds
  // byte 0 held and gets inUse.
  const std::uint64_t first = writing ? writes : isOpenByte;
  const std::uint64_t last = share == Share::none   ? forbidsReading
                             : share == Share::read ? forbidsWriting
                                                    : isOpenByte;
  return setLock(descriptor, F_OFD_SETLK, F_RDLCK, first, last - first + 1);
}

/// Moves all bytes: `move(done)` continues after `done` bytes and answers as the system does. When
/// it moves nothing, the reason is `atEnd`.
template <typename Move>
FileError transferAll(std::size_t size, std::size_t& done, FileError atEnd, Move move) {
  done = 0;
  // The system may move fewer bytes than asked for. Of 100 bytes with 60 moved, the next call gets
  // done = 60 and asks for the other 40. A size of 0 succeeds without any call.
  while (done < size) {
    const ssize_t moved = move(done);
    if (moved > 0) {
      // Counted at once, so that `done` is right even if a later call fails.
      done += static_cast<std::size_t>(moved);
    } else if (moved == 0) {
      // For a read this is the end of the file, for a write a medium that takes no more; hence the
      // caller chooses the error.
      return atEnd;
    } else if (errno != EINTR) {
      return lastError();
    }
  }
  return FileError::none;
}

/// Makes a transfer, `call(size, done)`, unless the hook lets it fail or shortens it.
template <typename Call>
FileError hookedTransfer(const FileEvent& event, std::size_t& done, Call call) {
  // Loaded once, so that before and after go to the same hook even if another one is installed
  // meanwhile.
  FileHook* hook = activeHook.load(std::memory_order_acquire);
  if (!hook) [[likely]] {
    return call(event.size, done);
  }
  const FileHook::Verdict verdict = hook->before(event);
  // The hook's error stands even when a part is transferred: with transferred = 10 of 100 bytes,
  // ten are really moved, `done` becomes 10 and the caller still gets the error. A larger number
  // than the size is cut to it.
  FileError result = verdict.error;
  if (result == FileError::none) {
    result = call(event.size, done);
  } else if (verdict.transferred > 0) {
    (void)call(verdict.transferred < event.size ? verdict.transferred : event.size, done);
  }
  hook->after(event, result, done);
  return result;
}

ssize_t writeThrough(int descriptor, const char* data, std::size_t size, std::uint64_t offset) {
  // iovec has no const variant; a write only reads from the memory.
  iovec part{const_cast<char*>(data), size};
  // RWF_DSYNC makes this single write return when its data is on the disk, without flushing what
  // else was written to the file.
  const ssize_t written = ::pwritev2(descriptor, &part, 1, static_cast<off_t>(offset), RWF_DSYNC);
  // EPERM: containers refuse the calls that they don't know.
  if (written >= 0 || (errno != EOPNOTSUPP && errno != ENOSYS && errno != EPERM)) {
    return written;
  }
  const ssize_t plain = ::pwrite(descriptor, data, size, static_cast<off_t>(offset));
  // When the flush fails the piece must not count as written, so -1 is returned with the errno of
  // fdatasync, and transferAll treats it like a failed write. Results of 0 and -1 pass through
  // unchanged.
  return plain > 0 && ::fdatasync(descriptor) != 0 ? -1 : plain;
}

}  // namespace

// Works because each share mode includes isOpenByte. The lock that belongs to the given descriptor
// itself is not seen.
bool isOpenElsewhere(int descriptor) {
  return isLocked(descriptor, isOpenByte, 1);
}

// The source is left with -1, so its destructor closes nothing. process_ is copied and not asked
// for anew: it names the process that opened the file, which close has to know.
File::File(File&& other) noexcept
    : descriptor_(std::exchange(other.descriptor_, -1)),
      process_(other.process_),
      access_(other.access_),
      path_(std::move(other.path_)) {}

File& File::operator=(File&& other) noexcept {
  // Without this test an assignment to itself would close the file.
  if (this != &other) {
    close();
    descriptor_ = std::exchange(other.descriptor_, -1);
    process_ = other.process_;
    access_ = other.access_;
    path_ = std::move(other.path_);
  }
  return *this;
}

FileError File::openShared(const std::string& path, int flags, Share share) {
  std::string name = path;  // now: without memory no file may be made
  for (;;) {
    const int descriptor = openDescriptor(path, flags);
    if (descriptor < 0) {
      return lastError();
    }
    // Remembered in access_, since lock and tryLock choose the kind of lock by it.
    const Access access = (flags & O_RDWR) != 0 ? Access::readWrite : Access::read;
    struct stat file{};
    FileError result = FileError::none;
    bool named = true;
    if (::fstat(descriptor, &file) != 0) {
      result = lastError();
    } else if (!S_ISREG(file.st_mode)) {
      // Other things than regular files, such as directories, are refused as if permission were
      // missing.
      result = FileError::accessDenied;
    } else if (!enterFile(descriptor)) {
      result = lastError();
    } else if ((named = isNamed(path, file))) {
      // Looking for excluding bytes and taking one's own are separate calls. Without enterFile
      // around them, two openers could both look before either has locked, and both succeed.
      result = takeShare(descriptor, access, share);
    }
    leaveFile(descriptor);
    if (named && result == FileError::none) {
      // Only now does the File own the descriptor. On all other ways it stays closed, and the
      // descriptor is closed below.
      hold(descriptor);
      access_ = access;
      path_ = std::move(name);
      return result;
    }
    ::close(descriptor);
    if (named) {
      return result;
    }
    // Somebody has removed or replaced the file since it was opened: the name decides.
  }
}

FileError File::create(const std::string& path, Share share, Existing existing) {
  close();
  return hooked({.call = FileCall::create, .path = path}, [&] {
    // O_EXCL makes the file or fails in one step. Somebody else may take the name between the
    // removal and the next attempt, so this goes round until one attempt decides.
    for (;;) {
      const FileError result = openShared(path, O_RDWR | O_CREAT | O_EXCL, share);
      if (result != FileError::exists || existing == Existing::refuse) {
        return result;
      }
      const FileError removed = removeFile(path);
      // notFound is no failure here: the name is free, whoever removed the file.
      if (removed != FileError::none && removed != FileError::notFound) {
        return removed;
      }
    }
  });
}

FileError File::open(const std::string& path, Access access, Share share) {
  // What was open before is closed first and stays closed, even if opening the new file fails.
  close();
  return hooked({.call = FileCall::open, .path = path}, [&] {
    return openShared(path, access == Access::readWrite ? O_RDWR : O_RDONLY, share);
  });
}

// Leaves access_ alone. A Claim holds a directory this way with the default Access::read, so its
// tryLock asks for a shared lock, the only kind that a read-only descriptor allows.
void File::hold(int descriptor) {
  descriptor_ = descriptor;
  process_ = currentProcessId();
}

// In a forked process the file stays open, and with it the locks, unless they are given back.
void File::close() noexcept {
  if (descriptor_ >= 0) {
    // Parent and child share one open file description and its locks. A child that unlocked here
    // would take the locks away from the parent, so it only closes its own descriptor.
    if (process_ == currentProcessId()) {
      (void)setLock(descriptor_, F_OFD_SETLK, F_UNLCK, 0, 0);
    }
    ::close(descriptor_);
    descriptor_ = -1;
  }
}

FileError File::read(std::uint64_t offset, void* data, std::size_t size,
                     std::size_t* transferred) const {
  std::size_t done = 0;
  const FileError result = hookedTransfer(
      {.call = FileCall::read, .path = path_, .offset = offset, .size = size}, done,
      [&](std::size_t wanted, std::size_t& moved) {
        return transferAll(wanted, moved, FileError::shortRead, [&](std::size_t from) {
          // pread takes the offset as an argument and moves no file position, so threads can read
          // through one File at the same time.
          return ::pread(descriptor_, static_cast<char*>(data) + from, wanted - from,
                         static_cast<off_t>(offset + from));
        });
      });
  // Set on errors too, not only on shortRead.
  if (transferred) {
    *transferred = done;
  }
  return result;
}

FileError File::write(std::uint64_t offset, const void* data, std::size_t size) {
  std::size_t done = 0;
  return hookedTransfer(
      {.call = FileCall::write, .path = path_, .offset = offset, .size = size, .data = data}, done,
      [&](std::size_t wanted, std::size_t& moved) {
        return transferAll(wanted, moved, FileError::diskFull, [&](std::size_t from) {
          return ::pwrite(descriptor_, static_cast<const char*>(data) + from, wanted - from,
                          static_cast<off_t>(offset + from));
        });
      });
}

FileError File::writeFlushed(std::uint64_t offset, const void* data, std::size_t size) {
  std::size_t done = 0;
  return hookedTransfer(
      {.call = FileCall::writeFlushed, .path = path_, .offset = offset, .size = size, .data = data},
      done, [&](std::size_t wanted, std::size_t& moved) {
        return transferAll(wanted, moved, FileError::diskFull, [&](std::size_t from) {
          // Flushes each piece by itself, so a write that the system splits is complete on the
          // disk when the last piece returns.
          return writeThrough(descriptor_, static_cast<const char*>(data) + from, wanted - from,
                              offset + from);
        });
      });
}

FileError File::flush() {
  // fdatasync includes a changed file size, as it is needed to read the data back, but not the
  // file's name in its directory.
  return hooked({.call = FileCall::flush, .path = path_},
                [&] { return ::fdatasync(descriptor_) == 0 ? FileError::none : lastError(); });
}

FileError File::size(std::uint64_t& size) const {
  struct stat file{};
  if (::fstat(descriptor_, &file) != 0) {
    return lastError();
  }
  // On an error the caller's variable keeps its old value.
  size = static_cast<std::uint64_t>(file.st_size);
  return FileError::none;
}

FileError File::setSize(std::uint64_t size) {
  // The event carries the new size in its offset field.
  return hooked({.call = FileCall::setSize, .path = path_, .offset = size}, [&] {
    return ::ftruncate(descriptor_, static_cast<off_t>(size)) == 0 ? FileError::none : lastError();
  });
}

FileError File::lock(std::uint64_t offset, std::uint64_t length) {
  // The system refuses an exclusive lock on a descriptor that is not open for writing, hence the
  // choice by access_.
  return setLock(descriptor_, F_OFD_SETLKW, access_ == Access::read ? F_RDLCK : F_WRLCK, offset,
                 length);
}

FileError File::tryLock(std::uint64_t offset, std::uint64_t length) {
  return setLock(descriptor_, F_OFD_SETLK, access_ == Access::read ? F_RDLCK : F_WRLCK, offset,
                 length);
}

FileError File::unlock(std::uint64_t offset, std::uint64_t length) {
  // Succeeds also for bytes that were not locked. Offsets from shareBytes on must stay out of it,
  // or the share mode would be given up while the file is open.
  return setLock(descriptor_, F_OFD_SETLK, F_UNLCK, offset, length);
}

bool File::isLockedByOther(std::uint64_t offset, std::uint64_t length) const {
  // Also true when the system can't tell, so Claim::take then gives its byte back and answers
  // inUse.
  return isLocked(descriptor_, offset, length);
}

FileError File::rename(const std::string& newPath, Existing existing) {
  // Copied before anything happens: if memory runs out, the file still has its old name. After the
  // renaming only a move is left, which can't fail, so path_ and the real name stay in step.
  std::string name = newPath;
  if (!enterFile(descriptor_)) {
    return lastError();
  }
  const FileError result = renameEntered(descriptor_, path_, newPath, existing);
  leaveFile(descriptor_);
  if (result == FileError::none) {
    path_ = std::move(name);
  }
  return result;
}

}  // namespace surveyjob::platform
