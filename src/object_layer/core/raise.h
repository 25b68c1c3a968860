// How everything above the storage library raises its errors.
#pragma once

#include <surveyjob/errors.h>

#include <cstdint>

namespace ODM {

/// Raises an error that names the place of the call. The kind is an int, so that a call that could
/// also mean the system's function of this name does not compile.
[[noreturn]] void raise(int kind, const char* file = __builtin_FILE(),
                        std::uint32_t line = __builtin_LINE());

}  // namespace ODM
