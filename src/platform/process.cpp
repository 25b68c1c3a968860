/*
 * Tells which process and thread is calling and lets the thread pause.
 */
#include "platform/process.h"

#include <pthread.h>
#include <sched.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

namespace surveyjob::platform {

// Asked in every call of the storage library: the system is asked once.
std::uint32_t currentProcessId() {
  static std::atomic<std::uint32_t> known{0};
  static const bool isTold =
      ::pthread_atfork(nullptr, nullptr, [] { known.store(0, std::memory_order_relaxed); }) == 0;
  std::uint32_t id = known.load(std::memory_order_relaxed);
  if (id == 0) {
    id = static_cast<std::uint32_t>(::getpid());
    // Without the fork handler a child would go on reading its parent's id, so nothing is kept
    // then and the next call asks again.
    known.store(isTold ? id : 0, std::memory_order_relaxed);
  }
  return id;
}

std::uint32_t currentThreadId() {
  thread_local const auto id = static_cast<std::uint32_t>(::syscall(SYS_gettid));
  return id;
}

void sleepMilliseconds(std::uint32_t milliseconds) {
  if (milliseconds == 0) {
    ::sched_yield();
    return;
  }
  // 1500 becomes 1 s and 500000000 ns. After a signal the sleep goes on with what is left in
  // `rest`.
  timespec rest{static_cast<time_t>(milliseconds / 1000), milliseconds % 1000 * 1000000L};
  while (::clock_nanosleep(CLOCK_MONOTONIC, 0, &rest, &rest) == EINTR) {
  }
}

}  // namespace surveyjob::platform
