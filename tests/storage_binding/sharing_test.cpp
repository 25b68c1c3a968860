// Threads and processes that use the same job at the same time.
#include <surveyjob/errors.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "object_layer/core/extent.h"
#include "object_layer/error_of.h"
#include "object_layer/survey/application.h"
#include "storage_binding/database_fixture.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Applications = d_ExtentC<ApplicationC>;

void store(d_DatabaseC& database, std::uint32_t type) {
  inTransaction([&] { createObject<ApplicationC>(&database, L"Survey", type % 4, 15000 + type); });
}

std::uint32_t count(d_DatabaseC& database) {
  d_TransactionC transaction;
  transaction.begin(false, true);
  return Applications(&database).cardinality();
}

}  // namespace

using SharingTest = DatabaseTest;

// Writers, and readers whose long filtered walks let them in.
TEST_F(SharingTest, ThreadsReadAndWriteTogether) {
  const auto job = newJob();
  inTransaction([&] {
    for (std::uint32_t i = 0; i < 500; ++i) {
      createObject<ApplicationC>(&job->database, L"Survey", i % 4, 15000 + i % 100);
    }
  });
  std::atomic<bool> isOver{false};
  std::atomic<std::uint32_t> written{500};
  std::atomic<std::uint32_t> walks{0};
  std::vector<std::thread> threads;
  for (std::uint32_t number = 0; number < 8; ++number) {
    threads.emplace_back([&, number] {
      OpenJob own(directory, "JOB", number % 2 == 0 ? AS_Read_Write : AS_Read_Only);
      for (std::uint32_t round = 0; !isOver; ++round) {
        if (number % 2 == 0) {
          store(own.database, round);
          ++written;
          continue;
        }
        d_TransactionC transaction;
        transaction.begin(false, true);
        const ApplTypeFilterC filter(15000 + round % 100, false);
        d_IteratorC<ApplicationC> iterator;
        Applications(&own.database).select(&filter, nullptr, iterator);
        for (d_RefC<ApplicationC> each; iterator.next(each);) {
          EXPECT_EQ(each->getApplType(), 15000 + round % 100);
        }
        transaction.commit();
        ++walks;
        if (round % 16 == 15) {
          own.database.close();
          own.database.open("JOB", AS_Read_Only);
        }
      }
    });
  }
  std::this_thread::sleep_for(std::chrono::seconds(2));
  isOver = true;
  for (std::thread& thread : threads) {
    thread.join();
  }
  EXPECT_EQ(count(job->database), written);
  EXPECT_GT(walks, 4u);
}

namespace {

const ChildProgram visitor("visitors of a job", [](ChildContext& context) {
  startStorageBinding();
  for (std::uint32_t stored = 0; stored < 5;) {
    OpenJob job(context.arguments[0]);
    const std::uint32_t error = errorOf([&] { job.database.open("JOB", AS_Read_Write); });
    if (error == 0) {
      store(job.database, stored++);
    } else {
      EXPECT_EQ(error, 20040u);  // another process has it
      ++context.counters[0];
    }
  }
  return 0;
});

}  // namespace

TEST_F(SharingTest, ProcessesTakeTurns) {
  newJob()->database.close();
  std::vector<std::unique_ptr<ChildProcess>> children;
  for (int i = 0; i < 4; ++i) {
    children.push_back(
        std::make_unique<ChildProcess>(visitor, std::vector<std::string>{directory}));
  }
  for (const auto& child : children) {
    EXPECT_EQ(child->wait(), 0);
  }
  OpenJob job(directory, "JOB");
  EXPECT_EQ(count(job.database), 20u);
}

// What belongs to a closed database is refused, also when another one has taken its handle.
TEST_F(SharingTest, WalksEndWithTheirDatabase) {
  const auto job = newJob();
  store(job->database, 1);
  store(job->database, 2);
  d_TransactionC transaction;
  transaction.begin(false, true);
  d_IteratorC<ApplicationC> iterator;
  const Applications extent(&job->database);
  extent.setup_iterator(nullptr, iterator);

  EXPECT_TRUE(iterator.not_done());
  job->database.close();
  EXPECT_EQ(errorOf([&] { iterator.advance(); }), 20039u);
  EXPECT_EQ(errorOf([&] { (void)extent.cardinality(); }), 20039u);
  job->connection.createDatabase("OTHER");
  job->database.open("OTHER", AS_Read_Write);
  EXPECT_EQ(errorOf([&] { iterator.advance(); }), 20039u);
}
