#include "storage_binding/open_databases.h"

#include <surveyjob/storage.h>

#include <algorithm>

#include "object_layer/core/locks.h"
#include "storage_binding/storage.h"

namespace ODM {

short closeJob(short handle) {
  const short status = KV7_Close(handle);
  return status == KV7_NO_DATABASE ? short{KV7_OK} : status;
}

// Never destroyed: storages may live until the very end of the process.
KV7StorageRegistryC& KV7StorageRegistryC::instance() {
  static auto& registry = *new KV7StorageRegistryC;
  return registry;
}

AccessStatusEnumT KV7StorageRegistryC::strongestAccessMode(const std::string& databaseKey) const {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  AccessStatusEnumT strongest = AS_Not_Open;
  for (const auto& [storage, entry] : entries_) {
    if (entry.databaseKey == databaseKey) {
      strongest = std::max(strongest, std::min<AccessStatusEnumT>(entry.access, AS_Exclusive));
    }
  }
  return strongest;
}

KV7StorageRegistryC::Decision KV7StorageRegistryC::decideOpen(const std::string& databaseKey,
                                                              AccessStatusEnumT access) const {
  if (databaseKey.empty() || access == AS_Not_Open) {
    return Decision::refuse;
  }
  const AccessStatusEnumT present = strongestAccessMode(databaseKey);
  return present == AS_Not_Open                              ? Decision::open
         : present == AS_Exclusive || access == AS_Exclusive ? Decision::refuse
                                                             : Decision::share;
}

short KV7StorageRegistryC::handleOf(const std::string& databaseKey) const {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  const auto found = std::ranges::find_if(
      entries_, [&](const auto& each) { return each.second.databaseKey == databaseKey; });
  return found == entries_.end() ? short{-1} : found->second.handle;
}

bool KV7StorageRegistryC::isOpenInAnotherStorage(const KV7StorageC& storage) const {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  const auto own = entries_.find(&storage);
  return own != entries_.end() && std::ranges::any_of(entries_, [&](const auto& each) {
           return each.first != &storage && each.second.databaseKey == own->second.databaseKey;
         });
}

std::vector<DatabaseRegistryHandleC> KV7StorageRegistryC::sharedDatabases(
    const KV7StorageC& storage) const {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  const std::string& databaseKey = entries_.at(&storage).databaseKey;
  std::vector<DatabaseRegistryHandleC> databases;
  for (const auto& [other, entry] : entries_) {
    if (entry.databaseKey == databaseKey) {
      databases.push_back(other->getRegistryHandle());
    }
  }
  return databases;
}

void KV7StorageRegistryC::registerStorage(const KV7StorageC& storage,
                                          const std::string& databaseKey, AccessStatusEnumT access,
                                          short handle) {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  entries_.insert_or_assign(&storage, Entry{databaseKey, access, handle});
}

void KV7StorageRegistryC::setHandle(const KV7StorageC& storage, short handle) {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  entries_.at(&storage).handle = handle;
}

bool KV7StorageRegistryC::unregisterStorage(const KV7StorageC& storage) {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  return entries_.erase(&storage) != 0;
}

void KV7StorageRegistryC::leaveOpen(const KV7StorageC& storage) {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  if (const auto own = entries_.find(&storage); own != entries_.end()) {
    leftOpen_[own->second.databaseKey] = own->second.handle;
    entries_.erase(own);
  }
}

short KV7StorageRegistryC::closeLeftOpen(const std::string& databaseKey) {
  const ObjectLayerLock lock(getKV7StorageRegistryMutex());
  const auto left = leftOpen_.find(databaseKey);
  if (left == leftOpen_.end()) {
    return KV7_OK;
  }
  const short status = closeJob(left->second);
  if (status == KV7_OK) {
    leftOpen_.erase(left);
  }
  return status;
}

}  // namespace ODM
