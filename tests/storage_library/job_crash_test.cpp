// Processes that die at any moment, and processes that want the same job.
#include <array>
#include <set>
#include <thread>

#include "storage_library/job_support.h"
#include "storage_library/jobs/counters.h"
#include "storage_library/jobs/open_table.h"
#include "storage_library/jobs/project_list.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using storage::Status;

// Lets child processes create, fill, rename, compact and remove jobs, kills some of them on the
// way, and checks what this process then finds. The children count their progress in counters that
// the parent can read even after a kill, which tells it what must be there and what may be. In the
// life of a job, created, records, renamed and removed are counted after the call has returned,
// but renaming and removing before it starts. Other children use counters to keep in step with the
// parent, or simply run beside a job that is open here.
enum Progress { created, records, renaming, renamed, removing, removed, progressCount };

void start(const std::string& directory) {
  EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
  EXPECT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
}

KV7_PROJECT project(const char* fileName) {
  KV7_PROJECT named;
  std::strcpy(named.name, fileName);
  return named;
}

short openJob(const char* fileName) {
  KV7_PROJECT named = project(fileName);
  short handle = 0;
  EXPECT_EQ(KV7_Open(named, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  return handle;
}

// The whole life of a job. Each counter says what has been acknowledged, or is about to begin.
const ChildProgram life("life of a job", [](ChildContext& context) {
  start(context.arguments[0]);
  KV7_PROJECT named = project("J");
  EXPECT_EQ(KV7_Create(named), KV7_OK);
  ++context.counters[created];
  short handle = openJob("J");
  for (int i = 0; i < 3; ++i) {
    EXPECT_NE(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{0, 0, 1.0 + i}), 0U);
    ++context.counters[records];
  }
  ++context.counters[renaming];
  std::strcpy(named.name, "K");
  EXPECT_EQ(KV7_UpdateProject(named), Status::ok);
  ++context.counters[renamed];
  // The handle was opened when the job was still J, and must go on working under the new name.
  EXPECT_NE(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{}), 0U);
  ++context.counters[records];
  EXPECT_EQ(KV7_Close(handle), KV7_OK);
  ++context.counters[removing];
  EXPECT_EQ(KV7_Remove(named, 0), KV7_OK);
  ++context.counters[removed];
  return 0;
});

class JobCrashTest : public JobTest {
protected:
  // Asks for a fresh list, since a child has changed the files without this process. The job that
  // stays open all the time is left out.
  std::vector<std::string> jobs() {
    KV7_ForceProjectListRefresh(true);
    storage::ProjectList* list = nullptr;
    EXPECT_EQ(KV7_GetProjectList(list), Status::ok);
    std::vector<std::string> names;
    for (const KV7_PROJECT& listed : list->projects) {
      if (std::string(listed.name) != "other") {
        names.emplace_back(listed.name);
      }
    }
    return names;
  }
  // Takes away whatever a killed child left of J and K, so that the next round starts without
  // either. The job other does not match.
  void clear() {
    std::vector<std::string> names;
    EXPECT_EQ(platform::listFiles(directory, names), platform::FileError::none);
    for (const std::string& name : names) {
      if (name[0] == 'J' || name[0] == 'K') {
        EXPECT_EQ(platform::removeFile(directory + name), platform::FileError::none) << name;
      }
    }
  }
};

