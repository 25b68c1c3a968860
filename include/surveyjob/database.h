// The way into job databases.
#pragma once

#include <surveyjob/errors.h>
#include <surveyjob/types.h>

#include <cstdint>

#pragma GCC visibility push(default)

namespace ODM {

/// What the library as a whole offers.
class OOMosdaC {
public:
  OOMosdaC() = delete;

  /// Makes the storage available to new connections; needed after a clean-up only.
  static void init();
  /// Lets go of everything that the library keeps for the whole process.
  static void cleanUp();
  static std::uint32_t getVersion();
};

}  // namespace ODM

#pragma GCC visibility pop
