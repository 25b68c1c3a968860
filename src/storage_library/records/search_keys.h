// The keys by which the records of each class are found.
#pragma once

#include <surveyjob/storage.h>

#include <cstdint>

namespace surveyjob::storage {

/// How a search goes on from the entry that it hit to a record of the class.
enum class Walk : std::uint8_t {
  number,       // there is no entry: the record is read by its number
  none,         // only this class has entries in the index
  type,         // the entry must be one of the class
  equalKeys,    // over entries with the same key, or those that qualify as well
  forward,      // over all later entries
  name,         // the name look-up does it
  nameAndTime,  // and then over records of the name to that with the modification time
};

struct SearchKey {
  KV7_RECTYPE id;
  KV7_KEYTYPE key;
  std::uint8_t index;
  Walk walk;
  bool isTime = false;  // compared within a tenth of a second
};

/// Null when the class is not found by this key.
const SearchKey* searchKey(KV7_RECTYPE id, KV7_KEYTYPE key);

}  // namespace surveyjob::storage
