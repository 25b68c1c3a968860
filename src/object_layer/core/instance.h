// The one object of a class that a process has: made on first use, let go by a clean-up, and alive
// as long as anybody works with it.
#pragma once

#include <memory>
#include <mutex>
#include <utility>

namespace ODM {

template <class T>
class InstanceC {
public:
  std::shared_ptr<T> get() {
    const std::lock_guard lock(guard_);
    if (!instance_) {
      instance_ = std::make_shared<T>();
    }
    return instance_;
  }
  bool exists() {
    const std::lock_guard lock(guard_);
    return instance_ != nullptr;
  }
  void reset() {
    std::shared_ptr<T> last;
    const std::lock_guard lock(guard_);
    last = std::exchange(instance_, nullptr);
  }

private:
  std::mutex guard_;
  std::shared_ptr<T> instance_;
};

}  // namespace ODM
