#include "object_layer/core/connection.h"

#include <atomic>
#include <mutex>

#include "object_layer/core/database.h"
#include "object_layer/core/instance.h"
#include "object_layer/core/locks.h"
#include "object_layer/core/raise.h"

namespace ODM {

namespace {

std::atomic<void (*)()> storageStarter{nullptr};

InstanceC<StorageFactoryRegistryC>& registry() {
  static auto& place = *new InstanceC<StorageFactoryRegistryC>;
  return place;
}

}  // namespace

void setStorageStarter(void (*starter)()) {
  storageStarter = starter;
}

void startStorage() {
  if (void (*const starter)() = storageStarter) {
    starter();
  }
}

// ---- Kinds of storage

std::shared_ptr<StorageFactoryRegistryC> StorageFactoryRegistryC::instance() {
  return registry().get();
}
bool StorageFactoryRegistryC::exists() {
  return registry().exists();
}
void StorageFactoryRegistryC::cleanUp() {
  registry().reset();
}

bool StorageFactoryRegistryC::registerFactory(const std::string& name,
                                              AbstractStorageFactoryI* factory) {
  const std::lock_guard lock(guard_);
  return !name.empty() && factory && factories_.emplace(name, factory).second;
}

bool StorageFactoryRegistryC::unregisterFactory(const std::string& name) {
  bool isEmpty = false;
  {
    const std::lock_guard lock(guard_);
    factories_.erase(name);
    isEmpty = factories_.empty();
  }
  if (isEmpty) {
    cleanUp();
  }
  return true;
}

AbstractStorageFactoryI* StorageFactoryRegistryC::findFactory(const std::string& name) const {
  const ObjectLayerLock wait(getStorageFactoryMutex());
  const std::lock_guard lock(guard_);
  const auto found = factories_.find(name);
  return found != factories_.end() ? found->second : nullptr;
}

// ---- Connections

API::BaseC* FileInfoC::GetApiBase() const {
  return apiHandle(*this, HandleRole::fileInfo);
}

ConnectionC::~ConnectionC() {
  if (database_) {
    database_->detachConnection();
  }
  if (storage_) {
    try {
      storage_->setNumRectObjectsPerQuadTreeNode(0, false);
    } catch (...) {  // it goes in any case
    }
  }
}

API::BaseC* ConnectionC::GetApiBase() const {
  return apiHandle(*this, HandleRole::connection);
}

StorageI& ConnectionC::storage() const {
  if (!storage_) {
    raise(ERR_Not_Connected);
  }
  return *storage_;
}

StorageI& ConnectionC::connected() const {
  if (!isConnected()) {
    raise(ERR_Not_Connected);
  }
  return *storage_;
}

bool ConnectionC::selectStorageType(const char* factoryName) {
  const bool isGiven = factoryName && *factoryName != 0;
  factory_ = StorageFactoryRegistryC::instance()->findFactory(isGiven ? factoryName
                                                                      : defaultStorageFactoryName);
  return factory_ != nullptr;
}

void ConnectionC::connect(const char* address) {
  if (!factory_) {
    raise(ERR_Storage_Not_Initialised);
  }
  if (storage_) {
    raise(ERR_Already_Connected);
  }
  std::unique_ptr<StorageI> storage(factory_->createStorage());
  if (!storage) {
    raise(ERR_Storage_Not_Initialised);
  }
  storage->connect(address);
  storage_ = std::move(storage);
}

void ConnectionC::disconnect() {
  if (!storage_) {
    return;
  }
  if (database_) {
    database_->dropStorage();
  }
  storage_->disconnect();
  storage_ = nullptr;
}

const char* ConnectionC::getAddress() const {
  return isConnected() ? storage_->getAddress() : nullptr;
}

std::string ConnectionC::getPlace(const char* name) const {
  const char* const address = getAddress();
  return std::string(address ? address : "") + '/' + (name ? name : "");
}

void ConnectionC::getStorageVersion(std::uint32_t& version) {
  connected().getStorageVersion(version);
}

void ConnectionC::produceUniqueDatabaseName(char* buffer) {
  if (!buffer) {
    raise(ERR_Null_Pointer);
  }
  connected().produceUniqueDatabaseName(buffer);
}

void ConnectionC::copyCodelist(const char* targetDatabase, const char* targetDirectory,
                               const char* sourceDatabase, const char* sourceDirectory) {
  if (!targetDatabase || !sourceDatabase) {
    raise(ERR_Null_Pointer);
  }
  connected().copyCodelist(targetDatabase, targetDirectory, sourceDatabase, sourceDirectory);
}

void ConnectionC::createDatabase(const char* name) {
  const std::string place = getPlace(name);
  connected().createDatabase(name);
  // Another program may have removed the last one.
  DatabaseRegistryC::instance().forgetPlace(place);
}
void ConnectionC::removeDatabase(const char* name) {
  const std::string place = getPlace(name);
  connected().removeDatabase(name);
  DatabaseRegistryC::instance().forgetPlace(place);
}
bool ConnectionC::isDatabaseOpen(const char* name) {
  return connected().isDatabaseOpen(name);
}

bool ConnectionC::getFirstDatabaseInfo(DatabaseInfoC* info) {
  return connected().getFirstDatabaseInfo(info);
}

bool ConnectionC::getNextDatabaseInfo(DatabaseInfoC* info) {
  return connected().getNextDatabaseInfo(info);
}

void ConnectionC::forceDatabaseInfoRefresh(bool flag) {
  storage().forceDatabaseInfoRefresh(flag);
}

std::uint32_t ConnectionC::getSize(const char* name) {
  StorageI& storage = connected();
  return storage.isDatabaseOpen(name) ? storage.getSizeOfOpenDatabase(name)
                                      : storage.getSizeOfClosedDatabase(name);
}

std::uint32_t ConnectionC::getSizeOfLocalCodelist(const char* name) {
  return connected().getSizeOfLocalCodelist(name);
}

bool ConnectionC::isEmpty(const char* name) {
  connected();
  ConnectionC temporary;  // the walk through the files is a state of its storage
  temporary.factory_ = factory_;
  temporary.connect(getAddress());
  StorageI& storage = temporary.connected();
  if (storage.isDatabaseOpen(name)) {
    raise(ERR_Database_Locked);
  }
  FileInfoC file;
  return !storage.queryDatabaseFile(name, file, false) ||
         !storage.queryDatabaseFile(name, file, true);
}

const char* ConnectionC::getGlobalTrafoSetName() {
  return storage().getGlobalTrafoSetName();
}

void ConnectionC::compactDatabase(const DatabaseInfoC* database, const char* directory) {
  storage().compactDatabase(database, directory);
}

void ConnectionC::compactGlobalTrafoSet(const char* directory) {
  storage().compactGlobalTrafoSet(directory);
}

void ConnectionC::setNumRectObjectsPerQuadTreeNode(std::uint32_t count) {
  storage().setNumRectObjectsPerQuadTreeNode(count, true);
}

void ConnectionC::activateStdMDBConnection() {
  if (SDI::VyxMdbInterface* const interface = SDI::VyxMdbInterface::getVyxMdbInterface()) {
    interface->set_pfReadMdbPointRecord(SDI::readPointRecFromMDB);
    interface->set_pfSaveMdbPointRecord(nullptr);
    interface->set_pfUpdateMdbPointRecord(nullptr);
  }
}

}  // namespace ODM
