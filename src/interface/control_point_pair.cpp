#include <surveyjob/control_point_pair.h>
#include <surveyjob/transformation.h>

#include "interface/templates.h"
#include "object_layer/catalogue/control_point_pair.h"

namespace ODM {

DbTransformationControlPointC::DbTransformationControlPointC() {
  hold<TransformationControlPointC>(*this);
}
DbTransformationControlPointC::DbTransformationControlPointC(
    const wchar_t* pointId, CoordinateClassEnumT coordinateClass,
    const SDI::CoordinateReferenceSystemC& system, const SDI::CoordinatePointC& point,
    const SDI::CoordinateQualityC& quality) {
  hold<TransformationControlPointC>(*this, pointId, coordinateClass, valueOf(system),
                                    valueOf(point), valueOf(quality));
}
const wchar_t* DbTransformationControlPointC::GetPointId() const { return GetImpl()->getPointId(); }
void DbTransformationControlPointC::SetPointId(const wchar_t* id) { GetImpl()->setPointId(id); }
auto DbTransformationControlPointC::GetCoordinateClass() const -> CoordinateClassEnumT {
  return GetImpl()->getCoordinateClass();
}
void DbTransformationControlPointC::SetCoordinateClass(CoordinateClassEnumT coordinateClass) {
  GetImpl()->setCoordinateClass(coordinateClass);
}
SDI::CoordinateReferenceSystemC DbTransformationControlPointC::GetCoordinateReferenceSystem()
    const {
  return copyIn<SDI::CoordinateReferenceSystemC>(GetImpl()->getCoordinateReferenceSystem());
}
void DbTransformationControlPointC::SetCoordinateReferenceSystem(
    const SDI::CoordinateReferenceSystemC& system) {
  GetImpl()->setCoordinateReferenceSystem(valueOf(system));
}
SDI::CoordinatePointC DbTransformationControlPointC::GetCoordinatePoint() const {
  return copyIn<SDI::CoordinatePointC>(GetImpl()->getCoordinatePoint());
}
void DbTransformationControlPointC::SetCoordinatePoint(const SDI::CoordinatePointC& point) {
  GetImpl()->setCoordinatePoint(valueOf(point));
}
SDI::CoordinateQualityC DbTransformationControlPointC::GetCoordinateQuality() const {
  return copyIn<SDI::CoordinateQualityC>(GetImpl()->getCoordinateQuality());
}
void DbTransformationControlPointC::SetCoordinateQuality(const SDI::CoordinateQualityC& quality) {
  GetImpl()->setCoordinateQuality(valueOf(quality));
}

DbControlPointPairC::DbControlPointPairC(const DbTransformationRefC& transformation,
                                         std::uint8_t status,
                                         const DbTransformationControlPointC& source,
                                         const DbTransformationControlPointC& destination,
                                         const SDI::CoordinatePointC& destinationResidual)
    : ObjectHandleC(noObject) {
  hold<ControlPointPairC>(*this, valueOf(transformation), status, valueOf(source),
                          valueOf(destination), valueOf(destinationResidual));
}

DbTransformationRefC DbControlPointPairC::GetTransformation() const {
  return copyIn<DbTransformationRefC>(GetImpl()->getTransformation());
}
void DbControlPointPairC::SetTransformation(const DbTransformationRefC& transformation) {
  GetImpl()->setTransformation(valueOf(transformation));
}
std::uint8_t DbControlPointPairC::GetStatus() const {
  return static_cast<std::uint8_t>(GetImpl()->getStatus());
}
void DbControlPointPairC::ModifyStatus(std::uint8_t set, std::uint8_t clear) {
  GetImpl()->modifyStatus(set, clear);
}
DbTransformationControlPointC DbControlPointPairC::GetSourcePoint() const {
  return copyIn<DbTransformationControlPointC>(GetImpl()->getSourcePoint());
}
void DbControlPointPairC::SetSourcePoint(const DbTransformationControlPointC& point) {
  GetImpl()->setSourcePoint(valueOf(point));
}
DbTransformationControlPointC DbControlPointPairC::GetDestinationPoint() const {
  return copyIn<DbTransformationControlPointC>(GetImpl()->getDestinationPoint());
}
void DbControlPointPairC::SetDestinationPoint(const DbTransformationControlPointC& point) {
  GetImpl()->setDestinationPoint(valueOf(point));
}
SDI::CoordinatePointC DbControlPointPairC::GetDestinationResidual() const {
  return copyIn<SDI::CoordinatePointC>(GetImpl()->getDestinationResidual());
}
void DbControlPointPairC::SetDestinationResidual(const SDI::CoordinatePointC& residual) {
  GetImpl()->setDestinationResidual(valueOf(residual));
}

// ---- Filters

DbCtrlPntPairStatusFilterC::DbCtrlPntPairStatusFilterC(std::uint8_t positiveMask,
                                                       std::uint8_t negativeMask) {
  hold<CtrlPntPairStatusFilterC>(*this, positiveMask, negativeMask);
}
std::uint8_t DbCtrlPntPairStatusFilterC::GetPositiveMask() const {
  return static_cast<std::uint8_t>(GetImpl()->getPositiveMask());
}
void DbCtrlPntPairStatusFilterC::SetPositiveMask(std::uint8_t mask) {
  GetImpl()->setPositiveMask(mask);
}
std::uint8_t DbCtrlPntPairStatusFilterC::GetNegativeMask() const {
  return static_cast<std::uint8_t>(GetImpl()->getNegativeMask());
}
void DbCtrlPntPairStatusFilterC::SetNegativeMask(std::uint8_t mask) {
  GetImpl()->setNegativeMask(mask);
}

DbCtrlPntPairParentFilterC::DbCtrlPntPairParentFilterC(const DbTransformationRefC& parent) {
  hold<CtrlPntPairParentFilterC>(*this, valueOf(parent));
}
DbTransformationRefC DbCtrlPntPairParentFilterC::GetParent() const {
  return copyIn<DbTransformationRefC>(GetImpl()->getParent());
}
void DbCtrlPntPairParentFilterC::SetParent(const DbTransformationRefC& parent) {
  GetImpl()->setParent(valueOf(parent));
}

SURVEYJOB_FAMILY(ControlPointPair)
SURVEYJOB_FILTERS(ControlPointPair)
SURVEYJOB_SET(ControlPointPair)
SURVEYJOB_KIND(TransformationControlPoint)
SURVEYJOB_KIND(CtrlPntPairStatusFilter)
SURVEYJOB_KIND(CtrlPntPairParentFilter)

}  // namespace ODM
