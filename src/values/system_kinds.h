// What the number in CoordinateReferenceSystemC::systemKind, and in records, is called.
#pragma once

#include <cstdint>

namespace ODM {

/// Any other number is kept as it is.
struct SystemKinds {
  enum : std::uint32_t { unset, cartesian, ellipsoidal, grid, heightOnly };
};

}  // namespace ODM
