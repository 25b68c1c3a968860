#include "storage_binding/storage.h"

#include <cstring>
#include <cwchar>

#include "object_layer/core/database.h"
#include "object_layer/core/raise.h"
#include "storage_binding/errors.h"
#include "storage_binding/measurement_container.h"
#include "storage_binding/open_databases.h"
#include "storage_binding/project_scope.h"
#include "storage_binding/stored_class.h"
#include "storage_library/jobs/library.h"

namespace ODM {

namespace {

constexpr const char* sharedDatabase = "GLOBAL_TRAFO_SET";
constexpr std::uint32_t storageVersion = 0x1000005B;
constexpr std::size_t longestAddress = 239;
constexpr std::size_t longestName = 96;

constexpr const char* securityParameter = "SecurityLevel";
constexpr const wchar_t* securityLevels[] = {L"HIGH", L"MEDIUM", L"LOW"};  // as the library counts

using Decision = KV7StorageRegistryC::Decision;

template <class Action>
void ignoringErrors(Action&& action) noexcept {
  try {
    action();
  } catch (...) {
  }
}

}  // namespace

KV7StorageC::KV7StorageC() {
  const ObjectLayerLock lock(getStorageMutex());
  (void)KV7_Init(INIT_MODE::Normal);  // once for the process
}

KV7StorageC::~KV7StorageC() {
  ignoringErrors([this] { abortTransaction(); });
  ignoringErrors([this] { disconnect(); });
  ignoringErrors([this] { KV7StorageRegistryC::instance().unregisterStorage(*this); });
}

KV7StorageC& KV7StorageC::of(const DatabaseRegistryHandleC& database) {
  d_DatabaseC* const present = database.isOpen() ? database.getDatabase() : nullptr;
  StorageI* const storage = present ? present->getStorage() : nullptr;
  if (!storage) {
    raise(ERR_Database_Closed);
  }
  return static_cast<KV7StorageC&>(*storage);
}

// ---- The directory

void KV7StorageC::connect(const char* address) {
  const ObjectLayerLock lock(getStorageMutex());
  const std::string path = address ? address : "";
  if (path.size() < 2 || path.size() > longestAddress || path.front() != '/') {
    raise(ERR_Invalid_Address);
  }
  if (isConnected()) {
    raise(ERR_Already_Connected);
  }
  char reported[252] = {};
  short status = KV7_SetWorkDB(path.c_str());
  if (status == KV7_OK) {
    status = KV7_GetWorkDB(reported);
  }
  checkStatus(status, "KV7_SetWorkDB()", ERR_Cannot_Connect);
  address_ = reported;
}

void KV7StorageC::disconnect() {
  const ObjectLayerLock lock(getStorageMutex());
  if (access_ != AS_Not_Open) {
    ignoringErrors([this] { closeDatabase(); });
  }
  if (access_ != AS_Not_Open) {
    KV7StorageRegistryC::instance().leaveOpen(*this);
    leaveDatabase();
  }
  address_.clear();
}

// The library has one work directory for the process.
void KV7StorageC::selectWorkDatabase() const {
  if (!address_.empty() && surveyjob::storage::library().workDirectory != address_) {
    checkStatus(KV7_SetWorkDB(address_.c_str()),
                "call to KV7_GetWorkDB() or to KV7_SetWorkDB() fails.\n", ERR_Cannot_Connect);
  }
}

void KV7StorageC::checkConnected() const {
  if (address_.empty()) {
    raise(ERR_Not_Connected);
  }
}

void KV7StorageC::checkName(const char* name) const {
  using surveyjob::storage::isFileName;
  constexpr std::size_t longestFileName = 64;
  const std::string text = name ? name : "";
  // A longer one can't be that of a database, but has the form of a name.
  const bool isName = text.size() <= longestFileName
                          ? isFileName(text)
                          : text.size() <= longestName &&
                                isFileName(text.substr(0, longestFileName)) &&
                                isFileName('-' + text.substr(longestFileName));
  if (!isName) {
    raise(ERR_Invalid_Database_Name);
  }
  checkConnected();
}

std::string KV7StorageC::makeDatabaseKey(const std::string& name) const {
  return name + '@' + address_ + "(Varok_Mosda4)";
}

// ---- The database

bool KV7StorageC::isDatabaseOpen(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  return KV7StorageRegistryC::instance().isOpen(makeDatabaseKey(name));
}

short KV7StorageC::findProject(const std::string& name, KV7_PROJECT& project) {
  if (name.size() >= sizeof project.name) {  // cut, it might be another one's
    return KV7_NOT_FOUND;
  }
  const ProjectScope scope;
  const auto find = [&] {
    name.copy(project.name, name.size());
    return KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0);
  };
  const short status = find();
  if (status != KV7_NOT_FOUND) {
    return status;
  }
  KV7_ForceProjectListRefresh(true);
  return find();
}

