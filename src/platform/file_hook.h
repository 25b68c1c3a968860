// The seam for tests: sees every call that reaches a file, and can let it fail. Without a hook a
// call costs one comparison more.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/file.h"

namespace surveyjob::platform {

enum class FileCall {
  create,
  open,
  read,
  write,
  writeFlushed,
  flush,
  setSize,
  rename,
  link,
  remove,
  flushDirectory,
};

/// One call as it was asked for.
struct FileEvent {
  FileCall call;
  const std::string& path;              // the file or the directory
  std::uint64_t offset = 0;             // setSize: the new size
  std::size_t size = 0;                 // of a transfer
  const void* data = nullptr;           // of a write
  const std::string* target = nullptr;  // rename, link: the new name
};

class FileHook {
public:
  /// What is to happen. With an error the system is not asked, except that a transfer first moves
  /// its first `transferred` bytes.
  struct Verdict {
    FileError error = FileError::none;
    std::size_t transferred = 0;
  };

  virtual ~FileHook() = default;
  virtual Verdict before(const FileEvent& event) = 0;
  /// `transferred` bytes were really written or read.
  virtual void after(const FileEvent& /*event*/, FileError /*result*/,
                     std::size_t /*transferred*/) {}
};

/// Sets the hook of this process, null for none, and returns the one before. The hook is called
/// from whatever threads use files.
FileHook* setFileHook(FileHook* hook);

}  // namespace surveyjob::platform
