#include <surveyjob/code_attribute_descriptor.h>
#include <surveyjob/code_attribute_instance.h>
#include <surveyjob/code_instance.h>
#include <surveyjob/generic_result.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_attribute_instance.h"

namespace ODM {

DbCodeAttributeDescriptorRefC DbCodeAttributeInstanceC::GetCodeAttributeDescriptor() const {
  return copyIn<DbCodeAttributeDescriptorRefC>(GetImpl()->getCodeAttributeDescriptor());
}
void DbCodeAttributeInstanceC::SetCodeAttributeDescriptor(
    const DbCodeAttributeDescriptorRefC& descriptor) {
  GetImpl()->setCodeAttributeDescriptor(valueOf(descriptor));
}
DbCodeInstanceRefC DbCodeAttributeInstanceC::GetCodeInstance() const {
  return copyIn<DbCodeInstanceRefC>(GetImpl()->getCodeInstance());
}
void DbCodeAttributeInstanceC::SetCodeInstance(const DbCodeInstanceRefC& instance) {
  GetImpl()->setCodeInstance(valueOf(instance));
}
DbVariantC DbCodeAttributeInstanceC::GetAttributeValue() const {
  return copyIn<DbVariantC>(GetImpl()->getAttributeValue());
}
void DbCodeAttributeInstanceC::SetAttributeValue(const DbVariantC& value) {
  GetImpl()->setAttributeValue(valueOf(value));
}
auto DbCodeAttributeInstanceC::CheckComplianceWithDescriptor() const -> ComplianceCheckResultT {
  return GetImpl()->checkComplianceWithDescriptor();
}

DbCodeAttributeInstanceParentFilterC::DbCodeAttributeInstanceParentFilterC(
    const DbCodeInstanceRefC& parent) {
  hold<CodeAttributeInstanceParentFilterC>(*this, valueOf(parent));
}
DbCodeInstanceRefC DbCodeAttributeInstanceParentFilterC::GetParent() const {
  return copyIn<DbCodeInstanceRefC>(GetImpl()->getParent());
}
void DbCodeAttributeInstanceParentFilterC::SetParent(const DbCodeInstanceRefC& parent) {
  GetImpl()->setParent(valueOf(parent));
}

bool DbCodeAttributeInstanceSetC::FindByCodeAttributeDescriptor(
    DbCodeAttributeInstanceIteratorC& iterator, const DbCodeAttributeDescriptorRefC& descriptor) {
  return CodeAttributeInstanceSetC::FindByCodeAttributeDescriptor(valueOf(iterator),
                                                                  valueOf(descriptor));
}

SURVEYJOB_FAMILY(CodeAttributeInstance)
SURVEYJOB_FILTERS(CodeAttributeInstance)
SURVEYJOB_SET(CodeAttributeInstance)
SURVEYJOB_KIND(CodeAttributeInstanceParentFilter)

}  // namespace ODM
