// Changing points. A new id reaches every record of the point. A coordinate keeps its record number
// whatever happens, since others name it; when it moves to another point and its record was also
// the home of the old one, that one gets another home.
#include <cstring>
#include <vector>

#include "storage_library/points/anchors.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"
#include "storage_library/records/key_run.h"
#include "storage_library/records/references.h"
#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

namespace {

/// Whether a point may have an id: others that have it must be deleted. Of a new id, the first
/// record must not hold a coordinate alone, either.
Status checkOtherId(Job& job, const char* pointId, std::uint32_t point, bool isNew) {
  PointRun run(job, pointId);
  for (bool isFirst = isNew; run.next(); isFirst = false) {
    StoredRecord record;
    if (Status status = run.fetch(false, record); status != Status::ok) {
      return status;
    }
    const KV7_PNTINFO& info = dataOf(record).info;
    const bool isLive = isFlagged(info, hasIdentity) && !isFlagged(info, isDeleted);
    if (record.number != point && (isLive || (isFirst && !isFlagged(info, hasIdentity)))) {
      return Status::duplicateKey;
    }
  }
  return Status::ok;
}

/// The records of a point, its own one included.
Status recordsOf(Job& job, std::uint32_t point, const char* pointId,
                 std::vector<std::uint32_t>& numbers) {
  PointRun run(job, pointId);
  while (run.next()) {
    StoredRecord record;
    const Status status = run.fetch(false, record);
    if (status != Status::ok) {
      return status;
    }
    const KV7_PNTCOORD& data = dataOf(record);
    if (record.number == point ||
        (isFlagged(data.info, hasCoordinate) && data.coord.APntNum == point)) {
      numbers.push_back(record.number);
    }
  }
  return Status::ok;
}

/// The codes of a point follow it to its new home.
Status moveCodes(Job& job, std::uint32_t from, std::uint32_t to) {
  const RecordClass& row = *recordClass(KV7_RECTYPE::CodeInstance);
  if (!succeeded(job.open(row.file))) {
    return Status::ok;
  }
  KV7_CODE_INSTANCE wanted;
  wanted.CInstOType = ownerPoint;
  wanted.CInstONum = from;
  std::vector<std::uint32_t> numbers;
  for (KeyRun run(job, row, codeOwnerIndex, &wanted); run.next();) {
    numbers.push_back(run.number());
  }
  for (const std::uint32_t number : numbers) {
    StoredRecord record;
    Status status = KV7_ReadByKey(job, row.id, number, record, true);
    if (status == Status::ok) {
      record.as<KV7_CODE_INSTANCE>().CInstONum = to;
      status = row.complete(record.buffer);
    }
    if (status == Status::ok) {
      status = KV7_RewriteCurrent(job, record);
    }
    if (status != Status::ok) {
      return status;
    }
  }
  return Status::ok;
}

/// A point without its own record gets one that holds nothing else.
Status addHome(Job& job, const KV7_PNTINFO& point, std::uint32_t& home) {
  KV7_PNTCOORD alone = {.info = point, .coord = {}};
  // Not that of a deleted record: results may still name the position that stood there.
  if (!succeeded(IDX_NextSerial(job.file(pointFile), alone.info.APntNum))) {
    return Status::invalidData;
  }
  alone.info.InfFlg = static_cast<std::uint16_t>((point.InfFlg & ~hasCoordinate) | hasIdentity);
  StoredRecord record(pointClass());
  const Status status = record.takeFrom(&alone);
  home = alone.info.APntNum;
  return status == Status::ok ? KV7_InsertCurrent(job, record) : status;
}

/// The old point whose home a coordinate leaves: another record of the point becomes its home, or a
/// new one that holds nothing else.
Status moveHome(Job& job, const KV7_PNTINFO& point, const std::vector<std::uint32_t>& numbers,
                bool isNew, std::uint32_t& home) {
  const std::uint32_t oldHome = point.APntNum;
  home = 0;
  Status status = isNew || numbers.size() <= 1 ? addHome(job, point, home) : Status::ok;
  for (const std::uint32_t number : numbers) {
    StoredRecord record;
    if (status != Status::ok || number == oldHome) {
      continue;
    }
    status = KV7_ReadByKey(job, KV7_RECTYPE::Point, number, record, true);
    if (status == Status::ok) {
      auto& [info, coord] = dataOf(record);
      if (home == 0) {
        home = number;
        info.InfFlg = static_cast<std::uint16_t>((point.InfFlg & ~hasCoordinate) |
                                                 (info.InfFlg & hasCoordinate));
      }
      coord.APntNum = home;
      status = rewritePoint(job, record);
    }
  }
  return status == Status::ok ? moveCodes(job, oldHome, home) : status;
}

Status moveOnMap(Job& job, const KV7_COORD& from, const KV7_COORD& to, std::uint32_t number) {
  const int oldTree = KV7_PointQuadTree(from);
  const int newTree = KV7_PointQuadTree(to);
  if (oldTree == newTree && from.X == to.X && from.Y == to.Y) {
    return Status::ok;
  }
  const Status status =
      job.spatialIndex().update(oldTree, placeOf(from, number), newTree, placeOf(to, number));
  return status == Status::spatialIndexRefused ? Status::invalidData : status;
}

/// The other program owns what it has measured: only what the job adds to a coordinate is the
/// caller's.
void keepMeasured(KV7_COORD& coord, const KV7_COORD& stored) {
  KV7_COORD kept = stored;
  kept.APntNum = coord.APntNum;
  kept.ApNum = coord.ApNum;
  kept.status = coord.status;
  kept.averagingStatus = coord.averagingStatus;
  kept.blobSize = coord.blobSize;
  kept.blob = coord.blob;
  coord = kept;
}

/// Tells the other program about a coordinate with a measurement, saves a new one, or reports that
/// the coordinate has given up the one it had.
Status updateMeasurement(Job& job, const KV7_PNTCOORD& before, const char* pointId,
                         KV7_COORD& coord, const Measurement& measurement) {
  const bool isGone = (coord.status & isDeleted) != 0;
  tellAgainOnFailure(job, coord.PntNum, before.info.PointID, before.coord,
                     measurement.data || isGone || !isLinked(coord));
  if (isLinked(coord)) {
    return reportLink(job, coord.PntNum, pointId, coord, isGone, measurement.data);
  }
  if (measurement.data) {
    return saveMeasurement(job, coord.PntNum, pointId, coord, measurement, false);
  }
  const bool givesUp = before.coord.MdbRecNum != 0 && before.coord.mdbLink[0] != 0;
  return givesUp ? reportLink(job, coord.PntNum, before.info.PointID, before.coord, true)
                 : Status::ok;
}

Status countAgain(Job& job, const KV7_COORD& before, const KV7_COORD& after) {
  if (isCounted(before) == isCounted(after) && before.session == after.session) {
    return Status::ok;
  }
  const Status status = countInSession(job, after, 1);
  return status == Status::ok ? countInSession(job, before, -1) : status;
}

}  // namespace

