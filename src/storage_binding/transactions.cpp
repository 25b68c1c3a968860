// A storage's transactions, the numbers of new objects, and the mappers.
#include "object_layer/core/raise.h"
#include "storage_binding/commit_frame.h"
#include "storage_binding/errors.h"
#include "storage_binding/mapper.h"
#include "storage_binding/storage.h"

namespace ODM {

bool KV7StorageC::isInTransaction() {
  return transactionLock_.has_value();
}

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
  transactionLock_.emplace(getStorageMutex());
  ownerTask_ = task;
  reservedKeys_.clear();
  if (KV7_OnStartTransaction(getDbHandle(), ownerTask_) != KV7_OK) {
    raise(ERR_Transaction_Failed);
  }
}

void KV7StorageC::checkpointTransaction() {
  const ObjectLayerLock lock(getStorageMutex());
  checkOpen();
  if (!isInTransaction()) {
    raise(ERR_No_Transaction);
  }
  KV7StorageCacheC::expireAll();
  const short handle = getDbHandle();
  if (frame_ && !frame_->isKept()) {
    checkStatus(frame_->keep(), "The commit of a job", ERR_Storage_Request_Failed);
  }
  abstractPoints_.keep();
  if (KV7_OnCheckPointTransaction(handle, ownerTask_) != KV7_OK) {
    raise(ERR_Transaction_Failed);
  }
}

void KV7StorageC::commitTransaction() {
  checkpointTransaction();
  if (KV7_OnCommitTransaction(getDbHandle(), ownerTask_) != KV7_OK) {
    raise(ERR_Transaction_Failed);
  }
  dropFrame();
  transactionLock_.reset();
}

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
  if (frame_) {
    frame_->drop();
    frame_ = nullptr;
  }
  abstractPoints_.drop();
}

void KV7StorageC::prepareWrite() {}

bool KV7StorageC::suppressCommitFlag() {
  return false;
}

// ---- Numbers

void KV7StorageC::checkWritable() const {
  checkOpen();
  if (access_ == AS_Read_Only) {
    raise(ERR_Database_Read_Only);
  }
  if (!transactionLock_) {
    raise(ERR_No_Transaction);
  }
}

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
  for (std::size_t missing = count > keys.size() ? count - keys.size() : 0; missing > 0;
       --missing) {
    keys.add(getNextPrimaryKey(classId));
  }
}

std::uint32_t KV7StorageC::takeReservedPrimaryKey(DomainClassIDEnumT classId) {
  const ObjectLayerLock lock(getStorageMutex());
  checkWritable();
  Keys& keys = reservedKeys_[classId];
  if (keys.empty()) {
    return getNextPrimaryKey(classId);
  }
  const std::uint32_t key = keys.front();
  keys.remove(key);
  return key;
}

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
  std::unique_ptr<ClassMapperI>& mapper = mappers_[classId - 1];
  if (!mapper) {
    mapper = stored->makeMapper ? stored->makeMapper(*this, *stored)
                                : std::make_unique<KV7ClassMapperC>(*this, *stored);
  }
  return mapper.get();
}

void KV7StorageC::releaseClassMapper(ClassMapperI*) {}

const StorageI::WriteOrder& KV7StorageC::getClassWriteOrder() {
  // What others refer to comes first.
  static const WriteOrder order = {
      {0, 10000}, {1, 600},   {2, 700},   {3, 500},   {4, 100},   {5, 1100},  {6, 850},
      {7, 900},   {8, 200},   {9, 800},   {10, 300},  {11, 400},  {12, 45},   {13, 50},
      {14, 55},   {15, 75},   {16, 65},   {17, 70},   {18, 60},   {19, 1500}, {20, 1600},
      {21, 1700}, {22, 1800}, {23, 1900}, {24, 1910}, {25, 1920}, {26, 2000}, {27, 2100},
      {28, 2400}, {29, 2200}, {30, 2500}, {31, 2300}, {32, 2600}, {33, 3000}};
  return order;
}

}  // namespace ODM
