// What the sources of this folder share: reasons of failures, the hook for tests, and the lock that
// protects a file's name while its share modes are compared.
#pragma once

#include <sys/stat.h>

#include <atomic>
#include <string>

#include "platform/file.h"
#include "platform/file_hook.h"

namespace surveyjob::platform {

/// The reason of the system call that has just failed.
FileError lastError();

/// As the system's open, but never one of the standard descriptors, which a program may have
/// closed: what it prints would go into the file.
int openDescriptor(const std::string& path, int flags);

extern std::atomic<FileHook*> activeHook;

/// Makes a call that moves no data, unless the hook lets it fail.
template <typename Call>
FileError hooked(const FileEvent& event, Call call) {
  FileHook* hook = activeHook.load(std::memory_order_acquire);
  if (!hook) [[likely]] {
    return call();
  }
  const FileError verdict = hook->before(event).error;
  const FileError result = verdict == FileError::none ? call() : verdict;
  hook->after(event, result, 0);
  return result;
}

/// Whether the file is on another machine: NFS, or a Windows share.
bool isOnNetwork(int descriptor);

/// Everybody takes this lock of the file (`flock`) to open it and to change its names, so that the
/// share modes cannot change meanwhile. It is held only for that moment. Networks make it a lock of
/// all bytes, which would exclude the share modes themselves: files there go without.
bool enterFile(int descriptor, bool wait = true);
void leaveFile(int descriptor);

/// Whether any other open file than this descriptor's has the file open.
bool isOpenElsewhere(int descriptor);

/// Whether the path names the file that the descriptor has open.
bool isNamed(const std::string& path, const struct stat& file);

/// Opens the file that a path names and enters it, until the end of the object's life.
class EnteredFile {
public:
  EnteredFile() = default;
  ~EnteredFile() { leave(); }
  EnteredFile(const EnteredFile&) = delete;
  EnteredFile& operator=(const EnteredFile&) = delete;

  /// inUse when it should not wait and somebody else has entered the file.
  FileError enter(const std::string& path, bool wait = true);
  void leave();
  int descriptor() const { return descriptor_; }

private:
  int descriptor_ = -1;
};

/// Renames a file that the caller has entered through `descriptor`.
FileError renameEntered(int descriptor, const std::string& from, const std::string& to,
                        Existing existing);

/// The folder of what is shared by name in the current scope, with a closing `/`, made when it is
/// missing. It doesn't depend on the environment, in which two programs of one user may differ.
FileError sharedFolder(std::string& path);

}  // namespace surveyjob::platform
