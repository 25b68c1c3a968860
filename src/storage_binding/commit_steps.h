// A commit writes and deletes in an order of its own, but programs do as they like: they delete a
// code and make one of the same name, or name a point as another one was called that has a new name
// now. What the library refuses for such a reason waits until the rest is done.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "object_layer/core/raise.h"

namespace ODM {

class CommitStepsC {
public:
  /// Does it, or keeps it for later.
  template <class Step>
  void run(Step step) {
    try {
      step();
    } catch (const DbErrorC& error) {
      if (error.GetKind() != ERR_Duplicate_Key && error.GetKind() != ERR_Reference_Violated) {
        throw;
      }
      waiting_.push_back(std::move(step));
    }
  }
  /// One that makes others impossible: it is done when nothing else is, but some may wait for it.
  void runLast(std::function<void()> step) { last_.push_back(std::move(step)); }
  /// Raises what is wrong with the first one that is not possible.
  void finish();

private:
  void retry();

  std::vector<std::function<void()>> waiting_;
  std::vector<std::function<void()>> last_;
};

}  // namespace ODM
