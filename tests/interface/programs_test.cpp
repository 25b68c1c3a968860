// The whole system at work: programs with two tasks each, on jobs in one folder and on the
// coordinate systems that they share, while one after the other is killed. Afterwards every job
// holds what was acknowledged, and nothing by halves.
#include <surveyjob/surveyjob.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <iterator>
#include <mutex>
#include <random>
#include <set>
#include <thread>

#include "interface/stored_job.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// A larger number needs changes in the test as well: it makes the jobs of tasks 0 and 1 by name,
// and it tells tasks apart by the single digit that an id begins with.
constexpr int tasks = 2;           // of a program
constexpr int together = 5;        // points of one commit
// Commit i deletes commit i - 4. If a run starts at 10, commit 14 deletes commit 10 and leaves 11
// to 14.
constexpr std::uint32_t kept = 4;  // commits whose points are left; a later one deletes the others

/// One program uses storage.h, whose functions only one thread may call at a time.
enum class Way { sharedJob, ownJobs, storageFunctions };
// The index is the number of the program, which is also part of the names of its jobs.
constexpr Way programs[] = {Way::sharedJob, Way::sharedJob, Way::ownJobs, Way::storageFunctions};

// Both tasks of program 0 get "J0", while those of program 2 get "J20" and "J21".
std::string jobOf(int program, int task) {
  return 'J' + std::to_string(program) +
         (programs[program] == Way::sharedJob ? "" : std::to_string(task));
}

/// Points of one commit of one task: they begin alike.
std::wstring idOf(int task, std::uint32_t commit, int point) {
  // Task 1, commit 23 and point 4 give "1-23-4".
  return std::to_wstring(task) + L'-' + std::to_wstring(commit) + L'-' + std::to_wstring(point);
}

// The first coordinate repeats after 1000 commits, so commit 1003 lies at 30 like commit 3. All
// values stay between 0 and 9990, well inside the rectangle that readJob searches.
SDI::PositionC positionOf(std::uint32_t commit, int point) {
  SDI::PositionC position;
  position.GetImpl()->system = {3, 1, 2};
  position.GetImpl()->point = {commit % 1000 * 10.0, point * 10.0, 1};
  position.GetImpl()->coordinateClass = 20;
  return position;
}

void addPoints(DbDatabaseC& database, int task, std::uint32_t commit) {
  // One application is the creator of all points of the commit and also owns their results.
  // deletePoints depends on this to get from one point to the others.
  const DbApplicationRefC application = DbApplicationC::CreateApplication(&database);
  application->SetApplId(L"Survey");
  for (int i = 0; i < together; ++i) {
    const DbAbstractPointRefC id = DbAbstractPointC::CreateAbstractPoint(&database);
    id->SetPointId(idOf(task, commit, i).c_str());
    DbTechnicalPointC* const point = DbTechnicalPointC::CreateTechnicalPoint(&database);
    point->SetAbstractPoint(id);
    point->SetPosition(positionOf(commit, i));
    point->SetCreatorApplication(application);
    DbPointResultC* const result = DbPointResultC::CreatePointResult(&database);
    result->SetApplication(application);
    result->SetTechnicalPoint(point);
    result->SetRoleName("Measured");
  }
}

/// What names others goes before them.
void deletePoints(DbDatabaseC& database, int task, std::uint32_t commit) {
  // Point 0 leads to the application, and its results lead to all points of the commit. The commit
  // must still be there, because what is selected is used without a check for null.
  const DbTechPointIdFilterC first(idOf(task, commit, 0).c_str(), false);
  const DbApplicationRefC application =
      DbTechnicalPointExtentC(&database).SelectElement(&first)->GetCreatorApplication();
  DbPointResultIteratorC results;
  application->GetPointResultSet()->SetupIterator(nullptr, results);
  for (DbPointResultRefC result; results.Next(result);) {
    // Point and id are fetched first, since they are reached only through the result that is about
    // to go.
    DbTechnicalPointRefC point = result->GetTechnicalPoint();
    DbAbstractPointRefC id = point->GetAbstractPoint();
    result.DeleteObject();
    point.DeleteObject();
    id.DeleteObject();
  }
  DbObjectC::DeleteObject(application.Ptr());
}

