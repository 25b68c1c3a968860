/*
 * Gives averaging its public face: entries that describe one point each, a list that holds
 * entries, and a manager whose methods take such lists. Entry methods mostly read and write the
 * fields of the AveragePointListEntryC directly, while the list and the manager pass calls on to
 * objects that do the work. Lists reach the manager through an interface, so its methods are not
 * bound to the simple list defined here. A caller keeps one list and passes it from step to step,
 * since the manager's steps take it as an argument.
 */
#include <surveyjob/averaging.h>
#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/averaging/average_manager.h"

namespace ODM {

// ---- Entries

DbAveragePointListEntryC::DbAveragePointListEntryC() { hold<AveragePointListEntryC>(*this); }
// The point may be null; valueOrNull then hands a null pointer to the entry.
DbAveragePointListEntryC::DbAveragePointListEntryC(const DbTechnicalPointC* point) {
  hold<AveragePointListEntryC>(*this, valueOrNull(point));
}
// The copy gets an entry of its own, so setting a value in one does not change the other.
// API::BaseC is built anew and not copied from the other handle.
DbAveragePointListEntryC::DbAveragePointListEntryC(const DbAveragePointListEntryC& other)
    : API::BaseC() {
  hold<AveragePointListEntryC>(*this, valueOf(other));
}
DbAveragePointListEntryC::~DbAveragePointListEntryC() = default;

DbTechnicalPointRefC DbAveragePointListEntryC::GetTechPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->technicalPoint);
}
void DbAveragePointListEntryC::SetTechPoint(const DbTechnicalPointRefC& point) {
  GetImpl()->technicalPoint = valueOf(point);
}
// Two statuses are kept side by side: this one and the temporary one. Setting either leaves the
// other alone, which is what makes the comparison in DiffersTempStatusFromOrigStatus possible.
// Both are cut to 16 bits on the way out.
std::uint16_t DbAveragePointListEntryC::GetOrigAveragingStatus() const {
  return static_cast<std::uint16_t>(GetImpl()->pointStatus);
}
void DbAveragePointListEntryC::SetOrigAveragingStatus(std::uint16_t status) {
  GetImpl()->pointStatus = status;
}
std::uint16_t DbAveragePointListEntryC::GetTempAveragingStatus() const {
  return static_cast<std::uint16_t>(GetImpl()->tempStatus);
}
void DbAveragePointListEntryC::SetTempAveragingStatus(std::uint16_t status) {
  GetImpl()->tempStatus = status;
}
bool DbAveragePointListEntryC::DiffersTempStatusFromOrigStatus() const {
  return GetImpl()->differsTempStatusFromOrigStatus();
}

// The spelling of this name and the ones like it is part of the interface, and callers depend on
// it.
SDI::PositionC DbAveragePointListEntryC::GetOrigPosistion() const {
  return copyIn<SDI::PositionC>(GetImpl()->pointPosition);
}
// Original and homogenised position are separate fields, so setting one does not bring the other
// up to date.
void DbAveragePointListEntryC::SetOrigPosistion(const SDI::PositionC& position) {
  GetImpl()->pointPosition = valueOf(position);
}
SDI::PositionC DbAveragePointListEntryC::GetHomoPosistion() const {
  return copyIn<SDI::PositionC>(GetImpl()->homogenisedPosition);
}
void DbAveragePointListEntryC::SetHomoPosistion(const SDI::PositionC& position) {
  GetImpl()->homogenisedPosition = valueOf(position);
}
// There is a getter for the cached position but no setter beside it, unlike the other two
// positions.
SDI::PositionC DbAveragePointListEntryC::GetCachePosistion() const {
  return copyIn<SDI::PositionC>(GetImpl()->cachePosition);
}
double DbAveragePointListEntryC::GetTimeStamp() const { return GetImpl()->timeStamp; }
// Const, although it changes the entry: GetImpl() gives a non-const pointer from a const handle.
// The setters of the differences rely on the same, so they can be called on an entry that is only
// handed out as const.
void DbAveragePointListEntryC::SetTimeStamp(double time) const { GetImpl()->timeStamp = time; }

