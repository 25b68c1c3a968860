// The exported functions of points. The three structures are parts of one record.
#include <surveyjob/storage.h>

#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"

using namespace surveyjob::storage;

namespace {

using enum KV7_RECTYPE;

// findPoint and readPoint take a whole point, so the part that the caller's structure lacks is
// left empty.
KV7_PNTCOORD whole(const KV7_PNTINFO& info) {
  return {.info = info, .coord = {}};
}
KV7_PNTCOORD whole(const KV7_COORD& coord) {
  return {.info = {}, .coord = coord};
}
// No copy is made here: the result is the caller's own structure, which give overwrites later.
const KV7_PNTCOORD& whole(const KV7_PNTCOORD& point) {
  return point;
}

/// Gives the caller the part that its structure has; the record frees the rest.
template <class Structure>
void give(KV7_RECTYPE id, StoredRecord& record, Structure& structure) {
  // The row is exchanged first, because it decides which structure giveTo fills.
  record.row = recordClass(id);
  record.giveTo(&structure);
}

/// What was not stored stays as it was: the number and the measurement that it had for a moment are
/// not its own any more.
template <class Structure, class Action>
short store(short handle, Structure& structure, Action&& action) {
  // The action works on the caller's structure itself and may change it before a later step fails.
  // If a coordinate comes with PntNum 0, gets 57 from takeNumber and the insertion then fails, the
  // caller sees 0 again.
  const Structure before = structure;
  const short status = onJob(handle, action);
  if (status != KV7_OK) {
    structure = before;
  }
  return status;
}

template <class Structure>
short find(short handle, KV7_RECTYPE id, Structure& structure, KV7_ITERATORSTATE& state,
           KV7_KEYTYPE key, KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {
  return onJob(handle, [&](Job& job) {
    StoredRecord record;
    const Status status =
        findPoint(job, id, whole(structure), state, key, comparison, scanAllowance, record);
    // When nothing is delivered, the caller's structure keeps the values that it was searched
    // with.
    if (isDelivered(status) && record.row) {  // a search on the map delivers nothing yet
      give(id, record, structure);
    }
    return status;
  });
}

// The structure goes in as well as out: its values are handed to readPoint, and a delivered record
// then replaces them.
template <class Structure>
short read(short handle, KV7_RECTYPE id, Structure& structure, KV7_ITERATORSTATE& state,
           KV7_SEQUENCE sequence, std::uint32_t scanAllowance) {
  return onJob(handle, [&](Job& job) {
    StoredRecord record;
    const Status status =
        readPoint(job, id, whole(structure), state, sequence, scanAllowance, record);
    if (isDelivered(status)) {
      give(id, record, structure);
    }
    return status;
  });
}

}  // namespace

// On success the structure carries the number of the new record, also when it came with 0 or
// IDX_NONE and takeNumber chose one.
short KV7_Add(short handle, KV7_PNTINFO& point) {
  return store(handle, point, [&](Job& job) { return addPointInfo(job, point); });
}
// When the coordinate joins the record of its point, PntNum comes back as the number of that
// point. If data is null, a measurement is saved only where keepsLink holds for the coordinate.
short KV7_Add(short handle, KV7_COORD& coordinate, const SDI::GPSMeasDataImplC* data,
              const ODM::PositionC* position) {
  return store(handle, coordinate,
               [&](Job& job) { return addCoordinate(job, coordinate, {data, position}); });
}
// On success APntNum in both parts and PntNum are equal, since identity and coordinate share one
// new record.
short KV7_Add(short handle, KV7_PNTCOORD& point, const SDI::GPSMeasDataImplC* data,
              const ODM::PositionC* position) {
  return store(handle, point, [&](Job& job) { return addPoint(job, point, {data, position}); });
}

short KV7_Update(short handle, KV7_PNTINFO& point) {
  return store(handle, point, [&](Job& job) { return updatePointInfo(job, point); });
}
short KV7_Update(short handle, KV7_COORD& coordinate, const SDI::GPSMeasDataImplC* data,
                 const ODM::PositionC* position) {
  return store(handle, coordinate, [&](Job& job) {
    // updateCoordinate needs a place for this number, but it goes no further: callers of this
    // function do not learn it.
    std::uint32_t leftPoint = 0;
    return updateCoordinate(job, coordinate, {data, position}, leftPoint);
  });
}

// Through onJob and not store, so that what deletePointInfo has read into the structure stays
// there after a refusal.
short KV7_DelByKey(short handle, KV7_PNTINFO& point) {
  return onJob(handle, [&](Job& job) { return deletePointInfo(job, point); });
}
// X, Y and Z of the stored coordinate come back in the structure in the same way; its other
// members stay as the caller set them.
short KV7_DelByKey(short handle, KV7_COORD& coordinate) {
  return onJob(handle, [&](Job& job) { return deleteCoordinate(job, coordinate); });
}
// Refused without a look at the job. The two parts of a point are deleted one by one, by the
// overloads above.
short KV7_DelByKey(short, KV7_PNTCOORD&) {
  return KV7_NOT_OFFERED;
}
// The record stays and only gets a mark. Through store, the structure shows that mark only when
// the whole call has succeeded.
short KV7_DeleteAbstractPoint(short handle, KV7_PNTINFO& point) {
  return store(handle, point, [&](Job& job) { return softDeletePointInfo(job, point); });
}
short KV7_DeleteTechnicalPoint(short handle, KV7_COORD& coordinate) {
  return store(handle, coordinate, [&](Job& job) {
    std::uint32_t leftPoint = 0;
    return softDeleteCoordinate(job, coordinate, leftPoint);
  });
}

// In these overloads the enumerator must fit the structure: give picks the row by it and not by
// the C++ type.
short KV7_Find(short handle, KV7_PNTINFO& point, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {
  return find(handle, PointInfo, point, state, key, comparison, scanAllowance);
}
short KV7_Find(short handle, KV7_COORD& coordinate, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {
  return find(handle, Coordinate, coordinate, state, key, comparison, scanAllowance);
}
short KV7_Find(short handle, KV7_PNTCOORD& point, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {
  return find(handle, Point, point, state, key, comparison, scanAllowance);
}

short KV7_Read(short handle, KV7_PNTINFO& point, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance) {
  return read(handle, PointInfo, point, state, sequence, scanAllowance);
}
short KV7_Read(short handle, KV7_COORD& coordinate, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance) {
  return read(handle, Coordinate, coordinate, state, sequence, scanAllowance);
}
short KV7_Read(short handle, KV7_PNTCOORD& point, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance) {
  return read(handle, Point, point, state, sequence, scanAllowance);
}

short KV7_GetMain(short handle, const char* pointId, KV7_PNTCOORD& point) {
  return onJob(handle, [&](Job& job) {
    StoredRecord record;
    // A null id becomes an ordinary status here, so the search never sees it.
    const Status status = pointId ? KV7_GetMainWorker(job, pointId, record) : Status::nullArgument;
    // Done whatever the status is, so an id that is not found leaves an empty point and not the
    // values from before.
    point = {};  // last: the id may stand in it
    if (status == Status::ok) {
      record.giveTo(&point);
    }
    return status;
  });
}
