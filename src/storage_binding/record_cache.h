// The records that were read last, by the objects that they belong to: whoever walks to an object
// and then loads it reads its record once.
#pragma once

#include <array>
#include <cstddef>

#include "object_layer/core/classes.h"
#include "storage_binding/record.h"

namespace ODM {

class KV7StorageCacheC {
public:
  /// The oldest one goes. ERR_Null_Reference without class or number, ERR_Null_Pointer for null.
  void put(DomainClassIDEnumT classId, std::uint32_t number, RecordPtr record);
  /// The newest one; null when there is none.
  RecordPtr get(DomainClassIDEnumT classId, std::uint32_t number) const;
  void clear();
  /// Somebody has written: what any storage has cached may be out of date, for several may share a
  /// job.
  static void expireAll() { ++lastWriting; }

private:
  struct Entry {
    DomainClassIDEnumT classId = 0;
    std::uint32_t number = 0;
    RecordPtr record;
  };
  static inline std::uint32_t lastWriting = 0;

  std::array<Entry, 8> entries_;
  std::size_t last_ = 0;       // where the newest one is; the older ones stand before it
  std::uint32_t writing_ = 0;  // the last one before they were read
};

}  // namespace ODM
