// The bases of handles and objects. A handle knows its object; the object knows all its handles, so
// that whoever goes first tells the other side.
#include <surveyjob/values.h>

#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>

namespace API {

// Made with an object's first handle. A handle stands in views unless it is own or holder.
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
  if (!links_) {
    return nullptr;
  }
  const auto lock = links_->lock();
  return links_->own;
}

void ImplObjectC::Disconnect() {
  if (!links_) {
    return;
  }
  const auto lock = links_->lock();
  if (!links_->holder) {
    return;
  }
  if (links_->holder != links_->own) {
    links_->views.push_back(links_->holder);
  }
  links_->holder = nullptr;
}

BaseC* ImplObjectC::keepApiBase(BaseC* handle) const {
  std::unique_ptr<BaseC> kept(handle);
  Links& all = links();
  const auto lock = all.lock();
  if (all.own && all.own != all.holder) {
    all.views.push_back(all.own);
  }
  if (all.holder != handle) {
    all.removeView(handle);
  }
  handle->impl_ = const_cast<ImplObjectC*>(this);
  all.own = kept.release();
  return handle;
}

void ImplObjectC::shareHandles() {
  links().guard = std::make_unique<std::mutex>();
}

ImplObjectC::Links& ImplObjectC::links() const {
  if (!links_) {
    links_ = new Links;
  }
  return *links_;
}

void ImplObjectC::setHolder(BaseC* handle) {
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
  const auto lock = links_->lock();
  const bool held = links_->holder == handle;
  if (!held && links_->own != handle) {
    links_->removeView(handle);
  }
  if (held) {
    links_->holder = nullptr;
  }
  if (links_->own == handle) {
    links_->own = nullptr;
  }
  return held;
}

void ImplObjectC::dropHandles() {
  std::unique_ptr<Links> all(std::exchange(links_, nullptr));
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
