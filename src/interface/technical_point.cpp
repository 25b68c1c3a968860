#include <surveyjob/abstract_point.h>
#include <surveyjob/application.h>
#include <surveyjob/code_descriptor.h>
#include <surveyjob/code_group.h>
#include <surveyjob/technical_point.h>

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <limits>
#include <string_view>

#include "interface/stored_values.h"
#include "interface/templates.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"

namespace ODM {

DbTechnicalPointC* DbTechnicalPointC::CreateTechnicalPoint(DbDatabaseC* database) {
  return create(database);
}
DbTechnicalPointC* DbTechnicalPointC::CreateTechnicalPoint(DbDatabaseC* database,
                                                           const DbTechnicalPointC* prototype) {
  return create(database, prototype);
}

DbAbstractPointRefC DbTechnicalPointC::GetAbstractPoint() const {
  return copyIn<DbAbstractPointRefC>(GetImpl()->getAbstractPoint());
}
void DbTechnicalPointC::SetAbstractPoint(const DbAbstractPointRefC& point) {
  GetImpl()->setAbstractPoint(valueOf(point));
}
DbApplicationRefC DbTechnicalPointC::GetCreatorApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getCreatorApplication());
}
void DbTechnicalPointC::SetCreatorApplication(const DbApplicationRefC& application) {
  GetImpl()->setCreatorApplication(valueOf(application));
}
SDI::PositionC DbTechnicalPointC::GetPosition() const {
  return copyIn<SDI::PositionC>(GetImpl()->getPosition());
}
void DbTechnicalPointC::SetPosition(const SDI::PositionC& position) {
  GetImpl()->setPosition(valueOf(position));
}
SDI::PositionC::CoordinateClassEnumT DbTechnicalPointC::GetCoordinateClass() const {
  return GetImpl()->getCoordinateClass();
}
void DbTechnicalPointC::SetCoordinateClass(SDI::PositionC::CoordinateClassEnumT coordinateClass) {
  GetImpl()->setCoordinateClass(coordinateClass);
}
double DbTechnicalPointC::GetTimeStamp() const { return GetImpl()->getTimeStamp(); }
void DbTechnicalPointC::SetTimeStamp(double time) { GetImpl()->setTimeStamp(time); }
std::uint32_t DbTechnicalPointC::GetStatus() const { return GetImpl()->getStatus(); }
void DbTechnicalPointC::ModifyStatus(std::uint32_t set, std::uint32_t clear) {
  GetImpl()->modifyStatus(set, clear);
}
std::uint16_t DbTechnicalPointC::GetAveragingStatus() const {
  return static_cast<std::uint16_t>(GetImpl()->getAveragingStatus());
}
void DbTechnicalPointC::ModifyAveragingStatus(std::uint16_t set, std::uint16_t clear) {
  GetImpl()->modifyAveragingStatus(set, clear);
}

DbGenericResultC* DbTechnicalPointC::GetGenericResult(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericResult(resultType));
}
const DbGenericResultC* DbTechnicalPointC::PeekGenericResult() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericResult());
}
void DbTechnicalPointC::SetGenericResult(DbGenericResultC* result) {
  TechnicalPointC& point = *GetImpl();
  if (result) {
    point.setGenericResult(&valueOf(*result));
  }
}

bool DbTechnicalPointC::HasGPSMeasData() const { return GetImpl()->hasGPSMeasData(); }
bool DbTechnicalPointC::GetGPSMeasData(SDI::GPSMeasDataC* data) const {
  return GetImpl()->getGPSMeasData(valueOrNull(data));
}
void DbTechnicalPointC::SetGPSMeasData(const SDI::GPSMeasDataC& data) {
  GetImpl()->setGPSMeasData(valueOf(data));
}
bool DbTechnicalPointC::IsEqual(const DbTechnicalPointC& other, bool compareReferences) const {
  return GetImpl()->isEqual(valueOf(other), compareReferences);
}

// ---- Annotations

namespace {

constexpr std::uint32_t mostAnnotations = 20;
using AnnotationT = WStringC<128>;

constexpr std::string_view keyBeginning = "_an";

struct AnnotationKey {
  explicit AnnotationKey(std::uint32_t index) {
    std::snprintf(text, sizeof text, DbTechnicalPointGenResultAccessorC::c_szKEY_ANNOTATION, index);
  }
  char text[17];
};

}  // namespace

