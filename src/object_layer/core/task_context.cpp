#include "object_layer/core/task_context.h"

#include "object_layer/core/instance.h"
#include "object_layer/core/locks.h"

namespace ODM {

namespace {

InstanceC<TaskContextC>& context() {
  static auto& place = *new InstanceC<TaskContextC>;
  return place;
}

// The slot that a task has found last, without a lock: every step through objects asks for it.
// What is destroyed at the very end of the process comes after it.
std::atomic<std::uint32_t> cleanUps{0};
thread_local bool isOver = false;
thread_local struct Memo {
  ~Memo() { isOver = true; }

  std::weak_ptr<TaskSlot> slot;
  std::uint32_t cleanUps = 0;
} memo;

void remember(const std::shared_ptr<TaskSlot>& slot) {
  if (!isOver) {
    memo.slot = slot;
    memo.cleanUps = cleanUps;
  }
}

}  // namespace

std::shared_ptr<TaskContextC> TaskContextC::instance() {
  return context().get();
}
void TaskContextC::cleanUp() {
  ++cleanUps;
  context().reset();
}

std::shared_ptr<TaskSlot> TaskContextC::getSlot() const {
  if (!isOver && memo.cleanUps == cleanUps) {
    if (std::shared_ptr<TaskSlot> slot = memo.slot.lock()) {
      return slot;
    }
  }
  const ObjectLayerLock lock(getTaskContextMutex());
  const auto found = slots_.find(getCurrentTaskId());
  if (found == slots_.end()) {
    return nullptr;
  }
  remember(found->second);
  return found->second;
}

void TaskContextC::setSlot(std::shared_ptr<TaskSlot> slot) {
  const ObjectLayerLock lock(getTaskContextMutex());
  if (slot) {
    // What no transaction uses is mostly an ended task's.
    std::erase_if(slots_, [](const auto& each) { return each.second.use_count() == 1; });
    remember(slot);
    slots_[getCurrentTaskId()] = std::move(slot);
  }
}

}  // namespace ODM
