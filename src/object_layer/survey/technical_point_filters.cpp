/*
 * Tests points in memory by the kinds of their coordinate system or by rectangles, and checks
 * places before they are used for a search or a sort. Both meets_condition methods read only the
 * point's position. The rectangle filter tests and checks the same set: the appended rectangles,
 * or the main one while none is appended. The tests don't call checkConsistency, so a caller who
 * wants bad input reported calls it first.
 */
#include "object_layer/survey/technical_point_filters.h"

#include <algorithm>

#include "values/system_kinds.h"

namespace ODM {

namespace {

constexpr PositionC::CoordinateClassEnumT nowhere = 50;

// Compares bare ordinates, so the rectangle and the position must be in the same system. With
// swapped corners, such as minimum.x 10 and maximum.x 0, no x passes both comparisons and the
// rectangle holds nothing.
bool isIn(const PositionC& position, const RectangleC& rectangle) {
  const CoordinatePointC& point = position.point;
  return rectangle.minimum.x <= point.x && point.x <= rectangle.maximum.x &&
         rectangle.minimum.y <= point.y && point.y <= rectangle.maximum.y &&
         position.coordinateClass != nowhere;
}

// Whether positions of the system have two ordinates to be searched by.
bool isSuitable(const CoordinateReferenceSystemC& system) {
  return system.systemKind != SystemKinds::unset && system.systemKind != SystemKinds::heightOnly;
}

}  // namespace

bool TechPointCoordinateSystemFilterC::meets_condition(const TechnicalPointC* point) const {
  const CoordinateReferenceSystemC& system = requiredObject(point).getPosition().system;
  // Only the three kinds are compared; two systems that differ in anything else still match.
  return (ignoreHeightKind_ || system.heightKind == system_.heightKind) &&
         (ignoreDatumKind_ || system.datumKind == system_.datumKind) &&
         (ignoreSystemKind_ || system.systemKind == system_.systemKind);
}

bool TechPointRectangleFilterC::meets_condition(const TechnicalPointC* point) const {
  const PositionC& position = requiredObject(point).getPosition();
  if (count_ == 0) {
    return isIn(position, main_);
  }
  return std::any_of(appended_, appended_ + count_,
                     [&](const RectangleC& rectangle) { return isIn(position, rectangle); });
}

TechPointRectangleFilterC::ReturnCodeT TechPointRectangleFilterC::appendRectangle(
    const RectangleC& rectangle) {
  if (count_ == most) {
    return RC_Full;
  }
  appended_[count_++] = rectangle;
  return RC_OK;
}

TechPointRectangleFilterC::ReturnCodeT TechPointRectangleFilterC::getRectangleAt(
    std::uint32_t index, RectangleC* rectangle) const {
  if (!rectangle) {
    return RC_Null_Pointer;
  }
  // Indexes reach appended rectangles only, so with none appended even index 0 is out of range. On
  // either error the output is left as it was.
  if (index >= count_) {
    return RC_Out_Of_Range;
  }
  *rectangle = appended_[index];
  return RC_OK;
}

TechPointRectangleFilterC::CheckResultT TechPointRectangleFilterC::checkConsistency() const {
  // With count_ 0 the loop runs once, over main_, because max(0, 1) is 1; with count_ 2 it visits
  // appended_[0] and appended_[1].
  const RectangleC* const first = count_ == 0 ? &main_ : appended_;
  for (const RectangleC* each = first; each != first + std::max(count_, 1U); ++each) {
    if (!isSuitable(each->system)) {
      return CR_Unsuitable_System;
    }
    // Equal corners pass: a rectangle may shrink to a line or a single point.
    if (each->maximum.x < each->minimum.x || each->maximum.y < each->minimum.y) {
      return CR_Swapped_Corners;
    }
  }
  return CR_OK;
}

TechPointDistanceSortFilterC::CheckResultT TechPointDistanceSortFilterC::checkConsistency() const {
  return isSuitable(system_) ? CR_OK : CR_Unsuitable_System;
}

}  // namespace ODM
