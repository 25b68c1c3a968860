/*
 * Collects what one transaction changes in one database: created and modified objects, the ids of
 * deleted ones, and images of objects as they were before. An image shows the object at the moment
 * it is registered, so registration has to come before the change itself. Observers are told from
 * the same sets, so these must still be filled when notifyObservers runs; clear empties them.
 */
#include "object_layer/core/unit_of_work.h"

#include <memory>

#include "object_layer/core/database.h"
#include "object_layer/core/database_event.h"

namespace ODM {

UnitOfWorkC::UnitOfWorkC(DatabaseRegistryHandleC database) : database_(std::move(database)) {
  const d_DatabaseC* const observed = database_.getDatabase();
  // Settled once for the life of the unit: an observer that registers later still gets its events,
  // but when the caller keeps no originals either, they come without one.
  notifies_ = observed && observed->getObserverCount() > 0;
}

void UnitOfWorkC::addCreated(d_ObjectC* object) {
  if (object) {
    created_.add(object);
  }
}

void UnitOfWorkC::addModified(d_ObjectC* object, bool keepOriginals) {
  registerOriginal(*object, keepOriginals);
  modified_.add(object);
}

void UnitOfWorkC::addDeleted(const d_ObjectC::ObjectIdC& id) {
  // An id with number 0 is skipped, so it neither counts as a change nor reaches an observer.
  if (id.getUniqueId() != 0) {
    deleted_.add(id);
  }
}

void UnitOfWorkC::removeObject(d_ObjectC* object) {
  modified_.remove(object);
  created_.remove(object);
}

void UnitOfWorkC::registerOriginal(const d_ObjectC& object, bool keepOriginals) {
  // The first image wins: a second change to the same id leaves the state from before the first
  // one in place.
  if ((!keepOriginals && !notifies_) || originals_.count(object.getObjectId()) != 0) {
    return;
  }
  std::unique_ptr<d_ObjectC> image(object.clone());
  object.completeImage(*image);
  image->setObjectId(object.getObjectId());
  // The map holds plain pointers, so the image is released only after emplace has succeeded; if
  // that throws, the unique_ptr still frees it.
  originals_.emplace(object.getObjectId(), image.get());
  image.release();
}

void UnitOfWorkC::clear() {
  for (const auto& [id, image] : originals_) {
    d_ObjectC::discard(image);
  }
  originals_.clear();
  createdRecords_.clear();
  updatedRecords_.clear();
  deletedRecords_.clear();
  created_.clear();
  modified_.clear();
  deleted_.clear();
}

d_ObjectC* UnitOfWorkC::findOriginal(const d_ObjectC::ObjectIdC& id) const {
  const auto found = originals_.find(id);
  return found != originals_.end() ? found->second : nullptr;
}

void UnitOfWorkC::notifyObservers() const {
  const d_DatabaseC* const database = database_.getDatabase();
  if (!database) {
    return;
  }
  const std::vector<DatabaseObserverI*> all = database->getObservers();  // they may leave meanwhile
  for (DatabaseObserverI* observer : all) {
    notify(observer);
  }
}

void UnitOfWorkC::notify(DatabaseObserverI* observer) const {
  TransactionInfoC info;
  info.created = static_cast<std::uint32_t>(created_.size());
  info.modified = static_cast<std::uint32_t>(modified_.size());
  info.deleted = static_cast<std::uint32_t>(deleted_.size());
  info.total = info.created + info.modified + info.deleted;

  std::uint32_t sent = 0;
  const auto send = [&](DatabaseEventTypes::EventKindT kind, const d_ObjectC::ObjectIdC& id,
                        d_ObjectC* object, d_ObjectC* original) {
    d_DatabaseC* const database = database_.getDatabase();
    if (!database) {  // an observer has destroyed it
      return;
    }
    // Of three changes the first goes out with sent 0 and EF_First, the third with sent 2 and
    // EF_Last; a single change carries both flags.
    const std::uint32_t flags =
        (sent == 0 ? std::uint32_t{DatabaseEventTypes::EF_First} : 0) |
        (sent + 1 == info.total ? std::uint32_t{DatabaseEventTypes::EF_Last} : 0);
    ++sent;
    database->tell(observer, DatabaseEventC(kind, flags, database, id.getClassId(),
                                            id.getUniqueId(), object, original, &info));
  };
  for (d_ObjectC* object : created_) {
    send(DatabaseEventTypes::EK_Created, object->getObjectId(), object, nullptr);
  }
  for (d_ObjectC* object : modified_) {
    send(DatabaseEventTypes::EK_Modified, object->getObjectId(), object,
         findOriginal(object->getObjectId()));
  }
  for (const d_ObjectC::ObjectIdC& id : deleted_) {
    send(DatabaseEventTypes::EK_Deleted, id, nullptr, findOriginal(id));
  }
}

}  // namespace ODM
