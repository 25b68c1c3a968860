// All records of a class, for the job's map when it is built.
#pragma once

#include <functional>

#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

/// Calls `give` with every record of the class. What is there and cannot be read leaves a gap in
/// the map.
Status giveRecords(Job& job, const RecordClass& row, bool withParts,
                   const std::function<Status(StoredRecord& record)>& give);

}  // namespace surveyjob::storage
