// A disk that fails or is full: an operation that reports it has changed nothing, and one that
// reports success is there.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "record_engine/items.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using platform::FileError;
using test::Bytes;
using test::putFile;
using test::testDirectory;
using test::TestDisk;

struct Failure {
  const char* name;
  FileError error;
  std::size_t transferred;  // of a write that fails
  enum { once, duringTheOperation, untilTheFileIsClosed } lasts;
  bool losesSectors;  // the system gives up what it could not write
};

const Failure failures[] = {
    {"full", FileError::diskFull, 0, Failure::once, false},
    {"short write", FileError::failed, 1024, Failure::once, false},
    {"not flushed", FileError::failed, 1 << 20, Failure::once, false},
    {"lost sectors", FileError::failed, 0, Failure::once, true},
    {"away for a while", FileError::failed, 0, Failure::duringTheOperation, false},
    {"half a write, then away", FileError::failed, 1 << 20, Failure::duringTheOperation, true},
    {"full for good", FileError::diskFull, 0, Failure::untilTheFileIsClosed, false},
};

std::string reopen(const std::string& path, State& state) {
  IDX_FILE file;
  std::string fault;
  if (IDX_Open(file, path, 'E', 2, itemKeys) != Status::ok) {
    return "can't be opened";
  }
  state = readAll(file, fault);
  return fault;
}