const char* const DbTechnicalPointGenResultAccessorC::c_szACCESSOR_NAME = "TPGenRes";
const char* const DbTechnicalPointGenResultAccessorC::c_szKEY_ANNOTATION = "_an%u";

DbTechnicalPointGenResultAccessorC::~DbTechnicalPointGenResultAccessorC() = default;
const char* DbTechnicalPointGenResultAccessorC::GetAccessorName() const {
  return c_szACCESSOR_NAME;
}
auto DbTechnicalPointGenResultAccessorC::SetPointAnnotation(std::uint32_t index,
                                                            const wchar_t* text,
                                                            AnnotationKindT kind) -> ReturnCodeT {
  if (index >= mostAnnotations) {
    return RC_Out_Of_Range;
  }
  if (text && AnnotationT::wstrlen(text) > 128) {
    return RC_Too_Long;
  }
  VariantC annotation(VariantC::VT_WString, text, VariantC::wholeText);
  annotation.setPhysicalQuantity(kind);
  stored::resultOf(*this).setVariantIntern(AnnotationKey(index).text, annotation);
  return RC_OK;
}
auto DbTechnicalPointGenResultAccessorC::GetPointAnnotation(std::uint32_t index, wchar_t* buffer,
                                                            AnnotationKindT* kind) const
    -> ReturnCodeT {
  if (index >= mostAnnotations) {
    return RC_Out_Of_Range;
  }
  if (!buffer) {
    return RC_Null_Pointer;
  }
  VariantC annotation;
  if (!stored::resultOf(*this).getVariant(AnnotationKey(index).text, annotation)) {
    return RC_No_Annotation;
  }
  wstrcpy(buffer, AnnotationT(annotation.getWStringVal()).wcstr());
  if (kind) {
    *kind = static_cast<AnnotationKindT>(annotation.getPhysicalQuantity());
  }
  return RC_OK;
}
std::uint32_t DbTechnicalPointGenResultAccessorC::GetNumOfPointAnnotations(
    std::uint32_t* highest) const {
  std::uint32_t count = 0;
  std::uint32_t last = 0;
  for (const auto& [key, value] : stored::resultOf(*this).getPairs()) {
    if (!key.starts_with(keyBeginning)) {
      continue;
    }
    std::uint32_t index = 0;
    const std::from_chars_result read =
        std::from_chars(key.data() + keyBeginning.size(), key.data() + key.size(), index);
    if (read.ec == std::errc::invalid_argument) {
      continue;
    }
    if (read.ec == std::errc::result_out_of_range) {
      index = std::numeric_limits<std::uint32_t>::max();
    }
    ++count;
    last = std::max(last, index);
  }
  if (highest) {
    *highest = last;
  }
  return count;
}

// ---- Filters

DbTechPointIdFilterC::DbTechPointIdFilterC() { hold<TechPointIdFilterC>(*this); }
DbTechPointIdFilterC::DbTechPointIdFilterC(const wchar_t* comparison, bool useWildcards) {
  hold<TechPointIdFilterC>(*this, comparison, useWildcards);
}
const wchar_t* DbTechPointIdFilterC::GetComparisonString() const {
  return GetImpl()->getComparisonString();
}
void DbTechPointIdFilterC::SetComparisonString(const wchar_t* text) {
  GetImpl()->setComparisonString(text);
}
bool DbTechPointIdFilterC::GetUseWildcardsFlag() const { return GetImpl()->getUseWildcardsFlag(); }
void DbTechPointIdFilterC::SetUseWildcardsFlag(bool flag) { GetImpl()->setUseWildcardsFlag(flag); }

DbTechPointStatusFilterC::DbTechPointStatusFilterC(std::uint32_t positiveMask,
                                                   std::uint32_t negativeMask) {
  hold<TechPointStatusFilterC>(*this, positiveMask, negativeMask);
}
std::uint32_t DbTechPointStatusFilterC::GetPositiveMask() const {
  return GetImpl()->getPositiveMask();
}
void DbTechPointStatusFilterC::SetPositiveMask(std::uint32_t mask) {
  GetImpl()->setPositiveMask(mask);
}
std::uint32_t DbTechPointStatusFilterC::GetNegativeMask() const {
  return GetImpl()->getNegativeMask();
}
void DbTechPointStatusFilterC::SetNegativeMask(std::uint32_t mask) {
  GetImpl()->setNegativeMask(mask);
}

