// Threads and processes that use the same job at the same time.
#include <surveyjob/errors.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "object_layer/catalogue/ellipsoid.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/core/extent.h"
#include "object_layer/error_of.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "platform/file.h"
#include "storage_binding/database_fixture.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Applications = d_ExtentC<ApplicationC>;

void store(d_DatabaseC& database, std::uint32_t type) {
  inTransaction([&] { createObject<ApplicationC>(&database, L"Survey", type % 4, 15000 + type); });
}

std::uint32_t count(d_DatabaseC& database) {
  // The transaction only reads, so it is left to its destructor without a commit.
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
    // Gives each of the 100 types from 15000 to 15099 five times, so the first walk for any of
    // them has something to find.
    for (std::uint32_t i = 0; i < 500; ++i) {
      createObject<ApplicationC>(&job->database, L"Survey", i % 4, 15000 + i % 100);
    }
  });
  std::atomic<bool> isOver{false};
  // Starts at the number of objects stored above and grows by one after each store, so at the end
  // it is the exact count that the job must hold.
  std::atomic<std::uint32_t> written{500};
  std::atomic<std::uint32_t> walks{0};
  std::vector<std::thread> threads;
  for (std::uint32_t number = 0; number < 8; ++number) {
    // The number is copied because the loop goes on changing it. The rest is shared by reference,
    // which holds because all threads are joined before these variables go.
    threads.emplace_back([&, number] {
      // Each thread has a connection of its own: the four even numbers write, the four odd ones
      // read.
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
        // After every sixteenth walk, at rounds 15, 31 and so on, a reader closes and opens its
        // database again, so that opening also happens in the midst of the writing. The walk's
        // transaction has been committed by then.
        if (round % 16 == 15) {
          own.database.close();
          own.database.open("JOB", AS_Read_Only);
        }
      }
    });
  }
  // The variable makes the test run longer or shorter. Text that is no number counts as 0 seconds,
  // and without the variable it runs for 2.
  const char* const seconds = std::getenv("SURVEYJOB_TEST_SECONDS");
  std::this_thread::sleep_for(std::chrono::seconds(seconds ? std::atoi(seconds) : 2));
  // Each thread ends the round it is in before it sees this. The counters are final only after the
  // joins, so the checks come below them.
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
  // Only a successful open moves the count on, so each process tries until it has stored five
  // objects, however often it is turned away. The job object lives for a single round, which gives
  // the other processes a chance between two stores.
  for (std::uint32_t stored = 0; stored < 5;) {
    OpenJob job(context.arguments[0]);
    const std::uint32_t error = errorOf([&] { job.database.open("JOB", AS_Read_Write); });
    if (error == 0) {
      store(job.database, stored++);
    } else {
      EXPECT_EQ(error, ERR_Database_Open);  // another process has it
      ++context.counters[0];
    }
  }
  return 0;
});

}  // namespace

TEST_F(SharingTest, ProcessesTakeTurns) {
  // This process must let go of the job first, or the children would find it in use.
  newJob()->database.close();
  std::vector<std::unique_ptr<ChildProcess>> children;
  for (int i = 0; i < 4; ++i) {
    children.push_back(
        std::make_unique<ChildProcess>(visitor, std::vector<std::string>{directory}));
  }
  // All children are started before the first wait, so that they compete for the job.
  for (const auto& child : children) {
    EXPECT_EQ(child->wait(), 0);
  }
  OpenJob job(directory, "JOB");
  // Four processes with five objects each make 20, so no store may be lost when the job changes
  // hands.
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

  // The walk stands on an object here, so the errors below come from the closing and not from an
  // end of the walk.
  EXPECT_TRUE(iterator.not_done());
  job->database.close();
  EXPECT_EQ(errorOf([&] { iterator.advance(); }), ERR_Database_Closed);
  EXPECT_EQ(errorOf([&] { (void)extent.cardinality(); }), ERR_Database_Closed);
  job->connection.createDatabase("OTHER");
  // The same database object now stands for another job. An iterator that checked merely whether
  // its database is open would walk on in the wrong one.
  job->database.open("OTHER", AS_Read_Write);
  EXPECT_EQ(errorOf([&] { iterator.advance(); }), ERR_Database_Closed);
}

