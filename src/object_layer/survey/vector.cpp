/*
 * Builds vectors from storage and compares two of them by value. Numbers count as equal within a
 * small tolerance, while modes, kinds, flags and the id must match exactly. The two end points
 * take part in a comparison only on request.
 */
#include "object_layer/survey/vector.h"

#include <cfloat>

#include "object_layer/core/variant.h"

namespace ODM {

namespace {

bool same(double a, double b) {
  return compareApprox(a, b, DBL_EPSILON) == 0;
}

// Float fields need their own overload: widened to double they would be held to about 2.2e-16
// instead of 1.2e-7, finer than a float can resolve.
bool same(float a, float b) {
  return compareApprox(a, b, FLT_EPSILON) == 0;
}

}  // namespace

VectorC::VectorC(const wchar_t* vectorId) : vectorId_(checkedText<MAX_VECTOR_ID_SIZE>(vectorId)) {}

VectorC::VectorC(const ObjectIdC& id, const wchar_t* vectorId,
                 const d_RefC<TechnicalPointC>& basePoint, const d_RefC<TechnicalPointC>& endPoint,
                 HorizDistModeT horizDistMode, double horizDistance, const BearingC& bearing,
                 SlopeDefinitionKindT slopeDefKind, float percentage, float h, float v,
                 double heightDiff, double slopeAngle, double timeStamp)
    : vectorId_(checkedText<MAX_VECTOR_ID_SIZE>(vectorId)),
      basePoint_(basePoint),
      endPoint_(endPoint),
      horizDistMode_(horizDistMode),
      horizDistance_(horizDistance),
      bearing_(bearing),
      slopeDefKind_(slopeDefKind),
      percentage_(percentage),
      h_(h),
      v_(v),
      heightDiff_(heightDiff),
      slopeAngle_(slopeAngle),
      timeStamp_(timeStamp) {
  // Runs last, when the initialiser list has filled the fields without going through the setters.
  becomeStored(id);
}

bool VectorC::isEqual(const VectorC& other, bool compareReferences) const {
  // Pass false for compareReferences to compare vectors whose points are different objects, such
  // as copies. A new field must be added here too, or differences in it go unnoticed.
  return horizDistMode_ == other.horizDistMode_ && slopeDefKind_ == other.slopeDefKind_ &&
         (!compareReferences || (basePoint_ == other.basePoint_ && endPoint_ == other.endPoint_)) &&
         vectorId_ == other.vectorId_ && same(horizDistance_, other.horizDistance_) &&
         same(percentage_, other.percentage_) && same(h_, other.h_) && same(v_, other.v_) &&
         same(heightDiff_, other.heightDiff_) && same(slopeAngle_, other.slopeAngle_) &&
         same(timeStamp_, other.timeStamp_) && bearing_.flag == other.bearing_.flag &&
         bearing_.kind == other.bearing_.kind && same(bearing_.accuracy, other.bearing_.accuracy) &&
         same(bearing_.angle, other.bearing_.angle);
}

void VectorC::listParts(PartsC& parts) {
  parts.add(basePoint_, endPoint_);
}

}  // namespace ODM
