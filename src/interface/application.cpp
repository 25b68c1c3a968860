/*
 * Passes the public calls on applications, their filters and the iterator over an application's
 * items to the objects that do the work. The constructors create such an object with hold, and the
 * methods reach it through GetImpl(). Arguments that are handles are turned into the objects
 * behind them by valueOf or valueOrNull; results go back through copyIn as references or through
 * ownHandle as pointers to handles. SelectAllRelatedItems joins two of the types: the application
 * fills the iterator it is given, and the caller then reads the items from that iterator. No state
 * is kept here besides the objects behind the handles.
 */
#include <surveyjob/application.h>
#include <surveyjob/feature_result.h>
#include <surveyjob/free_code.h>
#include <surveyjob/generic_result.h>
#include <surveyjob/instrument_info.h>
#include <surveyjob/point_result.h>
#include <surveyjob/znt_calibration.h>
#include <surveyjob/znt_correction.h>
#include <surveyjob/znt_instrument_setup.h>
#include <surveyjob/znt_measurement.h>

#include "interface/templates.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/survey/all_iterator.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

// The base is built with noObject because the ApplicationC is supplied by hold in the body. The
// other constructor does the same with an id in front.
DbApplicationC::DbApplicationC(ApplDomainKindT domainKind, std::uint32_t type)
    : ObjectHandleC(noObject) {
  hold<ApplicationC>(*this, domainKind, type);
}
DbApplicationC::DbApplicationC(const wchar_t* id, ApplDomainKindT domainKind, std::uint32_t type)
    : ObjectHandleC(noObject) {
  hold<ApplicationC>(*this, id, domainKind, type);
}

const wchar_t* DbApplicationC::GetApplId() const { return GetImpl()->getApplId(); }
void DbApplicationC::SetApplId(const wchar_t* id) { GetImpl()->setApplId(id); }
std::uint32_t DbApplicationC::GetVersion() const { return GetImpl()->getVersion(); }
void DbApplicationC::SetVersion(std::uint32_t version) { GetImpl()->setVersion(version); }
// The trailing return type lets ApplDomainKindT be found in the scope of the class, without naming
// the class again.
auto DbApplicationC::GetApplDomainKind() const -> ApplDomainKindT {
  return GetImpl()->getApplDomainKind();
}
void DbApplicationC::SetApplDomainKind(ApplDomainKindT kind) { GetImpl()->setApplDomainKind(kind); }
std::uint32_t DbApplicationC::GetApplType() const { return GetImpl()->getApplType(); }
void DbApplicationC::SetApplType(std::uint32_t type) { GetImpl()->setApplType(type); }
std::uint32_t DbApplicationC::GetApplInfoFlag() const { return GetImpl()->getApplInfoFlag(); }
// Both masks have the same type, so the compiler does not notice when they are exchanged. The
// order here and in the call is set, then clear.
void DbApplicationC::ModifyApplInfoFlag(std::uint32_t set, std::uint32_t clear) {
  GetImpl()->modifyApplInfoFlag(set, clear);
}
std::uint32_t DbApplicationC::GetLinkedObjectStatus() const {
  return GetImpl()->getLinkedObjectStatus();
}
void DbApplicationC::ModifyLinkedObjectStatus(std::uint32_t set, std::uint32_t clear) {
  GetImpl()->modifyLinkedObjectStatus(set, clear);
}
double DbApplicationC::GetCreationTime() const { return GetImpl()->getCreationTime(); }
void DbApplicationC::SetCreationTime(double time) { GetImpl()->setCreationTime(time); }
double DbApplicationC::GetModificationTime() const { return GetImpl()->getModificationTime(); }
void DbApplicationC::SetModificationTime(double time) { GetImpl()->setModificationTime(time); }
// References are returned by value through copyIn, while the setter below hands the object layer
// the value inside the reference.
DbInstrumentInfoRefC DbApplicationC::GetInstrumentInfo() const {
  return copyIn<DbInstrumentInfoRefC>(GetImpl()->getInstrumentInfo());
}
void DbApplicationC::SetInstrumentInfo(const DbInstrumentInfoRefC& info) {
  GetImpl()->setInstrumentInfo(valueOf(info));
}
DbZNTInstrumentSetupRefC DbApplicationC::GetInstrumentSetup() const {
  return copyIn<DbZNTInstrumentSetupRefC>(GetImpl()->getInstrumentSetup());
}
void DbApplicationC::SetInstrumentSetup(const DbZNTInstrumentSetupRefC& setup) {
  GetImpl()->setInstrumentSetup(valueOf(setup));
}

