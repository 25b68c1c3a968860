// Going back to where an iteration stood, although others have moved the file since.
#include <cstring>

#include "storage_library/jobs/record_support.h"
#include "storage_library/schema/key_text.h"

using namespace surveyjob::storage;
using EngineStatus = surveyjob::engine::Status;

namespace {

constexpr int spatialIndex = 9;
constexpr int pointIdIndex = 1;

// The structure may hold the identity alone, but the key has more: go through the keys of the id.
Status findPointOfId(IDX_FILE& file, const KV7_PNTINFO& point, std::uint32_t number) {
  char text[sizeof point.PointID];
  copyText(text, point.PointID, sizeof text);
  const std::string id(text, KV7_firstLineLength(text));
  const std::string start = id + '\n';
  const auto isOfId = [&] {
    const auto* key = reinterpret_cast<const char*>(IDX_CurrentKey(file, pointIdIndex).bytes);
    return std::strncmp(key, start.c_str(), start.size()) == 0;
  };
  EngineStatus status = IDX_Find(file, pointIdIndex, start.c_str(), 0, IDX_COMPARE::greaterOrEqual);
  while (status == EngineStatus::ok && isOfId()) {
    if (file.currentRecord == number) {
      return Status::ok;
    }
    status = IDX_Step(file, pointIdIndex, IDX_MOVE::next);
  }
  // Behind the entries of the id.
  const std::string end = id + '\v';
  (void)IDX_SetPosition(file, pointIdIndex, end.c_str(), 0);
  return Status::invalidData;
}

}  // namespace

Status KV7_RestoreIteration(Job& job, KV7_RECTYPE id, const void* structure,
                            const KV7_ITERATORSTATE* state) {
  const RecordClass* row = recordClass(id);
  if (!row || id == KV7_RECTYPE::Session) {
    return Status::outOfRange;
  }
  if (!state || (state->recordNumber == 0 && state->index == 0)) {
    return Status::ok;
  }
  if (state->recordNumber == 0 || state->index == spatialIndex) {
    job.currentIndex(id) = state->index;
    return Status::ok;
  }
  if (job.open(job.fileOf(*row)) != Status::ok) {
    return Status::invalidData;
  }
  IDX_FILE& file = job.file(*row);
  const std::uint32_t number = state->recordNumber;
  const int index = state->index;
  const Job::Delivery& last = job.lastDelivery(id);
  if (last.number == number && last.index == index && last.changeMark == IDX_GetChangeMark(file) &&
      IDX_StandsOnRecord(file, index, number)) {
    job.currentIndex(id) = state->index;
    file.currentRecord = number;
    return Status::ok;
  }
  const bool isPoint = row->file == 1;
  IDX_KEY key;  // of a record number: an empty text
  key.length = 1;
  if (index != IDX_RECORDS) {
    const RecordClass& whole = isPoint ? *recordClass(KV7_RECTYPE::Point) : *row;
    RecordBuffer record;
    whole.take(structure, record);
    // What cannot be stored may still have its key.
    (void)whole.complete(record);
    if (IDX_GetField(file, index, whole.fields, record.bytes, -1, key) != EngineStatus::ok) {
      return Status::notFound;  // not an index of the class
    }
  }
  job.currentIndex(id) = state->index;
  if (!IDX_StandsOnRecord(file, index, number) || !IDX_StandsOnKey(file, index, key.bytes)) {
    if (IDX_SetPosition(file, index, key.bytes, number) != EngineStatus::ok) {
      const auto* point = isPoint ? static_cast<const KV7_PNTCOORD*>(structure) : nullptr;
      return point && index == pointIdIndex && point->coord.PntNum == 0
                 ? findPointOfId(file, point->info, number)
                 : Status::invalidData;
    }
  }
  file.currentRecord = number;
  return Status::ok;
}
