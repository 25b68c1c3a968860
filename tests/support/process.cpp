/*
 * Runs the test binary a second time as a child process and lets the two share counters through a
 * mapped file. Functions register by name before main, where startTestProgram either recognizes a
 * child's arguments and runs the named function, or prepares a parent's directory, TMPDIR and
 * scope and registers their removal at exit. ChildProcess spawns, polls and reaps the child,
 * handing on the parent's scope so that both sides use the same one.
 */
#include "support/process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <stdlib.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <map>
#include <stdexcept>
#include <thread>

#include "platform/shared.h"
#include "platform/system.h"
#include "support/disk.h"

extern char** environ;

namespace surveyjob::test {

namespace {

// A child gets, before its own arguments: --child=NAME, scope, counter file, killing call, seed.
constexpr const char* childMark = "--child=";
// Counts argv[0] too: path, mark with name, scope, counter file, call and seed are argv[0] to
// argv[5], so the function's arguments begin at argv[6].
constexpr int ownArguments = 6;

// A local static, because ChildProgram objects at namespace scope register during static
// initialization, when a global map in this file might not be constructed yet.
std::map<std::string, ChildProgram::Function>& programs() {
  static std::map<std::string, ChildProgram::Function> all;
  return all;
}

std::string& directory() {
  static std::string path;
  return path;
}

// Both processes map the same file. For the parent ftruncate extends a new file with zeros; for
// the child the size is already right, so counts are kept. The mapping outlives the closed
// descriptor.
Counter* mapCounters(const std::string& path) {
  const int file = ::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  const std::size_t size = counterCount * sizeof(Counter);
  void* const memory = file >= 0 && ::ftruncate(file, static_cast<off_t>(size)) == 0
                           ? ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                           : MAP_FAILED;
  if (memory == MAP_FAILED) {
    throw std::runtime_error("no memory for the counters of a child");
  }
  ::close(file);
  return static_cast<Counter*>(memory);
}

std::string scopeOf(pid_t process) {
  return "test-" + std::to_string(process);
}

void removeScope(const std::string& scope) {
  std::string folder;
  platform::setScope(scope);
  if (platform::sharedFolder(folder) == platform::FileError::none) {
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
  }
}

/// Test programs that were killed have left their shared memory behind.
void removeDeadScopes() {
  std::string folder;
  // This also gives the test program its own scope for its run; startTestProgram relies on it and
  // sets none itself.
  platform::setScope(scopeOf(::getpid()));
  if (platform::sharedFolder(folder) != platform::FileError::none) {
    return;
  }
  std::error_code ignored;
  const auto all = std::filesystem::path(folder).parent_path().parent_path();
  for (const auto& entry : std::filesystem::directory_iterator(all, ignored)) {
    int process = 0;
    // Signal 0 only asks whether the process exists. Just ESRCH proves it gone; EPERM would mean a
    // living process of another user, whose folder stays.
    if (std::sscanf(entry.path().filename().c_str(), "test-%d", &process) == 1 &&
        ::kill(process, 0) != 0 && errno == ESRCH) {
      std::filesystem::remove_all(entry.path(), ignored);
    }
  }
}

int runChild(int argc, char** argv) {
  ::prctl(PR_SET_PDEATHSIG, SIGKILL);
  platform::setScope(argv[2]);
  directory() = platform::temporaryDirectory();
  ChildContext context{{argv + ownArguments, argv + argc}, mapCounters(argv[3])};
  const auto program = programs().find(argv[1] + std::strlen(childMark));
  if (program == programs().end()) {
    std::fprintf(stderr, "no child program %s\n", argv[1]);
    return 125;
  }
  const std::uint64_t killingCall = std::strtoull(argv[4], nullptr, 10);
  int result;
  if (killingCall > 0) {
    TestDisk disk(false);
    disk.killAt(killingCall, static_cast<std::uint32_t>(std::strtoul(argv[5], nullptr, 10)));
    result = program->second(context);
  } else {
    result = program->second(context);
  }
  // A child runs outside any test, so failed expectations land in the ad hoc result; a function
  // that returns 0 after one still gives 1.
  return testing::UnitTest::GetInstance()->ad_hoc_test_result().Failed() ? 1 : result;
}

}  // namespace

const std::string& testDirectory() {
  return directory();
}

std::string ownDirectory() {
  const testing::TestInfo& info = *testing::UnitTest::GetInstance()->current_test_info();
  return testDirectory() + info.test_suite_name() + '.' + info.name() + '/';
}

ChildProgram::ChildProgram(std::string name, Function function) : name_(std::move(name)) {
  programs()[name_] = std::move(function);
}

ChildProcess::ChildProcess(const ChildProgram& program, std::vector<std::string> arguments,
                           KillAt kill) {
  static std::atomic<int> started{0};
  const std::string counterFile = testDirectory() + "counters" + std::to_string(++started);
  counters_ = mapCounters(counterFile);

  std::vector<std::string> all = {"/proc/self/exe",          childMark + program.name(),
                                  scopeOf(::getpid()),       counterFile,
                                  std::to_string(kill.call), std::to_string(kill.seed)};
  all.insert(all.end(), arguments.begin(), arguments.end());
  std::vector<char*> pointers;
  for (std::string& argument : all) {
    pointers.push_back(argument.data());
  }
  pointers.push_back(nullptr);
  if (::posix_spawn(&process_, "/proc/self/exe", nullptr, nullptr, pointers.data(), environ) != 0) {
    throw std::runtime_error("the test program can't be started again");
  }
}

ChildProcess::~ChildProcess() {
  kill();
  ::munmap(counters_, counterCount * sizeof(Counter));
}

// Reaps the child if it has ended, keeping its status for wait(). From then on process_ is -1,
// since the system may give the number to another process.
bool ChildProcess::hasEnded() {
  if (process_ > 0 && ::waitpid(process_, &status_, WNOHANG) == process_) {
    process_ = -1;
  }
  return process_ < 0;
}

bool ChildProcess::kill() {
  if (hasEnded()) {
    return false;
  }
  ::kill(process_, SIGKILL);
  // A child that ends just before the signal stays unreaped, so its number is still its own and
  // wait() reports its real end, which gives false.
  return wait() == -SIGKILL;
}

int ChildProcess::wait() {
  if (process_ > 0) {
    while (::waitpid(process_, &status_, 0) < 0 && errno == EINTR) {
    }
    process_ = -1;
  }
  return WIFEXITED(status_) ? WEXITSTATUS(status_) : -WTERMSIG(status_);
}

bool ChildProcess::waitForCounter(std::size_t index, std::uint64_t value) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (counters_[index] < value) {
    if (hasEnded() || std::chrono::steady_clock::now() > end) {
      // Looks once more, as the child may have raised the counter between the loop's check and its
      // end.
      return counters_[index] >= value;
    }
    std::this_thread::sleep_for(std::chrono::microseconds(50));
  }
  return true;
}

bool startTestProgram(int argc, char** argv, int& status) {
  if (argc >= ownArguments && std::strncmp(argv[1], childMark, std::strlen(childMark)) == 0) {
    status = runChild(argc, argv);
    return true;
  }
  // Tests flush thousands of times: where there is a directory in memory, they use that one.
  const std::string memory = "/dev/shm/";
  std::string path =
      (::access(memory.c_str(), W_OK) == 0 ? memory : platform::temporaryDirectory()) +
      "surveyjob-test-XXXXXX";
  if (!::mkdtemp(path.data())) {
    throw std::runtime_error("no temporary directory for the tests");
  }
  ::setenv("TMPDIR", path.c_str(), 1);
  directory() = path + '/';
  removeDeadScopes();
  // Only a parent gets here, so an ending child doesn't remove what the parent still uses. The
  // string in directory() was constructed before this registration and is therefore destroyed
  // after the handler has run.
  std::atexit([] {
    removeScope(scopeOf(::getpid()));
    std::error_code ignored;
    std::filesystem::remove_all(directory(), ignored);
  });
  return false;
}

}  // namespace surveyjob::test
