// How many records each class has: numbers in the header of its file.
#pragma once

#include <cstdint>

#include "record_engine/record_file.h"
#include "storage_library/schema/record_class.h"

namespace surveyjob::storage {

class Job;

/// How many records a class has; 0 when the file cannot tell.
std::uint32_t recordCount(Job& job, const RecordClass& row);
/// Notes that the class has one record more (1) or less (-1).
Status countRecord(IDX_FILE& file, const RecordClass& row, int change);
/// Counts the records of a file anew when its counters do not add up. A file does so when it opens.
void mendCounters(Job& job, int file);

}  // namespace surveyjob::storage
