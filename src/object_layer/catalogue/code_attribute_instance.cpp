#include "object_layer/catalogue/code_attribute_instance.h"

#include "object_layer/catalogue/code_attribute_descriptor.h"

namespace ODM {

CodeAttributeInstanceC::CodeAttributeInstanceC(const ObjectIdC& id,
                                               const d_RefC<CodeAttributeDescriptorC>& descriptor,
                                               const d_RefC<CodeInstanceC>& codeInstance,
                                               const VariantC& value)
    : descriptor_(descriptor), codeInstance_(codeInstance), value_(value) {
  becomeStored(id);
  refreshReferenceIds();  // the values may name no database
}

CodeAttributeInstanceC::ComplianceCheckResultT
CodeAttributeInstanceC::checkComplianceWithDescriptor() const {
  using Types = CodeAttributeInstanceTypes;
  using Descriptor = CodeAttributeDescriptorC;
  if (value_.getValueType() == VariantTypes::VT_Undefined) {
    return Types::CC_Compliant;
  }
  const Descriptor* const descriptor = descriptor_.ptr();
  if (!descriptor ||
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
    const CodeAttributeInstanceC* instance) const {
  return requiredObject(instance).getCodeInstance() == getParent();
}

bool CodeAttributeInstanceSetC::FindByCodeAttributeDescriptor(
    d_IteratorC<CodeAttributeInstanceC>& iterator,
    const d_RefC<CodeAttributeDescriptorC>& descriptor) {
  for (iterator.reset(); iterator.not_done(); iterator.advance()) {
    const CodeAttributeInstanceC* const instance = iterator.get_element().ptr();
    if (instance && instance->getCodeAttributeDescriptor() == descriptor) {
      return true;
    }
  }
  return false;
}

}  // namespace ODM
