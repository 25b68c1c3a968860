// Which records name which, asked of the records themselves.
#pragma once

#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

/// What a refused record has named in vain, or what still names one to be deleted.
struct ViolatedRelation {
  KV7_RECTYPE to = {};
};

/// After a record was deleted: what the records of other classes in its file name is still known,
/// if it was when the file had this mark. So the next one is deleted without reading them again.
void keepNamedNumbers(Job& job, const RecordClass& deleted, std::uint64_t markBefore);

}  // namespace surveyjob::storage

/// Whether every record exists that the structure names; notFound if not. `stored`: what stood
/// there before an update. What it names already is not looked for if others do not keep it from
/// being deleted.
surveyjob::storage::Status KV7_CheckReferences(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                               const void* structure, const void* stored = nullptr);

/// Whether another feature relation, code instance or attribute instance joins the same two
/// records: ok if there is one, notFound if not.
surveyjob::storage::Status KV7_CheckUniquePair(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                               const void* structure);

/// A soft delete only marks the record.
enum class DeleteMode { soft = 1, hard = 2 };

/// referenceViolated when another record names the record of this number. Afterwards the class's
/// file stands on the record.
surveyjob::storage::Status KV7_CheckNotReferenced(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                                  std::uint32_t number, DeleteMode mode);

/// Whether one that does not hold such a record back names its number, though it may be gone.
bool KV7_IsNumberNamed(surveyjob::storage::Job& job, KV7_RECTYPE id, std::uint32_t number);