TEST_F(JobCrashTest, AKilledProcessLeavesTheWholeJobOrNone) {
  const short other = newJob("other");  // goes on all the time
  bool isDone = false;
  int kills = 0;
  // Each round lets the child get further before it is killed, in single steps up to 40 and then
  // in steps of three. The round in which it reaches its end is the last.
  for (std::uint64_t call = 1; !isDone; call += call < 40 ? 1 : 3) {
    SCOPED_TRACE(call);
    ChildProcess child(life, {directory}, {call, static_cast<std::uint32_t>(call)});
    isDone = child.wait() == 0;
    kills += isDone ? 0 : 1;
    std::array<std::uint64_t, progressCount> reached;
    for (int i = 0; i < progressCount; ++i) {
      reached[i] = child.counter(i);
    }

    const std::vector<std::string> left = jobs();
    // Once creation was acknowledged and removal has not begun, the job must be listed. In the
    // moments around these two, one job or none is right, but never both names at once.
    if (reached[created] == 1 && reached[removing] == 0) {
      ASSERT_EQ(left.size(), 1U);
    }
    ASSERT_LE(left.size(), reached[removed] == 1 ? 0U : 1U);
    if (!left.empty()) {
      // While the rename is under way either name will do; before it only J is right, and after it
      // only K.
      if (reached[renaming] == 0 || reached[renamed] == 1) {
        ASSERT_EQ(left[0], reached[renamed] == 1 ? "K" : "J");
      }
      const short handle = openJob(left[0].c_str());
      ASSERT_EQ(storage::onJob(handle,
                               [&](storage::Job& job) {
                                 std::uint32_t count = 0;
                                 // A child killed before its first record may have left no such
                                 // file. The count then stays 0, which passes only if no record
                                 // was acknowledged.
                                 if (job.open(3) == Status::ok) {
                                   count = recordCount(
                                       job, *storage::recordClass(KV7_RECTYPE::FreeCode));
                                 }
                                 EXPECT_GE(count, reached[records]);
                                 // The child may die after a record is written and before it is
                                 // counted: with 2 acknowledged, 2 or 3 are right.
                                 EXPECT_LE(count, reached[records] + 1);
                                 return Status::ok;
                               }),
                KV7_OK);
      // What is left must not only be readable but also take new records, be closed and be
      // removed.
      ASSERT_NE(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{}), 0U);
      ASSERT_EQ(KV7_Close(handle), KV7_OK);
      KV7_PROJECT named = project(left[0].c_str());
      ASSERT_EQ(KV7_Remove(named, 0), KV7_OK);
    }
    // A name may be blocked only by a rename that did not end.
    for (const char* name : {"J", "K"}) {
      KV7_PROJECT named = project(name);
      const short status = KV7_Create(named);
      if (reached[renaming] == 0 || reached[renamed] == 1) {
        ASSERT_EQ(status, KV7_OK) << name;
      }
      if (status == KV7_OK) {
        ASSERT_EQ(KV7_Remove(named, 0), KV7_OK);
      }
    }
    clear();
    // A process that died must not have left anything that blocks a job which this one holds open.
    ASSERT_NE(insert(other, KV7_RECTYPE::FreeCode, KV7_FREECODE{}), 0U);
  }
  // The calls 1 to 40 give at most 40 kills, so the child must also have died at a later one.
  EXPECT_GT(kills, 40);
}

// The status is the exit code, so wait() gives 0 only when the compaction has succeeded.
const ChildProgram compaction("compaction", [](ChildContext& context) {
  start(context.arguments[0]);
  return KV7Compact(KV7_DBTYPE::CodeListByName, "J", (context.arguments[0] + "out").c_str());
});

TEST_F(JobCrashTest, AKilledCompactionIsDoneAgain) {
  const short handle = newJob("J");
  ASSERT_NE(insert(handle, KV7_RECTYPE::CodeGroup, KV7_CODEGROUP{}), 0U);
  ASSERT_NE(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{}), 0U);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const std::string target = directory + "out/";
  ASSERT_EQ(platform::makeDirectories(target), platform::FileError::none);
  bool isDone = false;
  for (std::uint64_t call = 5; !isDone; call += 2) {
    ChildProcess child(compaction, {directory}, {call, 1});
    isDone = child.wait() == 0;
    // Whoever sees the descriptor takes the job for complete, so it may not be there before the
    // code list is.
    EXPECT_TRUE(!platform::fileExists(target + "J.XCF") || platform::fileExists(target + "J.X06"));
    if (!isDone) {
      {  // also after another attempt that failed
        TestDisk disk(false);
        // The failure moves along with the kill: call 5 fails the third disk call, call 9 the
        // fifth. The block ends the failing disk before the real attempt.
        disk.failAt(1 + call / 2, platform::FileError::diskFull);
        (void)KV7Compact(KV7_DBTYPE::CodeListByName, "J", target.c_str());
      }
      const short status = KV7Compact(KV7_DBTYPE::CodeListByName, "J", target.c_str());
      // The kill may have come when the result was already in place; then the repetition may be
      // refused, but the code list must exist.
      ASSERT_TRUE(status == KV7_OK || platform::fileExists(target + "J.X06")) << call;
    }
    std::vector<std::string> names;
    ASSERT_EQ(platform::listFiles(target, names), platform::FileError::none);
    // The exact list also shows that no drafts of the killed or the failed attempt are left over.
    EXPECT_EQ(names, (std::vector<std::string>{"J.X03", "J.X06", "J.XCF"}));
    for (const std::string& name : names) {
      ASSERT_EQ(platform::removeFile(target + name), platform::FileError::none);
    }
  }
}

