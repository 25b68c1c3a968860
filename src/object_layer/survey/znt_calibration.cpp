/*
 * Restores a calibration from its stored values and lists the instrument as the one object it
 * refers to.
 */
#include "object_layer/survey/znt_calibration.h"

namespace ODM {

ZNTCalibrationC::ZNTCalibrationC(const ObjectIdC& id, const ZNTCalibrationDataC& data,
                                 const d_RefC<InstrumentInfoC>& instrument)
    : data_(data), instrument_(instrument) {
  becomeStored(id);
}

void ZNTCalibrationC::listParts(PartsC& parts) {
  parts.add(instrument_);
}

}  // namespace ODM
