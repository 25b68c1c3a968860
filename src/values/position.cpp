// Positions: comparison, number of dimensions and quality.
#include <surveyjob/values.h>

#include <cmath>

#include "values/system_kinds.h"

namespace ODM {

namespace {

// NaN counts as equal to NaN here, unlike with ==, so a position with an undefined ordinate still
// equals its own copy. There is no tolerance: 1.0 and 1.0000001 differ.
template <class Number>
bool same(Number a, Number b) {
  return a == b || (std::isnan(a) && std::isnan(b));
}

bool same(const CoordinatePointC& a, const CoordinatePointC& b) {
  return same(a.x, b.x) && same(a.y, b.y) && same(a.z, b.z);
}

// Compares the six elements on and above the diagonal, which are all that a symmetric matrix
// needs.
bool same(const QMatrixC& a, const QMatrixC& b) {
  return same(a.q11, b.q11) && same(a.q12, b.q12) && same(a.q13, b.q13) && same(a.q22, b.q22) &&
         same(a.q23, b.q23) && same(a.q33, b.q33);
}

bool same(const CoordinateQualityC& a, const CoordinateQualityC& b) {
  return same(a.standardDeviation, b.standardDeviation) && same(a.cofactors, b.cofactors) &&
         a.flags == b.flags;
}

// The undulation and datum count even when both mementos are invalid.
bool same(const UndulationMementoC& a, const UndulationMementoC& b) {
  return same(a.getUndulation(), b.getUndulation()) &&
         a.getGeodeticDatum() == b.getGeodeticDatum() && a.isValid() == b.isValid();
}

}  // namespace

bool CoordinateReferenceSystemC::isEqual(const CoordinateReferenceSystemC& other) const {
  return systemKind == other.systemKind && datumKind == other.datumKind &&
         heightKind == other.heightKind;
}

bool PositionC::isEqual(const PositionC& other) const {
  return system.isEqual(other.system) && same(point, other.point) && same(quality, other.quality) &&
         same(undulation, other.undulation) && coordinateClass == other.coordinateClass &&
         attribute2 == other.attribute2 && instrumentGroup == other.instrumentGroup &&
         attribute4 == other.attribute4 && attribute5 == other.attribute5;
}

// Grid with heightKind 0 gives 2, with any other heightKind 3. A cartesian system has three
// ordinates whatever heightKind says; unset and unknown kinds give 0.
std::uint32_t PositionC::getNumOfDimensions() const {
  const bool hasHeight = system.heightKind != 0;
  switch (system.systemKind) {
    case SystemKinds::cartesian:
      return 3;
    case SystemKinds::ellipsoidal:
    case SystemKinds::grid:
      return hasHeight ? 3 : 2;
    case SystemKinds::heightOnly:
      return hasHeight ? 1 : 0;
    default:
      return 0;
  }
}

// Gives the quality of the height (1), the position (2) or both (3). The result is written on
// success only, so a caller's value survives a false. The table holds the flag bits that each
// number of dimensions needs: 0x3 for position, 0x4 for height.
bool PositionC::calculateCQ(std::uint32_t dimensions, float& result) const {
  constexpr std::uint8_t needed[] = {0, 0x4, 0x3, 0x7};
  if (dimensions < 1 || dimensions > 3) {
    return false;
  }
  // The ordinates of a cartesian system do not divide into position and height.
  if (dimensions < 3 && system.systemKind == SystemKinds::cartesian) {
    return false;
  }
  if ((quality.flags & needed[dimensions]) != needed[dimensions]) {
    return false;
  }

  // With a standard deviation of 0.01, q11 = 4 and q22 = 5, two dimensions give 0.01 * sqrt(9) =
  // 0.03. The covariances q12, q13 and q23 play no part.
  const QMatrixC& q = quality.cofactors;
  double sum = 0;
  if (dimensions != 1) {
    sum += double{q.q11} + q.q22;
  }
  if (dimensions != 2) {
    sum += q.q33;
  }
  const auto value = static_cast<float>(quality.standardDeviation * std::sqrt(sum));
  // A negative sum makes the root NaN, and undefined cofactors carry NaN through to here; both end
  // as false.
  if (!std::isfinite(value)) {
    return false;
  }
  result = value;
  return true;
}

}  // namespace ODM
