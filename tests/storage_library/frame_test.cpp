// Several exported calls as one operation: a frame that a caller holds around them.
#include "storage_library/jobs/call.h"

#include <functional>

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

}  // namespace
}  // namespace surveyjob::test
