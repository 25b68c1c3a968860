/*
 * Checks what processes share by name: memory that starts as zeros, claims with one owner, and
 * mutexes that a thread can take repeatedly. Much of it is about the end of a user: what a killed
 * process, an ended thread or a destroyed object held must be free for the next one. Child
 * processes take the resources and signal through counters, then the parent kills them or lets
 * them go on. The last tests cover the user's private folder and thread ids.
 */
#include "platform/shared.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <barrier>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <thread>
#include <vector>

#include "platform/process.h"
#include "support/process.h"

namespace surveyjob::platform {
namespace {

using test::ChildContext;
using test::ChildProcess;
using test::ChildProgram;
using Clock = std::chrono::steady_clock;

constexpr std::size_t tableSize = 33301;

// Has memory, a claim and two levels of a mutex until it is killed.
const ChildProgram holder("holder", [](ChildContext& context) {
  // Counter 0 is set after everything is held, so a parent that sees it can rely on all of it. It
  // becomes 2 if the memory was new and 1 if not; waiting for 2 checks both.
  SharedMemory memory;
  EXPECT_EQ(memory.open("table", tableSize), FileError::none);
  std::memset(memory.data(), 7, tableSize);
  Claim claim;
  EXPECT_EQ(claim.take(context.arguments[0], "job A"), FileError::none);
  NamedMutex mutex("held");
  EXPECT_EQ(mutex.lock(), MutexResult::acquired);
  // The second level makes sure that a kill frees the mutex altogether and not by one level.
  EXPECT_EQ(mutex.lock(), MutexResult::acquired);
  context.counters[0] = memory.isNew() ? 2 : 1;
  ::pause();
  return 0;
});

TEST(Shared, IsFreeAgainWhenItsHolderWasKilled) {
  NamedMutex mutex("held");
  SharedMemory memory;
  {
    const std::string directory = test::testDirectory();
    ChildProcess child(holder, {directory});
    ASSERT_TRUE(child.waitForCounter(0, 2));
    ASSERT_EQ(memory.open("table", tableSize), FileError::none);
    EXPECT_FALSE(memory.isNew());
    // The child's 7 must be visible up to the last byte.
    EXPECT_EQ(static_cast<char*>(memory.data())[tableSize - 1], 7);
    EXPECT_EQ(Claim::look(directory, "job A"), FileError::inUse);
    EXPECT_EQ(Claim::look(directory, "job B"), FileError::none);
    Claim claim;
    EXPECT_EQ(claim.take(directory, "job A"), FileError::inUse);
    // With 0 it tries once without waiting, and with 30 it must not give up early.
    EXPECT_EQ(mutex.lock(0), MutexResult::timedOut);
    const auto start = Clock::now();
    EXPECT_EQ(mutex.lock(30), MutexResult::timedOut);
    EXPECT_GE(Clock::now() - start, std::chrono::milliseconds(30));

    // One thread already waits when the holder dies.
    std::thread waiter([&] {
      EXPECT_EQ(mutex.lock(), MutexResult::acquired);
      EXPECT_TRUE(mutex.unlock());
    });
    // Lets the waiter block first, so that it has to be woken by the holder's death.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const auto killed = Clock::now();
    EXPECT_TRUE(child.kill());
    waiter.join();
    EXPECT_EQ(mutex.lock(1000), MutexResult::acquired);
    EXPECT_TRUE(mutex.unlock());
    EXPECT_EQ(Claim::look(directory, "job A"), FileError::none);
    EXPECT_EQ(claim.take(directory, "job A"), FileError::none);
    EXPECT_LT(Clock::now() - killed, std::chrono::seconds(1));
  }
  // The first child is dead, so this was the last user, and the next child must find new memory.
  memory.close();

  // Its last user was killed: the next one finds zeros.
  ChildProcess child(holder, {test::testDirectory()});
  ASSERT_TRUE(child.waitForCounter(0, 2));
  EXPECT_TRUE(child.kill());
  ASSERT_EQ(memory.open("table", tableSize), FileError::none);
  EXPECT_TRUE(memory.isNew());
  const char* const data = static_cast<char*>(memory.data());
  // None of the killed child's sevens may be left.
  EXPECT_EQ(std::count(data, data + tableSize, 0), static_cast<std::ptrdiff_t>(tableSize));
}

// This thread holds the mutex while another shuts the rest out. The call has to wait until the
// mutex is released, then keep this thread from getting it again, without closing it to other
// processes.
TEST(Shared, AtTheEndOfAProcessItsOtherThreadsAreOutAndOtherProcessesGoOn) {
  NamedMutex mutex("held");
  ASSERT_EQ(mutex.lock(), MutexResult::acquired);
  std::atomic<bool> isDone = false;
  std::thread last([&] {
    mutex.shutOutOtherThreads(60'000);
    EXPECT_TRUE(isDone);
    // The child gets to its counter only after it has locked the same mutex, which proves that
    // other processes still can.
    ChildProcess child(holder, {test::testDirectory()});
    EXPECT_TRUE(child.waitForCounter(0, 1));
    const auto start = Clock::now();
    // The child holds the mutex now. The call must return well before its 60 seconds are over
    // instead of waiting for another process.
    mutex.shutOutOtherThreads(60'000);
    EXPECT_LT(Clock::now() - start, std::chrono::seconds(30));
  });
  sleepMilliseconds(20);
  // Set before the unlock: the other thread checks it as soon as the mutex lets it go on.
  isDone = true;
  mutex.unlock();
  last.join();
  EXPECT_EQ(mutex.lock(1), MutexResult::timedOut);
}

// Opens the memory when told to, adds 1 to it and leaves.
const ChildProgram starter("starter", [](ChildContext& context) {
  // Counter 0 tells the state: 1 for ready, 2 for done. Counter 1 takes orders: 1 to open, 2 to
  // leave. Counter 2 tells whether the memory was new.
  context.counters[0] = 1;
  // Spins without sleeping, so that the children start as close together as possible.
  while (context.counters[1] == 0) {
  }
  SharedMemory memory;
  EXPECT_EQ(memory.open("race", 8), FileError::none);
  context.counters[2] = memory.isNew();
  ++*static_cast<std::atomic<std::uint64_t>*>(memory.data());
  context.counters[0] = 2;
  // Keeps the memory open until told to leave. If a child left early, a later one could find the
  // memory new again.
  while (context.counters[1] == 1) {
    sleepMilliseconds(1);
  }
  return 0;
});

TEST(Shared, ExactlyOneOfThoseThatStartAtOnceFindsTheMemoryNew) {
  for (int round = 0; round < 5; ++round) {
    ChildProcess children[] = {{starter, {}}, {starter, {}}, {starter, {}}};
    for (ChildProcess& child : children) {
      ASSERT_TRUE(child.waitForCounter(0, 1));
    }
    // A separate loop, entered when all children are ready, so that they really race.
    for (ChildProcess& child : children) {
      child.counter(1) = 1;
    }
    std::uint64_t found = 0;
    for (ChildProcess& child : children) {
      ASSERT_TRUE(child.waitForCounter(0, 2));
      found += child.counter(2);
    }
    EXPECT_EQ(found, 1u);
    SharedMemory memory;
    ASSERT_EQ(memory.open("race", 8), FileError::none);
    // Three additions to a zero. A smaller number would mean that setting up the memory wiped out
    // an addition, or that the children didn't share it.
    EXPECT_EQ(*static_cast<std::uint64_t*>(memory.data()), 3u);
    for (ChildProcess& child : children) {
      child.counter(1) = 2;
      // When all have gone and this round's `memory` is closed too, the next round begins with new
      // memory.
      EXPECT_EQ(child.wait(), 0);
    }
  }
}

TEST(Shared, OneOfThoseWhoClaimAtOnceGetsIt) {
  const std::string directory = test::testDirectory();
  constexpr int threads = 4;
  std::barrier together(threads);
  std::atomic<int> owners = 0;
  // Each round meets three times: to claim together, to count when all have tried, and to begin
  // anew when all have compared. Claims end with their loop turn, before the first meeting of the
  // next round, so exactly one owner is added each time.
  const auto claimOften = [&] {
    for (int round = 1; round <= 300; ++round) {
      Claim claim;
      together.arrive_and_wait();
      owners += claim.take(directory, "job") == FileError::none ? 1 : 0;
      together.arrive_and_wait();
      EXPECT_EQ(owners, round);
      together.arrive_and_wait();
    }
  };
  std::vector<std::thread> all;
  for (int i = 0; i < threads; ++i) {
    all.emplace_back(claimOften);
  }
  for (std::thread& each : all) {
    each.join();
  }
}

TEST(Shared, ClaimHasOneOwnerAlsoInsideAProcess) {
  const std::string directory = test::testDirectory();
  // A second path to the same directory. The claim must depend on the directory itself and not on
  // how its path is spelled.
  const std::string link = directory + "claims";
  ASSERT_EQ(::symlink(directory.c_str(), link.c_str()), 0);
  Claim claim;
  Claim second;
  EXPECT_EQ(claim.take(directory, "JOB"), FileError::none);
  EXPECT_EQ(Claim::look(link, "JOB"), FileError::inUse);
  EXPECT_EQ(second.take(link, "JOB"), FileError::inUse);
  EXPECT_FALSE(second.isHeld());
  // Names that differ in one letter are separate claims, and releasing one leaves the other alone.
  EXPECT_EQ(second.take(link, "JOC"), FileError::none);
  claim.release();
  EXPECT_EQ(Claim::look(directory, "JOB"), FileError::none);
  EXPECT_EQ(Claim::look(directory, "JOC"), FileError::inUse);
  EXPECT_EQ(claim.take(directory + "missing", "JOB"), FileError::notFound);
}

TEST(NamedMutex, IsRecursiveForItsThreadThroughAllObjects) {
  NamedMutex mutex("recursive");
  NamedMutex same("recursive");
  ASSERT_TRUE(mutex.isValid());
  EXPECT_FALSE(mutex.unlock());
  // Two levels through two objects. After one unlock the thread still has one, so the other thread
  // below is turned away.
  EXPECT_EQ(mutex.lock(), MutexResult::acquired);
  EXPECT_EQ(same.lock(), MutexResult::acquired);
  EXPECT_TRUE(mutex.unlock());
  std::thread([&] {
    EXPECT_FALSE(mutex.unlock());
    EXPECT_EQ(mutex.lock(1), MutexResult::timedOut);
  }).join();
  // Either object may release the remaining level, since both stand for one mutex.
  EXPECT_TRUE(same.unlock());
  EXPECT_FALSE(same.unlock());
  // A thread that ends while holding it passes it on.
  std::thread([&] { EXPECT_EQ(mutex.lock(), MutexResult::acquired); }).join();
  EXPECT_EQ(mutex.lock(1000), MutexResult::acquired);
  EXPECT_TRUE(mutex.unlock());
  // A name that is too long leaves an object that says it isn't valid.
  EXPECT_FALSE(NamedMutex(std::string(300, 'x')).isValid());
}

TEST(NamedMutex, OneThatIsDestroyedWhileHeldIsFree) {
  NamedMutex other("destroyed");  // keeps the memory in use
  {
    NamedMutex mutex("destroyed too");
    EXPECT_EQ(mutex.lock(), MutexResult::acquired);
    EXPECT_EQ(mutex.lock(), MutexResult::acquired);
  }
  // Needs another thread: this one could lock again anyway if it still held the mutex.
  std::thread([] { EXPECT_EQ(NamedMutex("destroyed too").lock(0), MutexResult::acquired); }).join();
}

TEST(NamedMutex, WaitingThreadGetsItFromOneThatTakesItAgainAtOnce) {
  NamedMutex mutex("fair");
  std::atomic<bool> done{false};
  std::atomic<int> rounds{0};
  // Holds the mutex nearly all the time and takes it again right after each release. Without some
  // fairness the waiting thread could run into its 5 seconds.
  std::thread greedy([&] {
    while (!done) {
      EXPECT_EQ(mutex.lock(), MutexResult::acquired);
      ++rounds;
      std::this_thread::sleep_for(std::chrono::milliseconds(3));
      EXPECT_TRUE(mutex.unlock());
    }
  });
  // Makes sure that the other thread is at work before the turns are counted.
  while (rounds == 0) {
    std::this_thread::yield();
  }
  const int before = rounds;
  for (int turn = 0; turn < 20; ++turn) {
    EXPECT_EQ(mutex.lock(5000), MutexResult::acquired);
    EXPECT_TRUE(mutex.unlock());
  }
  // One round for each turn, and some more when the machine is busy.
  EXPECT_LE(rounds - before, 200);
  done = true;
  greedy.join();
}

// Adds to a number in shared memory, which only the mutex protects, until it is killed.
const ChildProgram adder("adder", [](ChildContext& context) {
  NamedMutex mutex("sum");
  SharedMemory memory;
  EXPECT_EQ(memory.open("sum", 16), FileError::none);
  // `volatile` keeps the two stores separate and in order, as a kill can come between them. If it
  // leaves 8 and 7, the next owner writes 9 to both.
  auto* const sums = static_cast<volatile std::uint64_t*>(memory.data());
  for (;;) {
    const MutexGuard guard(mutex);
    if (guard.result != MutexResult::acquired) {
      return 2;
    }
    // Who was killed between the two has left them different: the next one mends that.
    const std::uint64_t next = std::max(sums[0], sums[1]) + 1;
    sums[0] = next;
    sums[1] = next;
    // Comes after the sums, so a kill may leave the counter one behind them but never ahead.
    ++context.counters[0];
  }
});

TEST(NamedMutex, ExcludesProcessesAndSurvivesTheirDeath) {
  NamedMutex mutex("sum");
  SharedMemory memory;
  // Stays open through all rounds, or the sum would start again at zero when both children are
  // dead.
  ASSERT_EQ(memory.open("sum", 16), FileError::none);
  std::uint64_t added = 0;
  constexpr int kills = 10;
  for (int round = 0; round < kills; ++round) {
    ChildProcess first(adder, {});
    ChildProcess second(adder, {});
    // The first child is killed after 100, 137, 174 and more additions, and the second must then
    // manage 100 more without it.
    ASSERT_TRUE(first.waitForCounter(0, 100 + round * 37));
    EXPECT_TRUE(first.kill());
    ASSERT_TRUE(second.waitForCounter(0, second.counter(0) + 100));
    EXPECT_TRUE(second.kill());
    added += first.counter(0) + second.counter(0);
  }
  const MutexGuard guard(mutex, 1000);
  ASSERT_EQ(guard.result, MutexResult::acquired);
  const auto* const sums = static_cast<std::uint64_t*>(memory.data());
  EXPECT_GE(std::max(sums[0], sums[1]), added);
  // Each kill can hide one addition that was stored but not yet counted. Ten rounds with two kills
  // each allow 20.
  EXPECT_LE(std::max(sums[0], sums[1]), added + 2 * kills);
}

TEST(PrivateFolder, IsOnlyTheUsersAndNoLink) {
  std::string folder;
  ASSERT_EQ(privateFolder(folder), FileError::none);
  EXPECT_EQ(folder.find(test::testDirectory()), 0u);
  EXPECT_EQ(folder.back(), '/');
  struct stat status{};
  ASSERT_EQ(::stat(folder.c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);

  // Without the slash, the calls below act on the name itself, also when it is a link.
  const std::string name = folder.substr(0, folder.size() - 1);
  ASSERT_EQ(::rmdir(name.c_str()), 0);
  std::filesystem::create_directory(test::testDirectory() + "elsewhere");
  ASSERT_EQ(::symlink("elsewhere", name.c_str()), 0);
  // A link is refused, and so is a real directory that others may enter.
  EXPECT_EQ(privateFolder(folder), FileError::accessDenied);
  ASSERT_EQ(::unlink(name.c_str()), 0);
  std::filesystem::create_directory(name);
  // Set explicitly, since the process's mask limits the mode that a new directory gets.
  ASSERT_EQ(::chmod(name.c_str(), 0777), 0);
  EXPECT_EQ(privateFolder(folder), FileError::accessDenied);
  ASSERT_EQ(::rmdir(name.c_str()), 0);
}

TEST(Thread, HasAPositiveIdOfItsOwn) {
  const std::uint32_t own = currentThreadId();
  EXPECT_GT(static_cast<std::int32_t>(own), 0);
  EXPECT_EQ(currentThreadId(), own);
  // Compared while this thread is alive, as an id may be used again after its thread has ended.
  std::thread([own] { EXPECT_NE(currentThreadId(), own); }).join();
}

}  // namespace
}  // namespace surveyjob::platform
