#include "storage_library/records/key_run.h"

namespace surveyjob::storage {

KeyRun::KeyRun(Job& job, const RecordClass& row, int index, const void* structure,
               std::uint8_t length)
    : file_(job.file(row)), row_(row), index_(index) {
  RecordBuffer record;
  row.take(structure, record);
  // What cannot be stored may still have its key.
  (void)row.complete(record);
  hasKey_ = succeeded(IDX_GetField(file_, index, row.fields, record.bytes, -1, key_));
  if (length != 0) {
    key_.bytes[0] = length;
    key_.length = length + 1u;
  }
}

bool KeyRun::next() {
  if (!hasKey_) {
    return false;
  }
  do {
    const engine::Status status = isFirst_
                                      ? IDX_Find(file_, index_, key_.bytes, 'N', IDX_COMPARE::equal)
                                      : IDX_Step(file_, index_, IDX_MOVE::next);
    isFirst_ = false;
    if (!isAtEntry(status) || !IDX_StandsOnKey(file_, index_, key_.bytes)) {
      return false;
    }
  } while (row_.sharesFile &&
           (!succeeded(IDX_ReadRecordHeader(file_)) || file_.recordType != row_.typeCode));
  return true;
}

}  // namespace surveyjob::storage
