// Memory that runs out at any moment: no operation throws, and one that reports it has changed
// nothing.
#include <gtest/gtest.h>

#include "record_engine/items.h"
#include "support/disk.h"
#include "support/failing_memory.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using test::Bytes;
using test::failingAt;
using test::putFile;
using test::testDirectory;

// Lets one allocation after another fail while a file is opened, changed, flushed and closed, and
// checks after each failure that the records are those before or after the operation, as its
// status says. Every round starts from the same bytes and uses the same allocation number for each
// of the four steps. The rounds of a seed end when no step reaches that number any more.
class FailingMemory : public testing::TestWithParam<int> {};

TEST_P(FailingMemory, ChangesNothing) {
  const std::string path = testDirectory() + "memory";
  State state;
  ASSERT_TRUE(makeFile(path, 200, 21, state));
  IDX_FILE file;
  const Bytes start = test::getFile(path);
  for (unsigned seed = 1; seed <= 12; ++seed) {
    for (std::uint64_t call = 1;; ++call) {
      SCOPED_TRACE("seed " + std::to_string(seed) + ", allocation " + std::to_string(call));
      putFile(path, start);
      IDX_ResetCacheSettings();
      Status status = Status::ok;
      bool failed = failingAt(call, [&] { status = IDX_Open(file, path, 'E', 2, itemKeys); });
      // A failed opening must leave `file` fit for another attempt.
      if (status != Status::ok) {
        ASSERT_EQ(status, Status::outOfMemory);
        ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
      }
      ASSERT_EQ(IDX_SetSecurityLevel(file, GetParam()), Status::ok);
      Random next(seed);
      State after = state;
      // Even seeds have an operation before the one that is tested, odd ones start on a freshly
      // opened file.
      if (seed % 2 == 0) {
        ASSERT_EQ(apply(file, nextOperation(next, after)), Status::ok);
      }
      State before = after;
      const Operation operation = nextOperation(next, after, 20);
      failed |= failingAt(call, [&] { status = apply(file, operation); });
      // An operation may succeed although an allocation failed; the old state is expected when it
      // reports an error.
      if (status != Status::ok) {
        ASSERT_EQ(status, Status::outOfMemory);
        after = before;
      }
      std::string fault;
      ASSERT_EQ(readAll(file, fault), after);
      ASSERT_EQ(fault, "");
      // Further operations must work on what the failure left in memory.
      for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(apply(file, nextOperation(next, after)), Status::ok);
      }
      failed |= failingAt(call, [&] { status = IDX_Flush(file); });
      ASSERT_TRUE(status == Status::ok || status == Status::outOfMemory);
      failed |= failingAt(call, [&] { status = IDX_Close(file); });
      // At level 0 a close that fails may leave changes unwritten, so the file is then not
      // compared; at level 3 it must be complete regardless.
      if (GetParam() != 0 || status == Status::ok) {
        ASSERT_EQ(IDX_Open(file, path, 'E', 1, itemKeys), Status::ok);
        ASSERT_EQ(readAll(file, fault), after);
        ASSERT_EQ(fault, "");
      }
      if (!failed) {
        break;
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Levels, FailingMemory, testing::Values(0, 3));

TEST(FailingMemoryElsewhere, WhileAFileIsMadeOrCopied) {
  const std::string path = testDirectory() + "made";
  IDX_FILE source;
  (void)platform::removeFile(path + "source");
  ASSERT_EQ(IDX_Create(source, path + "source", 'E', 1, itemKeys), Status::ok);
  ASSERT_EQ(insert(source, {"name", 1, 2, "place", std::string(2000, 'x')}), Status::ok);
  testing::internal::CaptureStdout();
  for (std::uint64_t call = 1;; ++call) {
    (void)platform::removeFile(path);
    IDX_FILE file;
    Status status = Status::ok;
    bool failed =
        failingAt(call, [&] { status = IDX_Create(file, path, 'S', 1, itemKeys, itemTrees); });
    if (status != Status::ok) {
      // The copy is not tried without a target; the next round fails a later allocation.
      ASSERT_EQ(status, Status::outOfMemory);
      continue;
    }
    // The number counts anew for the copy, so the loop ends when it exceeds the allocations of
    // both steps.
    failed |= failingAt(call, [&] { status = IDX_CopyFile(source, file); });
    ASSERT_TRUE(status == Status::ok || status == Status::notFound);
    if (!failed) {
      break;
    }
  }
  testing::internal::GetCapturedStdout();
}

}  // namespace
}  // namespace surveyjob::engine
