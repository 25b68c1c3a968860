/*
 * Steps through the entries of the point id index that begin with a given text. The first step
 * searches for the text, later ones go on from where the index stands. The search for a point's
 * coordinates reads the records of such a run until one counts.
 */
#include "storage_library/records/point_run.h"

#include <cstring>

#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

PointRun::PointRun(Job& job, const char* pointId)
    : job_(job),
      file_(job.file(pointFile)),
      start_(std::string(pointId, KV7_firstLineLength(pointId)) + '\n') {}

// The line ends close each part: id P1 with class 1 gives "P1\n1\n", which matches neither id P10
// nor class 12.
PointRun::PointRun(Job& job, const char* pointId, std::uint8_t coordinateClass)
    : PointRun(job, pointId) {
  start_ += std::to_string(coordinateClass) + '\n';
}

bool PointRun::next() {
  const engine::Status status =
      isFirst_ ? IDX_Find(file_, pointIdIndex, start_.c_str(), 0, IDX_COMPARE::greaterOrEqual)
               : IDX_Step(file_, pointIdIndex, IDX_MOVE::next);
  isFirst_ = false;
  const IDX_KEY& key = IDX_CurrentKey(file_, pointIdIndex);
  return isAtEntry(status) && key.length >= start_.size() &&
         std::memcmp(key.bytes, start_.data(), start_.size()) == 0;
}

Status PointRun::fetch(bool withParts, StoredRecord& record) {
  return KV7_FetchRecord(job_, *recordClass(KV7_RECTYPE::Point), withParts, record);
}

bool hasCoordinates(Job& job, std::uint32_t point,
                    const std::function<bool(const KV7_COORD& coord)>& counts) {
  StoredRecord record;
  if (!succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Point, point, record))) {
    return false;
  }
  // The run keeps its own copy of the id, so `record` can be overwritten below.
  PointRun run(job, record.as<PointRecord>().data.info.PointID);
  while (run.next()) {
    if (run.fetch(false, record) != Status::ok) {
      throw ReadFailure();  // it may belong to the point
    }
    const auto& [info, coord] = record.as<PointRecord>().data;
    // The id alone does not decide: the coordinate must also carry the number of this point.
    if ((info.InfFlg & hasCoordinate) != 0 && coord.APntNum == point && counts(coord)) {
      return true;
    }
  }
  return false;
}

}  // namespace surveyjob::storage
