/*
 * Forwards the properties of a technical point to its implementation and, in a second class, keeps
 * numbered text annotations in an attached generic result. An annotation is one variant under
 * "_an" and its number, with the text as its value and the kind in its physical quantity, so both
 * are stored and found together. Writing and reading check the number against a limit, whereas
 * counting walks through the pairs of the result and picks the keys by their beginning.
 */
#include <surveyjob/abstract_point.h>
#include <surveyjob/application.h>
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

namespace ODM {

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
// A null result is ignored and the point keeps the one it has, so this call can't be used to
// remove a result.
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

// Valid numbers are 0 to 19; 20 already gives RC_Out_Of_Range.
constexpr std::uint32_t mostAnnotations = 20;
using AnnotationT = WStringC<128>;

// Has to match the start of c_szKEY_ANNOTATION, or counting no longer finds what
// SetPointAnnotation writes.
constexpr std::string_view keyBeginning = "_an";

struct AnnotationKey {
  explicit AnnotationKey(std::uint32_t index) {
    std::snprintf(text, sizeof text, DbTechnicalPointGenResultAccessorC::c_szKEY_ANNOTATION, index);
  }
  // Large enough for any 32-bit number: "_an", ten digits and the terminating null take 14
  // characters.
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
  // Exactly 128 characters are still accepted. A null text skips the length check and is handed to
  // the variant as null.
  if (text && AnnotationT::wstrlen(text) > 128) {
    return RC_Too_Long;
  }
  VariantC annotation(VariantC::VT_WString, text, VariantC::wholeText);
  annotation.setPhysicalQuantity(kind);
  stored::resultOf(*this).setVariantIntern(AnnotationKey(index).text, annotation);
  return RC_OK;
}
// The buffer needs room for 128 characters and the terminating null. Unless RC_OK is returned,
// buffer and kind are left untouched. The kind is optional and may be null.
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
// The count and the highest number differ where there are gaps: "_an0" and "_an5" give 2 and 5.
// The highest is 0 both without annotations and with only number 0, so the count is needed to tell
// these apart.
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
    // Keys such as "_an" or "_anchor" have no digit after the beginning and aren't counted.
    if (read.ec == std::errc::invalid_argument) {
      continue;
    }
    // from_chars leaves index at 0 when the number is too large, so the maximum is put in to make
    // such a key rank highest.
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

SURVEYJOB_FAMILY(TechnicalPoint)

}  // namespace ODM
