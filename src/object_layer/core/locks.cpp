#include "object_layer/core/locks.h"

#include <cstring>
#include <mutex>

#include "object_layer/core/raise.h"
#include "platform/calendar.h"
#include "platform/process.h"

namespace ODM {

namespace {

constexpr std::size_t longestName = 50;

// Made on first use and never destroyed: there may be tasks until the very end of the process. What
// can't be made is tried again by the next one who needs it.
NamedMutexC* mutexAt(std::atomic<NamedMutexC*>& place, const char* name) {
  if (NamedMutexC* const present = place.load(std::memory_order_acquire)) {
    return present;
  }
  static std::mutex& guard = *new std::mutex;
  const std::lock_guard lock(guard);
  if (!place) {
    auto made = std::make_unique<NamedMutexC>(name);
    place = made->isValid() ? made.release() : nullptr;
  }
  return place;
}

}  // namespace

NamedMutexC::NamedMutexC(const char* name) {
  if (!name || std::strlen(name) > longestName) {
    return;
  }
  name_ = name;
  auto mutex = std::make_unique<surveyjob::platform::NamedMutex>(name_);
  if (mutex->isValid()) {
    mutex_ = std::move(mutex);
  }
}

NamedMutexC::Result NamedMutexC::lock(std::uint32_t timeout) {
  if (!mutex_) {
    return failed;
  }
  switch (mutex_->lock(timeout)) {
    case surveyjob::platform::MutexResult::acquired:
      lastTimeout_.store(timeout, std::memory_order_relaxed);
      return acquired;
    case surveyjob::platform::MutexResult::timedOut:
      return timedOut;
    default:
      return failed;
  }
}

NamedMutexC::Result NamedMutexC::lockN(std::uint16_t count, std::uint32_t timeout) {
  Result result = failed;
  for (; count > 0; --count) {
    result = lock(timeout);
    if (result != acquired) {
      break;
    }
  }
  return result;
}

void NamedMutexC::unlock() {
  if (mutex_) {
    mutex_->unlock();
  }
}

void NamedMutexC::unlockAll(std::uint16_t& count, std::uint32_t& timeout) {
  std::uint16_t released = 0;
  while (mutex_ && mutex_->unlock()) {
    ++released;
  }
  if (released > 0) {
    count = released;
    timeout = lastTimeout_;
  }
}

void NamedMutexC::shutOutOtherTasks() {
  if (mutex_) {
    mutex_->shutOutOtherThreads(lockTimeout);
  }
}

NamedMutexC* getTransactionMutex() {
  static constinit std::atomic<NamedMutexC*> place;
  return mutexAt(place, "ODM_TRANSACTION_MX");
}
NamedMutexC* getStorageMutex() {
  static constinit std::atomic<NamedMutexC*> place;
  return mutexAt(place, "ODM_STORAGE_MX");
}
NamedMutexC* getDbRegistryMutex() {
  static constinit std::atomic<NamedMutexC*> place;
  return mutexAt(place, "ODM_DBREGISTRY_MX");
}
NamedMutexC* getKV7StorageRegistryMutex() {
  static constinit std::atomic<NamedMutexC*> place;
  return mutexAt(place, "ODM_KV7STORAGEREGISTRY_MX");
}
NamedMutexC* getTaskContextMutex() {
  static constinit std::atomic<NamedMutexC*> place;
  return mutexAt(place, "ODM_TASKCONTEXT_MX");
}
NamedMutexC* getStorageFactoryMutex() {
  static constinit std::atomic<NamedMutexC*> place;
  return mutexAt(place, "ODM_STORAGEFACTORY_MX");
}

namespace {

void check(NamedMutexC::Result result) {
  if (result == NamedMutexC::timedOut) {
    raise(ERR_Lock_Timeout);
  }
  if (result == NamedMutexC::failed) {
    raise(ERR_Mutex_Not_Initialised);
  }
}

}  // namespace

ObjectLayerLock::ObjectLayerLock(NamedMutexC* mutex, std::uint32_t timeout) : mutex_(mutex) {
  check(mutex_ ? mutex_->lock(timeout) : NamedMutexC::failed);
}

void ObjectLayerLock::yieldAndReacquire(NamedMutexC* second) {
  std::uint16_t count = 0;
  std::uint32_t timeout = lockTimeout;
  mutex_->unlockAll(count, timeout);
  std::uint16_t secondCount = 0;
  std::uint32_t secondTimeout = lockTimeout;
  if (second) {
    second->unlockAll(secondCount, secondTimeout);
  }
  sleepMilliseconds(0);
  if (secondCount > 0) {
    check(second->lockN(secondCount, secondTimeout));
  }
  if (count > 0) {
    check(mutex_->lockN(count, timeout));
  }
}

std::uint32_t getCurrentTaskId() {
  return surveyjob::platform::currentThreadId();
}

double getCurrentTime(std::tm* date) {
  return surveyjob::platform::currentModifiedJulianDate(date);
}

void sleepMilliseconds(std::uint32_t milliseconds) {
  surveyjob::platform::sleepMilliseconds(milliseconds);
}

}  // namespace ODM
