/*
 * Gives callers a job handle whose methods pass straight to the JobC behind it, so the values live
 * there and not in the handle. Jobs are made through the two CreateJob overloads, the second
 * building on the first. The import calls are static functions of JobC and need no job handle;
 * what ties them together is the memento, a handle over its own JobImportMementoC that the caller
 * passes to each of them. Arguments are unwrapped from handles on the way in, and structures are
 * wrapped again on the way out.
 */
#include <surveyjob/application.h>
#include <surveyjob/code_descriptor.h>
#include <surveyjob/job.h>
#include <surveyjob/technical_point.h>
#include <surveyjob/transformation_set.h>

#include "interface/templates.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/import/memento.h"

namespace ODM {

// The overload with a prototype calls this one, so both kinds of new job go through the same
// ownership step. The caller receives a plain pointer to the handle.
DbJobC* DbJobC::CreateJob(DbDatabaseC* database) {
  DbJobC* const job = create(database);
  // Sets the object the handle already refers to, so the call changes who holds the object and not
  // which object is reached.
  job->SetImplObject(job->GetImpl());  // nobody else owns it
  return job;
}
// Makes a new job and then assigns the prototype's JobC to it. What a copy takes over is therefore
// decided by JobC's assignment operator, and a new field of JobC needs no line here.
DbJobC* DbJobC::CreateJob(DbDatabaseC* database, const DbJobC* prototype) {
  if (!prototype) {
    // This call has to leave the function, because the next statement dereferences the prototype.
    raiseWithoutObject();
  }
  // The prototype is resolved before the new job exists. If that step throws, no half-filled job
  // has been created in the database.
  const JobC& values = valueOf(*prototype);
  DbJobC* const job = CreateJob(database);
  *job->GetImpl() = values;
  return job;
}

// For the texts from here to the codelist name, just the pointer passes through this layer. How
// long a returned pointer stays good is therefore up to JobC.
const wchar_t* DbJobC::GetName() const { return GetImpl()->getName(); }
void DbJobC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
const wchar_t* DbJobC::GetCreator() const { return GetImpl()->getCreator(); }
void DbJobC::SetCreator(const wchar_t* creator) { GetImpl()->setCreator(creator); }
const wchar_t* DbJobC::GetFieldParty() const { return GetImpl()->getFieldParty(); }
void DbJobC::SetFieldParty(const wchar_t* party) { GetImpl()->setFieldParty(party); }
const wchar_t* DbJobC::GetClient() const { return GetImpl()->getClient(); }
void DbJobC::SetClient(const wchar_t* client) { GetImpl()->setClient(client); }
const wchar_t* DbJobC::GetStreet() const { return GetImpl()->getStreet(); }
void DbJobC::SetStreet(const wchar_t* street) { GetImpl()->setStreet(street); }
const wchar_t* DbJobC::GetMapReference() const { return GetImpl()->getMapReference(); }
void DbJobC::SetMapReference(const wchar_t* reference) { GetImpl()->setMapReference(reference); }
const wchar_t* DbJobC::GetComment() const { return GetImpl()->getComment(); }
void DbJobC::SetComment(const wchar_t* comment) { GetImpl()->setComment(comment); }
const wchar_t* DbJobC::GetCodelistName() const { return GetImpl()->getCodelistName(); }
void DbJobC::SetCodelistName(const wchar_t* name) { GetImpl()->setCodelistName(name); }

float DbJobC::GetTimeZone() const { return GetImpl()->getTimeZone(); }
void DbJobC::SetTimeZone(float zone) { GetImpl()->setTimeZone(zone); }
// A signed char holds at least -127 to 127, so negative values can be passed too.
signed char DbJobC::GetLeapSeconds() const { return GetImpl()->getLeapSeconds(); }
void DbJobC::SetLeapSeconds(signed char seconds) { GetImpl()->setLeapSeconds(seconds); }
double DbJobC::GetCreationTime() const { return GetImpl()->getCreationTime(); }
void DbJobC::SetCreationTime(double time) { GetImpl()->setCreationTime(time); }
// Nothing in this layer stamps the time when another setter is called; a caller who wants it
// changed here passes the value.
double DbJobC::GetLastModificationTime() const { return GetImpl()->getLastModificationTime(); }
void DbJobC::SetLastModificationTime(double time) { GetImpl()->setLastModificationTime(time); }
// The trailing return type is looked up in the scope of the class, so KindT needs no DbJobC:: in
// front. The other methods written with auto use the same form.
auto DbJobC::GetKind() const -> KindT { return GetImpl()->getKind(); }
void DbJobC::SetKind(KindT kind) { GetImpl()->setKind(kind); }
auto DbJobC::GetSubKind() const -> SubKindT { return GetImpl()->getSubKind(); }
void DbJobC::SetSubKind(SubKindT kind) { GetImpl()->setSubKind(kind); }
// The cast keeps the low 16 bits: a value of 0x10003 would come out as 0x0003. A flag that is to
// be visible to callers must fit below bit 16.
std::uint16_t DbJobC::GetStatusFlag() const {
  return static_cast<std::uint16_t>(GetImpl()->getStatusFlag());
}
// Changes go in as two masks, so a caller can name the bits to change without first reading the
// flag and writing it back.
void DbJobC::ModifyStatusFlag(std::uint16_t set, std::uint16_t clear) {
  GetImpl()->modifyStatusFlag(set, clear);
}

std::uint32_t DbJobC::GetCodelistManagerTemplateId() const {
  return GetImpl()->getCodelistManagerTemplateId();
}
void DbJobC::SetCodelistManagerTemplateId(std::uint32_t id) {
  GetImpl()->setCodelistManagerTemplateId(id);
}
CodeDescriptorTypes::SortCriterionEnumT DbJobC::GetCodeDescriptorSorting() const {
  return GetImpl()->getCodeDescriptorSorting();
}
void DbJobC::SetCodeDescriptorSorting(CodeDescriptorTypes::SortCriterionEnumT criterion) {
  GetImpl()->setCodeDescriptorSorting(criterion);
}

auto DbJobC::GetAveragingMode() const -> AveragingModeEnumT {
  return GetImpl()->getAveragingMode();
}
void DbJobC::SetAveragingMode(AveragingModeEnumT mode) { GetImpl()->setAveragingMode(mode); }
// Narrowed to eight bits, so 0x1FF would be returned as 0xFF.
std::uint8_t DbJobC::GetDatumForAveraging() const {
  return static_cast<std::uint8_t>(GetImpl()->getDatumForAveraging());
}
void DbJobC::ModifyDatumForAveraging(std::uint8_t set, std::uint8_t clear) {
  GetImpl()->modifyDatumForAveraging(set, clear);
}
// The limits are floats. A caller's double 0.1 is rounded to about 0.1000000015 on the way in, so
// comparing the value read back with the double 0.1 gives false.
float DbJobC::GetAvgLimitPos() const { return GetImpl()->getAvgLimitPos(); }
void DbJobC::SetAvgLimitPos(float limit) { GetImpl()->setAvgLimitPos(limit); }
float DbJobC::GetAvgLimitHgt() const { return GetImpl()->getAvgLimitHgt(); }
void DbJobC::SetAvgLimitHgt(float limit) { GetImpl()->setAvgLimitHgt(limit); }
float DbJobC::GetAbsDiffLimitEasting() const { return GetImpl()->getAbsDiffLimitEasting(); }
void DbJobC::SetAbsDiffLimitEasting(float limit) { GetImpl()->setAbsDiffLimitEasting(limit); }
float DbJobC::GetAbsDiffLimitNorthing() const { return GetImpl()->getAbsDiffLimitNorthing(); }
void DbJobC::SetAbsDiffLimitNorthing(float limit) { GetImpl()->setAbsDiffLimitNorthing(limit); }
float DbJobC::GetAbsDiffLimitHeight() const { return GetImpl()->getAbsDiffLimitHeight(); }
void DbJobC::SetAbsDiffLimitHeight(float limit) { GetImpl()->setAbsDiffLimitHeight(limit); }
float DbJobC::GetAbsDiffLimitCartesian_X() const { return GetImpl()->getAbsDiffLimitCartesian_X(); }
void DbJobC::SetAbsDiffLimitCartesian_X(float limit) {
  GetImpl()->setAbsDiffLimitCartesian_X(limit);
}
float DbJobC::GetAbsDiffLimitCartesian_Y() const { return GetImpl()->getAbsDiffLimitCartesian_Y(); }
void DbJobC::SetAbsDiffLimitCartesian_Y(float limit) {
  GetImpl()->setAbsDiffLimitCartesian_Y(limit);
}
float DbJobC::GetAbsDiffLimitCartesian_Z() const { return GetImpl()->getAbsDiffLimitCartesian_Z(); }
void DbJobC::SetAbsDiffLimitCartesian_Z(float limit) {
  GetImpl()->setAbsDiffLimitCartesian_Z(limit);
}
double DbJobC::GetInterseptionCircle() const { return GetImpl()->getInterseptionCircle(); }
void DbJobC::SetInterseptionCircle(double circle) { GetImpl()->setInterseptionCircle(circle); }

// The rectangle is returned by value. To change the job's rectangle, pass a complete one to the
// setter; the same holds for the two local rectangles.
SDI::RectangleC DbJobC::GetInitialRectangleWGS84() const {
  return copyIn<SDI::RectangleC>(GetImpl()->getInitialRectangleWGS84());
}
void DbJobC::SetInitialRectangleWGS84(const SDI::RectangleC& rectangle) {
  GetImpl()->setInitialRectangleWGS84(valueOf(rectangle));
}
SDI::RectangleC DbJobC::GetInitialRectangleLocal() const {
  return copyIn<SDI::RectangleC>(GetImpl()->getInitialRectangleLocal());
}
void DbJobC::SetInitialRectangleLocal(const SDI::RectangleC& rectangle) {
  GetImpl()->setInitialRectangleLocal(valueOf(rectangle));
}
SDI::RectangleC DbJobC::GetInitialRectangleLocal2() const {
  return copyIn<SDI::RectangleC>(GetImpl()->getInitialRectangleLocal2());
}
void DbJobC::SetInitialRectangleLocal2(const SDI::RectangleC& rectangle) {
  GetImpl()->setInitialRectangleLocal2(valueOf(rectangle));
}

// The two failure flags and the size have no setters here, so callers can read them but not
// correct them through the handle.
bool DbJobC::GetVersionFailureFlag() const { return GetImpl()->getVersionFailureFlag(); }
bool DbJobC::GetSemanticFailureFlag() const { return GetImpl()->getSemanticFailureFlag(); }
std::uint32_t DbJobC::GetSize() const { return GetImpl()->getSize(); }

// ---- Imports

void DbJobC::PrepareImport(DbJobImportMementoC& memento) { JobC::prepareImport(valueOf(memento)); }
// Takes the same memento that was given to PrepareImport and to the import calls between the two,
// since it is the one argument they share.
void DbJobC::FinishImport(DbJobImportMementoC& memento) { JobC::finishImport(valueOf(memento)); }
// Databases and filter arrive as pointers and go through valueOrNull, so a null filter reaches
// JobC as a null pointer. The memento is a reference and must exist.
std::uint32_t DbJobC::ImportApplications(DbDatabaseC* source, DbDatabaseC* destination,
                                         DbJobImportMementoC& memento,
                                         const DbApplicationFilterC* filter, bool importCodes) {
  return JobC::importApplications(valueOrNull(source), valueOrNull(destination), valueOf(memento),
                                  valueOrNull(filter), importCodes);
}
std::uint32_t DbJobC::ImportTechnicalPoints(DbDatabaseC* source, DbDatabaseC* destination,
                                            DbJobImportMementoC& memento,
                                            const DbTechnicalPointFilterC* filter,
                                            bool importCodes) {
  return JobC::importTechnicalPoints(valueOrNull(source), valueOrNull(destination),
                                     valueOf(memento), valueOrNull(filter), importCodes);
}
// Reports through two counters besides the return value, so a caller can compare how many
// descriptors were found with how many were copied.
std::uint32_t DbJobC::ImportCodeDescriptors(DbDatabaseC* source, DbDatabaseC* destination,
                                            DbJobImportMementoC& memento,
                                            std::uint32_t& descriptorsCopied,
                                            std::uint32_t& descriptorsFound,
                                            const DbCodeDescriptorFilterC* filter) {
  // Both counters are cleared before the import starts. A variable still holding 7 from an earlier
  // call thus reads 0 if the import ends early, instead of passing for a new result.
  descriptorsCopied = 0;
  descriptorsFound = 0;
  return JobC::importCodeDescriptors(valueOrNull(source), valueOrNull(destination),
                                     valueOf(memento), descriptorsCopied, descriptorsFound,
                                     valueOrNull(filter));
}
// Takes one set by reference, so unlike the other imports it needs neither a source database nor a
// filter.
std::uint32_t DbJobC::ImportTransformationSet(const DbTransformationSetRefC& set,
                                              DbDatabaseC* destination,
                                              DbJobImportMementoC& memento) {
  return JobC::importTransformationSet(valueOf(set), valueOrNull(destination), valueOf(memento));
}

DbJobImportMementoC::DbJobImportMementoC() { hold<JobImportMementoC>(*this); }
// The base is started afresh instead of being copied from the other handle. The new handle then
// gets a JobImportMementoC of its own, built from the other's.
DbJobImportMementoC::DbJobImportMementoC(const DbJobImportMementoC& other) : API::BaseC() {
  hold<JobImportMementoC>(*this, valueOf(other));
}
// Assigns between the implementation objects; this handle keeps the one it has, so pointers
// obtained from GetImpl earlier still refer to it.
DbJobImportMementoC& DbJobImportMementoC::operator=(const DbJobImportMementoC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbJobImportMementoC::~DbJobImportMementoC() = default;
// Const for the memento, but the destination is written through its own implementation object, so
// the caller's reference handle receives the result.
void DbJobImportMementoC::MapReference(const DbRefAnyC& source, DbRefAnyC& destination) const {
  GetImpl()->mapReference(valueOf(source), valueOf(destination));
}
// Returns a pointer to a non-const object even from a const handle. The constness of a handle thus
// protects nothing behind it, and const methods must take care themselves.
JobImportMementoC* DbJobImportMementoC::GetImpl() const { return implOf<JobImportMementoC>(*this); }

// Jobs name their object and reference handles singly, where the other persistent classes here use
// one SURVEYJOB_FAMILY line.
SURVEYJOB_HANDLE(DbJobC, ObjectHandleC, JobFamily)
SURVEYJOB_HANDLE(DbJobRefC, ReferenceHandleC, JobFamily)

}  // namespace ODM