// Not const, unlike PeekGenericSettings: the two go to different methods of the object layer, and
// only this one takes a result type and gives a handle that allows changes.
DbGenericResultC* DbApplicationC::GetGenericSettings(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericSettings(resultType));
}
const DbGenericResultC* DbApplicationC::PeekGenericSettings() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericSettings());
}
void DbApplicationC::SetGenericSettings(DbGenericResultC* settings) {
  // A null pointer is passed on as null and the object layer decides what it means.
  // SetGenericResult treats null differently.
  GetImpl()->setGenericSettings(valueOrNull(settings));
}
DbGenericResultC* DbApplicationC::GetGenericResult(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericResult(resultType));
}
const DbGenericResultC* DbApplicationC::PeekGenericResult() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericResult());
}
void DbApplicationC::SetGenericResult(DbGenericResultC* result) {
  ApplicationC& application = *GetImpl();
  // Null leaves the present result as it is, since setGenericResult is not called at all. The call
  // thus cannot be used to take a result away.
  if (result) {
    application.setGenericResult(&valueOf(*result));
  }
}

const DbPointResultSetC* DbApplicationC::GetPointResultSet() const {
  // The address is that of the set inside the application, not of a copy, so the handle stands for
  // the application's own set.
  return ownHandle<DbPointResultSetC>(&GetImpl()->getPointResultSet());
}
bool DbApplicationC::HasPointResults() const { return GetImpl()->hasPointResults(); }
const DbFeatureResultSetC* DbApplicationC::GetFeatureResultSet() const {
  return ownHandle<DbFeatureResultSetC>(&GetImpl()->getFeatureResultSet());
}
bool DbApplicationC::HasFeatureResults() const { return GetImpl()->hasFeatureResults(); }
const DbZNTMeasurementSetC* DbApplicationC::GetZNTMeasurementSet() const {
  return ownHandle<DbZNTMeasurementSetC>(&GetImpl()->getZNTMeasurementSet());
}
bool DbApplicationC::HasZNTMeasurements() const { return GetImpl()->hasZNTMeasurements(); }
// The iterator is an output: the object layer gets the AllIteratorC inside it. The tester is
// passed on as the pointer it is, without a handle being unwrapped.
void DbApplicationC::SelectAllRelatedItems(DbAllIteratorC& iterator, std::uint32_t excludeMask,
                                           DbAbortTesterI* tester) const {
  GetImpl()->selectAllRelatedItems(valueOf(iterator), excludeMask, tester);
}
bool DbApplicationC::IsEqual(const DbApplicationC& other, bool compareReferences) const {
  return GetImpl()->isEqual(valueOf(other), compareReferences);
}

// ---- Filters

DbApplTypeFilterC::DbApplTypeFilterC() { hold<ApplTypeFilterC>(*this); }
// A filter takes its first type and its mode here; further types come through
// AppendApplicationType, and the mode can be changed later without touching the types.
DbApplTypeFilterC::DbApplTypeFilterC(std::uint32_t type, bool exclusion) {
  hold<ApplTypeFilterC>(*this, type, exclusion);
}
void DbApplTypeFilterC::AppendApplicationType(std::uint32_t type) {
  GetImpl()->appendApplicationType(type);
}
int DbApplTypeFilterC::GetCount() const { return static_cast<int>(GetImpl()->getCount()); }
std::uint32_t DbApplTypeFilterC::GetApplicationTypeAt(int index) const {
  // The cast turns a negative index into a very large one, -1 into 4294967295, so a range check
  // behind it needs to test the upper end only.
  return GetImpl()->getApplicationTypeAt(static_cast<std::uint32_t>(index));
}
void DbApplTypeFilterC::ClearApplTypes() { GetImpl()->clearApplTypes(); }
bool DbApplTypeFilterC::GetExclusionMode() const { return GetImpl()->getExclusionMode(); }
void DbApplTypeFilterC::SetExclusionMode(bool exclusion) { GetImpl()->setExclusionMode(exclusion); }

