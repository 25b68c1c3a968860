// The bases of handles and objects. A handle knows its object; the object knows all its handles, so
// that whoever goes first tells the other side.
#include <surveyjob/values.h>

#include <algorithm>
#include <memory>
#include <utility>

namespace API {

// Made with an object's first handle. A handle stands in views unless it is own or holder.
struct ImplObjectC::Links {
  BaseC* own = nullptr;
  BaseC* holder = nullptr;
  std::vector<BaseC*> views;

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
    object->links().views.push_back(this);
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
  return links_ ? links_->own : nullptr;
}

void ImplObjectC::Disconnect() {
  if (!links_ || !links_->holder) {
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

ImplObjectC::Links& ImplObjectC::links() const {
  if (!links_) {
    links_ = new Links;
  }
  return *links_;
}

void ImplObjectC::setHolder(BaseC* handle) {
  Links& all = links();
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
