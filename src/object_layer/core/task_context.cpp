#include "object_layer/core/task_context.h"

#include "object_layer/core/instance.h"
#include "object_layer/core/locks.h"

namespace ODM {

namespace {

InstanceC<TaskContextC>& context() {
  static auto& place = *new InstanceC<TaskContextC>;
  return place;
}

}  // namespace

std::shared_ptr<TaskContextC> TaskContextC::instance() {
  return context().get();
}
void TaskContextC::cleanUp() {
  context().reset();
}

std::shared_ptr<TaskSlot> TaskContextC::getSlot() const {
  const ObjectLayerLock lock(getTaskContextMutex());
  const auto found = slots_.find(getCurrentTaskId());
  return found != slots_.end() ? found->second : nullptr;
}

void TaskContextC::setSlot(std::shared_ptr<TaskSlot> slot) {
  const ObjectLayerLock lock(getTaskContextMutex());
  if (slot) {
    // What no transaction uses is mostly an ended task's.
    std::erase_if(slots_, [](const auto& each) { return each.second.use_count() == 1; });
    slots_[getCurrentTaskId()] = std::move(slot);
  }
}

}  // namespace ODM
