// The exported functions of all record classes. Those of sessions, projects, points and features
// that differ stand in their own sources.
#include <surveyjob/storage.h>

#include "storage_library/records/record_functions.h"

using namespace surveyjob::storage;

namespace {

/// Records of the code list and of coordinate systems are judged before their database is looked
/// for.
bool isRefusedAtOnce(const RecordClass& row, const void* structure) {
  // Only these two groups are judged here. For them a bad text is reported even if the handle
  // names no open job, since the job hasn't been asked for yet.
  return (isCodeList(row) || isCoordinateSystem(row)) && row.checkTexts(structure) != Status::ok;
}

// `write` is `addRecord` or `updateRecord`. Both go through here so that the early refusal and the
// restored number are the same for adding and changing.
template <Status (*write)(Job&, const RecordClass&, void*)>
short writeRecord(short handle, KV7_RECTYPE id, void* structure) {
  const RecordClass& row = *recordClass(id);
  if (isRefusedAtOnce(row, structure)) {
    return KV7_INVALID_DATA;
  }
  // Noted before the write, which can put another number into the structure. If a caller passes 0,
  // the write enters 57 and then fails, the caller gets the 0 back and doesn't hold a number that
  // was never stored for it.
  const std::uint32_t number = row.number(structure);
  const short status = onJobOf(row, handle, [&](Job& job) { return write(job, row, structure); });
  if (status != KV7_OK) {  // another record can get the number that it had for a moment
    row.setNumber(structure, number);
  }
  return status;
}

// Finds the row of the class and runs the action on the job that holds its records. The row is
// used without a check, so `id` must be a type that has a record class; the functions below get
// theirs from the fixed lists further down.
template <class Action>
short onRecord(short handle, KV7_RECTYPE id, Action&& action) {
  const RecordClass& row = *recordClass(id);
  return onJobOf(row, handle, [&](Job& job) { return action(job, row); });
}

// From here on the structure is a bare `void*`, and `id` alone says how its bytes are read. The
// two must therefore match in each caller.
short reserve(short handle, KV7_RECTYPE id, void* structure) {
  return onRecord(handle, id, [&](Job& job, const RecordClass& row) {
    return reserveNumber(job, row, structure);
  });
}

short remove(short handle, KV7_RECTYPE id, void* structure) {
  return onRecord(handle, id, [&](Job& job, const RecordClass& row) {
    return deleteRecord(job, row, structure);
  });
}

// The search state belongs to the caller and is passed on by reference; nothing about a running
// search is kept here. Several searches can thus run side by side, each with its own state.
short find(short handle, KV7_RECTYPE id, void* structure, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
           KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {
  return onRecord(handle, id, [&](Job& job, const RecordClass& row) {
    return findRecord(job, row, structure, state, key, comparison, scanAllowance);
  });
}

// Takes a sequence where `find` takes a key and a comparison; the caller's state is passed on in
// the same way.
short read(short handle, KV7_RECTYPE id, void* structure, KV7_ITERATORSTATE& state,
           KV7_SEQUENCE sequence, std::uint32_t scanAllowance) {
  return onRecord(handle, id, [&](Job& job, const RecordClass& row) {
    return readRecord(job, row, structure, state, sequence, scanAllowance);
  });
}

// Works on the caller's structure alone, so it goes through `onJob` and not through the row of the
// class: no record file has to be chosen. The job itself is not used by the action.
short freeParts(short handle, KV7_RECTYPE id, void* structure) {
  return onJob(handle, [&](Job&) { return KV7_FreeBlob(id, structure); });
}

}  // namespace

// Gives one structure its six exported functions, which are overloads told apart by the type of
// `record`. For `RECORD(KV7_VECTOR, Vector)`, a call of `KV7_Add` with a `KV7_VECTOR` becomes
// `writeRecord<addRecord>(handle, KV7_RECTYPE::Vector, &record)`. `id` is the bare name of the
// enumerator, as the macro puts `KV7_RECTYPE::` before it.
#define RECORD(Structure, id)                                                                      \
  short KV7_GetPrimaryKey(short handle, Structure& record) {                                       \
    return reserve(handle, KV7_RECTYPE::id, &record);                                              \
  }                                                                                                \
  short KV7_Add(short handle, Structure& record) {                                                 \
    return writeRecord<addRecord>(handle, KV7_RECTYPE::id, &record);                               \
  }                                                                                                \
  short KV7_Update(short handle, Structure& record) {                                              \
    return writeRecord<updateRecord>(handle, KV7_RECTYPE::id, &record);                            \
  }                                                                                                \
  short KV7_DelByKey(short handle, Structure& record) {                                            \
    return remove(handle, KV7_RECTYPE::id, &record);                                               \
  }                                                                                                \
  short KV7_Find(short handle, Structure& record, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,       \
                 KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {                           \
    return find(handle, KV7_RECTYPE::id, &record, state, key, comparison, scanAllowance);          \
  }                                                                                                \
  short KV7_Read(short handle, Structure& record, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence, \
                 std::uint32_t scanAllowance) {                                                    \
    return read(handle, KV7_RECTYPE::id, &record, state, sequence, scanAllowance);                 \
  }

// Each structure may stand here once, or its functions would be defined twice. The compiler can't
// tell whether structure and id belong together, because the address goes on as `void*`: a wrong
// pair would build and then treat the bytes as a different record.
RECORD(KV7_FEATURERELATION, FeatureRelation)
RECORD(KV7_FEATURE_RESULTS, FeatureResult)
RECORD(KV7_CODEGROUP, CodeGroup)
RECORD(KV7_CODE_DESCRIPTOR, CodeDescriptor)
RECORD(KV7_ATTRIB_DESCRIPTOR, AttributeDescriptor)
RECORD(KV7_TRFSET, TransformationSet)
RECORD(KV7_TRANSFORM, Transformation)
RECORD(KV7_MAPPRJ, MapProjection)
RECORD(KV7_REFELLIPS, Ellipsoid)
RECORD(KV7_GEOIDMODEL, GeoidModel)
RECORD(KV7_FREECODE, FreeCode)
RECORD(KV7_TRF_CONTROL, ControlPointPair)
RECORD(KV7_LOCG, LocalGridModel)
RECORD(KV7_PNT_RESULTS, PointResult)
RECORD(KV7_APPLICATION, Application)
RECORD(KV7_VECTOR, Vector)
RECORD(KV7_ZNT_CORRECTION, ZntCorrection)
RECORD(KV7_INSTRUMENT_INFO, InstrumentInfo)
RECORD(KV7_INSTRUMENT_SETUP, InstrumentSetup)
RECORD(KV7_ZNT_CALIBRATION, ZntCalibration)
RECORD(KV7_ZNT_MEASUREMENT, ZntMeasurement)
RECORD(KV7_CODE_INSTANCE, CodeInstance)
RECORD(KV7_ATTRIB_INSTANCE, AttributeInstance)
RECORD(KV7_ROAD_STATIONING, RoadStationing)
RECORD(KV7_ROAD_STATION_EQUATION, RoadStationEquation)
RECORD(KV7_GPS_REFERENCESTATION, GpsReferenceStation)
RECORD(KV7_ATTACHMENT, Attachment)
RECORD(KV7_ROAD_SUPERELEVATION, RoadSuperelevation)
RECORD(KV7_ROAD_PATHSTATION, RoadPathStation)

short KV7_GetPrimaryKey(short handle, KV7_PNTINFO& point) {
  // Points, coordinates and features have no line in the list above, but reserving a number takes
  // the same course for them.
  return reserve(handle, KV7_RECTYPE::PointInfo, &point);
}
short KV7_GetPrimaryKey(short handle, KV7_PNTCOORD& point) {
  return reserve(handle, KV7_RECTYPE::Point, &point);
}
short KV7_GetPrimaryKey(short handle, KV7_COORD& coordinate) {
  return reserve(handle, KV7_RECTYPE::Coordinate, &coordinate);
}
short KV7_GetPrimaryKey(short handle, KV7_FEATURE& feature) {
  // The cast to the base must come before the address turns into `void*`. Afterwards the type is
  // lost, and a base that doesn't lie at the start of the object could no longer be found.
  return reserve(handle, KV7_RECTYPE::Feature, static_cast<KV7_FEATUREDATA*>(&feature));
}

// Kept apart from `RECORD` because not every class there has parts to free, and because some
// structures here, such as `KV7_COORD`, have no line there.
#define RECORD_WITH_PARTS(Structure, id)                      \
  short KV7_FreeBlobMemory(short handle, Structure& record) { \
    return freeParts(handle, KV7_RECTYPE::id, &record);       \
  }

RECORD_WITH_PARTS(KV7_COORD, Coordinate)
RECORD_WITH_PARTS(KV7_PNTCOORD, Point)
RECORD_WITH_PARTS(KV7_FEATURERELATION, FeatureRelation)
RECORD_WITH_PARTS(KV7_FEATURE_RESULTS, FeatureResult)
RECORD_WITH_PARTS(KV7_CODEGROUP, CodeGroup)
RECORD_WITH_PARTS(KV7_ATTRIB_DESCRIPTOR, AttributeDescriptor)
RECORD_WITH_PARTS(KV7_PNT_RESULTS, PointResult)
RECORD_WITH_PARTS(KV7_APPLICATION, Application)
RECORD_WITH_PARTS(KV7_ZNT_MEASUREMENT, ZntMeasurement)
RECORD_WITH_PARTS(KV7_ATTRIB_INSTANCE, AttributeInstance)
RECORD_WITH_PARTS(KV7_ATTACHMENT, Attachment)
RECORD_WITH_PARTS(KV7_ROAD_SUPERELEVATION, RoadSuperelevation)
RECORD_WITH_PARTS(KV7_ROAD_PATHSTATION, RoadPathStation)

short KV7_FreeBlobMemory(short handle, KV7_FEATURE& record) {
  // The same cast as for the primary key, so that both functions hand on the address of the
  // `KV7_FEATUREDATA` part that goes with this id.
  return freeParts(handle, KV7_RECTYPE::Feature, static_cast<KV7_FEATUREDATA*>(&record));
}
