/*
 * Connects the public point handle to the AbstractPointC behind it: the constructor creates that
 * object, and the methods pass their calls on through GetImpl(), turning objects into handles on
 * the way out and handles into objects on the way in.
 */
#include <surveyjob/abstract_point.h>
#include <surveyjob/code_instance.h>
#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/survey/abstract_point.h"

namespace ODM {

// The base starts out with noObject, and hold then supplies the new AbstractPointC.
DbAbstractPointC::DbAbstractPointC(const wchar_t* pointId) : ObjectHandleC(noObject) {
  hold<AbstractPointC>(*this, pointId);
}

const wchar_t* DbAbstractPointC::GetPointId() const { return GetImpl()->getPointId(); }
void DbAbstractPointC::SetPointId(const wchar_t* id) { GetImpl()->setPointId(id); }
std::uint16_t DbAbstractPointC::GetStatus() const {
  // The interface has 16 bits for the status, so bits above them would be dropped: 0x10001 would
  // arrive as 1.
  return static_cast<std::uint16_t>(GetImpl()->getStatus());
}
void DbAbstractPointC::ModifyStatus(std::uint16_t set, std::uint16_t clear) {
  GetImpl()->modifyStatus(set, clear);
}
const DbCodeInstanceSetC* DbAbstractPointC::GetCodeInstanceSet() const {
  return ownHandle<DbCodeInstanceSetC>(&GetImpl()->getCodeInstanceSet());
}
DbTechnicalPointRefC DbAbstractPointC::GetCurrentMainPoint(
    const QualityClassFilterC* filter) const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getCurrentMainPoint(filter));
}
DbTechnicalPointRefC DbAbstractPointC::GetCurrentMainPoint(
    SDI::CoordinateReferenceSystemC::GeodeticDatumKindT datum,
    const QualityClassFilterC* filter) const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getCurrentMainPoint(datum, filter));
}
bool DbAbstractPointC::IsEqual(const DbAbstractPointC& other) const {
  return GetImpl()->isEqual(valueOf(other));
}

SURVEYJOB_OBJECT(AbstractPoint)

}  // namespace ODM
