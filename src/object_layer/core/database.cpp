#include "object_layer/core/database.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "object_layer/core/connection.h"
#include "object_layer/core/database_event.h"
#include "object_layer/core/locks.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"

namespace ODM {

namespace {

constexpr std::uint32_t libraryVersion = 3 | 1 << 26;

}  // namespace

API::BaseC* DatabaseInfoC::GetApiBase() const {
  return apiHandle(*this, HandleRole::databaseInfo);
}

API::BaseC* DatabaseEventC::GetApiBase() const {
  return apiHandle(*this, HandleRole::databaseEvent);
}

d_DatabaseC::d_DatabaseC(const char* name) : name_(name ? name : "") {
  shareHandles();
  own_ = DatabaseRegistryC::instance().registerDatabase(this, name_);
}

d_DatabaseC& d_DatabaseC::operator=(const d_DatabaseC& other) {
  if (this == &other || other.getRegistryHandle() == own_) {  // the other one's second name is ours
    return *this;
  }
  std::string name = other.name_;
  std::vector<DatabaseObserverI*> observers = other.observers_;
  dropStorage();
  if (connection_) {
    connection_->releaseDatabase();
    connection_ = nullptr;
  }
  name_ = std::move(name);
  observers_ = std::move(observers);
  other_ = other.getRegistryHandle();
  return *this;
}

d_DatabaseC::~d_DatabaseC() {
  dropStorage();
  notifyDestroyed();
  if (connection_) {
    connection_->releaseDatabase();
  }
  own_.getEntry()->setState(DatabaseRegistryEntryC::destroyed);
  own_.release();
  try {
    DatabaseRegistryC::instance().purge();
  } catch (...) {  // the next database that ends does it
  }
}

API::BaseC* d_DatabaseC::GetApiBase() const {
  return apiHandle(*this, HandleRole::database);
}

void d_DatabaseC::getOOLayerVersion(std::uint32_t& version) {
  version = libraryVersion;
}

void d_DatabaseC::useConnection(ConnectionC* connection) {
  if (!connection) {
    raise(ERR_Invalid_Connection);
  }
  if (connection->isAlreadyUsedByDatabase()) {
    raise(ERR_Connection_In_Use);
  }
  dropStorage();  // it is the former connection's, and goes with it
  if (connection_) {
    connection_->releaseDatabase();
  }
  connection->useByDatabase(this);
  connection_ = connection;
}

void d_DatabaseC::open(const char* name, AccessStatusEnumT access) {
  StorageI* const storage = connection_ ? connection_->getStorage() : nullptr;
  if (!storage) {
    raise(ERR_Not_Connected);
  }
  const TurnC turn;
  other_.release();
  storage_ = storage;
  DatabaseRegistryEntryC& entry = *own_.getEntry();
  const std::uint32_t user =
      DatabaseRegistryC::instance().userAt(entry, connection_->getPlace(name));
  storage->openDatabase(name, access, {&entry, user});
  entry.setOpen(user);
  own_ = {&entry, user};
}

// The turn: a storage does not close amid the transaction of another task.
void d_DatabaseC::close() {
  const TurnC turn;
  StorageI& storage = openStorage();
  if (!other_.isNull()) {
    other_.release();
    return;
  }
  storage.closeDatabase();
  own_.getEntry()->setState(DatabaseRegistryEntryC::closed);
  storage_ = nullptr;
}

void d_DatabaseC::dropStorage() noexcept {
  if (!storage_) {  // at most a second name
    other_.release();
    return;
  }
  std::optional<TurnC> turn;
  try {
    turn.emplace();
    storage_->closeDatabase();
  } catch (...) {  // it goes in any case
  }
  own_.getEntry()->setState(DatabaseRegistryEntryC::closed);
  storage_ = nullptr;
}

void d_DatabaseC::detachConnection() noexcept {
  dropStorage();
  connection_ = nullptr;
}

StorageI* d_DatabaseC::getStorage() const {
  if (other_.isNull()) {
    return storage_;
  }
  const d_DatabaseC* const other = other_.getDatabase();
  return other ? other->storage_ : nullptr;
}

StorageI& d_DatabaseC::openStorage() const {
  StorageI* const storage = getStorage();
  if (!storage) {
    raise(ERR_Not_Connected);
  }
  return *storage;
}

const DatabaseRegistryHandleC& d_DatabaseC::getRegistryHandle() const {
  return other_.isNull() ? own_ : other_;
}

void d_DatabaseC::flushOutWriteBuffersToFiles() {
  openStorage().flushOutWriteBuffersToFiles();
}

std::uint32_t d_DatabaseC::getSize() const {
  return openStorage().getSize();
}

std::uint32_t d_DatabaseC::getSizeOfTransformationSet(const d_Ref_AnyC& transformationSet) const {
  return openStorage().getSizeOfTransformationSet(transformationSet);
}

void d_DatabaseC::setSpecificParameter(const char* name, const wchar_t* value) {
  openStorage().setSpecificParameter(name, value);
}

const wchar_t* d_DatabaseC::getSpecificParameter(const char* name) const {
  return openStorage().getSpecificParameter(name);
}

d_Ref_AnyC d_DatabaseC::lookup_object(const char* name) const {
  return d_Ref_AnyC(openStorage().lookupRegisteredObject(name));
}

GPSMeasDataContainerC* d_DatabaseC::createGPSMeasDataContainer(
    const SDI::GPSMeasDataImplC* data) const {
  return openStorage().createGPSMeasDataContainer(data);
}

void d_DatabaseC::set_object_name(const d_Ref_AnyC&, const char*) {
  raise(ERR_Not_Implemented);
}

const char* d_DatabaseC::getDBName() const {
  StorageI* const storage = getStorage();
  try {
    return storage ? storage->getDatabaseName() : nullptr;
  } catch (const DbErrorC&) {
    return nullptr;
  }
}

AccessStatusEnumT d_DatabaseC::getAccessStatus() const {
  StorageI* const storage = getStorage();
  try {
    return storage ? storage->getAccessStatus() : AccessStatusEnumT{AS_Not_Open};
  } catch (const DbErrorC&) {
    return AS_Not_Open;
  }
}

// ---- Observers

bool d_DatabaseC::addObserver(DatabaseObserverI* observer) {
  if (!observer) {
    return false;
  }
  const ObjectLayerLock lock(getTransactionMutex());
  if (std::find(observers_.begin(), observers_.end(), observer) != observers_.end()) {
    return false;
  }
  const std::lock_guard change(observerGuard_);
  observers_.push_back(observer);
  return true;
}

bool d_DatabaseC::removeObserver(DatabaseObserverI* observer) {
  const ObjectLayerLock lock(getTransactionMutex());
  const auto found = std::find(observers_.begin(), observers_.end(), observer);
  if (found == observers_.end()) {
    return false;
  }
  const std::lock_guard change(observerGuard_);
  observers_.erase(found);
  return true;
}

std::uint32_t d_DatabaseC::getObserverCount() const {
  const std::lock_guard look(observerGuard_);
  return static_cast<std::uint32_t>(observers_.size());
}

bool d_DatabaseC::getObserver(std::uint32_t index, DatabaseObserverI** observer) const {
  const std::lock_guard look(observerGuard_);
  if (!observer || index >= observers_.size()) {
    return false;
  }
  *observer = observers_[index];
  return true;
}

void d_DatabaseC::tell(DatabaseObserverI* observer, const DatabaseEventC& event) const noexcept {
  if (std::find(observers_.begin(), observers_.end(), observer) == observers_.end()) {
    return;
  }
  try {
    observer->notify(&event);
  } catch (...) {  // an observer stops neither a commit nor the end of a database
  }
}

void d_DatabaseC::notifyDestroyed() noexcept {
  for (std::size_t i = 0; i < observers_.size();) {
    DatabaseObserverI* const observer = observers_[i];
    tell(observer, DatabaseEventC(DatabaseEventTypes::EK_Database_Destroyed, 0, this, 0, 0, nullptr,
                                  nullptr, nullptr));
    if (i < observers_.size() && observers_[i] == observer) {  // it may leave when it hears of it
      ++i;
    }
  }
}

}  // namespace ODM
