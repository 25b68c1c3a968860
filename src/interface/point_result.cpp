/*
 * Connects a point result with its technical point, its application and a block of generic data,
 * and offers three filters for selecting results. The links are exchanged as reference handles,
 * returned by value, while generic data is exchanged as pointers to handles. Each filter builds
 * its own implementation object in its constructor and reads its criteria back from there.
 */
#include <surveyjob/application.h>
#include <surveyjob/generic_result.h>
#include <surveyjob/point_result.h>
#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/survey/point_result.h"

namespace ODM {

const char* DbPointResultC::GetRoleName() const { return GetImpl()->getRoleName(); }
void DbPointResultC::SetRoleName(const char* name) { GetImpl()->setRoleName(name); }
double DbPointResultC::GetTimeStamp() const { return GetImpl()->getTimeStamp(); }
void DbPointResultC::SetTimeStamp(double time) { GetImpl()->setTimeStamp(time); }
std::uint32_t DbPointResultC::GetSequenceNumber() const { return GetImpl()->getSequenceNumber(); }
void DbPointResultC::SetSequenceNumber(std::uint32_t number) {
  GetImpl()->setSequenceNumber(number);
}
// Returns a reference and not the point itself, so a caller still has to open the point through
// it.
DbTechnicalPointRefC DbPointResultC::GetTechnicalPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getTechnicalPoint());
}
void DbPointResultC::SetTechnicalPoint(const DbTechnicalPointRefC& point) {
  GetImpl()->setTechnicalPoint(valueOf(point));
}
DbApplicationRefC DbPointResultC::GetApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getApplication());
}
void DbPointResultC::SetApplication(const DbApplicationRefC& application) {
  GetImpl()->setApplication(valueOf(application));
}
// Cut to 16 bits for the public interface: 0x18001 would be returned as 0x8001.
std::uint16_t DbPointResultC::GetPointResultFlag() const {
  return static_cast<std::uint16_t>(GetImpl()->getPointResultFlag());
}
void DbPointResultC::ModifyPointResultFlag(std::uint16_t set, std::uint16_t clear) {
  GetImpl()->modifyPointResultFlag(set, clear);
}

// Passes on the wanted result type and is not const; PeekGenericPointResData takes no type and
// gives a const handle for reading.
DbGenericResultC* DbPointResultC::GetGenericPointResData(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericPointResData(resultType));
}
const DbGenericResultC* DbPointResultC::PeekGenericPointResData() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericPointResData());
}
// A null result is ignored, so the data already there stays and this call cannot be used to remove
// it.
void DbPointResultC::SetGenericPointResData(DbGenericResultC* result) {
  // Runs before the null test, so whatever GetImpl does for a handle without an object happens for
  // a null result as well.
  Class& object = *GetImpl();
  if (result) {
    object.setGenericPointResData(&valueOf(*result));
  }
}

// ---- Filters

DbPointResRolenameFilterC::DbPointResRolenameFilterC(const char* name) {
  hold<PointResRolenameFilterC>(*this, name);
}
const char* DbPointResRolenameFilterC::GetRolename() const { return GetImpl()->getRolename(); }
void DbPointResRolenameFilterC::SetRolename(const char* name) { GetImpl()->setRolename(name); }

// Both masks go to the filter together, and each can be replaced later without touching the other.
DbPointResStatusFilterC::DbPointResStatusFilterC(std::uint16_t positiveMask,
                                                 std::uint16_t negativeMask) {
  hold<PointResStatusFilterC>(*this, positiveMask, negativeMask);
}
std::uint16_t DbPointResStatusFilterC::GetPositiveMask() const {
  return static_cast<std::uint16_t>(GetImpl()->getPositiveMask());
}
void DbPointResStatusFilterC::SetPositiveMask(std::uint16_t mask) {
  GetImpl()->setPositiveMask(mask);
}
std::uint16_t DbPointResStatusFilterC::GetNegativeMask() const {
  return static_cast<std::uint16_t>(GetImpl()->getNegativeMask());
}
void DbPointResStatusFilterC::SetNegativeMask(std::uint16_t mask) {
  GetImpl()->setNegativeMask(mask);
}

// The parent of a point result is an application here, so the filter is built from an application
// reference.
DbPointResParentFilterC::DbPointResParentFilterC(const DbApplicationRefC& application) {
  hold<PointResParentFilterC>(*this, valueOf(application));
}
DbApplicationRefC DbPointResParentFilterC::GetParent() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getParent());
}
void DbPointResParentFilterC::SetParent(const DbApplicationRefC& application) {
  GetImpl()->setParent(valueOf(application));
}

// Each filter class above has its own SURVEYJOB_KIND line. The same three classes stand under the
// kinds 201 to 203 in the filter table of the makers, so a new filter needs an entry in both
// places.
SURVEYJOB_FAMILY(PointResult)
SURVEYJOB_FILTERS(PointResult)
SURVEYJOB_SET(PointResult)
SURVEYJOB_KIND(PointResRolenameFilter)
SURVEYJOB_KIND(PointResStatusFilter)
SURVEYJOB_KIND(PointResParentFilter)

}  // namespace ODM
