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
  /// The oldest one goes.
  void put(DomainClassIDEnumT classId, RecordPtr record);
  /// The newest one; null when there is none.
  RecordPtr get(DomainClassIDEnumT classId, std::uint32_t number) const;
  void clear() { *this = {}; }

private:
  struct Entry {
    DomainClassIDEnumT classId = 0;
    std::uint32_t number = 0;
    RecordPtr record;
  };
  std::array<Entry, 8> entries_;
  std::size_t last_ = 0;  // where the newest one is; the older ones stand before it
};

}  // namespace ODM
