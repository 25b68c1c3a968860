#include "object_layer/catalogue/code_attribute_instance.h"

#include "object_layer/catalogue/code_attribute_descriptor.h"

namespace ODM {

CodeAttributeInstanceC::CodeAttributeInstanceC(ObjectIdC const& id,
                                               d_RefC<CodeAttributeDescriptorC> const& descriptor,
                                               d_RefC<CodeInstanceC> const& codeInstance,
                                               VariantC const& value)
    : descriptor_(descriptor), codeInstance_(codeInstance), value_(value) {
  becomeStored(id);
}

CodeAttributeInstanceC::~CodeAttributeInstanceC() = default;

CodeAttributeInstanceC::ComplianceCheckResultT
CodeAttributeInstanceC::checkComplianceWithDescriptor() const {
  using Types = CodeAttributeInstanceTypes;
  using Descriptor = CodeAttributeDescriptorC;
  if (value_.getValueType() == VariantTypes::VT_Undefined) {
    return Types::CC_Compliant;
  }
  Descriptor const* const descriptor = descriptor_.ptr();
  if (descriptor == nullptr ||
      descriptor->checkConsistency() != CodeAttributeDescriptorTypes::CC_Consistent) {
    return Types::CC_No_Descriptor;
  }
  if (value_.getValueType() != descriptor->getValueType()) {
    return Types::CC_Other_Value_Type;
  }
  if (value_.getPhysicalQuantity() != descriptor->getPhysicalQuantityKind()) {
    return Types::CC_Other_Quantity;
  }
  const std::uint32_t status = descriptor->getCodeAttrDescrStatus();
  if ((status & Descriptor::rangeUsed) == 0 || (status & Descriptor::choiceListUsed) != 0) {
    return Types::CC_Compliant;
  }
  switch (value_.getValueType()) {
    case VariantTypes::VT_WString:
    case VariantTypes::VT_ASCIIString:
    case VariantTypes::VT_TechPointRef:
    case VariantTypes::VT_VectorRef:
      return Types::CC_Compliant;  // has no range
    default:
      return descriptor->getRangeFrom() <= value_ && value_ <= descriptor->getRangeTo()
                 ? Types::CC_Compliant
                 : Types::CC_Out_Of_Range;
  }
}

void CodeAttributeInstanceC::listParts(PartsC& parts) {
  parts.add(descriptor_, codeInstance_, value_);
}

bool CodeAttributeInstanceParentFilterC::meets_condition(
    CodeAttributeInstanceC const* instance) const {
  return requiredObject(instance).getCodeInstance().getObjectId() == parent_.getObjectId();
}

bool CodeAttributeInstanceSetC::FindByCodeAttributeDescriptor(
    d_IteratorC<CodeAttributeInstanceC>& iterator,
    d_RefC<CodeAttributeDescriptorC> const& descriptor) {
  for (iterator.reset(); iterator.not_done(); iterator.advance()) {
    CodeAttributeInstanceC const* const instance = iterator.get_element().ptr();
    if (instance != nullptr &&
        instance->getCodeAttributeDescriptor().getObjectId() == descriptor.getObjectId()) {
      return true;
    }
  }
  return false;
}

std::unique_ptr<FilterC<CodeAttributeInstanceC>> CodeAttributeInstanceSetC::parentFilter() const {
  return std::make_unique<CodeAttributeInstanceParentFilterC>(
      d_RefC<CodeInstanceC>(d_Ref_AnyC(getOwner())));
}

}  // namespace ODM
