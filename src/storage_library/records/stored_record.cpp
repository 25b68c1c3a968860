/*
 * Moves records between the engine's files and memory, and keeps track of who owns their
 * variable-length parts. A read goes from KV7_ReadByKey to KV7_FetchRecord, which collects the
 * parts in shared room and then copies them to memory of the record's own. Inserts, rewrites and
 * deletes go through changeFile, which makes the file a part of the call before the engine touches
 * it. Rewrite and delete act on the record on which the file stands, not on the number in
 * StoredRecord, so a caller has to set currentRecord first.
 */
#include "storage_library/records/stored_record.h"

#include <bitset>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "storage_library/jobs/call.h"
#include "storage_library/jobs/counters.h"
#include "storage_library/jobs/release.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

using EngineStatus = engine::Status;

void*& pointerOf(const IDX_FIELD& part, RecordBuffer& buffer) {
  return *reinterpret_cast<void**>(buffer.bytes + part.offset);
}

std::uint16_t& sizeOf(const IDX_FIELD& part, RecordBuffer& buffer) {
  return *reinterpret_cast<std::uint16_t*>(buffer.bytes + part.lengthOffset);
}

/// Classes whose key-reservation record is known to be there, or could not be made for a read.
struct ReservedKeys : std::bitset<recordClassLimit> {};

// The length of a part is known only when its record is read. So a read delivers parts here first.
std::byte partRoom[RecordClass::mostParts][IDX_RECORD_CAPACITY];

// The number is kept both in the record and in the structure inside its buffer, and the two have
// to agree.
void setNumber(StoredRecord& record, std::uint32_t number) {
  record.number = number;
  const RecordClass& row = *record.row;
  row.setNumber(record.buffer.bytes + row.structureOffset, number);
  if (row.file == pointFile) {  // a point is known by both of its parts
    record.as<PointRecord>().data.info.APntNum = number;
    record.as<PointRecord>().data.coord.PntNum = number;
  }
}

/// Changes a record file as a part of the call under way. `more`: the records that come or go.
template <class Work>
Status changeFile(Job& job, const RecordClass& row, int more, Work work) {
  // The work runs only once the file is open and belongs to the call. The job is touched and the
  // count moved only after the work succeeded; a count that fails then becomes the result of the
  // whole change.
  const int number = job.fileOf(row);
  Status status = job.open(number);
  if (status == Status::ok) {
    status = job.change(number);
  }
  IDX_FILE& file = job.file(number);
  if (status == Status::ok) {
    status = writeStatus(work(file));
  }
  if (status != Status::ok) {
    return status;
  }
  job.touch();
  return more == 0 ? Status::ok : countRecord(file, row, more);
}

}  // namespace

// Frees its own parts first, as the copied buffer overwrites the only pointers to them. The other
// record loses its row, so that its destructor skips the parts that both buffers now name.
StoredRecord& StoredRecord::operator=(StoredRecord&& other) noexcept {
  if (this != &other) {
    freeParts();
    row = std::exchange(other.row, nullptr);
    number = other.number;
    typeCode = other.typeCode;
    buffer = other.buffer;
    borrows_ = other.borrows_;
  }
  return *this;
}

// Leaves the pointers as they are, so whoever calls it must overwrite or zero the buffer next. In
// a record that borrows, the parts that the structure does not carry are still its own and are
// freed.
void StoredRecord::freeParts() {
  if (row) {
    row->forEachPart([&](const IDX_FIELD& part, std::size_t) {
      if (!borrows_ || !row->carries(part)) {
        std::free(pointerOf(part, buffer));
      }
    });
  }
}

// The row stays, so the record can still be used for its class. Clearing twice does no harm: the
// second time the pointers are null.
void StoredRecord::clear() {
  if (!row) {
    return;  // nothing was put into it
  }
  freeParts();
  std::memset(buffer.bytes, 0, row->recordSize);
  number = 0;
  typeCode = 0;
  borrows_ = false;
}

void StoredRecord::giveTo(void* structure) {
  row->give(buffer, structure);
  // The caller has the pointers now. Left in the buffer, they would be freed a second time by the
  // destructor.
  row->forEachPart([&](const IDX_FIELD& part, std::size_t) {
    if (row->carries(part)) {
      pointerOf(part, buffer) = nullptr;
      sizeOf(part, buffer) = 0;
    }
  });
}