// An insert, a rewrite, a delete, a split with growth, many changes at once, growth that moves the
// lists, and some others.
Operation operationOf(unsigned seed, Random& random, State& state) {
  const auto one = [&](Operation::Kind kind) {
    for (;;) {
      State after = state;
      Operation operation = nextOperation(random, after, 0);
      if (operation.kind == kind) {
        state = std::move(after);
        return operation;
      }
    }
  };
  const auto large = [&] { return addTo(state, someItem(random, 30'000)); };
  Operation several{Operation::several, 0, {}, {}};
  switch (seed) {
    case 1:
      return addTo(state, someItem(random));
    case 2:
      return one(Operation::change);
    case 3:
      return one(Operation::remove);
    case 4:
      return large();
    case 5:
      return severalOperations(random, state, 60);
    case 6:
      for (int i = 0; i < 20; ++i) {
        several.parts.push_back(large());
      }
      return several;
    default:
      return nextOperation(random, state, 30);
  }
}

// Runs some operations on a copy of a file; the `call`-th call of the last one fails. False: it has
// fewer calls.
bool failsAt(const Bytes& start, const State& startState, unsigned seed, int level,
             std::uint64_t call, const Failure& failure) {
  const std::string path = testDirectory() + "failing";
  putFile(path, start);
  Random random(seed);
  State state = startState;
  test::DiskImage image(path);
  TestDisk disk;
  IDX_FILE file;
  EXPECT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
  EXPECT_EQ(IDX_SetSecurityLevel(file, level), Status::ok);
  // Without earlier ones the first operation has no lists before its own.
  for (unsigned i = 0; i < seed % 4 * 3; ++i) {
    EXPECT_EQ(apply(file, nextOperation(random, state)), Status::ok);
  }
  if (failure.losesSectors) {
    disk.loseSectorsOf(path, seed);
  }
  const State before = state;
  const Operation operation = operationOf(seed, random, state);
  const std::uint64_t calls = disk.calls();
  const bool isForGood = failure.lasts == Failure::untilTheFileIsClosed;
  disk.failAt(calls + call, failure.error, failure.transferred, failure.lasts != Failure::once);
  Status status = apply(file, operation);
  if (status == Status::ok && level == 0) {
    status = IDX_Flush(file);
    if (status != Status::ok && !isForGood) {  // nothing is lost, the next time it works
      disk.failAt(0);
      EXPECT_EQ(IDX_Flush(file), Status::ok);
      status = Status::ok;
    }
  }
  const bool reached = disk.calls() >= calls + call;
  if (status != Status::ok) {
    EXPECT_EQ(status, Status::writeFailed);
    if (!isForGood) {
      state = before;
    }
  }
  State found;
  std::string fault;
  if (isForGood && reached) {
    (void)IDX_Close(file);
    disk.failAt(0);
    EXPECT_EQ(reopen(path, found), "");
    EXPECT_TRUE(found == state || (status != Status::ok && (found == before || level == 0)));
    return true;
  }
  disk.failAt(0);
  EXPECT_EQ(readAll(file, fault), state);
  EXPECT_EQ(fault, "");
  // What was reported holds also if the process or the power ends here, or a little later.
  // At level 4 the file may be marked until the disk is well.
  const bool isKept = !failure.losesSectors && level != 4;
  const std::string copy = testDirectory() + "copy";
  for (int later = 0; later < 4; ++later) {
    for (const test::DiskEvent& event : disk.events()) {
      image.apply(event);
    }
    disk.clearEvents();
    for (int i = 0; i < 4 && isKept; ++i) {
      putFile(copy, i == 0 ? image.afterKill() : image.afterPowerCut(random));
      EXPECT_EQ(reopen(copy, found), "");
      EXPECT_EQ(found, state) << (i == 0 ? "kill" : "power cut") << ", " << later << " later";
    }
    EXPECT_EQ(apply(file, nextOperation(random, state)), Status::ok);
    EXPECT_EQ(IDX_Flush(file), Status::ok);
  }
  EXPECT_EQ(IDX_Close(file), Status::ok);
  EXPECT_EQ(reopen(path, found), "");
  EXPECT_EQ(found, state);
  return reached;
}

class FailingDisk : public testing::TestWithParam<int> {};

TEST_P(FailingDisk, LeavesTheStateBeforeOrAfterAtEachCall) {
  const int level = GetParam();
  const std::string path = testDirectory() + "start";
  State state;
  ASSERT_TRUE(makeFile(path, 300, 3, state));
  Bytes start = test::getFile(path);
  std::fill_n(start.begin(), 4, '\0');  // the update count; only a damaged file has none
  for (unsigned seed = 1; seed <= 10; ++seed) {
    for (const Failure& failure : failures) {
      if (level == 4 && failure.lasts == Failure::untilTheFileIsClosed) {
        continue;  // its mark stays
      }
      for (std::uint64_t call = 1;; ++call) {
        SCOPED_TRACE(std::string(failure.name) + ", seed " + std::to_string(seed) + ", call " +
                     std::to_string(call));
        const bool reached = failsAt(start, state, seed, level, call, failure);
        if (HasFailure()) {
          return;
        }
        if (!reached) {
          break;
        }
      }
    }
  }
}

// The list of an operation may be on the disk though flushing it failed. Once the failure is told,
// it must not come back, also when it could be struck out only when the disk was well again.
TEST(FailingDiskAtFirst, AFailedOperationStaysUndone) {
  const std::string path = testDirectory() + "first";
  Random random(5);
  int failures = 0;
  for (int i = 0; i < 12; ++i) {
    const char mode = i % 2 == 0 ? 'E' : 'S';
    const bool isAway = i % 4 < 2;
    const auto call = static_cast<std::uint64_t>(1 + i / 4);
    (void)platform::removeFile(path);
    IDX_FILE file;
    ASSERT_EQ(IDX_Create(file, path, mode, 1, itemKeys), Status::ok);
    test::DiskImage image(path);
    TestDisk disk;
    disk.failAt(call, FileError::failed, 1 << 20, isAway);
    if (insert(file, someItem(random)) == Status::ok) {
      continue;
    }
    ++failures;
    disk.failAt(0);
    std::uint32_t count = 0;
    ASSERT_EQ(IDX_GetRecordCount(file, count), Status::ok);
    for (test::DiskEvent event : disk.events()) {
      if (std::string_view(event.data.data(), event.data.size()).starts_with("SJ list")) {
        event.call = platform::FileCall::writeFlushed;
      }
      image.apply(event);
    }
    for (int cut = 0; cut < 200; ++cut) {
      const Bytes bytes = image.afterPowerCut(random);
      ASSERT_EQ(std::string_view(bytes.data(), bytes.size()).find("SJ list"),
                std::string_view::npos)
          << mode << ", call " << call;
    }
  }
  EXPECT_GT(failures, 4);
}

// A disk without a free block takes only what goes over bytes that were written before.
struct FullDisk : test::ScopedHook {
  Verdict before(const platform::FileEvent& event) override {
    if (event.call != platform::FileCall::write && event.call != platform::FileCall::writeFlushed) {
      return {};
    }
    const int file = ::open(event.path.c_str(), O_RDONLY | O_CLOEXEC);
    const auto from = static_cast<off_t>(event.offset);
    const off_t hole = ::lseek(file, from, SEEK_HOLE);
    ::close(file);
    return {hole >= from + static_cast<off_t>(event.size) ? FileError::none : FileError::diskFull};
  }
};

TEST(FullDiskTest, TheFileStaysInUse) {
  const std::string path = testDirectory() + "full";
  for (int operations = 1; operations < 40; ++operations) {
    (void)platform::removeFile(path);
    Random random(3);
    State state;
    IDX_FILE file;
    ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys, itemTrees), Status::ok);
    for (int i = 0; i < operations; ++i) {
      ASSERT_EQ(apply(file, nextOperation(random, state)), Status::ok);
    }
    {
      FullDisk disk;
      for (int i = 0; i < 20; ++i) {
        const State before = state;
        const Status status = apply(file, nextOperation(random, state));
        if (status != Status::ok) {
          ASSERT_EQ(status, Status::writeFailed) << operations;
          state = before;
        }
        std::string fault;
        ASSERT_EQ(readAll(file, fault), state) << operations;
      }
    }
    ASSERT_EQ(apply(file, nextOperation(random, state)), Status::ok) << operations;
    ASSERT_EQ(IDX_Close(file), Status::ok);
  }
}

// What a dead writer has left is put in place at the next attempt.
TEST(FailingDiskAtFirst, RecoveryIsDoneAgain) {
  const std::string path = testDirectory() + "left";
  State state;
  ASSERT_TRUE(makeFile(path, 100, 4, state));
  const Bytes before = test::getFile(path);
  test::DiskImage image(path);
  {
    IDX_FILE file;
    ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
    Random random(4);
    TestDisk disk;
    ASSERT_EQ(apply(file, severalOperations(random, state, 10)), Status::ok);
    for (const test::DiskEvent& event : disk.events()) {  // dies after the flush of its list
      image.apply(event);
      if (event.call != platform::FileCall::write && image.afterKill().size() > 262'144) {
        break;
      }
    }
  }
  for (const Failure& failure : failures) {
    for (const bool opens : {false, true}) {
      bool isReached = true;
      for (std::uint64_t call = 1; isReached; ++call) {
        SCOPED_TRACE(std::string(failure.name) + ", call " + std::to_string(call));
        test::putFile(path, before);
        IDX_FILE other;
        ASSERT_EQ(IDX_Open(other, path, 'S', 2, itemKeys), Status::ok);
        test::putFile(path, image.afterKill());
        TestDisk disk;
        disk.failAt(call, failure.error, failure.transferred, failure.lasts != Failure::once);
        std::uint32_t count = 0;
        IDX_FILE opening;
        const Status status =
            opens ? IDX_Open(opening, path, 'S', 2, itemKeys) : IDX_GetRecordCount(other, count);
        isReached = disk.calls() >= call;
        EXPECT_EQ(status == Status::ok, !isReached);
        disk.failAt(0);
        State found;
        std::string fault;
        EXPECT_EQ(readAll(other, fault), state);
        ASSERT_EQ(fault, "");
      }
    }
  }
}

// The disk fails for one program, and another one goes on with the file that they share, maybe
// until the disk fails for it, too. What could not be struck out any more they may find.
TEST(FailingDiskAtFirst, OthersGoOnMeanwhile) {
  const std::string path = testDirectory() + "shared with others";
  State state;
  ASSERT_TRUE(makeFile(path, 100, 6, state));
  Random random(7);
  IDX_FILE files[2];
  for (IDX_FILE& file : files) {
    ASSERT_EQ(IDX_Open(file, path, 'S', 2, itemKeys), Status::ok);
    file.lockNotRequired = true;
  }
  int failed = 0;
  std::string fault;
  for (int i = 0; i < 600 * patience(); ++i) {
    const State before = state;
    TestDisk disk;
    disk.failAt(random() % 3 * (1 + random() % 5), FileError::failed, 0, true);
    const Status status = apply(files[random() % 2], nextOperation(random, state, 30));
    disk.failAt(0);
    const State found = readAll(files[random() % 2], fault);
    ASSERT_EQ(fault, "") << "operation " << i;
    ASSERT_TRUE(found == state || (status != Status::ok && found == before)) << "operation " << i;
    state = found;
    failed += status != Status::ok ? 1 : 0;
  }
  EXPECT_GT(failed, 100 * patience());
  EXPECT_LT(failed, 500 * patience());
}

// Another program finds the list of an operation that has failed, and its disk fails, too, while it
// puts that in place.
TEST(FailingDiskAtFirst, WhatOthersHaveBegunIsFinished) {
  struct FailsFromList : test::ScopedHook {  // and has the list nevertheless
    Verdict before(const platform::FileEvent& event) override {
      if (hasList) {
        return {FileError::failed};
      }
      hasList = event.data && event.size > 8 && std::memcmp(event.data, "SJ list", 7) == 0;
      return hasList ? Verdict{FileError::failed, event.size} : Verdict{};
    }
    bool hasList = false;
  };
  const std::string path = testDirectory() + "begun by others";
  bool isReached = true;
  for (std::uint64_t call = 1; isReached; ++call) {
    SCOPED_TRACE("call " + std::to_string(call));
    State state;
    ASSERT_TRUE(makeFile(path, 100, 6, state));
    IDX_FILE files[2];
    for (IDX_FILE& file : files) {
      ASSERT_EQ(IDX_Open(file, path, 'S', 2, itemKeys), Status::ok);
      file.lockNotRequired = true;
    }
    const State before = state;
    Random random(8);
    {
      const FailsFromList disk;
      ASSERT_EQ(apply(files[0], severalOperations(random, state, 60)), Status::writeFailed);
    }
    std::string fault;
    {
      TestDisk disk;
      disk.failAt(call, FileError::failed, 0, true);
      (void)readAll(files[1], fault);
      isReached = disk.calls() >= call;
    }
    fault.clear();
    const State found = readAll(files[0], fault);
    ASSERT_EQ(fault, "");
    ASSERT_TRUE(found == before || found == state);
    ASSERT_EQ(readAll(files[1], fault), found);
    ASSERT_EQ(fault, "");
  }
}

INSTANTIATE_TEST_SUITE_P(Levels, FailingDisk, testing::Values(0, 3, 4));

}  // namespace
}  // namespace surveyjob::engine
