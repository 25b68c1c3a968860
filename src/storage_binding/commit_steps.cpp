#include "storage_binding/commit_steps.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "storage_binding/stored_class.h"

namespace ODM {

void CommitStepsC::finish() {
  retry();
  std::ranges::reverse(last_);  // positions go before their points
  for (auto& [object, work] : std::exchange(last_, {})) {
    run(std::move(object), std::move(work));
  }
  retry();
  for (const auto& [object, work] : std::exchange(waiting_, {})) {
    try {
      work();
    } catch (DbErrorC& error) {
      addName(error, object());
      throw;
    }
  }
}

void CommitStepsC::addName(DbErrorC& error, const d_ObjectC* object) {
  if (!object) {
    return;
  }
  try {
    const bool isLineOpen = !std::string_view(error.what()).ends_with('\n');
    error << (isLineOpen ? "\n" : "") << "\t\tObject: " + describe(*object) + '\n';
  } catch (const std::exception&) {  // the first error is the one that counts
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
      for (auto& [object, work] : steps) {
        run(std::move(object), std::move(work));
      }
    }
  }
}

}  // namespace ODM
