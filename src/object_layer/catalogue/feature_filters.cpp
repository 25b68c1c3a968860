#include "object_layer/catalogue/feature_filters.h"

#include "object_layer/core/raise.h"

namespace ODM {

FeatureRectangleFilterC::CheckResultT FeatureRectangleFilterC::checkConsistency() const {
  const std::uint32_t kind = rectangle_.system.systemKind;
  if (kind == 0 || kind == 4) {
    return CR_No_Position;
  }
  const bool isSwapped =
      rectangle_.maximum.x < rectangle_.minimum.x || rectangle_.maximum.y < rectangle_.minimum.y;
  return isSwapped ? CR_Swapped_Corners : CR_Consistent;
}

FeatureDistanceSortFilterC::FeatureDistanceSortFilterC(const CoordinateReferenceSystemC& system,
                                                       const CoordinatePointC& referencePoint)
    : system_(system), referencePoint_(referencePoint) {
  raise(ERR_Not_Implemented);
}

}  // namespace ODM
