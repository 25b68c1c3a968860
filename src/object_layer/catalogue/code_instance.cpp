#include "object_layer/catalogue/code_instance.h"

#include "object_layer/catalogue/code_attribute_instance.h"

namespace ODM {

CodeInstanceC::CodeInstanceC(ObjectIdC const& id, d_RefC<CodeDescriptorC> const& descriptor,
                             d_Ref_AnyC const& owner, CodeOwnerTypeT ownerType,
                             std::uint32_t status, double lastEditTime)
    : descriptor_(descriptor),
      owner_(owner),
      ownerType_(ownerType),
      status_(status),
      lastEditTime_(lastEditTime) {
  becomeStored(id);
}

CodeInstanceC::~CodeInstanceC() = default;

void CodeInstanceC::setOwner(d_RefC<AbstractPointC> const& owner) {
  setOwner(owner, CodeInstanceTypes::OT_Abstract_Point);
}

void CodeInstanceC::setOwner(d_RefC<FreeCodeC> const& owner) {
  setOwner(owner, CodeInstanceTypes::OT_Free_Code);
}

void CodeInstanceC::setOwner(d_RefC<FeatureC> const& owner) {
  setOwner(owner, CodeInstanceTypes::OT_Feature);
}

void CodeInstanceC::setOwner(d_Ref_AnyC const& owner, CodeOwnerTypeT type) {
  setReference(owner_, owner);
  ownerType_ = type;
}

CodeAttributeInstanceSetC const& CodeInstanceC::getCodeAttributeInstanceSet() const {
  return attributeInstances_.get(this);
}

void CodeInstanceC::listParts(PartsC& parts) {
  parts.add(descriptor_, owner_);
}

bool CodeInstParentFilterC::meets_condition(CodeInstanceC const* instance) const {
  return requiredObject(instance).getOwnerType() == parentType_ &&
         instance->getOwner().getObjectId().getUniqueId() == parent_.getObjectId().getUniqueId();
}

void CodeInstParentFilterC::setParent(d_RefC<AbstractPointC> const& parent) {
  setParent(parent, CodeInstanceTypes::OT_Abstract_Point);
}

void CodeInstParentFilterC::setParent(d_RefC<FreeCodeC> const& parent) {
  setParent(parent, CodeInstanceTypes::OT_Free_Code);
}

void CodeInstParentFilterC::setParent(d_RefC<FeatureC> const& parent) {
  setParent(parent, CodeInstanceTypes::OT_Feature);
}

void CodeInstParentFilterC::setParent(d_Ref_AnyC const& parent, CodeOwnerTypeT type) {
  parent_ = parent;
  parentType_ = type;
}

std::unique_ptr<FilterC<CodeInstanceC>> CodeInstanceSetC::parentFilter() const {
  return std::make_unique<CodeInstParentFilterC>(d_Ref_AnyC(getOwner()), ownerType_);
}

}  // namespace ODM
