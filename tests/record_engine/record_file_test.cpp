// Records, keys and cursors as callers see them.
#include "record_engine/record_file.h"

#include <gtest/gtest.h>

#include "record_engine/items.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using test::testDirectory;

std::string freshPath() {
  static int number = 0;
  return testDirectory() + "F" + std::to_string(++number);
}

TEST(RecordFile, KeepsWhatRandomOperationsLeaveAtEveryLevel) {
  for (const char mode : {'E', 'S', 'D'}) {
    for (const int level : {0, 3, 4}) {
      const std::string path = freshPath();
      IDX_FILE file;
      ASSERT_EQ(IDX_Create(file, path, mode, 1, itemKeys, itemTrees), Status::ok);
      ASSERT_EQ(file.mode(), mode);
      ASSERT_EQ(IDX_SetSecurityLevel(file, level), Status::ok);
      file.lockNotRequired = true;
      Random random(static_cast<unsigned>(level));
      State state;
      std::string fault;
      for (int i = 0; i < 1500; ++i) {
        ASSERT_EQ(apply(file, nextOperation(random, state)), Status::ok) << mode << level << i;
        if (i % 250 == 0) {
          ASSERT_EQ(readAll(file, fault), state) << mode << level << i;
          ASSERT_EQ(fault, "");
        }
      }
      std::uint64_t length = 0;
      ASSERT_EQ(IDX_GetFileLength(file, length), Status::ok);
      ASSERT_EQ(IDX_Close(file), Status::ok);
      std::uint64_t size = 0;
      ASSERT_EQ(platform::fileSize(path, size), platform::FileError::none);
      EXPECT_EQ(size, length);
      ASSERT_EQ(IDX_Open(file, path, 'E', 1, itemKeys), Status::ok);
      EXPECT_EQ(readAll(file, fault), state);
      EXPECT_EQ(fault, "");
    }
  }
}

}  // namespace
}  // namespace surveyjob::engine
