/*
 * Turns errno into FileError and guards named files with an flock on an open descriptor.
 * EnteredFile::enter opens the file, locks it and then checks that the path still leads to it;
 * renameFile and removeFile do this before they touch the name. Regular files on network file
 * systems get no such lock, so entering them succeeds without one.
 */
#include "platform/system.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>

namespace surveyjob::platform {

std::atomic<FileHook*> activeHook{nullptr};

FileHook* setFileHook(FileHook* hook) {
  return activeHook.exchange(hook);
}

FileError lastError() {
  switch (errno) {
    case ENOENT:
    case ENOTDIR:
      return FileError::notFound;
    case EEXIST:
      return FileError::exists;
    case EACCES:
    case EPERM:
    case EISDIR:
      return FileError::accessDenied;
    case EROFS:
      return FileError::readOnlyMedium;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return FileError::diskFull;
    case EMFILE:
    case ENFILE:
      return FileError::tooManyOpen;
    case EAGAIN:
    case EBUSY:
    case ETXTBSY:
      return FileError::inUse;
    default:
      return FileError::failed;
  }
}

int openDescriptor(const std::string& path, int flags) {
  // O_NONBLOCK keeps the open from waiting at a named pipe until somebody opens its other end.
  const int descriptor = ::open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK | O_NOCTTY, 0666);
  if (descriptor < 0 || descriptor > STDERR_FILENO) {
    return descriptor;
  }
  // As descriptor 0 to 2 the file would stand in for a standard stream and could receive what the
  // process prints, so it moves to 3 or above.
  const int higher = ::fcntl(descriptor, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
  ::close(descriptor);
  return higher;
}

bool isOnNetwork(int descriptor) {
  struct statfs system{};
  if (::fstatfs(descriptor, &system) != 0) {
    return false;
  }
  const auto type = static_cast<std::uint32_t>(system.f_type);
  struct stat file{};
  return (type == NFS_SUPER_MAGIC || type == CIFS_SUPER_MAGIC || type == SMB2_SUPER_MAGIC) &&
         ::fstat(descriptor, &file) == 0 && S_ISREG(file.st_mode);
}

bool enterFile(int descriptor, bool wait) {
  if (isOnNetwork(descriptor)) {
    return true;
  }
  int result;
  do {
    // Without `wait` a lock held elsewhere fails at once with EWOULDBLOCK, which lastError reports
    // as inUse; renameEntered then leaves its own file and tries again.
    result = ::flock(descriptor, wait ? LOCK_EX : LOCK_EX | LOCK_NB);
  } while (result != 0 && errno == EINTR);
  return result == 0;
}

void leaveFile(int descriptor) {
  if (!isOnNetwork(descriptor)) {
    ::flock(descriptor, LOCK_UN);
  }
}

bool isNamed(const std::string& path, const struct stat& file) {
  struct stat named{};
  // Device and inode together identify a file, whichever of its names or links leads there.
  return ::stat(path.c_str(), &named) == 0 && named.st_dev == file.st_dev &&
         named.st_ino == file.st_ino;
}

FileError EnteredFile::enter(const std::string& path, bool wait) {
  for (;;) {
    descriptor_ = openDescriptor(path, O_RDONLY);
    struct stat file{};
    if (descriptor_ < 0 || ::fstat(descriptor_, &file) != 0) {
      return lastError();
    }
    if (!S_ISREG(file.st_mode)) {
      return FileError::accessDenied;
    }
    if (!enterFile(descriptor_, wait)) {
      return lastError();
    }
    if (isNamed(path, file)) {
      return FileError::none;
    }
    leave();  // renamed or removed in the meantime
  }
}

void EnteredFile::leave() {
  if (descriptor_ >= 0) {
    ::close(descriptor_);
    descriptor_ = -1;
  }
}

}  // namespace surveyjob::platform
