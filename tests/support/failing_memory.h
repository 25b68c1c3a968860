// Memory that runs out at any allocation. Include this in one file of a test program: it replaces
// the program's operators new and delete.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <new>
#include <utility>

namespace surveyjob::test {

/// Allocations of this thread until one fails; 0: none does.
inline thread_local std::uint64_t untilFailure = 0;

/// Does something while its n-th allocation fails. False: it needs fewer.
template <class Work>
bool failingAt(std::uint64_t allocation, Work work) {
  untilFailure = allocation;
  work();
  return std::exchange(untilFailure, 0) == 0;
}

/// Within its life the thread has the memory that it needs.
class EnoughMemory {
public:
  EnoughMemory() : former_(std::exchange(untilFailure, 0)) {}
  EnoughMemory(const EnoughMemory&) = delete;
  ~EnoughMemory() { untilFailure = former_; }

private:
  std::uint64_t former_;
};

[[gnu::noinline]] inline void* allocate(std::size_t size) {
  return untilFailure != 0 && --untilFailure == 0 ? nullptr : std::malloc(size != 0 ? size : 1);
}
[[gnu::noinline]] inline void release(void* memory) {
  std::free(memory);
}

}  // namespace surveyjob::test

void* operator new(std::size_t size) {
  void* const memory = surveyjob::test::allocate(size);
  if (!memory) {
    throw std::bad_alloc();
  }
  return memory;
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  return surveyjob::test::allocate(size);
}
void operator delete(void* memory) noexcept {
  surveyjob::test::release(memory);
}
void operator delete(void* memory, std::size_t) noexcept {
  surveyjob::test::release(memory);
}
void operator delete(void* memory, const std::nothrow_t&) noexcept {
  surveyjob::test::release(memory);
}