// The names count the ordinates from 1 and the array from 0: Ord1 is diffOrd[0] and Ord3 is
// diffOrd[2].
double DbAveragePointListEntryC::GetDiffOrd1() const { return GetImpl()->diffOrd[0]; }
void DbAveragePointListEntryC::SetDiffOrd1(double difference) const {
  GetImpl()->diffOrd[0] = difference;
}
double DbAveragePointListEntryC::GetDiffOrd2() const { return GetImpl()->diffOrd[1]; }
void DbAveragePointListEntryC::SetDiffOrd2(double difference) const {
  GetImpl()->diffOrd[1] = difference;
}
double DbAveragePointListEntryC::GetDiffOrd3() const { return GetImpl()->diffOrd[2]; }
void DbAveragePointListEntryC::SetDiffOrd3(double difference) const {
  GetImpl()->diffOrd[2] = difference;
}
// Stored by itself and not worked out from the three ordinate differences, so whoever changes
// those must set this one and the height difference as well.
double DbAveragePointListEntryC::GetDiffPos() const { return GetImpl()->diffPos; }
void DbAveragePointListEntryC::SetDiffPos(double difference) const {
  GetImpl()->diffPos = difference;
}
double DbAveragePointListEntryC::GetDiffHgt() const { return GetImpl()->diffHgt; }
void DbAveragePointListEntryC::SetDiffHgt(double difference) const {
  GetImpl()->diffHgt = difference;
}
std::uint32_t DbAveragePointListEntryC::GetAveragingResultState() const {
  return GetImpl()->resultState;
}
// Replaces the whole value. To change a single bit, read the state first and set it again with the
// bit changed.
void DbAveragePointListEntryC::SetAveragingResultState(std::uint32_t state) {
  GetImpl()->resultState = state;
}
std::uint32_t DbAveragePointListEntryC::GetAveragingInternalState() const {
  return GetImpl()->internalState;
}
void DbAveragePointListEntryC::SetAveragingInternalState(std::uint32_t state) {
  GetImpl()->internalState = state;
}
AveragePointListEntryC* DbAveragePointListEntryC::GetImpl() const {
  return implOf<AveragePointListEntryC>(*this);
}

// ---- Lists

namespace {

// The one place where the list methods turn an entry into its handle. The entry is taken as const
// so that either kind of pointer fits, but the handle it returns allows changes.
DbAveragePointListEntryC* handleOf(const AveragePointListEntryC* entry) {
  return ownHandle<DbAveragePointListEntryC>(entry);
}

}  // namespace

// Defined for the interface itself, because the destructors of derived lists call it even if it
// has nothing to do.
DbAveragePointListI::~DbAveragePointListI() = default;

DbSimpleAveragePointListC::DbSimpleAveragePointListC() { hold<SimpleAveragePointListC>(*this); }
DbSimpleAveragePointListC::~DbSimpleAveragePointListC() = default;
// The list gets the entry behind the handle, not the handle.
void DbSimpleAveragePointListC::AddEntry(DbAveragePointListEntryC* entry) {
  GetImpl()->addEntry(valueOrNull(entry));
}
DbAveragePointListEntryC* DbSimpleAveragePointListC::GetFirstEntry() {
  return handleOf(GetImpl()->getFirstEntry());
}
// The position belongs to the list and not to the caller, so two loops over the same list would
// disturb each other.
DbAveragePointListEntryC* DbSimpleAveragePointListC::GetCurrentEntry() {
  return handleOf(GetImpl()->getCurrentEntry());
}
DbAveragePointListEntryC* DbSimpleAveragePointListC::GetNextEntry() {
  return handleOf(GetImpl()->getNextEntry());
}
DbAveragePointListEntryC* DbSimpleAveragePointListC::GetPreviousEntry() {
  return handleOf(GetImpl()->getPreviousEntry());
}
bool DbSimpleAveragePointListC::IsAtBegin() { return GetImpl()->isAtBegin(); }
bool DbSimpleAveragePointListC::IsAtEnd() { return GetImpl()->isAtEnd(); }
// The entry comes back as a handle, so a caller can still read it or add it to another list.
DbAveragePointListEntryC* DbSimpleAveragePointListC::RemoveCurrentEntry() {
  return handleOf(GetImpl()->removeCurrentEntry());
}
void DbSimpleAveragePointListC::RemoveAll() { GetImpl()->removeAll(); }
std::uint32_t DbSimpleAveragePointListC::GetSize() const { return GetImpl()->getSize(); }
// Lets listOrNull reach the implementation without knowing which class of list it has. A new kind
// of list must override this to work with the manager.
AveragePointListI* DbSimpleAveragePointListC::GetImplVirtual() const { return GetImpl(); }
SimpleAveragePointListC* DbSimpleAveragePointListC::GetImpl() const {
  return implOf<SimpleAveragePointListC>(*this);
}

