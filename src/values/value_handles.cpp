// The handles of values, and the handle that each value makes for itself.
#include <surveyjob/values.h>

#include <memory>

namespace SDI {

// The unique_ptr owns the value until SetImplObject has made this handle its holder; releasing it
// earlier would leak the value on an exception.
template <class Value>
ValueHandleC<Value>::ValueHandleC() {
  auto value = std::make_unique<Value>();
  SetImplObject(value.get());
  value.release();
}

// Takes the value over: as its holder, this handle destroys it when it goes. Null gives an empty
// handle.
template <class Value>
ValueHandleC<Value>::ValueHandleC(API::ImplObjectC* value) {
  SetImplObject(value);
}

template <class Value>
ValueHandleC<Value>::ValueHandleC(const ValueHandleC& other) : API::BaseC() {
  *this = other;
}

template <class Value>
ValueHandleC<Value>& ValueHandleC<Value>::operator=(const ValueHandleC& other) {
  // Copies the value, not the link to it. A handle that already has an object writes into that
  // object, so its other handles see the change; an empty one gets an object of its own. An empty
  // source detaches this handle, which destroys the object if this handle held it.
  const Value* source = other.GetImpl();
  if (!source) {
    SetImplObject(nullptr);
  } else if (GetImpl()) {
    *GetImpl() = *source;
  } else {
    auto copy = std::make_unique<Value>(*source);
    SetImplObject(copy.get());
    copy.release();
  }
  return *this;
}

// A new value class needs its line here, because the template's members are defined in this file.
template class ValueHandleC<ODM::CoordinateReferenceSystemC>;
template class ValueHandleC<ODM::CoordinatePointC>;
template class ValueHandleC<ODM::CoordinateQualityC>;
template class ValueHandleC<ODM::PositionC>;
template class ValueHandleC<ODM::RectangleC>;
template class ValueHandleC<ODM::DisplayAttributesC>;
template class ValueHandleC<ODM::InstrumentInfoDataC>;
template class ValueHandleC<ODM::ZNTMeasDataC>;
template class ValueHandleC<ODM::ZNTSetupDataC>;
template class ValueHandleC<ODM::ZNTCalibrationDataC>;
template class ValueHandleC<ODM::ZNTCorrectionDataC>;
template class ValueHandleC<GPSRefStationDataImplC>;
template class ValueHandleC<GPSMeasDataImplC>;

API::BaseC* GPSRefStationDataImplC::GetApiBase() const {
  return ownHandle<GPSRefStationDataC>();
}
API::BaseC* GPSMeasDataImplC::GetApiBase() const {
  return ownHandle<GPSMeasDataC>();
}

}  // namespace SDI

namespace ODM {

// The value in ODM and its handle in SDI share a name. Without SDI:: the name would mean the value
// class itself.
API::BaseC* CoordinateReferenceSystemC::GetApiBase() const {
  return ownHandle<SDI::CoordinateReferenceSystemC>();
}
API::BaseC* CoordinatePointC::GetApiBase() const {
  return ownHandle<SDI::CoordinatePointC>();
}
API::BaseC* CoordinateQualityC::GetApiBase() const {
  return ownHandle<SDI::CoordinateQualityC>();
}
API::BaseC* PositionC::GetApiBase() const {
  return ownHandle<SDI::PositionC>();
}
API::BaseC* RectangleC::GetApiBase() const {
  return ownHandle<SDI::RectangleC>();
}
API::BaseC* DisplayAttributesC::GetApiBase() const {
  return ownHandle<SDI::DisplayAttributesC>();
}
API::BaseC* InstrumentInfoDataC::GetApiBase() const {
  return ownHandle<SDI::InstrumentInfoDataC>();
}
API::BaseC* ZNTMeasDataC::GetApiBase() const {
  return ownHandle<SDI::ZNTMeasDataC>();
}
API::BaseC* ZNTSetupDataC::GetApiBase() const {
  return ownHandle<SDI::ZNTSetupDataC>();
}
API::BaseC* ZNTCalibrationDataC::GetApiBase() const {
  return ownHandle<SDI::ZNTCalibrationDataC>();
}
API::BaseC* ZNTCorrectionDataC::GetApiBase() const {
  return ownHandle<SDI::ZNTCorrectionDataC>();
}

}  // namespace ODM
