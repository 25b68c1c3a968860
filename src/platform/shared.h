// What all processes of one user share by name: mutexes and memory; claims, which all users see;
// and the user's private folder among the temporary files.
//
// The names of mutexes and memory live in a folder that only the user can enter, below a scope. The
// library always uses the user's own scope; a test program sets another one, so that tests run side
// by side. Some systems remove that folder when the user logs out.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/file.h"

namespace surveyjob::platform {

/// Puts everything that is shared from now on into another scope. For test programs, before
/// anything shared is used.
void setScope(std::string scope);

/// Time-outs are milliseconds and follow a clock that nobody sets.
constexpr std::uint32_t waitForever = 0xFFFFFFFF;

enum class MutexResult { acquired, timedOut, failed };

/// A mutex that all processes of the user share by its name. The thread that holds it may lock it
/// again, through any object of this name, and unlocks it as often. Who releases it and locks it
/// again at once lets a waiting thread go first. When a thread or process ends while holding it,
/// the next one gets it as if it had been released.
class NamedMutex {
public:
  explicit NamedMutex(const std::string& name);
  /// Releases what the calling thread still holds, when this is the last object of the name.
  ~NamedMutex();
  NamedMutex(const NamedMutex&) = delete;
  NamedMutex& operator=(const NamedMutex&) = delete;

  /// False when the system could not provide it; every lock then fails.
  bool isValid() const { return state_ != nullptr; }
  MutexResult lock(std::uint32_t timeout = waitForever);
  /// Releases one level. False, and nothing happens, when the calling thread does not hold it.
  bool unlock();
  /// For the end of a process: waits until none of its other threads holds the mutex. From now on
  /// these wait for it in vain. Other processes go on, and nobody waits for them.
  void shutOutOtherThreads(std::uint32_t timeout);

private:
  struct State;
  std::shared_ptr<State> state_;
};

/// Holds a named mutex for a block of code. Look at `result` where a failure matters.
class MutexGuard {
public:
  explicit MutexGuard(NamedMutex& mutex, std::uint32_t timeout = waitForever)
      : result(mutex.lock(timeout)), mutex_(mutex) {}
  ~MutexGuard() {
    if (result == MutexResult::acquired) {
      mutex_.unlock();
    }
  }
  MutexGuard(const MutexGuard&) = delete;
  MutexGuard& operator=(const MutexGuard&) = delete;

  const MutexResult result;

private:
  NamedMutex& mutex_;
};

/// The proof that a process owns a name in a directory: nobody else on this machine has it, by
/// whatever path, until the claim is released or its process has ended, however it ended.
class Claim {
public:
  /// Claims the name, any text; inUse when somebody has claimed it already, this process included.
  FileError take(const std::string& directory, std::string_view name);
  /// What take would answer; nothing is claimed.
  static FileError look(const std::string& directory, std::string_view name);
  bool isHeld() const { return file_.isOpen(); }
  void release() { file_.close(); }

private:
  File file_;
};

/// Memory that all processes of the user share by its name. It is all zeros for the first of them
/// and whenever no living process has it, also after a crash.
class SharedMemory {
public:
  SharedMemory() = default;
  ~SharedMemory() { close(); }
  SharedMemory(const SharedMemory&) = delete;
  SharedMemory& operator=(const SharedMemory&) = delete;

  /// `prepare`, if given, is called on the memory when it is new, before anybody else gets it.
  /// Everybody must ask for the same size.
  FileError open(const std::string& name, std::size_t size, void (*prepare)(void*) = nullptr);
  void close() noexcept;

  bool isOpen() const { return data_ != nullptr; }
  /// Whether this object found the memory new.
  bool isNew() const { return isNew_; }
  void* data() const { return data_; }

private:
  File file_;
  void* data_ = nullptr;
  std::size_t size_ = 0;
  bool isNew_ = false;
};

/// The user's own folder (with a closing `/`) in the temporary directory, made when it is missing:
/// only the user can enter it, and it is no link. accessDenied when something else has its name.
FileError privateFolder(std::string& path);

}  // namespace surveyjob::platform
