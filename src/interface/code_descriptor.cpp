#include <surveyjob/code_attribute_descriptor.h>
#include <surveyjob/code_descriptor.h>
#include <surveyjob/code_group.h>
#include <surveyjob/code_instance.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_instance.h"

namespace ODM {

DbCodeDescriptorC::DbCodeDescriptorC(const wchar_t* codeId) : ObjectHandleC(noObject) {
  hold<CodeDescriptorC>(*this, codeId);
}

const wchar_t* DbCodeDescriptorC::GetCodeId() const { return GetImpl()->getCodeId(); }
void DbCodeDescriptorC::SetCodeId(const wchar_t* id) { GetImpl()->setCodeId(id); }
auto DbCodeDescriptorC::GetIntendedUse() const -> IntendedUseKindT {
  return GetImpl()->getIntendedUse();
}
void DbCodeDescriptorC::SetIntendedUse(IntendedUseKindT use) { GetImpl()->setIntendedUse(use); }
const wchar_t* DbCodeDescriptorC::GetDescription() const { return GetImpl()->getDescription(); }
void DbCodeDescriptorC::SetDescription(const wchar_t* description) {
  GetImpl()->setDescription(description);
}
DbCodeGroupRefC DbCodeDescriptorC::GetCodeGroup() const {
  return copyIn<DbCodeGroupRefC>(GetImpl()->getCodeGroup());
}
void DbCodeDescriptorC::SetCodeGroup(const DbCodeGroupRefC& group) {
  GetImpl()->setCodeGroup(valueOf(group));
}
std::uint32_t DbCodeDescriptorC::GetShortCut() const { return GetImpl()->getShortCut(); }
void DbCodeDescriptorC::SetShortCut(std::uint32_t shortCut) { GetImpl()->setShortCut(shortCut); }
const wchar_t* DbCodeDescriptorC::GetWcharShortCut() const { return GetImpl()->getWcharShortCut(); }
void DbCodeDescriptorC::SetWcharShortCut(const wchar_t* text) { GetImpl()->setWcharShortCut(text); }
double DbCodeDescriptorC::GetLastModificationTime() const {
  return GetImpl()->getLastModificationTime();
}
void DbCodeDescriptorC::SetLastModificationTime(double time) {
  GetImpl()->setLastModificationTime(time);
}
double DbCodeDescriptorC::GetLastUsageTime() const { return GetImpl()->getLastUsageTime(); }
void DbCodeDescriptorC::SetLastUsageTime(double time) { GetImpl()->setLastUsageTime(time); }
SDI::DisplayAttributesC DbCodeDescriptorC::GetDisplayAttributes() const {
  return copyIn<SDI::DisplayAttributesC>(GetImpl()->getDisplayAttributes());
}
void DbCodeDescriptorC::SetDisplayAttributes(const SDI::DisplayAttributesC& attributes) {
  GetImpl()->setDisplayAttributes(valueOf(attributes));
}
std::uint16_t DbCodeDescriptorC::GetStatus() const { return GetImpl()->getStatus(); }
void DbCodeDescriptorC::ModifyStatus(std::uint16_t set, std::uint16_t clear) {
  GetImpl()->modifyStatus(set, clear);
}
std::uint16_t DbCodeDescriptorC::GetStringableFlag() const {
  return GetImpl()->getStringableFlag();
}
void DbCodeDescriptorC::SetStringableFlag(std::uint16_t flag) {
  GetImpl()->setStringableFlag(flag);
}
DbCodeInstanceC* DbCodeDescriptorC::CreateCodeInstance(bool transient) {
  return createdHandle<DbCodeInstanceC>(GetImpl()->createCodeInstance(transient));
}
const DbCodeAttributeDescriptorSetC* DbCodeDescriptorC::GetCodeAttributeDescriptorSet() const {
  return ownHandle<DbCodeAttributeDescriptorSetC>(&GetImpl()->getCodeAttributeDescriptorSet());
}

// ---- Filters

DbCodeDescrGroupFilterC::DbCodeDescrGroupFilterC() { hold<CodeDescrGroupFilterC>(*this); }
DbCodeDescrGroupFilterC::DbCodeDescrGroupFilterC(const DbCodeGroupRefC& group, bool exclusion) {
  hold<CodeDescrGroupFilterC>(*this, valueOf(group), exclusion);
}
void DbCodeDescrGroupFilterC::AppendCodeGroup(const DbCodeGroupRefC& group) {
  GetImpl()->appendCodeGroup(valueOf(group));
}
int DbCodeDescrGroupFilterC::GetCount() const { return static_cast<int>(GetImpl()->getCount()); }
DbCodeGroupRefC DbCodeDescrGroupFilterC::GetCodeGroupAt(int index) const {
  return copyIn<DbCodeGroupRefC>(GetImpl()->getCodeGroupAt(static_cast<std::uint32_t>(index)));
}
void DbCodeDescrGroupFilterC::ClearCodeGroups() { GetImpl()->clearCodeGroups(); }
bool DbCodeDescrGroupFilterC::GetExclusionMode() const { return GetImpl()->getExclusionMode(); }
void DbCodeDescrGroupFilterC::SetExclusionMode(bool exclusion) {
  GetImpl()->setExclusionMode(exclusion);
}

DbCodeDescrIntendedUseFilterC::DbCodeDescrIntendedUseFilterC(std::uint32_t intendedUse,
                                                             bool exclusion) {
  hold<CodeDescrIntendedUseFilterC>(*this, intendedUse, exclusion);
}
std::uint32_t DbCodeDescrIntendedUseFilterC::GetIntendedUse() const {
  return GetImpl()->getIntendedUse();
}
void DbCodeDescrIntendedUseFilterC::SetIntendedUse(std::uint32_t intendedUse) {
  GetImpl()->setIntendedUse(intendedUse);
}
bool DbCodeDescrIntendedUseFilterC::GetExclusionMode() const {
  return GetImpl()->getExclusionMode();
}
void DbCodeDescrIntendedUseFilterC::SetExclusionMode(bool exclusion) {
  GetImpl()->setExclusionMode(exclusion);
}

SURVEYJOB_FAMILY(CodeDescriptor)
SURVEYJOB_FILTERS(CodeDescriptor)
SURVEYJOB_KIND(CodeDescrGroupFilter)
SURVEYJOB_KIND(CodeDescrIntendedUseFilter)

}  // namespace ODM
