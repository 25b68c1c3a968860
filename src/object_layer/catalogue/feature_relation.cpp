#include "object_layer/catalogue/feature_relation.h"

namespace ODM {

FeatureRelationC::FeatureRelationC(const ObjectIdC& id, const d_RefC<FeatureC>& parent,
                                   const d_RefC<FeatureC>& child, std::uint32_t childSequenceNumber,
                                   std::unique_ptr<GenericResultC> genericResult,
                                   std::uint32_t rolesOfChild)
    : parent_(parent),
      child_(child),
      childSequenceNumber_(childSequenceNumber),
      genericResult_(*this, std::move(genericResult)),
      rolesOfChild_(rolesOfChild) {
  becomeStored(id);
}

void FeatureRelationC::listParts(PartsC& parts) {
  parts.add(parent_, child_, genericResult_);
}

bool FeatureRelationParentFilterC::meets_condition(const FeatureRelationC* relation) const {
  const d_RefC<FeatureC>& feature = useParentRelation_ ? requiredObject(relation).getParentFeature()
                                                       : requiredObject(relation).getChildFeature();
  return feature == feature_;
}

std::unique_ptr<FilterC<FeatureRelationC>> FeatureRelationSetC::parentFilter() const {
  return std::make_unique<FeatureRelationParentFilterC>(d_RefC<FeatureC>(d_Ref_AnyC(getOwner())),
                                                        useParentRelation_);
}

}  // namespace ODM
