// What the object layer needs of a storage. It never touches a file itself.
//
// Failures are thrown as DbErrorC. A storage is connected, opens one database, and runs one
// transaction after the other; it takes its own locks.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>

#include "object_layer/core/object.h"

namespace ODM {

class AnyFilterC;
class AnySortCriterionC;
class DatabaseInfoC;
class ExtentImplI;
class GPSMeasDataContainerC;
class UnitOfWorkC;

/// A file of a job.
class FileInfoC : public API::ImplObjectC {
public:
  API::BaseC* GetApiBase() const override;

  std::uint8_t group = 0;  // 1 database, 2 models, 4 attachments, 8 others
  char name[241] = {};
};

/// The cursor of a query. Whoever holds one owns it. Cursors and extents may outlast the storage
/// that they read from: then only their destructors are called, which must not touch it.
class IteratorImplI {
public:
  virtual ~IteratorImplI() = default;
  virtual IteratorImplI* clone() const = 0;  // at the same position
  /// To the first element, or to the last one.
  virtual void reset(bool fromEnd) = 0;
  /// Whether the cursor stands on an element.
  virtual bool notDone() const = 0;
  virtual void advance() = 0;
  virtual void stepBack() = 0;
  virtual void getElement(d_Ref_AnyC& reference) const = 0;
};

/// All stored objects of one class. Null stands for no filter, the order of storage, never abort.
class ExtentImplI {
public:
  virtual ~ExtentImplI() = default;
  virtual ExtentImplI* clone() const = 0;
  virtual std::uint32_t cardinality() = 0;
  virtual bool isEmpty() = 0;
  /// Iterators are new ones, which the caller owns; they stand on their first element.
  virtual void setupIterator(const AnySortCriterionC* criterion, IteratorImplI*& iterator) = 0;
  virtual d_Ref_AnyC selectElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                                   DbAbortTesterI* tester) = 0;
  virtual bool existsElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                             DbAbortTesterI* tester) = 0;
  virtual void select(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                      IteratorImplI*& iterator, DbAbortTesterI* tester) = 0;
  /// Moves the iterator to the first element that compares to the key as asked. A null key stands
  /// for the element that the iterator is on, as it is stored.
  virtual bool find(IteratorImplI* iterator, const d_ObjectC* key,
                    const AnySortCriterionC* criterion, CompareTypeEnumT comparison);
  virtual std::uint32_t count(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                              DbAbortTesterI* tester) = 0;
};

/// Writes and reads the objects of one class. It belongs to its storage.
class ClassMapperI {
public:
  virtual ~ClassMapperI() = default;
  virtual void reservePrimaryKeys(std::uint16_t count) = 0;
  virtual d_ObjectC::ObjectIdC createObjectId() = 0;
  virtual void returnObjectId(const d_ObjectC::ObjectIdC& id) = 0;
  virtual void insertObject(d_ObjectC* object) = 0;
  /// A new object, which the caller owns; ERR_Object_Not_Found when there is none.
  virtual d_ObjectC* readObject(const d_ObjectC::ObjectIdC& id) = 0;
  virtual void updateObject(d_ObjectC* object) = 0;
  virtual void deleteObject(const d_ObjectC::ObjectIdC& id) = 0;
  virtual void resetWriteFlag() = 0;
  /// The caller owns it; null for a class without extent.
  virtual ExtentImplI* createExtentImpl() = 0;
  virtual DomainClassIDEnumT getClassId() const = 0;
  virtual void printDBG(std::ostream& stream);  // a dump of the stored records
};

class StorageI {
public:
  /// In which order the classes are written; indexed by class id.
  using WriteOrder = std::map<DomainClassIDEnumT, std::uint32_t>;