Status StoredRecord::takeFrom(const void* structure) {
  // Carried parts that came from a read are about to be overwritten and have to go first. When the
  // record already borrows, they are a caller's and stay untouched.
  if (!borrows_) {
    row->forEachPart([&](const IDX_FIELD& part, std::size_t) {
      if (row->carries(part)) {
        std::free(pointerOf(part, buffer));
      }
    });
  }
  borrows_ = true;
  row->take(structure, buffer);
  number = row->number(structure);
  return row->complete(buffer);
}

// A class with a file of its own needs no look at the record. In a shared file the header is read
// anew, because recordType may still be that of an earlier record.
bool standsOnClass(Job& job, const RecordClass& row) {
  if (!row.sharesFile) {
    return true;
  }
  IDX_FILE& file = job.file(row);
  return succeeded(IDX_ReadRecordHeader(file)) && file.recordType == row.typeCode;
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

Status KV7_FetchRecord(Job& job, const RecordClass& row, bool withParts, StoredRecord& record) {
  // Comes before the new row is set: the old row tells where the old parts are.
  record.clear();
  record.row = &row;
  IDX_FILE& file = job.file(row);
  RecordBuffer& buffer = record.buffer;
  // clear() has zeroed only as much as the old row needs, and nothing at all in a record that had
  // no row.
  std::memset(buffer.bytes, 0, row.recordSize);
  if (withParts) {
    // Each size goes in as the room there is, and is taken after the read as the length that
    // arrived.
    row.forEachPart([&](const IDX_FIELD& part, std::size_t i) {
      pointerOf(part, buffer) = partRoom[i];
      sizeOf(part, buffer) = IDX_RECORD_CAPACITY;
    });
  }
  // An iteration that is given number 0 begins anew. Only a damaged file has such a record.
  const EngineStatus read = file.currentRecord == 0 ? EngineStatus::damagedRecord
                                                    : IDX_Read(file, row.fields, buffer.bytes);
  bool hasMemory = true;
  // Runs after a failed read too, since a pointer into partRoom must never reach free(). A part of
  // 300 bytes has its pointer and size reset, gets 300 bytes of its own, and only then has both
  // set again. Once memory runs out, the parts that follow stay null with size 0.
  row.forEachPart([&](const IDX_FIELD& part, std::size_t i) {
    pointerOf(part, buffer) = nullptr;
    const std::uint16_t size = std::exchange(sizeOf(part, buffer), 0);
    if (read != EngineStatus::ok || !withParts || size == 0 || !hasMemory) {
      return;
    }
    void* bytes = std::malloc(size);
    hasMemory = bytes != nullptr;
    if (hasMemory) {
      std::memcpy(bytes, partRoom[i], size);
      pointerOf(part, buffer) = bytes;
      sizeOf(part, buffer) = size;
    }
  });
  Status status = Status::ok;
  // Thrown only now that the buffer has no pointer into partRoom left, because the record may be
  // destroyed on the way out.
  if (read == EngineStatus::pageFailed) {
    throw ReadFailure();
  }
  if (read != EngineStatus::ok) {
    status = read == EngineStatus::noCurrentRecord ? Status::noMoreRecords
             : read == EngineStatus::outOfMemory   ? Status::noMemory
                                                   : Status::invalidData;
  } else if (!hasMemory) {
    status = Status::noMemory;
  } else {
    status = row.resolve(buffer);
  }
  if (status != Status::ok) {
    record.clear();
    return status;
  }
  record.typeCode = file.recordType;
  setNumber(record, file.currentRecord);
  return Status::ok;
}

Status KV7_ReadByKey(Job& job, KV7_RECTYPE id, std::uint32_t number, StoredRecord& record,
                     bool withParts) {
  const RecordClass* row = recordClass(id);
  if (!row) {
    return statusWithoutRecords(id);
  }
  // A file that does not open makes the read fail.
  const Status opened = job.open(job.fileOf(*row));
  if (opened == Status::formatVersion || opened == Status::noMemory) {
    return opened;
  }
  job.file(*row).currentRecord = number;
  const Status status = KV7_FetchRecord(job, *row, withParts, record);
  if (status != Status::ok) {
    // Classes with parts outside the point file pass on what the read answered. For the others all
    // but noMemory becomes notFound, so an unreadable record looks like an absent one.
    const bool tellsWhy = row->carriesParts() && row->file != pointFile;
    return tellsWhy || status == Status::noMemory ? status : Status::notFound;
  }
  // A number may belong to another class that shares the file. Point info and coordinates are told
  // by the flags of the point record instead of its type code.
  bool isRight = record.typeCode == row->typeCode;
  if (id == KV7_RECTYPE::PointInfo) {
    isRight = (record.as<PointRecord>().data.info.InfFlg & hasIdentity) != 0;
  } else if (id == KV7_RECTYPE::Coordinate) {
    isRight = (record.as<PointRecord>().data.info.InfFlg & hasCoordinate) != 0;
  }
  if (!isRight) {
    record.clear();
    return Status::notFound;
  }
  return Status::ok;
}

Status KV7_InsertCurrent(Job& job, StoredRecord& record) {
  const RecordClass& row = *record.row;
  return changeFile(job, row, 1, [&](IDX_FILE& file) {
    file.recordType = row.typeCode;
    // Number 0 leaves the choice to the engine. The preset is taken back whether or not the insert
    // succeeded, or the next insert into this file would ask for the same number.
    file.presetRecord = record.number != 0 ? record.number : IDX_NONE;
    const EngineStatus inserted = IDX_Insert(file, row.fields, record.buffer.bytes);
    file.presetRecord = IDX_NONE;
    if (inserted == EngineStatus::ok) {
      record.typeCode = row.typeCode;
      setNumber(record, file.currentRecord);
    }
    return inserted;
  });
}

Status KV7_RewriteCurrent(Job& job, StoredRecord& record) {
  const RecordClass& row = *record.row;
  return changeFile(job, row, 0, [&](IDX_FILE& file) {
    file.recordType = row.typeCode;
    return IDX_Rewrite(file, row.fields, record.buffer.bytes);
  });
}

Status KV7_DeleteCurrent(Job& job, const RecordClass& row) {
  return changeFile(job, row, -1, [&](IDX_FILE& file) { return IDX_Delete(file, row.fields); });
}

Status KV7_FreeBlob(KV7_RECTYPE id, void* structure) {
  const RecordClass* found = recordClass(id);
  // Roads are accepted although their structures have no parts.
  if (!found || (!found->carriesParts() && found->file != roadFile)) {
    return Status::outOfRange;
  }
  Status status = Status::ok;
  const RecordClass& row = *found;
  // Part offsets count from the start of the record, not of the structure. With a structure at
  // offset 8, a part at 40 is found 32 bytes into the structure. This holds only for parts that
  // the structure carries.
  auto* bytes = static_cast<std::byte*>(structure) - row.structureOffset;
  row.forEachPart([&](const IDX_FIELD& part, std::size_t) {
    if (!row.carries(part)) {
      return;
    }
    void*& pointer = *reinterpret_cast<void**>(bytes + part.offset);
    std::uint16_t& size = *reinterpret_cast<std::uint16_t*>(bytes + part.lengthOffset);
    // A missing part does not end the loop: the others are still freed. Freeing the same structure
    // twice therefore gives invalidData the second time, if it carries parts.
    if (!pointer || size == 0) {
      status = Status::invalidData;
      return;
    }
    std::free(pointer);
    pointer = nullptr;
    size = 0;
  });
  return status;
}

Status KV7_LoadKeyReservation(Job& job, KV7_RECTYPE id) {
  const auto number = static_cast<std::uint32_t>(id);
  auto& reserved = job.memory<ReservedKeys>();
  // Without a job handle, or for a class beyond the bitset, there is nothing to do, and that
  // counts as success.
  if (job.handle == 0 || number >= reserved.size() || reserved[number]) {
    return Status::ok;
  }
  Call call(job);
  Status status = job.openOrCreate(keyReservationFile);
  if (status != Status::ok) {
    return call.end(status);
  }
  IDX_FILE& file = job.file(keyReservationFile);
  if (!succeeded(IDX_Find(file, 1, &number, 5, IDX_COMPARE::equal))) {
    KeyReservationRecord record;
    record.recordClass = number;
    record.format = jobRelease.format;  // the same in all files of a job
    record.secondFormat = jobRelease.secondFormat;
    status = job.change(keyReservationFile);
    if (status == Status::ok) {
      file.recordType = 0;
      status = writeStatus(IDX_Insert(file, keyReservationFields, &record));
    }
  }
  status = call.end(status);
  // If the call fails later, the new record goes with it, and the mark must not outlive it. A
  // failure here leaves the mark unset, so the next call tries again.
  job.onFailure([&reserved, number] { reserved[number] = false; });
  reserved[number] = status == Status::ok;
  return status;
}
