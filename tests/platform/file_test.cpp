/*
 * Checks files, their names, share modes, byte locks and directories on the real file system, from
 * one thread, from racing threads and from several processes. The fixture puts a small file in
 * place before each test and removes leftover files afterwards. Child programs report through
 * numbered counters, which also serve as signals: a side writes its data first and raises the
 * agreed counter last. Failures that are hard to meet by chance are brought about by a disk that
 * fails at a chosen call, a limit on descriptors or a system call filter.
 */
#include "platform/file.h"

#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstddef>
#include <cstring>
#include <iterator>
#include <thread>

#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::platform {
namespace {

using test::Bytes;
using test::ChildContext;
using test::ChildProcess;
using test::ChildProgram;
using test::getFile;
using test::putFile;
using test::testDirectory;

// Takes the length from the string, so zero bytes inside the text survive.
Bytes bytes(const std::string& text) {
  return {text.begin(), text.end()};
}

class FileTest : public testing::Test {
protected:
  std::string directory = testDirectory() + "file/";
  std::string path = directory + "a";

  void SetUp() override {
    ASSERT_EQ(makeDirectories(directory), FileError::none);
    putFile(path, bytes("content"));
  }
  // Removes whatever files the test left, under any name. Directories stay, which does no harm to
  // the next SetUp, as making an existing directory succeeds.
  void TearDown() override {
    std::vector<std::string> names;
    (void)listFiles(directory, names);
    for (const std::string& name : names) {
      ::unlink((directory + name).c_str());
    }
  }
};

// What an opener wants to do itself, and what it lets others do meanwhile.
struct OpenMode {
  Access access;
  Share share;
};
// The order matters: position i in every result string below belongs to mode i.
constexpr OpenMode modes[] = {
    {Access::read, Share::none},      {Access::read, Share::read},
    {Access::read, Share::readWrite}, {Access::readWrite, Share::none},
    {Access::readWrite, Share::read}, {Access::readWrite, Share::readWrite},
};

// Looks in one direction only. Two openers get along when each one's share allows the other's
// access, so callers ask twice with the roles swapped.
bool allows(Share share, Access access) {
  return share == Share::readWrite || (share == Share::read && access == Access::read);
}

// Gives one character per mode: + for opened, - for in use, ? for an unexpected error, which
// matches no expectation. Each file closes at the end of its turn, so the attempts don't hinder
// one another.
std::string openInEveryMode(const std::string& path) {
  std::string results;
  for (const OpenMode& mode : modes) {
    File file;
    const FileError result = file.open(path, mode.access, mode.share);
    results += result == FileError::none ? '+' : result == FileError::inUse ? '-' : '?';
  }
  return results;
}

// Opens a file in every mode each time its parent asks, and tells which succeeded.
const ChildProgram opener("opener", [](ChildContext& context) {
  // The parent raises counter 0 to start a round. The results go into counters 2 to 7, and counter
  // 1 then names the finished round.
  for (std::uint64_t round = 1; round <= std::size(modes); ++round) {
    while (context.counters[0] < round) {
      std::this_thread::yield();
    }
    const std::string results = openInEveryMode(context.arguments[0]);
    for (std::size_t i = 0; i < results.size(); ++i) {
      context.counters[2 + i] = static_cast<std::uint64_t>(results[i]);
    }
    // Comes after the results, because the parent reads them as soon as it sees this.
    context.counters[1] = round;
  }
  return 0;
});

// Holds the file in each of the six modes and tries all six against it, first in this process and
// then in another: 36 pairs, each checked twice.
TEST_F(FileTest, ShareModesBindInsideAndBetweenProcesses) {
  ChildProcess other(opener, {path});
  std::uint64_t round = 0;
  for (const OpenMode& held : modes) {
    File file;
    ASSERT_EQ(file.open(path, held.access, held.share), FileError::none);
    std::string expected;
    // If the holder reads and shares reading, a reader that shares everything gets in (+), but a
    // writer with the same share doesn't (-). A holder that shares nothing gives six times -.
    for (const OpenMode& wanted : modes) {
      expected +=
          allows(held.share, wanted.access) && allows(wanted.share, held.access) ? '+' : '-';
    }
    EXPECT_EQ(openInEveryMode(path), expected) << round;
    // The child starts only now. If both sides tried at once, their short openings would get in
    // each other's way.
    other.counter(0) = ++round;
    ASSERT_TRUE(other.waitForCounter(1, round));
    std::string there;
    for (std::size_t i = 0; i < std::size(modes); ++i) {
      there += static_cast<char>(other.counter(2 + i));
    }
    EXPECT_EQ(there, expected) << round;
  }
  EXPECT_EQ(other.wait(), 0);
}

// An open file protects its name even if it shares reading and writing: others can't remove,
// rename or replace it. The holder itself can rename it while nobody else has it open.
TEST_F(FileTest, FileInUseKeepsItsName) {
  const std::string other = directory + "b";
  const std::string taken = directory + "taken";
  putFile(taken, bytes("taken"));
  {
    File file;
    ASSERT_EQ(file.open(path, Access::read, Share::readWrite), FileError::none);
    EXPECT_EQ(removeFile(path), FileError::inUse);
    EXPECT_EQ(renameFile(path, other, Existing::refuse), FileError::inUse);
    // Here the source is free and the target is open, which is refused as well.
    EXPECT_EQ(renameFile(taken, path, Existing::replace), FileError::inUse);
    EXPECT_EQ(copyFile(taken, path), FileError::inUse);
    File again;
    EXPECT_EQ(again.create(path, Share::none, Existing::replace), FileError::inUse);

    // Its only holder may give it another name.
    EXPECT_EQ(file.rename(taken, Existing::refuse), FileError::exists);
    EXPECT_EQ(file.rename(taken, Existing::replace), FileError::none);
    EXPECT_EQ(file.path(), taken);
    // With a second holder, the first is no longer free to rename.
    File second;
    ASSERT_EQ(second.open(taken, Access::read, Share::readWrite), FileError::none);
    EXPECT_EQ(file.rename(other, Existing::refuse), FileError::inUse);
  }
  EXPECT_FALSE(fileExists(path));
  EXPECT_EQ(getFile(taken), bytes("content"));
  // The failed attempts must not leave temporary files behind either.
  std::vector<std::string> names;
  EXPECT_EQ(listFiles(directory, names), FileError::none);
  EXPECT_EQ(names, std::vector<std::string>{"taken"});
  EXPECT_EQ(removeFile(taken), FileError::none);
  EXPECT_EQ(removeFile(taken), FileError::notFound);

  // A link to nothing takes a name, but nobody has it open.
  File file;
  ASSERT_EQ(::symlink("nothing", path.c_str()), 0);
  EXPECT_EQ(file.create(path, Share::none), FileError::exists);
  EXPECT_EQ(file.create(path, Share::none, Existing::replace), FileError::none);
  ASSERT_EQ(::symlink("nothing", other.c_str()), 0);
  EXPECT_EQ(file.rename(other, Existing::replace), FileError::none);
}

TEST_F(FileTest, RenamesLinksAndCopies) {
  const std::string other = directory + "b";
  EXPECT_EQ(linkFile(path, other), FileError::none);
  EXPECT_EQ(linkFile(path, other), FileError::exists);
  EXPECT_EQ(renameFile(path, other, Existing::refuse), FileError::exists);
  // The system itself leaves both names of one file.
  EXPECT_EQ(renameFile(path, other, Existing::replace), FileError::none);
  // The old name has to go in a separate step, since the system's rename does nothing when both
  // names belong to one file.
  EXPECT_FALSE(fileExists(path));
  // This is one name in two spellings, not two names. Removing the "old" one here would lose the
  // file.
  EXPECT_EQ(renameFile(other, directory + "./b", Existing::replace), FileError::none);
  EXPECT_EQ(getFile(other), bytes("content"));

  // An odd size, so that the copy can't consist of whole blocks only. The pattern begins 0, 3, 7,
  // 11.
  Bytes large(700001);
  for (std::size_t i = 0; i < large.size(); ++i) {
    large[i] = static_cast<char>(i * 31 >> 3);
  }
  putFile(path, large);
  // A file left under the temporary name must not stop the next copy.
  putFile(other + "~", bytes("left over"));
  EXPECT_EQ(copyFile(path, other), FileError::none);
  EXPECT_EQ(getFile(other), large);
  // Lets call 1 fail, then call 2 and so on, until the copy needs fewer calls than the number
  // chosen. That last copy meets no failure and must succeed. This reaches each step without
  // knowing how many there are.
  for (std::uint64_t call = 1;; ++call) {
    test::TestDisk disk(false);
    disk.failAt(call, FileError::diskFull, 1000);
    putFile(other, bytes("old"));
    const FileError result = copyFile(path, other);
    if (disk.calls() < call) {
      EXPECT_EQ(result, FileError::none);
      // Guards against a loop that ends early because calls weren't counted.
      EXPECT_GT(call, 5u);
      break;
    }
    EXPECT_EQ(result, FileError::diskFull) << call;
    EXPECT_FALSE(fileExists(other + "~"));
    // Only the flush of the directory comes after the copy has got its name.
    EXPECT_TRUE(getFile(other) == bytes("old") || getFile(other) == large);
  }
}

TEST_F(FileTest, MovesExactlyWhatWasAskedFor) {
  File file;
  ASSERT_EQ(file.create(directory + "new", Share::none), FileError::none);
  // Starts beyond the end of the empty file, so bytes 0 to 2 become zeros. The two writes end at 3
  // + 6 = 9 and 9 + 2 = 11.
  EXPECT_EQ(file.write(3, "abcdef", 6), FileError::none);
  EXPECT_EQ(file.writeFlushed(9, "gh", 2), FileError::none);
  EXPECT_EQ(file.flush(), FileError::none);
  std::uint64_t size = 0;
  EXPECT_EQ(file.size(size), FileError::none);
  EXPECT_EQ(size, 11u);
  char buffer[16] = {};
  std::size_t transferred = 0;
  EXPECT_EQ(file.read(3, buffer, 8), FileError::none);
  EXPECT_STREQ(buffer, "abcdefgh");
  // Only bytes 8 to 10 are left of the 8 that were asked for. The count tells how many arrived.
  EXPECT_EQ(file.read(8, buffer, 8, &transferred), FileError::shortRead);
  EXPECT_EQ(transferred, 3u);
  EXPECT_EQ(file.setSize(5), FileError::none);
  EXPECT_EQ(getFile(file.path()), bytes(std::string("\0\0\0ab", 5)));
  // A failed `create` also closes the file that the object had open before.
  EXPECT_EQ(file.create(path, Share::none), FileError::exists);
  EXPECT_FALSE(file.isOpen());
  ASSERT_EQ(file.open(path, Access::read, Share::none), FileError::none);
  EXPECT_EQ(file.write(0, "x", 1), FileError::failed);
}

// As old systems and some containers do it.
TEST_F(FileTest, WritesThroughWhereTheSystemRefusesTheCallForIt) {
  for (const std::uint32_t error : {ENOSYS, EPERM}) {
    // A filter can't be taken off again and binds the thread that installs it, so each error gets
    // a thread that ends with it.
    std::thread([&] {
      // Loads the number of the system call. If it is `pwritev2`, the next step returns the error;
      // otherwise the jump skips one step and the call is allowed.
      sock_filter steps[] = {
          BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
          BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_pwritev2, 0, 1),
          BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error),
          BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
      };
      const sock_fprog filter{std::size(steps), steps};
      // Without this the kernel lets only privileged threads install a filter.
      ASSERT_EQ(::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
      ASSERT_EQ(::prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter), 0);
      File file;
      ASSERT_EQ(file.open(path, Access::readWrite, Share::none), FileError::none);
      // Writes the first digit of the error number: 3 for ENOSYS (38), 1 for EPERM (1). As the
      // digits differ, the second round can't pass on what the first one wrote.
      EXPECT_EQ(file.writeFlushed(0, std::to_string(error).c_str(), 1), FileError::none);
    }).join();
    EXPECT_EQ(getFile(path), bytes(std::to_string(error).substr(0, 1) + "ontent"));
  }
}

