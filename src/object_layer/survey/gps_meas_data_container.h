// Holds the satellite measurement of a technical point. A storage has containers of its own, which
// read the measurement of a stored point when somebody asks for it.
#pragma once

#include <surveyjob/values.h>

namespace ODM {

class GPSMeasDataContainerC {
public:
  /// Holds no measurement for null.
  explicit GPSMeasDataContainerC(const SDI::GPSMeasDataImplC* data);
  GPSMeasDataContainerC& operator=(const GPSMeasDataContainerC&) = delete;
  virtual ~GPSMeasDataContainerC();

  virtual GPSMeasDataContainerC* clone() const;
  virtual void setData(const SDI::GPSMeasDataImplC& data);
  /// Whether there is a measurement; it is copied unless the pointer is null.
  virtual bool getData(SDI::GPSMeasDataImplC* data);
  /// The same without reading anything.
  virtual bool hasData() const { return hasData_; }

  /// Whether the measurement has to be written, once it is stored already.
  bool isModified() const { return isModified_; }
  void setModified() { isModified_ = true; }

protected:
  GPSMeasDataContainerC(const GPSMeasDataContainerC&) = default;

  SDI::GPSMeasDataImplC data_;
  bool hasData_;
  bool isModified_ = false;
};

}  // namespace ODM
