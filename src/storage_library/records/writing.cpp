// Adding, changing and deleting records.
#include <cstring>
#include <limits>

#include "storage_library/records/record_functions.h"
#include "storage_library/records/references.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

Status runChecks(Job& job, const RecordClass& row, void* structure, bool isNew,
                 StoredRecord& stored) {
  // The order of the checks in the rules matters: in an update, the number check reads the stored
  // record that the reference check then compares with.
  const RecordRules& rules = recordRules(row.id);
  for (const Check check : isNew ? rules.add : rules.update) {
    Status status = Status::ok;
    switch (check) {
      case Check::number: {
        const std::uint32_t number = row.number(structure);
        // Number 0 lets the file choose. A session's number is not looked up, as addRecord
        // replaces it with the next serial anyway. A read that finds nothing is the good case here
        // and leaves the status ok.
        if (isNew) {
          if (number != 0 && row.id != KV7_RECTYPE::Session &&
              KV7_ReadByKey(job, row.id, number, stored) == Status::ok) {
            return Status::duplicateKey;
          }
          break;
        }
        // Read with its parts, because updateRecord writes this record back, and parts that the
        // structure does not carry would otherwise be lost.
        status = KV7_ReadByKey(job, row.id, number, stored, true);
        if (status != Status::ok && status != Status::noMemory && !isCoordinateSystem(row)) {
          status = Status::notFound;
        }
        break;
      }
      case Check::duplicates:
        if (rules.checkDuplicates) {
          status = rules.checkDuplicates(job, row, structure, isNew);
        }
        break;
      case Check::references: {
        // The structure as it was before the change, or null when no check has read a record.
        const void* before = stored.row ? stored.buffer.bytes + row.structureOffset : nullptr;
        if (KV7_CheckReferences(job, row.id, structure, before) != Status::ok) {
          return Status::referenceViolated;
        }
        break;
      }
    }
    if (status != Status::ok) {
      return status;
    }
  }
  return Status::ok;
}

Status openForAdding(Job& job, const RecordClass& row) {
  const int file = job.fileOf(row);
  if (!isCoordinateSystem(row)) {
    return job.openOrCreate(file);
  }
  // For coordinate systems only a missing file leads to creating one; any other failure to open is
  // returned as it is.
  const Status status = job.open(file);
  return status == Status::noFile ? job.openOrCreate(file) : status;
}

/// Copies the stored record to the caller, who keeps the memory of his parts.
void copyBack(const StoredRecord& stored, void* structure) {
  // Works on a copy of the stored record in which the caller's own pointers and sizes replace the
  // stored ones. deleteRecord reads without parts, so giving the record directly would set the
  // caller's pointers to null and lose his memory.
  const RecordClass& row = *stored.row;
  RecordBuffer before;
  RecordBuffer after = stored.buffer;
  row.take(structure, before);
  row.forEachPart([&](const IDX_FIELD& part, std::size_t) {
    if (row.carries(part)) {
      std::memcpy(after.bytes + part.offset, before.bytes + part.offset, sizeof(void*));
      std::memcpy(after.bytes + part.lengthOffset, before.bytes + part.lengthOffset,
                  sizeof(std::uint16_t));
    }
  });
  row.give(after, structure);
}

bool isInUse(StoredRecord& session) {
  const auto& record = session.as<SessionRecord>();
  return record.pointCount != 0 || record.secondCount != 0;
}

}  // namespace

Status addRecord(Job& job, const RecordClass& row, void* structure) {
  // The result is dropped on purpose: an add goes on even if the reservation could not be made.
  if (recordRules(row.id).reservation == Reservation::all) {
    (void)KV7_LoadKeyReservation(job, row.id);
  }
  Status status = openForAdding(job, row);
  if (status == Status::ok) {
    status = job.change(job.fileOf(row));
  }
  if (status == Status::ok) {
    status = row.checkTexts(structure);
  }
  StoredRecord record;
  if (status == Status::ok) {
    status = runChecks(job, row, structure, true, record);
  }
  if (status != Status::ok) {
    return status;
  }
  // Starts from an empty record, because the checks may have left one in it that they read from
  // the file.
  record = StoredRecord(row);
  status = record.takeFrom(structure);
  // Satellite points, which their session does not count, may still name a deleted one.
  if (status == Status::ok && row.id == KV7_RECTYPE::Session &&
      !succeeded(IDX_NextSerial(job.file(row), record.number))) {
    status = Status::invalidData;
  }
  if (status == Status::ok) {
    status = KV7_InsertCurrent(job, record);
  }
  // 65535 is the last number that passes; 65536 ends as noMoreKeys, and the caller's structure
  // does not receive it.
  if (status == Status::ok && row.id == KV7_RECTYPE::Session &&
      record.number > std::numeric_limits<std::uint16_t>::max()) {  // its points can't name it
    status = Status::noMoreKeys;
  }
  if (status == Status::ok) {
    row.setNumber(structure, record.number);
  }
  return status;
}