TEST_F(FileTest, TellsWhyItFailed) {
  File file;
  EXPECT_EQ(file.open(directory + "none", Access::read, Share::read), FileError::notFound);
  // A path that goes through a regular file counts as not found, like a missing directory.
  EXPECT_EQ(file.open(path + "/below", Access::read, Share::read), FileError::notFound);
  EXPECT_EQ(file.create(directory + "none/a", Share::read), FileError::notFound);
  // The system itself would open a directory for reading, so this refusal has to come from `File`.
  EXPECT_EQ(file.open(directory, Access::read, Share::read), FileError::accessDenied);
  EXPECT_EQ(file.open(directory, Access::readWrite, Share::read), FileError::accessDenied);
  EXPECT_EQ(removeFile(directory), FileError::accessDenied);

  rlimit before{};
  ::getrlimit(RLIMIT_NOFILE, &before);
  // The limit is one above the highest descriptor number allowed. With 3, just the standard
  // numbers 0 to 2 remain. The hard limit stays as it was, so the soft one can be raised again.
  const rlimit few{3, before.rlim_max};
  ::setrlimit(RLIMIT_NOFILE, &few);
  EXPECT_EQ(file.open(path, Access::read, Share::read), FileError::tooManyOpen);
  ::setrlimit(RLIMIT_NOFILE, &before);

  test::TestDisk disk;
  ASSERT_EQ(file.open(path, Access::readWrite, Share::none), FileError::none);
  // The first call fails after 3 of its bytes: "123" lands over "content" and the rest stays,
  // which gives "123tent".
  disk.failAt(1, FileError::diskFull, 3);
  EXPECT_EQ(file.write(0, "12345", 5), FileError::diskFull);
  EXPECT_EQ(getFile(path), bytes("123tent"));
}

