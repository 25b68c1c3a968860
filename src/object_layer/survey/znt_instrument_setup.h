// A total station set up over, or beside, a point.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

// Combines the setup values, kept as one block, with references to three technical points and the
// instrument. Each part is set on its own, and no setter checks it against the others.
class ZNTInstrumentSetupC : public PersistentC<ZNTInstrumentSetupC> {
public:
  ZNTInstrumentSetupC() = default;
  /// From storage.
  ZNTInstrumentSetupC(const ObjectIdC& id, const ZNTSetupDataC& data, double modificationTime,
                      const d_RefC<TechnicalPointC>& station,
                      const d_RefC<TechnicalPointC>& sourceStation,
                      const d_RefC<TechnicalPointC>& backSide,
                      const d_RefC<InstrumentInfoC>& instrument);

  const ZNTSetupDataC& getZNTSetupData() const { return data_; }
  // Doesn't touch the modification time; a caller who wants the change dated also calls
  // setModificationTime.
  void setZNTSetupData(const ZNTSetupDataC& data) { set(data_, data); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  const d_RefC<TechnicalPointC>& getStationTechPoint() const { return station_; }
  void setStationTechPoint(const d_RefC<TechnicalPointC>& p) { setReference(station_, p); }
  const d_RefC<TechnicalPointC>& getSourceStationTechPoint() const { return sourceStation_; }
  // Independent of the station: setting one leaves the other, so a setup can hold two different
  // points or the same one twice.
  void setSourceStationTechPoint(const d_RefC<TechnicalPointC>& p) {
    setReference(sourceStation_, p);
  }
  const d_RefC<TechnicalPointC>& getBackSideTechPoint() const { return backSide_; }
  void setBackSideTechPoint(const d_RefC<TechnicalPointC>& p) { setReference(backSide_, p); }
  const d_RefC<InstrumentInfoC>& getInstrumentInfo() const { return instrument_; }
  void setInstrumentInfo(const d_RefC<InstrumentInfoC>& i) { setReference(instrument_, i); }

  void listParts(PartsC& parts) override;

private:
  ZNTSetupDataC data_;
  // Stays 0 until it is set or read from storage; nothing here takes the time from a clock.
  double modificationTime_ = 0;
  // These references start out null in a new setup.
  d_RefC<TechnicalPointC> station_;
  d_RefC<TechnicalPointC> sourceStation_;
  d_RefC<TechnicalPointC> backSide_;
  d_RefC<InstrumentInfoC> instrument_;
};

}  // namespace ODM
