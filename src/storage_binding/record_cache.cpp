#include "storage_binding/record_cache.h"

#include <algorithm>

#include "object_layer/core/raise.h"

namespace ODM {

void KV7StorageCacheC::put(const d_ObjectC::ObjectIdC& id, RecordPtr record) {
  if (id.getClassId() == 0 || id.getUniqueId() == 0) {
    raise(ERR_Null_Reference);
  }
  if (!record) {
    raise(ERR_Null_Pointer);
  }
  if (writing_ != lastWriting) {
    clear();
    writing_ = lastWriting;
  }
  if (entries_.size() >= capacity) {
    entries_.pop_back();
  }
  entries_.push_front({id, std::move(record)});
}

RecordPtr KV7StorageCacheC::get(const d_ObjectC::ObjectIdC& id) const {
  if (writing_ != lastWriting) {
    return nullptr;
  }
  const auto found = std::ranges::find(entries_, id, &Entry::id);
  return found != entries_.end() ? found->record : nullptr;
}

}  // namespace ODM
