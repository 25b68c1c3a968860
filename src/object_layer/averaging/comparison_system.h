// Where distances between positions are measured, so that they are lengths: a grid as it is, for
// ellipsoidal positions a projection around one of them.
#pragma once

#include "object_layer/averaging/conversion.h"

namespace ODM {

class ComparisonSystemC {
public:
  /// The caller's converter knows the ellipsoid of the job; may be null.
  explicit ComparisonSystemC(CVT::ConverterC* jobConverter);

  /// Puts the projection around the position. ERR_Null_Pointer for a cartesian one without the
  /// job's converter.
  void centreOn(const PositionC& centre);
  /// False when the position can't be brought there; the result is then a default position.
  bool convert(const PositionC& position, PositionC& result);

private:
  CVT::ConverterC* jobConverter_;
  CVT::EllipsoidC wgs84_;
  CVT::ConverterC localConverter_;
};

}  // namespace ODM
