#include "object_layer/catalogue/code_instance.h"

#include "object_layer/catalogue/code_attribute_instance.h"

namespace ODM {

CodeInstanceC::CodeInstanceC(const ObjectIdC& id, const d_RefC<CodeDescriptorC>& descriptor,
                             const d_Ref_AnyC& owner, CodeOwnerTypeT ownerType,
                             std::uint32_t status, double lastEditTime)
    : descriptor_(descriptor),
      owner_(owner),
      ownerType_(ownerType),
      status_(status),
      lastEditTime_(lastEditTime) {
  becomeStored(id);
}

void CodeInstanceC::setOwner(const d_RefC<AbstractPointC>& owner) {
  setOwner(owner, CodeInstanceTypes::OT_Abstract_Point);
}

void CodeInstanceC::setOwner(const d_RefC<FreeCodeC>& owner) {
  setOwner(owner, CodeInstanceTypes::OT_Free_Code);
}

void CodeInstanceC::setOwner(const d_RefC<FeatureC>& owner) {
  setOwner(owner, CodeInstanceTypes::OT_Feature);
}

void CodeInstanceC::setOwner(const d_Ref_AnyC& owner, CodeOwnerTypeT type) {
  setReference(owner_, owner);
  ownerType_ = type;
}

const CodeAttributeInstanceSetC& CodeInstanceC::getCodeAttributeInstanceSet() const {
  return attributeInstances_.get(this);
}

void CodeInstanceC::listParts(PartsC& parts) {
  parts.add(descriptor_, owner_);
}

bool CodeInstParentFilterC::meets_condition(const CodeInstanceC* instance) const {
  return requiredObject(instance).getOwnerType() == parentType_ &&
         instance->getOwner().hasNumberOf(parent_);
}

void CodeInstParentFilterC::setParent(const d_RefC<AbstractPointC>& parent) {
  setParent(parent, CodeInstanceTypes::OT_Abstract_Point);
}

void CodeInstParentFilterC::setParent(const d_RefC<FreeCodeC>& parent) {
  setParent(parent, CodeInstanceTypes::OT_Free_Code);
}

void CodeInstParentFilterC::setParent(const d_RefC<FeatureC>& parent) {
  setParent(parent, CodeInstanceTypes::OT_Feature);
}

void CodeInstParentFilterC::setParent(const d_Ref_AnyC& parent, CodeOwnerTypeT type) {
  parent_ = parent;
  parentType_ = type;
}

std::unique_ptr<FilterC<CodeInstanceC>> CodeInstanceSetC::parentFilter() const {
  return std::make_unique<CodeInstParentFilterC>(d_Ref_AnyC(getOwner()), ownerType_);
}

}  // namespace ODM
