#include "object_layer/survey/znt_calibration.h"

namespace ODM {

ZNTCalibrationC::ZNTCalibrationC(ObjectIdC const& id, ZNTCalibrationDataC const& data,
                                 d_RefC<InstrumentInfoC> const& instrument)
    : data_(data), instrument_(instrument) {
  becomeStored(id);
}

ZNTCalibrationC::~ZNTCalibrationC() = default;

void ZNTCalibrationC::listParts(PartsC& parts) {
  parts.add(instrument_);
}

}  // namespace ODM
