// A named mutex is two mutexes in shared memory: who wants it passes the gate first, and keeps the
// gate until it has the mutex behind it. So somebody is next, and who releases the mutex and wants
// it again at once has to queue at the gate. The system hands both on when their owner dies.
#include <pthread.h>
#include <time.h>

#include <atomic>
#include <cerrno>
#include <map>
#include <mutex>

#include "platform/process.h"
#include "platform/shared.h"

namespace surveyjob::platform {

namespace {

struct Pair {
  pthread_mutex_t gate;
  pthread_mutex_t mutex;
};

void prepare(void* memory) {
  auto* const pair = static_cast<Pair*>(memory);
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  pthread_mutexattr_setpshared(&attributes, PTHREAD_PROCESS_SHARED);
  pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
  pthread_mutex_init(&pair->gate, &attributes);
  pthread_mutex_init(&pair->mutex, &attributes);
  pthread_mutexattr_destroy(&attributes);
}

#ifdef __SANITIZE_THREAD__
// The thread sanitizer doesn't know waits on the monotonic clock.
constexpr clockid_t waitClock = CLOCK_REALTIME;
int waitUntil(pthread_mutex_t* mutex, const timespec& end) {
  return pthread_mutex_timedlock(mutex, &end);
}
#else
constexpr clockid_t waitClock = CLOCK_MONOTONIC;
int waitUntil(pthread_mutex_t* mutex, const timespec& end) {
  return pthread_mutex_clocklock(mutex, waitClock, &end);
}
#endif

/// The time-out of a lock. The clock is read only when there is something to wait for.
class Deadline {
public:
  explicit Deadline(std::uint32_t timeout) : timeout_(timeout) {}

  MutexResult take(pthread_mutex_t* mutex) {
    int result = pthread_mutex_trylock(mutex);
    if (result == EBUSY && timeout_ == waitForever) {
      result = pthread_mutex_lock(mutex);
    } else if (result == EBUSY && timeout_ != 0) {
      result = waitUntil(mutex, end());
    }
    if (result == EOWNERDEAD) {
      result = pthread_mutex_consistent(mutex);
    }
    return result == 0                              ? MutexResult::acquired
           : result == EBUSY || result == ETIMEDOUT ? MutexResult::timedOut
                                                    : MutexResult::failed;
  }

private:
  const timespec& end() {
    if (end_.tv_sec == 0) {
      ::clock_gettime(waitClock, &end_);
      end_.tv_sec += timeout_ / 1000;
      end_.tv_nsec += timeout_ % 1000 * 1000000L;
      if (end_.tv_nsec >= 1000000000L) {
        end_.tv_nsec -= 1000000000L;
        ++end_.tv_sec;
      }
    }
    return end_;
  }

  std::uint32_t timeout_;
  timespec end_{};
};

/// Names the calling thread within this process. Unlike the system's ids never used again.
std::uint64_t thisThread() {
  static std::atomic<std::uint64_t> last{0};
  constinit thread_local std::uint64_t number = 0;
  if (number == 0) {
    number = ++last;
  }
  return number;
}

}  // namespace

/// What this process knows of a mutex. All its objects of one name share it, because the system
/// remembers a held mutex by its address.
struct NamedMutex::State {
  ~State() {
    const std::uint64_t holder = owner;
    if (holder == thisThread()) {
      pthread_mutex_unlock(&pair->mutex);
    } else if (holder != 0) {
      // Another thread still holds it, and the system will look at it when that thread ends.
      (void)memory.release();
    }
  }

  std::unique_ptr<SharedMemory> memory = std::make_unique<SharedMemory>();
  Pair* pair = nullptr;
  std::atomic<std::uint64_t> owner{0};  // the thread of this process that holds the mutex
  std::atomic<std::uint64_t> last{0};   // the only one that may still have it; 0: all may
  std::uint32_t levels = 0;             // changed only by the owner
};

NamedMutex::NamedMutex(const std::string& name) {
  static std::mutex& guard = *new std::mutex;
  static auto& known = *new std::map<std::string, std::weak_ptr<State>>;
  const std::lock_guard lock(guard);
  std::weak_ptr<State>& place = known[name];
  state_ = place.lock();
  if (!state_) {
    auto state = std::make_shared<State>();
    if (state->memory->open("mutex " + name, sizeof(Pair), prepare) == FileError::none) {
      state->pair = static_cast<Pair*>(state->memory->data());
      state_ = state;
      place = state;
    }
  }
}

NamedMutex::~NamedMutex() = default;

MutexResult NamedMutex::lock(std::uint32_t timeout) {
  if (!state_) {
    return MutexResult::failed;
  }
  State& state = *state_;
  const std::uint64_t self = thisThread();
  if (state.owner.load(std::memory_order_relaxed) == self) {
    ++state.levels;
    return MutexResult::acquired;
  }
  Deadline deadline(timeout);
  MutexResult result = deadline.take(&state.pair->gate);
  if (result == MutexResult::acquired) {
    result = deadline.take(&state.pair->mutex);
    pthread_mutex_unlock(&state.pair->gate);
  }
  if (result == MutexResult::acquired) {
    state.owner.store(self, std::memory_order_relaxed);
    state.levels = 1;
    std::atomic_signal_fence(std::memory_order_seq_cst);  // in this order, for shutOutOtherThreads
    const std::uint64_t last = state.last.load(std::memory_order_relaxed);
    if (last != 0 && last != self) {
      unlock();
      sleepMilliseconds(timeout);
      result = MutexResult::timedOut;
    }
  }
  return result;
}

bool NamedMutex::unlock() {
  if (!state_ || state_->owner.load(std::memory_order_relaxed) != thisThread()) {
    return false;
  }
  if (--state_->levels == 0) {
    state_->owner.store(0, std::memory_order_release);
    pthread_mutex_unlock(&state_->pair->mutex);
  }
  return true;
}

void NamedMutex::shutOutOtherThreads(std::uint32_t timeout) {
  if (!state_) {
    return;
  }
  state_->last = thisThread();
  // Without an owner it is another process that has it. A thread that got it before it could see
  // `last` shows as the owner a millisecond later: so no lock needs a fence.
  while (lock(1) == MutexResult::timedOut && state_->owner != 0 && timeout > 0) {
    --timeout;
  }
  unlock();
}

}  // namespace surveyjob::platform