Status updatePointInfo(Job& job, KV7_PNTINFO& info) {
  cutId(info);
  Status status = recordClass(KV7_RECTYPE::PointInfo)->checkTexts(&info);
  StoredRecord stored;
  if (status == Status::ok) {
    status = readForChange(job, hasIdentity, info.APntNum, stored);
  }
  if (status != Status::ok) {
    return status;
  }
  const KV7_PNTINFO before = dataOf(stored).info;
  const bool isRenamed = std::strcmp(before.PointID, info.PointID) != 0;
  const bool isRevived = isFlagged(before, isDeleted) && !isFlagged(info, isDeleted);
  if (isRenamed || isRevived) {
    status = checkOtherId(job, info.PointID, info.APntNum, isRenamed);
  }
  std::vector<std::uint32_t> numbers;
  if (status == Status::ok) {
    status = recordsOf(job, info.APntNum, before.PointID, numbers);
  }
  std::vector<KV7_COORD> linked;
  for (const std::uint32_t number : numbers) {
    StoredRecord record;
    if (status == Status::ok) {
      status = KV7_ReadByKey(job, KV7_RECTYPE::Point, number, record, true);
    }
    if (status != Status::ok) {
      return status;
    }
    KV7_PNTINFO& own = dataOf(record).info;
    // Whether the point is deleted stands in its own record alone.
    const std::uint16_t kept = number == info.APntNum ? ownFlags & ~isDeleted : ownFlags;
    own.InfFlg = static_cast<std::uint16_t>((own.InfFlg & kept) | (info.InfFlg & ~kept));
    copyText(own.PointID, info.PointID, sizeof info.PointID);
    if (number == info.APntNum) {
      info.InfFlg = own.InfFlg;
    }
    if (isRenamed && isLinked(dataOf(record).coord)) {
      linked.push_back(dataOf(record).coord);
    }
    status = rewritePoint(job, record);
  }
  if (status == Status::ok) {
    for (const KV7_COORD& coord : linked) {  // a refusal does not stop the renaming
      tellAgainOnFailure(job, coord.PntNum, before.PointID, coord, false);
      (void)reportLink(job, coord.PntNum, info.PointID, coord, (coord.status & isDeleted) != 0);
    }
  }
  return status;
}

