// What a test program is on its own machine: a scope and a temporary directory of its own, and
// itself started again as a child that can be killed.
//
//   const ChildProgram writer("writer", [](ChildContext& context) {
//     ...context.arguments[0]...
//     ++context.counters[0];  // tells the parent how far it is
//     return 0;
//   });
//
//   ChildProcess child(writer, {path});
//   ASSERT_TRUE(child.waitForCounter(0, 5));
//   child.kill();
#pragma once

#include <sys/types.h>

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace surveyjob::test {

/// The temporary directory of this test program, with a closing `/`. It is removed at the end.
const std::string& testDirectory();
/// A path in it for the test that is running; nobody has made that directory yet.
std::string ownDirectory();

using Counter = std::atomic<std::uint64_t>;
constexpr std::size_t counterCount = 64;

struct ChildContext {
  std::vector<std::string> arguments;
  Counter* counters;  // counterCount of them, shared with the parent, 0 at first
};

/// A function that a child process can run. Make it at namespace scope: the child finds it by its
/// name. The child's exit status is its result, or 1 when an expectation failed in it.
class ChildProgram {
public:
  using Function = std::function<int(ChildContext&)>;
  ChildProgram(std::string name, Function function);
  const std::string& name() const { return name_; }

private:
  std::string name_;
};

/// How a child is killed from inside, see TestDisk::killAt.
struct KillAt {
  std::uint64_t call = 0;  // 0: not at all
  std::uint32_t seed = 0;
};

class ChildProcess {
public:
  ChildProcess(const ChildProgram& program, std::vector<std::string> arguments, KillAt kill = {});
  /// Kills the child if it still runs.
  ~ChildProcess();
  ChildProcess(const ChildProcess&) = delete;
  ChildProcess& operator=(const ChildProcess&) = delete;

  /// Ends the child at once, as a crash would (SIGKILL). False when it had ended by itself.
  bool kill();
  /// Waits for the child's end: its exit status, or minus the signal that ended it.
  int wait();

  Counter& counter(std::size_t index) { return counters_[index]; }
  /// Waits until a counter has reached a value; false when the child ends before or after 60 s.
  bool waitForCounter(std::size_t index, std::uint64_t value);

private:
  bool hasEnded();

  Counter* counters_;
  pid_t process_ = -1;
  int status_ = 0;
};

/// Gives the program its scope and directory, and runs the child function if it is a child. To be
/// called first in main: true when the program is a child that has done its work with `status`.
bool startTestProgram(int argc, char** argv, int& status);

}  // namespace surveyjob::test