namespace {

/// Walks while another task deletes every second object just before the walk comes to it.
template <class T>
std::uint32_t walkOverDeleted(d_DatabaseC& database, const FilterC<T>* filter,
                              const SortCriterionC<T>& order) {
  d_TransactionC transaction;
  transaction.begin(false, true);
  d_IteratorC<T> iterator;
  d_ExtentC<T>(&database).select(filter, &order, iterator);
  std::uint32_t seen = 0;
  for (; iterator.not_done(); iterator.advance()) {
    EXPECT_NE(iterator.get_element().ptr(), nullptr);
    ++seen;
    // A copy of the iterator looks one object ahead, while the walk itself stays where it is.
    d_IteratorC<T> next(iterator);
    next.advance();
    if (next.not_done()) {
      // The delete runs in a transaction of another thread, as this one has its own open. Joining
      // at once makes sure that it is over before the walk advances. The last object of an odd
      // number has no successor, and nothing is deleted then.
      std::thread([object = next.get_element()]() mutable {
        inTransaction([&] { object.delete_object(); });
      }).join();
    }
  }
  transaction.commit();
  return seen;
}

}  // namespace

TEST_F(SharingTest, WalksPassOverWhatOthersDelete) {
  const auto job = newJob();
  d_RefC<ApplicationC> application;
  inTransaction([&] {
    application = createObject<ApplicationC>(&job->database, L"Survey", 0, 15000);
    for (int i = 0; i < 120; ++i) {
      auto* code = createObject<FreeCodeC>(&job->database);
      code->setTimeStamp(i);
      code->setCreatorApplication(application);
      auto* point =
          createObject<AbstractPointC>(&job->database, (L"P" + std::to_wstring(i)).c_str());
      auto* position = createObject<TechnicalPointC>(&job->database);
      position->setAbstractPoint(d_RefC<AbstractPointC>(point));
      PositionC place;
      place.system = {3, 1, 0};
      place.coordinateClass = 35;
      // The places run from 0 to 119 along one axis, all within the rectangle used below, so the
      // area filter leaves none out.
      place.point = {double(i), 0, 0};
      position->setPosition(place);
    }
    d_TransactionC::current()->checkpoint();
    application = d_RefC<ApplicationC>(application);
  });
  const FreeCodeApplicationFilterC children(application);
  using Codes = SortCriterionC<FreeCodeC>;
  using Points = SortCriterionC<TechnicalPointC>;
  // Each walk sees every second object and leaves just those it saw, so the order of these calls
  // matters. The codes go from 120 to 60 and then 30, the positions from 120 to 60, 30 and 15. The
  // filter by application drops nothing, because all codes have the same creator.
  EXPECT_EQ(walkOverDeleted<FreeCodeC>(job->database, nullptr, Codes()), 60u);
  EXPECT_EQ(walkOverDeleted<FreeCodeC>(job->database, &children, Codes(SO_Descending, 2)), 30u);
  const TechPointRectangleFilterC area(RectangleC({3, 1, 0}, {-1, -1, 0}, {200, 1, 0}));
  EXPECT_EQ(walkOverDeleted<TechnicalPointC>(job->database, &area, Points(SO_Ascending, 4)), 60u);
  EXPECT_EQ(walkOverDeleted<TechnicalPointC>(job->database, &area, Points(SO_Ascending, 1)), 30u);
  EXPECT_EQ(walkOverDeleted<TechnicalPointC>(job->database, nullptr, Points()), 15u);
}

