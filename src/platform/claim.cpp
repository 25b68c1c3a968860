// A claim is a shared lock on the directory itself, on the byte whose offset is the hash of the
// name. Directories can only be opened for reading, so they have no exclusive locks.
#include <fcntl.h>

#include "platform/shared.h"
#include "platform/system.h"

namespace surveyjob::platform {

namespace {

/// 62 bits of the FNV-1a hash, its bits mixed. All programs have to agree on it.
std::uint64_t claimedByte(std::string_view name) {
  std::uint64_t hash = 0xcbf29ce484222325;
  for (const char c : name) {
    hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001b3;
  }
  hash = (hash ^ (hash >> 32)) * 0xd6e8feb86659fd93;
  return hash >> 2;
}

}  // namespace

FileError Claim::take(const std::string& directory, std::string_view name) {
  File folder;
  folder.hold(openDescriptor(directory, O_RDONLY | O_DIRECTORY));
  if (!folder.isOpen()) {
    return lastError();
  }
  const std::uint64_t byte = claimedByte(name);
  // Of two who come at once the second must not see the first one's lock while it looks for others:
  // then neither would get the name. Where a directory can't be entered, that may happen.
  const bool isEntered = enterFile(folder.descriptor_);
  FileError result = folder.tryLock(byte);
  if (result == FileError::none && folder.isLockedByOther(byte)) {
    (void)folder.unlock(byte);
    result = FileError::inUse;
  }
  if (isEntered) {
    leaveFile(folder.descriptor_);
  }
  if (result == FileError::none) {
    file_ = std::move(folder);
  }
  return result;
}

FileError Claim::look(const std::string& directory, std::string_view name) {
  File folder;
  folder.hold(openDescriptor(directory, O_RDONLY | O_DIRECTORY));
  if (!folder.isOpen()) {
    return lastError();
  }
  return folder.isLockedByOther(claimedByte(name)) ? FileError::inUse : FileError::none;
}

}  // namespace surveyjob::platform
