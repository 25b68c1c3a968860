// What one transaction changes in one database.
#pragma once

#include <surveyjob/types.h>

#include <map>

#include "object_layer/core/object.h"
#include "object_layer/core/ordered_set.h"

namespace ODM {

class UnitOfWorkC {
public:
  using Objects = OrderedSetC<d_ObjectC*>;
  using ObjectIds = OrderedSetC<d_ObjectC::ObjectIdC>;
  using Images = std::map<d_ObjectC::ObjectIdC, d_ObjectC*>;

  explicit UnitOfWorkC(DatabaseRegistryHandleC database);
  ~UnitOfWorkC() { clear(); }
  UnitOfWorkC(const UnitOfWorkC&) = delete;
  UnitOfWorkC& operator=(const UnitOfWorkC&) = delete;

  void addCreated(d_ObjectC* object);
  void addModified(d_ObjectC* object, bool keepOriginals);
  void addDeleted(const d_ObjectC::ObjectIdC& id);
  /// Out of the created and the modified objects.
  void removeObject(d_ObjectC* object);
  /// Keeps an image of the object as it is now, unless there is one; needed for the take-back of a
  /// failed commit and for observers.
  void registerOriginal(const d_ObjectC& object, bool keepOriginals);

  bool hasChanges() const { return !created_.empty() || !modified_.empty() || !deleted_.empty(); }
  /// Frees the images and empties everything; the created objects are somebody else's by now.
  void clear();
  /// Tells each observer of the database about each change.
  void notifyObservers() const;

  const DatabaseRegistryHandleC& getDatabase() const { return database_; }

  /// For the storage. In the order of the changes, until it sorts them.
  Objects& created() { return created_; }
  Objects& modified() { return modified_; }
  ObjectIds& deleted() { return deleted_; }
  /// Images of modified and deleted objects, owned, by their ids.
  Images& originals() { return originals_; }
  /// The storage's own notes: what it has written so far.
  ObjectIds& createdRecords() { return createdRecords_; }
  ObjectIds& updatedRecords() { return updatedRecords_; }
  ObjectIds& deletedRecords() { return deletedRecords_; }

private:
  d_ObjectC* findOriginal(const d_ObjectC::ObjectIdC& id) const;
  void notify(DatabaseObserverI* observer) const;

  DatabaseRegistryHandleC database_;
  bool notifies_;  // the database had observers when the unit was made
  Objects created_;
  Objects modified_;
  ObjectIds deleted_;
  Images originals_;
  ObjectIds createdRecords_;
  ObjectIds updatedRecords_;
  ObjectIds deletedRecords_;
};

}  // namespace ODM
