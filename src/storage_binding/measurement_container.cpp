#include "storage_binding/measurement_container.h"

#include <cstring>
#include <utility>

#include "object_layer/core/locks.h"
#include "object_layer/core/transaction.h"
#include "storage_binding/errors.h"
#include "storage_binding/storage.h"

namespace ODM {

namespace {

bool isSet(const KV7_MDB_RECNUM& link) {
  return link.number != 0 || link.link[0] != 0;
}

KV7_MDB_RECNUM linkOf(const KV7_COORD& record) {
  KV7_MDB_RECNUM link{.number = record.MdbRecNum};
  std::memcpy(link.link, record.mdbLink, sizeof record.mdbLink);
  return link;
}

}  // namespace

KV7GPSMeasDataContainerC::KV7GPSMeasDataContainerC(DatabaseRegistryHandleC database,
                                                   const KV7_COORD* link,
                                                   const SDI::GPSMeasDataImplC* data)
    : GPSMeasDataContainerC(data), database_(std::move(database)), isLoaded_(data != nullptr) {
  if (link) {
    link_ = linkOf(*link);
    hasData_ |= isSet(link_);
  }
}

void KV7GPSMeasDataContainerC::setData(const SDI::GPSMeasDataImplC& data) {
  GPSMeasDataContainerC::setData(data);
  isLoaded_ = true;
}

bool KV7GPSMeasDataContainerC::getData(SDI::GPSMeasDataImplC* data) {
  if (hasData_ && !isLoaded_) {
    load();
  }
  return GPSMeasDataContainerC::getData(data);
}

void KV7GPSMeasDataContainerC::load() {
  d_TransactionC::currentActive();
  const ObjectLayerLock transactionLock(getTransactionMutex());
  const ObjectLayerLock storageLock(getStorageMutex());
  const short handle = KV7StorageC::of(database_).getDbHandle();
  isLoaded_ = true;
  const short status = KV7_ReadMDBRecord(handle, link_, &data_);
  hasData_ = status == KV7_OK;
  checkStatus(status, "KV7_ReadMDBRecord()", ERR_Object_Not_Found);
}

const SDI::GPSMeasDataImplC* KV7GPSMeasDataContainerC::unsaved(bool isPositionModified) const {
  return hasData_ && isLoaded_ && (!isSet(link_) || isModified_ || isPositionModified) ? &data_
                                                                                       : nullptr;
}

void KV7GPSMeasDataContainerC::putLink(KV7_COORD& record) const {
  record.MdbRecNum = link_.number;
  std::memcpy(record.mdbLink, link_.link, sizeof record.mdbLink);
}

void KV7GPSMeasDataContainerC::written(const KV7_COORD& record) {
  link_ = linkOf(record);
  isModified_ = false;
}

}  // namespace ODM