// All four objects open one file in one process and still exclude one another, so a lock belongs
// to the open file and not to the process.
TEST_F(FileTest, LocksBytesAgainstOtherFiles) {
  File writer;
  File other;
  File reader;
  File secondReader;
  ASSERT_EQ(writer.open(path, Access::readWrite, Share::readWrite), FileError::none);
  ASSERT_EQ(other.open(path, Access::readWrite, Share::readWrite), FileError::none);
  ASSERT_EQ(reader.open(path, Access::read, Share::readWrite), FileError::none);
  ASSERT_EQ(secondReader.open(path, Access::read, Share::readWrite), FileError::none);

  // Covers bytes 658 to 818, as 658 + 161 = 819 is the first free one. The file has 7 bytes: locks
  // may lie beyond its end.
  EXPECT_EQ(writer.lock(658, 161), FileError::none);
  EXPECT_EQ(other.tryLock(700), FileError::inUse);
  EXPECT_EQ(reader.tryLock(818), FileError::inUse);
  EXPECT_EQ(other.tryLock(819), FileError::none);
  EXPECT_TRUE(reader.isLockedByOther(819));
  // A file's own locks don't count as those of another.
  EXPECT_FALSE(writer.isLockedByOther(658, 161));
  // Releasing one byte in the middle splits the range, and the parts on both sides stay locked.
  EXPECT_EQ(writer.unlock(700), FileError::none);
  EXPECT_EQ(other.tryLock(700), FileError::none);
  EXPECT_EQ(writer.unlock(658, 161), FileError::none);

  // Readers share, both kinds are seen, and the question changes no lock.
  EXPECT_EQ(reader.tryLock(10), FileError::none);
  EXPECT_FALSE(reader.isLockedByOther(10));
  EXPECT_EQ(secondReader.tryLock(10), FileError::none);
  EXPECT_TRUE(reader.isLockedByOther(10));
  EXPECT_TRUE(writer.isLockedByOther(10));
  // A file open for writing locks exclusively, so a single reader is enough to keep it out.
  EXPECT_EQ(writer.tryLock(10), FileError::inUse);
  secondReader.close();  // releases its own lock only
  EXPECT_EQ(writer.tryLock(10), FileError::inUse);

  std::atomic<bool> locked{false};
  std::thread waiter([&] {
    EXPECT_EQ(writer.lock(10), FileError::none);
    locked = true;
  });
  // Gives the waiter time to block. A slow machine can't make the check fail, since the reader's
  // lock still stands.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_FALSE(locked);
  reader.close();
  waiter.join();
}

