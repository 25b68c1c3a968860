/*
 * Lists, makes, compares and flushes directories, and takes paths apart. Making a directory also
 * flushes its parent, so that the new name lasts. Functions that return a directory put a closing
 * slash behind it, so a file name can be appended directly. Errors are taken from errno, which is
 * why lastError is called before any further system call can change it.
 */
#include <dirent.h>
#include <fcntl.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <memory>

#include "platform/file.h"
#include "platform/system.h"

namespace surveyjob::platform {

FileError listFiles(const std::string& directory, std::vector<std::string>& names) {
  names.clear();
  // Closes the stream on every way out; a null pointer is not passed to closedir.
  const std::unique_ptr<DIR, int (*)(DIR*)> stream(::opendir(directory.c_str()), ::closedir);
  if (!stream) {
    return lastError();
  }
  for (;;) {
    // readdir returns null at the end and on an error alike, and only errno tells them apart. It
    // is cleared each time round because fstatat may have set it.
    errno = 0;
    const dirent* const entry = ::readdir(stream.get());
    if (!entry) {
      break;
    }
    bool isFile = entry->d_type == DT_REG;
    // Some file systems don't report the type. The flag 0 lets fstatat follow links, so a link to
    // a regular file is listed and a dangling one is not.
    if (entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN) {
      struct stat file{};
      isFile =
          ::fstatat(::dirfd(stream.get()), entry->d_name, &file, 0) == 0 && S_ISREG(file.st_mode);
    }
    if (isFile) {
      names.emplace_back(entry->d_name);
    }
  }
  // After an error the names read so far stay in the list, sorted.
  const FileError result = errno == 0 ? FileError::none : lastError();
  std::sort(names.begin(), names.end());
  return result;
}

FileError makeDirectories(const std::string& directory) {
  std::string path = directory;
  // With a slash left at the end, rfind would find that one and not the parent. A lone "/" is
  // kept.
  while (path.size() > 1 && path.back() == '/') {
    path.pop_back();
  }
  if (directoryExists(path)) {
    return FileError::none;
  }
  const std::size_t end = path.rfind('/');
  // For "/a/b" this makes "/a" first. For "/a" the slash is at 0 and the recursion ends, as it
  // does for a relative name without a slash.
  if (end != std::string::npos && end > 0) {
    const FileError result = makeDirectories(path.substr(0, end));
    if (result != FileError::none) {
      return result;
    }
  }
  if (::mkdir(path.c_str(), 0777) != 0) {
    const FileError result = lastError();
    return directoryExists(path) ? FileError::none : result;  // somebody else was faster
  }
  // A parent that can't be read can still hold the new one.
  (void)flushDirectory(directoryOf(path));
  return FileError::none;
}

bool directoryExists(const std::string& directory) {
  struct stat file{};
  return ::stat(directory.c_str(), &file) == 0 && S_ISDIR(file.st_mode);
}

bool isSameDirectory(const std::string& left, const std::string& right) {
  struct stat directory{};
  // Equal paths count as the same even if there is no such directory.
  return left == right || (::stat(left.c_str(), &directory) == 0 && isNamed(right, directory));
}

std::string fullPath(const std::string& directory) {
  char path[PATH_MAX];
  if (!::realpath(directory.c_str(), path)) {
    return {};
  }
  // realpath leaves no slash at the end, except for the root, which is just "/".
  return path[1] == 0 ? "/" : path + std::string("/");
}

FileError flushDirectory(const std::string& directory) {
  return hooked({.call = FileCall::flushDirectory, .path = directory}, [&] {
    const int descriptor = openDescriptor(directory, O_RDONLY | O_DIRECTORY);
    if (descriptor < 0) {
      return lastError();
    }
    // The reason is fetched before close, which may overwrite errno.
    const FileError result = ::fsync(descriptor) == 0 ? FileError::none : lastError();
    ::close(descriptor);
    return result;
  });
}

std::string directoryOf(const std::string& path) {
  const std::size_t end = path.rfind('/');
  return end == std::string::npos ? "./" : path.substr(0, end + 1);
}

std::string temporaryDirectory() {
  // secure_getenv ignores the variable in programs that run with raised privileges.
  const char* const chosen = ::secure_getenv("TMPDIR");
  for (std::string directory : {chosen ? chosen : "", "/tmp"}) {
    if (directoryExists(directory)) {
      return directory.back() == '/' ? directory : directory + '/';
    }
  }
  return {};
}

}  // namespace surveyjob::platform
