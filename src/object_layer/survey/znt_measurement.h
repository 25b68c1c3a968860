// A measurement of a total station, with what applied when it was taken; the measurements of one
// application, and their filters.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"

namespace ODM {

class ZNTMeasurementC : public PersistentC<ZNTMeasurementC> {
public:
  using MeasurementPurposeKindT = ZNTMeasurementTypes::MeasurementPurposeKindT;

  ZNTMeasurementC() = default;
  // From storage.
  ZNTMeasurementC(ObjectIdC const& id, d_RefC<TechnicalPointC> const& resultTechPoint,
                  d_RefC<ZNTInstrumentSetupC> const& setup,
                  d_RefC<ZNTCalibrationC> const& calibration,
                  d_RefC<ApplicationC> const& application, d_RefC<ZNTCorrectionC> const& correction,
                  ZNTMeasDataC const& data, MeasurementPurposeKindT purpose,
                  std::unique_ptr<GenericResultC> result);
  ZNTMeasurementC(ZNTMeasurementC const& other) : ZNTMeasurementC() { *this = other; }
  ZNTMeasurementC& operator=(ZNTMeasurementC const&) = default;
  ~ZNTMeasurementC() override;

  d_RefC<TechnicalPointC> const& getResultTechPoint() const { return resultTechPoint_; }
  void setResultTechPoint(d_RefC<TechnicalPointC> const& p) { setReference(resultTechPoint_, p); }
  d_RefC<ZNTInstrumentSetupC> const& getZNTInstrumentSetup() const { return setup_; }
  void setZNTInstrumentSetup(d_RefC<ZNTInstrumentSetupC> const& s) { setReference(setup_, s); }
  d_RefC<ZNTCalibrationC> const& getZNTCalibration() const { return calibration_; }
  void setZNTCalibration(d_RefC<ZNTCalibrationC> const& c) { setReference(calibration_, c); }
  d_RefC<ApplicationC> const& getApplication() const { return application_; }
  void setApplication(d_RefC<ApplicationC> const& a) { setReference(application_, a); }
  d_RefC<ZNTCorrectionC> const& getZNTCorrection() const { return correction_; }
  void setZNTCorrection(d_RefC<ZNTCorrectionC> const& c) { setReference(correction_, c); }
  ZNTMeasDataC const& getZNTMeasData() const { return data_; }
  void setZNTMeasData(ZNTMeasDataC const& data) { set(data_, data); }
  MeasurementPurposeKindT getMeasurementPurpose() const { return purpose_; }
  void setMeasurementPurpose(MeasurementPurposeKindT purpose) { set(purpose_, purpose); }

  GenericResultC* getMeasurementResult(char const* resultType) { return result_.get(resultType); }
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
  OwnedResultC result_{*this};
};

class ZNTMeasStatusFilterC : public MaskFilterC<ZNTMeasStatusFilterC, ZNTMeasurementC, 301> {
public:
  explicit ZNTMeasStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}
};

class ZNTMeasTechPointFilterC
    : public KindOfFilterC<ZNTMeasTechPointFilterC, ZNTMeasurementC, 302> {
public:
  explicit ZNTMeasTechPointFilterC(d_RefC<TechnicalPointC> const& point) : point_(point) {}

  d_RefC<TechnicalPointC> const& getTechPointRef() const { return point_; }
  void setTechPointRef(d_RefC<TechnicalPointC> const& point) { point_ = point; }

private:
  d_RefC<TechnicalPointC> point_;
};

// Tests in memory, and compares the whole identity. 20005 for a reference to anything but an
// application.
class ZNTMeasParentFilterC : public KindOfFilterC<ZNTMeasParentFilterC, ZNTMeasurementC, 303> {
public:
  explicit ZNTMeasParentFilterC(d_Ref_AnyC const& parent) : parent_(parent) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(ZNTMeasurementC const* measurement) const override;

  d_RefC<ApplicationC> const& getParent() const { return parent_; }
  void setParent(d_Ref_AnyC const& parent) { parent_ = d_RefC<ApplicationC>(parent); }

private:
  d_RefC<ApplicationC> parent_;
};

// The measurements of an application, in the order of their times.
class ZNTMeasurementSetC : public ChildSetC<ZNTMeasurementC> {
public:
  explicit ZNTMeasurementSetC(d_ObjectC const* owner)
      : ChildSetC(owner, ZNTMeasurementTypes::SC_APPLICATION_TIME) {}

protected:
  std::unique_ptr<FilterC<ZNTMeasurementC>> parentFilter() const override;
};

}  // namespace ODM