/// The coordinate systems of all jobs of the folder.
std::unique_ptr<StoredJob> openShared(const std::string& directory) {
  startStorageBinding();
  startInterface();
  // This connection only tells the name of the shared database, which is then opened under that
  // name like a job.
  DbConnectionC connection;
  connection.SelectStorageType(nullptr);
  connection.Connect(directory.c_str());
  return std::make_unique<StoredJob>(directory, connection.GetGlobalTrafoSetName());
}

void workWithObjects(ChildContext& context, DbDatabaseC& database, DbDatabaseC& shared, int task,
                     std::uint32_t first) {
  for (std::uint32_t i = first;; ++i) {
    commit([&] {
      addPoints(database, task, i);
      // A run deletes only its own commits. The last points of an earlier run stay, and the test
      // expects to find them.
      if (i >= first + kept) {
        deletePoints(database, task, i - kept);
      }
      // Every sixteenth commit changes the job and the shared database in one transaction. Process
      // id and task in the name keep the ellipsoids of different writers apart.
      if (i % 16 == 0) {
        const std::wstring name = std::to_wstring(::getpid()) + L' ' + idOf(task, i, 0);
        const DbEllipsoidC prototype(name.c_str(), 6378137, 1 / 298.3, 0, 0);
        DbEllipsoidC::CreateEllipsoid(&shared, &prototype);
      }
    });
    // The counter moves only after the commit has returned. A kill between the two leaves a commit
    // that is stored but not counted, so the test has to accept one commit more than the counter
    // tells.
    context.counters[task] = i + 1;
  }
}

void workWithFunctions(ChildContext& context, short job, int task, std::uint32_t first) {
  // Being static, the mutex is the same for both threads, so their calls of KV7_Add never overlap.
  // Here each call adds a single point, and no point is deleted later.
  static std::mutex oneAtATime;
  for (std::uint32_t i = first;; ++i) {
    const std::lock_guard lock(oneAtATime);
    KV7_PNTCOORD point;
    // Even with a commit number of ten digits the id has only 14 characters.
    WStringC<16>(idOf(task, i, 0).c_str()).convertToUtf8(point.info.PointID, 49);
    point.coord.CSysK = 3;
    point.coord.DatmK = 1;
    point.coord.X = i % 1000 * 10.0;
    if (KV7_Add(job, point, nullptr, nullptr) != KV7_OK) {
      std::exit(3);
    }
    if (i % 16 == 0) {
      KV7_REFELLIPS ellipsoid;
      std::snprintf(ellipsoid.name, sizeof ellipsoid.name, "%d %d-%u", ::getpid(), task, i);
      ellipsoid.semiMajorAxis = 6378137;
      ellipsoid.flattening = 1 / 298.3;
      if (KV7_Add(0, ellipsoid) != KV7_OK) {
        std::exit(4);
      }
    }
    context.counters[task] = i + 1;
  }
}

// Works until it is killed. Counter n tells which commits of task n are acknowledged.
const ChildProgram program("field program", [](ChildContext& context) {
  // The arguments are the folder, the index into programs and the number of the first commit, in
  // the order in which the test passes them.
  const std::string& directory = context.arguments[0];
  const int number = std::stoi(context.arguments[1]);
  const auto first = static_cast<std::uint32_t>(std::stoul(context.arguments[2]));
  std::vector<std::thread> threads;
  if (programs[number] == Way::storageFunctions) {
    KV7_Init(INIT_MODE::Normal);
    KV7_SetWorkDB(directory.c_str());
    for (int task = 0; task < tasks; ++task) {
      KV7_PROJECT project;
      std::snprintf(project.name, sizeof project.name, "%s", jobOf(number, task).c_str());
      short job = 0;
      const short status = KV7_Open(project, job, KV7_OPENMODE::Exclusive);
      if (status != KV7_OK) {
        std::printf("KV7_Open: %d\n", status);
        return 2;
      }
      // The job number and the task are copied into the thread, because both variables change or
      // end with this turn of the loop.
      threads.emplace_back(
          [&context, job, task, first] { workWithFunctions(context, job, task, first); });
    }
  } else {
    const auto shared = openShared(directory);
    std::vector<std::unique_ptr<StoredJob>> jobs;
    for (int task = 0; task < tasks; ++task) {
      // With a shared job only task 0 opens one, and task 1 gets the same object from jobs.back(),
      // so that two threads work on one database.
      if (task == 0 || programs[number] == Way::ownJobs) {
        jobs.push_back(std::make_unique<StoredJob>(directory, jobOf(number, task).c_str()));
      }
      threads.emplace_back([&context, &shared, job = jobs.back().get(), task, first] {
        workWithObjects(context, job->database, shared->database, task, first);
      });
    }
    // Waiting inside the block keeps the shared database and the jobs alive while the threads use
    // them.
    threads[0].join();
  }
  threads[0].join();
  return 0;
});

