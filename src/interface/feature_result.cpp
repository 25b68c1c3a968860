#include <surveyjob/application.h>
#include <surveyjob/feature.h>
#include <surveyjob/feature_result.h>
#include <surveyjob/generic_result.h>

#include "interface/templates.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/survey/application.h"

namespace ODM {

const char* DbFeatureResultC::GetRoleName() const { return GetImpl()->getRoleName(); }
void DbFeatureResultC::SetRoleName(const char* name) { GetImpl()->setRoleName(name); }
double DbFeatureResultC::GetTimeStamp() const { return GetImpl()->getTimeStamp(); }
void DbFeatureResultC::SetTimeStamp(double time) { GetImpl()->setTimeStamp(time); }
std::uint32_t DbFeatureResultC::GetSequenceNumber() const { return GetImpl()->getSequenceNumber(); }
void DbFeatureResultC::SetSequenceNumber(std::uint32_t number) {
  GetImpl()->setSequenceNumber(number);
}
DbFeatureRefC DbFeatureResultC::GetFeature() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getFeature());
}
void DbFeatureResultC::SetFeature(const DbFeatureRefC& feature) {
  GetImpl()->setFeature(valueOf(feature));
}
DbApplicationRefC DbFeatureResultC::GetApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getApplication());
}
void DbFeatureResultC::SetApplication(const DbApplicationRefC& application) {
  GetImpl()->setApplication(valueOf(application));
}
std::uint16_t DbFeatureResultC::GetFeatureResultFlag() const {
  return static_cast<std::uint16_t>(GetImpl()->getFeatureResultFlag());
}
void DbFeatureResultC::ModifyFeatureResultFlag(std::uint16_t set, std::uint16_t clear) {
  GetImpl()->modifyFeatureResultFlag(set, clear);
}

DbGenericResultC* DbFeatureResultC::GetGenericFeatureResData(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericFeatureResData(resultType));
}
const DbGenericResultC* DbFeatureResultC::PeekGenericFeatureResData() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericFeatureResData());
}
void DbFeatureResultC::SetGenericFeatureResData(DbGenericResultC* result) {
  FeatureResultC& owner = *GetImpl();
  if (result) {
    owner.setGenericFeatureResData(&valueOf(*result));
  }
}

// ---- Filters

DbFeatureResultRolenameFilterC::DbFeatureResultRolenameFilterC(const char* name) {
  hold<FeatureResRolenameFilterC>(*this, name);
}
const char* DbFeatureResultRolenameFilterC::GetRolename() const { return GetImpl()->getRolename(); }
void DbFeatureResultRolenameFilterC::SetRoleName(const char* name) { GetImpl()->setRoleName(name); }

DbFeatureResultStatusFilterC::DbFeatureResultStatusFilterC(std::uint16_t positiveMask,
                                                           std::uint16_t negativeMask) {
  hold<FeatureResStatusFilterC>(*this, positiveMask, negativeMask);
}
std::uint16_t DbFeatureResultStatusFilterC::GetPositiveMask() const {
  return static_cast<std::uint16_t>(GetImpl()->getPositiveMask());
}
void DbFeatureResultStatusFilterC::SetPositiveMask(std::uint16_t mask) {
  GetImpl()->setPositiveMask(mask);
}
std::uint16_t DbFeatureResultStatusFilterC::GetNegativeMask() const {
  return static_cast<std::uint16_t>(GetImpl()->getNegativeMask());
}
void DbFeatureResultStatusFilterC::SetNegativeMask(std::uint16_t mask) {
  GetImpl()->setNegativeMask(mask);
}

DbFeatureResultParentFilterC::DbFeatureResultParentFilterC(const DbApplicationRefC& application) {
  hold<FeatureResParentFilterC>(*this, valueOf(application));
}
DbApplicationRefC DbFeatureResultParentFilterC::GetParent() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getParent());
}
void DbFeatureResultParentFilterC::SetParent(const DbApplicationRefC& application) {
  GetImpl()->setParent(valueOf(application));
}

SURVEYJOB_FAMILY(FeatureResult)
SURVEYJOB_FILTERS(FeatureResult)
SURVEYJOB_SET(FeatureResult)
SURVEYJOB_KIND(FeatureResultRolenameFilter)
SURVEYJOB_KIND(FeatureResultStatusFilter)
SURVEYJOB_KIND(FeatureResultParentFilter)

}  // namespace ODM
