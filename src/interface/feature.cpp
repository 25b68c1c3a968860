#include <surveyjob/application.h>
#include <surveyjob/code_descriptor.h>
#include <surveyjob/code_group.h>
#include <surveyjob/code_instance.h>
#include <surveyjob/feature.h>
#include <surveyjob/feature_relation.h>
#include <surveyjob/generic_result.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/catalogue/feature_filters.h"
#include "object_layer/catalogue/feature_relation.h"
#include "object_layer/survey/application.h"

namespace ODM {

const wchar_t* DbFeatureC::GetFeatureId() const { return GetImpl()->getFeatureId(); }
void DbFeatureC::SetFeatureId(const wchar_t* id) { GetImpl()->setFeatureId(id); }
DbApplicationRefC DbFeatureC::GetCreatorApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getCreatorApplication());
}
void DbFeatureC::SetCreatorApplication(const DbApplicationRefC& application) {
  GetImpl()->setCreatorApplication(valueOf(application));
}
double DbFeatureC::GetCreationTime() const { return GetImpl()->getCreationTime(); }
void DbFeatureC::SetCreationTime(double time) { GetImpl()->setCreationTime(time); }
double DbFeatureC::GetModificationTime() const { return GetImpl()->getModificationTime(); }
void DbFeatureC::SetModificationTime(double time) { GetImpl()->setModificationTime(time); }
std::uint8_t DbFeatureC::GetFeatureType() const { return GetImpl()->getFeatureType(); }
void DbFeatureC::SetFeatureType(std::uint8_t type) { GetImpl()->setFeatureType(type); }
auto DbFeatureC::GetStoredPointKind() const -> StoredPointKindT {
  return GetImpl()->getStoredPointKind();
}
void DbFeatureC::SetStoredPointKind(StoredPointKindT kind) { GetImpl()->setStoredPointKind(kind); }
std::uint32_t DbFeatureC::GetStatus() const { return GetImpl()->getStatus(); }
void DbFeatureC::ModifyStatus(std::uint32_t set, std::uint32_t clear) {
  GetImpl()->modifyStatus(set, clear);
}
SDI::DisplayAttributesC DbFeatureC::GetDisplayAttributes() const {
  return copyIn<SDI::DisplayAttributesC>(GetImpl()->getDisplayAttributes());
}
void DbFeatureC::SetDisplayAttributes(const SDI::DisplayAttributesC& attributes) {
  GetImpl()->setDisplayAttributes(valueOf(attributes));
}

auto DbFeatureC::GetGeometry() const -> GeometryPtrC { return GetImpl()->getGeometry(); }
void DbFeatureC::SetGeometry(const GeometryPtrC& geometry) { GetImpl()->setGeometry(geometry); }
auto DbFeatureC::GetGeometryType() const -> GeometryTypeT { return GetImpl()->getGeometryType(); }
void DbFeatureC::SetGeometryType(GeometryTypeT type) { GetImpl()->setGeometryType(type); }
std::uint32_t DbFeatureC::GetClosestGeometryPart() const {
  return GetImpl()->getClosestGeometryPart();
}

DbGenericResultC* DbFeatureC::GetGenericResult(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericResult(resultType));
}
const DbGenericResultC* DbFeatureC::PeekGenericResult() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericResult());
}
void DbFeatureC::SetGenericResult(DbGenericResultC* result) {
  GetImpl()->setGenericResult(valueOrNull(result));
}

const DbCodeInstanceSetC* DbFeatureC::GetCodeInstanceSet() const {
  return ownHandle<DbCodeInstanceSetC>(&GetImpl()->getCodeInstanceSet());
}
const DbFeatureRelationSetC* DbFeatureC::GetChildrenFeatureRelationSet() const {
  return ownHandle<DbFeatureRelationSetC>(&GetImpl()->getChildrenFeatureRelationSet());
}
const DbFeatureRelationSetC* DbFeatureC::GetParentFeatureRelationSet() const {
  return ownHandle<DbFeatureRelationSetC>(&GetImpl()->getParentFeatureRelationSet());
}

// ---- Filters