Status updateCoordinate(Job& job, KV7_COORD& coord, const Measurement& measurement,
                        std::uint32_t& leftPoint, bool isNewNumber) {
  leftPoint = 0;
  const std::uint32_t number = coord.PntNum;
  StoredRecord record;
  Status status = readForChange(job, hasCoordinate, number, record);
  if (status != Status::ok) {
    return status;
  }
  const KV7_PNTCOORD before = dataOf(record);  // its parts stay the record's
  if (isLinked(coord) && isLinked(before.coord)) {
    keepMeasured(coord, before.coord);
  }
  if (KV7_CheckReferences(job, KV7_RECTYPE::Coordinate, &coord, &before.coord) != Status::ok) {
    return Status::referenceViolated;
  }
  const bool moves = coord.APntNum != 0 && coord.APntNum != before.coord.APntNum;
  const bool leavesHome = moves && isFlagged(before.info, hasIdentity);
  KV7_PNTCOORD after = {.info = before.info, .coord = {}};
  if (moves) {
    StoredRecord point;
    status = KV7_ReadByKey(job, KV7_RECTYPE::PointInfo, coord.APntNum, point);
    if (status != Status::ok) {
      return Status::referenceViolated;
    }
    after.info = point.as<PointRecord>().data.info;
    const std::uint16_t own = leavesHome ? 0 : before.info.InfFlg & isDeleted;
    after.info.InfFlg =
        static_cast<std::uint16_t>((after.info.InfFlg & ~ownFlags) | hasCoordinate | own);
  } else {
    coord.APntNum = before.coord.APntNum;
  }
  const bool isRevived = (before.coord.status & ~coord.status & isDeleted) != 0;
  if (moves || isRevived || coord.coordinateClass != before.coord.coordinateClass) {
    status = checkCoordinateClass(job, after.info.PointID, coord.coordinateClass);
    if (status != Status::ok) {
      return status;
    }
  }
  std::vector<std::uint32_t> changed;
  if (leavesHome) {
    status = recordsOf(job, number, before.info.PointID, changed);
  }
  after.info.APntNum = number;
  after.coord = coord;
  if (status == Status::ok) {
    status = record.takeFrom(&after);  // shows whether it can be stored
  }
  if (status == Status::ok) {
    status = moveOnMap(job, before.coord, coord, number);
  }
  if (status == Status::ok && leavesHome) {
    status = moveHome(job, before.info, changed, isNewNumber, leftPoint);
  }
  if (status == Status::ok) {  // nothing refuses it any more
    status = updateMeasurement(job, before, after.info.PointID, coord, measurement);
  }
  if (status == Status::ok) {
    dataOf(record).coord = coord;
    status = rewritePoint(job, record);
  }
  if (status == Status::ok) {
    status = countAgain(job, before.coord, coord);
  }
  const bool wasDeleted = (before.coord.status & isDeleted) != 0;
  if (status == Status::ok && wasDeleted && leavesHome) {
    KV7_COORD left = before.coord;  // corners that wait at the point have named it by this number
    left.APntNum = leftPoint;
    leaveAnchor(job, left);
  }
  if (status == Status::ok && !wasDeleted) {
    if (moves && !leavesHome) {
      offerAnchor(job, before.coord);
    }
    if ((coord.status & isDeleted) != 0) {
      leaveAnchor(job, coord);
    }
  }
  return status;
}

}  // namespace surveyjob::storage
