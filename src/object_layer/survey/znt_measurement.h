// A measurement of a total station, with what applied when it was taken; the measurements of one
// application, and their filters.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"

namespace ODM {

// Ties the raw data and the purpose of one measurement to five references and one result object
// that it owns. Changes go through setReference for references and through set for plain values,
// so a new setter should use one of the two and not assign the member itself.
class ZNTMeasurementC : public PersistentC<ZNTMeasurementC> {
public:
  using MeasurementPurposeKindT = ZNTMeasurementTypes::MeasurementPurposeKindT;

  ZNTMeasurementC() = default;
  /// From storage.
  ZNTMeasurementC(const ObjectIdC& id, const d_RefC<TechnicalPointC>& resultTechPoint,
                  const d_RefC<ZNTInstrumentSetupC>& setup,
                  const d_RefC<ZNTCalibrationC>& calibration,
                  const d_RefC<ApplicationC>& application, const d_RefC<ZNTCorrectionC>& correction,
                  const ZNTMeasDataC& data, MeasurementPurposeKindT purpose,
                  std::unique_ptr<GenericResultC> result);
  // Delegates to the default constructor first, so that result_ is constructed with the new object
  // as its owner, and then assigns. A defaulted copy constructor would build result_ from the
  // other measurement's result_ instead.
  ZNTMeasurementC(const ZNTMeasurementC& other) : ZNTMeasurementC() { *this = other; }
  ZNTMeasurementC& operator=(const ZNTMeasurementC&) = default;

  const d_RefC<TechnicalPointC>& getResultTechPoint() const { return resultTechPoint_; }
  void setResultTechPoint(const d_RefC<TechnicalPointC>& p) { setReference(resultTechPoint_, p); }
  const d_RefC<ZNTInstrumentSetupC>& getZNTInstrumentSetup() const { return setup_; }
  void setZNTInstrumentSetup(const d_RefC<ZNTInstrumentSetupC>& s) { setReference(setup_, s); }
  const d_RefC<ZNTCalibrationC>& getZNTCalibration() const { return calibration_; }
  void setZNTCalibration(const d_RefC<ZNTCalibrationC>& c) { setReference(calibration_, c); }
  const d_RefC<ApplicationC>& getApplication() const { return application_; }
  void setApplication(const d_RefC<ApplicationC>& a) { setReference(application_, a); }
  const d_RefC<ZNTCorrectionC>& getZNTCorrection() const { return correction_; }
  void setZNTCorrection(const d_RefC<ZNTCorrectionC>& c) { setReference(correction_, c); }
  const ZNTMeasDataC& getZNTMeasData() const { return data_; }
  void setZNTMeasData(const ZNTMeasDataC& data) { set(data_, data); }
  MeasurementPurposeKindT getMeasurementPurpose() const { return purpose_; }
  void setMeasurementPurpose(MeasurementPurposeKindT purpose) { set(purpose_, purpose); }

  // Asks for the result by the name of its type, and is not const, whereas peekMeasurementResult
  // needs no type and works on a const measurement.
  GenericResultC* getMeasurementResult(const char* resultType) { return result_.get(resultType); }
  GenericResultC* peekMeasurementResult() const { return result_.peek(); }
  void setMeasurementResult(GenericResultC* result) { result_.set(result); }

  void listParts(PartsC& parts) override;

private:
  d_RefC<TechnicalPointC> resultTechPoint_;
  d_RefC<ZNTInstrumentSetupC> setup_;
  d_RefC<ZNTCalibrationC> calibration_;
  d_RefC<ApplicationC> application_;
  d_RefC<ZNTCorrectionC> correction_;
  ZNTMeasDataC data_;
  MeasurementPurposeKindT purpose_ = 0;
  // This initializer serves the default constructor and, through it, the copy constructor; the
  // constructor for stored values replaces it with its own. Being declared last, result_ is
  // constructed after the other members and destroyed before them.
  OwnedResultC result_{*this};
};

// Selects measurements by two bit masks, which are handed to the base class unchanged; both are 0
// unless given.
class ZNTMeasStatusFilterC : public MaskFilterC<ZNTMeasStatusFilterC, ZNTMeasurementC, 301> {
public:
  explicit ZNTMeasStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}
};

// Carries the technical point that measurements are selected by. The three filters here have
// different numbers as template arguments, 301 to 303, and a further one needs its own.
class ZNTMeasTechPointFilterC
    : public KindOfFilterC<ZNTMeasTechPointFilterC, ZNTMeasurementC, 302> {
public:
  explicit ZNTMeasTechPointFilterC(const d_RefC<TechnicalPointC>& point) : point_(point) {}

  const d_RefC<TechnicalPointC>& getTechPointRef() const { return point_; }
  // A plain assignment, unlike the setters of the measurement: the filter is no persistent object,
  // and one filter can be given another point later.
  void setTechPointRef(const d_RefC<TechnicalPointC>& point) { point_ = point; }

private:
  d_RefC<TechnicalPointC> point_;
};

/// Tests in memory, and compares the whole identity.
class ZNTMeasParentFilterC
    : public ParentFilterC<ZNTMeasParentFilterC, ZNTMeasurementC, 303, ApplicationC> {
public:
  using ParentFilterC::meets_condition;
  using ParentFilterC::ParentFilterC;
  // Declaring this overload would hide the others of the same name in the base class; the using
  // declaration above keeps them callable.
  bool meets_condition(const ZNTMeasurementC* measurement) const override;
};

/// The measurements of an application, in the order of their times.
class ZNTMeasurementSetC : public ChildrenC<ZNTMeasurementC, ZNTMeasParentFilterC,
                                            ZNTMeasurementTypes::SC_APPLICATION_TIME> {
public:
  using ChildrenC::ChildrenC;
};

}  // namespace ODM
