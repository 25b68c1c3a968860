// A point as the functions of this folder see it. Each record of the point file holds the identity
// of a point, a coordinate, or both; a coordinate names its point by record number. All records of
// a point have its id.
#pragma once

#include <surveyjob/geometry.h>

#include <cstdint>
#include <string>

#include "storage_library/jobs/spatial_index.h"
#include "storage_library/records/point_run.h"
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

/// The whole record of this number, with its variable-length parts, to be changed by the call.
/// notFound when it does not hold the part (hasIdentity or hasCoordinate).
Status readForChange(Job& job, std::uint16_t part, std::uint32_t number, StoredRecord& record);

/// Writes a record that was fetched with its parts, and changed in place, back to its number.
Status rewritePoint(Job& job, StoredRecord& record);

/// The coordinate on the map.
GMP::QuadTreePointC placeOf(const KV7_COORD& coord, std::uint32_t number);

/// Coordinates of these classes may stand beside others of the same id and class.
constexpr bool mayRepeat(std::uint8_t coordinateClass) {
  return coordinateClass == '#' || coordinateClass == '(' || coordinateClass == classWithoutPlace;
}

/// Before a point gets a coordinate of this class: duplicateKey when it has one that may not
/// repeat.
Status checkCoordinateClass(Job& job, const char* pointId, std::uint8_t coordinateClass);

/// Whether the coordinate's session counts it: one with a satellite measurement it does not.
inline bool isCounted(const KV7_COORD& coord) {
  return coord.session != 0 && coord.mdbLink[0] == 0;
}
/// Counts it, or counts it off, if its session does so.
Status countInSession(Job& job, const KV7_COORD& coord, int change);

/// Keeps the job's number of coordinates right, once it is known.
void countInJob(Job& job, int change);

/// Gives every coordinate to the map when that is built anew.
Status givePoints(Job& job, const SpatialSink& sink);

}  // namespace surveyjob::storage
