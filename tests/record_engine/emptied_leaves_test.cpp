// Deleting leaves emptied leaves where they are. A file that has lost many records must not make
// anybody walk through them who looks for one record.
#include <gtest/gtest.h>

#include "platform/file_hook.h"
#include "record_engine/items.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

/// Counts the reads of this process while it lives.
struct ReadCounter : platform::FileHook {
  ReadCounter() : previous(platform::setFileHook(this)) {}
  ~ReadCounter() override { platform::setFileHook(previous); }
  Verdict before(const platform::FileEvent& event) override {
    reads += event.call == platform::FileCall::read ? 1 : 0;
    return {};
  }
  platform::FileHook* previous;
  int reads = 0;
};

Item itemOf(int i) {
  return {std::to_string(i), i * 1.0, i % 10, "place", "data"};
}

TEST(EmptiedLeaves, AreNotWalkedThrough) {
  constexpr int amount = 20'000;
  const std::string path = test::testDirectory() + "emptied";
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys, itemTrees), Status::ok);
  ASSERT_EQ(IDX_SetSecurityLevel(file, 0), Status::ok);
  for (int i = 0; i < amount; ++i) {
    ASSERT_EQ(insert(file, itemOf(i)), Status::ok);
  }
  for (std::uint32_t number = 1; number < amount; ++number) {
    file.currentRecord = number;
    ASSERT_EQ(erase(file), Status::ok);
  }
  IDX_SetCacheSettings(1);  // what is looked at has to be read
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);

  constexpr int most = 40;
  const auto reads = [&](Status expected, auto work) {
    ReadCounter counter;
    EXPECT_EQ(work(), expected);
    return counter.reads;
  };
  Item item;
  EXPECT_LT(reads(Status::notFound,
                  [&] {
                    file.currentRecord = 100;
                    return read(file, item);
                  }),
            most);
  EXPECT_LT(reads(Status::ok,
                  [&] {
                    file.presetRecord = amount + 7;
                    return insert(file, {"~", 1e9, 99, "place", "data"});
                  }),
            most);
  EXPECT_LT(reads(Status::ok, [&] { return erase(file); }), most);
  IDX_ResetCacheSettings();
}

}  // namespace
}  // namespace surveyjob::engine
