// Conversions of positions for the averaging: a failure is an answer, not an error.
#pragma once

#include <surveyjob/converter.h>
#include <surveyjob/values.h>

#include "values/system_kinds.h"

namespace ODM {

inline bool hasPlanimetry(const PositionC& position) {
  return position.getNumOfDimensions() >= 2;
}
inline bool hasHeight(const PositionC& position) {
  return (position.getNumOfDimensions() & 1) != 0;
}

/// False, with the destination as it was, when the position can't be converted.
bool convertPosition(CVT::ConverterC& converter, const PositionC& source,
                     const CoordinateReferenceSystemC& target, PositionC& destination);
/// The same without the height.
bool convertPlanimetry(CVT::ConverterC& converter, const PositionC& source,
                       const CoordinateReferenceSystemC& target, PositionC& destination);

}  // namespace ODM
