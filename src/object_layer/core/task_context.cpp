#include "object_layer/core/task_context.h"

#include "object_layer/core/instance.h"
#include "object_layer/core/locks.h"

namespace ODM {

namespace {

InstanceC<TaskContextC>& context() {
  static auto& place = *new InstanceC<TaskContextC>;
  return place;
}

// The calling task's slot, for which it asks with every step: only the task itself sets it, so that
// it needs no lock. It is good until the next clean-up. What is destroyed later than its keeper,
// such as static objects, looks into the map again.
struct OwnSlotT {
  TaskSlot* slot = nullptr;
  std::uint32_t cleanUps = 0;
  bool isKeeperGone = false;
};
constinit thread_local OwnSlotT own;
struct KeeperT {
  ~KeeperT() { own = {.isKeeperGone = true}; }
  std::shared_ptr<TaskSlot> slot;
};
thread_local KeeperT keeper;
constinit std::atomic<std::uint32_t> cleanUps{0};

bool isOwnKnown() {
  return own.slot && own.cleanUps == cleanUps;
}

}  // namespace

std::shared_ptr<TaskContextC> TaskContextC::instance() {
  return context().get();
}
void TaskContextC::cleanUp() {
  ++cleanUps;
  context().reset();
}

d_TransactionC* TaskContextC::transaction() {
  if (isOwnKnown()) {
    return own.slot->transaction;
  }
  const std::shared_ptr<TaskSlot> slot = instance()->getSlot();
  return slot ? slot->transaction.load() : nullptr;
}

std::shared_ptr<TaskSlot> TaskContextC::getSlot() const {
  if (isOwnKnown()) {
    return keeper.slot;
  }
  const ObjectLayerLock lock(getTaskContextMutex());
  const auto found = slots_.find(getCurrentTaskId());
  return found != slots_.end() ? found->second : nullptr;
}

void TaskContextC::setSlot(std::shared_ptr<TaskSlot> slot) {
  const ObjectLayerLock lock(getTaskContextMutex());
  if (slot) {
    // What no transaction uses is mostly an ended task's.
    std::erase_if(slots_, [](const auto& each) { return each.second.use_count() == 1; });
    if (!own.isKeeperGone) {
      keeper.slot = slot;
      own.slot = slot.get();
      own.cleanUps = cleanUps;
    }
    slots_[getCurrentTaskId()] = std::move(slot);
  }
}

}  // namespace ODM