  /// Ends a transaction, closes the database and disconnects, without raising anything.
  virtual ~StorageI() = default;
  virtual void connect(const char* address) = 0;
  virtual void disconnect() = 0;
  virtual void produceUniqueDatabaseName(char* buffer) = 0;
  virtual void copyCodelist(const char* targetDatabase, const char* targetDirectory,
                            const char* sourceDatabase, const char* sourceDirectory) = 0;
  virtual void createDatabase(const char* name) = 0;
  virtual void removeDatabase(const char* name) = 0;
  virtual bool isDatabaseOpen(const char* name) = 0;
  /// Every object id that the storage makes from now on carries the handle.
  virtual void openDatabase(const char* name, AccessStatusEnumT access,
                            const DatabaseRegistryHandleC& database) = 0;
  virtual void closeDatabase() = 0;
  virtual d_ObjectC::ObjectIdC lookupRegisteredObject(const char* name) = 0;
  virtual std::uint32_t getSizeOfOpenDatabase(const char* name) = 0;
  virtual std::uint32_t getSize() = 0;
  virtual std::uint32_t getSizeOfClosedDatabase(const char* name) = 0;
  virtual std::uint32_t getSizeOfLocalCodelist(const char* name) = 0;
  /// The first or the next file of a closed database; false when there is none.
  virtual bool queryDatabaseFile(const char* name, FileInfoC& info, bool next) = 0;
  virtual bool queryFileOfKind8(const char* name, FileInfoC& info, bool next) = 0;
  virtual bool getFirstDatabaseInfo(DatabaseInfoC* info) = 0;
  virtual bool getNextDatabaseInfo(DatabaseInfoC* info) = 0;
  virtual void forceDatabaseInfoRefresh(bool flag) = 0;
  virtual void compactDatabase(const DatabaseInfoC* database, const char* directory) = 0;
  virtual void compactGlobalTrafoSet(const char* directory) = 0;
  virtual void setNumRectObjectsPerQuadTreeNode(std::uint32_t count, bool check) = 0;
  virtual void getStorageVersion(std::uint32_t& version) = 0;
  virtual const WriteOrder& getClassWriteOrder() = 0;
  /// Null for a class that the storage does not know. Each one is given back after its use.
  virtual ClassMapperI* getClassMapper(DomainClassIDEnumT classId) = 0;
  virtual void releaseClassMapper(ClassMapperI* mapper) = 0;
  virtual bool isInTransaction() = 0;
  /// Goes on with the transaction that the calling task has already.
  virtual void startTransaction(bool allowDirtyReadOnly) = 0;
  virtual void commitTransaction() = 0;
  virtual void abortTransaction() = 0;  // none may be running
  virtual void checkpointTransaction() = 0;
  virtual void prepareWrite() = 0;
  virtual bool suppressCommitFlag() = 0;
  /// Writes the unit's objects; new ones get their unique ids.
  virtual void commitUnitOfWork(UnitOfWorkC* unit, bool keepOriginals) = 0;
  /// Takes back what commitUnitOfWork has written of the unit; without originals it can't.
  virtual void flushUnitOfWork(UnitOfWorkC* unit, bool keepOriginals) = 0;
  virtual void setSpecificParameter(const char* name, const wchar_t* value) = 0;
  virtual const wchar_t* getSpecificParameter(const char* name) = 0;
  virtual const char* getAddress() = 0;       // null when not connected
  virtual const char* getDatabaseName() = 0;  // null when none is open
  virtual const char* getGlobalTrafoSetName() = 0;
  virtual bool isConnected() = 0;
  virtual AccessStatusEnumT getAccessStatus() = 0;
  /// The caller owns it. The data may be null.
  virtual GPSMeasDataContainerC* createGPSMeasDataContainer(const SDI::GPSMeasDataImplC* data) = 0;
  virtual void flushOutWriteBuffersToFiles() = 0;
  virtual std::uint32_t getSizeOfTransformationSet(const d_Ref_AnyC& transformationSet) = 0;
};

/// The mapper of a class, given back when the pointer goes. ERR_Unknown_Class when there is none.
inline auto mapperOf(StorageI& storage, DomainClassIDEnumT classId) {
  const auto giveBack = [&storage](ClassMapperI* mapper) { storage.releaseClassMapper(mapper); };
  std::unique_ptr<ClassMapperI, decltype(giveBack)> mapper(storage.getClassMapper(classId),
                                                           giveBack);
  if (!mapper) {
    raise(ERR_Unknown_Class);
  }
  return mapper;
}

/// Makes storages of one kind.
class AbstractStorageFactoryI {
public:
  virtual ~AbstractStorageFactoryI() = default;
  virtual StorageI* createStorage() = 0;  // null when the factory is not registered
  virtual bool registerFactory() = 0;
  virtual bool unregisterFactory() = 0;
};

}  // namespace ODM
