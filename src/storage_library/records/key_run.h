// The records that have one key: the run of equal entries in an index.
//
//   KeyRun run(job, row, nameIndex, structure);
//   while (run.next()) {
//     ... job.file(row) stands on a record of the class with the same name ...
//   }
#pragma once

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

class KeyRun {
public:
  /// The entries with the key that the structure has in this index of its class's file. A key of
  /// several fields can be cut after `length` bytes of them.
  KeyRun(Job& job, const RecordClass& row, int index, const void* structure,
         std::uint8_t length = 0);

  /// Steps to the next record of the class; false at the end of the run.
  bool next();
  std::uint32_t number() const { return file_.currentRecord; }
  /// Null when the structure has no such key.
  const IDX_KEY* key() const { return hasKey_ ? &key_ : nullptr; }

private:
  IDX_FILE& file_;
  const RecordClass& row_;
  int index_;
  IDX_KEY key_;
  bool hasKey_;
  bool isFirst_ = true;
};

}  // namespace surveyjob::storage
