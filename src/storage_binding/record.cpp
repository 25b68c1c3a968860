/*
 * Builds the library's structure in place in the record's buffer and ends it there; the parts go
 * first, while the structure that holds them is still alive.
 */
#include "storage_binding/record.h"

#include <cstring>

#include "storage_library/records/stored_record.h"

namespace ODM {

RecordC::RecordC(const RecordFunctionsT& functions)
    : functions_(functions), class_(*surveyjob::storage::recordClass(functions.type)) {
  functions.construct(data());
}

RecordC::~RecordC() {
  if (class_.carriesParts()) {
    (void)KV7_FreeBlob(functions_.type, data());
  }
  functions_.destroy(data());
}

void RecordC::takePlain(const RecordC& other) {
  std::memcpy(data(), other.data(), class_.plainSize);
}

}  // namespace ODM
