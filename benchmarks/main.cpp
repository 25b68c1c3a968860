// Runs the benchmarks and prints their table: all groups, or those named as arguments.
#include <stdlib.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>

#include "benchmarks/peer.h"
#include "platform/file.h"
#include "platform/shared.h"
#include "platform/system.h"

namespace surveyjob::benchmark {

namespace {

std::map<std::string, std::function<void()>>& groups() {
  static std::map<std::string, std::function<void()>> all;
  return all;
}

std::string directory;

}  // namespace

Benchmark::Benchmark(std::string name, std::function<void()> run) {
  groups().emplace(std::move(name), std::move(run));
}

void printRow(const std::string& task, double ours, double peer, const std::string& unit) {
  const int digits = std::max(ours, peer) < 100 ? 1 : 0;
  std::printf("%-60s %12.*f %12.*f %-5s %8.2f\n", task.c_str(), digits, ours, digits, peer,
              unit.c_str(), ours / peer);
  std::fflush(stdout);
}

const std::string& benchmarkDirectory() {
  return directory;
}

}  // namespace surveyjob::benchmark

int main(int argc, char** argv) {
  using namespace surveyjob;
  std::string path = platform::temporaryDirectory() + "surveyjob-benchmark-XXXXXX";
  if (::mkdtemp(path.data()) == nullptr) {
    std::fprintf(stderr, "no temporary directory\n");
    return 1;
  }
  benchmark::directory = path + '/';
  platform::setScope("benchmark");
  std::printf("%-60s %12s %12s %-5s %8s\n", "task", "ours", "peer", "", "ratio");
  for (const auto& [name, run] : benchmark::groups()) {
    if (argc < 2 || std::find(argv + 1, argv + argc, name) != argv + argc) {
      run();
    }
  }
  std::filesystem::remove_all(path);
  if (platform::sharedFolder(path) == platform::FileError::none) {
    std::filesystem::remove_all(path);
  }
  return 0;
}