// With security level low nearly all that it has added still waits when it ends.
const ChildProgram forgetful("forgetful", [](ChildContext& context) {
  start(context.arguments[0]);
  const short handle = openJob("J");
  for (int i = 0; i < 100; ++i) {
    EXPECT_NE(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{0, 0, 1.0 + i}), 0U);
    EXPECT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
  }
  KV7_PNTCOORD point;  // on the map
  // The parent passes the round as the name, so the second child does not add a duplicate.
  std::strcpy(point.info.PointID, context.arguments[1].c_str());
  point.coord.CSysK = 3;
  point.coord.DatmK = 1;
  EXPECT_EQ(KV7_Add(handle, point, nullptr, nullptr), KV7_OK);
  // Returns without KV7_Close: what still waits must be written as the process ends. The second
  // round finds 200 free codes and 2 points.
  return 0;
});

TEST_F(JobCrashTest, AProgramThatEndsWithoutClosingLosesNothing) {
  KV7_PROJECT named = project("J");
  ASSERT_EQ(KV7_Create(named), KV7_OK);
  for (std::uint32_t round = 1; round <= 2; ++round) {
    EXPECT_EQ(ChildProcess(forgetful, {directory, std::to_string(round)}).wait(), 0);
    const short handle = openJob("J");
    std::uint32_t count = 0;
    EXPECT_EQ(KV7_GetNumRec(handle, KV7_RECTYPE::FreeCode, count), KV7_OK);
    EXPECT_EQ(count, 100 * round);
    EXPECT_EQ(KV7_GetNumRec(handle, KV7_RECTYPE::Point, count), KV7_OK);
    EXPECT_EQ(count, round);
    EXPECT_EQ(KV7_Close(handle), KV7_OK);
  }
}

// Counters: 0 the round that the parent has begun, 1 rounds done, 2 jobs made, 3 jobs opened.
const ChildProgram rival("rival", [](ChildContext& context) {
  start(context.arguments[0]);
  for (std::uint64_t round = 1; round <= 20; ++round) {
    // Both rivals wait for the same number, so that they start each round as nearly together as
    // possible.
    while (context.counters[0] < round) {
      std::this_thread::yield();
    }
    const std::string name = "R" + std::to_string(round);
    KV7_PROJECT named = project(name.c_str());
    const short status = KV7_Create(named);
    EXPECT_TRUE(status == KV7_OK || status == KV7_PROJECT_EXISTS) << status;
    context.counters[2] += status == KV7_OK ? 1 : 0;
    KV7_ForceProjectListRefresh(false);
    named = project(name.c_str());
    short handle = 0;
    const short opened = KV7_Open(named, handle, KV7_OPENMODE::Shared);
    // Even in shared mode the second process is turned away, as long as the first one has the job
    // open.
    EXPECT_TRUE(opened == KV7_OK || opened == KV7_ALREADY_OPEN) << opened;
    context.counters[3] += opened == KV7_OK ? 1 : 0;
    // Comes last: the parent starts the next round only when both have counted this one, so they
    // never work on different jobs.
    ++context.counters[1];
  }
  // Ending would close the jobs and let the other rival in. The parent raises the counter to 21
  // when all totals are checked.
  while (context.counters[0] <= 20) {  // what is open stays so
    std::this_thread::yield();
  }
  return 0;
});

