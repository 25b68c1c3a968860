// What tests of higher layers rely on: the disk that fails, kills and forgets.
#include "support/disk.h"

#include <gtest/gtest.h>

#include <csignal>
#include <set>

#include "platform/file.h"
#include "support/process.h"

namespace surveyjob::test {
namespace {

using platform::Access;
using platform::Existing;
using platform::File;
using platform::FileError;
using platform::Share;

std::string sector(char c) {
  return std::string(512, c);
}

// Draws 500 samples with a fixed seed instead of listing the outcomes; the set drops repeats. An
// image of 1024 bytes gives two letters, such as "ab".
std::set<std::string> cut(const DiskImage& image) {
  std::set<std::string> seen;  // the first letter of each sector
  Random random(1);
  for (int i = 0; i < 500; ++i) {
    const Bytes bytes = image.afterPowerCut(random);
    std::string letters;
    for (std::size_t at = 0; at < bytes.size(); at += 512) {
      // One byte stands for its whole sector, so a tear inside a sector would not show here.
      letters += bytes[at] == 0 ? '0' : bytes[at];
    }
    seen.insert(letters);
  }
  return seen;
}

TEST(DiskImage, PowerCutLeavesAnyMixtureOfWhatWasNotFlushed) {
  using Seen = std::set<std::string>;
  const std::string path = testDirectory() + "power";
  putFile(path, Bytes(1024, 'a'));
  DiskImage image(path);
  TestDisk disk;
  File file;
  ASSERT_EQ(file.open(path, Access::readWrite, Share::none), FileError::none);
  // Applies the new events to the image, then samples it. The events are cleared afterwards, or
  // the next call would apply them twice. What a kill leaves must equal the real file, because
  // finished writes outlive their process.
  const auto follow = [&] {
    for (const DiskEvent& event : disk.events()) {
      image.apply(event);
    }
    disk.clearEvents();
    EXPECT_EQ(image.afterKill(), getFile(file.path()));
    return cut(image);
  };

  EXPECT_EQ(follow(), (Seen{"aa"}));
  ASSERT_EQ(file.write(0, (sector('b') + sector('b')).data(), 1024), FileError::none);
  ASSERT_EQ(file.write(0, sector('c').data(), 512), FileError::none);
  // The first sector held a, b and c in turn, the second a and b. Each may come back in any of its
  // states: 3 * 2 = 6.
  EXPECT_EQ(follow(), (Seen{"aa", "ab", "ba", "bb", "ca", "cb"}));
  // A write that is flushed alone says nothing about its neighbour, but lengthens the file.
  ASSERT_EQ(file.writeFlushed(1024, sector('d').data(), 512), FileError::none);
  EXPECT_EQ(follow(), (Seen{"aad", "abd", "bad", "bbd", "cad", "cbd"}));
  ASSERT_EQ(file.flush(), FileError::none);
  EXPECT_EQ(follow(), (Seen{"cbd"}));
  ASSERT_EQ(file.rename(path + "~", Existing::refuse), FileError::none);
  ASSERT_EQ(file.setSize(512), FileError::none);
  const Seen shortened = follow();
  // Until the flush, both the old length and the new one must be possible.
  EXPECT_TRUE(shortened.contains("c") && shortened.contains("cbd"));
  for (const std::string& letters : shortened) {
    EXPECT_EQ(letters[0], 'c');
  }
  ASSERT_EQ(file.flush(), FileError::none);
  EXPECT_EQ(follow(), (Seen{"c"}));
}

TEST(TestDisk, FailedFlushMayLoseSectorsForGood) {
  const std::string path = testDirectory() + "lost";
  std::set<std::string> seen;
  for (std::uint32_t seed = 0; seed < 30; ++seed) {
    putFile(path, Bytes(1024, 'a'));
    TestDisk disk;
    disk.loseSectorsOf(path, seed);
    // The write is call 1 and the flush call 2; opening the file doesn't count.
    disk.failAt(2);
    File file;
    ASSERT_EQ(file.open(path, Access::readWrite, Share::none), FileError::none);
    ASSERT_EQ(file.write(0, Bytes(1024, 'b').data(), 1024), FileError::none);
    EXPECT_EQ(file.flush(), FileError::failed);
    // This one succeeds although sectors may already be lost, so its success says nothing about
    // the write before the failure.
    EXPECT_EQ(file.flush(), FileError::none);
    const Bytes bytes = getFile(path);
    seen.insert({bytes[0], bytes[512]});
  }
  EXPECT_EQ(seen, (std::set<std::string>{"aa", "ab", "ba", "bb"}));
}

// The counter rises after a finished write, so it tells the parent how many were completed. The 7
// marks a regular end.
const ChildProgram letters("letters", [](ChildContext& context) {
  File file;
  EXPECT_EQ(file.open(context.arguments[0], Access::readWrite, Share::none), FileError::none);
  for (char letter = 'b'; letter <= 'd'; ++letter) {
    EXPECT_EQ(file.write(0, Bytes(2048, letter).data(), 2048), FileError::none);
    ++context.counters[0];
  }
  return 7;
});

TEST(ChildProcess, IsKilledInTheMiddleOfTheCallThatWasNamed) {
  const std::string path = testDirectory() + "letters";
  std::set<std::string> seen;
  for (std::uint64_t call = 1; call <= 4; ++call) {
    for (std::uint32_t seed = 0; seed < 6; ++seed) {
      putFile(path, Bytes(2048, 'a'));
      ChildProcess child(letters, {path}, {call, seed});
      // The child writes three times. Calls 1 to 3 are therefore cut short by the kill, and call 4
      // never comes.
      EXPECT_EQ(child.wait(), call <= 3 ? -SIGKILL : 7);
      EXPECT_EQ(child.counter(0), call - 1);
      const Bytes bytes = getFile(path);
      // The letter of the last finished write: call 1 leaves a, call 3 leaves c.
      const char before = static_cast<char>('a' + call - 1);
      // The killed write never gets as far as the last byte, but it may have begun at the front.
      EXPECT_EQ(bytes.back(), before);
      EXPECT_TRUE(bytes.front() == before || bytes.front() == before + 1);
      seen.insert({bytes[0], bytes[512], bytes[1024]});
    }
  }
  // Strings of one repeated letter make four at most, aaa to ddd, so more than six needs mixed
  // ones.
  EXPECT_GT(seen.size(), 6u);  // some were torn
}

}  // namespace
}  // namespace surveyjob::test
