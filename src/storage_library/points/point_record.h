// A point as the functions of this folder see it. Each record of the point file holds the identity
// of a point, a coordinate, or both; a coordinate names its point by record number. All records of
// a point have its id.
#pragma once

#include <surveyjob/geometry.h>

#include <cstdint>
#include <string>
#include <vector>

#include "storage_library/jobs/spatial_index.h"
#include "storage_library/records/stored_record.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

inline constexpr std::uint16_t ownFlags = isDeleted | hasIdentity | hasCoordinate;

inline const RecordClass& pointClass() {
  return *recordClass(KV7_RECTYPE::Point);
}
inline KV7_PNTCOORD& dataOf(StoredRecord& record) {
  return record.as<PointRecord>().data;
}
inline bool isFlagged(const KV7_PNTINFO& info, std::uint16_t flag) {
  return (info.InfFlg & flag) != 0;
}

inline void cutId(KV7_PNTINFO& info) {
  const std::string id = idOf(info.PointID);
  copyText(info.PointID, id.c_str(), id.size());
}

/// The records with exactly this point id, in the order of their keys:
///
///   PointRun run(job, "P17");
///   while (run.next()) {
///     ... the point file stands on the record run.number() ...
///   }
///
/// Nothing else may move the index of ids meanwhile.
class PointRun {
public:
  PointRun(Job& job, const char* pointId);
  bool next();
  /// Whether the run has ended in a damaged page of the index.
  bool hasFailed() const { return hasFailed_; }
  std::uint32_t number() const { return file_.currentRecord; }
  /// The record on which the run stands.
  Status fetch(bool withParts, StoredRecord& record) {
    return KV7_FetchRecord(job_, pointClass(), withParts, record);
  }

private:
  Job& job_;
  IDX_FILE& file_;
  std::string start_;  // of the keys
  bool isFirst_ = true;
  bool hasFailed_ = false;
};

/// The whole record of this number, with its variable-length parts. notFound when it does not hold
/// the part (hasIdentity or hasCoordinate).
Status readPart(Job& job, std::uint16_t part, std::uint32_t number, StoredRecord& record);

/// Writes a record that was fetched with its parts, and changed in place, back to its number.
Status rewritePoint(Job& job, StoredRecord& record);

/// The coordinate on the map.
GMP::QuadTreePointC placeOf(const KV7_COORD& coord, std::uint32_t number);

/// Coordinates of these classes may stand beside others of the same id and class.
constexpr bool mayRepeat(std::uint8_t coordinateClass) {
  return coordinateClass == '#' || coordinateClass == '(' || coordinateClass == classWithoutPlace;
}

/// Whether the coordinate's session counts it: one with a satellite measurement it does not.
inline bool isCounted(const KV7_COORD& coord) {
  return coord.session != 0 && coord.mdbLink[0] == 0;
}
/// Counts it, or counts it off, if its session does so.
Status countInSession(Job& job, const KV7_COORD& coord, int change);

/// Keeps the job's number of coordinates right.
inline void countInJob(Job& job, int change) {
  if (job.coordinateCount) {
    *job.coordinateCount += static_cast<std::uint32_t>(change);
  }
}

/// Gives every coordinate to the map when that is built anew.
Status givePoints(Job& job, const SpatialSink& sink);

}  // namespace surveyjob::storage
