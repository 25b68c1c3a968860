// A connection to a storage, and the kinds of storage there are.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "object_layer/core/storage.h"

namespace ODM {

class d_DatabaseC;

/// The name of the storage that connections use unless they are told another one.
inline constexpr const char* defaultStorageFactoryName = "Varok_Mosda4";

/// OOMosdaC::init calls it: the storage behind the default name registers its factory there.
void setStorageStarter(void (*starter)());
void startStorage();

class StorageFactoryRegistryC {
public:
  /// Made on first use, gone with the last factory.
  static std::shared_ptr<StorageFactoryRegistryC> instance();
  static bool exists();
  static void cleanUp();

  /// False for an empty name, for null and for a name that is taken. Factories stay their owners'.
  bool registerFactory(const std::string& name, AbstractStorageFactoryI* factory);
  bool unregisterFactory(const std::string& name);
  AbstractStorageFactoryI* findFactory(const std::string& name) const;  // null when there is none

private:
  mutable std::mutex guard_;
  std::map<std::string, AbstractStorageFactoryI*> factories_;
};

/// Owns the storage and lends it to one database. Operations that need it raise ERR_Not_Connected
/// without one.
class ConnectionC : public API::ImplObjectC {
public:
  ConnectionC() { shareHandles(); }
  ConnectionC(const ConnectionC&) = delete;
  ConnectionC& operator=(const ConnectionC&) = delete;
  /// Closes the database that uses it.
  ~ConnectionC() override;
  API::BaseC* GetApiBase() const override;

  /// Null or empty for the default storage. False, and none is selected, for an unknown name.
  bool selectStorageType(const char* factoryName);
  void connect(const char* address);
  void disconnect();
  bool isConnected() const { return storage_ && storage_->isConnected(); }
  const char* getAddress() const;  // null when not connected
  /// Where a database is, with its name.
  std::string getPlace(const char* name) const;

  void getStorageVersion(std::uint32_t& version);
  void produceUniqueDatabaseName(char* buffer);
  void copyCodelist(const char* targetDatabase, const char* targetDirectory,
                    const char* sourceDatabase, const char* sourceDirectory);
  void createDatabase(const char* name);
  void removeDatabase(const char* name);
  bool isDatabaseOpen(const char* name);
  bool getFirstDatabaseInfo(DatabaseInfoC* info);
  bool getNextDatabaseInfo(DatabaseInfoC* info);
  void forceDatabaseInfoRefresh(bool flag);
  std::uint32_t getSize(const char* name);
  std::uint32_t getSizeOfLocalCodelist(const char* name);
  /// Whether the closed database has at most one file.
  bool isEmpty(const char* name);
  const char* getGlobalTrafoSetName();
  void compactDatabase(const DatabaseInfoC* database, const char* directory);
  void compactGlobalTrafoSet(const char* directory);
  void setNumRectObjectsPerQuadTreeNode(std::uint32_t count);
  /// Satellite measurements are read with the standard function from now on, and not written.
  void activateStdMDBConnection();

  StorageI* getStorage() const { return storage_.get(); }
  bool isAlreadyUsedByDatabase() const { return database_ != nullptr; }
  void useByDatabase(d_DatabaseC* database) { database_ = database; }
  void releaseDatabase() { database_ = nullptr; }

private:
  StorageI& storage() const;    // ERR_Not_Connected when there is none
  StorageI& connected() const;  // ERR_Not_Connected when it is not connected either

  d_DatabaseC* database_ = nullptr;
  std::unique_ptr<StorageI> storage_;
  AbstractStorageFactoryI* factory_ = nullptr;
};

}  // namespace ODM