// The counter is raised once the byte is locked, and then the process sleeps until it is killed
// with the lock in hand.
const ChildProgram byteHolder("byte holder", [](ChildContext& context) {
  File file;
  EXPECT_EQ(file.open(context.arguments[0], Access::readWrite, Share::readWrite), FileError::none);
  EXPECT_EQ(file.lock(42), FileError::none);
  context.counters[0] = 1;
  ::pause();
  return 0;
});

TEST_F(FileTest, ByteIsFreeWhenItsHolderWasKilled) {
  File file;
  ASSERT_EQ(file.open(path, Access::readWrite, Share::readWrite), FileError::none);
  ChildProcess holder(byteHolder, {path});
  ASSERT_TRUE(holder.waitForCounter(0, 1));
  EXPECT_TRUE(file.isLockedByOther(42));
  EXPECT_EQ(file.tryLock(42), FileError::inUse);
  // The other process has the file open, which blocks a rename just as an opener in this process
  // does.
  EXPECT_EQ(file.rename(directory + "b", Existing::refuse), FileError::inUse);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_TRUE(holder.kill());
  // Waits instead of trying, because the lock may go a moment after the kill.
  EXPECT_EQ(file.lock(42), FileError::none);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}

// Threads open, replace and remove one name as fast as they can: whoever has a file open alone has
// the one that the name stands for.
TEST_F(FileTest, NameAndOpenFileAgreeUnderRaces) {
  // `inside` counts the threads that believe they have the file alone. It may never exceed 1.
  std::atomic<int> inside{0};
  std::atomic<int> opened{0};
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
  const auto latest = end + std::chrono::seconds(60);  // a busy machine may need longer
  // Runs for at least 300 ms, then on until more than 10 openings have succeeded, but not beyond
  // the latest time.
  const auto goesOn = [&] {
    const auto now = std::chrono::steady_clock::now();
    return now < end || (opened <= 10 && now < latest);
  };
  std::vector<std::thread> threads;
  for (int number = 0; number < 4; ++number) {
    threads.emplace_back([&, number] {
      const std::string own = directory + std::to_string(number);
      while (goesOn()) {
        File file;
        // Thread 0 keeps putting a new empty file under the name and opens none itself. Thread 1
        // removes the name and creates it again, or opens it if the removal failed. The others
        // just open. Losing a race is normal, so the results are ignored.
        if (number == 0) {
          putFile(own, {});
          (void)renameFile(own, path, Existing::replace);
        } else if (number == 1 && removeFile(path) == FileError::none) {
          (void)file.create(path, Share::none);
        } else {
          (void)file.open(path, Access::readWrite, Share::none);
        }
        if (file.isOpen()) {
          EXPECT_EQ(inside.fetch_add(1), 0);
          ++opened;
          // Writes through the open file and reads back through the name. If the name had moved on
          // to another file, the number would be missing or another thread's.
          EXPECT_EQ(file.write(0, &number, 4), FileError::none);
          int seen = -1;
          const Bytes named = getFile(path);
          if (named.size() >= 4) {
            std::memcpy(&seen, named.data(), 4);
          }
          EXPECT_EQ(seen, number);
          // Must happen before the file closes at the end of the turn, or the next holder could
          // still find a 1 here.
          --inside;
        }
      }
    });
  }
  for (std::thread& thread : threads) {
    thread.join();
  }
  EXPECT_GT(opened, 10);
}

