// Stored records: reading them by number, and writing the one on which a file stands.
//
// All of it works on a job inside the frame of jobs/job.h. A look-up returns the record that it
// found, and leaves the file standing on it; nothing else remembers records. Codes of the record
// engine without a translation reach the caller as they are, negative.
#pragma once

#include <surveyjob/storage.h>

#include <cstdint>

#include "storage_library/jobs/job.h"
#include "storage_library/schema/record_class.h"

namespace surveyjob::storage {

/// A record as its file has it, and the memory of the variable-length parts that came with it.
class StoredRecord {
public:
  /// For a record that is read.
  StoredRecord() : buffer(RecordBuffer::Unfilled::yes) {}
  /// An empty record of a class, for an add.
  explicit StoredRecord(const RecordClass& recordClass) : row(&recordClass) {}
  StoredRecord(StoredRecord&& other) noexcept : StoredRecord() { *this = std::move(other); }
  StoredRecord& operator=(StoredRecord&& other) noexcept;
  ~StoredRecord() { freeParts(); }

  const RecordClass* row = nullptr;
  std::uint32_t number = 0;
  std::uint8_t typeCode = 0;  // as stored
  RecordBuffer buffer;        // in the form of schema/stored_records.h; the number is in it, too

  template <class Record>
  Record& as() {
    return buffer.as<Record>();
  }
  /// Fills a caller's structure, which owns the parts that it carries from then on.
  void giveTo(void* structure);
  /// Puts a caller's structure over the record, ready for KV7_InsertCurrent and KV7_RewriteCurrent.
  /// What only the file has stays. The caller keeps the memory of its parts, and holds them until
  /// the record is written.
  Status takeFrom(const void* structure);
  /// Frees the parts; the record is all 0 afterwards.
  void clear();

private:
  void freeParts();

  bool borrows_ = false;  // the parts that the structure carries belong to a caller
};

/// Whether the record on which the class's file stands is one of the class.
bool standsOnClass(Job& job, const RecordClass& row);

}  // namespace surveyjob::storage

// ---- Reading

/// Reads the record on which the class's file stands. Parts that are not asked for have size 0 and
/// no memory. noMoreRecords: the file stands on no record; invalidData: it cannot be read.
surveyjob::storage::Status KV7_FetchRecord(surveyjob::storage::Job& job,
                                           const surveyjob::storage::RecordClass& row,
                                           bool withParts,
                                           surveyjob::storage::StoredRecord& record);

/// Opens the class's file if need be, and reads the record of this number. notFound, or for classes
/// with parts what KV7_FetchRecord answers; the file stands on the number in any case.
surveyjob::storage::Status KV7_ReadByKey(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                         std::uint32_t number,
                                         surveyjob::storage::StoredRecord& record,
                                         bool withParts = false);

// ---- Writing. Each makes its file part of the call (see Job::change).

/// Adds the record, under its number unless that is 0, and counts it. Number and structure then
/// tell where it is, and the file stands on it. duplicateKey: number or unique key are taken.
surveyjob::storage::Status KV7_InsertCurrent(surveyjob::storage::Job& job,
                                             surveyjob::storage::StoredRecord& record);
/// Puts the record in the place of that on which its file stands. recordLocked: by another process.
surveyjob::storage::Status KV7_RewriteCurrent(surveyjob::storage::Job& job,
                                              surveyjob::storage::StoredRecord& record);
/// Deletes the record on which the class's file stands, and counts it off.
surveyjob::storage::Status KV7_DeleteCurrent(surveyjob::storage::Job& job,
                                             const surveyjob::storage::RecordClass& row);

/// Makes sure that the job has a key-reservation record for the class.
surveyjob::storage::Status KV7_LoadKeyReservation(surveyjob::storage::Job& job, KV7_RECTYPE id);

// ---- Memory of variable-length parts

/// Frees the parts that a read gave to a caller's structure. invalidData: one was not there.
surveyjob::storage::Status KV7_FreeBlob(KV7_RECTYPE id, void* structure);
