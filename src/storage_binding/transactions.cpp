// A storage's transactions, the numbers of new objects, and the mappers.
#include "object_layer/core/raise.h"
#include "storage_binding/commit_frame.h"
#include "storage_binding/errors.h"
#include "storage_binding/mapper.h"
#include "storage_binding/storage.h"

namespace ODM {

namespace {

template <class T>
constexpr DomainClassIDEnumT idOf = ClassTraits<T>::id;

}  // namespace

// The held lock is itself the sign of a transaction, so there is no flag that could disagree with
// it.
bool KV7StorageC::isInTransaction() {
  return transactionLock_.has_value();
}

void KV7StorageC::checkInTransaction() const {
  checkOpen();
  if (!transactionLock_) {
    raise(ERR_No_Transaction);
  }
}

// A second start by the owning task does nothing and is not counted, so the first commit or abort
// ends the transaction. With allowDirtyReadOnly only the cache is emptied: no transaction begins,
// and checkInTransaction still raises if none was there before.
void KV7StorageC::startTransaction(bool allowDirtyReadOnly) {
  ObjectLayerLock lock(getStorageMutex());
  checkOpen();
  const std::uint32_t task = getCurrentTaskId();
  if (!allowDirtyReadOnly && isInTransaction()) {
    if (ownerTask_ != task) {
      raise(ERR_Transaction_Active);
    }
    return;
  }
  cache_.clear();  // others have changed their records since
  if (allowDirtyReadOnly) {
    return;
  }
  // This lock outlives the function and holds the storage until a commit or an abort resets it.
  // The local lock has the same mutex at this moment, so the mutex has to let its holder lock it
  // again.
  transactionLock_.emplace(getStorageMutex());
  ownerTask_ = task;
  // Numbers left over from an earlier transaction are not handed out in this one.
  reservedKeys_.clear();
  if (KV7_OnStartTransaction(getDbHandle(), ownerTask_) != KV7_OK) {
    raise(ERR_Transaction_Failed);
  }
}

// Keeps what has been written so far, but leaves the transaction and its lock in place. The frame
// is kept before the library hears of the checkpoint, so a failure there raises before the library
// is told.
void KV7StorageC::checkpointTransaction() {
  const ObjectLayerLock lock(getStorageMutex());
  checkInTransaction();
  const short handle = getDbHandle();
  // A frame that is kept already is passed over. So a checkpoint followed by commitTransaction,
  // which makes a checkpoint of its own, keeps the same frame once.
  if (frame_ && !frame_->isKept()) {
    checkStatus(frame_->keep(), "The commit of a job", ERR_Storage_Request_Failed);
  }
  if (KV7_OnCheckPointTransaction(handle, ownerTask_) != KV7_OK) {
    raise(ERR_Transaction_Failed);
  }
}

// The checkpoint does the keeping, and the end of the transaction comes after it. When either step
// raises, the lock stays and the transaction counts as open until abortTransaction is called.
void KV7StorageC::commitTransaction() {
  checkpointTransaction();
  if (KV7_OnCommitTransaction(getDbHandle(), ownerTask_) != KV7_OK) {
    raise(ERR_Transaction_Failed);
  }
  dropFrame();
  transactionLock_.reset();
}

// May be called without a transaction: then the cache and the frame go, and the library is not
// asked. The cache is emptied because it may have objects as the abandoned transaction left them.
void KV7StorageC::abortTransaction() {
  const ObjectLayerLock lock(getStorageMutex());
  cache_.clear();
  dropFrame();
  if (isInTransaction() && KV7_OnAbortTransaction(getDbHandle(), ownerTask_) != KV7_OK) {
    raise(ERR_Transaction_Failed);
  }
  transactionLock_.reset();
}

// What was not kept is taken back, also for connections that share the job: they are in the same
// commit.
void KV7StorageC::dropFrame() {
  // Without a frame there is nothing to do, so a second call does no harm. Setting it to null
  // makes the next commitUnitOfWork fetch another one.
  if (frame_) {
    frame_->drop();
    frame_ = nullptr;
  }
}

void KV7StorageC::prepareWrite() {}

bool KV7StorageC::suppressCommitFlag() {
  return false;
}

// ---- Numbers

void KV7StorageC::checkWritable() const {
  // The order decides which error is seen: a read-only storage raises ERR_Database_Read_Only even
  // when there is no transaction either.
  checkOpen();
  if (access_ == AS_Read_Only) {
    raise(ERR_Database_Read_Only);
  }
  checkInTransaction();
}

// The library puts the number into a fresh record, from which it is read back. A class whose
// records have no reserveNumber is refused with the same error as an id without a row.
std::uint32_t KV7StorageC::getNextPrimaryKey(DomainClassIDEnumT classId) const {
  const StoredClassT* const stored = storedClass(classId);
  if (!stored || !stored->record.reserveNumber) {
    raise(ERR_Unknown_Class);
  }
  RecordC record(stored->record);
  checkStatus(stored->record.reserveNumber(getDbHandle(), record.data()), "KV7_GetPrimaryKey()",
              ERR_No_More_Keys);
  return record.number();
}

void KV7StorageC::reservePrimaryKeys(DomainClassIDEnumT classId, std::uint32_t count) {
  const ObjectLayerLock lock(getStorageMutex());
  checkWritable();
  Keys& keys = reservedKeys_[classId];
  // Fills up to count instead of adding count: with 3 numbers waiting, a count of 5 fetches 2 and
  // a count of 2 fetches none. The comparison comes first because the unsigned difference would
  // wrap around. If the library refuses midway, the numbers fetched until then stay reserved.
  for (std::size_t missing = count > keys.size() ? count - keys.size() : 0; missing > 0;
       --missing) {
    keys.add(getNextPrimaryKey(classId));
  }
}

std::uint32_t KV7StorageC::takeReservedPrimaryKey(DomainClassIDEnumT classId) {
  const ObjectLayerLock lock(getStorageMutex());
  checkWritable();
  Keys& keys = reservedKeys_[classId];
  // Reserving is optional: without a waiting number, one is fetched directly.
  if (keys.empty()) {
    return getNextPrimaryKey(classId);
  }
  const std::uint32_t key = keys.front();
  // Taken out at once, so that the next call doesn't get the same number.
  keys.remove(key);
  return key;
}

// Asks for no transaction. The number waits with the reserved ones and may be taken again until
// the next startTransaction clears them.
void KV7StorageC::returnPrimaryKey(DomainClassIDEnumT classId, std::uint32_t key) {
  const ObjectLayerLock lock(getStorageMutex());
  reservedKeys_[classId].add(key);
}

// ---- Classes

ClassMapperI* KV7StorageC::getClassMapper(DomainClassIDEnumT classId) {
  const ObjectLayerLock lock(getStorageMutex());
  checkOpen();
  const StoredClassT* const stored = storedClass(classId);
  if (!stored) {
    raise(ERR_Unknown_Class);
  }
  // The test for null above also keeps the index in range, as only ids from 1 to numberOfClasses
  // have a row.
  std::unique_ptr<ClassMapperI>& mapper = mappers_[classId - 1];
  // Made at the first request and then kept, so later calls for the class get the same mapper.
  if (!mapper) {
    mapper = stored->makeMapper ? stored->makeMapper(*this, *stored)
                                : std::make_unique<KV7ClassMapperC>(*this, *stored);
  }
  return mapper.get();
}

// The storage owns its mappers and goes on using them, so callers have nothing to give back.
void KV7StorageC::releaseClassMapper(ClassMapperI*) {}

// commitUnitOfWork sorts by these places and deletes from the far end: JobC with 100 sorts before
// VectorC with 850 when writing and after it when deleting. Classes from the place of FeatureC on,
// 1500, are written in a second pass, so moving a class across that value changes its pass. The
// entry for id 0 gives its place, 10000, to classes that are not listed and has to stay, since the
// sort looks it up.
const StorageI::WriteOrder& KV7StorageC::getClassWriteOrder() {
  // What others refer to comes first. It stays: tasks may commit while the program ends.
  static const WriteOrder& order = *new WriteOrder{{idOf<EllipsoidC>, 45},
                                                   {idOf<GeoidModelC>, 50},
                                                   {idOf<LOCGModelC>, 55},
                                                   {idOf<ProjectionC>, 60},
                                                   {idOf<TransformationC>, 65},
                                                   {idOf<TransformationSetC>, 70},
                                                   {idOf<ControlPointPairC>, 75},
                                                   {idOf<JobC>, 100},
                                                   {idOf<InstrumentInfoC>, 200},
                                                   {idOf<ZNTCalibrationC>, 300},
                                                   {idOf<ZNTCorrectionC>, 400},
                                                   {idOf<ApplicationC>, 500},
                                                   {idOf<AbstractPointC>, 600},
                                                   {idOf<TechnicalPointC>, 700},
                                                   {idOf<ZNTInstrumentSetupC>, 800},
                                                   {idOf<VectorC>, 850},
                                                   {idOf<ZNTMeasurementC>, 900},
                                                   {idOf<PointResultC>, 1100},
                                                   {idOf<FeatureC>, 1500},
                                                   {idOf<FeatureRelationC>, 1600},
                                                   {idOf<FeatureResultC>, 1700},
                                                   {idOf<RoadStationingC>, 1800},
                                                   {idOf<RoadStationEquationC>, 1900},
                                                   {idOf<RoadSuperElevationC>, 1910},
                                                   {idOf<RoadPathStationC>, 1920},
                                                   {idOf<CodeGroupC>, 2000},
                                                   {idOf<CodeDescriptorC>, 2100},
                                                   {idOf<CodeAttributeDescriptorC>, 2200},
                                                   {idOf<FreeCodeC>, 2300},
                                                   {idOf<CodeInstanceC>, 2400},
                                                   {idOf<CodeAttributeInstanceC>, 2500},
                                                   {idOf<GpsReferenceStationC>, 2600},
                                                   {idOf<JobAttachmentC>, 3000},
                                                   {0, 10000}};
  return order;
}

}  // namespace ODM
