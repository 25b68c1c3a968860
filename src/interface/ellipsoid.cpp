#include <surveyjob/ellipsoid.h>

#include "interface/templates.h"
#include "object_layer/catalogue/ellipsoid.h"

namespace ODM {

DbEllipsoidC::DbEllipsoidC(const wchar_t* name, double semiMajorAxis, double flattening,
                           double lastModified, std::uint8_t status)
    : ObjectHandleC(noObject) {
  hold<EllipsoidC>(*this, name, semiMajorAxis, flattening, lastModified, status);
}

const wchar_t* DbEllipsoidC::GetName() const { return GetImpl()->getName(); }
void DbEllipsoidC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
double DbEllipsoidC::GetSemiMajorAxis() const { return GetImpl()->getSemiMajorAxis(); }
void DbEllipsoidC::SetSemiMajorAxis(double axis) { GetImpl()->setSemiMajorAxis(axis); }
double DbEllipsoidC::GetFlattening() const { return GetImpl()->getFlattening(); }
void DbEllipsoidC::SetFlattening(double flattening) { GetImpl()->setFlattening(flattening); }
double DbEllipsoidC::GetLastModified() const { return GetImpl()->getLastModified(); }
void DbEllipsoidC::SetLastModified(double time) { GetImpl()->setLastModified(time); }
std::uint8_t DbEllipsoidC::GetStatus() const {
  return static_cast<std::uint8_t>(GetImpl()->getStatus());
}
void DbEllipsoidC::ModifyStatus(std::uint8_t set, std::uint8_t clear) {
  GetImpl()->modifyStatus(set, clear);
}

SURVEYJOB_FAMILY(Ellipsoid)

}  // namespace ODM
