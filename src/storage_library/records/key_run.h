// The records that have one key: the run of equal entries in an index.
//
//   KeyRun run(job, row, nameIndex, structure);
//   while (run.next()) {
//     ... job.file(row) stands on a record of the class with the same name ...
//   }
#pragma once

#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

/// The key that a structure has in an index of its class's file; false without one. A key of
/// several fields can be cut after `length` bytes of them.
bool keyOf(IDX_FILE& file, const RecordClass& row, int index, const void* structure, IDX_KEY& key,
           std::uint8_t length = 0);

class KeyRun {
public:
  /// The entries with this key.
  KeyRun(Job& job, const RecordClass& row, int index, const void* structure,
         std::uint8_t length = 0)
      : job_(job),
        row_(row),
        index_(index),
        hasKey_(keyOf(job.file(row), row, index, structure, key_, length)) {}

  /// Steps to the next record of the class; false at the end of the run.
  bool next();
  std::uint32_t number() const { return job_.file(row_).currentRecord; }

private:
  Job& job_;
  const RecordClass& row_;
  int index_;
  IDX_KEY key_;
  bool hasKey_;
  bool isFirst_ = true;
};

}  // namespace surveyjob::storage
