// Going back to where an iteration stood, although others have moved the file since.
#include "storage_library/records/iteration.h"

#include <cstring>

#include "storage_library/records/key_run.h"
#include "storage_library/records/point_run.h"
#include "storage_library/records/record_rules.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

using namespace surveyjob::storage;
using EngineStatus = surveyjob::engine::Status;

namespace {

// The structure may hold the identity alone, but the key has more: go through the keys of the id.
bool findPointOfId(Job& job, const KV7_PNTINFO& point, std::uint32_t number) {
  IDX_FILE& file = job.file(pointFile);
  const std::string id = idOf(point.PointID);
  PointRun run(job, id.c_str());
  while (run.next()) {
    if (run.number() == number) {
      const IDX_KEY& key = IDX_CurrentKey(file, pointIdIndex);
      return isAtEntry(IDX_SetPosition(file, pointIdIndex, key.bytes, number));
    }
  }
  const std::string end = id + '\v';  // behind the entries of the id
  (void)IDX_SetPosition(file, pointIdIndex, end.c_str(), 0);
  return false;
}

// Whether a structure is what was read last, and nothing has changed since: then its index may
// still stand there. The number alone does not tell: the record may have got another key, and
// another iteration may have met it there.
bool isLastDelivery(Job& job, const RecordClass& row, const Reading::Delivery& last,
                    const void* structure, const KV7_ITERATORSTATE* state) {
  if (last.index != state->index || last.iteration != state ||
      last.changeMark != IDX_GetChangeMark(job.file(row))) {
    return false;
  }
  if (row.id != KV7_RECTYPE::Point) {
    return std::memcmp(last.structure.bytes, structure, row.plainSize) == 0;
  }
  // The caller may hold one part of it only.
  const auto& point = *static_cast<const KV7_PNTCOORD*>(structure);
  const std::byte* coord = last.structure.bytes + offsetof(KV7_PNTCOORD, coord);
  const bool hasInfo = point.info.APntNum != 0;
  const bool hasCoord = point.coord.PntNum != 0;
  return (hasInfo || hasCoord) &&
         (!hasInfo || std::memcmp(last.structure.bytes, &point.info, sizeof point.info) == 0) &&
         (!hasCoord || std::memcmp(coord, &point.coord, offsetof(KV7_COORD, blobSize)) == 0);
}

// ---- Where damage has parted a record from its entry in the index, an iteration that finds its
// place by keys would come to the same records again and again.

// The entry leads to a record that belongs elsewhere.
void checkEntry(Job& job, const RecordClass& row, const StoredRecord& record, int index) {
  IDX_FILE& file = job.file(row);
  IDX_KEY key;
  if (index != IDX_RECORDS && IDX_StandsOnRecord(file, index, record.number) &&
      IDX_GetField(file, index, row.fields, record.buffer.bytes, -1, key) == EngineStatus::ok &&
      !IDX_StandsOnKey(file, index, key.bytes)) {
    throw ReadFailure();
  }
}
// The record is as it was, but has no entry.
void checkGap(Job& job, const RecordClass& row, std::uint32_t number, int index,
              const IDX_KEY& former) {
  StoredRecord record;
  IDX_KEY key;
  if (succeeded(KV7_ReadByKey(job, row.id, number, record)) &&
      (index == IDX_RECORDS ||
       (keyOf(job.file(row), row, index, record.buffer.bytes + row.structureOffset, key) &&
        std::memcmp(key.bytes, former.bytes, former.length) == 0))) {
    throw ReadFailure();
  }
}

}  // namespace

void surveyjob::storage::setCurrentIndex(Job& job, const RecordClass& row, std::uint16_t index) {
  ForEachClass<std::uint16_t>& indexes = filtersOf(job).index;
  indexes[row.id] = index;
  if (isCoordinateSystem(row)) {
    indexes[KV7_RECTYPE::LocalGridModel] = index;
  } else if (row.id != KV7_RECTYPE::RoadSuperelevation && row.id != KV7_RECTYPE::RoadPathStation) {
    static const auto& classesOfFile = *new auto([] {  // tasks may read while the program ends
      std::array<std::vector<KV7_RECTYPE>, fileCount> classes;
      for (const RecordClass& each : recordClasses()) {
        classes[each.file].push_back(each.id);
      }
      return classes;
    }());
    for (const KV7_RECTYPE other : classesOfFile[row.file]) {
      indexes[other] = index;
    }
  }
}

void surveyjob::storage::rememberDelivery(Job& job, const RecordClass& row, std::uint16_t index,
                                          const StoredRecord& record, KV7_SEQUENCE sequence,
                                          const KV7_ITERATORSTATE& from) {
  Reading::Delivery& delivery = readingOf(job).last[row.id];
  if (delivery.index == 0) {
    checkEntry(job, row, record, index);
  }
  if (from.index == IDX_RECORDS && from.recordNumber != 0 &&
      ((sequence == KV7_SEQUENCE::Next && record.number <= from.recordNumber) ||
       (sequence == KV7_SEQUENCE::Previous && record.number >= from.recordNumber))) {
    throw ReadFailure();
  }
  delivery.index = index;
  delivery.iteration = &from;
  delivery.changeMark = IDX_GetChangeMark(job.file(row));
  std::memcpy(delivery.structure.bytes, record.buffer.bytes + row.structureOffset, row.plainSize);
}

Status KV7_RestoreIteration(Job& job, KV7_RECTYPE id, const void* structure,
                            const KV7_ITERATORSTATE* state) {
  const RecordClass* row = recordClass(id);
  if (!row || id == KV7_RECTYPE::Session) {
    return Status::outOfRange;
  }
  if (!state || state->recordNumber == 0 || state->index == mapIndex) {
    return Status::ok;
  }
  if (job.open(job.fileOf(*row)) != Status::ok) {
    return Status::invalidData;
  }
  IDX_FILE& file = job.file(*row);
  const std::uint32_t number = state->recordNumber;
  const int index = state->index;
  const auto* point =
      row->file == pointFile ? static_cast<const KV7_PNTCOORD*>(structure) : nullptr;
  const bool isPointById = point && index == pointIdIndex;
  const RecordClass& whole = point ? *recordClass(KV7_RECTYPE::Point) : *row;
  Reading::Delivery& last = readingOf(job).last[whole.id];
  if (isLastDelivery(job, whole, last, structure, state) &&
      IDX_StandsOnRecord(file, index, number)) {
    file.currentRecord = number;
    return Status::ok;
  }
  last.index = 0;  // the next one is found from a key
  IDX_KEY key;     // of a record number: an empty text
  key.length = 1;
  if (index == 0 || (index != IDX_RECORDS && !keyOf(file, whole, index, structure, key))) {
    return Status::notFound;
  }
  if (!isAtEntry(IDX_SetPosition(file, index, key.bytes, number))) {
    if (isPointById && point->coord.PntNum == 0) {
      if (findPointOfId(job, point->info, number)) {
        return Status::ok;
      }
      key.length = idOf(point->info.PointID).size() + 1;  // no more of it is known
    }
    checkGap(job, whole, number, index, key);
    return Status::invalidData;
  }
  file.currentRecord = number;
  return Status::ok;
}
