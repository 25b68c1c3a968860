/*
 * Writes and reads points, where one stored record can hold an abstract point together with a
 * technical one. A new abstract point that comes with a new position is written by the technical
 * mapper, which then gives it its id; the abstract mapper sees that and writes nothing. When
 * reading, the technical mapper puts the record into the storage's cache, and the abstract mapper
 * looks there first.
 */
#include "storage_binding/point_mappers.h"

#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/abstract_points.h"
#include "storage_binding/conversions.h"
#include "storage_binding/errors.h"
#include "storage_binding/measurement_container.h"
#include "storage_binding/storage.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/schema/record_values.h"

namespace ODM {

namespace {

using surveyjob::storage::hasCoordinate;
using surveyjob::storage::hasIdentity;
using surveyjob::storage::Job;

constexpr DomainClassIDEnumT abstractPoint = ClassTraits<AbstractPointC>::id;
constexpr DomainClassIDEnumT technicalPoint = ClassTraits<TechnicalPointC>::id;

// Null when the point has no container, or one of another kind.
KV7GPSMeasDataContainerC* containerOf(const TechnicalPointC& point) {
  return dynamic_cast<KV7GPSMeasDataContainerC*>(point.getGPSMeasDataContainer());
}

// The position goes along only with unsaved data; without it both pointers are null.
surveyjob::storage::Measurement unsavedOf(const TechnicalPointC& point) {
  const KV7GPSMeasDataContainerC* const container = containerOf(point);
  const SDI::GPSMeasDataImplC* const data =
      container ? container->unsaved(point.isPositionModified()) : nullptr;
  return {data, data ? &point.getPosition() : nullptr};
}

}  // namespace

// ---- Abstract points

void KV7AbstractPointMapperC::insertObject(d_ObjectC* object) {
  checkWritable(object, false);
  // A point with a number is stored already, as after KV7TechPointMapperC::insertObject; writing
  // it again would double it.
  if (object->getObjectId().getUniqueId() == 0 &&
      storage_.getAbstractPoints().isAlone(static_cast<const AbstractPointC&>(*object))) {
    KV7ClassMapperC::insertObject(object);
  }
}

void KV7AbstractPointMapperC::updateObject(d_ObjectC* object) {
  checkWritable(object, true);
  const std::unique_ptr<RecordC> record = recordOf(*object);
  KV7_PNTINFO& info = record->as<KV7_PNTINFO>();
  const bool isDeleted = (static_cast<const AbstractPointC*>(object)->getStatus() &
                          AbstractPointC::markedDeleted) != 0;
  const short handle = storage_.getDbHandle();
  const short status = isDeleted ? KV7_DeleteAbstractPoint(handle, info) : KV7_Update(handle, info);
  // Making way does not change the status, so the caller still gets the error.
  if (status == KV7_DUPLICATE_KEY || status == KV7_REFERENCE_VIOLATED) {
    makeWay(info.APntNum);
  }
  if (status != KV7_OK) {
    throwStorageError(status,
                      format("d_ObjectC::ObjectIdC.ClassID    = %u ", abstractPoint) +
                          describeSearch(info.APntNum),
                      ERR_Cannot_Modify_Object);
  }
}

std::string KV7AbstractPointMapperC::describeSearch(std::uint32_t number) const {
  return format("\nd_ObjectC::ObjectIdC.UniqueId   = %u \n", number);
}

// A technical point that was read last has brought the abstract one along, if it stands there.
RecordPtr KV7AbstractPointMapperC::readRecord(const d_ObjectC::ObjectIdC& id) const {
  // The flag tells whether the abstract half of the cached record is filled; if not, the point is
  // read in the ordinary way.
  RecordPtr point = storage_.getCached(*storedClass(technicalPoint), id.getUniqueId());
  const bool isThere = point && (point->as<KV7_PNTCOORD>().info.InfFlg & hasIdentity) != 0;
  return isThere ? point : KV7ClassMapperC::readRecord(id);
}

// ---- Technical points

void KV7TechPointMapperC::insertObject(d_ObjectC* object) {
  checkWritable(object, false);
  auto& point = static_cast<TechnicalPointC&>(*object);
  const std::unique_ptr<RecordC> record = recordOfNew(point);
  KV7_PNTCOORD& both = record->as<KV7_PNTCOORD>();
  both.coord.PntNum = record->number();

  AbstractPointC* const newPoint = newPointOf(point);
  if (newPoint) {
    // Both halves go into one record, so that the two points are written in one call.
    storedClass(abstractPoint)->write(*newPoint, &both.info);
  }
  const short status = surveyjob::storage::onJob(storage_.getDbHandle(), [&](Job& job) {
    return newPoint ? addPoint(job, both, unsavedOf(point))
                    : addCoordinate(job, both.coord, unsavedOf(point), true);
  });
  checkWrite(status, "KV7_Add()",
             status == KV7_SPATIAL_INDEX_REFUSED ? ERR_Position_Refused : ERR_Cannot_Create_Object);

  // Ids come after the checked write. The abstract point had none until now, so the reference to
  // it is refreshed.
  if (newPoint) {
    newPoint->setObjectId({storage_.getRegistryHandle(), abstractPoint, both.info.APntNum});
    point.refreshReferenceIds();
  }
  point.setObjectId({storage_.getRegistryHandle(), technicalPoint, both.coord.PntNum});
  if (KV7GPSMeasDataContainerC* const container = containerOf(point)) {
    container->written(both.coord);
  }
}

void KV7TechPointMapperC::updateObject(d_ObjectC* object) {
  checkWritable(object, true);
  auto& point = static_cast<TechnicalPointC&>(*object);
  // Only inserting can bring a new abstract point along; for an update it must be stored already.
  if (newPointOf(point)) {
    raise(ERR_Reference_Violated);
  }
  const std::unique_ptr<RecordC> record = recordOf(point);
  KV7_COORD& coord = record->as<KV7_PNTCOORD>().coord;
  const bool isDeleted = (point.getStatus() & TechnicalPointC::logDeleted) != 0;
  std::uint32_t leftPoint = 0;
  const short status = surveyjob::storage::onJob(storage_.getDbHandle(), [&](Job& job) {
    return updateCoordinate(job, coord, unsavedOf(point), leftPoint, true);
  });
  if (status == KV7_DUPLICATE_KEY) {
    makeWay(coord.PntNum);
  }
  checkStatus(status, isDeleted ? "KV7_DeleteTechnicalPoint()" : "KV7_Update()",
              ERR_Cannot_Modify_Object);
  if (KV7GPSMeasDataContainerC* const container = containerOf(point)) {
    container->written(coord);
  }
  // Stays 0 unless updateCoordinate has reported a number under which the abstract point goes on.
  if (leftPoint != 0) {
    storage_.getAbstractPoints().renumber(point.getObjectId().getUniqueId(), leftPoint);
  }
}

// Gives up the class that this position has in the file, so that another can take it. With A
// stored as 10 and B as 20, each wanting the other's, A's update meets a duplicate and A is stored
// as 35; then B can become 10. The status of this write is dropped, and the caller reports the
// duplicate.
void KV7TechPointMapperC::makeWay(std::uint32_t number) const {
  constexpr std::uint8_t toBeAveraged = 35;  // a point may have many of these
  const std::shared_ptr<RecordC> record = findRecord(number);
  KV7_COORD& coord = record->as<KV7_PNTCOORD>().coord;
  if (!surveyjob::storage::isLinked(coord)) {  // what another program has measured keeps its class
    coord.coordinateClass = toBeAveraged;
    (void)KV7_Update(storage_.getDbHandle(), coord, nullptr, nullptr);
  }
}

void KV7TechPointMapperC::deleteObject(const d_ObjectC::ObjectIdC& id) {
  checkWritable();
  checkId(id);
  KV7_COORD record{.PntNum = id.getUniqueId()};
  checkWrite(KV7_DelByKey(storage_.getDbHandle(), record), "KV7_DelByKey()",
             ERR_Cannot_Delete_Object);
}

RecordPtr KV7TechPointMapperC::readRecord(const d_ObjectC::ObjectIdC& id) const {
  RecordPtr record = storage_.getCached(stored_, id.getUniqueId());
  if (!record) {
    record = KV7ClassMapperC::readRecord(id);
    // Mostly the abstract point is wanted next.
    storage_.cache(stored_, record);
  }
  // The record may hold an abstract point alone, and then no technical point has this number.
  // Testing after the caching covers cached records too, and leaves the record there for the
  // abstract mapper.
  if ((record->as<KV7_PNTCOORD>().info.InfFlg & hasCoordinate) == 0) {
    throwStorageError(KV7_NOT_FOUND, "KV7_Find()", ERR_Object_Not_Found);
  }
  return record;
}

}  // namespace ODM
