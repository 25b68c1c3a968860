// Shared memory is a file in the memory file system, one for each name:
//
//   <memory file system>/surveyjob-<user>/<scope>/<name>
//
// Every user of the memory holds its `usedByte`, shared. Who finds that free is the first and
// clears the memory, while `openingByte` keeps others waiting.
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "platform/shared.h"
#include "platform/system.h"

namespace surveyjob::platform {

namespace {

constexpr std::uint64_t openingByte = (std::uint64_t{1} << 62) + 16;
constexpr std::uint64_t usedByte = openingByte + 1;

std::string& scopeName() {
  static std::string& scope = *new std::string("user");
  return scope;
}

/// Makes sure that `parent` has a folder of ours that nobody else can have put anything into.
FileError ownFolder(const std::string& parent, std::string& path) {
  path = parent + "surveyjob-" + std::to_string(::geteuid()) + '/';
  // Without the closing `/`, so that a link is seen as one.
  const std::string name = path.substr(0, path.size() - 1);
  if (::mkdir(name.c_str(), 0700) != 0 && errno != EEXIST) {
    return lastError();
  }
  struct stat folder{};
  if (::lstat(name.c_str(), &folder) != 0) {
    return lastError();
  }
  if (!S_ISDIR(folder.st_mode) || folder.st_uid != ::geteuid() ||
      (folder.st_mode & (S_IWGRP | S_IWOTH)) != 0) {
    return FileError::accessDenied;
  }
  if ((folder.st_mode & 0777) != 0700 && ::chmod(name.c_str(), 0700) != 0) {
    return lastError();
  }
  return FileError::none;
}

/// A file name that no text can break out of.
std::string encoded(const std::string& name) {
  static const char digits[] = "0123456789ABCDEF";
  std::string result;
  for (const char c : name) {
    const auto byte = static_cast<unsigned char>(c);
    const bool plain = (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ||
                       c == '_' || c == '-';
    if (plain) {
      result += c;
    } else {
      result += {'%', digits[byte >> 4], digits[byte & 15]};
    }
  }
  return result;
}

}  // namespace

void setScope(std::string scope) {
  scopeName() = std::move(scope);
}

FileError sharedFolder(std::string& path) {
  const FileError result = ownFolder(directoryExists("/dev/shm/") ? "/dev/shm/" : "/tmp/", path);
  if (result != FileError::none) {
    return result;
  }
  path += encoded(scopeName());
  if (::mkdir(path.c_str(), 0700) != 0 && errno != EEXIST) {
    return lastError();
  }
  path += '/';
  return FileError::none;
}

FileError privateFolder(std::string& path) {
  const std::string parent = temporaryDirectory();
  return parent.empty() ? FileError::notFound : ownFolder(parent, path);
}

FileError SharedMemory::open(const std::string& name, std::size_t size, void (*prepare)(void*)) {
  close();
  std::string path;
  FileError result = sharedFolder(path);
  if (result != FileError::none) {
    return result;
  }
  path += encoded(name);
  File maker;
  do {
    result = maker.open(path, Access::readWrite, Share::readWrite);
    if (result == FileError::notFound) {
      result = maker.create(path, Share::readWrite);
    }
  } while (result == FileError::exists);  // somebody else made it in between
  if (result == FileError::none) {
    result = maker.lock(openingByte);
  }
  if (result != FileError::none) {
    return result;
  }

  const bool isNew = !maker.isLockedByOther(usedByte);
  if (isNew) {
    // Really takes the room: a full memory file system is found here and not at an access.
    int error = ::ftruncate(maker.descriptor_, 0) != 0 ? errno : EINTR;
    while (error == EINTR) {  // older kernels let any signal interrupt it
      error = ::posix_fallocate(maker.descriptor_, 0, static_cast<off_t>(size));
    }
    if (error != 0) {
      errno = error;
      return lastError();
    }
  }
  std::uint64_t present = 0;
  result = maker.size(present);
  if (result == FileError::none && present < size) {
    result = FileError::failed;
  }
  if (result == FileError::none) {
    result = file_.open(path, Access::read, Share::readWrite);
  }
  if (result == FileError::none) {
    result = file_.lock(usedByte);  // shared, because the file is open for reading only
  }
  if (result == FileError::none) {
    void* const data =
        ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, maker.descriptor_, 0);
    if (data != MAP_FAILED) {
      data_ = data;
      size_ = size;
      isNew_ = isNew;
      if (isNew && prepare) {
        prepare(data);
      }
      // The mapping keeps the open file alive, and with it its locks.
      return maker.unlock(openingByte);
    }
    result = lastError();
  }
  file_.close();
  return result;
}

void SharedMemory::close() noexcept {
  if (data_) {
    ::munmap(data_, size_);
    data_ = nullptr;
  }
  file_.close();
}

}  // namespace surveyjob::platform
