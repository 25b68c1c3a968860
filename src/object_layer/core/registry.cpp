#include "object_layer/core/registry.h"

#include <algorithm>

#include "object_layer/core/instance.h"
#include "object_layer/core/locks.h"

namespace ODM {

namespace {

InstanceC<DatabaseRegistryC>& registry() {
  static auto& place = *new InstanceC<DatabaseRegistryC>;
  return place;
}

}  // namespace

void DatabaseRegistryEntryC::setState(State state) {
  if (state == destroyed) {
    database_ = nullptr;
  }
  state_ = database_ ? state : destroyed;
}

void DatabaseRegistryEntryC::setOpen(const std::string& name) {
  if (openName_ != name) {
    openName_ = name;
    ++contents_;
  }
  ++openings_;
  setState(open);
}

std::shared_ptr<DatabaseRegistryC> DatabaseRegistryC::instance() {
  return registry().get();
}
void DatabaseRegistryC::cleanUp() {
  registry().reset();
}

DatabaseRegistryC::Entries::const_iterator DatabaseRegistryC::find(
    const d_DatabaseC* database) const {
  return std::find_if(entries_.begin(), entries_.end(),
                      [&](const auto& entry) { return entry->getDatabase() == database; });
}

DatabaseRegistryHandleC DatabaseRegistryC::registerDatabase(d_DatabaseC* database,
                                                            const std::string& name) {
  if (!database) {
    return {};
  }
  const ObjectLayerLock lock(getDbRegistryMutex());
  auto found = find(database);
  if (found == entries_.end()) {
    entries_.push_back(std::make_shared<DatabaseRegistryEntryC>(
        database, static_cast<std::uint16_t>(lastId_ + 1), name, DatabaseRegistryEntryC::closed));
    ++lastId_;
    found = std::prev(entries_.end());
  }
  return DatabaseRegistryHandleC(*found);
}

DatabaseRegistryHandleC DatabaseRegistryC::findEntry(const d_DatabaseC* database) const {
  if (!database) {
    return {};
  }
  const ObjectLayerLock lock(getDbRegistryMutex());
  const auto found = find(database);
  return found != entries_.end() ? DatabaseRegistryHandleC(*found) : DatabaseRegistryHandleC();
}

void DatabaseRegistryC::purge(bool keepUsed) {
  const ObjectLayerLock lock(getDbRegistryMutex());
  std::erase_if(entries_, [&](const auto& entry) { return !keepUsed || entry.use_count() == 1; });
}

}  // namespace ODM