// ---- The manager

namespace {

// Used for lists in place of valueOrNull, since the concrete class is known only to the list
// itself. Null stays null.
AveragePointListI* listOrNull(const DbAveragePointListI* list) {
  return list ? list->GetImplVirtual() : nullptr;
}

}  // namespace

DbAverageManagerC::DbAverageManagerC() { hold<AverageManagerC>(*this); }
DbAverageManagerC::~DbAverageManagerC() = default;

auto DbAverageManagerC::GetPreferredDatum() const -> GeodeticDatumKindT {
  // The settings live in the AverageManagerC, so each one applies to the later calls on this
  // manager and not to other managers.
  return GetImpl()->getPreferredDatum();
}
void DbAverageManagerC::SetPreferredDatum(GeodeticDatumKindT datum) {
  GetImpl()->setPreferredDatum(datum);
}
bool DbAverageManagerC::GetDoHomogenousAveraging() const {
  return GetImpl()->getDoHomogenousAveraging();
}
void DbAverageManagerC::SetDoHomogenousAveraging(bool flag) {
  GetImpl()->setDoHomogenousAveraging(flag);
}
bool DbAverageManagerC::GetUseFixedWeights() const { return GetImpl()->getUseFixedWeights(); }
void DbAverageManagerC::SetUseFixedWeights(bool flag) { GetImpl()->setUseFixedWeights(flag); }
double DbAverageManagerC::GetAvgLimitHorDist() const { return GetImpl()->getAvgLimitHorDist(); }
void DbAverageManagerC::SetAvgLimitHorDist(double limit) { GetImpl()->setAvgLimitHorDist(limit); }
double DbAverageManagerC::GetAvgLimitVertDist() const { return GetImpl()->getAvgLimitVertDist(); }
void DbAverageManagerC::SetAvgLimitVertDist(double limit) { GetImpl()->setAvgLimitVertDist(limit); }
// The converter goes in and out as the plain pointer, without handle or copy, so manager and
// caller work with the same object.
CVT::ConverterC* DbAverageManagerC::GetConverter() const { return GetImpl()->getConverter(); }
void DbAverageManagerC::SetConverter(CVT::ConverterC* converter) {
  GetImpl()->setConverter(converter);
}
const DbDatabaseC* DbAverageManagerC::GetDatabase() const {
  return ownHandle<DbDatabaseC>(GetImpl()->getDatabase());
}
void DbAverageManagerC::SetDatabase(const DbDatabaseC* database) {
  // Null is passed on as null. The database given here is separate from the one that
  // GetAveragePoint and BuildAvrgPointList take as an argument.
  GetImpl()->setDatabase(valueOrNull(database));
}
const DbTechnicalPointC* DbAverageManagerC::GetAveragePointPrototype() const {
  return ownHandle<DbTechnicalPointC>(GetImpl()->getAveragePointPrototype());
}
void DbAverageManagerC::SetAveragePointPrototype(const DbTechnicalPointC* prototype) {
  GetImpl()->setAveragePointPrototype(valueOrNull(prototype));
}
// The constraints come back as a handle that allows changes, unlike the database and the
// prototype, which are handed out as const.
DbTechPointCoordinateSystemFilterC* DbAverageManagerC::GetTargetCrsConstraints() const {
  return ownHandle<DbTechPointCoordinateSystemFilterC>(GetImpl()->getTargetCrsConstraints());
}
void DbAverageManagerC::SetTargetCRSConstraints(DbTechPointCoordinateSystemFilterC* constraints) {
  GetImpl()->setTargetCRSConstraints(valueOrNull(constraints));
}
DbAveragePointListI* DbAverageManagerC::GetAveragePointList() const {
  return ownHandle<DbAveragePointListI>(GetImpl()->getAveragePointList());
}
void DbAverageManagerC::SetAveragePointList(DbAveragePointListI* list) {
  // The manager receives the implementation behind the list, so the getter has to find the handle
  // for it again through ownHandle.
  GetImpl()->setAveragePointList(listOrNull(list));
}

