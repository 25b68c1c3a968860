/*
 * Walks the file of a class in record order and hands each record it can read to `give`. The first
 * status other than ok from there ends the walk and is returned. Damage leaves a gap in the
 * spatial index instead, so ok does not mean that everything was read.
 */
#include "storage_library/records/map_records.h"

#include "storage_library/jobs/spatial_index.h"

namespace surveyjob::storage {

Status giveRecords(Job& job, const RecordClass& row, bool withParts,
                   const std::function<Status(StoredRecord& record)>& give) {
  const auto leaveGap = [&] { job.spatialIndex().leaveGap(); };
  if (const Status opened = job.open(row.file); !succeeded(opened)) {
    // Without a file there are no records to miss; any other failure leaves a gap for the whole
    // file.
    if (opened != Status::noFile) {
      job.spatialIndex().leaveGap(row.file);
    }
    return Status::ok;
  }
  IDX_FILE& file = job.file(row);
  std::uint32_t records = 0;
  if (IDX_GetRecordCount(file, records) != engine::Status::ok) {
    return Status::cannotWriteFile;  // it can be read again when the disk takes writes
  }
  StoredRecord record;
  engine::Status step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::first);
  for (; step == engine::Status::ok; step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::next)) {
    if (row.sharesFile && IDX_ReadRecordHeader(file) == engine::Status::ok &&
        file.recordType != row.typeCode) {
      continue;
    }
    try {
      Status status = KV7_FetchRecord(job, row, withParts, record);
      if (status == Status::ok) {
        status = give(record);
        if (status != Status::ok) {
          return status;
        }
      } else if (status == Status::noMemory) {
        // Lack of memory says nothing about the record, so the walk ends without a gap.
        return status;
      } else {
        leaveGap();
      }
    } catch (const ReadFailure&) {  // a bad sector must not keep new points out of the job
      leaveGap();
    }
  }
  if (step == engine::Status::outOfMemory) {
    return Status::noMemory;
  }
  if (step != engine::Status::notFound) {
    leaveGap();
  }
  return Status::ok;
}

}  // namespace surveyjob::storage