TEST_F(JobCrashTest, OneOfTwoRivalsWins) {
  ChildProcess a(rival, {directory});
  ChildProcess b(rival, {directory});
  for (std::uint64_t round = 1; round <= 20; ++round) {
    a.counter(0) = round;
    b.counter(0) = round;
    ASSERT_TRUE(a.waitForCounter(1, round) && b.waitForCounter(1, round));
  }
  // With one winner in each round, the two together have made 20 jobs and opened 20, however these
  // are divided between them.
  EXPECT_EQ(a.counter(2) + b.counter(2), 20U);
  EXPECT_EQ(a.counter(3) + b.counter(3), 20U);
  ++a.counter(0);
  ++b.counter(0);
  EXPECT_EQ(a.wait(), 0);
  EXPECT_EQ(b.wait(), 0);
  storage::ProjectList* list = nullptr;
  ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
  std::set<std::uint16_t> numbers;
  for (const KV7_PROJECT& listed : list->projects) {
    numbers.insert(listed.projectNumber);
  }
  // Two processes took numbers from the same list at the same time, yet no number may be given
  // twice.
  EXPECT_EQ(numbers.size(), 20U);
}

const ChildProgram converter("user of shared coordinate systems", [](ChildContext& context) {
  start(context.arguments[0]);
  return KV7_Create(short{0});
});

TEST_F(JobCrashTest, WhoEndsLeavesTheJobsOfOthersOpen) {
  const short handle = newJob("A");
  ASSERT_EQ(ChildProcess(converter, {directory}).wait(), 0);
  KV7_PROJECT named = project("A");
  // The child has used the same table of open jobs and ended. Its end may clear its own entries,
  // but not that of A.
  EXPECT_EQ(KV7_Remove(named, 0), KV7_ALREADY_OPEN);
  EXPECT_EQ(KV7_Close(handle), KV7_OK);
}

// Has a table of open jobs of its own, as another user, or who comes after a new login.
const ChildProgram stranger("stranger", [](ChildContext& context) {
  // Must come before start(), so that everything the library sets up belongs to the other scope.
  // There A is not entered as open, and the refusal has to come from elsewhere.
  platform::setScope("stranger");
  start(context.arguments[0]);
  KV7_PROJECT named = project("A");
  short handle = 0;
  EXPECT_EQ(KV7_Open(named, handle, KV7_OPENMODE::Shared), KV7_ALREADY_OPEN);
  EXPECT_EQ(KV7_Remove(named, 0), KV7_ALREADY_OPEN);
  return 0;
});

TEST_F(JobCrashTest, StrangersSeeThatAJobIsOpen) {
  newJob("A");
  EXPECT_EQ(ChildProcess(stranger, {directory}).wait(), 0);
  EXPECT_TRUE(exists("A.XCF"));
}

// Lets another process make the shared coordinate systems while this one does.
class Rival : public ScopedHook {
public:
  explicit Rival(std::string directory) : directory_(std::move(directory)) {}
  Verdict before(const platform::FileEvent& event) override {
    // hasCome_ is set before the child runs, and only for the draft of this file, so that the
    // rival comes once. The empty verdict then lets the creation go on.
    if (event.call == platform::FileCall::create && event.path.ends_with("TRFSET.DAT~") &&
        !std::exchange(hasCome_, true)) {
      EXPECT_EQ(ChildProcess(converter, {directory_}).wait(), KV7_OK);
    }
    return {};
  }

private:
  const std::string directory_;
  bool hasCome_ = false;
};

