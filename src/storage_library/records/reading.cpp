/*
 * Reads the records of one class along an index, in either direction, and passes over those that
 * do not count: records of other classes in the same file, those that the filter rejects, and
 * damaged ones. readRecord goes through readInOrder, which opens the file and settles index and
 * border; readOn then takes its place from position and alternates between filtering and
 * KV7_StepByIndex. The iteration state carries record number and index from one call to the next,
 * and changes only when a record is delivered. All steps share the file's current record and index
 * position, so their order matters.
 */
#include "storage_library/records/reading.h"

#include <optional>

#include "storage_library/records/iteration.h"
#include "storage_library/records/key_run.h"
#include "storage_library/records/record_functions.h"
#include "storage_library/schema/record_values.h"

using namespace surveyjob::storage;
using EngineStatus = surveyjob::engine::Status;

namespace {

/// The name index of a code list is ordered by classes: its keys begin with their record-type code.
bool isOrderedByClass(const RecordClass& row, int index) {
  return isCodeList(row) && index == nameIndex;
}

/// First and last are taken among the names of the class.
EngineStatus findEnd(IDX_FILE& file, const RecordClass& row, KV7_SEQUENCE sequence) {
  // With type code 4, First seeks the first key that is not below "4", and Last the last key below
  // "5". If the class is empty, the entry found belongs to another one; KV7_StepByIndex checks
  // that.
  const bool isFirst = sequence == KV7_SEQUENCE::First;
  const char key[] = {static_cast<char>('0' + row.typeCode + (isFirst ? 0 : 1)), 0};
  return IDX_Find(file, nameIndex, key, 0,
                  isFirst ? IDX_COMPARE::greaterOrEqual : IDX_COMPARE::less);
}

// Turns every failure but lack of memory into noMoreRecords, which readOn takes as a record to
// pass over; noMemory ends its loop.
Status fetch(Job& job, const RecordClass& row, bool withParts, StoredRecord& record) {
  const Status status = KV7_FetchRecord(job, row, withParts, record);
  return status == Status::ok || status == Status::noMemory ? status : Status::noMoreRecords;
}

/// Goes to the record that the sequence asks for.
Status position(Job& job, const RecordClass& row, int index, const void* last,
                const KV7_ITERATORSTATE* state, KV7_SEQUENCE sequence, const IDX_KEY* border) {
  IDX_FILE& file = job.file(row);
  if (state) {
    // A record that is gone leaves a gap, from which the next step goes on.
    (void)KV7_RestoreIteration(job, row.id, last, state);
  }
  if (sequence == KV7_SEQUENCE::Current) {
    // The number in the state wins over the place that the restore left. A file that stands on no
    // record starts at its first one, in the order of the records and not of the index.
    if (state && state->recordNumber != 0) {
      file.currentRecord = state->recordNumber;
    } else if (file.currentRecord == IDX_NONE) {
      (void)IDX_Step(file, IDX_RECORDS, IDX_MOVE::first);
    }
    const bool isInside = !border || IDX_StandsOnKey(file, index, border->bytes);
    return isInside && standsOnClass(job, row) ? Status::ok : Status::notFound;
  }
  if (state && state->recordNumber == 0) {  // nothing was delivered yet
    sequence = sequence == KV7_SEQUENCE::Next       ? KV7_SEQUENCE::First
               : sequence == KV7_SEQUENCE::Previous ? KV7_SEQUENCE::Last
                                                    : sequence;
  }
  return KV7_StepByIndex(job, row, index, sequence, border);
}

}  // namespace

