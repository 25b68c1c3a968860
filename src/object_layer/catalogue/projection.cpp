#include "object_layer/catalogue/projection.h"

namespace ODM {

ProjectionC::ProjectionC(wchar_t const* name, double modificationTime, std::uint32_t status,
                         ProjectionParamC const* parameters)
    : name_(checkedText<MAX_NAME_LENGTH>(name)),
      modificationTime_(modificationTime),
      status_(status),
      parameters_(parameters) {}

ProjectionC::ProjectionC(ObjectIdC const& id, wchar_t const* name, double modificationTime,
                         std::uint32_t status, ProjectionParamC const* parameters)
    : ProjectionC(name, modificationTime, status, parameters) {
  becomeStored(id);
}

ProjectionC::~ProjectionC() = default;

void ProjectionC::setProjectionParameters(ProjectionParamC const* parameters) {
  mark_modified();
  parameters_.set(parameters);
}

bool PrjStatusFilterC::meets_condition(ProjectionC const* projection) const {
  return hasAll(requiredObject(projection).getStatus());
}

}  // namespace ODM
