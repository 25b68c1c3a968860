// A commit writes and deletes in an order of its own, but programs do as they like: they delete a
// code and make one of the same name, or name a point as another one was called that has a new name
// now. What the library refuses for such a reason waits until the rest is done. A commit writes
// thousands of objects: who has to correct one is told which.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "object_layer/core/object.h"
#include "object_layer/core/raise.h"

namespace ODM {

class CommitStepsC {
public:
  /// Does something with an object, or keeps it for later. Only an error asks which object it was,
  /// to name it; the answer may be null.
  template <class Find, class Work>
  void run(Find object, Work work) {
    try {
      work();
    } catch (DbErrorC& error) {
      if (error.GetKind() != ERR_Duplicate_Key && error.GetKind() != ERR_Reference_Violated) {
        addName(error, object());
        throw;
      }
      waiting_.push_back({std::move(object), std::move(work)});
    }
  }
  /// What makes other things impossible: it is done when nothing else is, but some may wait for it.
  void runLast(std::function<const d_ObjectC*()> object, std::function<void()> work) {
    last_.push_back({std::move(object), std::move(work)});
  }
  /// Raises what is wrong with the first one that is not possible.
  void finish();

private:
  struct StepT {
    std::function<const d_ObjectC*()> object;
    std::function<void()> work;
  };

  static void addName(DbErrorC& error, const d_ObjectC* object);
  void retry();

  std::vector<StepT> waiting_;
  std::vector<StepT> last_;
};

}  // namespace ODM
