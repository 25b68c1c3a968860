// What all benchmarks share: the table that they print, each row a task done by us and by a peer,
// side by side in one run. Rows tell what one operation costs, so less is better.
//
//   const Benchmark points("points", [] {
//     const double ours = nanosecondsEach(1000, [&](int i) { ... });
//     const double peer = nanosecondsEach(1000, [&](int i) { ... });
//     printRow("find a point by id", ours, peer, "ns");
//   });
#pragma once

#include <algorithm>
#include <chrono>
#include <functional>
#include <string>

namespace surveyjob::benchmark {

/// Rows of a group, to which several sources may add. Make it at namespace scope; `./dev benchmark`
/// runs all groups, or those that it is given by name.
class Benchmark {
public:
  Benchmark(std::string name, std::function<void()> run);
};

/// Prints task, ours, peer and the ratio of ours to the peer's, which is the last word of the row.
void printRow(const std::string& task, double ours, double peer, const std::string& unit);

/// Calls `work(0)` to `work(count - 1)` and returns what one call took.
template <typename Work>
double nanosecondsEach(int count, Work work) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < count; ++i) {
    work(i);
  }
  const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
  return taken.count() / count;
}

/// What one call of each takes. They take turns, `turn` calls at a time, so that whatever else the
/// machine and its disk do meanwhile slows both.
struct Pair {
  double ours;
  double peer;
};
template <typename Ours, typename Peer>
Pair nanosecondsSideBySide(int count, int turn, Ours ours, Peer peer) {
  Pair sum{0, 0};
  for (int i = 0; i < count; i += turn) {
    const int calls = std::min(turn, count - i);
    sum.ours += calls * nanosecondsEach(calls, [&](int k) { ours(i + k); });
    sum.peer += calls * nanosecondsEach(calls, [&](int k) { peer(i + k); });
  }
  return {sum.ours / count, sum.peer / count};
}

/// Ends the program when a task was not done as it should be.
void check(bool isRight, const char* what);

/// Of a file, in bytes.
double sizeOf(const std::string& path);

/// The folder for the files of benchmarks, with a closing `/`; empty at first, removed at the end.
const std::string& benchmarkDirectory();

}  // namespace surveyjob::benchmark
