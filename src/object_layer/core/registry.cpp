/*
 * Keeps an entry for each registered database and numbers its users by place. Entries aren't
 * deleted: purge moves those without a database to the free list, and registerDatabase takes from
 * there before it makes a new one. So a pointer to an entry stays valid, and the user number in a
 * handle tells one use of the entry from the next. One thread must be able to take the registry's
 * mutex twice, as registerDatabase calls findEntry under it.
 */
#include "object_layer/core/registry.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "object_layer/core/locks.h"

namespace ODM {

// Without a database the entry ends up destroyed, whatever state is asked for, also by setOpen.
void DatabaseRegistryEntryC::setState(State state) noexcept {
  if (state == destroyed) {
    database_ = nullptr;
  }
  state_ = database_ ? state : destroyed;
}

void DatabaseRegistryEntryC::setOpen(std::uint32_t user) noexcept {
  user_ = user;
  ++openings_;
  setState(open);
}

DatabaseRegistryC& DatabaseRegistryC::instance() {
  // Never deleted, so destructors of static objects can still use it at exit.
  static DatabaseRegistryC& registry = *new DatabaseRegistryC;
  return registry;
}

DatabaseRegistryHandleC DatabaseRegistryC::findEntry(const d_DatabaseC* database) const {
  const ObjectLayerLock lock(getDbRegistryMutex());
  const auto found = std::ranges::find(entries_, database, &DatabaseRegistryEntryC::getDatabase);
  // A destroyed entry has a null database until purge, so a search for null could hit one.
  return database && found != entries_.end() ? DatabaseRegistryHandleC(*found, (*found)->user_)
                                             : DatabaseRegistryHandleC();
}

DatabaseRegistryHandleC DatabaseRegistryC::registerDatabase(d_DatabaseC* database,
                                                            const std::string& name) {
  const ObjectLayerLock lock(getDbRegistryMutex());
  const DatabaseRegistryHandleC present = findEntry(database);
  if (!database || !present.isNull()) {
    return present;
  }
  // What can throw comes before an entry changes lists. With 3 entries and none free, both lists
  // get room for at least 4.
  std::string kept = name;
  entries_.reserve(entries_.size() + 1);
  if (free_.empty()) {
    free_.reserve(entries_.capacity());  // purge can't fail then
    free_.push_back(std::make_unique<DatabaseRegistryEntryC>().release());
  }
  DatabaseRegistryEntryC* const entry = free_.back();
  free_.pop_back();
  entries_.push_back(entry);
  entry->id_ = ++lastId_;
  entry->name_ = std::move(kept);
  entry->database_ = database;
  entry->setState(DatabaseRegistryEntryC::closed);
  return DatabaseRegistryHandleC(entry, entry->user_);
}

std::uint32_t DatabaseRegistryC::userAt(DatabaseRegistryEntryC& entry, const std::string& place) {
  const ObjectLayerLock lock(getDbRegistryMutex());
  // What refers to a database that has not opened anything yet refers to its first job.
  const bool isFirst = entry.openings_ == 0;
  if (isFirst) {
    entry.users_.clear();  // attempts that have failed
  }
  const auto [found, isNew] = entry.users_.try_emplace(place, entry.user_);
  if (isNew && !isFirst) {
    // With lastUser_ at 4, a new place gets 5, and gets 5 again when it asks later.
    found->second = ++entry.lastUser_;
  }
  return found->second;
}

void DatabaseRegistryC::forgetPlace(const std::string& place) {
  const ObjectLayerLock lock(getDbRegistryMutex());
  for (DatabaseRegistryEntryC* entry : entries_) {
    entry->users_.erase(place);
  }
}

void DatabaseRegistryC::purge() {
  const ObjectLayerLock lock(getDbRegistryMutex());
  std::erase_if(entries_, [this](DatabaseRegistryEntryC* entry) {
    if (entry->getDatabase()) {
      return false;
    }
    entry->user_ = ++entry->lastUser_;  // nobody takes what follows for the former user's
    entry->users_.clear();
    entry->openings_ = 0;
    free_.push_back(entry);
    return true;
  });
}

}  // namespace ODM
