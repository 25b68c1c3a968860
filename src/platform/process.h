// The calling process and thread.
#pragma once

#include <cstdint>

namespace surveyjob::platform {

/// Differs in a forked process.
std::uint32_t currentProcessId();
/// The calling thread's id, a positive number that no other living thread of the system has.
std::uint32_t currentThreadId();
/// Suspends the calling thread; 0 gives up the rest of its time slice.
void sleepMilliseconds(std::uint32_t milliseconds);

}  // namespace surveyjob::platform