DbTechPointCoordinateClassFilterC::DbTechPointCoordinateClassFilterC(std::uint32_t classes) {
  hold<TechPointCoordinateClassFilterC>(*this, classes);
}
std::uint32_t DbTechPointCoordinateClassFilterC::GetCoordinateClass() const {
  return GetImpl()->getCoordinateClass();
}
void DbTechPointCoordinateClassFilterC::SetCoordinateClass(std::uint32_t classes) {
  GetImpl()->setCoordinateClass(classes);
}

DbTechPointMainPointFilterC::DbTechPointMainPointFilterC() {
  hold<TechPointMainPointFilterC>(*this);
}

DbTechPointIdRangeFilterC::DbTechPointIdRangeFilterC() { hold<TechPointIdRangeFilterC>(*this); }
DbTechPointIdRangeFilterC::DbTechPointIdRangeFilterC(const wchar_t* start, const wchar_t* end) {
  hold<TechPointIdRangeFilterC>(*this, start, end);
}
const wchar_t* DbTechPointIdRangeFilterC::GetStartPointId() const {
  return GetImpl()->getStartPointId();
}
void DbTechPointIdRangeFilterC::SetStartPointId(const wchar_t* id) {
  GetImpl()->setStartPointId(id);
}
const wchar_t* DbTechPointIdRangeFilterC::GetEndPointId() const {
  return GetImpl()->getEndPointId();
}
void DbTechPointIdRangeFilterC::SetEndPointId(const wchar_t* id) { GetImpl()->setEndPointId(id); }

DbTechPointCoordinateSystemFilterC::DbTechPointCoordinateSystemFilterC() {
  hold<TechPointCoordinateSystemFilterC>(*this);
}
DbTechPointCoordinateSystemFilterC::DbTechPointCoordinateSystemFilterC(
    const SDI::CoordinateReferenceSystemC& system, bool ignoreHeightKind, bool ignoreDatumKind,
    bool ignoreSystemKind) {
  hold<TechPointCoordinateSystemFilterC>(*this, valueOf(system), ignoreHeightKind, ignoreDatumKind,
                                         ignoreSystemKind);
}
SDI::CoordinateReferenceSystemC DbTechPointCoordinateSystemFilterC::GetCoordinateReferenceSystem()
    const {
  return copyIn<SDI::CoordinateReferenceSystemC>(GetImpl()->getCoordinateReferenceSystem());
}
void DbTechPointCoordinateSystemFilterC::SetCoordinateReferenceSystem(
    const SDI::CoordinateReferenceSystemC& system) {
  GetImpl()->setCoordinateReferenceSystem(valueOf(system));
}
bool DbTechPointCoordinateSystemFilterC::GetIgnoreHeightKindFlag() const {
  return GetImpl()->getIgnoreHeightKindFlag();
}
void DbTechPointCoordinateSystemFilterC::SetIgnoreHeightKindFlag(bool flag) {
  GetImpl()->setIgnoreHeightKindFlag(flag);
}
bool DbTechPointCoordinateSystemFilterC::GetIgnoreDatumKindFlag() const {
  return GetImpl()->getIgnoreDatumKindFlag();
}
void DbTechPointCoordinateSystemFilterC::SetIgnoreDatumKindFlag(bool flag) {
  GetImpl()->setIgnoreDatumKindFlag(flag);
}
bool DbTechPointCoordinateSystemFilterC::GetIgnoreSystemKindFlag() const {
  return GetImpl()->getIgnoreSystemKindFlag();
}
void DbTechPointCoordinateSystemFilterC::SetIgnoreSystemKindFlag(bool flag) {
  GetImpl()->setIgnoreSystemKindFlag(flag);
}

