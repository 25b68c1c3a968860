/*
 * Builds a measurement from its stored values, lists the objects it refers to or owns, and decides
 * whether a measurement belongs to a filter's application.
 */
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

// The members are initialised directly, without the setters, and becomeStored comes last, when all
// of them have their values.
ZNTMeasurementC::ZNTMeasurementC(const ObjectIdC& id,
                                 const d_RefC<TechnicalPointC>& resultTechPoint,
                                 const d_RefC<ZNTInstrumentSetupC>& setup,
                                 const d_RefC<ZNTCalibrationC>& calibration,
                                 const d_RefC<ApplicationC>& application,
                                 const d_RefC<ZNTCorrectionC>& correction, const ZNTMeasDataC& data,
                                 MeasurementPurposeKindT purpose,
                                 std::unique_ptr<GenericResultC> result)
    : resultTechPoint_(resultTechPoint),
      setup_(setup),
      calibration_(calibration),
      application_(application),
      correction_(correction),
      data_(data),
      purpose_(purpose),
      result_(*this, std::move(result)) {
  becomeStored(id);
}

void ZNTMeasurementC::listParts(PartsC& parts) {
  // A new reference member belongs in this list too; data_ and purpose_ are plain values and stay
  // out.
  parts.add(resultTechPoint_, setup_, calibration_, application_, correction_, result_);
}

// The pointer passes through requiredObject before a member is called on it.
bool ZNTMeasParentFilterC::meets_condition(const ZNTMeasurementC* measurement) const {
  return requiredObject(measurement).getApplication() == getParent();
}

}  // namespace ODM
