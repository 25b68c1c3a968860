#include <surveyjob/abstract_point.h>
#include <surveyjob/code_attribute_instance.h>
#include <surveyjob/code_descriptor.h>
#include <surveyjob/code_instance.h>
#include <surveyjob/feature.h>
#include <surveyjob/free_code.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_attribute_instance.h"
#include "object_layer/catalogue/code_instance.h"

namespace ODM {

DbCodeDescriptorRefC DbCodeInstanceC::GetDescriptor() const {
  return copyIn<DbCodeDescriptorRefC>(GetImpl()->getDescriptor());
}
void DbCodeInstanceC::SetDescriptor(const DbCodeDescriptorRefC& descriptor) {
  GetImpl()->setDescriptor(valueOf(descriptor));
}
DbRefAnyC DbCodeInstanceC::GetOwner() const { return copyIn<DbRefAnyC>(GetImpl()->getOwner()); }
auto DbCodeInstanceC::GetOwnerType() const -> CodeOwnerTypeT { return GetImpl()->getOwnerType(); }
void DbCodeInstanceC::SetOwner(const DbAbstractPointRefC& point) {
  GetImpl()->setOwner(valueOf(point));
}
void DbCodeInstanceC::SetOwner(const DbFreeCodeRefC& freeCode) {
  GetImpl()->setOwner(valueOf(freeCode));
}
void DbCodeInstanceC::SetOwner(const DbFeatureRefC& feature) {
  GetImpl()->setOwner(valueOf(feature));
}
void DbCodeInstanceC::SetOwner(const DbRefAnyC& owner, CodeOwnerTypeT type) {
  GetImpl()->setOwner(valueOf(owner), type);
}
std::uint8_t DbCodeInstanceC::GetCodeInstStatus() const {
  return static_cast<std::uint8_t>(GetImpl()->getCodeInstStatus());
}
void DbCodeInstanceC::ModifyCodeInstStatus(std::uint8_t set, std::uint8_t clear) {
  GetImpl()->modifyCodeInstStatus(set, clear);
}
double DbCodeInstanceC::GetLastEditTime() const { return GetImpl()->getLastEditTime(); }
void DbCodeInstanceC::SetLastEditTime(double time) { GetImpl()->setLastEditTime(time); }
const DbCodeAttributeInstanceSetC* DbCodeInstanceC::GetCodeAttributeInstanceSet() const {
  return ownHandle<DbCodeAttributeInstanceSetC>(&GetImpl()->getCodeAttributeInstanceSet());
}

DbCodeInstParentFilterC::DbCodeInstParentFilterC(const DbRefAnyC& parent, CodeOwnerTypeT type) {
  hold<CodeInstParentFilterC>(*this, valueOf(parent), type);
}
DbRefAnyC DbCodeInstParentFilterC::GetParentReference() const {
  return copyIn<DbRefAnyC>(GetImpl()->getParentReference());
}
auto DbCodeInstParentFilterC::GetParentType() const -> CodeOwnerTypeT {
  return GetImpl()->getParentType();
}
void DbCodeInstParentFilterC::SetParent(const DbAbstractPointRefC& point) {
  GetImpl()->setParent(valueOf(point));
}
void DbCodeInstParentFilterC::SetParent(const DbFreeCodeRefC& freeCode) {
  GetImpl()->setParent(valueOf(freeCode));
}
void DbCodeInstParentFilterC::SetParent(const DbFeatureRefC& feature) {
  GetImpl()->setParent(valueOf(feature));
}
void DbCodeInstParentFilterC::SetParent(const DbRefAnyC& parent, CodeOwnerTypeT type) {
  GetImpl()->setParent(valueOf(parent), type);
}

SURVEYJOB_FAMILY(CodeInstance)
SURVEYJOB_FILTERS(CodeInstance)
SURVEYJOB_SET(CodeInstance)
SURVEYJOB_KIND(CodeInstParentFilter)

}  // namespace ODM