/// What one run of a program has acknowledged.
struct RunT {
  int program;
  std::uint32_t first;
  // One past the last acknowledged commit of each task; it equals first if there was none.
  std::uint32_t end[tasks];
};

using Ids = std::set<std::wstring>;

/// The points that a task has left behind after so many commits.
Ids idsAfter(const RunT& run, int task, std::uint32_t end) {
  // For a run from 10 with end 17, a task with objects leaves commits 13 to 16, five points each.
  // With the storage functions it leaves point 0 of each commit from 10 to 16.
  Ids ids;
  const bool withObjects = programs[run.program] != Way::storageFunctions;
  for (std::uint32_t i = run.first; i < end; ++i) {
    for (int k = 0; k < (withObjects ? together : 1); ++k) {
      if (!withObjects || i + kept >= end) {
        ids.insert(idOf(task, i, k));
      }
    }
  }
  return ids;
}

/// All points of a job. Checks that whatever they and the measurements name is there, and that the
/// map knows them all.
Ids readJob(const std::string& directory, const std::string& name) {
  StoredJob job(directory, name.c_str());
  Ids ids;
  commit([&] {
    const DbTechnicalPointExtentC points(&job.database);
    DbTechnicalPointIteratorC each;
    points.SetupIterator(nullptr, each);
    for (DbTechnicalPointRefC point; each.Next(point);) {
      ids.insert(point->GetAbstractPoint()->GetPointId());
      if (!point->GetCreatorApplication().IsNull()) {
        EXPECT_NO_THROW(point->GetCreatorApplication()->GetApplType());
      }
    }
    DbPointResultIteratorC results;
    DbPointResultExtentC(&job.database).SetupIterator(nullptr, results);
    for (DbPointResultRefC result; results.Next(result);) {
      // This needs the complete set of ids from the loop above, so the points are read before the
      // results.
      EXPECT_TRUE(ids.contains(result->GetTechnicalPoint()->GetAbstractPoint()->GetPointId()));
      EXPECT_NO_THROW(result->GetApplication()->GetApplType());
    }
    SDI::RectangleC everywhere;
    *everywhere.GetImpl() = {{3, 1, 2}, {-1, -1, 0}, {1e6, 1e6, 0}};
    const DbTechPointRectangleFilterC onMap(everywhere);
    EXPECT_EQ(points.Count(&onMap), points.Cardinality()) << name;
    // The set holds equal ids once, so a point stored twice would make it smaller than the number
    // of points.
    EXPECT_EQ(ids.size(), points.Cardinality()) << name;
  });
  return ids;
}

}  // namespace

