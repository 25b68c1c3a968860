#include "object_layer/catalogue/feature_result.h"

namespace ODM {

FeatureResultC::FeatureResultC(const ObjectIdC& id, const char* roleName,
                               std::uint32_t sequenceNumber, std::unique_ptr<GenericResultC> data,
                               std::uint32_t flag, const d_RefC<FeatureC>& feature,
                               const d_RefC<ApplicationC>& application, double timeStamp)
    : application_(application),
      feature_(feature),
      roleName_(checkedText(roleName, MAX_ROLE_ID_SIZE)),
      sequenceNumber_(sequenceNumber),
      flag_(flag),
      timeStamp_(timeStamp),
      data_(*this, std::move(data)) {
  becomeStored(id);
}

void FeatureResultC::listParts(PartsC& parts) {
  parts.add(feature_, application_, data_);
}

}  // namespace ODM
