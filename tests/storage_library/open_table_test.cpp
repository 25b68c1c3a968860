/*
 * Checks the table of open jobs through its own calls and through the shared memory behind it, so
 * the byte layout is pinned too. Each job is claimed before it is added, and its entry counts only
 * while that claim is held.
 */
#include "storage_library/jobs/open_table.h"

#include <gtest/gtest.h>

#include "platform/file.h"
#include "support/process.h"

namespace surveyjob::test {
namespace {

using storage::OpenJob;
using storage::OpenTable;
using storage::Status;

TEST(OpenTableTest, PacksItsEntriesAndDropsThoseOfTheDead) {
  OpenTable table;
  ASSERT_TRUE(table.isValid());
  platform::SharedMemory memory;
  ASSERT_EQ(memory.open("DBM_FMObjPMTable", 33301), platform::FileError::none);
  char* bytes = static_cast<char*>(memory.data());
  bytes[0] = 0;  // a child that another test has killed may have left its job

  const std::string directory = testDirectory() + "d/";
  ASSERT_EQ(platform::makeDirectories(directory), platform::FileError::none);
  platform::Claim claims[3];
  for (int i = 0; i < 3; ++i) {
    const OpenJob job = {directory, "name", "F" + std::to_string(i)};
    ASSERT_EQ(table.claim(job, claims[i]), Status::ok);
    ASSERT_EQ(table.add(job), Status::ok);
    platform::Claim again;
    EXPECT_EQ(table.claim(job, again), Status::alreadyOpen);
  }
  EXPECT_TRUE(table.contains({directory, "another name", "F0"}));
  EXPECT_TRUE(table.contains({directory, "name", ""}));
  EXPECT_FALSE(table.contains({directory, "name", "F3"}));
  EXPECT_FALSE(table.contains({"/e/", "name", "F0"}));

  // The last entry fills the gap: F0, F1, F2 becomes F2, F1. Byte 0 holds the count, and entries
  // of 333 bytes follow from byte 1, each with the name at 171 and the file at 268.
  table.remove(directory, "F0");
  EXPECT_EQ(bytes[0], 2);
  EXPECT_EQ(bytes + 1, directory);
  EXPECT_STREQ(bytes + 1 + 171, "name");
  EXPECT_STREQ(bytes + 1 + 268, "F2");
  EXPECT_STREQ(bytes + 1 + 333 + 268, "F1");

  claims[2].release();  // as the end of a process does
  EXPECT_FALSE(table.contains({directory, "", "F2"}));
  EXPECT_EQ(bytes[0], 1);
  table.remove(directory, "F1");
}

}  // namespace
}  // namespace surveyjob::test
