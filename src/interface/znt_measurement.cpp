/*
 * Puts a public face on the measurement object and on three filters. The forwarders go through
 * GetImpl(), with references and data structures converted by copyIn on the way out and by valueOf
 * on the way in, while masks and the purpose pass unchanged. The measurement result differs: it
 * travels as a pointer to a handle. Each filter constructor gives its handle the implementation
 * object that its getters and setters then use.
 */
#include <surveyjob/application.h>
#include <surveyjob/generic_result.h>
#include <surveyjob/technical_point.h>
#include <surveyjob/znt_calibration.h>
#include <surveyjob/znt_correction.h>
#include <surveyjob/znt_instrument_setup.h>
#include <surveyjob/znt_measurement.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

DbTechnicalPointRefC DbZNTMeasurementC::GetResultTechPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getResultTechPoint());
}
void DbZNTMeasurementC::SetResultTechPoint(const DbTechnicalPointRefC& point) {
  GetImpl()->setResultTechPoint(valueOf(point));
}
DbZNTInstrumentSetupRefC DbZNTMeasurementC::GetZNTInstrumentSetup() const {
  return copyIn<DbZNTInstrumentSetupRefC>(GetImpl()->getZNTInstrumentSetup());
}
void DbZNTMeasurementC::SetZNTInstrumentSetup(const DbZNTInstrumentSetupRefC& setup) {
  GetImpl()->setZNTInstrumentSetup(valueOf(setup));
}
DbZNTCalibrationRefC DbZNTMeasurementC::GetZNTCalibration() const {
  return copyIn<DbZNTCalibrationRefC>(GetImpl()->getZNTCalibration());
}
void DbZNTMeasurementC::SetZNTCalibration(const DbZNTCalibrationRefC& calibration) {
  GetImpl()->setZNTCalibration(valueOf(calibration));
}
DbApplicationRefC DbZNTMeasurementC::GetApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getApplication());
}
void DbZNTMeasurementC::SetApplication(const DbApplicationRefC& application) {
  GetImpl()->setApplication(valueOf(application));
}
DbZNTCorrectionRefC DbZNTMeasurementC::GetZNTCorrection() const {
  return copyIn<DbZNTCorrectionRefC>(GetImpl()->getZNTCorrection());
}
void DbZNTMeasurementC::SetZNTCorrection(const DbZNTCorrectionRefC& correction) {
  GetImpl()->setZNTCorrection(valueOf(correction));
}
SDI::ZNTMeasDataC DbZNTMeasurementC::GetZNTMeasData() const {
  return copyIn<SDI::ZNTMeasDataC>(GetImpl()->getZNTMeasData());
}
void DbZNTMeasurementC::SetZNTMeasData(const SDI::ZNTMeasDataC& data) {
  GetImpl()->setZNTMeasData(valueOf(data));
}
auto DbZNTMeasurementC::GetMeasurementPurpose() const -> MeasurementPurposeKindT {
  return GetImpl()->getMeasurementPurpose();
}
void DbZNTMeasurementC::SetMeasurementPurpose(MeasurementPurposeKindT purpose) {
  GetImpl()->setMeasurementPurpose(purpose);
}

// Not const, and it takes a result type, unlike PeekMeasurementResult, which asks for no type and
// can be called on a const measurement. Both turn the implementation's result into a handle with
// ownHandle.
DbGenericResultC* DbZNTMeasurementC::GetMeasurementResult(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getMeasurementResult(resultType));
}
const DbGenericResultC* DbZNTMeasurementC::PeekMeasurementResult() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekMeasurementResult());
}
void DbZNTMeasurementC::SetMeasurementResult(DbGenericResultC* result) {
  // Fetched before the test, so GetImpl() runs for a null result too.
  Class& object = *GetImpl();
  // Null changes nothing: the present result stays, so this call can't be used to remove it.
  // Otherwise the implementation gets the address of the object behind the handle, not of the
  // handle itself.
  if (result) {
    object.setMeasurementResult(&valueOf(*result));
  }
}

// ---- Filters

DbZNTMeasStatusFilterC::DbZNTMeasStatusFilterC(std::uint32_t positiveMask,
                                               std::uint32_t negativeMask) {
  // The order is positive, then negative. Both masks have the same type, so swapped arguments
  // would compile without a complaint.
  hold<ZNTMeasStatusFilterC>(*this, positiveMask, negativeMask);
}
std::uint32_t DbZNTMeasStatusFilterC::GetPositiveMask() const {
  return GetImpl()->getPositiveMask();
}
void DbZNTMeasStatusFilterC::SetPositiveMask(std::uint32_t mask) {
  GetImpl()->setPositiveMask(mask);
}
std::uint32_t DbZNTMeasStatusFilterC::GetNegativeMask() const {
  return GetImpl()->getNegativeMask();
}
void DbZNTMeasStatusFilterC::SetNegativeMask(std::uint32_t mask) {
  GetImpl()->setNegativeMask(mask);
}

DbZNTMeasTechPointFilterC::DbZNTMeasTechPointFilterC(const DbTechnicalPointRefC& point) {
  hold<ZNTMeasTechPointFilterC>(*this, valueOf(point));
}
DbTechnicalPointRefC DbZNTMeasTechPointFilterC::GetTechPointRef() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getTechPointRef());
}
void DbZNTMeasTechPointFilterC::SetTechPointRef(const DbTechnicalPointRefC& point) {
  GetImpl()->setTechPointRef(valueOf(point));
}

// Takes a reference of the general kind, DbRefAnyC, where the point filter above accepts only a
// technical point reference.
DbZNTMeasParentFilterC::DbZNTMeasParentFilterC(const DbRefAnyC& parent) {
  hold<ZNTMeasParentFilterC>(*this, valueOf(parent));
}
DbRefAnyC DbZNTMeasParentFilterC::GetParent() const {
  // Names the source type d_Ref_AnyC as well; the other copyIn calls here give only the target
  // type.
  return copyIn<DbRefAnyC, d_Ref_AnyC>(GetImpl()->getParent());
}
void DbZNTMeasParentFilterC::SetParent(const DbRefAnyC& parent) {
  GetImpl()->setParent(valueOf(parent));
}

SURVEYJOB_FAMILY(ZNTMeasurement)
SURVEYJOB_FILTERS(ZNTMeasurement)
SURVEYJOB_SET(ZNTMeasurement)
SURVEYJOB_KIND(ZNTMeasStatusFilter)
SURVEYJOB_KIND(ZNTMeasTechPointFilter)
SURVEYJOB_KIND(ZNTMeasParentFilter)

}  // namespace ODM
