/*
 * Keeps a copy of a measurement beside a flag that tells whether there is one; data_ counts only
 * while that flag is set.
 */
#include "object_layer/survey/gps_meas_data_container.h"

namespace ODM {

GPSMeasDataContainerC::GPSMeasDataContainerC(const SDI::GPSMeasDataImplC* data)
    : hasData_(data != nullptr) {
  if (data) {
    data_ = *data;
  }
}

GPSMeasDataContainerC::~GPSMeasDataContainerC() = default;

GPSMeasDataContainerC* GPSMeasDataContainerC::clone() const {
  return new GPSMeasDataContainerC(*this);
}

void GPSMeasDataContainerC::setData(const SDI::GPSMeasDataImplC& data) {
  data_ = data;
  hasData_ = true;
  // Only a later change marks it; the constructor leaves the flag false.
  isModified_ = true;
}

bool GPSMeasDataContainerC::getData(SDI::GPSMeasDataImplC* data) {
  if (hasData_ && data) {
    *data = data_;
  }
  return hasData_;
}

}  // namespace ODM