TEST_F(JobCrashTest, TwoMakeTheSharedCoordinateSystems) {
  KV7_REFELLIPS ellipsoid;
  std::strcpy(ellipsoid.name, "E");
  ellipsoid.semiMajorAxis = 6378137;
  {
    Rival rival(directory);
    // The rival has finished the file in between. Adding needs only that it exists, so this
    // succeeds, whereas the explicit creation below must report that it exists already.
    EXPECT_EQ(KV7_Add(0, ellipsoid), KV7_OK);
  }
  EXPECT_EQ(KV7_Remove(short{0}), KV7_OK);
  {
    Rival rival(directory);
    EXPECT_EQ(KV7_Create(short{0}), KV7_PROJECT_EXISTS);
  }
  EXPECT_EQ(KV7_Remove(short{0}), KV7_OK);
  platform::File draft;  // the other one is not done yet
  ASSERT_EQ(draft.create(directory + "TRFSET.DAT~", platform::Share::none),
            platform::FileError::none);
  // Holds the draft for 20 milliseconds. KV7_Add has to wait for it rather than fail, and the join
  // keeps draft alive until the thread has closed it.
  std::thread other([&] {
    platform::sleepMilliseconds(20);
    draft.close();
  });
  EXPECT_EQ(KV7_Add(0, ellipsoid), KV7_OK);
  other.join();
}

const ChildProgram lister("lister", [](ChildContext& context) {
  start(context.arguments[0]);
  storage::ProjectList* list = nullptr;
  return KV7_GetProjectList(list) == Status::ok ? 0 : 1;
});

TEST_F(JobCrashTest, AnOpenJobIsItselfAfterAllNumbersWereGivenAnew) {
  const short handle = newJob("B");
  KV7_PROJECT named = project("A");
  ASSERT_EQ(KV7_Create(named), KV7_OK);
  std::string folder;  // which somebody cleans up
  ASSERT_EQ(platform::privateFolder(folder), platform::FileError::none);
  ASSERT_EQ(platform::removeFile(folder + "DBM.LST"), platform::FileError::none);
  // The child finds no list and makes a new one, in which A and B may have changed numbers. The
  // handle must still lead to B, for reading as well as for writing.
  ASSERT_EQ(ChildProcess(lister, {directory}).wait(), 0);
  KV7_ForceProjectListRefresh(true);
  ASSERT_EQ(KV7_GetPrjParam(handle, &named), KV7_OK);
  std::strcpy(named.description, "of B");
  EXPECT_EQ(KV7_Update(named), KV7_OK);
  ASSERT_EQ(KV7_GetPrjParam(handle, &named), KV7_OK);
  EXPECT_STREQ(named.description, "of B");
}

// Counters: 0 descriptors written.
const ChildProgram editor("editor", [](ChildContext& context) {
  start(context.arguments[0]);
  storage::ProjectList* list = nullptr;
  EXPECT_EQ(KV7_GetProjectList(list), Status::ok);
  KV7_PROJECT named = list->projects.at(0);
  for (int i = 0; i < 100; ++i) {
    std::snprintf(named.description, sizeof named.description, "%d", i);
    EXPECT_EQ(KV7_UpdateProject(named), Status::ok);
    ++context.counters[0];
  }
  return 0;
});

TEST_F(JobCrashTest, AJobIsListedWhileOthersWriteItsDescriptor) {
  KV7_PROJECT named = project("A");
  ASSERT_EQ(KV7_Create(named), KV7_OK);
  ChildProcess child(editor, {directory});
  while (child.counter(0) < 100) {
    // At no moment may the descriptor be missing or half written, or A would drop out of the list.
    ASSERT_EQ(jobs(), std::vector<std::string>{"A"});
  }
  EXPECT_EQ(child.wait(), 0);
}

TEST_F(JobCrashTest, AFullTableOfOpenJobs) {
  for (int i = 0; i < storage::OpenTable::capacity; ++i) {
    newJob(("T" + std::to_string(i)).c_str());
  }
  KV7_PROJECT named = project("last");
  short handle = 0;
  // Creating takes no place in the table, so it succeeds although opening the same job does not.
  ASSERT_EQ(KV7_Create(named), KV7_OK);
  EXPECT_EQ(KV7_Open(named, handle, KV7_OPENMODE::Exclusive), KV7_NO_MEMORY);
  EXPECT_EQ(KV7_Close(1), KV7_OK);
  EXPECT_EQ(KV7_Open(named, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  // The place that was given back is used again, and with it its handle.
  EXPECT_EQ(handle, 1);
}

}  // namespace
}  // namespace surveyjob::test
