// Runs the benchmarks and prints their table: all of them, or the groups named as arguments.
#include <stdlib.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <vector>

#include "benchmarks/peer.h"
#include "platform/file.h"
#include "platform/shared.h"
#include "platform/system.h"

namespace surveyjob::benchmark {

namespace {

// Collects the benchmarks that other files register and runs them in a temporary directory. The
// map is a local static, made at first use, because Benchmark constructors run before main() in an
// order across files that is not fixed. main() checks all names given before it creates anything,
// sets the directory that benchmarkDirectory() hands out, runs the chosen groups in the order of
// their names and removes the folders afterwards.
std::multimap<std::string, std::function<void()>>& groups() {
  static std::multimap<std::string, std::function<void()>> all;
  return all;
}

std::string directory;

}  // namespace

Benchmark::Benchmark(std::string name, std::function<void()> run) {
  groups().emplace(std::move(name), std::move(run));
}

void printRow(const std::string& task, double ours, double peer, const std::string& unit) {
  // The smaller figure decides on two decimals, the larger on one or none: 0.5 and 200 get two, 3
  // and 80 one, 3 and 150 none.
  const int digits = std::min(ours, peer) < 1 ? 2 : std::max(ours, peer) < 100 ? 1 : 0;
  std::printf("%-56s %9.*f %9.*f %-5s %6.2f\n", task.c_str(), digits, ours, digits, peer,
              unit.c_str(), ours / peer);
  std::fflush(stdout);
}

void check(bool isRight, const char* what) {
  if (!isRight) {
    std::fprintf(stderr, "benchmark: %s\n", what);
    std::exit(1);
  }
}

double sizeOf(const std::string& path) {
  std::uint64_t size = 0;
  check(platform::fileSize(path, size) == platform::FileError::none, "a file is missing");
  return static_cast<double>(size);
}

const std::string& benchmarkDirectory() {
  return directory;
}

}  // namespace surveyjob::benchmark

int main(int argc, char** argv) {
  using namespace surveyjob;
  const std::vector<std::string> chosen(argv + 1, argv + argc);
  for (const std::string& name : chosen) {
    if (benchmark::groups().count(name) == 0) {
      std::fprintf(stderr, "There is no benchmark \"%s\". There are:", name.c_str());
      const auto& groups = benchmark::groups();
      // upper_bound skips further entries of the same name, so a group of several benchmarks is
      // listed once.
      for (auto each = groups.begin(); each != groups.end();
           each = groups.upper_bound(each->first)) {
        std::fprintf(stderr, " \"%s\"", each->first.c_str());
      }
      std::fprintf(stderr, "\n");
      return 2;
    }
  }
  std::string path = platform::temporaryDirectory() + "surveyjob-benchmark-XXXXXX";
  // mkdtemp writes the chosen name over the X's in place, so path has it from here on.
  if (!::mkdtemp(path.data())) {
    std::fprintf(stderr, "no temporary directory\n");
    return 1;
  }
  benchmark::directory = path + '/';
  platform::setScope("benchmark");
  std::printf("%-56s %9s %9s %-5s %6s\n", "task", "ours", "peer", "", "ratio");
  for (const auto& [name, run] : benchmark::groups()) {
    if (chosen.empty() || std::ranges::find(chosen, name) != chosen.end()) {
      run();
    }
  }
  std::filesystem::remove_all(path);
  // path is reused for the shared folder, so the first folder has to be gone already.
  if (platform::sharedFolder(path) == platform::FileError::none) {
    std::filesystem::remove_all(path);
  }
  return 0;
}
