/*
 * Walks the run of index entries equal to a key built from a structure: the first step searches
 * for it, later ones go on from where the index stands, so nothing may move it in between.
 */
#include "storage_library/records/key_run.h"

namespace surveyjob::storage {

bool keyOf(IDX_FILE& file, const RecordClass& row, int index, const void* structure, IDX_KEY& key,
           std::uint8_t length) {
  RecordBuffer record;
  row.take(structure, record);
  // What cannot be stored may still have its key.
  (void)row.complete(record);
  if (!succeeded(IDX_GetField(file, index, row.fields, record.bytes, -1, key))) {
    return false;
  }
  // The first byte of a cut key holds the number of bytes that follow: cut after 4, the key is 5
  // long.
  if (length != 0) {
    key.bytes[0] = length;
    key.length = length + 1u;
  }
  return true;
}

bool KeyRun::next() {
  if (!hasKey_) {
    return false;
  }
  IDX_FILE& file = job_.file(row_);
  do {
    const engine::Status status = isFirst_
                                      ? IDX_Find(file, index_, key_.bytes, 'N', IDX_COMPARE::equal)
                                      : IDX_Step(file, index_, IDX_MOVE::next);
    isFirst_ = false;
    if (!isAtEntry(status) || !IDX_StandsOnKey(file, index_, key_.bytes)) {
      return false;
    }
  } while (!standsOnClass(job_, row_));
  return true;
}

}  // namespace surveyjob::storage
