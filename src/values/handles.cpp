// The bases of handles and objects. A handle knows its object; the object knows all its handles, so
// that whoever goes first tells the other side.
#include <surveyjob/values.h>

#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>

namespace API {

namespace {

// What the only handle of an object can be to it; it may be both.
constexpr std::uintptr_t isOwn = 1;
constexpr std::uintptr_t isHolder = 2;
static_assert(alignof(BaseC) >= 4);

}  // namespace

// Made for objects with several handles.
struct ImplObjectC::Links {
  std::vector<BaseC*> all;
  BaseC* own = nullptr;
  BaseC* holder = nullptr;
  std::unique_ptr<std::mutex> guard;  // of an object that tasks share

  std::unique_lock<std::mutex> lock() {
    return guard ? std::unique_lock(*guard) : std::unique_lock<std::mutex>();
  }
};

BaseC::BaseC(ImplObjectC* object) {
  if (object) {
    ImplObjectC::Links& links = object->links();
    const auto lock = links.lock();
    links.all.push_back(this);
  }
  impl_ = object;
}

BaseC::~BaseC() {
  ImplObjectC* object = std::exchange(impl_, nullptr);
  if (object && object->removeHandle(this)) {
    delete object;
  }
}

void BaseC::SetImplObject(ImplObjectC* object) {
  if (object) {
    object->setHolder(this);
  }
  if (object == impl_) {
    return;
  }
  ImplObjectC* former = std::exchange(impl_, object);
  if (former && former->removeHandle(this)) {
    delete former;
  }
}

BaseC* ImplObjectC::GetApiBase() const {
  if (BaseC* const only = onlyHandle()) {
    return (handles_ & isOwn) != 0 ? only : nullptr;
  }
  if (handles_ == 0) {
    return nullptr;
  }
  const auto lock = links().lock();
  return links().own;
}

void ImplObjectC::Disconnect() {
  if ((handles_ & isOwn) != 0) {
    handles_ &= ~isHolder;
    return;
  }
  if (handles_ == 0) {
    return;
  }
  const auto lock = links().lock();
  links().holder = nullptr;
}

BaseC* ImplObjectC::keepApiBase(BaseC* handle) const {
  std::unique_ptr<BaseC> kept(handle);
  if (handles_ == 0) {
    handles_ = reinterpret_cast<std::uintptr_t>(handle) | isOwn;
  } else {
    Links& known = links();
    const auto lock = known.lock();
    if (handle->impl_ != this) {
      known.all.push_back(handle);
    }
    known.own = handle;
  }
  handle->impl_ = const_cast<ImplObjectC*>(this);
  return kept.release();
}

void ImplObjectC::shareHandles() {
  links().guard = std::make_unique<std::mutex>();
}

/// Null when there is none, or several.
BaseC* ImplObjectC::onlyHandle() const {
  return (handles_ & (isOwn | isHolder)) != 0
             ? reinterpret_cast<BaseC*>(handles_ & ~(isOwn | isHolder))
             : nullptr;
}

ImplObjectC::Links& ImplObjectC::links() const {
  BaseC* const only = onlyHandle();
  if (only || handles_ == 0) {
    auto made = std::make_unique<Links>();
    if (only) {
      made->all.push_back(only);
    }
    made->own = (handles_ & isOwn) != 0 ? only : nullptr;
    made->holder = (handles_ & isHolder) != 0 ? only : nullptr;
    handles_ = reinterpret_cast<std::uintptr_t>(made.release());
  }
  return *reinterpret_cast<Links*>(handles_);
}

void ImplObjectC::setHolder(BaseC* handle) {
  if (handles_ == 0 || onlyHandle() == handle) {
    handles_ |= reinterpret_cast<std::uintptr_t>(handle) | isHolder;
    return;
  }
  Links& known = links();
  const auto lock = known.lock();
  if (handle->impl_ != this) {
    known.all.push_back(handle);
  }
  known.holder = handle;
}

// True when the handle was the holder: the object is to be destroyed.
bool ImplObjectC::removeHandle(BaseC* handle) {
  if (onlyHandle()) {
    return (std::exchange(handles_, 0) & isHolder) != 0;
  }
  Links& known = links();
  const auto lock = known.lock();
  // Handles mostly go in the opposite order of their making.
  const auto place = std::find(known.all.rbegin(), known.all.rend(), handle);
  *place = known.all.back();
  known.all.pop_back();
  if (known.own == handle) {
    known.own = nullptr;
  }
  const bool held = known.holder == handle;
  if (held) {
    known.holder = nullptr;
  }
  return held;
}

void ImplObjectC::dropHandles() {
  if (BaseC* const only = onlyHandle()) {
    only->impl_ = nullptr;
    if ((std::exchange(handles_, 0) & isOwn) != 0) {
      delete only;
    }
    return;
  }
  const std::unique_ptr<Links> known(&links());
  handles_ = 0;
  for (BaseC* handle : known->all) {
    handle->impl_ = nullptr;
  }
  delete known->own;
}

}  // namespace API
