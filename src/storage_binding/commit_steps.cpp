#include "storage_binding/commit_steps.h"

#include <algorithm>
#include <utility>

namespace ODM {

void CommitStepsC::finish() {
  retry();
  for (auto& step : std::exchange(last_, {})) {
    run(std::move(step));
  }
  retry();
  for (auto& step : std::exchange(waiting_, {})) {
    step();
  }
}

// Each step may make way for those before and those behind it: so there and back, until that helps
// no more. A long chain of names in no order at all would keep everybody waiting for minutes: that
// is refused.
void CommitStepsC::retry() {
  constexpr int mostRounds = 25;
  std::size_t before = waiting_.size() + 1;
  for (int round = 0; round <= mostRounds && waiting_.size() < before; ++round) {
    before = waiting_.size();
    for (int direction = 0; direction < 2; ++direction) {
      auto steps = std::exchange(waiting_, {});
      std::ranges::reverse(steps);
      for (auto& step : steps) {
        run(std::move(step));
      }
    }
  }
}

}  // namespace ODM
