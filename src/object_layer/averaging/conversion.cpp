/*
 * Runs conversions through the surveying library's converter and turns its exceptions into a false
 * return; the planimetric variant just asks for a target without a height kind.
 */
#include "object_layer/averaging/conversion.h"

namespace ODM {

bool convertPosition(CVT::ConverterC& converter, const PositionC& source,
                     const CoordinateReferenceSystemC& target, PositionC& destination) {
  try {
    // Works on a copy, so that an exception leaves the destination untouched.
    SDI::PositionC result(new PositionC(destination));
    converter.Convert2(SDI::PositionC(new PositionC(source)),
                       SDI::CoordinateReferenceSystemC(new CoordinateReferenceSystemC(target)),
                       result);
    destination = *result.GetImpl();
    return true;
  } catch (...) {
    return false;
  }
}

bool convertPlanimetry(CVT::ConverterC& converter, const PositionC& source,
                       const CoordinateReferenceSystemC& target, PositionC& destination) {
  return convertPosition(converter, source, {target.systemKind, target.datumKind, 0}, destination);
}

}  // namespace ODM
