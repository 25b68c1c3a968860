// Adding points. An identity gets a record of its own; a coordinate joins the record of its point
// when that has none, else it gets a record with a copy of the point's id.

#include "storage_library/points/anchors.h"
#include "storage_library/points/measurement_link.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"
#include "storage_library/records/references.h"

namespace surveyjob::storage {

namespace {

Status begin(Job& job) {
  (void)KV7_LoadKeyReservation(job, KV7_RECTYPE::Point);
  const Status status = job.openOrCreate(pointFile);
  return status == Status::ok ? job.change(pointFile) : status;
}

bool isTaken(Job& job, KV7_RECTYPE id, std::uint32_t number) {
  StoredRecord record;
  return number != 0 && succeeded(KV7_ReadByKey(job, id, number, record));
}

/// The id of a new point: any record that has it, a deleted one too, is in the way.
Status checkNewId(Job& job, KV7_PNTINFO& info) {
  cutId(info);
  if (Status status = recordClass(KV7_RECTYPE::PointInfo)->checkTexts(&info);
      status != Status::ok) {
    return status;
  }
  return PointRun(job, info.PointID).next() ? Status::duplicateKey : Status::ok;
}

/// Not that of a deleted record: lines and measurements may still name the point that stood there.
Status takeNumber(Job& job, std::uint32_t& number) {
  if (number != 0 && number != IDX_NONE) {
    return Status::ok;
  }
  return IDX_NextSerial(job.file(pointFile), number) == engine::Status::ok ? Status::ok
                                                                           : Status::invalidData;
}

/// Tells the other program about the measurement of a new coordinate, or saves a new one.
Status linkMeasurement(Job& job, std::uint32_t number, const char* pointId, KV7_COORD& coord,
                       const Measurement& measurement) {
  if (coord.MdbRecNum != 0 && coord.mdbLink[0] != 0) {
    if (Status status = reportLink(job, number, pointId, coord, false); status != Status::ok) {
      return status;
    }
  }
  return measurement.data || keepsLink(coord)
             ? saveMeasurement(job, number, pointId, coord, measurement, true)
             : Status::ok;
}

Status addToMap(Job& job, const KV7_COORD& coord, std::uint32_t number) {
  return job.spatialIndex().add(KV7_PointQuadTree(coord), placeOf(coord, number));
}

Status countNew(Job& job, const KV7_COORD& coord) {
  countInJob(job, 1);
  return countInSession(job, coord, 1);
}

}  // namespace

Status addPointInfo(Job& job, KV7_PNTINFO& info) {
  Status status = begin(job);
  if (status == Status::ok && isTaken(job, KV7_RECTYPE::PointInfo, info.APntNum)) {
    status = Status::duplicateKey;
  }
  if (status == Status::ok) {
    status = checkNewId(job, info);
  }
  if (status == Status::ok) {
    status = takeNumber(job, info.APntNum);
  }
  if (status != Status::ok) {
    return status;
  }
  info.InfFlg = static_cast<std::uint16_t>((info.InfFlg & ~ownFlags) | hasIdentity);
  const KV7_PNTCOORD point = {.info = info, .coord = {}};
  StoredRecord record(pointClass());
  status = record.takeFrom(&point);
  return status == Status::ok ? KV7_InsertCurrent(job, record) : status;
}

Status addPoint(Job& job, KV7_PNTCOORD& point, const Measurement& measurement) {
  auto& [info, coord] = point;
  Status status = begin(job);
  const bool isNumberTaken = info.APntNum != 0
                                 ? isTaken(job, KV7_RECTYPE::PointInfo, info.APntNum)
                                 : isTaken(job, KV7_RECTYPE::Coordinate, coord.PntNum);
  if (status == Status::ok && isNumberTaken) {
    status = Status::duplicateKey;
  }
  if (status == Status::ok) {
    status = checkNewId(job, info);
  }
  if (status == Status::ok && KV7_CheckReferences(job, KV7_RECTYPE::Point, &point) != Status::ok) {
    status = Status::referenceViolated;
  }
  std::uint32_t number = info.APntNum != 0 ? info.APntNum : coord.PntNum;
  if (status == Status::ok) {
    status = takeNumber(job, number);
  }
  if (status == Status::ok) {
    status = addToMap(job, coord, number);
  }
  if (status == Status::ok) {  // the map has not refused it
    status = linkMeasurement(job, number, info.PointID, coord, measurement);
  }
  if (status != Status::ok) {
    return status;
  }
  info.InfFlg = static_cast<std::uint16_t>((info.InfFlg & ~ownFlags) | hasIdentity | hasCoordinate);
  info.APntNum = coord.PntNum = coord.APntNum = number;
  StoredRecord record(pointClass());
  status = record.takeFrom(&point);
  if (status == Status::ok) {
    status = KV7_InsertCurrent(job, record);
  }
  return status == Status::ok ? countNew(job, coord) : status;
}

Status addCoordinate(Job& job, KV7_COORD& coord, const Measurement& measurement, bool keepsNumber) {
  Status status = begin(job);
  if (status == Status::ok && isTaken(job, KV7_RECTYPE::Coordinate, coord.PntNum)) {
    status = Status::duplicateKey;
  }
  if (status == Status::ok &&
      KV7_CheckReferences(job, KV7_RECTYPE::Coordinate, &coord) != Status::ok) {
    status = Status::referenceViolated;
  }
  StoredRecord record;  // of the point
  if (status == Status::ok) {
    status = KV7_ReadByKey(job, KV7_RECTYPE::Point, coord.APntNum, record, true);
  }
  if (status != Status::ok) {
    return status;
  }
  KV7_PNTCOORD point = dataOf(record);
  status = checkCoordinateClass(job, point.info.PointID, coord.coordinateClass);
  if (status != Status::ok) {
    return status;
  }
  // Measurements and results outlive the coordinate that stood there, and must not be taken for
  // those of the next one, unless the same one comes back.
  const bool joins =
      !isFlagged(point.info, hasCoordinate) &&
      (coord.PntNum == record.number ||
       (!keepsNumber && !KV7_IsNumberNamed(job, KV7_RECTYPE::Coordinate, record.number)));
  // Corners of lines wait only where no other coordinate is left.
  const bool mayBeAwaited =
      !joins && (!isFlagged(point.info, hasCoordinate) || (point.coord.status & isDeleted) != 0);
  std::uint32_t number = joins ? record.number : coord.PntNum;
  if (joins) {
    point.info.InfFlg |= hasCoordinate;
  } else {
    point.info.InfFlg = hasCoordinate;
    status = takeNumber(job, number);
    record = StoredRecord(pointClass());
  }
  if (status == Status::ok) {
    status = addToMap(job, coord, number);
    if (status == Status::spatialIndexRefused) {
      status = Status::invalidData;
    }
  }
  if (status == Status::ok) {
    status = linkMeasurement(job, number, point.info.PointID, coord, measurement);
  }
  if (status != Status::ok) {
    return status;
  }
  coord.PntNum = point.info.APntNum = number;
  if (mayBeAwaited) {
    offerAnchor(job, coord);
  }
  point.coord = coord;
  status = record.takeFrom(&point);
  if (status == Status::ok) {
    job.file(pointFile).currentRecord = number;
    status = joins ? KV7_RewriteCurrent(job, record) : KV7_InsertCurrent(job, record);
  }
  return status == Status::ok ? countNew(job, coord) : status;
}

}  // namespace surveyjob::storage
