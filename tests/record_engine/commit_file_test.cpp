// Several files that end their operations together: after kills and power cuts at any moment, also
// while somebody puts things right, each operation is in all of them or in none.
#include "record_engine/commit_file.h"

#include <gtest/gtest.h>

#include "record_engine/items.h"
#include "record_engine/structure.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using platform::FileCall;
using test::DiskEvent;
using test::DiskImage;
using test::testDirectory;
using test::TestDisk;

using States = std::array<State, 2>;

// Runs random operations on two files that end them through a joint third file, then replays the
// recorded disk events up to a random stop and writes back what a kill or a power cut would leave.
// The next life recovers from that, opens both files and compares the pair with the two states
// that are possible. `done` notes how many events there were when each operation had ended, which
// tells after the stop what the next life may find.
TEST(CommitFile, NoOperationIsInOneFileOnly) {
  const std::string paths[] = {testDirectory() + "joint.A", testDirectory() + "joint.B"};
  const std::string commits = testDirectory() + "joint.C";
  for (int seed = 1; seed <= 20 * patience(); ++seed) {
    Random random(static_cast<unsigned>(seed));
    States states;
    for (std::size_t i = 0; i < 2; ++i) {
      ASSERT_TRUE(makeFile(paths[i], 60, random(), states[i]));
    }
    (void)platform::removeFile(commits);
    States older = states;  // comes back if the power fails before the newer one is safe
    const auto readFiles = [&] {
      return std::vector{DiskImage(paths[0]), DiskImage(paths[1]), DiskImage(commits)};
    };
    std::vector<DiskImage> images = readFiles();
    for (int life = 0; life < 12; ++life) {
      SCOPED_TRACE("seed " + std::to_string(seed) + ", life " + std::to_string(life));
      TestDisk disk;
      // Comes before the files are opened, and must succeed also when there is no joint file, as
      // in the first life of a seed.
      ASSERT_EQ(IDX_COMMITFILE::recover(commits), Status::ok);
      IDX_FILE files[2];
      States found;
      std::string fault;
      for (std::size_t i = 0; i < 2; ++i) {
        ASSERT_EQ(IDX_Open(files[i], paths[i], 'E', 2, itemKeys), Status::ok);
        found[i] = readAll(files[i], fault);
      }
      ASSERT_EQ(fault, "");
      // The files are compared as a pair: one with an operation and one without it would match
      // neither state.
      ASSERT_TRUE(found == states || found == older);
      // The next operations are built on `states`, so it must be what the files hold now.
      if (found == older) {
        std::swap(states, older);
      }
      // Entry 0 marks the end of recovery and opening; a stop below its count dies while things
      // are put right.
      std::vector<std::pair<std::size_t, States>> done = {{disk.events().size(), states}};
      IDX_COMMITFILE joint(commits);
      for (unsigned left = random() % 12; left != 0; --left) {
        std::vector<std::unique_ptr<IDX_BRACKET>> brackets;
        std::vector<IDX_BRACKET*> ending;
        for (std::size_t i = 0; i < 2; ++i) {
          // The second file takes part whenever the first does not, so `ending` has one or two
          // brackets.
          if (i == 1 ? brackets.empty() || random() % 4 != 0 : random() % 4 != 0) {
            ending.push_back(brackets.emplace_back(std::make_unique<IDX_BRACKET>(files[i])).get());
            const int parts = random() % 6 != 0 ? 0 : 40;
            ASSERT_EQ(apply(files[i], nextOperation(random, states[i], parts)), Status::ok);
          }
        }
        // A lone bracket ends without the joint file in about a third of the cases, so both ways
        // of ending follow each other on the same files.
        ASSERT_EQ(
            ending.size() == 1 && random() % 3 == 0 ? ending[0]->keep() : joint.keep(ending, false),
            Status::ok);
        done.emplace_back(disk.events().size(), states);
      }
      joint.settle();
      for (IDX_FILE& file : files) {
        ASSERT_EQ(IDX_Close(file), Status::ok);
      }
      ASSERT_TRUE(joint.remove());

      // Many die while they put things right, or with an operation that is written but not flushed.
      const std::vector<DiskEvent> events = disk.events();
      const bool isEarly = random() % 2 != 0;
      std::size_t stop = random() % ((isEarly ? done[0].first : events.size()) + 1);
      while (!isEarly && stop < events.size() && events[stop].call != FileCall::writeFlushed) {
        ++stop;
      }
      for (std::size_t k = 0; k <= stop && k < events.size(); ++k) {
        DiskEvent event = events[k];
        // The event at the stop becomes a write without its flush, and sometimes about half of it
        // arrives, in whole 512-byte units: of 4096 bytes 2048, of 1000 none.
        if (k == stop) {
          event.call = FileCall::write;
          event.data.resize(random() % 3 != 0 ? event.data.size() : event.data.size() / 1024 * 512);
        }
        for (DiskImage& image : images) {
          image.apply(event);
        }
      }
      const bool cut = random() % 2 != 0;
      for (const DiskImage& image : images) {
        test::putFile(image.path(), cut ? image.afterPowerCut(random) : image.afterKill());
      }
      // After a kill the images are carried on, not read anew, so a power cut in a later life
      // still works on the events of this one.
      if (cut) {
        images = readFiles();
      }
      std::size_t last = 0;
      // Events below `stop` are complete. With counts 5, 9 and 14 and a stop at 9, the operation
      // that ended at 9 must be there, and the next one may be.
      while (last + 1 < done.size() && done[last + 1].first <= stop) {
        ++last;
      }
      states = done[last].second;
      // If recovery itself was interrupted, `older` stays, as both earlier states are still
      // possible.
      if (stop >= done[0].first) {
        older = done[std::min(last + 1, done.size() - 1)].second;
      }
    }
  }
}

