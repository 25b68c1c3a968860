#include "object_layer/catalogue/feature_relation.h"

namespace ODM {

FeatureRelationC::FeatureRelationC(ObjectIdC const& id, d_RefC<FeatureC> const& parent,
                                   d_RefC<FeatureC> const& child, std::uint32_t childSequenceNumber,
                                   std::unique_ptr<GenericResultC> genericResult,
                                   std::uint32_t rolesOfChild)
    : parent_(parent),
      child_(child),
      childSequenceNumber_(childSequenceNumber),
      genericResult_(*this, std::move(genericResult)),
      rolesOfChild_(rolesOfChild) {
  becomeStored(id);
}

FeatureRelationC::~FeatureRelationC() = default;

void FeatureRelationC::listParts(PartsC& parts) {
  parts.add(parent_, child_, genericResult_);
}

bool FeatureRelationParentFilterC::meets_condition(FeatureRelationC const* relation) const {
  d_RefC<FeatureC> const& feature = useParentRelation_ ? requiredObject(relation).getParentFeature()
                                                       : requiredObject(relation).getChildFeature();
  return feature.getObjectId() == feature_.getObjectId();
}

std::unique_ptr<FilterC<FeatureRelationC>> FeatureRelationSetC::parentFilter() const {
  return std::make_unique<FeatureRelationParentFilterC>(d_RefC<FeatureC>(d_Ref_AnyC(getOwner())),
                                                        useParentRelation_);
}

}  // namespace ODM
