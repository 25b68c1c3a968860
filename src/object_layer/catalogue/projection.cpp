#include "object_layer/catalogue/projection.h"

namespace ODM {

ProjectionC::ProjectionC(const wchar_t* name, double modificationTime, std::uint32_t status,
                         const ProjectionParamC* parameters)
    : name_(checkedText<MAX_NAME_LENGTH>(name)),
      modificationTime_(modificationTime),
      status_(status),
      parameters_(parameters) {}

ProjectionC::ProjectionC(const ObjectIdC& id, const wchar_t* name, double modificationTime,
                         std::uint32_t status, const ProjectionParamC* parameters)
    : ProjectionC(name, modificationTime, status, parameters) {
  becomeStored(id);
}

ProjectionC::~ProjectionC() = default;

void ProjectionC::setProjectionParameters(const ProjectionParamC* parameters) {
  mark_modified();
  parameters_.set(parameters);
}

void ProjectionC::completeImage(d_ObjectC& image) const {
  takeStored(image, &ProjectionC::parameters_);
}

bool PrjStatusFilterC::meets_condition(const ProjectionC* projection) const {
  return hasAll(requiredObject(projection).getStatus());
}

}  // namespace ODM