// Each program runs as a child process. Until time is up, a random one is killed, its counters are
// noted as a run, and it is started again with fresh commit numbers. At the end all are killed,
// and the points in each job are compared with what the runs should have left.
TEST(Programs, KeepWhatTheyAcknowledgeWhenTheyAreKilled) {
  const char* const wanted = std::getenv("SURVEYJOB_TEST_SECONDS");
  // Text without a leading number counts as 0, and then no program is killed before the final
  // round.
  const std::chrono::seconds time(wanted ? std::atoi(wanted) : 8);
  const std::string directory = testDirectory() + "Programs/";
  {
    StoredJob maker(directory, "OTHER", Make::yes);
    for (int number = 0; number < static_cast<int>(std::size(programs)); ++number) {
      maker.connection.CreateDatabase(jobOf(number, 0).c_str());
      if (jobOf(number, 0) != jobOf(number, 1)) {
        maker.connection.CreateDatabase(jobOf(number, 1).c_str());
      }
    }
  }

  std::vector<RunT> runs;
  std::vector<std::unique_ptr<ChildProcess>> children;
  std::uint32_t current[std::size(programs)] = {};
  const auto start = [&](int number) {
    return std::make_unique<ChildProcess>(
        program, std::vector<std::string>{directory, std::to_string(number),
                                          std::to_string(current[number])});
  };
  const auto end = [&](int number) {
    ChildProcess& child = *children[static_cast<std::size_t>(number)];
    EXPECT_TRUE(child.kill()) << "program " << number << " ended by itself: " << child.wait();
    RunT run{number, current[number], {}};
    for (std::size_t task = 0; task < tasks; ++task) {
      // A counter below first means that nothing was acknowledged in this run, which then counts
      // as empty.
      run.end[task] = std::max(static_cast<std::uint32_t>(child.counter(task)), run.first);
      // If the tasks end at 17 and 15, commit 17 may be stored without being acknowledged. The
      // next run therefore starts at 18, and no number is used twice.
      current[number] = std::max(current[number], run.end[task] + 1);
    }
    runs.push_back(run);
  };
  for (int number = 0; number < static_cast<int>(std::size(programs)); ++number) {
    children.push_back(start(number));
  }
  std::mt19937 random(std::random_device{}());
  const auto deadline = std::chrono::steady_clock::now() + time;
  while (std::chrono::steady_clock::now() < deadline) {
    std::this_thread::sleep_for(std::chrono::milliseconds(300 + random() % 1000));
    const int number = static_cast<int>(random() % std::size(programs));
    end(number);
    children[static_cast<std::size_t>(number)] = start(number);
  }
  for (int number = 0; number < static_cast<int>(std::size(programs)); ++number) {
    end(number);
  }

  std::uint32_t commits = 0;
  for (int number = 0; number < static_cast<int>(std::size(programs)); ++number) {
    for (int task = 0; task < tasks; ++task) {
      SCOPED_TRACE(jobOf(number, task) + " task " + std::to_string(task));
      Ids found;
      for (const std::wstring& id : readJob(directory, jobOf(number, task))) {
        // A shared job holds the points of both tasks, so only those whose id begins with this
        // task's digit count here.
        if (id[0] == L'0' + task) {
          found.insert(id);
        }
      }
      for (const RunT& run : runs) {
        if (run.program == number) {
          // The commit under way when the program was killed is there as a whole, or not at all.
          const Ids acknowledged = idsAfter(run, task, run.end[task]);
          // With end 17 a task with objects has either commits 13 to 16 or commits 14 to 17,
          // because commit 17 also deletes commit 13. Any mixture equals neither set.
          const Ids oneMore = idsAfter(run, task, run.end[task] + 1);
          Ids ofRun;
          for (const Ids* const ids : {&acknowledged, &oneMore}) {
            // ofRun collects whatever is found of either set. It is then taken out of found, so
            // that only points that belong to no run remain.
            std::ranges::set_intersection(found, *ids, std::inserter(ofRun, ofRun.end()));
          }
          EXPECT_TRUE(ofRun == acknowledged || ofRun == oneMore) << run.first;
          for (const std::wstring& id : ofRun) {
            found.erase(id);
          }
          commits += run.end[task] - run.first;
        }
      }
      EXPECT_TRUE(found.empty()) << found.size() << " points that nobody should have left";
    }
  }
  // Without this the test could pass although the programs had hardly done anything.
  EXPECT_GT(commits, 100u);
  const auto shared = openShared(directory);
  commit([&] {
    DbEllipsoidIteratorC each;
    DbEllipsoidExtentC(&shared->database).SetupIterator(nullptr, each);
    std::uint32_t count = 0;
    for (DbEllipsoidRefC ellipsoid; each.Next(ellipsoid); ++count) {
      EXPECT_NE(ellipsoid->GetName()[0], 0);
    }
    EXPECT_EQ(count, DbEllipsoidExtentC(&shared->database).Cardinality());
  });
}
