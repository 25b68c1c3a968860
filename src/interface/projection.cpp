/*
 * Exposes a projection, the parameters that define it and a filter on its status. A projection
 * holds one parameter object, and its concrete handle class depends on the projection kind. The
 * parameter handles share the bodies of ParametersHandleC, so each kind takes a single line at the
 * end.
 */
#include <surveyjob/projection.h>

#include "interface/parameters.h"
#include "object_layer/catalogue/projection.h"

namespace ODM {

// Here a null parameter pointer is passed on to ProjectionC, while SetProjectionParameters ignores
// it.
DbProjectionC::DbProjectionC(const wchar_t* name, double modificationTime, std::uint8_t status,
                             const DbProjectionParamC* parameters)
    : ObjectHandleC(noObject) {
  hold<ProjectionC>(*this, name, modificationTime, status, valueOrNull(parameters));
}

const wchar_t* DbProjectionC::GetName() const { return GetImpl()->getName(); }
void DbProjectionC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
double DbProjectionC::GetModificationTime() const { return GetImpl()->getModificationTime(); }
void DbProjectionC::SetModificationTime(double time) { GetImpl()->setModificationTime(time); }
std::uint8_t DbProjectionC::GetStatus() const {
  return static_cast<std::uint8_t>(GetImpl()->getStatus());
}
void DbProjectionC::ModifyStatus(std::uint8_t set, std::uint8_t clear) {
  GetImpl()->modifyStatus(set, clear);
}
// The kind has no setter of its own here; parameters of another kind are set instead.
ProjectionKindT DbProjectionC::GetProjectionKind() const { return GetImpl()->getProjectionKind(); }
// The pointer is to the common base class. Its GetProjectionKind tells which concrete class to
// expect.
const DbProjectionParamC* DbProjectionC::GetProjectionParameters() const {
  return ownHandle<DbProjectionParamC>(GetImpl()->getProjectionParameters());
}
// Null leaves the present parameters in place, so a projection cannot be stripped of them by this
// call.
void DbProjectionC::SetProjectionParameters(const DbProjectionParamC* parameters) {
  ProjectionC& projection = *GetImpl();
  if (parameters) {
    projection.setProjectionParameters(&valueOf(*parameters));
  }
}

// ---- Parameters

DbProjectionParamC::~DbProjectionParamC() = default;
ProjectionKindT DbProjectionParamC::GetProjectionKind() const {
  return GetImpl()->getProjectionKind();
}
ProjectionParamC* DbProjectionParamC::GetImpl() const { return implOf<ProjectionParamC>(*this); }
// The base constructor has already created the parameter object when the body runs, so the kind
// can be set on it directly.
DbCustomizedPrjParamC::DbCustomizedPrjParamC(CustomizedPrjKindT kind) { SetCustPrjKind(kind); }

// ---- Filters

DbPrjStatusFilterC::DbPrjStatusFilterC(std::uint8_t positiveMask, std::uint8_t negativeMask) {
  hold<PrjStatusFilterC>(*this, positiveMask, negativeMask);
}
// The masks are narrowed to eight bits, like the status they are meant for.
std::uint8_t DbPrjStatusFilterC::GetPositiveMask() const {
  return static_cast<std::uint8_t>(GetImpl()->getPositiveMask());
}
void DbPrjStatusFilterC::SetPositiveMask(std::uint8_t mask) { GetImpl()->setPositiveMask(mask); }
std::uint8_t DbPrjStatusFilterC::GetNegativeMask() const {
  return static_cast<std::uint8_t>(GetImpl()->getNegativeMask());
}
void DbPrjStatusFilterC::SetNegativeMask(std::uint8_t mask) { GetImpl()->setNegativeMask(mask); }

// The 13 parameter lines match the 13 rows of the projection table in the makers; a new kind needs
// both.
SURVEYJOB_FAMILY(Projection)
SURVEYJOB_FILTERS(Projection)
SURVEYJOB_KIND(PrjStatusFilter)
SURVEYJOB_PARAMETERS(UndefinedPrj)
SURVEYJOB_PARAMETERS(TransverseMercatorPrj)
SURVEYJOB_PARAMETERS(UtmPrj)
SURVEYJOB_PARAMETERS(LambertPrj)
SURVEYJOB_PARAMETERS(CustomizedPrj)
SURVEYJOB_PARAMETERS(ObliqueMercatorPrj)
SURVEYJOB_PARAMETERS(CassiniSoldnerPrj)
SURVEYJOB_PARAMETERS(MercatorPrj)
SURVEYJOB_PARAMETERS(Lambert2Prj)
SURVEYJOB_PARAMETERS(PolarStereographicPrj)
SURVEYJOB_PARAMETERS(RectifiedSkewedOrthoPrj)
SURVEYJOB_PARAMETERS(DoubleStereographicPrj)
SURVEYJOB_PARAMETERS(TransverseMercatorXXPrj)

}  // namespace ODM
