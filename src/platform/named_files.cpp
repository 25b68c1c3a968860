// Files by name: removing, renaming, linking and copying them. A file that somebody has open keeps
// its name.
#include <fcntl.h>
#include <sched.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <memory>

#include "platform/file.h"
#include "platform/process.h"
#include "platform/system.h"

namespace surveyjob::platform {

namespace {

/// Renames when the new name is free, in one step where the file system can.
int renameToFreeName(const std::string& from, const std::string& to) {
  const int result = ::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE);
  if (result == 0 || (errno != EINVAL && errno != ENOSYS)) {
    return result;
  }
  if (::link(from.c_str(), to.c_str()) == 0) {
    return ::unlink(from.c_str());
  }
  // Some drivers of memory cards know no second names either.
  struct stat other{};
  if (errno == EEXIST || ::lstat(to.c_str(), &other) == 0) {
    errno = EEXIST;
    return -1;
  }
  return errno == ENOENT ? ::rename(from.c_str(), to.c_str()) : -1;
}

/// A Windows share removes a file that is open instead of replacing it, and takes the new one only
/// when that is closed. Nor does it show who reads a file, except to those who want it alone.
FileError replaceOnNetwork(const std::string& from, const std::string& to) {
  File alone;
  if (alone.open(to, Access::readWrite, Share::none) == FileError::inUse) {
    return FileError::inUse;
  }
  alone.close();
  int status = ::rename(from.c_str(), to.c_str());
  for (int wait = 0; status != 0 && errno == EACCES && wait < 1000; ++wait) {
    sleepMilliseconds(1);  // somebody has just opened it
    status = ::rename(from.c_str(), to.c_str());
  }
  return status == 0 ? FileError::none : lastError();
}

/// Whether two paths, both there, are one directory entry and not two names of one file.
bool isSameEntry(const std::string& left, const std::string& right) {
  return left.substr(left.rfind('/') + 1) == right.substr(right.rfind('/') + 1) &&
         isSameDirectory(directoryOf(left), directoryOf(right));
}

/// A link to nothing: its name is taken, though no file can be opened.
bool isDeadLink(const std::string& path) {
  struct stat link{};
  return ::lstat(path.c_str(), &link) == 0 && S_ISLNK(link.st_mode) &&
         ::stat(path.c_str(), &link) != 0;
}

}  // namespace

FileError renameEntered(int descriptor, const std::string& from, const std::string& to,
                        Existing existing) {
  const auto result = [](int status) { return status == 0 ? FileError::none : lastError(); };
  return hooked({.call = FileCall::rename, .path = from, .target = &to}, [&] {
    struct stat file{};
    if (::fstat(descriptor, &file) != 0) {
      return lastError();
    }
    if (!isNamed(from, file)) {
      return FileError::notFound;
    }
    for (;;) {
      if (isOpenElsewhere(descriptor)) {
        return FileError::inUse;
      }
      if (existing == Existing::refuse) {
        return result(renameToFreeName(from, to));
      }
      if (isNamed(to, file)) {
        // The system would leave both names of one file as they are.
        return isSameEntry(from, to) ? FileError::none : result(::unlink(from.c_str()));
      }
      EnteredFile replaced;
      const FileError entered = replaced.enter(to, false);
      if (entered == FileError::none && isOpenElsewhere(replaced.descriptor())) {
        return FileError::inUse;
      }
      if (entered == FileError::none || isDeadLink(to)) {
        if (isOnNetwork(descriptor)) {
          replaced.leave();
          return replaceOnNetwork(from, to);
        }
        return result(::rename(from.c_str(), to.c_str()));
      }
      if (entered == FileError::notFound) {
        const FileError renamed = result(renameToFreeName(from, to));
        if (renamed != FileError::exists) {
          return renamed;
        }
        continue;  // somebody has just made a file of that name
      }
      if (entered != FileError::inUse) {
        return entered;
      }
      // Somebody is just opening or renaming the other file and may wait for this one.
      leaveFile(descriptor);
      ::sched_yield();
      if (!enterFile(descriptor)) {
        return lastError();
      }
      if (!isNamed(from, file)) {
        return FileError::notFound;
      }
    }
  });
}

FileError renameFile(const std::string& from, const std::string& to, Existing existing) {
  EnteredFile file;
  const FileError entered = file.enter(from);
  return entered != FileError::none ? entered
                                    : renameEntered(file.descriptor(), from, to, existing);
}

FileError removeFile(const std::string& path) {
  return hooked({.call = FileCall::remove, .path = path}, [&] {
    EnteredFile file;
    const FileError entered = file.enter(path);
    if (entered != FileError::none && !isDeadLink(path)) {
      return entered;
    }
    if (entered == FileError::none && isOpenElsewhere(file.descriptor())) {
      return FileError::inUse;
    }
    return ::unlink(path.c_str()) == 0 ? FileError::none : lastError();
  });
}

FileError linkFile(const std::string& existing, const std::string& newName) {
  return hooked({.call = FileCall::link, .path = existing, .target = &newName}, [&] {
    return ::link(existing.c_str(), newName.c_str()) == 0 ? FileError::none : lastError();
  });
}

namespace {

/// Gives a file that was written beside its place its name, or removes it.
FileError finishDraft(File& draft, FileError result, const std::string& path, Existing existing) {
  if (result == FileError::none) {
    result = draft.flush();
  }
  if (result == FileError::none) {
    result = draft.rename(path, existing);
  }
  draft.close();  // others may read it from now on
  if (result != FileError::none) {
    (void)removeFile(path + "~");
  }
  return result;
}

}  // namespace

FileError writeFile(const std::string& path, const void* data, std::size_t size,
                    Existing existing) {
  File draft;
  const FileError result = draft.create(path + "~", Share::none, Existing::replace);
  return result == FileError::none ? finishDraft(draft, draft.write(0, data, size), path, existing)
                                   : result;
}

FileError copyFile(const std::string& source, const std::string& target, Existing existing) {
  constexpr std::size_t blockSize = 1 << 18;
  const auto block = std::make_unique<char[]>(blockSize);
  File from;
  File to;
  std::uint64_t size = 0;
  FileError result = from.open(source, Access::read, Share::read);
  if (result == FileError::none) {
    result = from.size(size);
  }
  if (result == FileError::none) {
    result = to.create(target + "~", Share::none, Existing::replace);
  }
  if (result != FileError::none) {
    return result;
  }
  for (std::uint64_t offset = 0; result == FileError::none && offset < size;) {
    const auto part = static_cast<std::size_t>(std::min<std::uint64_t>(blockSize, size - offset));
    result = from.read(offset, block.get(), part);
    if (result == FileError::none) {
      result = to.write(offset, block.get(), part);
    }
    offset += part;
  }
  result = finishDraft(to, result, target, existing);
  return result == FileError::none ? flushDirectory(directoryOf(target)) : result;
}

FileError fileSize(const std::string& path, std::uint64_t& size) {
  struct stat file{};
  if (::stat(path.c_str(), &file) != 0) {
    return lastError();
  }
  if (!S_ISREG(file.st_mode)) {
    return FileError::accessDenied;
  }
  size = static_cast<std::uint64_t>(file.st_size);
  return FileError::none;
}

bool fileExists(const std::string& path) {
  std::uint64_t size = 0;
  const FileError error = fileSize(path, size);
  return error != FileError::notFound && error != FileError::accessDenied;
}

}  // namespace surveyjob::platform
