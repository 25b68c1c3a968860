/*
 * Keeps the last records in a ring of eight: put overwrites the oldest slot, and get walks back
 * from the newest.
 */
#include "storage_binding/record_cache.h"

#include "object_layer/core/raise.h"

namespace ODM {

// Every transaction begins and ends with it, and has mostly left little here.
void KV7StorageCacheC::clear() {
  for (Entry& entry : entries_) {
    if (entry.record) {
      entry = {};
    }
  }
}

void KV7StorageCacheC::put(DomainClassIDEnumT classId, std::uint32_t number, std::uint64_t mark,
                           RecordPtr record) {
  if (classId == 0 || number == 0) {
    raise(ERR_Null_Reference);
  }
  if (!record) {
    raise(ERR_Null_Pointer);
  }
  last_ = (last_ + 1) % entries_.size();
  entries_[last_] = {classId, number, mark, std::move(record)};
}

RecordPtr KV7StorageCacheC::get(DomainClassIDEnumT classId, std::uint32_t number,
                                std::uint64_t mark) const {
  for (std::size_t age = 0; age < entries_.size(); ++age) {
    // Adding the size keeps the unsigned difference from wrapping: with last_ 2 and age 3 it is
    // slot 7.
    const Entry& entry = entries_[(last_ + entries_.size() - age) % entries_.size()];
    if (entry.number == number && entry.classId == classId) {
      // An outdated newest entry ends the search, so that no older one is handed out instead.
      return entry.mark == mark ? entry.record : nullptr;
    }
  }
  return nullptr;
}

}  // namespace ODM
