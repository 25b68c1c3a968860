// Several exported calls as one operation: a frame that a caller holds around them.
#include "storage_library/jobs/call.h"

#include <map>

#include "storage_library/jobs/control_file.h"
#include "storage_library/record_support.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using storage::Call;
using storage::Job;
using storage::Status;

Job& jobOf(short handle) {
  Job* job = nullptr;
  EXPECT_EQ(KV7_SelectDatabase(handle, job), Status::ok);
  return *job;
}

class FrameTest : public RecordTest {
protected:
  /// Records of four files, some of them in one call.
  void addSome(const std::string& id) {
    addApplication();
    addPoint(id);
    KV7_CODE_INSTANCE code;
    code.CInstOType = 1;
    code.CInstONum = addPoint(id + "c");
    code.CInstDescrNum = addCodeDescriptor("C" + id);
    EXPECT_EQ(KV7_Add(job, code), KV7_OK);
  }
  std::vector<std::uint32_t> counts(short handle) const {
    using enum KV7_RECTYPE;
    return {count(Application, handle), count(Point, handle), count(CodeDescriptor, handle),
            count(CodeInstance, handle)};
  }
  std::vector<std::uint32_t> counts() const { return counts(job); }
  std::map<std::string, Bytes> files() const {
    std::vector<std::string> names;
    EXPECT_EQ(platform::listFiles(directory, names), platform::FileError::none);
    std::map<std::string, Bytes> all;
    for (const std::string& name : names) {
      all[name] = getFile(directory + name);
    }
    return all;
  }
  void putFiles(const std::map<std::string, Bytes>& all) const {
    for (const auto& [name, bytes] : all) {
      putFile(directory + name, bytes);
    }
  }
};

TEST_F(FrameTest, IsOneOperation) {
  addSome("a");
  const auto before = counts();
  {
    TestDisk disk;
    Call frame(jobOf(job));
    addSome("b");
    EXPECT_TRUE(disk.events().empty());
    EXPECT_NE(counts(), before);
    EXPECT_EQ(KV7_Close(job), KV7_CANNOT_CLOSE);
    EXPECT_EQ(KV7_CloseAllPrjFiles(job), KV7_CANNOT_CLOSE);
    EXPECT_EQ(frame.end(Status::invalidData), Status::invalidData);
    EXPECT_TRUE(disk.events().empty());
  }
  EXPECT_EQ(counts(), before);
  Call frame(jobOf(job));
  addSome("b");
  const auto after = counts();
  KV7_PNTINFO taken;
  setText(taken.PointID, "b");
  EXPECT_EQ(KV7_Add(job, taken), KV7_DUPLICATE_KEY);  // takes back no more than its own
  EXPECT_EQ(counts(), after);
  EXPECT_EQ(frame.end(Status::ok), Status::ok);
  EXPECT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_EQ(counts(open("Job")), after);
}

TEST_F(FrameTest, TakesTheDescriptorAlong) {
  const auto description = [&] {
    KV7_PROJECT stored;
    EXPECT_EQ(KV7_ReadControlFile(directory + "Job.XCF", stored), Status::ok);
    return std::string(stored.description);
  };
  const auto describe = [&](const char* text) {
    KV7_PROJECT project;
    EXPECT_EQ(KV7_GetPrjParam(job, &project), KV7_OK);
    setText(project.description, text);
    EXPECT_EQ(KV7_Update(project), KV7_OK);
    EXPECT_EQ(KV7_GetPrjParam(job, &project), KV7_OK);
    EXPECT_STREQ(project.description, text);
  };
  describe("one");
  EXPECT_EQ(description(), "one");
  {
    Call frame(jobOf(job));
    addSome("a");
    describe("two");
  }
  KV7_PROJECT project;
  EXPECT_EQ(KV7_GetPrjParam(job, &project), KV7_OK);
  EXPECT_STREQ(project.description, "one");
  EXPECT_EQ(description(), "one");
  Call frame(jobOf(job));
  addSome("a");
  describe("three");
  EXPECT_EQ(description(), "one");
  EXPECT_EQ(frame.end(Status::ok), Status::ok);
  EXPECT_EQ(description(), "three");
}

// At security level low its changes wait. When one file is closed they are all written, or a kill
// would leave half of the frame.
TEST_F(FrameTest, StaysWholeWhenHandlesAreShort) {
  addSome("a");
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  Call frame(jobOf(job));
  addSome("b");
  ASSERT_EQ(frame.end(Status::ok), Status::ok);
  const auto after = counts();
  ASSERT_EQ(KV7_FreeOneFileHandle(), Status::ok);
  const std::map<std::string, Bytes> killed = files();
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  putFiles(killed);
  EXPECT_EQ(counts(open("Job")), after);
}

