#include "object_layer/core/locks.h"

#include <array>
#include <cstring>
#include <mutex>

#include "object_layer/core/raise.h"
#include "platform/calendar.h"

namespace ODM {

namespace {

constexpr std::size_t longestName = 50;

struct Places {
  std::mutex guard;
  std::array<MutexPtr, 6> mutexes;
};

// Never destroyed: there may be tasks until the very end of the process.
Places& places() {
  static Places& all = *new Places;
  return all;
}

MutexPtr mutexAt(std::size_t place, const char* name) {
  const auto present = [place] {
    const std::lock_guard lock(places().guard);
    return places().mutexes[place];
  };
  if (MutexPtr mutex = present()) {
    return mutex;
  }
  static NamedMutexC& system = *new NamedMutexC("ODM_SYSTEM_MX");
  if (system.lock(lockTimeout) != NamedMutexC::acquired) {
    return nullptr;
  }
  const std::unique_ptr<NamedMutexC, void (*)(NamedMutexC*)> unlocked(
      &system, [](NamedMutexC* held) { held->unlock(); });
  if (MutexPtr mutex = present()) {
    return mutex;
  }
  MutexPtr mutex = std::make_shared<NamedMutexC>(name);
  const std::lock_guard lock(places().guard);
  return places().mutexes[place] = std::move(mutex);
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
      lastTimeout_ = timeout;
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

MutexPtr getTransactionMutex() {
  return mutexAt(0, "ODM_TRANSACTION_MX");
}
MutexPtr getStorageMutex() {
  return mutexAt(1, "ODM_STORAGE_MX");
}
MutexPtr getDbRegistryMutex() {
  return mutexAt(2, "ODM_DBREGISTRY_MX");
}
MutexPtr getKV7StorageRegistryMutex() {
  return mutexAt(3, "ODM_KV7STORAGEREGISTRY_MX");
}
MutexPtr getTaskContextMutex() {
  return mutexAt(4, "ODM_TASKCONTEXT_MX");
}
MutexPtr getStorageFactoryMutex() {
  return mutexAt(5, "ODM_STORAGEFACTORY_MX");
}

void deleteMutexes() {
  std::array<MutexPtr, 6> last;
  const std::lock_guard lock(places().guard);
  last.swap(places().mutexes);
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

ObjectLayerLock::ObjectLayerLock(MutexPtr mutex, std::uint32_t timeout) : mutex_(std::move(mutex)) {
  check(mutex_ ? mutex_->lock(timeout) : NamedMutexC::failed);
}

void ObjectLayerLock::yieldAndReacquire(const MutexPtr& second) {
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