namespace surveyjob::storage {

// The key is built once and kept in the border, where length 0 means that this has not happened
// yet. The pointer given back leads into the border, which must outlive the read.
bool findBorderKey(Job& job, const RecordClass& row, int index, Border* border,
                   const IDX_KEY*& key) {
  key = border ? &border->key : nullptr;
  return !border || border->key.length != 0 ||
         keyOf(job.file(row), row, index, border->structure, border->key, border->length);
}

EngineStatus goToBorder(IDX_FILE& file, int index, const IDX_KEY& key, KV7_SEQUENCE sequence) {
  if (sequence == KV7_SEQUENCE::First) {
    return IDX_Find(file, index, key.bytes, 'N', IDX_COMPARE::equal);
  }
  // The last entry with the key lies just before the first greater one; if none is greater, the
  // last entry of the index is the candidate. Either can have a smaller key when no entry has this
  // one, so KV7_StepByIndex compares it afterwards.
  return isAtEntry(IDX_Find(file, index, key.bytes, 'N', IDX_COMPARE::greater))
             ? IDX_Step(file, index, IDX_MOVE::previous)
             : IDX_Step(file, index, IDX_MOVE::last);
}

Status readOn(Job& job, const RecordClass& row, int index, const void* last,
              const KV7_ITERATORSTATE* state, KV7_SEQUENCE sequence, std::uint32_t scanAllowance,
              StoredRecord& record, const IDX_KEY* border) {
  IDX_FILE& file = job.file(row);
  if (position(job, row, index, last, state, sequence, border) != Status::ok) {
    return Status::noMoreRecords;
  }
  const FilterRules* filter = recordRules(row.id).filter;
  const RecordFilters* const filters = filter ? &filtersOf(job) : nullptr;
  if (filter && !filter->isOn(*filters)) {
    filter = nullptr;
  }
  ScanCounter counter(scanAllowance);
  bool isUsedUp = false;
  for (;;) {
    // The current record may be read without its index standing on it.
    if (!filter || sequence == KV7_SEQUENCE::Current ||
        filter->acceptsKey(*filters, index, IDX_CurrentKey(file, index))) {
      // The key was judged first, which spares the read of records that it already rules out. An
      // unreadable record falls through, is counted and passed.
      const Status status = fetch(job, row, true, record);
      if (status == Status::noMemory ||
          (status == Status::ok && (!filter || filter->accepts(job, record)))) {
        return status;
      }
    } else if (filter->endsAt &&
               filter->endsAt(*filters, index, IDX_CurrentKey(file, index), onwards(sequence))) {
      return Status::noMoreRecords;
    }
    // With an allowance of 1 the counter says true at the 101st record passed over, and only that
    // once. The flag keeps the answer, so that if this record can't be read, a later one still
    // ends the scan.
    isUsedUp |= counter.isUsedUp();
    if (isUsedUp) {
      // A record rejected by its key has not been read yet. Those of Application come without
      // their parts here.
      const Status status = fetch(job, row, row.id != KV7_RECTYPE::Application, record);
      if (status != Status::noMoreRecords) {
        return status == Status::ok ? Status::scanAllowanceUsed : status;
      }
    }
    // A damaged record must not hide those behind it.
    if (sequence == KV7_SEQUENCE::Current ||
        KV7_StepByIndex(job, row, index, onwards(sequence), border) != Status::ok) {
      return Status::noMoreRecords;
    }
  }
}

Status readInOrder(Job& job, const RecordClass& row, const void* last, KV7_ITERATORSTATE& state,
                   KV7_SEQUENCE sequence, std::uint32_t scanAllowance, StoredRecord& record) {
  if (recordRules(row.id).reservation != Reservation::none) {
    (void)KV7_LoadKeyReservation(job, row.id);
  }
  // A file that does not exist holds no records, so the caller sees an ordinary end.
  if (Status status = job.open(job.fileOf(row)); status != Status::ok) {
    return status == Status::noFile ? Status::noMoreRecords : status;
  }
  // An iteration stays on the index of its first delivery, even if the current index of the class
  // changes between two calls.
  const std::uint16_t index = state.index != 0 ? state.index : currentIndex(job, row.id);
  const IDX_KEY* border = nullptr;
  if (!findBorderKey(job, row, index, filtersOf(job).border, border)) {
    return Status::noMoreRecords;
  }
  // Unless the mode is 'E', the bracket lasts until the function returns, so positioning, reading
  // and remembering all happen inside it.
  std::optional<IDX_READBRACKET> reading;
  if (job.file(row).mode() != 'E') {
    reading.emplace(job.file(row));
  }
  const Status status =
      readOn(job, row, index, last, &state, sequence, scanAllowance, record, border);
  // A used-up allowance moves the state, too: the next call goes on behind the rejected record
  // instead of scanning the same stretch again. In all other cases the state still names the last
  // delivery.
  if (isDelivered(status)) {
    rememberDelivery(job, row, index, record, sequence, state);
    state.recordNumber = record.number;
    state.index = index;
    if (index != currentIndex(job, row.id)) {
      setCurrentIndex(job, row, index);
    }
  }
  return status;
}

Status readRecord(Job& job, const RecordClass& row, void* structure, KV7_ITERATORSTATE& state,
                  KV7_SEQUENCE sequence, std::uint32_t scanAllowance) {
  StoredRecord record;
  // The old content of the structure tells where the iteration stood, so it may be overwritten
  // only after the read, and only by a delivered record.
  const Status status = readInOrder(job, row, structure, state, sequence, scanAllowance, record);
  if (isDelivered(status)) {
    record.giveTo(structure);
  }
  return status;
}

}  // namespace surveyjob::storage

Status KV7_StepByIndex(Job& job, const RecordClass& row, int index, KV7_SEQUENCE sequence,
                       const IDX_KEY* border) {
  IDX_FILE& file = job.file(row);
  const bool isAtEnd = sequence == KV7_SEQUENCE::First || sequence == KV7_SEQUENCE::Last;
  const auto move = static_cast<IDX_MOVE>(onwards(sequence));
  // A border takes precedence over the range of the class. The casts need KV7_SEQUENCE and
  // IDX_MOVE to have equal values for equal directions.
  EngineStatus status = isAtEnd && border ? goToBorder(file, index, *border, sequence)
                        : isAtEnd && isOrderedByClass(row, index)
                            ? findEnd(file, row, sequence)
                            : IDX_Step(file, index, static_cast<IDX_MOVE>(sequence));
  for (; isAtEntry(status); status = IDX_Step(file, index, move)) {
    if (border && !IDX_StandsOnKey(file, index, border->bytes)) {
      break;
    }
    if (standsOnClass(job, row)) {
      return Status::ok;
    }
    // The keys of a class stand together here, so an entry of another class proves the end.
    // Elsewhere classes may be mixed, and the loop goes on.
    if (isOrderedByClass(row, index)) {
      break;
    }
  }
  return Status::notFound;
}
