// Several programs work with the same jobs at once: they make, fill, rename, copy and remove them,
// and are killed at any moment. A ledger that they share says what each job must hold.
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <memory>
#include <random>
#include <set>

#include "storage_library/job_support.h"
#include "storage_library/jobs/project_list.h"
#include "storage_library/map_support.h"

namespace surveyjob::test {
namespace {

using storage::Status;

// A job goes from left to right. The two middle steps are written before the library is called, so
// a process killed inside the call leaves beingMade or beingRemoved, and then the job may exist or
// not.
enum State : std::uint32_t { unused, beingMade, there, beingRemoved, removed };

// Lies in memory that all the processes share, so its counters are atomic and outlive a killed
// child.
struct Ledger {
  // The two counts are a lower and an upper bound. With 4 points in the job, a process killed
  // between raising attempted to 5 and raising points leaves 4 and 5, and either count is then
  // right.
  struct Job {
    std::atomic<std::uint32_t> state;
    std::atomic<std::uint32_t> points;     // acknowledged
    std::atomic<std::uint32_t> attempted;  // at most so many are there
  };
  std::atomic<std::uint32_t> jobs;  // made so far; a job's creation time is its number here
  std::atomic<std::uint32_t> names;
  std::atomic<std::uint32_t> faults;
  Job entries[20'000];

  // The creation time has to stay with the job through renames, as it is the index here. It must
  // be below 20,000.
  Job& of(const KV7_PROJECT& project) {
    return entries[static_cast<std::size_t>(project.creationTime)];
  }
  void newName(KV7_PROJECT& project) {
    std::snprintf(project.name, sizeof project.name, "N%u", ++names);
  }
  // A child's test failures stay in its own process, so they are also counted in the ledger, where
  // the parent sees them and stops.
  void expect(bool isRight, const char* what, const KV7_PROJECT& project, int status = 0) {
    if (!isRight) {
      ++faults;
      ADD_FAILURE() << what << ' ' << project.name << ", status " << status;
    }
  }
};

Ledger& ledger() {
  static platform::SharedMemory& memory = *new platform::SharedMemory;
  if (!memory.isOpen()) {
    EXPECT_EQ(memory.open("ledger", sizeof(Ledger)), platform::FileError::none);
  }
  return *static_cast<Ledger*>(memory.data());
}

// Whoever has the job open is alone with it and its entry.
void compareWithLedger(short handle, const KV7_PROJECT& project) {
  // The caller must have the job open and must take project from the open job, not from an older
  // list.
  Ledger::Job& entry = ledger().of(project);
  std::uint32_t count = 0;
  (void)KV7_GetNumRec(handle, KV7_RECTYPE::Point, count);  // there may be no file of points yet
  ledger().expect(entry.state != removed, "a removed job is open:", project);
  ledger().expect(count >= entry.points && count <= entry.attempted, "points of", project);
  ledger().expect(count == pointsOnMap(handle), "the map of", project);
  // Both bounds close on what was found: 4 and 5 with a count of 5 become 5 and 5, so doubt left
  // by a killed process doesn't add up.
  entry.points = count;
  entry.attempted = count;
}

void makeJob() {
  KV7_PROJECT project;
  ledger().newName(project);
  project.creationTime = ++ledger().jobs;
  std::uint32_t state = beingMade;
  // Must come before the creation, because other processes can find and open the job as soon as it
  // exists.
  ledger().of(project).state = state;
  const short status = KV7_Create(project);
  ledger().expect(status == KV7_OK, "can't make", project, status);
  // By now another process may have opened the job or begun to remove it. The exchange succeeds
  // only from beingMade and so doesn't overwrite a later state.
  ledger().of(project).state.compare_exchange_strong(state, there);
}

void workIn(KV7_PROJECT project, std::mt19937& random) {
  short handle = 0;
  short status =
      KV7_Open(project, handle, random() % 2 != 0 ? KV7_OPENMODE::Shared : KV7_OPENMODE::Exclusive);
  if (status != KV7_OK) {
    // Another process may have the job open, or may have removed or renamed it since the list was
    // read. Any other status is a fault.
    ledger().expect(status == KV7_ALREADY_OPEN || status == KV7_NO_FILE, "can't open", project,
                    status);
    return;
  }
  // Reads the project again from the open job, since the entry from the list may be out of date
  // and the ledger is looked up with it.
  EXPECT_EQ(KV7_GetPrjParam(handle, &project), KV7_OK);
  Ledger::Job& entry = ledger().of(project);
  // The maker may have been killed before it could note its success. That the job opens proves it
  // is there. A job in beingRemoved keeps that state.
  std::uint32_t state = beingMade;
  entry.state.compare_exchange_strong(state, there);
  compareWithLedger(handle, project);
  for (unsigned i = random() % 5; i > 0; --i) {
    // The upper bound rises before the call runs, the lower one only after it returns. The old
    // value, such as 4 when the bound becomes 5, is the point's number.
    status = addToMap(handle, entry.attempted++);
    ledger().expect(status == KV7_OK, "can't add to", project, status);
    ++entry.points;
    if (random() % 8 == 0) {
      ledger().newName(project);
      status = KV7_Update(project);
      ledger().expect(status == KV7_OK, "can't rename to", project, status);
    }
  }
  // Both bounds were equal after the first comparison and rose together, so now the count must
  // match exactly.
  compareWithLedger(handle, project);
  status = KV7_Close(handle);
  ledger().expect(status == KV7_OK, "can't close", project, status);
}

void removeJob(KV7_PROJECT project) {
  Ledger::Job& entry = ledger().of(project);
  // Withdraws the claim that the job is there before it can vanish. If the removal is refused, the
  // state stays beingRemoved and the final check accepts both outcomes.
  std::uint32_t state = there;
  entry.state.compare_exchange_strong(state, beingRemoved);
  const short status = KV7_Remove(project, 0);
  ledger().expect(status == KV7_OK || status == KV7_ALREADY_OPEN || status == KV7_NO_FILE,
                  "can't remove", project, status);
  if (status == KV7_OK) {
    entry.state = removed;
  }
}

const ChildProgram program("one of many", [](ChildContext& context) {
  const std::string& directory = context.arguments[0];
  std::mt19937 random(static_cast<unsigned>(std::stoul(context.arguments[1])));
  EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
  EXPECT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
  // Runs until the parent kills the process.
  for (;;) {
    KV7_ForceProjectListRefresh(false);
    storage::ProjectList* list = nullptr;
    EXPECT_EQ(KV7_GetProjectList(list), Status::ok);
    const std::size_t count = list->projects.size();
    // With fewer than 3 jobs one is always made, with 8 or more never. This also keeps count from
    // being 0 in the remainder below.
    if (count < 3 + random() % 6) {
      makeJob();
      continue;
    }
    KV7_PROJECT project = list->projects[random() % count];
    // Half of the draws, 4 to 7, go to working in the job.
    switch (random() % 8) {
      case 0:
        removeJob(project);
        break;
      case 1:
        ledger().newName(project);
        [[fallthrough]];
      case 2:  // fails when the job is gone or moved by now
        std::snprintf(project.description, 20, "%u", static_cast<unsigned>(random()));
        (void)KV7_Update(project);
        break;
      case 3:
        (void)KV7Compact(KV7_DBTYPE::CodeListByName, project.name, (directory + "copies").c_str());
        break;
      default:
        workIn(project, random);
    }
  }
  return 0;
});

TEST_F(JobTest, ManyProcessesThatAreKilled) {
  // Opens the shared memory before the first child needs it.
  ledger();
  std::mt19937 random(1);
  ASSERT_EQ(platform::makeDirectories(directory + "copies"), platform::FileError::none);
  std::vector<std::unique_ptr<ChildProcess>> children(4);
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(1500);
  // Where processes start slowly, they live longer: they must get to make some jobs.
  unsigned longest = 60;
  // Goes on past the end time until more than 5 jobs were made. Meanwhile longest grows by 15 a
  // round, from 60, and ends the loop at 4000 at the latest.
  while ((std::chrono::steady_clock::now() < end || ledger().jobs <= 5) && longest < 4000 &&
         ledger().faults == 0) {
    longest += ledger().jobs <= 5 ? 15 : 0;
    std::unique_ptr<ChildProcess>& child = children[random() % children.size()];
    // Without this the new child would start before the assignment destroyed the old one.
    child.reset();  // kills it
    child = std::make_unique<ChildProcess>(
        program, std::vector<std::string>{directory, std::to_string(random())});
    platform::sleepMilliseconds(10 + random() % longest);
  }
  // No child may change jobs while they are compared below.
  children.clear();
  EXPECT_EQ(ledger().faults, 0U);

  storage::ProjectList* list = nullptr;
  ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
  std::set<const Ledger::Job*> found;
  for (const KV7_PROJECT& project : std::vector(list->projects)) {
    // Two listed projects with one creation time would share an entry, and the second insert would
    // fail.
    EXPECT_TRUE(found.insert(&ledger().of(project)).second) << "two of one: " << project.name;
    const short handle = open(project.name);
    compareWithLedger(handle, project);
    EXPECT_EQ(KV7_Close(handle), KV7_OK);
  }
  EXPECT_GT(ledger().jobs, 5U);
  for (std::uint32_t number = 1; number <= ledger().jobs; ++number) {
    const Ledger::Job& entry = ledger().entries[number];
    // Just the state there promises that a job exists. Numbers start at 1, as the counter is
    // raised before use.
    EXPECT_TRUE(entry.state != there || found.count(&entry) == 1) << number << " is lost";
  }
}

// What waits for the close is kept only by a program's regular end.
void workInAJobOfItsOwn() {
  KV7_PROJECT project;
  std::strcpy(project.name, "HELPER");
  short handle = 0;
  EXPECT_EQ(KV7_Create(project), KV7_OK);
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  EXPECT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
  // The job is left open on purpose: the caller must end with std::exit, so that the exit does the
  // closing.
  EXPECT_EQ(addToMap(handle, 1), KV7_OK);
}

// Starts a helper that runs no other program and ends by itself, works on and is killed.
const ChildProgram forking("forking", [](ChildContext& context) {
  EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
  EXPECT_EQ(KV7_SetWorkDB(context.arguments[0].c_str()), KV7_OK);
  KV7_PROJECT project;
  short handle = 0;
  EXPECT_EQ(KV7_Create(project), KV7_OK);
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  for (std::uint32_t number = 1; number <= 2; ++number) {
    EXPECT_EQ(addToMap(handle, number), KV7_OK);
    // Forks in the first pass only, so point 2 is added after the helper has ended and shows that
    // the parent's job is still open.
    if (context.counters[0]++ == 0) {
      const pid_t helper = ::fork();
      if (helper == 0) {
        workInAJobOfItsOwn();
        std::exit(0);
      }
      EXPECT_EQ(::waitpid(helper, nullptr, 0), helper);
    }
  }
  // Brings the counter from 2 to 3, the value the test waits for before it kills this process with
  // its job still open.
  ++context.counters[0];
  ::pause();
  return 0;
});

TEST_F(JobTest, AForkedHelperThatEndsClosesNothing) {
  {
    ChildProcess child(forking, {directory});
    ASSERT_TRUE(child.waitForCounter(0, 3));
    EXPECT_TRUE(child.kill());
  }
  for (const auto& [name, points] : {std::pair{"PRJ0001", 2U}, {"HELPER", 1U}}) {
    const short handle = open(name);
    std::uint32_t count = 0;
    EXPECT_EQ(KV7_GetNumRec(handle, KV7_RECTYPE::Point, count), KV7_OK);
    EXPECT_EQ(count, points) << name;
    EXPECT_EQ(pointsOnMap(handle), points) << name;
  }
}

// What a process has open when it forks is its parent's from then on: the two would share its
// locks.
const ChildProgram sharing("sharing", [](ChildContext& context) {
  EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
  EXPECT_EQ(KV7_SetWorkDB(context.arguments[0].c_str()), KV7_OK);
  KV7_PROJECT project;
  short handle = 0;
  EXPECT_EQ(KV7_Create(project), KV7_OK);
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  const auto addSystems = [](const char* name) {
    for (int i = 0; i < 100; ++i) {
      KV7_REFELLIPS ellipsoid;
      std::strcpy(ellipsoid.name, (name + std::to_string(i)).c_str());
      EXPECT_EQ(KV7_Add(0, ellipsoid), KV7_OK);
    }
  };
  addSystems("before");
  const pid_t helper = ::fork();
  if (helper == 0) {
    EXPECT_EQ(addToMap(handle, 1), KV7_NO_DATABASE);
    workInAJobOfItsOwn();
    // Opening a job of its own must not make the inherited handle usable again.
    EXPECT_EQ(addToMap(handle, 2), KV7_NO_DATABASE);
  }
  // Parent and helper add their systems at the same time, under different names.
  addSystems(helper == 0 ? "helper" : "parent");
  if (helper == 0) {
    // The exit code carries the helper's failures to the parent, which expects 0.
    std::exit(testing::Test::HasFailure() ? 1 : 0);
  }
  int status = 0;
  EXPECT_EQ(::waitpid(helper, &status, 0), helper);
  EXPECT_EQ(status, 0);

  // Nor does a helper that lives on keep anything from its parent.
  const pid_t idle = ::fork();
  if (idle == 0) {
    ::pause();
  }
  EXPECT_EQ(addToMap(handle, 3), KV7_OK);
  EXPECT_EQ(KV7_Close(handle), KV7_OK);
  // The idle helper still holds copies of what was open at the fork. A lock left with it would
  // make this exclusive opening fail.
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  EXPECT_EQ(addToMap(handle, 4), KV7_OK);
  EXPECT_EQ(::kill(idle, SIGKILL), 0);
  EXPECT_EQ(::waitpid(idle, nullptr, 0), idle);
  return 0;
});

TEST_F(JobTest, AForkedHelperUsesNothingOfItsParent) {
  ASSERT_EQ(ChildProcess(sharing, {directory}).wait(), 0);
  std::uint32_t count = 0;
  EXPECT_EQ(KV7_GetNumRec(0, KV7_RECTYPE::Ellipsoid, count), KV7_OK);
  // 100 each from before the fork, from the helper and from the parent.
  EXPECT_EQ(count, 300U);
}

}  // namespace
}  // namespace surveyjob::test