// Single calls reach the disk together, too: what the second one adds may name a record of the
// first. In a shared job only the code list waits.
TEST_F(FrameTest, IsNotNeededToStayWholeAtSecurityLevelLow) {
  addPoint("first");
  addCodeDescriptor("first");
  for (const auto mode : {KV7_OPENMODE::Exclusive, KV7_OPENMODE::Shared}) {
    const std::string id(1, static_cast<char>(mode));
    ASSERT_EQ(KV7_Close(job), KV7_OK);
    ASSERT_EQ(open("Job", mode), job);
    ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
    addCodeDescriptor(id);
    addPoint(id);
    const auto after = counts();
    ASSERT_EQ(KV7_FreeOneFileHandle(), Status::ok);
    const std::map<std::string, Bytes> killed = files();
    ASSERT_EQ(KV7_Close(job), KV7_OK);
    putFiles(killed);
    ASSERT_EQ(open("Job"), job);
    EXPECT_EQ(counts(), after) << id;
  }
}

// What was acknowledged is in the joint list, and goes to its places when the disk is well again.
TEST_F(FrameTest, OutlastsADiskThatFailsForAWhile) {
  int kept = 0;
  for (const auto mode : {KV7_OPENMODE::Exclusive, KV7_OPENMODE::Shared}) {
    ASSERT_EQ(KV7_Close(job), KV7_OK);
    ASSERT_EQ(open("Job", mode), job);
    const std::string id(1, static_cast<char>(mode));
    addSome(id);
    for (std::uint64_t call = 1; call < 20; ++call) {
      SCOPED_TRACE(id + std::to_string(call));
      const auto before = counts();
      TestDisk disk;
      disk.failAt(call, platform::FileError::failed, 0, true);
      Call frame(jobOf(job));
      addSome(id + std::to_string(call));
      const auto after = counts();
      const bool isKept = frame.end(Status::ok) == Status::ok;
      disk.failAt(0);
      EXPECT_EQ(counts(), isKept ? after : before);
      kept += isKept ? 1 : 0;
    }
    const auto all = counts();
    ASSERT_EQ(KV7_Close(job), KV7_OK);
    ASSERT_EQ(open("Job"), job);
    EXPECT_EQ(counts(), all);
  }
  EXPECT_GT(kept, 20);
}

// After a power cut the disk may be full. Then the joint list waits, also when the job is closed.
TEST_F(FrameTest, IsShownUntilItCanBePutInPlace) {
  addSome("a");
  ASSERT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
  const std::map<std::string, Bytes> before = files();
  Call frame(jobOf(job));
  addSome("b");
  ASSERT_EQ(frame.end(Status::ok), Status::ok);
  const auto after = counts();
  std::map<std::string, Bytes> left = files();
  for (const auto& [name, bytes] : before) {
    if (name != "Job.XCF") {
      left[name] = bytes;
    }
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  putFiles(left);
  {
    TestDisk disk;
    disk.failAt(1, platform::FileError::diskFull, 0, true);
    ASSERT_EQ(open("Job"), job);
    EXPECT_EQ(counts(), after);
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  ASSERT_EQ(open("Job"), job);
  EXPECT_EQ(counts(), after);
}

// After a crash somebody copies a backup over the job. What the crash has left of joint changes is
// not for these files.
TEST_F(FrameTest, DoesNotReachIntoABackup) {
  addSome("a");
  ASSERT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
  const std::map<std::string, Bytes> backup = files();
  const auto before = counts();
  Call frame(jobOf(job));
  addSome("b");
  ASSERT_EQ(frame.end(Status::ok), Status::ok);
  const auto after = counts();
  const std::map<std::string, Bytes> killed = files();
  ASSERT_EQ(killed.count("Job.X25"), 1U);
  ASSERT_EQ(KV7_Close(job), KV7_OK);

  putFiles(killed);
  putFiles(backup);
  const short restored = open("Job");
  EXPECT_EQ(counts(restored), before);
  ASSERT_EQ(KV7_Close(restored), KV7_OK);
  putFiles(killed);
  EXPECT_EQ(counts(open("Job")), after);
}

// So many new pages go to their places before the list that several files share. What changes them
// afterwards must reach the disk, too.
TEST_F(FrameTest, KeepsLaterChangesOfManyNewPages) {
  addSome("a");  // from now on all changes go to that list
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  constexpr std::uint32_t points = 20'000;
  std::vector<KV7_COORD> coordinates;
  for (std::uint32_t i = 0; i < points; ++i) {
    KV7_PNTCOORD point;
    setText(point.info.PointID, std::to_string(i));
    ASSERT_EQ(KV7_Add(job, point, nullptr, nullptr), KV7_OK);
    coordinates.push_back(point.coord);
  }
  KV7_PROJECT project;
  ASSERT_EQ(KV7_GetPrjParam(job, &project), KV7_OK);
  ASSERT_EQ(KV7_Update(project), KV7_OK);
  for (KV7_COORD& coordinate : coordinates) {
    coordinate.X = coordinate.PntNum;
    ASSERT_EQ(KV7_Update(job, coordinate, nullptr, nullptr), KV7_OK);
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);

  const short again = open("Job");
  for (std::uint32_t i = 0; i < points; ++i) {
    KV7_PNTCOORD found;
    ASSERT_EQ(KV7_GetMain(again, std::to_string(i).c_str(), found), KV7_OK) << i;
    ASSERT_EQ(found.coord.X, found.coord.PntNum);
  }
}

}  // namespace
}  // namespace surveyjob::test
