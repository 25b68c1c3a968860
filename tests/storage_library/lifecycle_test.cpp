#include "storage_library/job_support.h"

namespace surveyjob::test {
namespace {

using LifecycleTest = JobTest;

TEST_F(LifecycleTest, NamesAndNumbersWithoutAsking) {
  for (const char* expected : {"PRJ0001", "PRJ0002"}) {
    KV7_PROJECT project;
    ASSERT_EQ(KV7_Create(project), KV7_OK);
    EXPECT_STREQ(project.name, expected);
    EXPECT_EQ(project.projectNumber, 10000 + project.name[6] - '1');
  }
  KV7_PROJECT again = named("PRJ0001");
  std::strcpy(again.jobName, "another");
  EXPECT_EQ(KV7_Create(again), KV7_PROJECT_EXISTS);
  EXPECT_STREQ(again.jobName, "");
}

}  // namespace
}  // namespace surveyjob::test