Status updateRecord(Job& job, const RecordClass& row, void* structure) {
  if (Status status = row.checkTexts(structure); status != Status::ok) {
    return status;
  }
  Status status = job.changeIfThere(job.fileOf(row));
  StoredRecord record;
  if (status == Status::ok) {
    status = runChecks(job, row, structure, false, record);
  }
  if (status != Status::ok) {
    return status;
  }
  // The record is the one that the number check has read, so the rules for updates must contain
  // that check: without it there is no row for takeFrom to work with.
  status = record.takeFrom(structure);
  job.file(row).currentRecord = record.number;  // the checks have moved the file
  return status == Status::ok ? KV7_RewriteCurrent(job, record) : status;
}

Status deleteRecord(Job& job, const RecordClass& row, void* structure) {
  const std::uint32_t number = row.number(structure);
  Status status = job.changeIfThere(job.fileOf(row));
  if (status != Status::ok) {
    return status;
  }
  StoredRecord stored;
  status = KV7_ReadByKey(job, row.id, number, stored);
  if (status != Status::ok) {
    // Only running out of memory, and any failure for coordinate systems, is passed on; the rest
    // becomes notFound.
    return status == Status::noMemory || isCoordinateSystem(row) ? status : Status::notFound;
  }
  // A session has its own counts to tell whether it is in use. Other classes are checked for
  // records that refer to them.
  if (row.id == KV7_RECTYPE::Session) {
    status = isInUse(stored) ? Status::referenceViolated : Status::ok;
  } else {
    status = KV7_CheckNotReferenced(job, row.id, number, DeleteMode::hard);
  }
  if (status != Status::ok) {
    return status;
  }
  const bool isJobFile =
      !isCodeList(row) && !isCoordinateSystem(row) && row.id != KV7_RECTYPE::Session;
  // The delete takes whatever record the file stands on, so the number is set again after the
  // check for references.
  job.file(row).currentRecord = number;
  // Has to be read before the delete, which keepNamedNumbers is to be told about.
  const std::uint64_t markBefore = IDX_GetChangeMark(job.file(row));
  status = KV7_DeleteCurrent(job, row);
  if (status != Status::ok) {
    return isJobFile ? Status::invalidData : status;
  }
  keepNamedNumbers(job, row, markBefore);
  // Code lists, coordinate systems and sessions hand the deleted record back to the caller; for
  // other classes the structure stays as it came.
  if (!isJobFile) {
    copyBack(stored, structure);
  }
  return Status::ok;
}

Status reserveNumber(Job& job, const RecordClass& row, void* structure) {
  constexpr std::uint32_t lastNumber = 0x7FFFFFFE;
  if (row.id == KV7_RECTYPE::Coordinate) {  // it may join the record of its point
    const std::uint32_t point = static_cast<KV7_COORD*>(structure)->APntNum;
    StoredRecord record;
    // If point 12 has no coordinate yet and its number is not named, the coordinate gets number 12
    // as well, and no serial is drawn. Otherwise, or with point 0, it gets a number of its own
    // below. A point that cannot be read ends the call.
    if (point != 0) {
      const Status status = KV7_ReadByKey(job, KV7_RECTYPE::Point, point, record);
      if (status != Status::ok) {
        return status;
      }
      if ((record.as<PointRecord>().data.info.InfFlg & hasCoordinate) == 0 &&
          !KV7_IsNumberNamed(job, row.id, point)) {
        row.setNumber(structure, point);
        return Status::ok;
      }
    }
  }
  Status status = job.openOrCreate(job.fileOf(row));
  if (status == Status::ok) {
    status = job.change(job.fileOf(row));
  }
  if (status != Status::ok) {
    return status;
  }
  std::uint32_t number = 0;
  if (engine::Status taken = IDX_NextSerial(job.file(row), number); !succeeded(taken)) {
    // The engine's code goes to the caller untranslated.
    return static_cast<Status>(taken);
  }
  // The structure receives the number even when it is refused. The highest one accepted is
  // 2147483645, one below lastNumber.
  row.setNumber(structure, number);
  return number < lastNumber ? Status::ok : Status::noMoreKeys;
}

}  // namespace surveyjob::storage
