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

// Made for objects with several handles. A handle stands in views unless it is own or holder.
struct ImplObjectC::Links {
  BaseC* own = nullptr;
  BaseC* holder = nullptr;
  std::vector<BaseC*> views;
  std::unique_ptr<std::mutex> guard;  // of an object that tasks share

  std::unique_lock<std::mutex> lock() {
    return guard ? std::unique_lock(*guard) : std::unique_lock<std::mutex>();
  }

  // Handles mostly go in the opposite order of their making.
  void removeView(BaseC* handle) {
    auto found = std::find(views.rbegin(), views.rend(), handle);
    if (found == views.rend()) {
      return;
    }
    *found = views.back();
    views.pop_back();
  }
};

BaseC::BaseC(ImplObjectC* object) {
  if (object) {
    ImplObjectC::Links& all = object->links();
    const auto lock = all.lock();
    all.views.push_back(this);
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
  Links& all = links();
  const auto lock = all.lock();
  if (!all.holder) {
    return;
  }
  if (all.holder != all.own) {
    all.views.push_back(all.holder);
  }
  all.holder = nullptr;
}

BaseC* ImplObjectC::keepApiBase(BaseC* handle) const {
  std::unique_ptr<BaseC> kept(handle);
  if (handles_ == 0) {
    handles_ = reinterpret_cast<std::uintptr_t>(handle) | isOwn;
  } else {
    Links& all = links();
    const auto lock = all.lock();
    if (all.own && all.own != all.holder) {
      all.views.push_back(all.own);
    }
    if (all.holder != handle) {
      all.removeView(handle);
    }
    all.own = handle;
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
    auto* const all = new Links;
    all->own = (handles_ & isOwn) != 0 ? only : nullptr;
    all->holder = (handles_ & isHolder) != 0 ? only : nullptr;
    handles_ = reinterpret_cast<std::uintptr_t>(all);
  }
  return *reinterpret_cast<Links*>(handles_);
}

void ImplObjectC::setHolder(BaseC* handle) {
  if (handles_ == 0 || onlyHandle() == handle) {
    handles_ |= reinterpret_cast<std::uintptr_t>(handle) | isHolder;
    return;
  }
  Links& all = links();
  const auto lock = all.lock();
  if (all.holder == handle) {
    return;
  }
  if (all.holder && all.holder != all.own) {
    all.views.push_back(all.holder);
  }
  all.removeView(handle);
  all.holder = handle;
}

// True when the handle was the holder: the object is to be destroyed.
bool ImplObjectC::removeHandle(BaseC* handle) {
  if (onlyHandle()) {
    return (std::exchange(handles_, 0) & isHolder) != 0;
  }
  Links& all = links();
  const auto lock = all.lock();
  const bool held = all.holder == handle;
  if (!held && all.own != handle) {
    all.removeView(handle);
  }
  if (held) {
    all.holder = nullptr;
  }
  if (all.own == handle) {
    all.own = nullptr;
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
  const std::unique_ptr<Links> all(&links());
  handles_ = 0;
  for (BaseC* view : all->views) {
    view->impl_ = nullptr;
  }
  if (all->holder) {
    all->holder->impl_ = nullptr;
  }
  if (!all->own) {
    return;
  }
  all->own->impl_ = nullptr;
  delete all->own;
}

}  // namespace API