DbFeatureStatusFilterC::DbFeatureStatusFilterC(std::uint32_t positiveMask,
                                               std::uint32_t negativeMask) {
  hold<FeatureStatusFilterC>(*this, positiveMask, negativeMask);
}
std::uint32_t DbFeatureStatusFilterC::GetPositiveMask() const {
  return GetImpl()->getPositiveMask();
}
void DbFeatureStatusFilterC::SetPositiveMask(std::uint32_t mask) {
  GetImpl()->setPositiveMask(mask);
}
std::uint32_t DbFeatureStatusFilterC::GetNegativeMask() const {
  return GetImpl()->getNegativeMask();
}
void DbFeatureStatusFilterC::SetNegativeMask(std::uint32_t mask) {
  GetImpl()->setNegativeMask(mask);
}

DbFeatureGeometryTypeFilterC::DbFeatureGeometryTypeFilterC(std::uint32_t mask, bool exclusion) {
  hold<FeatureGeometryTypeFilterC>(*this, mask, exclusion);
}
std::uint32_t DbFeatureGeometryTypeFilterC::GetGeometryFilterType() const {
  return GetImpl()->getGeometryType();
}
void DbFeatureGeometryTypeFilterC::SetGeometryFilterType(std::uint32_t mask) {
  GetImpl()->setGeometryType(mask);
}
bool DbFeatureGeometryTypeFilterC::GetExclusionMode() const {
  return GetImpl()->getExclusionMode();
}
void DbFeatureGeometryTypeFilterC::SetExclusionMode(bool exclusion) {
  GetImpl()->setExclusionMode(exclusion);
}

DbFeatureTypeFilterC::DbFeatureTypeFilterC() { hold<FeatureTypeFilterC>(*this); }
DbFeatureTypeFilterC::DbFeatureTypeFilterC(std::uint32_t type, bool exclusion) {
  hold<FeatureTypeFilterC>(*this, type, exclusion);
}
void DbFeatureTypeFilterC::AppendFeatureType(std::uint32_t type) {
  GetImpl()->appendFeatureType(type);
}
int DbFeatureTypeFilterC::GetCount() const { return static_cast<int>(GetImpl()->getCount()); }
std::uint32_t DbFeatureTypeFilterC::GetFeatureTypeAt(int index) const {
  return GetImpl()->getFeatureTypeAt(static_cast<std::uint32_t>(index));
}
void DbFeatureTypeFilterC::ClearFeatureTypes() { GetImpl()->clearFeatureTypes(); }
bool DbFeatureTypeFilterC::GetExclusionMode() const { return GetImpl()->getExclusionMode(); }
void DbFeatureTypeFilterC::SetExclusionMode(bool exclusion) {
  GetImpl()->setExclusionMode(exclusion);
}

DbFeatureRectangleFilterC::DbFeatureRectangleFilterC() { hold<FeatureRectangleFilterC>(*this); }
DbFeatureRectangleFilterC::DbFeatureRectangleFilterC(const SDI::RectangleC& rectangle) {
  hold<FeatureRectangleFilterC>(*this, valueOf(rectangle));
}
SDI::RectangleC DbFeatureRectangleFilterC::GetRectangle() const {
  return copyIn<SDI::RectangleC>(GetImpl()->getRectangle());
}
void DbFeatureRectangleFilterC::SetRectangle(const SDI::RectangleC& rectangle) {
  GetImpl()->setRectangle(valueOf(rectangle));
}
auto DbFeatureRectangleFilterC::CheckConsistency() const -> CheckResultT {
  return GetImpl()->checkConsistency();
}

DbFeatureCodeGroupFilterC::DbFeatureCodeGroupFilterC() { hold<FeatureCodeGroupFilterC>(*this); }
DbFeatureCodeGroupFilterC::DbFeatureCodeGroupFilterC(const DbCodeGroupRefC& group) {
  hold<FeatureCodeGroupFilterC>(*this, valueOf(group));
}
void DbFeatureCodeGroupFilterC::AppendCodeGroup(const DbCodeGroupRefC& group) {
  GetImpl()->appendCodeGroup(valueOf(group));
}
int DbFeatureCodeGroupFilterC::GetCount() const { return static_cast<int>(GetImpl()->getCount()); }
DbCodeGroupRefC DbFeatureCodeGroupFilterC::GetCodeGroupAt(int index) const {
  return copyIn<DbCodeGroupRefC>(GetImpl()->getCodeGroupAt(static_cast<std::uint32_t>(index)));
}
void DbFeatureCodeGroupFilterC::ClearCodeGroups() { GetImpl()->clearCodeGroups(); }

