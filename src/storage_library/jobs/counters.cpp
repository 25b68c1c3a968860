/*
 * Keeps a record count for each counted class in the custom header of its file. Every access reads
 * that header afresh into a Counter, which locates the four bytes of the class, and a change
 * writes the whole header back. When the counts of a file do not sum to the engine's total, a walk
 * over its records replaces them.
 */
#include "storage_library/jobs/counters.h"

#include <array>
#include <cstring>
#include <vector>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

namespace {

using EngineStatus = engine::Status;

// Where the counter of a class stands in the header of its file.
struct Counter {
  std::uint8_t block[243];
  std::size_t length = 0;
  std::uint8_t* place = nullptr;  // null: there is none
  std::uint32_t value = 0;

  Counter(IDX_FILE& file, const RecordClass& row) {
    if (!succeeded(IDX_GetCustomHeader(file, block, sizeof block, length))) {
      return;
    }
    const std::size_t offset = 4 * static_cast<std::size_t>(row.counter);
    if (row.file == codeListFile && length >= 32) {
      place = block + 12 + offset;
    } else if (row.file != codeListFile && length >= 51) {
      // Counted from the end of the header: with length 51, counter 2 stands at 51 - 28 + 8 = 31.
      place = block + length - 28 + offset;
    } else {
      return;
    }
    std::memcpy(&value, place, sizeof value);
  }
  // Needs a place that is not null. It points into block, so the other header bytes go back as
  // they were read.
  EngineStatus set(IDX_FILE& file, std::uint32_t count) {
    std::memcpy(place, &count, sizeof count);
    return IDX_SetCustomHeader(file, block, length);
  }
};

}  // namespace

Status countRecord(IDX_FILE& file, const RecordClass& row, int change) {
  if (row.counter == RecordClass::notCounted) {
    return Status::ok;
  }
  Counter counter(file, row);
  if (!counter.place) {
    return Status::invalidData;
  }
  // Below 0 the count would wrap to 4294967295.
  if (change < 0 && counter.value == 0) {
    return Status::ok;
  }
  return writeStatus(counter.set(file, counter.value + static_cast<std::uint32_t>(change)));
}

std::uint32_t recordCount(Job& job, const RecordClass& row) {
  IDX_FILE& file = job.file(row);
  if (row.counter != RecordClass::notCounted) {
    return Counter(file, row).value;
  }
  std::uint32_t records = 0;
  return IDX_GetRecordCount(file, records) == EngineStatus::ok ? records : 0;
}

void mendCounters(Job& job, int number) {
  IDX_FILE& file = job.file(number);
  std::uint32_t records = 0;
  std::uint32_t counted = 0;
  std::array<std::uint32_t, 256> found = {};
  std::vector<const RecordClass*> rows;
  for (const RecordClass& row : recordClasses()) {
    if (job.fileOf(row) == number && row.counter != RecordClass::notCounted) {
      rows.push_back(&row);
      const Counter counter(file, row);
      if (!counter.place) {
        return;
      }
      counted += counter.value;
    }
  }
  // Only the sum is compared: stored 3 and 4 pass for actual 4 and 3.
  if (rows.empty() || file.readOnly() || IDX_GetRecordCount(file, records) != EngineStatus::ok ||
      counted == records) {
    return;
  }
  IDX_BRACKET bracket(file);
  EngineStatus status = IDX_Step(file, IDX_RECORDS, IDX_MOVE::first);
  for (; status == EngineStatus::ok; status = IDX_Step(file, IDX_RECORDS, IDX_MOVE::next)) {
    if (IDX_ReadRecordHeader(file) == EngineStatus::ok) {
      ++found[file.recordType];
    }
  }
  file.currentRecord = IDX_NONE;
  if (status != EngineStatus::notFound) {
    return;  // what could not be read is not missing
  }
  // A new Counter per class rereads the header, so that each write keeps the counts set before it;
  // the Counters of the first loop would bring back old ones.
  for (const RecordClass* row : rows) {
    (void)Counter(file, *row).set(file, found[row->typeCode]);
  }
  (void)bracket.keep();
  (void)IDX_Flush(file);
}

}  // namespace surveyjob::storage
