#include <surveyjob/feature.h>
#include <surveyjob/feature_relation.h>
#include <surveyjob/generic_result.h>

#include "interface/templates.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_relation.h"

namespace ODM {

DbFeatureRefC DbFeatureRelationC::GetParentFeature() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getParentFeature());
}
void DbFeatureRelationC::SetParentFeature(const DbFeatureRefC& feature) {
  GetImpl()->setParentFeature(valueOf(feature));
}
DbFeatureRefC DbFeatureRelationC::GetChildFeature() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getChildFeature());
}
void DbFeatureRelationC::SetChildFeature(const DbFeatureRefC& feature) {
  GetImpl()->setChildFeature(valueOf(feature));
}
std::uint32_t DbFeatureRelationC::GetChildSequenceNumber() const {
  return GetImpl()->getChildSequenceNumber();
}
void DbFeatureRelationC::SetChildSequenceNumber(std::uint32_t number) {
  GetImpl()->setChildSequenceNumber(number);
}
std::uint32_t DbFeatureRelationC::GetRolesOfChildFlag() const {
  return GetImpl()->getRolesOfChildFlag();
}
void DbFeatureRelationC::ModifyRolesOfChildFlag(std::uint32_t set, std::uint32_t clear) {
  GetImpl()->modifyRolesOfChildFlag(set, clear);
}

DbGenericResultC* DbFeatureRelationC::GetGenericResult(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericResult(resultType));
}
const DbGenericResultC* DbFeatureRelationC::PeekGenericResult() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericResult());
}
void DbFeatureRelationC::SetGenericResult(DbGenericResultC* result) {
  FeatureRelationC& relation = *GetImpl();
  if (result) {
    relation.setGenericResult(&valueOf(*result));
  }
}

// ---- The relations of one feature

DbFeatureRelationParentFilterC::DbFeatureRelationParentFilterC(const DbFeatureRefC& feature,
                                                               bool useParentRelation) {
  hold<FeatureRelationParentFilterC>(*this, valueOf(feature), useParentRelation);
}
DbFeatureRefC DbFeatureRelationParentFilterC::GetParent() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getParent());
}
void DbFeatureRelationParentFilterC::SetParent(const DbFeatureRefC& feature) {
  GetImpl()->setParent(valueOf(feature));
}
bool DbFeatureRelationParentFilterC::GetUseParentRelation() const {
  return GetImpl()->getUseParentRelation();
}
void DbFeatureRelationParentFilterC::SetUseParentRelation(bool useParentRelation) {
  GetImpl()->setUseParentRelation(useParentRelation);
}

bool DbFeatureRelationSetC::GetUseParentRelation() const {
  return implOf<FeatureRelationSetC>(*this)->getUseParentRelation();
}

SURVEYJOB_FAMILY(FeatureRelation)
SURVEYJOB_FILTERS(FeatureRelation)
SURVEYJOB_SET(FeatureRelation)
SURVEYJOB_KIND(FeatureRelationParentFilter)

}  // namespace ODM
