// The atmospheric and geometric corrections that apply to distances of a total station.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class ZNTCorrectionC : public PersistentC<ZNTCorrectionC> {
public:
  ZNTCorrectionC() = default;
  /// From storage.
  ZNTCorrectionC(const ObjectIdC& id, const ZNTCorrectionDataC& data, double modificationTime);

  const ZNTCorrectionDataC& getZNTCorrectionData() const { return data_; }
  void setZNTCorrectionData(const ZNTCorrectionDataC& data) { set(data_, data); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }

private:
  ZNTCorrectionDataC data_;
  double modificationTime_ = 0;
};

}  // namespace ODM