DbTechPointTimeRangeFilterC::DbTechPointTimeRangeFilterC() {
  hold<TechPointTimeRangeFilterC>(*this);
}
DbTechPointTimeRangeFilterC::DbTechPointTimeRangeFilterC(double start, double end) {
  hold<TechPointTimeRangeFilterC>(*this, start, end);
}
double DbTechPointTimeRangeFilterC::GetStartDateTime() const {
  return GetImpl()->getStartDateTime();
}
void DbTechPointTimeRangeFilterC::SetStartDateTime(double time) {
  GetImpl()->setStartDateTime(time);
}
double DbTechPointTimeRangeFilterC::GetEndDateTime() const { return GetImpl()->getEndDateTime(); }
void DbTechPointTimeRangeFilterC::SetEndDateTime(double time) { GetImpl()->setEndDateTime(time); }

DbTechPointApplicationFilterC::DbTechPointApplicationFilterC() {
  hold<TechPointApplicationFilterC>(*this);
}
DbTechPointApplicationFilterC::DbTechPointApplicationFilterC(const DbApplicationRefC& application) {
  hold<TechPointApplicationFilterC>(*this, valueOf(application));
}
DbApplicationRefC DbTechPointApplicationFilterC::GetApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getApplication());
}
void DbTechPointApplicationFilterC::SetApplication(const DbApplicationRefC& application) {
  GetImpl()->setApplication(valueOf(application));
}

DbTechPointCodeGroupFilterC::DbTechPointCodeGroupFilterC() {
  hold<TechPointCodeGroupFilterC>(*this);
}
DbTechPointCodeGroupFilterC::DbTechPointCodeGroupFilterC(const DbCodeGroupRefC& group) {
  hold<TechPointCodeGroupFilterC>(*this, valueOf(group));
}
void DbTechPointCodeGroupFilterC::AppendCodeGroup(const DbCodeGroupRefC& group) {
  GetImpl()->appendCodeGroup(valueOf(group));
}
int DbTechPointCodeGroupFilterC::GetCount() const {
  return static_cast<int>(GetImpl()->getCount());
}
DbCodeGroupRefC DbTechPointCodeGroupFilterC::GetCodeGroupAt(int index) const {
  return copyIn<DbCodeGroupRefC>(GetImpl()->getCodeGroupAt(static_cast<std::uint32_t>(index)));
}
void DbTechPointCodeGroupFilterC::ClearCodeGroups() { GetImpl()->clearCodeGroups(); }

DbTechPointCodeDescriptorFilterC::DbTechPointCodeDescriptorFilterC() {
  hold<TechPointCodeDescriptorFilterC>(*this);
}
DbTechPointCodeDescriptorFilterC::DbTechPointCodeDescriptorFilterC(
    const DbCodeDescriptorRefC& descriptor) {
  hold<TechPointCodeDescriptorFilterC>(*this, valueOf(descriptor));
}
void DbTechPointCodeDescriptorFilterC::AppendCodeDescriptor(
    const DbCodeDescriptorRefC& descriptor) {
  GetImpl()->appendCodeDescriptor(valueOf(descriptor));
}
int DbTechPointCodeDescriptorFilterC::GetCount() const {
  return static_cast<int>(GetImpl()->getCount());
}
DbCodeDescriptorRefC DbTechPointCodeDescriptorFilterC::GetCodeDescriptorAt(int index) const {
  return copyIn<DbCodeDescriptorRefC>(
      GetImpl()->getCodeDescriptorAt(static_cast<std::uint32_t>(index)));
}
void DbTechPointCodeDescriptorFilterC::ClearCodeDescriptors() { GetImpl()->clearCodeDescriptors(); }

DbTechPointRectangleFilterC::DbTechPointRectangleFilterC() {
  hold<TechPointRectangleFilterC>(*this);
}
DbTechPointRectangleFilterC::DbTechPointRectangleFilterC(const SDI::RectangleC& rectangle) {
  hold<TechPointRectangleFilterC>(*this, valueOf(rectangle));
}
SDI::RectangleC DbTechPointRectangleFilterC::GetRectangle() const {
  return copyIn<SDI::RectangleC>(GetImpl()->getRectangle());
}
void DbTechPointRectangleFilterC::SetRectangle(const SDI::RectangleC& rectangle) {
  GetImpl()->setRectangle(valueOf(rectangle));
}
auto DbTechPointRectangleFilterC::AppendRectangle(const SDI::RectangleC& rectangle) -> ReturnCodeT {
  return GetImpl()->appendRectangle(valueOf(rectangle));
}
auto DbTechPointRectangleFilterC::GetRectangleAt(std::uint32_t index,
                                                 SDI::RectangleC* rectangle) const -> ReturnCodeT {
  return GetImpl()->getRectangleAt(index, valueOrNull(rectangle));
}
std::uint32_t DbTechPointRectangleFilterC::GetNumOfRectangles() const {
  return GetImpl()->getNumOfRectangles();
}
void DbTechPointRectangleFilterC::ClearRectangles() { GetImpl()->clearRectangles(); }
auto DbTechPointRectangleFilterC::CheckConsistency() const -> CheckResultT {
  return GetImpl()->checkConsistency();
}

