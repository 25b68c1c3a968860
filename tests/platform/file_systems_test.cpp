// What some file systems can't, or do in another way. The test program answers for them.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <filesystem>
#include <string>

#include "platform/file.h"
#include "support/process.h"

using namespace surveyjob::platform;

namespace {

// The switches that the replaced system calls below consult. The defaults change nothing, so a
// test sets just what its file system does differently.
struct FileSystem {
  const char* name = "local";
  std::uint32_t type = 0;      // 0: as it is
  bool hasLinks = true;        // second names
  bool refusesTaken = true;    // can rename only where the new name is free
  bool locksAllBytes = false;  // with `flock`
  bool showsLocks = true;      // to those who only look
  bool replacesOpen = true;    // else the open file goes, and the new one doesn't get its name
  int readers = 0;             // that open a file just before it is replaced
};

FileSystem fileSystem;

// Looks through the descriptors of this process only. A link that can't be read gives an empty
// path, which doesn't match.
bool isOpenHere(const char* path) {
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code ignored;
    if (std::filesystem::read_symlink(entry.path(), ignored) == path) {
      return true;
    }
  }
  return false;
}

// Fails the way the C library does: the reason in `errno`, and -1 as the result.
int refuse(int error) {
  errno = error;
  return -1;
}

}  // namespace

extern "C" {

// These definitions in the program take precedence over the C library's. They pass calls on
// through `syscall` or a sibling function, since calling their own name would never end.
int renameat2(int fromFolder, const char* from, int toFolder, const char* to,
              unsigned flags) noexcept {
  return fileSystem.refusesTaken
             ? static_cast<int>(::syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags))
             : refuse(EINVAL);
}

int link(const char* from, const char* to) noexcept {
  return fileSystem.hasLinks ? ::linkat(AT_FDCWD, from, AT_FDCWD, to, 0) : refuse(EPERM);
}

int rename(const char* from, const char* to) noexcept {
  // The count goes down only when the target isn't open here. With 1 reader, the first such rename
  // fails and later ones pass. The old target is already gone when the caller sees the failure,
  // while the source keeps its name.
  if (!fileSystem.replacesOpen && (isOpenHere(to) || fileSystem.readers-- > 0)) {
    ::unlink(to);
    return refuse(EACCES);
  }
  return ::renameat(AT_FDCWD, from, AT_FDCWD, to);
}

int fstatfs(int descriptor, struct statfs* result) noexcept {
  const auto status = static_cast<int>(::syscall(SYS_fstatfs, descriptor, result));
  if (fileSystem.type != 0) {
    result->f_type = fileSystem.type;
  }
  return status;
}

int fcntl(int descriptor, int command, ...) {
  va_list rest;
  va_start(rest, command);
  void* const argument = va_arg(rest, void*);
  va_end(rest);
  // F_UNLCK is the kernel's answer for "nothing is in the way". Locks are hidden from the question
  // but still bind those who try to take them.
  if (command == F_OFD_GETLK && !fileSystem.showsLocks) {
    static_cast<struct flock*>(argument)->l_type = F_UNLCK;
    return 0;
  }
  return static_cast<int>(::syscall(SYS_fcntl, descriptor, command, argument));
}

// Turns a lock on a regular file into a byte lock, which then collides with the byte locks of
// other open files. Directories keep the real `flock`.
int flock(int descriptor, int operation) noexcept {
  struct stat file{};
  if (!fileSystem.locksAllBytes || ::fstat(descriptor, &file) != 0 || !S_ISREG(file.st_mode)) {
    return static_cast<int>(::syscall(SYS_flock, descriptor, operation));
  }
  // Start and length stay 0, which means from the first byte to the end, however far the file
  // grows. F_OFD_SETLK doesn't wait for a lock that is taken.
  struct flock all{};
  all.l_type = operation == LOCK_UN ? F_UNLCK : F_WRLCK;
  return ::fcntl(descriptor, F_OFD_SETLK, &all);
}
}

TEST(FileSystems, KeepFilesAndTheirNames) {
  const std::string path = surveyjob::test::testDirectory() + "kept";
  const std::string other = surveyjob::test::testDirectory() + "other";
  // Every entry goes through the same steps with the same expected results: callers must not
  // notice the differences.
  const FileSystem all[] = {
      {},
      {.name = "exFAT, outside the kernel", .hasLinks = false, .refusesTaken = false},
      {.name = "NFS", .type = NFS_SUPER_MAGIC, .refusesTaken = false, .locksAllBytes = true},
      {.name = "a Windows share",
       .type = SMB2_SUPER_MAGIC,
       .locksAllBytes = true,
       .showsLocks = false,
       .replacesOpen = false,
       .readers = 1},
  };
  for (const FileSystem& each : all) {
    SCOPED_TRACE(each.name);
    // A fresh copy, because `rename` counts `readers` down.
    fileSystem = each;
    EXPECT_EQ(writeFile(path, "old", 3, Existing::refuse), FileError::none);
    EXPECT_EQ(writeFile(path, "other", 5, Existing::refuse), FileError::exists);
    File file;
    File second;
    EXPECT_EQ(file.open(path, Access::read, Share::read), FileError::none);
    EXPECT_EQ(second.open(path, Access::readWrite, Share::none), FileError::inUse);
    EXPECT_EQ(second.open(path, Access::read, Share::read), FileError::none);
    // Two readers still have the file open here; after both are closed the same call succeeds.
    EXPECT_EQ(writeFile(path, "newer", 5), FileError::inUse);
    file.close();
    second.close();
    EXPECT_EQ(writeFile(path, "newer", 5), FileError::none);
    std::uint64_t size = 0;
    EXPECT_EQ(fileSize(path, size), FileError::none);
    EXPECT_EQ(size, 5u);
    EXPECT_EQ(renameFile(path, other, Existing::refuse), FileError::none);
    // Frees both names, as the next entry begins with a write that refuses an existing file.
    EXPECT_EQ(removeFile(other), FileError::none);
    EXPECT_FALSE(fileExists(path));
  }
  // Other tests in this program get the real file system back.
  fileSystem = {};
}