// Holds a single domain value, so SetApplicationDomain hands over a new one where the type filter
// appends.
DbApplDomainFilterC::DbApplDomainFilterC(std::uint32_t domain, bool exclusion) {
  hold<ApplDomainFilterC>(*this, domain, exclusion);
}
std::uint32_t DbApplDomainFilterC::GetApplicationDomain() const {
  return GetImpl()->getApplicationDomain();
}
void DbApplDomainFilterC::SetApplicationDomain(std::uint32_t domain) {
  GetImpl()->setApplicationDomain(domain);
}
bool DbApplDomainFilterC::GetExclusionMode() const { return GetImpl()->getExclusionMode(); }
void DbApplDomainFilterC::SetExclusionMode(bool exclusion) {
  GetImpl()->setExclusionMode(exclusion);
}

// ---- The walk over an application's items

DbAllIteratorC::DbAllIteratorC() : DbIterator_Ref_BaseC(noObject) { hold<AllIteratorC>(*this); }
// Makes an AllIteratorC of its own from the other's value. The bases are built anew rather than
// copied, so that hold can supply the object as in the default constructor.
DbAllIteratorC::DbAllIteratorC(const DbAllIteratorC& other)
    : DbIterator_Ref_BaseC(noObject), AllIteratorTypes() {
  hold<AllIteratorC>(*this, valueOf(other));
}
// Assigns to the iterator behind the handle and leaves the handle itself alone, so a pointer
// obtained from GetImpl() before still points to the same object.
DbAllIteratorC& DbAllIteratorC::operator=(const DbAllIteratorC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbAllIteratorC::~DbAllIteratorC() = default;
DbApplicationRefC DbAllIteratorC::GetCreatorApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getCreatorApplication());
}
std::uint32_t DbAllIteratorC::GetExcludeMask() const { return GetImpl()->getExcludeMask(); }
void DbAllIteratorC::ModifyExcludeMask(std::uint32_t set, std::uint32_t clear) {
  GetImpl()->modifyExcludeMask(set, clear);
}
// Tells which kind of item the iterator stands on. The GetCurrent methods below make no check of
// the kind themselves but pass on what the AllIteratorC returns, so callers that handle mixed
// items should ask here first.
auto DbAllIteratorC::GetTypeOfCurrentItem() const -> ItemTypeEnumT {
  return GetImpl()->getTypeOfCurrentItem();
}
DbInstrumentInfoRefC DbAllIteratorC::GetCurrentInstrumentInfo() const {
  return copyIn<DbInstrumentInfoRefC>(GetImpl()->getCurrentInstrumentInfo());
}
DbZNTInstrumentSetupRefC DbAllIteratorC::GetCurrentZNTInstrumentSetup() const {
  return copyIn<DbZNTInstrumentSetupRefC>(GetImpl()->getCurrentZNTInstrumentSetup());
}
DbZNTCalibrationRefC DbAllIteratorC::GetCurrentZNTCalibration() const {
  return copyIn<DbZNTCalibrationRefC>(GetImpl()->getCurrentZNTCalibration());
}
DbZNTCorrectionRefC DbAllIteratorC::GetCurrentZNTCorrection() const {
  return copyIn<DbZNTCorrectionRefC>(GetImpl()->getCurrentZNTCorrection());
}
DbZNTMeasurementRefC DbAllIteratorC::GetCurrentZNTMeasurement() const {
  return copyIn<DbZNTMeasurementRefC>(GetImpl()->getCurrentZNTMeasurement());
}
DbPointResultRefC DbAllIteratorC::GetCurrentPointResult() const {
  return copyIn<DbPointResultRefC>(GetImpl()->getCurrentPointResult());
}
DbFreeCodeRefC DbAllIteratorC::GetCurrentFreeCode() const {
  return copyIn<DbFreeCodeRefC>(GetImpl()->getCurrentFreeCode());
}
DbFeatureResultRefC DbAllIteratorC::GetCurrentFeatureResult() const {
  return copyIn<DbFeatureResultRefC>(GetImpl()->getCurrentFeatureResult());
}
// Gives a pointer to a non-const object even from a const handle: constness of the handle does not
// protect the iterator behind it.
AllIteratorC* DbAllIteratorC::GetImpl() const { return implOf<AllIteratorC>(*this); }

SURVEYJOB_FAMILY(Application)
SURVEYJOB_FILTERS(Application)
SURVEYJOB_KIND(ApplTypeFilter)
SURVEYJOB_KIND(ApplDomainFilter)

}  // namespace ODM
