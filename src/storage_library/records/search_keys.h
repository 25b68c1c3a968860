// The keys by which the records of each class are found.
#pragma once

#include <surveyjob/storage.h>

#include <cstdint>

#include "record_engine/record_file.h"

namespace surveyjob::storage {

/// Classes of one file can share an index. How a search goes on from another one's entry:
enum class Walk : std::uint8_t {
  key,          // to the next entry of the class that qualifies, too
  later,        // to the next one of the class, whatever its key
  name,         // KV7_FindByName does it
  nameAndTime,  // and then over records of the name to that with the modification time
};

struct SearchKey {
  KV7_RECTYPE id;
  KV7_KEYTYPE key;
  std::uint8_t index;  // IDX_RECORDS: there is no entry, the record is read by its number
  Walk walk = Walk::key;
  bool isTime = false;  // compared within a tenth of a second

  bool isNumber() const { return index == IDX_RECORDS; }
};

/// Null when the class is not found by this key.
const SearchKey* searchKey(KV7_RECTYPE id, KV7_KEYTYPE key);

}  // namespace surveyjob::storage
