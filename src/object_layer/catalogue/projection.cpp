/*
 * Both constructors leave the copying of the parameters to WithParametersC; the one for storage
 * runs the other first and takes its id when the fields are filled.
 */
#include "object_layer/catalogue/projection.h"

namespace ODM {

ProjectionC::ProjectionC(const wchar_t* name, double modificationTime, std::uint32_t status,
                         const ProjectionParamC* parameters)
    : WithParametersC(name, modificationTime, status, parameters) {}

ProjectionC::ProjectionC(const ObjectIdC& id, const wchar_t* name, double modificationTime,
                         std::uint32_t status, const ProjectionParamC* parameters)
    : ProjectionC(name, modificationTime, status, parameters) {
  becomeStored(id);
}

}  // namespace ODM