// Daemons often have no standard descriptors.
const ChildProgram daemon("daemon", [](ChildContext& context) {
  // The system hands out the lowest free descriptor. With 0 to 2 closed, a new file could get one
  // of them, and anything printed would end up in it.
  for (int descriptor = 0; descriptor < 3; ++descriptor) {
    ::close(descriptor);
  }
  File file;
  const bool isMade = file.create(context.arguments[0], Share::none) == FileError::none &&
                      file.write(0, "content", 7) == FileError::none;
  // Tries one number after another until a write succeeds. None may, because the file must stay
  // off all three.
  const bool isPrinted =
      ::write(0, "a", 1) > 0 || ::write(1, "text", 4) > 0 || ::write(2, "printed", 7) > 0;
  return isMade && !isPrinted ? 0 : 1;
});

TEST_F(FileTest, IsNotWhereAProgramPrints) {
  const std::string own = directory + "own";
  EXPECT_EQ(ChildProcess(daemon, {own}).wait(), 0);
  EXPECT_EQ(getFile(own), bytes("content"));
}

TEST_F(FileTest, MakesAndListsDirectories) {
  // Each part stays below the usual limit of 255 characters for a name, while the whole path is
  // longer than that. The double slash must do no harm.
  const std::string deep = directory + std::string(200, 'd') + "//" + std::string(200, 'e') + "/f";
  EXPECT_EQ(makeDirectories(deep + "/"), FileError::none);
  EXPECT_TRUE(directoryExists(deep));
  EXPECT_EQ(makeDirectories(deep), FileError::none);
  // An existing directory is fine, but a file in its place is not.
  EXPECT_EQ(makeDirectories(path), FileError::exists);
  EXPECT_EQ(makeDirectories(path + "/b"), FileError::exists);
  for (const char* name : {"b", "B", "a.b", "_", "~"}) {
    putFile(directory + name, {});
  }
  std::vector<std::string> names;
  EXPECT_EQ(listFiles(directory, names), FileError::none);
  // Sorted by byte value: capitals, then the underscore, then small letters, then the tilde. The
  // directory made above isn't listed.
  EXPECT_EQ(names, (std::vector<std::string>{"B", "_", "a", "a.b", "b", "~"}));
  EXPECT_EQ(listFiles(path, names), FileError::notFound);
  EXPECT_EQ(directoryOf(path), directory);
  // A bare name gives "./", so the result can always be put before another name.
  EXPECT_EQ(directoryOf("a"), "./");
  EXPECT_EQ(flushDirectory(directory), FileError::none);
}

}  // namespace
}  // namespace surveyjob::platform
