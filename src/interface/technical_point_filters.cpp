/*
 * Builds the public filters for technical points and forwards their settings to implementation
 * objects. A constructor passes the implementation type and its arguments to hold; the other
 * methods then reach that object through GetImpl() and keep nothing themselves. Library types and
 * references are converted by valueOf on the way in and by copyIn on the way out, while texts,
 * numbers and flags pass straight through. No point is tested or sorted here, and range or
 * consistency questions are left to the implementation. Some filters carry one setting, others a
 * list that is appended to, read by index and cleared.
 */
#include <surveyjob/application.h>
#include <surveyjob/code_descriptor.h>
#include <surveyjob/code_group.h>
#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/survey/technical_point_filters.h"

namespace ODM {

// Without arguments, hold gets the implementation type alone, so the starting text and wildcard
// flag are those of TechPointIdFilterC's own default constructor.
DbTechPointIdFilterC::DbTechPointIdFilterC() { hold<TechPointIdFilterC>(*this); }
DbTechPointIdFilterC::DbTechPointIdFilterC(const wchar_t* comparison, bool useWildcards) {
  hold<TechPointIdFilterC>(*this, comparison, useWildcards);
}
// Hands on the pointer as the implementation gives it. No caller's buffer is filled, unlike in the
// text getters of the result accessors, so there is no length to observe here.
const wchar_t* DbTechPointIdFilterC::GetComparisonString() const {
  return GetImpl()->getComparisonString();
}
void DbTechPointIdFilterC::SetComparisonString(const wchar_t* text) {
  GetImpl()->setComparisonString(text);
}
bool DbTechPointIdFilterC::GetUseWildcardsFlag() const { return GetImpl()->getUseWildcardsFlag(); }
void DbTechPointIdFilterC::SetUseWildcardsFlag(bool flag) { GetImpl()->setUseWildcardsFlag(flag); }

// Both masks are plain 32-bit numbers, so swapping them compiles without complaint; the positive
// one comes first.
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

// Takes a 32-bit number, where DbTechnicalPointC uses CoordinateClassEnumT for the class of a
// point. The getter returns the same plain number, so no enum conversion happens at this border.
DbTechPointCoordinateClassFilterC::DbTechPointCoordinateClassFilterC(std::uint32_t classes) {
  hold<TechPointCoordinateClassFilterC>(*this, classes);
}
std::uint32_t DbTechPointCoordinateClassFilterC::GetCoordinateClass() const {
  return GetImpl()->getCoordinateClass();
}
void DbTechPointCoordinateClassFilterC::SetCoordinateClass(std::uint32_t classes) {
  GetImpl()->setCoordinateClass(classes);
}

// This filter has no settings in this layer: the choice of implementation type is all that the
// constructor decides.
DbTechPointMainPointFilterC::DbTechPointMainPointFilterC() {
  hold<TechPointMainPointFilterC>(*this);
}

DbTechPointIdRangeFilterC::DbTechPointIdRangeFilterC() { hold<TechPointIdRangeFilterC>(*this); }
// The two ids are passed on in the order given. They aren't compared here, so a start behind the
// end is not reported by this constructor.
DbTechPointIdRangeFilterC::DbTechPointIdRangeFilterC(const wchar_t* start, const wchar_t* end) {
  hold<TechPointIdRangeFilterC>(*this, start, end);
}
const wchar_t* DbTechPointIdRangeFilterC::GetStartPointId() const {
  return GetImpl()->getStartPointId();
}
// Start and end have separate setters. Moving a range takes two calls, and between them the new
// start is paired with the old end.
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
// Three flags of the same type follow each other, in the order height, datum, system. A call with
// (system, true, false, false) ignores just the height kind; a changed order would still compile
// and silently ignore something else.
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
// Passes on the system alone. The three ignore flags have their own setters and have to be set
// separately if they should change along with the system.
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
// Both times are doubles, like the time stamp of DbTechnicalPointC. Start comes first, and the
// order of the values isn't checked here.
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
// valueOf turns the public reference into the form that the implementation's constructor takes,
// the same conversion that SetApplication uses later.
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
// Passes one group to start with; more are added by AppendCodeGroup. There is no setter that
// replaces the list, so a caller that wants other groups clears it and appends them anew.
DbTechPointCodeGroupFilterC::DbTechPointCodeGroupFilterC(const DbCodeGroupRefC& group) {
  hold<TechPointCodeGroupFilterC>(*this, valueOf(group));
}
void DbTechPointCodeGroupFilterC::AppendCodeGroup(const DbCodeGroupRefC& group) {
  GetImpl()->appendCodeGroup(valueOf(group));
}
// The public interface counts in int and the implementation's index is unsigned, hence the casts
// here and in GetCodeGroupAt.
int DbTechPointCodeGroupFilterC::GetCount() const {
  return static_cast<int>(GetImpl()->getCount());
}
// The cast doesn't reject negative values: -1 becomes 4294967295. What happens for an index beyond
// the list is decided by the implementation.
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
// Works like AppendCodeGroup, but on the separate list of this filter; groups and descriptors
// can't be mixed in one filter object.
void DbTechPointCodeDescriptorFilterC::AppendCodeDescriptor(
    const DbCodeDescriptorRefC& descriptor) {
  GetImpl()->appendCodeDescriptor(valueOf(descriptor));
}
int DbTechPointCodeDescriptorFilterC::GetCount() const {
  return static_cast<int>(GetImpl()->getCount());
}
// The index is cast as in GetCodeGroupAt, so a negative one reaches the implementation as a very
// large number.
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
// This filter offers both a single-rectangle pair, SetRectangle and GetRectangle, and a list with
// append, index and count. Both work on the same implementation object.
void DbTechPointRectangleFilterC::SetRectangle(const SDI::RectangleC& rectangle) {
  GetImpl()->setRectangle(valueOf(rectangle));
}
// Returns the implementation's code, unlike the append methods of the code filters, which return
// nothing. A caller has to look at it to learn whether the rectangle was taken.
auto DbTechPointRectangleFilterC::AppendRectangle(const SDI::RectangleC& rectangle) -> ReturnCodeT {
  return GetImpl()->appendRectangle(valueOf(rectangle));
}
// The rectangle is delivered through the pointer and the return value carries the code.
// valueOrNull is used instead of valueOf because the argument is a pointer that may be null. The
// index is already unsigned, so no cast is needed.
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
// The reference point is handed over as a separate argument beside the coordinate system, and each
// has its own setter. Changing the system here doesn't convert the point, so a caller that
// switches systems has to supply a matching point too.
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
// Neither the constructors nor the setters of this class report a result, so this call is how a
// caller asks about the combination of system and point.
auto DbTechPointDistanceSortFilterC::CheckConsistency() const -> CheckResultT {
  return GetImpl()->checkConsistency();
}

DbTechPointInstrumentGroupFilterC::DbTechPointInstrumentGroupFilterC() {
  hold<TechPointInstrumentGroupFilterC>(*this);
}
// One group and the mode are given together; further groups come through AppendInstrumentGroup.
// The mode is a single flag beside the list, not one for each group.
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
// Gives the group as a 32-bit number, although AppendInstrumentGroup takes an
// InstrumentGroupKindT. The index is cast as in the code filters.
std::uint32_t DbTechPointInstrumentGroupFilterC::GetInstrumentGroupAt(int index) const {
  return GetImpl()->getInstrumentGroupAt(static_cast<std::uint32_t>(index));
}
// Makes no call for the exclusion mode; a caller that reuses the filter sets that with
// SetExclusionMode.
void DbTechPointInstrumentGroupFilterC::ClearInstrumentGroups() {
  GetImpl()->clearInstrumentGroups();
}
bool DbTechPointInstrumentGroupFilterC::GetExclusionMode() const {
  return GetImpl()->getExclusionMode();
}
void DbTechPointInstrumentGroupFilterC::SetExclusionMode(bool exclusion) {
  GetImpl()->setExclusionMode(exclusion);
}

// The lines below name the thirteen filters defined above, in the same order and without the Db in
// front and the C at the end.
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
