// Which transaction each task works in.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>

namespace ODM {

class d_TransactionC;

/// A task's place for its current transaction. The transaction shares it, and can so leave it from
/// any task.
struct TaskSlot {
  std::atomic<d_TransactionC*> transaction{nullptr};
};

class TaskContextC {
public:
  /// Made on first use, and anew after a clean-up.
  static std::shared_ptr<TaskContextC> instance();
  static void cleanUp();

  /// The one that the calling task has begun last; null when it has never begun one.
  static d_TransactionC* transaction();

  /// Of the calling task; null when it has none yet.
  std::shared_ptr<TaskSlot> getSlot() const;
  void setSlot(std::shared_ptr<TaskSlot> slot);

private:
  std::map<std::uint32_t, std::shared_ptr<TaskSlot>> slots_;
};

}  // namespace ODM
