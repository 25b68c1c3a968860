#include "storage_binding/commit_steps.h"

#include <algorithm>
#include <utility>

namespace ODM {

// Each step may make way for those before and those behind it: so there and back, until that helps
// no more.
void CommitStepsC::finish() {
  while (!waiting_.empty()) {
    const std::size_t before = waiting_.size();
    for (int direction = 0; direction < 2; ++direction) {
      auto steps = std::exchange(waiting_, {});
      std::ranges::reverse(steps);
      for (auto& step : steps) {
        run(std::move(step));
      }
    }
    if (waiting_.size() == before) {
      waiting_.front()();
    }
  }
}

}  // namespace ODM
