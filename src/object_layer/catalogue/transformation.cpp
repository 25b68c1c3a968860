/*
 * Looks after the references that hybrid parameters hold to other transformations: they are
 * checked when a caller supplies them, and listed as parts afterwards. Parameters from storage are
 * taken without that check. The kind filter also decides here which transformations pass.
 */
#include "object_layer/catalogue/transformation.h"

#include <algorithm>

#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/core/raise.h"

namespace ODM {

TransformationC::TransformationC(const wchar_t* name, double modificationTime, std::uint32_t status,
                                 const TransformationParamC* parameters)
    : WithParametersC(name, modificationTime, status, parameters) {
  checkParameters(parameters);
}

// Goes to WithParametersC directly and not through the constructor above, which would run
// checkParameters on the stored references.
TransformationC::TransformationC(const ObjectIdC& id, const wchar_t* name, double modificationTime,
                                 std::uint32_t status, const TransformationParamC* parameters)
    : WithParametersC(name, modificationTime, status, parameters) {
  becomeStored(id);
}

void TransformationC::checkParameters(const TransformationParamC* parameters) const {
  // The cast gives null for a null pointer as well as for another kind, so neither needs a check
  // of its own.
  const auto* const hybrid = dynamic_cast<const Hybrid3dTrfParamC*>(parameters);
  if (!hybrid) {
    return;
  }
  checkDatabase(hybrid->height);
  checkDatabase(hybrid->location);
  // The calls above look at each part alone; this compares the two with each other, which matters
  // while the transformation itself has no database yet.
  if (!hybrid->location.getObjectId().sameDatabaseOrUnset(hybrid->height.getObjectId())) {
    raise(ERR_Foreign_Reference);
  }
}

void TransformationC::setTransformationParameters(const TransformationParamC* parameters) {
  // Must come first, because setParameters marks the object as modified and replaces the old
  // parameters.
  checkParameters(parameters);
  setParameters(parameters);
}

const ControlPointPairSetC& TransformationC::getControlPointPairSet() const {
  return controlPointPairs_.get(this);
}

void TransformationC::listParts(PartsC& parts) {
  // Works on the object's own copy, not on the parameters a caller once passed in.
  if (auto* const hybrid = dynamic_cast<Hybrid3dTrfParamC*>(getParameters())) {
    parts.add(hybrid->location, hybrid->height);
  }
}

bool TrfKindFilterC::meets_condition(const TransformationC* transformation) const {
  const TransformationKindT kind = requiredObject(transformation).getTransformationKind();
  // Comparing two bools with != inverts the result in exclusion mode. With the list {3} and
  // exclusion on, kind 3 gives true != true and is refused, while kind 4 gives false != true and
  // passes.
  return (std::find(kinds_.begin(), kinds_.end(), kind) != kinds_.end()) != exclusionMode_;
}

}  // namespace ODM