DbTechPointDistanceSortFilterC::DbTechPointDistanceSortFilterC() {
  hold<TechPointDistanceSortFilterC>(*this);
}
DbTechPointDistanceSortFilterC::DbTechPointDistanceSortFilterC(
    const SDI::CoordinateReferenceSystemC& system, const SDI::CoordinatePointC& point) {
  hold<TechPointDistanceSortFilterC>(*this, valueOf(system), valueOf(point));
}
SDI::CoordinateReferenceSystemC DbTechPointDistanceSortFilterC::GetCRS() const {
  return copyIn<SDI::CoordinateReferenceSystemC>(GetImpl()->getCRS());
}
void DbTechPointDistanceSortFilterC::SetCRS(const SDI::CoordinateReferenceSystemC& system) {
  GetImpl()->setCRS(valueOf(system));
}
SDI::CoordinatePointC DbTechPointDistanceSortFilterC::GetReferencePoint() const {
  return copyIn<SDI::CoordinatePointC>(GetImpl()->getReferencePoint());
}
void DbTechPointDistanceSortFilterC::SetReferencePoint(const SDI::CoordinatePointC& point) {
  GetImpl()->setReferencePoint(valueOf(point));
}
auto DbTechPointDistanceSortFilterC::CheckConsistency() const -> CheckResultT {
  return GetImpl()->checkConsistency();
}

DbTechPointInstrumentGroupFilterC::DbTechPointInstrumentGroupFilterC() {
  hold<TechPointInstrumentGroupFilterC>(*this);
}
DbTechPointInstrumentGroupFilterC::DbTechPointInstrumentGroupFilterC(InstrumentGroupKindT group,
                                                                     bool exclusion) {
  hold<TechPointInstrumentGroupFilterC>(*this, group, exclusion);
}
void DbTechPointInstrumentGroupFilterC::AppendInstrumentGroup(InstrumentGroupKindT group) {
  GetImpl()->appendInstrumentGroup(group);
}
int DbTechPointInstrumentGroupFilterC::GetCount() const {
  return static_cast<int>(GetImpl()->getCount());
}
std::uint32_t DbTechPointInstrumentGroupFilterC::GetInstrumentGroupAt(int index) const {
  return GetImpl()->getInstrumentGroupAt(static_cast<std::uint32_t>(index));
}
void DbTechPointInstrumentGroupFilterC::ClearInstrumentGroups() {
  GetImpl()->clearInstrumentGroups();
}
bool DbTechPointInstrumentGroupFilterC::GetExclusionMode() const {
  return GetImpl()->getExclusionMode();
}
void DbTechPointInstrumentGroupFilterC::SetExclusionMode(bool exclusion) {
  GetImpl()->setExclusionMode(exclusion);
}

SURVEYJOB_FAMILY(TechnicalPoint)
SURVEYJOB_FILTERS(TechnicalPoint)
SURVEYJOB_KIND(TechPointIdFilter)
SURVEYJOB_KIND(TechPointStatusFilter)
SURVEYJOB_KIND(TechPointCoordinateClassFilter)
SURVEYJOB_KIND(TechPointMainPointFilter)
SURVEYJOB_KIND(TechPointIdRangeFilter)
SURVEYJOB_KIND(TechPointCoordinateSystemFilter)
SURVEYJOB_KIND(TechPointTimeRangeFilter)
SURVEYJOB_KIND(TechPointApplicationFilter)
SURVEYJOB_KIND(TechPointCodeGroupFilter)
SURVEYJOB_KIND(TechPointCodeDescriptorFilter)
SURVEYJOB_KIND(TechPointRectangleFilter)
SURVEYJOB_KIND(TechPointDistanceSortFilter)
SURVEYJOB_KIND(TechPointInstrumentGroupFilter)

}  // namespace ODM