// The coordinate systems that jobs share belong to a directory, and the library knows one at a
// time.
TEST_F(SharingTest, DirectoriesHaveTheirOwnCoordinateSystems) {
  std::unique_ptr<OpenJob> jobs[2];
  std::vector<std::wstring> names[2];
  for (int i = 0; i < 2; ++i) {
    jobs[i] = std::make_unique<OpenJob>(directory + std::to_string(i), "GLOBAL_TRAFO_SET");
  }
  for (int number = 0; number < 7; ++number) {
    // Numbers 0, 3 and 6 go to the second directory, and 1, 2, 4 and 5 to the first. The single
    // digits make the order of creation the order by name as well.
    const int i = number % 3 == 0;
    names[i].push_back(L"E" + std::to_wstring(number));
    inTransaction(
        [&] { createObject<EllipsoidC>(&jobs[i]->database)->setName(names[i].back().c_str()); });
  }
  d_TransactionC transaction;
  transaction.begin();
  d_IteratorC<EllipsoidC> iterators[2];
  const SortCriterionC<EllipsoidC> byName(SO_Ascending, 1);
  for (int i = 0; i < 2; ++i) {
    d_ExtentC<EllipsoidC>(&jobs[i]->database).select(nullptr, &byName, iterators[i]);
  }
  // Both walks are open at once and advance in turn, so that each step has to switch to the other
  // directory. At place 3 the second walk must have ended while the first still has E5. The
  // assertion on this also keeps the index within the names.
  for (std::size_t place = 0; place < 4; ++place) {
    for (int i = 0; i < 2; ++i) {
      EXPECT_EQ(d_ExtentC<EllipsoidC>(&jobs[i]->database).cardinality(), names[i].size());
      ASSERT_EQ(iterators[i].not_done(), place < names[i].size());
      if (iterators[i].not_done()) {
        EXPECT_EQ(iterators[i].get_element()->getName(), names[i][place]);
        iterators[i].advance();
      }
    }
  }
}

TEST_F(SharingTest, ConnectionsReadWhatOthersHaveWritten) {
  const auto job = newJob();
  store(job->database, 1);
  OpenJob other(directory, "JOB");
  inTransaction([&] {
    // This reference is taken before the other connection writes, and is read again after the
    // checkpoint without a new search. It must then show the new version.
    const d_RefC<ApplicationC> found = Applications(&job->database).select_element(nullptr);
    Applications(&other.database).select_element(nullptr)->setVersion(7);
    d_TransactionC::current()->checkpoint();
    EXPECT_EQ(found->getVersion(), 7u);
  });
}

// A point gets another number when its first position goes, and that one the number of another
// point.
TEST_F(SharingTest, ConnectionsKnowThePointsThatOthersMove) {
  const std::unique_ptr<OpenJob> job = newJob();
  OpenJob other(directory, "JOB");
  // The test runs twice with the two connections in exchanged roles, as the result must not depend
  // on which one was opened first.
  d_DatabaseC* const orders[][2] = {{&job->database, &other.database},
                                    {&other.database, &job->database}};
  for (const auto& [moving, changing] : orders) {
    d_RefC<TechnicalPointC> positions[4];
    inTransaction([&, database = moving] {
      for (int i = 0; i < 4; ++i) {  // the last one is the second of the first point
        positions[i] = createObject<TechnicalPointC>(database);
        // Positions 0 to 2 get points of their own, and position 3 shares that of position 0. The
        // letter in the id keeps the points of the second round apart from those of the first.
        positions[i]->setAbstractPoint(
            i == 3
                ? positions[0]->getAbstractPoint()
                : d_RefC<AbstractPointC>(createObject<AbstractPointC>(
                      database,
                      (std::to_wstring(i) + (database == &job->database ? L"A" : L"B")).c_str())));
      }
    });
    inTransaction([&, database = changing] {
      const d_RefC<TechnicalPointC> last =
          d_ExtentC<TechnicalPointC>(database).create_ref_for_unique_id(
              positions[3]->getObjectId().getUniqueId());
      last->modifyStatus(2, 0);
      // Position 0 must take the point of position 1 before that one moves on. In the opposite
      // order both would end at point 2.
      positions[0]->setAbstractPoint(positions[1]->getAbstractPoint());
      positions[1]->setAbstractPoint(positions[2]->getAbstractPoint());
    });
    inTransaction([&] {
      EXPECT_EQ(positions[3]->getStatus(), 2u);
      std::wstring points;
      // The first character of an id is the number of its point. Position 0 is now at point 1,
      // positions 1 and 2 are at point 2, and position 3 has stayed at point 0, which gives 1220.
      for (const d_RefC<TechnicalPointC>& position : positions) {
        points += position->getAbstractPoint()->getPointId()[0];
      }
      EXPECT_EQ(points, L"1220");
    });
  }
}

