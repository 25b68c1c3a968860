// An instrument that took part in a job.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

// Pairs the data of an instrument with its group; each can be replaced without touching the other.
class InstrumentInfoC : public PersistentC<InstrumentInfoC> {
public:
  using InstrumentGroupKindT = PositionC::InstrumentGroupKindT;

  InstrumentInfoC() = default;
  /// From storage.
  InstrumentInfoC(const ObjectIdC& id, const InstrumentInfoDataC& data, InstrumentGroupKindT group);

  // Refers to the object's own data, so a later setInstrumentInfoData() shows through it.
  const InstrumentInfoDataC& getInstrumentInfoData() const { return data_; }
  void setInstrumentInfoData(const InstrumentInfoDataC& data) { set(data_, data); }
  InstrumentGroupKindT getInstrumentGroup() const { return group_; }
  void setInstrumentGroup(InstrumentGroupKindT group) { set(group_, group); }

private:
  InstrumentInfoDataC data_;
  // Stays 0 until a group is set.
  InstrumentGroupKindT group_ = 0;
};

}  // namespace ODM
