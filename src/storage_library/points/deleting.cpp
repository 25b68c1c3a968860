// Deleting points. A record stays as long as it holds the other one of its two parts.
#include "storage_library/points/anchors.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"
#include "storage_library/records/references.h"

namespace surveyjob::storage {

namespace {

/// Whether a structure holds nothing but its number.
bool isEmpty(const KV7_COORD& coord) {
  // PntNum is left out, since the caller sets it to name the record. A single other value, such as
  // an X of 5, makes softDeleteCoordinate take the whole structure as the caller's data.
  return coord.APntNum == 0 && coord.ApNum == 0 && coord.session == 0 && !isLinked(coord) &&
         coord.status == 0 && coord.flags == 0 && coord.coordinateClass == 0 &&
         coord.attribute2 == 0 && coord.averagingStatus == 0 && coord.attribute4 == 0 &&
         coord.attribute5 == 0 && coord.instrumentGroup == 0 && coord.DatmK == 0 &&
         coord.CSysK == 0 && coord.HghtK == 0 && coord.transformationSet == 0 && coord.Time == 0 &&
         coord.X == 0 && coord.Y == 0 && coord.Z == 0 && coord.undulation == 0 &&
         coord.quality.flags == 0 && coord.quality.scale == 0 && coord.blobSize == 0;
}

}  // namespace

Status deletePointInfo(Job& job, KV7_PNTINFO& info) {
  StoredRecord record;
  Status status = readForChange(job, hasIdentity, info.APntNum, record);
  if (status != Status::ok) {
    return status;
  }
  // Before the reference check, so the caller gets the stored identity even when the deletion is
  // then refused.
  info = dataOf(record).info;
  status = KV7_CheckNotReferenced(job, KV7_RECTYPE::PointInfo, record.number, DeleteMode::hard);
  return status == Status::ok ? KV7_DeleteCurrent(job, pointClass()) : status;
}

Status deleteCoordinate(Job& job, KV7_COORD& coord) {
  StoredRecord record;
  Status status = readForChange(job, hasCoordinate, coord.PntNum, record);
  if (status != Status::ok) {
    return status;
  }
  // A copy, because takeFrom may refill the record below, while the map, the link and the counts
  // still need the old coordinate.
  const KV7_PNTCOORD stored = dataOf(record);
  coord.X = stored.coord.X;
  coord.Y = stored.coord.Y;
  coord.Z = stored.coord.Z;
  // Checked before the map is touched, so a coordinate that is still referenced keeps its entry
  // there.
  status = KV7_CheckNotReferenced(job, KV7_RECTYPE::Coordinate, record.number, DeleteMode::hard);
  if (status == Status::ok) {
    status = job.spatialIndex().remove(KV7_PointQuadTree(stored.coord),
                                       placeOf(stored.coord, record.number));
  }
  if (status != Status::ok) {
    return status;
  }
  // With an identity the record stays and only its coordinate part is cleared: hasIdentity |
  // hasCoordinate becomes hasIdentity. Without one the whole record goes.
  if (isFlagged(stored.info, hasIdentity)) {
    KV7_PNTCOORD rest = {.info = stored.info, .coord = {}};
    rest.info.InfFlg &= static_cast<std::uint16_t>(~hasCoordinate);
    status = record.takeFrom(&rest);
    if (status == Status::ok) {
      status = rewritePoint(job, record);
    }
  } else {
    job.file(pointFile).currentRecord = record.number;
    status = KV7_DeleteCurrent(job, pointClass());
  }
  // A failed write is reported as invalidData whatever its cause, except for lack of memory.
  if (status != Status::ok) {
    return status == Status::noMemory ? status : Status::invalidData;
  }
  countInJob(job, -1);
  if (stored.coord.mdbLink[0] != 0) {
    // Registered before the report, so that it is already in place when the report or a later step
    // fails.
    tellAgainOnFailure(job, record.number, stored.info.PointID, stored.coord, true);
    status = reportLink(job, record.number, stored.info.PointID, stored.coord, true);
  } else {
    status = countInSession(job, stored.coord, -1);
  }
  if (status == Status::ok) {
    // Only after the record has changed: anchorAt looks at the live coordinates of the point and,
    // when none was measured later, takes the last. A deleted one that was still stored could
    // become its own successor.
    leaveAnchor(job, stored.coord);
  }
  return status;
}

Status softDeletePointInfo(Job& job, KV7_PNTINFO& info) {
  StoredRecord record;
  Status status = readForChange(job, hasIdentity, info.APntNum, record);
  if (status == Status::ok) {
    status = KV7_CheckNotReferenced(job, KV7_RECTYPE::PointInfo, record.number, DeleteMode::soft);
  }
  if (status != Status::ok) {
    return status;
  }
  // With just the number given, the stored identity is marked as deleted; otherwise the caller's
  // values are written together with the mark.
  const bool isOnlyNumber = info.PointID[0] == 0 && info.InfFlg == 0;
  KV7_PNTINFO changed = isOnlyNumber ? dataOf(record).info : info;
  changed.InfFlg |= isDeleted;
  status = updatePointInfo(job, changed);
  if (status == Status::ok) {
    info.InfFlg |= isDeleted;
  }
  return status;
}

Status softDeleteCoordinate(Job& job, KV7_COORD& coord, std::uint32_t& leftPoint) {
  StoredRecord record;
  Status status = readForChange(job, hasCoordinate, coord.PntNum, record);
  if (status != Status::ok) {
    return status;
  }
  // The mark of a coordinate stands in status, that of an identity in InfFlg.
  KV7_COORD changed = isEmpty(coord) ? dataOf(record).coord : coord;
  changed.status |= isDeleted;
  status = updateCoordinate(job, changed, {}, leftPoint);
  // The update worked on a copy, so the caller's structure gets nothing but the mark, and only on
  // success.
  if (status == Status::ok) {
    coord.status |= isDeleted;
  }
  return status;
}

}  // namespace surveyjob::storage
