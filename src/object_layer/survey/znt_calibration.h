// The errors that a calibration found in a total station.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class ZNTCalibrationC : public PersistentC<ZNTCalibrationC> {
public:
  ZNTCalibrationC() = default;
  // From storage.
  ZNTCalibrationC(ObjectIdC const& id, ZNTCalibrationDataC const& data,
                  d_RefC<InstrumentInfoC> const& instrument);
  ZNTCalibrationC(ZNTCalibrationC const&) = default;
  ZNTCalibrationC& operator=(ZNTCalibrationC const&) = default;
  ~ZNTCalibrationC() override;

  ZNTCalibrationDataC const& getZNTCalibrationData() const { return data_; }
  void setZNTCalibrationData(ZNTCalibrationDataC const& data) { set(data_, data); }
  d_RefC<InstrumentInfoC> const& getInstrumentInfo() const { return instrument_; }
  void setInstrumentInfo(d_RefC<InstrumentInfoC> const& i) { setReference(instrument_, i); }

  void listParts(PartsC& parts) override;

private:
  ZNTCalibrationDataC data_;
  d_RefC<InstrumentInfoC> instrument_;
};

}  // namespace ODM
