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
  /// With the change mark of its file. The oldest one goes. ERR_Null_Reference without class or
  /// number, ERR_Null_Pointer for null.
  void put(DomainClassIDEnumT classId, std::uint32_t number, std::uint64_t mark, RecordPtr record);
  /// The newest one; null when there is none, or when its file has another mark by now: another
  /// storage, or a program with storage.h, may have written the record.
  RecordPtr get(DomainClassIDEnumT classId, std::uint32_t number, std::uint64_t mark) const;
  void clear();

private:
  struct Entry {
    DomainClassIDEnumT classId = 0;
    std::uint32_t number = 0;
    std::uint64_t mark = 0;
    RecordPtr record;
  };

  std::array<Entry, 8> entries_;
  std::size_t last_ = 0;  // where the newest one is; the older ones stand before it
};

}  // namespace ODM
