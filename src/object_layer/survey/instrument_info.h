// An instrument that took part in a job.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class InstrumentInfoC : public PersistentC<InstrumentInfoC> {
public:
  using InstrumentGroupKindT = PositionC::InstrumentGroupKindT;

  InstrumentInfoC() = default;
  // From storage.
  InstrumentInfoC(ObjectIdC const& id, InstrumentInfoDataC const& data, InstrumentGroupKindT group);
  InstrumentInfoC(InstrumentInfoC const&) = default;
  InstrumentInfoC& operator=(InstrumentInfoC const&) = default;
  ~InstrumentInfoC() override;

  InstrumentInfoDataC const& getInstrumentInfoData() const { return data_; }
  void setInstrumentInfoData(InstrumentInfoDataC const& data) { set(data_, data); }
  InstrumentGroupKindT getInstrumentGroup() const { return group_; }
  void setInstrumentGroup(InstrumentGroupKindT group) { set(group_, group); }

private:
  InstrumentInfoDataC data_;
  InstrumentGroupKindT group_ = 0;
};

}  // namespace ODM