// A point has another number since its first position went: the connection that did not see it go
// has kept a reference to it.
TEST_F(SharingTest, ConnectionsFindThePointsThatOthersHaveMoved) {
  const std::unique_ptr<OpenJob> job = newJob();
  OpenJob other(directory, "JOB");
  d_RefC<TechnicalPointC> positions[3];
  inTransaction([&] {
    const auto newPoint = [&](const wchar_t* id) {
      return d_RefC<AbstractPointC>(createObject<AbstractPointC>(&job->database, id));
    };
    const d_RefC<AbstractPointC> points[] = {newPoint(L"A"), newPoint(L"B")};
    for (int i = 0; i < 3; ++i) {
      positions[i] = createObject<TechnicalPointC>(&job->database);
      // Positions 0 and 1 belong to point A and position 2 to point B, so A still has a position
      // when the first one leaves.
      positions[i]->setAbstractPoint(points[i / 2]);
    }
  });
  d_RefC<AbstractPointC> kept;
  d_RefC<TechnicalPointC> last;
  // The second connection takes its references to point A and to position 2 before anything moves,
  // and they are kept beyond this transaction.
  inTransaction([&] {
    const d_ExtentC<TechnicalPointC> all(&other.database);
    kept =
        all.create_ref_for_unique_id(positions[0]->getObjectId().getUniqueId())->getAbstractPoint();
    last = all.create_ref_for_unique_id(positions[2]->getObjectId().getUniqueId());
  });
  inTransaction([&] { positions[0]->setAbstractPoint(positions[2]->getAbstractPoint()); });
  // The kept reference is older than the move of position 0, but must still lead to point A and
  // not to whichever point has its former number.
  inTransaction([&] { last->setAbstractPoint(kept); });
  // Read through the first connection, which has to see the change made by the second.
  inTransaction([&] { EXPECT_STREQ(positions[2]->getAbstractPoint()->getPointId(), L"A"); });
}

// Their jobs have the same numbers.
TEST_F(SharingTest, DirectoriesHaveTheirOwnJobs) {
  OpenJob jobs[] = {OpenJob(directory + "0/"), OpenJob(directory + "1/")};
  const char* const names[] = {"ZERO", "ONE"};
  for (int i = 0; i < 2; ++i) {
    jobs[i].connection.createDatabase(names[i]);
    jobs[i].database.open(names[i], AS_Read_Write);
  }
  const auto jobOf = [](OpenJob& job) { return d_RefC<JobC>(job.database.lookup_object("JOB")); };
  // Only the first job is changed. Looking up both afterwards shows whether the change has leaked
  // to the job with the same number in the other directory.
  inTransaction([&] { jobOf(jobs[0])->setComment(L"of the first directory"); });
  inTransaction([&] {
    EXPECT_STREQ(jobOf(jobs[0])->getComment(), L"of the first directory");
    EXPECT_STREQ(jobOf(jobs[1])->getComment(), L"");
  });
  EXPECT_TRUE(surveyjob::platform::fileExists(directory + "1/ONE.XCF"));
}
