// Tasks with handles of their own for databases that they share: what the thread sanitizer looks
// at.
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <thread>
#include <vector>

#include "interface/job.h"

using namespace ODM;
using namespace surveyjob::test;

// Eight threads run the same loop on two shared jobs, with handles, an observer and a transaction
// made anew in every round. The number of objects found at the end must match the number counted
// while writing.
TEST(Tasks, ShareDatabases) {
  using Clock = std::chrono::steady_clock;
  const char* const seconds = std::getenv("SURVEYJOB_TEST_SECONDS");
  // Text that is no number becomes 0 here. The loop below still runs one round then, because its
  // condition stands at the end.
  const auto end = Clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 2);
  Storages storages;
  storages.recordCalls(false);
  Job jobs[] = {Job("A"), Job("B")};
  std::atomic<std::uint32_t> written = 0;
  struct Observer : DatabaseObserverI {
    void notify(const DatabaseEventC*) override {}
  };
  const auto work = [&](std::uint32_t task) {
    std::uint32_t round = 0;
    do {
      // Neighbouring tasks begin with different jobs and change over in every round: task 3 takes
      // B first, then A.
      Job& job = jobs[(task + round) % 2];
      DbDatabaseC database(objectOf(job.database));
      EXPECT_STREQ(database.GetDBName(), &job == jobs ? "A" : "B");
      EXPECT_EQ(objectOf(*database.GetConnection()), objectOf(job.connection));
      EXPECT_TRUE(DbConnectionC(objectOf(job.connection)).IsConnected());
      Observer observer;
      EXPECT_TRUE(database.RegisterObserver(&observer));
      DatabaseObserverI* observing = nullptr;
      EXPECT_TRUE(database.RetrieveObserver(0, &observing));
      EXPECT_TRUE(observing);
      EXPECT_TRUE(database.DeregisterObserver(&observer));
      DbTransactionC transaction;
      // Rounds 3, 7, 11 and so on ask for dirty reading and create nothing.
      transaction.Begin(true, round % 4 == 3);
      if (!transaction.GetAllowDirtyReadOnly()) {
        const DbApplicationRefC made = DbApplicationC::CreateApplication(&database);
        made->SetVersion(task);
        transaction.Checkpoint();
        written += 1;
        EXPECT_EQ(made->GetVersion(), task);
      }
      DbApplicationIteratorC each;
      DbApplicationExtentC(&database).SetupIterator(nullptr, each);
      DbApplicationRefC found;
      for (int i = 0; i < 10 && each.Next(found); ++i) {
        // The versions are the numbers of the tasks, 0 to 7, whichever task made the object.
        EXPECT_LT(found->GetVersion(), 8u);
      }
      transaction.Commit();
    } while (Clock::now() < end && ++round < 2000);
  };
  std::vector<std::thread> tasks;
  for (std::uint32_t task = 0; task < 8; ++task) {
    tasks.emplace_back(work, task);
  }
  for (std::thread& task : tasks) {
    // The tasks use locals of this test by reference, so they must be over before the counts are
    // compared.
    task.join();
  }
  EXPECT_EQ(DbApplicationExtentC(&jobs[0].database).Cardinality() +
                DbApplicationExtentC(&jobs[1].database).Cardinality(),
            written);
}
