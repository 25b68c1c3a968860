// What the exported functions do, the same for all classes. Each works inside the frame of
// jobs/job.h; `structure` is the caller's, of the class of `row`:
//
//   short KV7_Add(short handle, KV7_FREECODE& record) {
//     return onJob(handle, [&](Job& job) {
//       return addRecord(job, *recordClass(KV7_RECTYPE::FreeCode), &record);
//     });
//   }
//
// What differs from class to class stands in tables: record_rules.cpp (checks, filters, ...) and
// search_keys.cpp, beside those of schema/.
#pragma once

#include "storage_library/records/reading.h"
#include "storage_library/records/record_rules.h"

namespace surveyjob::storage {

Status addRecord(Job& job, const RecordClass& row, void* structure);
Status updateRecord(Job& job, const RecordClass& row, void* structure);
Status deleteRecord(Job& job, const RecordClass& row, void* structure);
Status findRecord(Job& job, const RecordClass& row, void* structure, KV7_ITERATORSTATE& state,
                  KV7_KEYTYPE key, KV7_COMPTYPE comparison, std::uint32_t scanAllowance);
Status readRecord(Job& job, const RecordClass& row, void* structure, KV7_ITERATORSTATE& state,
                  KV7_SEQUENCE sequence, std::uint32_t scanAllowance);

/// The same as find and read, for structures that do not take their record as it is.
Status searchRecord(Job& job, const RecordClass& row, void* structure, KV7_ITERATORSTATE& state,
                    KV7_KEYTYPE key, KV7_COMPTYPE comparison, std::uint32_t scanAllowance,
                    StoredRecord& record);
Status readInOrder(Job& job, const RecordClass& row, const void* last, KV7_ITERATORSTATE& state,
                   KV7_SEQUENCE sequence, std::uint32_t scanAllowance, StoredRecord& record);

Status reserveNumber(Job& job, const RecordClass& row, void* structure);

}  // namespace surveyjob::storage