// A disk that is away for a while, though it got the last thing that it was to flush.
struct AwayDisk : test::ScopedHook {
  bool isAway = false;
  bool leaves = false;  // when that was flushed

  Verdict before(const platform::FileEvent& event) override {
    const bool isLast = event.call == FileCall::writeFlushed;
    if (isLast && leaves) {
      leaves = false;
      isAway = true;
      return {};
    }
    // Reads and opening go on while the disk is away, so what fails is putting data on it.
    if (!isAway || event.call == FileCall::read || event.call == FileCall::open) {
      return {};
    }
    // A flushed write fails though all its bytes were transferred; other calls transfer nothing.
    return {platform::FileError::failed, isLast ? event.size : 0};
  }
};

// A file whose places can't be written or flushed takes them from the joint file once more: not
// those of an operation that has failed.
TEST(CommitFile, AFailedOperationIsInNoFile) {
  const std::string paths[] = {testDirectory() + "failed.A", testDirectory() + "failed.B"};
  for (const char mode : {'E', 'S'}) {
    SCOPED_TRACE(mode);
    Random random(1);
    States states;
    IDX_FILE files[2];
    for (std::size_t i = 0; i < 2; ++i) {
      ASSERT_TRUE(makeFile(paths[i], 60, random(), states[i]));
      ASSERT_EQ(IDX_Open(files[i], paths[i], mode, 2, itemKeys), Status::ok);
    }
    AwayDisk disk;
    IDX_COMMITFILE joint(testDirectory() + "failed.C");
    const auto change = [&](States& after) {
      IDX_BRACKET first(files[0]);
      IDX_BRACKET second(files[1]);
      for (std::size_t i = 0; i < 2; ++i) {
        EXPECT_EQ(apply(files[i], addTo(after[i], someItem(random))), Status::ok);
      }
      return joint.keep(std::array{&first, &second}, false);
    };
    std::string fault;
    const auto expectStates = [&] {
      disk.isAway = false;
      for (std::size_t i = 0; i < 2; ++i) {
        EXPECT_EQ(readAll(files[i], fault), states[i]);
      }
      EXPECT_EQ(fault, "");
    };
    ASSERT_EQ(change(states), Status::ok);
    // The first flushed write gets through and the disk is away after it, yet the operation must
    // count as done.
    disk.leaves = true;
    ASSERT_EQ(change(states), Status::ok);
    expectStates();
    disk.isAway = true;
    // Changes a copy, so `states` remains what both files must show after the failure.
    States failed = states;
    ASSERT_EQ(change(failed), Status::writeFailed);
    // Runs while the disk is still away; `expectStates` brings it back.
    joint.settle();
    expectStates();
    for (IDX_FILE& file : files) {
      ASSERT_EQ(IDX_Close(file), Status::ok);
    }
    ASSERT_TRUE(joint.remove());
    // Opened without a recovery and after the joint file is gone, so the files must hold
    // everything themselves.
    for (std::size_t i = 0; i < 2; ++i) {
      ASSERT_EQ(IDX_Open(files[i], paths[i], 'E', 2, itemKeys), Status::ok);
    }
    expectStates();
  }
}

}  // namespace
}  // namespace surveyjob::engine
