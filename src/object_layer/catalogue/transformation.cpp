#include "object_layer/catalogue/transformation.h"

#include <algorithm>

#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/core/raise.h"

namespace ODM {

TransformationC::TransformationC(wchar_t const* name, double modificationTime, std::uint32_t status,
                                 TransformationParamC const* parameters)
    : name_(checkedText<MAX_NAME_LENGTH>(name)),
      modificationTime_(modificationTime),
      status_(status),
      parameters_(parameters) {
  checkParameters(parameters);
}

TransformationC::TransformationC(ObjectIdC const& id, wchar_t const* name, double modificationTime,
                                 std::uint32_t status, TransformationParamC const* parameters)
    : name_(checkedText<MAX_NAME_LENGTH>(name)),
      modificationTime_(modificationTime),
      status_(status),
      parameters_(parameters) {
  becomeStored(id);
}

TransformationC::~TransformationC() = default;

void TransformationC::checkParameters(TransformationParamC const* parameters) const {
  auto const* const hybrid = dynamic_cast<Hybrid3dTrfParamC const*>(parameters);
  if (hybrid == nullptr) {
    return;
  }
  checkDatabase(hybrid->height);
  checkDatabase(hybrid->location);
  if (!hybrid->location.getObjectId().sameDatabaseOrUnset(hybrid->height.getObjectId())) {
    raise(20015);
  }
}

void TransformationC::setTransformationParameters(TransformationParamC const* parameters) {
  checkParameters(parameters);
  mark_modified();
  parameters_.set(parameters);
}

ControlPointPairSetC const& TransformationC::getControlPointPairSet() const {
  return controlPointPairs_.get(this);
}

void TransformationC::listParts(PartsC& parts) {
  if (auto* const hybrid = dynamic_cast<Hybrid3dTrfParamC*>(parameters_.get())) {
    parts.add(hybrid->location, hybrid->height);
  }
}

bool TrfStatusFilterC::meets_condition(TransformationC const* transformation) const {
  return hasAll(requiredObject(transformation).getStatus());
}

bool TrfKindFilterC::meets_condition(TransformationC const* transformation) const {
  const TransformationKindT kind = requiredObject(transformation).getTransformationKind();
  return (std::find(kinds_.begin(), kinds_.end(), kind) != kinds_.end()) != exclusionMode_;
}

}  // namespace ODM
