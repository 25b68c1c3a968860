// Deleting leaves emptied leaves where they are. A file that has lost many records must not make
// anybody walk through them who looks for a record, nor those who add many in a row.
#include <gtest/gtest.h>

#include "record_engine/items.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

/// Counts the reads of this process while it lives.
struct ReadCounter : test::ScopedHook {
  Verdict before(const platform::FileEvent& event) override {
    reads += event.call == platform::FileCall::read ? 1 : 0;
    return {};
  }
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

/// Records with a time each, beside a list of what there must be.
class Times {
public:
  explicit Times(const std::string& name) {
    EXPECT_EQ(IDX_Create(file, test::testDirectory() + name, 'E', 1, itemKeys, itemTrees),
              Status::ok);
    EXPECT_EQ(IDX_SetSecurityLevel(file, 0), Status::ok);
  }
  void add(int time) {
    if (records.count(time) == 0) {
      ASSERT_EQ(insert(file, {std::to_string(time), time * 1.0, 2, "place", "data"}), Status::ok);
      records[time] = file.currentRecord;
    }
  }
  void remove(int time) {
    if (records.count(time) != 0) {
      file.currentRecord = records[time];
      ASSERT_EQ(erase(file), Status::ok);
      records.erase(time);
    }
  }
  /// Whether a search finds the first record behind a time.
  bool findsBehind(int time) {
    const double key = time;
    const auto next = records.upper_bound(time);
    (void)IDX_Find(file, 2, &key, 7, IDX_COMPARE::greater);
    return file.currentRecord == (next != records.end() ? next->second : IDX_NONE);
  }

  IDX_FILE file;
  std::map<int, std::uint32_t> records;
};

// What is known of emptied leaves must never hide a record: runs of neighbours come and go, and
// again and again somebody searches from the same place.
TEST(EmptiedLeaves, HideNothing) {
  Times times("runs");
  Random random(1);
  for (int run = 0; run < 600; ++run) {
    const bool adds = random() % 2 != 0;
    const int step = (random() % 2 != 0 ? 1 : -1) * (adds ? 4 : 1);  // others fit between them
    const int searched = static_cast<int>(random() % 3 * 1'500 + 50);
    int time = static_cast<int>(random() % 4'000);
    const auto before = times.records;
    IDX_BRACKET bracket(times.file);
    for (auto i = random() % (adds ? 300 : 2'000); i > 0; --i, time += step) {
      adds ? times.add(time) : times.remove(time);
      ASSERT_TRUE(times.findsBehind(searched)) << run;
    }
    if (run % 5 == 0) {
      bracket.takeBack();
      times.records = before;
    } else {
      ASSERT_EQ(bracket.keep(), Status::ok);
    }
  }
}

TEST(EmptiedLeaves, HideNothingWhenALeafBeforeThemIsSplitOrFilled) {
  Times times("split");
  for (int time = 0; time < 10'000; time += 10) {
    times.add(time);
  }
  for (int time = 100; time < 9'990; time += 10) {
    times.remove(time);
  }
  EXPECT_TRUE(times.findsBehind(95));
  for (int time = 101; time < 200; ++time) {
    times.add(time);
  }
  for (int time = 101; time < 150; ++time) {
    times.remove(time);
    ASSERT_TRUE(times.findsBehind(95)) << time;
  }

  for (int time = 0; time < 200; ++time) {
    times.remove(time);
  }
  IDX_BRACKET(times.file).takeBack();  // nothing is known now
  times.add(0);
  EXPECT_TRUE(times.findsBehind(0));
}

}  // namespace
}  // namespace surveyjob::engine
