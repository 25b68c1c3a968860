// A total station set up over, or beside, a point.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class ZNTInstrumentSetupC : public PersistentC<ZNTInstrumentSetupC> {
public:
  ZNTInstrumentSetupC() = default;
  // From storage.
  ZNTInstrumentSetupC(ObjectIdC const& id, ZNTSetupDataC const& data, double modificationTime,
                      d_RefC<TechnicalPointC> const& station,
                      d_RefC<TechnicalPointC> const& sourceStation,
                      d_RefC<TechnicalPointC> const& backSide,
                      d_RefC<InstrumentInfoC> const& instrument);
  ZNTInstrumentSetupC(ZNTInstrumentSetupC const&) = default;
  ZNTInstrumentSetupC& operator=(ZNTInstrumentSetupC const&) = default;
  ~ZNTInstrumentSetupC() override;

  ZNTSetupDataC const& getZNTSetupData() const { return data_; }
  void setZNTSetupData(ZNTSetupDataC const& data) { set(data_, data); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  d_RefC<TechnicalPointC> const& getStationTechPoint() const { return station_; }
  void setStationTechPoint(d_RefC<TechnicalPointC> const& p) { setReference(station_, p); }
  d_RefC<TechnicalPointC> const& getSourceStationTechPoint() const { return sourceStation_; }
  void setSourceStationTechPoint(d_RefC<TechnicalPointC> const& p) {
    setReference(sourceStation_, p);
  }
  d_RefC<TechnicalPointC> const& getBackSideTechPoint() const { return backSide_; }
  void setBackSideTechPoint(d_RefC<TechnicalPointC> const& p) { setReference(backSide_, p); }
  d_RefC<InstrumentInfoC> const& getInstrumentInfo() const { return instrument_; }
  void setInstrumentInfo(d_RefC<InstrumentInfoC> const& i) { setReference(instrument_, i); }

  void listParts(PartsC& parts) override;

private:
  ZNTSetupDataC data_;
  double modificationTime_ = 0;
  d_RefC<TechnicalPointC> station_;
  d_RefC<TechnicalPointC> sourceStation_;
  d_RefC<TechnicalPointC> backSide_;
  d_RefC<InstrumentInfoC> instrument_;
};

}  // namespace ODM
