// Objects that count who holds them.
#include <surveyjob/geometry.h>

#include <new>

namespace GMP {

double GetQuietNAN4Double() {
  return std::numeric_limits<double>::quiet_NaN();
}

// Being noexcept, it makes a new expression yield null without running the constructor when there
// is no memory.
void* RefCountC::operator new(std::size_t size) noexcept {
  return ::operator new(size, std::nothrow);
}

void RefCountC::operator delete(void* object) noexcept {
  ::operator delete(object);
}

RefCountC::~RefCountC() = default;

void RefCountC::AddRef() const noexcept {
  count_.fetch_add(1, std::memory_order_relaxed);
}

void RefCountC::Release() const noexcept {
  // fetch_sub returns the count before, so 1 means the last holder. Acquire-release lets the
  // delete see what other holders wrote.
  if (count_.fetch_sub(1, std::memory_order_acq_rel) == 1) {
    delete this;
  }
}

}  // namespace GMP
