// What every record function stands on: stored records, reading them by key, writing the current
// one, references, duplicates, names, and going back to where an iteration stood.
//
// All of it works on a job inside the frame of job.h. A look-up returns the record that it found,
// and leaves the file standing on it; nothing else remembers records. Codes of the record engine
// without a translation reach the caller as they are, negative.
#pragma once

#include <surveyjob/storage.h>

#include <cstdint>
#include <vector>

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

/// An update of a coordinate may name no point.
enum class CheckMode { add = 1, update = 2 };

/// How many records a class has; 0 when the file cannot tell.
std::uint32_t recordCount(Job& job, const RecordClass& row);
/// Lets an iteration that goes on from this record find its place at once.
void rememberDelivery(Job& job, KV7_RECTYPE id, const StoredRecord& record, std::uint16_t index);
/// Counts the records of a file anew when its counters do not add up. A file does so when it opens.
void mendCounters(Job& job, int file);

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

// ---- References and duplicates

/// Whether every record exists that the structure names; notFound if not. Those found are appended
/// to `found`, if given, in the order of the class's links.
surveyjob::storage::Status KV7_CheckReferences(
    surveyjob::storage::Job& job, KV7_RECTYPE id, const void* structure,
    surveyjob::storage::CheckMode mode,
    std::vector<surveyjob::storage::StoredRecord>* found = nullptr);

/// Whether another feature relation, code instance or attribute instance joins the same two
/// records: ok if there is one, notFound if not.
surveyjob::storage::Status KV7_CheckUniquePair(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                               const void* structure);

// ---- Names

/// Finds a code-list or coordinate-system record by its name, which is ended at the last byte of
/// its field in the structure. Only an equal search looks at more than one entry of a code list.
surveyjob::storage::Status KV7_FindByName(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                          void* structure, KV7_COMPTYPE comparison,
                                          surveyjob::storage::StoredRecord& record);
/// The code descriptor with the same code id and intended use.
surveyjob::storage::Status KV7_FindCodeDescriptorByName(surveyjob::storage::Job& job,
                                                        KV7_CODE_DESCRIPTOR& descriptor,
                                                        surveyjob::storage::StoredRecord& record);
/// Whether a name key has the name part `text` (null: any) and the digit of the intended use
/// (0: any, if there is a text).
bool KV7_MatchNameKey(const char* text, std::uint8_t intendedUse, const char* key);

/// Whether a live coordinate has this point id and coordinate class: ok or notFound.
surveyjob::storage::Status KV7_FindPointById(surveyjob::storage::Job& job, const char* pointId,
                                             std::uint8_t coordinateClass);

// ---- Iterations

/// Puts the class's file back on the record that an iteration delivered last, and makes the
/// iteration's index the current one of the class. `structure` is that record (of points always a
/// KV7_PNTCOORD): its keys tell where it stood. invalidData: it is gone, or has another key now;
/// the file then stands in its gap, and a step delivers the neighbour.
surveyjob::storage::Status KV7_RestoreIteration(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                                const void* structure,
                                                const KV7_ITERATORSTATE* state);

// ---- Memory of variable-length parts

/// Frees the parts that a read gave to a caller's structure. invalidData: one was not there.
surveyjob::storage::Status KV7_FreeBlob(KV7_RECTYPE id, void* structure);
