// A job database as the object layer sees it: a name, a connection, and while it is open the
// storage behind it.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <mutex>
#include <string>
#include <vector>

#include "object_layer/core/object.h"

namespace ODM {

class ConnectionC;
class GPSMeasDataContainerC;
class StorageI;

/// What a storage tells about a database that need not be open.
class DatabaseInfoC : public API::ImplObjectC {
public:
  API::BaseC* GetApiBase() const override;

  char DatabaseName[65] = {};
  wchar_t JobName[33] = {};
  wchar_t Creator[33] = {};
  wchar_t Description[65] = {};
  double CreationTime = 0;
  JobTypes::KindT Kind = 0;
  JobTypes::SubKindT SubKind = 0;
  AccessStatusEnumT MaxAccessStatus = AS_Not_Open;
  bool VersionFailureFlag = false;
  bool SemanticFailureFlag = false;
};

class d_DatabaseC : public API::ImplObjectC {
public:
  explicit d_DatabaseC(const char* name = "");
  d_DatabaseC(const d_DatabaseC&) = delete;
  /// Closes this database; it becomes a second name for the other one, as long as that lives and
  /// opens nothing else.
  d_DatabaseC& operator=(const d_DatabaseC& other);
  /// Closes the database and tells its observers.
  ~d_DatabaseC() override;
  API::BaseC* GetApiBase() const override;

  static void getOOLayerVersion(std::uint32_t& version);

  /// Closes the database first. ERR_Invalid_Connection for null, ERR_Connection_In_Use for a
  /// connection that serves a database already.
  void useConnection(ConnectionC* connection);
  void open(const char* name, AccessStatusEnumT access);
  /// These raise ERR_Not_Connected when the database is not open.
  void close();
  void flushOutWriteBuffersToFiles();
  std::uint32_t getSize() const;
  std::uint32_t getSizeOfTransformationSet(const d_Ref_AnyC& transformationSet) const;
  void setSpecificParameter(const char* name, const wchar_t* value);
  const wchar_t* getSpecificParameter(const char* name) const;
  d_Ref_AnyC lookup_object(const char* name) const;  // "JOB" is the job's record
  /// The caller owns it. The data may be null.
  GPSMeasDataContainerC* createGPSMeasDataContainer(const SDI::GPSMeasDataImplC* data) const;

  /// ERR_Not_Implemented
  [[noreturn]] void set_object_name(const d_Ref_AnyC& reference, const char* name);

  const std::string& getName() const { return name_; }
  const char* getDBName() const;              // null when it is not open
  AccessStatusEnumT getAccessStatus() const;  // 0 when it is not open
  ConnectionC* getConnection() const { return connection_; }
  StorageI* getStorage() const;  // null when it is not open
  const DatabaseRegistryHandleC& getRegistryHandle() const;

  /// The observer stays the caller's. False for null and for one that is registered already.
  bool addObserver(DatabaseObserverI* observer);
  bool removeObserver(DatabaseObserverI* observer);
  std::uint32_t getObserverCount() const;
  bool getObserver(std::uint32_t index, DatabaseObserverI** observer) const;
  const std::vector<DatabaseObserverI*>& getObservers() const { return observers_; }
  /// Not when the observer has left meanwhile. What it throws is ignored.
  void tell(DatabaseObserverI* observer, const DatabaseEventC& event) const noexcept;

  /// The connection's: it ends, or only its storage does.
  void detachConnection() noexcept;
  void dropStorage() noexcept;

private:
  StorageI& openStorage() const;
  void notifyDestroyed() noexcept;

  std::string name_;
  DatabaseRegistryHandleC own_;    // this object's entry in the registry
  DatabaseRegistryHandleC other_;  // of the database that this is a second name for
  ConnectionC* connection_ = nullptr;
  StorageI* storage_ = nullptr;
  std::vector<DatabaseObserverI*> observers_;
  mutable std::mutex observerGuard_;  // for those who look without the transaction mutex
};

}  // namespace ODM
