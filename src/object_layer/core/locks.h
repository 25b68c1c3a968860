// The named mutexes that all tasks of all processes share, and the lock that takes one.
//
// Order: transaction, storage, the storage's table of open databases; transaction before task
// context. The others are taken last and held briefly.
#pragma once

#include <atomic>
#include <cstdint>
#include <ctime>
#include <memory>
#include <string>

#include "platform/shared.h"

namespace ODM {

inline constexpr std::uint32_t lockTimeout = 30000;  // milliseconds, for every lock

class NamedMutexC {
public:
  enum Result : std::uint32_t { acquired = 1, timedOut = 2, failed = 3 };

  /// A name of more than 50 characters gives a mutex whose every lock fails.
  explicit NamedMutexC(const char* name);

  const std::string& getName() const { return name_; }
  bool isValid() const { return mutex_ != nullptr; }
  /// One level more for the calling task, which may hold the mutex already.
  Result lock(std::uint32_t timeout);
  /// The levels before a failing one stay held.
  Result lockN(std::uint16_t count, std::uint32_t timeout);
  /// Releases one level of the calling task, if it holds any.
  void unlock();
  /// Releases all levels of the calling task and says how many there were and how long the last
  /// successful lock would have waited. Without any it changes nothing.
  void unlockAll(std::uint16_t& count, std::uint32_t& timeout);
  /// For the end of a process: its other tasks leave the mutex and never get it again.
  void shutOutOtherTasks();

private:
  std::string name_;
  std::unique_ptr<surveyjob::platform::NamedMutex> mutex_;  // null without a usable name
  std::atomic<std::uint32_t> lastTimeout_{lockTimeout};
};

/// Each is made on first use and stays until the process ends; null when it can't be made.
NamedMutexC* getTransactionMutex();
NamedMutexC* getStorageMutex();
NamedMutexC* getDbRegistryMutex();
NamedMutexC* getKV7StorageRegistryMutex();
NamedMutexC* getTaskContextMutex();
NamedMutexC* getStorageFactoryMutex();

/// Holds a mutex for a block of code: ERR_Lock_Timeout when it is not granted in time,
/// ERR_Mutex_Not_Initialised when there is none.
class ObjectLayerLock {
public:
  explicit ObjectLayerLock(NamedMutexC* mutex, std::uint32_t timeout = lockTimeout);
  ~ObjectLayerLock() { mutex_->unlock(); }
  ObjectLayerLock(const ObjectLayerLock&) = delete;
  ObjectLayerLock& operator=(const ObjectLayerLock&) = delete;

  /// Lets other tasks in: releases this mutex and the second one (null for none) completely, then
  /// takes the second one and this one again as many levels deep as before.
  void yieldAndReacquire(NamedMutexC* second);

private:
  NamedMutexC* mutex_;
};

/// The calling thread; the identity of a task.
std::uint32_t getCurrentTaskId();
/// The local date and time as a Modified Julian Date, and broken down.
double getCurrentTime(std::tm* date = nullptr);
void sleepMilliseconds(std::uint32_t milliseconds);

}  // namespace ODM
