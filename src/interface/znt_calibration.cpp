/*
 * Forwards the calibration handle's data and its instrument reference to the implementation
 * object: the getters convert the result to the interface type with copyIn, and the setters unwrap
 * their argument with valueOf before they hand it on.
 */
#include <surveyjob/instrument_info.h>
#include <surveyjob/znt_calibration.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_calibration.h"

namespace ODM {

SDI::ZNTCalibrationDataC DbZNTCalibrationC::GetZNTCalibrationData() const {
  return copyIn<SDI::ZNTCalibrationDataC>(GetImpl()->getZNTCalibrationData());
}
void DbZNTCalibrationC::SetZNTCalibrationData(const SDI::ZNTCalibrationDataC& data) {
  GetImpl()->setZNTCalibrationData(valueOf(data));
}
DbInstrumentInfoRefC DbZNTCalibrationC::GetInstrumentInfo() const {
  return copyIn<DbInstrumentInfoRefC>(GetImpl()->getInstrumentInfo());
}
void DbZNTCalibrationC::SetInstrumentInfo(const DbInstrumentInfoRefC& info) {
  GetImpl()->setInstrumentInfo(valueOf(info));
}

SURVEYJOB_FAMILY(ZNTCalibration)

}  // namespace ODM
