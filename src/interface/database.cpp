#include <surveyjob/database.h>
#include <surveyjob/job.h>
#include <surveyjob/transformation_set.h>

#include <string>

#include "interface/templates.h"
#include "object_layer/core/connection.h"
#include "object_layer/core/database.h"
#include "object_layer/core/database_event.h"
#include "object_layer/core/task_context.h"
#include "object_layer/core/transaction.h"

namespace ODM {

// ---- The library

void OOMosdaC::init() { startStorage(); }
void OOMosdaC::cleanUp() {
  TaskContextC::cleanUp();
  StorageFactoryRegistryC::cleanUp();
}
std::uint32_t OOMosdaC::getVersion() {
  std::uint32_t version = 0;
  DbDatabaseC::GetOOLayerVersion(version);
  return version;
}

// ---- Information on a database

namespace {

/// As much of the text as the field holds.
template <std::size_t size>
void copyCut(wchar_t (&field)[size], const wchar_t* text) {
  wstrcpy(field, WStringC<size - 1>(text).wcstr());
}

}  // namespace

DbDatabaseInfoC::DbDatabaseInfoC() { hold<DatabaseInfoC>(*this); }
DbDatabaseInfoC::DbDatabaseInfoC(const DbDatabaseInfoC& other) : API::BaseC() {
  hold<DatabaseInfoC>(*this, valueOf(other));
}
DbDatabaseInfoC& DbDatabaseInfoC::operator=(const DbDatabaseInfoC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbDatabaseInfoC::~DbDatabaseInfoC() = default;
const char* DbDatabaseInfoC::GetDatabaseName() const { return GetImpl()->DatabaseName; }
void DbDatabaseInfoC::SetDatabaseName(const char* name) {
  auto& field = GetImpl()->DatabaseName;
  field[std::string(name ? name : "").copy(field, sizeof field - 1)] = 0;
}
const wchar_t* DbDatabaseInfoC::GetJobName() const { return GetImpl()->JobName; }
void DbDatabaseInfoC::SetJobName(const wchar_t* name) { copyCut(GetImpl()->JobName, name); }
const wchar_t* DbDatabaseInfoC::GetCreator() const { return GetImpl()->Creator; }
void DbDatabaseInfoC::SetCreator(const wchar_t* creator) { copyCut(GetImpl()->Creator, creator); }
const wchar_t* DbDatabaseInfoC::GetDescription() const { return GetImpl()->Description; }
void DbDatabaseInfoC::SetDescription(const wchar_t* text) { copyCut(GetImpl()->Description, text); }
double DbDatabaseInfoC::GetCreationTime() const { return GetImpl()->CreationTime; }
void DbDatabaseInfoC::SetCreationTime(double time) { GetImpl()->CreationTime = time; }
JobTypes::KindT DbDatabaseInfoC::GetKind() const { return GetImpl()->Kind; }
void DbDatabaseInfoC::SetKind(JobTypes::KindT kind) { GetImpl()->Kind = kind; }
JobTypes::SubKindT DbDatabaseInfoC::GetSubKind() const { return GetImpl()->SubKind; }
void DbDatabaseInfoC::SetSubKind(JobTypes::SubKindT kind) { GetImpl()->SubKind = kind; }
AccessStatusEnumT DbDatabaseInfoC::GetMaxAccessStatus() const { return GetImpl()->MaxAccessStatus; }
void DbDatabaseInfoC::SetMaxAccessStatus(AccessStatusEnumT status) {
  GetImpl()->MaxAccessStatus = status;
}
bool DbDatabaseInfoC::GetVersionFailureFlag() const { return GetImpl()->VersionFailureFlag; }
void DbDatabaseInfoC::SetVersionFailureFlag(bool flag) { GetImpl()->VersionFailureFlag = flag; }
bool DbDatabaseInfoC::GetSemanticFailureFlag() const { return GetImpl()->SemanticFailureFlag; }
void DbDatabaseInfoC::SetSemanticFailureFlag(bool flag) { GetImpl()->SemanticFailureFlag = flag; }
void DbDatabaseInfoC::Clear() {
  DatabaseInfoC& info = *GetImpl();
  DatabaseInfoC empty;
  empty.Kind = info.Kind;
  empty.SubKind = info.SubKind;
  empty.MaxAccessStatus = info.MaxAccessStatus;
  info = empty;
}
DatabaseInfoC* DbDatabaseInfoC::GetImpl() const { return implOf<DatabaseInfoC>(*this); }

// ---- Connections

const char* const DbConnectionC::c_szKV7STORAGE_FACTORY_NAME = defaultStorageFactoryName;

DbConnectionC::DbConnectionC() { hold<ConnectionC>(*this); }
DbConnectionC::~DbConnectionC() = default;
bool DbConnectionC::SelectStorageType(const char* name) {
  return GetImpl()->selectStorageType(name);
}
void DbConnectionC::Connect(const char* address) { GetImpl()->connect(address); }
void DbConnectionC::Disconnect() { GetImpl()->disconnect(); }
bool DbConnectionC::IsConnected() const { return GetImpl()->isConnected(); }
const char* DbConnectionC::GetAddress() const { return GetImpl()->getAddress(); }
void DbConnectionC::GetStorageVersion(std::uint32_t& version) const {
  GetImpl()->getStorageVersion(version);
}
bool DbConnectionC::GetFirstDatabaseInfo(DbDatabaseInfoC& info, bool create) {
  ConnectionC& connection = *GetImpl();
  DatabaseInfoC& impl = valueOf(info);
  if (connection.getFirstDatabaseInfo(&impl)) {
    return true;
  }
  if (!create) {
    return false;
  }
  connection.createDatabase("Default");
  return connection.getFirstDatabaseInfo(&impl);
}
bool DbConnectionC::GetNextDatabaseInfo(DbDatabaseInfoC& info) {
  return GetImpl()->getNextDatabaseInfo(&valueOf(info));
}
void DbConnectionC::forceDatabaseInfoRefresh(bool flag) {
  GetImpl()->forceDatabaseInfoRefresh(flag);
}
void DbConnectionC::ProduceUniqueDatabaseName(char* buffer) {
  GetImpl()->produceUniqueDatabaseName(buffer);
}
void DbConnectionC::CreateDatabase(const char* name) { GetImpl()->createDatabase(name); }
void DbConnectionC::CreateDatabase(const DbDatabaseInfoC& info) {
  CreateDatabase(info.GetDatabaseName());
}
void DbConnectionC::RemoveDatabase(const char* name) { GetImpl()->removeDatabase(name); }
void DbConnectionC::RemoveDatabase(const DbDatabaseInfoC& info) {
  RemoveDatabase(info.GetDatabaseName());
}
void DbConnectionC::CopyCodelist(const char* targetName, const char* targetDirectory,
                                 const char* sourceName, const char* sourceDirectory) {
  GetImpl()->copyCodelist(targetName, targetDirectory, sourceName, sourceDirectory);
}
void DbConnectionC::CompactDatabase(const DbDatabaseInfoC& info, const char* directory) {
  GetImpl()->compactDatabase(&valueOf(info), directory);
}
void DbConnectionC::CompactGlobalTrafoSet(const char* directory) {
  GetImpl()->compactGlobalTrafoSet(directory);
}
bool DbConnectionC::IsDatabaseOpen(const char* name) const {
  return GetImpl()->isDatabaseOpen(name);
}
std::uint32_t DbConnectionC::GetSize(const char* name) const { return GetImpl()->getSize(name); }
std::uint32_t DbConnectionC::GetSizeOfLocalCodelist(const char* name) const {
  return GetImpl()->getSizeOfLocalCodelist(name);
}
bool DbConnectionC::IsEmpty(const char* name) const { return GetImpl()->isEmpty(name); }
const char* DbConnectionC::GetGlobalTrafoSetName() const {
  return GetImpl()->getGlobalTrafoSetName();
}
bool DbConnectionC::IsAlreadyUsedByDatabase() const { return GetImpl()->isAlreadyUsedByDatabase(); }
void DbConnectionC::ActivateStdMDBConnection() { GetImpl()->activateStdMDBConnection(); }
void DbConnectionC::SetNumRectObjectsPerQuadTreeNode(std::uint32_t count) {
  GetImpl()->setNumRectObjectsPerQuadTreeNode(count);
}
ConnectionC* DbConnectionC::GetImpl() const { return implOf<ConnectionC>(*this); }

// ---- Databases

DbDatabaseC::DbDatabaseC() { hold<d_DatabaseC>(*this); }
DbDatabaseC::DbDatabaseC(const char* name) { hold<d_DatabaseC>(*this, name); }
DbDatabaseC& DbDatabaseC::operator=(const DbDatabaseC& other) {
  if (this != &other) {
    *GetImpl() = valueOf(other);
  }
  return *this;
}
DbDatabaseC::~DbDatabaseC() = default;
void DbDatabaseC::GetOOLayerVersion(std::uint32_t& version) {
  d_DatabaseC::getOOLayerVersion(version);
}
void DbDatabaseC::UseConnection(DbConnectionC* connection) {
  d_DatabaseC& database = *GetImpl();
  if (connection) {
    database.useConnection(&valueOf(*connection));
  }
}
const DbConnectionC* DbDatabaseC::GetConnection() const {
  return ownHandle<DbConnectionC>(GetImpl()->getConnection());
}
void DbDatabaseC::Open(const char* name, AccessStatusEnumT access) {
  GetImpl()->open(name, access);
}
void DbDatabaseC::Open(const DbDatabaseInfoC& info, AccessStatusEnumT access) {
  rs232_ = rs232_ || info.IsRS232();
  Open(info.GetDatabaseName(), access);
}
void DbDatabaseC::Close() { GetImpl()->close(); }
void DbDatabaseC::FlushOutWriteBuffersToFiles() { GetImpl()->flushOutWriteBuffersToFiles(); }
DbJobRefC DbDatabaseC::GetJobObject() const {
  return copyIn<DbJobRefC>(d_RefC<JobC>(GetImpl()->lookup_object("JOB")));
}
std::uint32_t DbDatabaseC::GetSize() const { return GetImpl()->getSize(); }
std::uint32_t DbDatabaseC::GetSizeOfTransformationSet(const DbTransformationSetRefC& set) const {
  return GetImpl()->getSizeOfTransformationSet(valueOf(set));
}
void DbDatabaseC::SetSpecificParameter(const char* name, const wchar_t* value) {
  GetImpl()->setSpecificParameter(name, value);
}
const wchar_t* DbDatabaseC::GetSpecificParameter(const char* name) const {
  return GetImpl()->getSpecificParameter(name);
}
const char* DbDatabaseC::GetDBName() const { return GetImpl()->getDBName(); }
AccessStatusEnumT DbDatabaseC::GetAccessStatus() const { return GetImpl()->getAccessStatus(); }
bool DbDatabaseC::RegisterObserver(DatabaseObserverI* observer) {
  return GetImpl()->addObserver(observer);
}
bool DbDatabaseC::DeregisterObserver(DatabaseObserverI* observer) {
  return GetImpl()->removeObserver(observer);
}
std::uint32_t DbDatabaseC::GetNumberOfObservers() const { return GetImpl()->getObserverCount(); }
bool DbDatabaseC::RetrieveObserver(std::uint32_t index, DatabaseObserverI** observer) const {
  return GetImpl()->getObserver(index, observer);
}
void DbDatabaseC::set_object_name(const DbRefAnyC& reference, const char* name) {
  GetImpl()->set_object_name(valueOf(reference), name);
}
d_DatabaseC* DbDatabaseC::GetImpl() const { return implOf<d_DatabaseC>(*this); }

// ---- Events

DbDatabaseEventC::DbDatabaseEventC() { hold<DatabaseEventC>(*this); }
DbDatabaseEventC::DbDatabaseEventC(const DatabaseEventC* event)
    : API::BaseC(const_cast<DatabaseEventC*>(event)) {}
DbDatabaseEventC::DbDatabaseEventC(const DbDatabaseEventC& other)
    : API::BaseC(), DatabaseEventTypes() {
  hold<DatabaseEventC>(*this, valueOf(other));
}
DbDatabaseEventC& DbDatabaseEventC::operator=(const DbDatabaseEventC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbDatabaseEventC::~DbDatabaseEventC() = default;
auto DbDatabaseEventC::GetEventKind() const -> EventKindT { return GetImpl()->kind; }
std::uint32_t DbDatabaseEventC::GetEventFlags() const { return GetImpl()->flags; }
DomainClassIDEnumT DbDatabaseEventC::GetClassId() const { return GetImpl()->classId; }
std::uint32_t DbDatabaseEventC::GetUniqueId() const { return GetImpl()->uniqueId; }
DbDatabaseC* DbDatabaseEventC::GetDatabase() const {
  return ownHandle<DbDatabaseC>(GetImpl()->database);
}
DbObjectC* DbDatabaseEventC::GetObjectA() const { return ownHandle<DbObjectC>(GetImpl()->object); }
DbObjectC* DbDatabaseEventC::GetOriginalObject() const {
  return ownHandle<DbObjectC>(GetImpl()->originalObject);
}
const TransactionInfoC* DbDatabaseEventC::GetTransactionInfo() const {
  return GetImpl()->transactionInfo;
}
DatabaseEventC* DbDatabaseEventC::GetImpl() const { return implOf<DatabaseEventC>(*this); }

// ---- Transactions

DbTransactionC::DbTransactionC() { hold<d_TransactionC>(*this); }
DbTransactionC::~DbTransactionC() = default;
void DbTransactionC::Begin(bool keepBeforeImages, bool AllowDirtyReadOnly) {
  GetImpl()->begin(keepBeforeImages, AllowDirtyReadOnly);
}
void DbTransactionC::Commit() { GetImpl()->commit(); }
void DbTransactionC::Checkpoint() { GetImpl()->checkpoint(); }
void DbTransactionC::Abort() { GetImpl()->abort(); }
bool DbTransactionC::Is_active() const { return GetImpl()->is_active(); }
bool DbTransactionC::GetAllowDirtyReadOnly() const { return GetImpl()->getAllowDirtyReadOnly(); }
DbTransactionC* DbTransactionC::Current() {
  return ownHandle<DbTransactionC>(d_TransactionC::current());
}
d_TransactionC* DbTransactionC::GetImpl() const { return implOf<d_TransactionC>(*this); }

}  // namespace ODM
