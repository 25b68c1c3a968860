#include "object_layer/catalogue/ellipsoid.h"

namespace ODM {

EllipsoidC::EllipsoidC(const wchar_t* name, double semiMajorAxis, double flattening,
                       double lastModified, std::uint32_t status)
    : name_(checkedText<MAX_ELLIPSOID_NAME_SIZE>(name)),
      semiMajorAxis_(semiMajorAxis),
      flattening_(flattening),
      lastModified_(lastModified),
      status_(status) {}

EllipsoidC::EllipsoidC(const ObjectIdC& id, const wchar_t* name, double semiMajorAxis,
                       double flattening, double lastModified, std::uint32_t status)
    : EllipsoidC(name, semiMajorAxis, flattening, lastModified, status) {
  becomeStored(id);
}

}  // namespace ODM
