#include "storage_library/points/point_record.h"

#include "storage_library/records/map_records.h"
#include "storage_library/records/record_by_name.h"

namespace surveyjob::storage {

using EngineStatus = engine::Status;

namespace {

/// notFound: there is nothing to change.
Status changeCount(Job& job, std::uint32_t session, int change) {
  StoredRecord record;
  if (Status status = job.change(sessionFile); status != Status::ok) {
    return status;
  }
  if (!succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Session, session, record))) {
    return Status::notFound;
  }
  std::uint32_t& points = record.as<SessionRecord>().pointCount;
  if (change < 0 && points == 0) {
    return Status::notFound;
  }
  points += static_cast<std::uint32_t>(change);
  return KV7_RewriteCurrent(job, record);
}

/// Once somebody has asked.
std::optional<std::uint32_t>& coordinateCount(Job& job) {
  struct Counted {
    std::optional<std::uint32_t> coordinates;
    std::uint32_t losses = 0;  // of the job until then
  };
  Counted& counted = job.memory<Counted>();
  if (std::exchange(counted.losses, job.losses) != job.losses) {
    counted.coordinates.reset();
  }
  return counted.coordinates;
}

/// A call that fails brings the former number back, unless the file may have kept what it did.
void setCoordinateCount(Job& job, std::uint32_t number) {
  std::optional<std::uint32_t>& count = coordinateCount(job);
  job.onFailure(
      [&job, &count, before = count] { count = job.isInDoubt(pointFile) ? std::nullopt : before; });
  count = number;
}

}  // namespace

Status readForChange(Job& job, std::uint16_t part, std::uint32_t number, StoredRecord& record) {
  Status status = job.changeIfThere(pointFile);
  if (status == Status::ok) {
    status = KV7_ReadByKey(job, KV7_RECTYPE::Point, number, record, true);
  }
  return status == Status::ok && !isFlagged(dataOf(record).info, part) ? Status::notFound : status;
}

Status rewritePoint(Job& job, StoredRecord& record) {
  const Status status = record.row->complete(record.buffer);
  if (status != Status::ok) {
    return status;
  }
  job.file(pointFile).currentRecord = record.number;
  return KV7_RewriteCurrent(job, record);
}

GMP::QuadTreePointC placeOf(const KV7_COORD& coord, std::uint32_t number) {
  GMP::QuadTreePointC place;
  place.SetCoords(coord.X, coord.Y);
  place.SetObjectID(number);
  return place;
}

Status checkCoordinateClass(Job& job, const char* pointId, std::uint8_t coordinateClass) {
  if (mayRepeat(coordinateClass)) {
    return Status::ok;
  }
  const Status status = KV7_FindPointById(job, pointId, coordinateClass);
  return status == Status::ok         ? Status::duplicateKey
         : status == Status::notFound ? Status::ok
                                      : status;
}

Status countInSession(Job& job, const KV7_COORD& coord, int change) {
  if (!isCounted(coord) || job.open(sessionFile) != Status::ok) {
    return Status::ok;
  }
  const Status status = changeCount(job, coord.session, change);
  return status == Status::notFound ? Status::ok : status;
}

void countInJob(Job& job, int change) {
  if (const auto& count = coordinateCount(job)) {
    setCoordinateCount(job, *count + static_cast<std::uint32_t>(change));
  }
}

Status countCoordinates(Job& job, std::uint32_t& count) {
  if (const auto& known = coordinateCount(job)) {
    count = *known;
    return Status::ok;
  }
  count = 0;
  if (const Status opened = job.open(pointFile); opened != Status::ok) {
    return opened == Status::noFile ? Status::ok : opened;
  }
  IDX_FILE& file = job.file(pointFile);
  StoredRecord record;
  EngineStatus step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::first);
  for (; isAtEntry(step); step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::next)) {
    const bool isReadable = succeeded(KV7_FetchRecord(job, pointClass(), false, record));
    count += isReadable && isFlagged(dataOf(record).info, hasCoordinate) ? 1 : 0;
  }
  if (!job.isInDoubt(pointFile)) {  // else others may be there when it is opened again
    setCoordinateCount(job, count);
  }
  return Status::ok;
}

Status givePoints(Job& job, const SpatialSink& sink) {
  return giveRecords(job, pointClass(), false, [&](StoredRecord& record) {
    const KV7_COORD& coord = dataOf(record).coord;
    return isFlagged(dataOf(record).info, hasCoordinate)
               ? sink(KV7_PointQuadTree(coord), placeOf(coord, record.number))
               : Status::ok;
  });
}

}  // namespace surveyjob::storage