DbFeatureCodeDescriptorFilterC::DbFeatureCodeDescriptorFilterC() {
  hold<FeatureCodeDescriptorFilterC>(*this);
}
DbFeatureCodeDescriptorFilterC::DbFeatureCodeDescriptorFilterC(
    const DbCodeDescriptorRefC& descriptor) {
  hold<FeatureCodeDescriptorFilterC>(*this, valueOf(descriptor));
}
void DbFeatureCodeDescriptorFilterC::AppendCodeDescriptor(const DbCodeDescriptorRefC& descriptor) {
  GetImpl()->appendCodeDescriptor(valueOf(descriptor));
}
int DbFeatureCodeDescriptorFilterC::GetCount() const {
  return static_cast<int>(GetImpl()->getCount());
}
DbCodeDescriptorRefC DbFeatureCodeDescriptorFilterC::GetCodeDescriptorAt(int index) const {
  return copyIn<DbCodeDescriptorRefC>(
      GetImpl()->getCodeDescriptorAt(static_cast<std::uint32_t>(index)));
}
void DbFeatureCodeDescriptorFilterC::ClearCodeDescriptors() { GetImpl()->clearCodeDescriptors(); }

DbFeatureDistanceSortFilterC::DbFeatureDistanceSortFilterC()
    : DbFeatureDistanceSortFilterC(SDI::CoordinateReferenceSystemC(), SDI::CoordinatePointC()) {}
DbFeatureDistanceSortFilterC::DbFeatureDistanceSortFilterC(
    const SDI::CoordinateReferenceSystemC& system, const SDI::CoordinatePointC& point) {
  hold<FeatureDistanceSortFilterC>(*this, valueOf(system), valueOf(point));
}
// There is never a filter behind the handle: all that these do is to say so.
SDI::CoordinateReferenceSystemC DbFeatureDistanceSortFilterC::GetCRS() const {
  GetImpl();
  return {};
}
void DbFeatureDistanceSortFilterC::SetCRS(const SDI::CoordinateReferenceSystemC&) { GetImpl(); }
SDI::CoordinatePointC DbFeatureDistanceSortFilterC::GetReferencePoint() const {
  GetImpl();
  return {};
}
void DbFeatureDistanceSortFilterC::SetReferencePoint(const SDI::CoordinatePointC&) { GetImpl(); }
auto DbFeatureDistanceSortFilterC::CheckConsistency() const -> CheckResultT {
  GetImpl();
  return CR_No_Position;
}

DbFeatureApplicationFilterC::DbFeatureApplicationFilterC() {
  hold<FeatureApplicationFilterC>(*this);
}
DbFeatureApplicationFilterC::DbFeatureApplicationFilterC(const DbApplicationRefC& application) {
  hold<FeatureApplicationFilterC>(*this, valueOf(application));
}
DbApplicationRefC DbFeatureApplicationFilterC::GetApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getApplication());
}
void DbFeatureApplicationFilterC::SetApplication(const DbApplicationRefC& application) {
  GetImpl()->setApplication(valueOf(application));
}
bool DbFeatureApplicationFilterC::Meets_condition(const DbFeatureC* feature) const {
  const FeatureApplicationFilterC& filter = *GetImpl();
  return feature && filter.meets_condition(&std::as_const(valueOf(*feature)));
}

SURVEYJOB_FAMILY(Feature)
SURVEYJOB_FILTERS(Feature)
SURVEYJOB_KIND(FeatureStatusFilter)
SURVEYJOB_KIND(FeatureGeometryTypeFilter)
SURVEYJOB_KIND(FeatureTypeFilter)
SURVEYJOB_KIND(FeatureRectangleFilter)
SURVEYJOB_KIND(FeatureCodeGroupFilter)
SURVEYJOB_KIND(FeatureCodeDescriptorFilter)
SURVEYJOB_KIND(FeatureDistanceSortFilter)
SURVEYJOB_KIND(FeatureApplicationFilter)

}  // namespace ODM
