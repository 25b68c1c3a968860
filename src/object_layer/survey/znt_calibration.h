// The errors that a calibration found in a total station.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

// Keeps the calibration values as one block beside a reference to the instrument they belong to.
class ZNTCalibrationC : public PersistentC<ZNTCalibrationC> {
public:
  ZNTCalibrationC() = default;
  /// From storage.
  ZNTCalibrationC(const ObjectIdC& id, const ZNTCalibrationDataC& data,
                  const d_RefC<InstrumentInfoC>& instrument);

  const ZNTCalibrationDataC& getZNTCalibrationData() const { return data_; }
  // Replaces the block as a whole: to change one value, copy the data, edit the copy and set it.
  // The instrument stays the same.
  void setZNTCalibrationData(const ZNTCalibrationDataC& data) { set(data_, data); }
  const d_RefC<InstrumentInfoC>& getInstrumentInfo() const { return instrument_; }
  void setInstrumentInfo(const d_RefC<InstrumentInfoC>& i) { setReference(instrument_, i); }

  void listParts(PartsC& parts) override;

private:
  ZNTCalibrationDataC data_;
  d_RefC<InstrumentInfoC> instrument_;
};

}  // namespace ODM