// The reference is taken by value, so the caller's own reference is not changed; the point to go
// on with is the one returned.
DbTechnicalPointRefC DbAverageManagerC::MaintainAveragePoint(DbTechnicalPointRefC point) {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->maintainAveragePoint(valueOf(point)));
}
// The point is required and passed as a reference, while the result may be null. The position is a
// handle and has to be unwrapped; the information is a plain structure and goes through as it is.
void DbAverageManagerC::RecalcAveragePosition(const DbTechnicalPointC& point,
                                              SDI::PositionC* result, CalcInfoT* information) {
  GetImpl()->recalcAveragePosition(valueOf(point), valueOrNull(result), information);
}
DbTechnicalPointRefC DbAverageManagerC::GetAveragePoint(const DbDatabaseC* database,
                                                        const DbTechnicalPointC* point) const {
  return copyIn<DbTechnicalPointRefC>(
      GetImpl()->getAveragePoint(valueOrNull(database), valueOrNull(point)));
}
// Looks up by id and coordinate system where the other overload goes by a point. The id is passed
// on as a pointer, so it must stay valid during the call.
DbTechnicalPointRefC DbAverageManagerC::GetAveragePoint(
    const DbDatabaseC* database, const wchar_t* pointId,
    const SDI::CoordinateReferenceSystemC& system) const {
  return copyIn<DbTechnicalPointRefC>(
      GetImpl()->getAveragePoint(valueOrNull(database), pointId, valueOf(system)));
}
// The two flags are separated by the constraints. Both are bool, and a pointer converts to bool
// silently, so a wrong order of arguments may still compile.
std::uint32_t DbAverageManagerC::BuildAvrgPointList(
    const DbDatabaseC* database, const DbTechnicalPointC* point, DbAveragePointListI* list,
    bool includeExcluded, const DbTechPointCoordinateSystemFilterC* constraints,
    bool markOutside) const {
  return GetImpl()->buildAvrgPointList(valueOrNull(database), valueOrNull(point), listOrNull(list),
                                       includeExcluded, valueOrNull(constraints), markOutside);
}
// Returns the system by value, in the type that HomogenizeAvrgPointList takes as its target, so
// the result of one can be given to the other with the same list.
SDI::CoordinateReferenceSystemC DbAverageManagerC::AutoDetermineTargetCRS(
    DbAveragePointListI* list, const DbTechPointCoordinateSystemFilterC* constraints) const {
  return copyIn<SDI::CoordinateReferenceSystemC>(
      GetImpl()->autoDetermineTargetCRS(listOrNull(list), valueOrNull(constraints)));
}
std::uint32_t DbAverageManagerC::HomogenizeAvrgPointList(
    DbAveragePointListI* list, const SDI::CoordinateReferenceSystemC& target) const {
  return GetImpl()->homogenizeAvrgPointList(listOrNull(list), valueOf(target));
}
// The position comes back through the pointer and the return value is separate from it, so callers
// should test the latter before they use the position.
bool DbAverageManagerC::CalculateAveragePosition(DbAveragePointListI* list, SDI::PositionC* result,
                                                 CalcInfoT* information) const {
  return GetImpl()->calculateAveragePosition(listOrNull(list), valueOrNull(result), information);
}
std::uint32_t DbAverageManagerC::CountEntriesWithModifiedStatus(DbAveragePointListI* list) const {
  return GetImpl()->countEntriesWithModifiedStatus(listOrNull(list));
}
// Takes the same list as CountEntriesWithModifiedStatus, which can be asked beforehand whether
// there is anything to transfer.
std::uint32_t DbAverageManagerC::TransferTempStatusToTechPoints(DbAveragePointListI* list) const {
  return GetImpl()->transferTempStatusToTechPoints(listOrNull(list));
}
AverageManagerC* DbAverageManagerC::GetImpl() const { return implOf<AverageManagerC>(*this); }

}  // namespace ODM
