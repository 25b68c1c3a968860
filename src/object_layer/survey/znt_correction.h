// The atmospheric and geometric corrections that apply to distances of a total station.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class ZNTCorrectionC : public PersistentC<ZNTCorrectionC> {
public:
  ZNTCorrectionC() = default;
  // From storage.
  ZNTCorrectionC(ObjectIdC const& id, ZNTCorrectionDataC const& data, double modificationTime);
  ZNTCorrectionC(ZNTCorrectionC const&) = default;
  ZNTCorrectionC& operator=(ZNTCorrectionC const&) = default;
  ~ZNTCorrectionC() override;

  ZNTCorrectionDataC const& getZNTCorrectionData() const { return data_; }
  void setZNTCorrectionData(ZNTCorrectionDataC const& data) { set(data_, data); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }

private:
  ZNTCorrectionDataC data_;
  double modificationTime_ = 0;
};

}  // namespace ODM
