// Status codes of the storage library become errors of the object interface.
#pragma once

#include <surveyjob/errors.h>

#include <cstdint>
#include <string>

namespace ODM {

/// Appends " returned ", the status and what it means. The kind of error that belongs to it, or the
/// default for a status that has none.
std::uint32_t mapReturnCode(std::int32_t status, std::string& context, std::uint32_t defaultKind);

/// The context is as a rule the name of the function that failed: "KV7_Add()". With status 0 the
/// caller's own kind is raised. A kind that does not exist raises ERR_System_Failure.
[[noreturn]] void throwStorageError(std::int32_t status, std::string context,
                                    std::uint32_t defaultKind, const char* file = __builtin_FILE(),
                                    std::uint32_t line = __builtin_LINE());

/// Nothing for status 0.
inline void checkStatus(std::int32_t status, const char* context, std::uint32_t defaultKind,
                        const char* file = __builtin_FILE(),
                        std::uint32_t line = __builtin_LINE()) {
  if (status != 0) {
    throwStorageError(status, context, defaultKind, file, line);
  }
}

}  // namespace ODM
