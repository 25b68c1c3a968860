/*
 * Checks that the named mutexes count levels for each task, give them up and take them back, and
 * refuse bad names. ObjectLayerLock holds one level for its scope and reports failure as an error,
 * while lockN and unlockAll work on the mutex directly. Other tasks are real threads, since the
 * holding task could lock again without waiting.
 */
#include <gtest/gtest.h>

#include <thread>

#include "object_layer/core/locks.h"
#include "object_layer/note.h"

using namespace ODM;
using surveyjob::test::errorOf;

namespace {

// Whether another task gets the mutex at once.
bool isFree(NamedMutexC* mutex) {
  bool result = false;
  std::thread([&] {
    result = mutex->lock(0) == NamedMutexC::acquired;
    mutex->unlock();  // releases nothing of another task
  }).join();
  return result;
}

}  // namespace

TEST(Locks, LevelsBelongToTheTask) {
  NamedMutexC* const mutex = getStorageMutex();
  EXPECT_EQ(mutex, getStorageMutex());
  {
    const ObjectLayerLock outer(mutex);
    {
      const ObjectLayerLock inner(mutex);
      EXPECT_FALSE(isFree(mutex));
    }
    EXPECT_FALSE(isFree(mutex));
    std::thread([&] {
      EXPECT_EQ(errorOf([&] { ObjectLayerLock(mutex, 1); }), ERR_Lock_Timeout);
      // The 7 is a mark: a task that holds nothing must get its count back unchanged.
      std::uint16_t count = 7;
      std::uint32_t timeout = 7;
      mutex->unlockAll(count, timeout);
      EXPECT_EQ(count, 7);
    }).join();
    EXPECT_FALSE(isFree(mutex));
  }
  EXPECT_TRUE(isFree(mutex));
}

TEST(Locks, AYieldLetsOthersIn) {
  NamedMutexC* const storage = getStorageMutex();
  NamedMutexC* const transaction = getTransactionMutex();
  ASSERT_EQ(transaction->lockN(2, 1000), NamedMutexC::acquired);
  ASSERT_EQ(storage->lockN(2, 1000), NamedMutexC::acquired);
  // The third level of the storage mutex, on top of the two above. The yield must restore 3 here
  // and 2 for the transaction mutex.
  ObjectLayerLock lock(storage);
  bool wasIn = false;
  std::thread other([&] {
    const ObjectLayerLock outer(transaction);
    const ObjectLayerLock inner(storage);
    wasIn = true;
  });
  // Each turn has to let go of both mutexes at all levels, or the other task would not get in. The
  // flag is written and read under the storage mutex, so a plain bool will do.
  while (!wasIn) {
    lock.yieldAndReacquire(transaction);
  }
  other.join();
  std::uint16_t count = 0;
  std::uint32_t timeout = 0;
  transaction->unlockAll(count, timeout);
  EXPECT_EQ(count, 2);
  storage->unlockAll(count, timeout);
  EXPECT_EQ(count, 3);
  EXPECT_EQ(timeout, lockTimeout);
  lock.yieldAndReacquire(nullptr);  // holds nothing, takes nothing
  EXPECT_TRUE(isFree(storage));
}

TEST(Locks, NamesHaveFiftyCharacters) {
  NamedMutexC longest(std::string(50, 'x').c_str());
  EXPECT_EQ(errorOf([&] { ObjectLayerLock lock(&longest); }), 0u);
  // Building a mutex with 51 characters goes through; the error comes when it is locked.
  NamedMutexC tooLong(std::string(51, 'x').c_str());
  EXPECT_EQ(errorOf([&] { ObjectLayerLock lock(&tooLong); }), ERR_Mutex_Not_Initialised);
  EXPECT_EQ(errorOf([] { ObjectLayerLock(nullptr); }), ERR_Mutex_Not_Initialised);
}
