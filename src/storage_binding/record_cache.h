// The records that were read last, by the objects that they belong to: whoever walks to an object
// and then loads it reads its record once.
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>

#include "object_layer/core/object.h"
#include "storage_binding/record.h"

namespace ODM {

class KV7StorageCacheC {
public:
  static constexpr std::size_t capacity = 8;  // the oldest one goes first

  /// ERR_Null_Reference without class or number, ERR_Null_Pointer for null.
  void put(const d_ObjectC::ObjectIdC& id, RecordPtr record);
  /// The newest one; null when there is none.
  RecordPtr get(const d_ObjectC::ObjectIdC& id) const;
  void clear() { entries_.clear(); }
  /// Somebody has written: what any storage has cached may be out of date, for several may share a
  /// job.
  static void expireAll() { ++lastWriting; }

private:
  struct Entry {
    d_ObjectC::ObjectIdC id;
    RecordPtr record;
  };
  static inline std::uint32_t lastWriting = 0;

  std::deque<Entry> entries_;  // the newest one first
  std::uint32_t writing_ = 0;  // the last one before they were read
};

}  // namespace ODM
