// The storage of the object layer: job databases in the storage library's files.
//
// storage.cpp        connects to a directory, opens and closes a database
// maintenance.cpp    makes, removes, lists, measures and compacts databases
// transactions.cpp   transactions, numbers for new objects, mappers
// unit_of_work.cpp   what a commit writes
//
// Every operation takes the mutex of all storages, which a writing transaction holds to its end:
// the storage library knows no threads.
#pragma once

#include <surveyjob/storage.h>

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "object_layer/core/locks.h"
#include "object_layer/core/ordered_set.h"
#include "object_layer/core/storage.h"
#include "storage_binding/record_cache.h"
#include "storage_library/jobs/job.h"

namespace ODM {

class AbstractPointsC;
class CommitFrameC;
class CommitStepsC;
struct StoredClassT;

class KV7StorageC : public StorageI {
public:
  KV7StorageC();
  ~KV7StorageC() override;
  KV7StorageC(const KV7StorageC&) = delete;
  KV7StorageC& operator=(const KV7StorageC&) = delete;

  /// That of an open database; ERR_Database_Closed for a closed one.
  static KV7StorageC& of(const DatabaseRegistryHandleC& database);

  void connect(const char* address) override;
  void disconnect() override;
  void produceUniqueDatabaseName(char* buffer) override;
  void copyCodelist(const char* targetDatabase, const char* targetDirectory,
                    const char* sourceDatabase, const char* sourceDirectory) override;
  void createDatabase(const char* name) override;
  void removeDatabase(const char* name) override;
  bool isDatabaseOpen(const char* name) override;
  void openDatabase(const char* name, AccessStatusEnumT access,
                    const DatabaseRegistryHandleC& database) override;
  void closeDatabase() override;
  d_ObjectC::ObjectIdC lookupRegisteredObject(const char* name) override;
  std::uint32_t getSizeOfOpenDatabase(const char* name) override;
  std::uint32_t getSize() override;
  std::uint32_t getSizeOfClosedDatabase(const char* name) override;
  std::uint32_t getSizeOfLocalCodelist(const char* name) override;
  bool queryDatabaseFile(const char* name, FileInfoC& info, bool next) override;
  bool queryFileOfKind8(const char* name, FileInfoC& info, bool next) override;
  bool getFirstDatabaseInfo(DatabaseInfoC* info) override;
  bool getNextDatabaseInfo(DatabaseInfoC* info) override;
  void forceDatabaseInfoRefresh(bool flag) override;
  void compactDatabase(const DatabaseInfoC* database, const char* directory) override;
  void compactGlobalTrafoSet(const char* directory) override;
  void setNumRectObjectsPerQuadTreeNode(std::uint32_t count, bool check) override;
  void getStorageVersion(std::uint32_t& version) override;
  const WriteOrder& getClassWriteOrder() override;
  ClassMapperI* getClassMapper(DomainClassIDEnumT classId) override;
  void releaseClassMapper(ClassMapperI* mapper) override;
  bool isInTransaction() override;
  void startTransaction(bool allowDirtyReadOnly) override;
  void commitTransaction() override;
  void abortTransaction() override;
  void checkpointTransaction() override;
  void prepareWrite() override;
  bool suppressCommitFlag() override;
  void commitUnitOfWork(UnitOfWorkC* unit, bool keepOriginals) override;
  void flushUnitOfWork(UnitOfWorkC* unit, bool keepOriginals) override;
  void setSpecificParameter(const char* name, const wchar_t* value) override;
  const wchar_t* getSpecificParameter(const char* name) override;
  const char* getAddress() override;
  const char* getDatabaseName() override;
  const char* getGlobalTrafoSetName() override;
  bool isConnected() override;
  AccessStatusEnumT getAccessStatus() override;
  GPSMeasDataContainerC* createGPSMeasDataContainer(const SDI::GPSMeasDataImplC* data) override;
  void flushOutWriteBuffersToFiles() override;
  std::uint32_t getSizeOfTransformationSet(const d_Ref_AnyC& transformationSet) override;

  // ---- For mappers, extents and iterators, which hold the mutex

  /// The open database for the storage library. Its work directory is this storage's then: handle 0
  /// means the coordinate systems there.
  short getDbHandle() const;
  surveyjob::storage::Job& getJob() const;
  /// The library looks for projects in one directory: from now on in this storage's.
  void selectWorkDatabase() const;
  const DatabaseRegistryHandleC& getRegistryHandle() const { return database_; }
  /// The record of an object if it was read just now and nobody has written since, else null.
  RecordPtr getCached(const StoredClassT& stored, std::uint32_t number) const;
  void cache(const StoredClassT& stored, const RecordPtr& record);
  /// Of the commit under way.
  AbstractPointsC& getAbstractPoints() { return *abstractPoints_; }
  void setAbstractPoints(AbstractPointsC* points) { abstractPoints_ = points; }

  void checkOpen() const;           // ERR_Database_Closed
  void checkInTransaction() const;  // and ERR_No_Transaction
  void checkWritable() const;       // and ERR_Database_Read_Only

  /// Numbers for new objects of a class. Those that nobody takes are forgotten at the next start.
  void reservePrimaryKeys(DomainClassIDEnumT classId, std::uint32_t count);
  std::uint32_t takeReservedPrimaryKey(DomainClassIDEnumT classId);
  void returnPrimaryKey(DomainClassIDEnumT classId, std::uint32_t key);

private:
  using Keys = OrderedSetC<std::uint32_t>;

  void checkConnected() const;  // ERR_Not_Connected
  /// And ERR_Invalid_Database_Name for a text that can't be the name of a database.
  void checkName(const char* name) const;
  std::string makeDatabaseKey(const std::string& name) const;
  void refuseOpenDatabase(const char* name) const;  // ERR_Database_Locked
  /// Also one that another program has made since the projects were listed.
  static short findProject(const std::string& name, KV7_PROJECT& project);
  /// The same for functions that refuse one that is not there.
  static KV7_PROJECT projectOf(const char* name);
  void leaveDatabase();

  std::uint32_t getNextPrimaryKey(DomainClassIDEnumT classId) const;
  void dropFrame();
  /// `isDrawn`: lines, and the classes behind them; else those before.
  void writeObjects(UnitOfWorkC& unit, bool isNew, bool isDrawn, CommitStepsC& steps);
  void deleteRemovedObjects(UnitOfWorkC& unit, CommitStepsC& steps);

  void fillDatabaseInfo(const KV7_PROJECT& project, DatabaseInfoC& info) const;

  std::string address_;       // empty when not connected
  std::string databaseName_;  // empty when none is open
  AccessStatusEnumT access_ = AS_Not_Open;
  short handle_ = -1;  // 0: the coordinate systems that all jobs of the directory share
  DatabaseRegistryHandleC database_;
  std::uint32_t jobKey_ = 0;
  KV7StorageCacheC cache_;
  std::array<std::unique_ptr<ClassMapperI>, numberOfClasses> mappers_;  // made when needed

  std::optional<ObjectLayerLock> transactionLock_;  // while a writing transaction runs
  std::uint32_t ownerTask_ = 0;
  std::map<DomainClassIDEnumT, Keys> reservedKeys_;
  std::shared_ptr<CommitFrameC> frame_;
  AbstractPointsC* abstractPoints_ = nullptr;

  std::vector<std::string> listedDatabases_;  // those that a walk has still to tell, the last first
  bool isListing_ = false;
  std::vector<std::string> listedFiles_;  // the same for the files of a database
};

}  // namespace ODM