void KV7StorageC::openDatabase(const char* name, AccessStatusEnumT access,
                               const DatabaseRegistryHandleC& database) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  if (access_ != AS_Not_Open) {
    raise(ERR_Database_Open);
  }
  if (access == AS_Not_Open) {
    raise(ERR_Access_Status_Refused);
  }
  selectWorkDatabase();
  const std::string key = makeDatabaseKey(name);
  KV7StorageRegistryC& registry = KV7StorageRegistryC::instance();
  const Decision decision = registry.decideOpen(key, access);
  if (decision == Decision::refuse) {
    raise(ERR_Database_Locked);
  }
  KV7_PROJECT project;
  short handle = decision == Decision::share ? registry.handleOf(key) : short{0};
  try {
    databaseName_ = name;
    registry.registerStorage(*this, key, access, handle);
    if (std::strcmp(name, sharedDatabase) != 0) {
      short status = findProject(name, project);
      if (status == KV7_OK && decision == Decision::open) {
        checkStatus(registry.closeLeftOpen(key), "KV7_Close()", ERR_Cannot_Close_Database);
        status = KV7_Open(project, handle, KV7_OPENMODE::Exclusive);
      }
      if (status == KV7_NOT_FOUND) {  // perhaps it is the folder that has a wrong name
        DbErrorC::throwSpecializedError(ERR_Database_Not_Found, address_ + name, nullptr,
                                        __builtin_FILE(), __builtin_LINE());
      }
      checkStatus(status, "KV7_Open( Project )", ERR_Cannot_Open_Database);
    }
  } catch (...) {
    (void)registry.unregisterStorage(*this);
    databaseName_.clear();
    throw;
  }
  registry.setHandle(*this, handle);  // nothing can fail any more
  handle_ = handle;
  access_ = access;
  jobKey_ = project.projectNumber;
  database_ = database;
  ignoringErrors([this] { setSpecificParameter(securityParameter, L"MEDIUM"); });
}

void KV7StorageC::closeDatabase() {
  const ObjectLayerLock lock(getStorageMutex());
  ignoringErrors([this] { abortTransaction(); });
  dropFrame();
  mappers_ = {};
  cache_.clear();
  if (access_ == AS_Not_Open) {
    return;
  }
  KV7StorageRegistryC& registry = KV7StorageRegistryC::instance();
  if (!registry.isOpenInAnotherStorage(*this)) {
    checkStatus(closeJob(getDbHandle()), "KV7_Close()", ERR_Cannot_Close_Database);
  }
  (void)registry.unregisterStorage(*this);
  leaveDatabase();
}

void KV7StorageC::leaveDatabase() {
  databaseName_.clear();
  access_ = AS_Not_Open;
  handle_ = -1;
  jobKey_ = 0;
}

d_ObjectC::ObjectIdC KV7StorageC::lookupRegisteredObject(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  if (!name || *name == 0) {
    raise(ERR_Invalid_Object_Name);
  }
  checkOpen();
  return std::strcmp(name, "JOB") == 0
             ? d_ObjectC::ObjectIdC(database_, ClassTraits<JobC>::id, jobKey_)
             : d_ObjectC::ObjectIdC();
}

short KV7StorageC::getDbHandle() const {
  if (handle_ == 0) {
    selectWorkDatabase();
  }
  return handle_;
}

surveyjob::storage::Job& KV7StorageC::getJob() const {
  surveyjob::storage::Job* job = nullptr;
  checkStatus(static_cast<short>(KV7_SelectCoordSysDb(getDbHandle(), job)), "KV7_SelectDatabase()",
              ERR_Database_Closed);
  return *job;
}

RecordPtr KV7StorageC::getCached(const StoredClassT& stored, std::uint32_t number) const {
  return cache_.get(stored.id, number, stored.changeMark(getJob()));
}

void KV7StorageC::cache(const StoredClassT& stored, const RecordPtr& record) {
  cache_.put(stored.id, record->number(), stored.changeMark(getJob()), record);
}

void KV7StorageC::checkOpen() const {
  if (access_ == AS_Not_Open) {
    raise(ERR_Database_Closed);
  }
}

// ---- Parameters and simple answers

void KV7StorageC::setSpecificParameter(const char* name, const wchar_t* value) {
  const ObjectLayerLock lock(getStorageMutex());
  if (!name || *name == 0) {
    raise(ERR_Empty_Key);
  }
  if (std::strcmp(name, securityParameter) != 0) {
    raise(ERR_Invalid_String_Value);
  }
  checkOpen();
  std::int32_t level = 0;
  for (const wchar_t* known : securityLevels) {
    if (value && std::wcscmp(known, value) == 0) {
      if (KV7_SetSecurityLevel(getDbHandle(), KV7_SECLEVEL{level}) != KV7_OK) {
        raise(ERR_Cannot_Set_Caching);
      }
      return;
    }
    ++level;
  }
  raise(ERR_Invalid_String_Value);
}

const wchar_t* KV7StorageC::getSpecificParameter(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  if (!name || *name == 0) {
    raise(ERR_Empty_Key);
  }
  if (std::strcmp(name, securityParameter) != 0) {
    return nullptr;
  }
  checkOpen();
  auto level = KV7_SECLEVEL{-1};
  (void)KV7_GetSecurityLevel(getDbHandle(), level);
  const auto place = static_cast<std::size_t>(level);
  return place < std::size(securityLevels) ? securityLevels[place] : nullptr;
}

const char* KV7StorageC::getAddress() {
  return address_.empty() ? nullptr : address_.c_str();
}

const char* KV7StorageC::getDatabaseName() {
  return databaseName_.empty() ? nullptr : databaseName_.c_str();
}

const char* KV7StorageC::getGlobalTrafoSetName() {
  return sharedDatabase;
}

bool KV7StorageC::isConnected() {
  return !address_.empty();
}

AccessStatusEnumT KV7StorageC::getAccessStatus() {
  return access_;
}

void KV7StorageC::getStorageVersion(std::uint32_t& version) {
  version = storageVersion;
}

GPSMeasDataContainerC* KV7StorageC::createGPSMeasDataContainer(const SDI::GPSMeasDataImplC* data) {
  return new KV7GPSMeasDataContainerC(database_, nullptr, data);
}

void KV7StorageC::flushOutWriteBuffersToFiles() {
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  selectWorkDatabase();
  // The shared coordinate systems open again when they are needed, as a job's files do.
  checkStatus(handle_ == 0 ? KV7_Close(0) : KV7_CloseAllPrjFiles(handle_),
              "KV7_CloseAllPrjFiles(short) did not return KV7_OK!", ERR_Runtime_Error);
}

}  // namespace ODM
