#include <surveyjob/code_attribute_descriptor.h>
#include <surveyjob/code_attribute_instance.h>
#include <surveyjob/code_descriptor.h>
#include <surveyjob/generic_result.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_attribute_instance.h"

namespace ODM {

DbCodeAttributeDescriptorC::DbCodeAttributeDescriptorC(const wchar_t* name)
    : ObjectHandleC(noObject) {
  hold<CodeAttributeDescriptorC>(*this, name);
}

const wchar_t* DbCodeAttributeDescriptorC::GetAttrDescrName() const {
  return GetImpl()->getAttrDescrName();
}
void DbCodeAttributeDescriptorC::SetAttrDescrName(const wchar_t* name) {
  GetImpl()->setAttrDescrName(name);
}
DbCodeDescriptorRefC DbCodeAttributeDescriptorC::GetCodeDescriptor() const {
  return copyIn<DbCodeDescriptorRefC>(GetImpl()->getCodeDescriptor());
}
void DbCodeAttributeDescriptorC::SetCodeDescriptor(const DbCodeDescriptorRefC& descriptor) {
  GetImpl()->setCodeDescriptor(valueOf(descriptor));
}
std::uint16_t DbCodeAttributeDescriptorC::GetCodeAttrDescrStatus() const {
  return static_cast<std::uint16_t>(GetImpl()->getCodeAttrDescrStatus());
}
void DbCodeAttributeDescriptorC::ModifyCodeAttrDescrStatus(std::uint16_t set, std::uint16_t clear) {
  GetImpl()->modifyCodeAttrDescrStatus(set, clear);
}

auto DbCodeAttributeDescriptorC::GetValueType() const -> ValueTypeT {
  return GetImpl()->getValueType();
}
auto DbCodeAttributeDescriptorC::GetPhysicalQuantityKind() const -> PhysicalQuantityKindT {
  return GetImpl()->getPhysicalQuantityKind();
}
DbVariantC DbCodeAttributeDescriptorC::GetRangeFrom() const {
  return copyIn<DbVariantC>(GetImpl()->getRangeFrom());
}
void DbCodeAttributeDescriptorC::SetRangeFrom(const DbVariantC& value) {
  GetImpl()->setRangeFrom(valueOf(value));
}
DbVariantC DbCodeAttributeDescriptorC::GetRangeTo() const {
  return copyIn<DbVariantC>(GetImpl()->getRangeTo());
}
void DbCodeAttributeDescriptorC::SetRangeTo(const DbVariantC& value) {
  GetImpl()->setRangeTo(valueOf(value));
}
DbVariantC DbCodeAttributeDescriptorC::GetDefault() const {
  return copyIn<DbVariantC>(GetImpl()->getDefault());
}
void DbCodeAttributeDescriptorC::SetDefault(const DbVariantC& value) {
  GetImpl()->setDefault(valueOf(value));
}
DbVariantC DbCodeAttributeDescriptorC::GetLastUsedValue() const {
  return copyIn<DbVariantC>(GetImpl()->getLastUsedValue());
}
void DbCodeAttributeDescriptorC::SetLastUsedValue(const DbVariantC& value) {
  GetImpl()->setLastUsedValue(valueOf(value));
}

void DbCodeAttributeDescriptorC::ClearChoiceList() { GetImpl()->clearChoiceList(); }
void DbCodeAttributeDescriptorC::Append2ChoiceList(const DbVariantC& value) {
  GetImpl()->append2ChoiceList(valueOf(value));
}
bool DbCodeAttributeDescriptorC::GetFirstChoiceListItem(DbVariantC& value) {
  return GetImpl()->getFirstChoiceListItem(valueOf(value));
}
bool DbCodeAttributeDescriptorC::GetNextChoiceListItem(DbVariantC& value) {
  return GetImpl()->getNextChoiceListItem(valueOf(value));
}

auto DbCodeAttributeDescriptorC::CheckConsistency() const -> ConsistencyCheckResulT {
  return GetImpl()->checkConsistency();
}
DbGenericResultC* DbCodeAttributeDescriptorC::PeekValueContainer() const {
  return heldHandle<DbGenericResultC>(GetImpl()->peekValueContainer().release());
}
DbCodeAttributeInstanceC* DbCodeAttributeDescriptorC::CreateAttributeInstance(bool transient) {
  return createdHandle<DbCodeAttributeInstanceC>(GetImpl()->createAttributeInstance(transient));
}

DbCodeAttributeDescriptorParentFilterC::DbCodeAttributeDescriptorParentFilterC(
    const DbCodeDescriptorRefC& parent) {
  hold<CodeAttributeDescriptorParentFilterC>(*this, valueOf(parent));
}
DbCodeDescriptorRefC DbCodeAttributeDescriptorParentFilterC::GetParent() const {
  return copyIn<DbCodeDescriptorRefC>(GetImpl()->getParent());
}
void DbCodeAttributeDescriptorParentFilterC::SetParent(const DbCodeDescriptorRefC& parent) {
  GetImpl()->setParent(valueOf(parent));
}

SURVEYJOB_FAMILY(CodeAttributeDescriptor)
SURVEYJOB_FILTERS(CodeAttributeDescriptor)
SURVEYJOB_SET(CodeAttributeDescriptor)
SURVEYJOB_KIND(CodeAttributeDescriptorParentFilter)

}  // namespace ODM
