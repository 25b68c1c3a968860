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

void KV7StorageCacheC::put(DomainClassIDEnumT classId, std::uint32_t number, RecordPtr record) {
  if (classId == 0 || number == 0) {
    raise(ERR_Null_Reference);
  }
  if (!record) {
    raise(ERR_Null_Pointer);
  }
  if (writing_ != lastWriting) {
    clear();
    writing_ = lastWriting;
  }
  last_ = (last_ + 1) % entries_.size();
  entries_[last_] = {classId, number, std::move(record)};
}

RecordPtr KV7StorageCacheC::get(DomainClassIDEnumT classId, std::uint32_t number) const {
  for (std::size_t age = 0; age < entries_.size() && writing_ == lastWriting; ++age) {
    const Entry& entry = entries_[(last_ + entries_.size() - age) % entries_.size()];
    if (entry.number == number && entry.classId == classId) {
      return entry.record;
    }
  }
  return nullptr;
}

}  // namespace ODM
