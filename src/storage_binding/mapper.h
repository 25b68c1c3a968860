// Writes and reads the objects of one class. What a class does in another way than the others it
// does in a mapper of its own, which derives from this one (StoredClassT::makeMapper).
#pragma once

#include "object_layer/core/storage.h"
#include "storage_binding/stored_class.h"

namespace ODM {

class KV7ClassMapperC : public ClassMapperI {
public:
  KV7ClassMapperC(KV7StorageC& storage, const StoredClassT& stored)
      : storage_(storage), stored_(stored) {}

  void reservePrimaryKeys(std::uint16_t count) override;
  d_ObjectC::ObjectIdC createObjectId() override;
  void returnObjectId(const d_ObjectC::ObjectIdC& id) override;
  void insertObject(d_ObjectC* object) override;
  d_ObjectC* readObject(const d_ObjectC::ObjectIdC& id) override;
  void updateObject(d_ObjectC* object) override;
  void deleteObject(const d_ObjectC::ObjectIdC& id) override;
  void resetWriteFlag() override {}
  ExtentImplI* createExtentImpl() override;
  DomainClassIDEnumT getClassId() const override { return stored_.id; }
  void printDBG(std::ostream& stream) override;

  /// Whoever waits for others may be in their way itself: they exchange their names, one takes the
  /// place of another one, or they name each other in a circle. The commit writes what is right
  /// later, or nothing at all.
  virtual void makeWay(std::uint32_t number) const;

protected:
  /// ERR_Database_Closed, ERR_Database_Read_Only, ERR_No_Transaction: the storage can't be written
  /// now.
  void checkWritable() const;
  /// ERR_Wrong_Type, ERR_Null_Reference: not the id of a stored object of the class.
  void checkId(const d_ObjectC::ObjectIdC& id) const;
  /// And ERR_Null_Pointer, ERR_Wrong_Type, ERR_Null_Reference: not an object of the class, or, if
  /// it must be one, no stored one.
  void checkWritable(const d_ObjectC* object, bool mustBeStored) const;
  /// Raises what the library has answered to a change. Where a relation forbids it, the error tells
  /// to which class.
  void checkWrite(short status, const char* context, std::uint32_t defaultKind,
                  const char* file = __builtin_FILE(), std::uint32_t line = __builtin_LINE()) const;
  /// The record of an object, with its parts.
  std::unique_ptr<RecordC> recordOf(d_ObjectC& object) const;
  /// With a new number. The object gets it when the record is stored: until then nobody writes it
  /// down, not even the object, which may refer to itself.
  std::unique_ptr<RecordC> recordOfNew(d_ObjectC& object);
  std::shared_ptr<RecordC> findRecord(std::uint32_t number) const;
  /// From the cache, or by its number.
  virtual RecordPtr readRecord(const d_ObjectC::ObjectIdC& id) const;
  /// Stands before the function in the error of an object that is not there.
  virtual std::string describeSearch(std::uint32_t) const { return ""; }

  KV7StorageC& storage_;
  const StoredClassT& stored_;
};

}  // namespace ODM
