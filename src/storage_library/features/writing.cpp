// Adding, changing and deleting features. X24 gets a new geometry first, then the map and the
// record follow, and what the old record named in X24 goes last: at any moment the record has a
// geometry.
#include <utility>

#include "storage_library/features/feature_functions.h"
#include "storage_library/features/locked_geometry.h"
#include "storage_library/records/reading.h"
#include "storage_library/records/references.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint16_t idIndex = 1;

using Geometry = GMP::RefCountPtrC<GMP::GeometryBaseC>;

/// Only the first feature with the same id is compared.
Status checkId(Job& job, const KV7_FEATURE& feature) {
  IDX_FILE& file = job.file(featureClass());
  // Besides an id that is not there, the feature's own record is accepted, which an update finds
  // under an unchanged id.
  if (!isAtEntry(IDX_Find(file, idIndex, feature.FeatId, 0, IDX_COMPARE::equal)) ||
      file.currentRecord == feature.key) {
    return Status::ok;
  }
  StoredRecord record;
  const Status status = KV7_FetchRecord(job, featureClass(), false, record);
  if (status != Status::ok) {
    // A record that cannot be read does not count as a duplicate; want of memory alone is passed
    // on.
    return status == Status::noMemory ? status : Status::ok;
  }
  const auto type = static_cast<std::uint32_t>(feature.GetGeometryType());
  // Features of different geometry types may share an id.
  return record.as<FeatureRecord>().data.geometryType == type ? Status::duplicateKey : Status::ok;
}

Status checkReferences(Job& job, KV7_FEATURE& feature) {
  const KV7_FEATUREDATA& plain = feature;
  return KV7_CheckReferences(job, KV7_RECTYPE::Feature, &plain) == Status::ok
             ? Status::ok
             : Status::referenceViolated;
}

/// A feature has no geometry only when it holds neither a live one nor a stream. One that cannot be
/// read just now must not be taken for none.
Status takeGeometry(KV7_FEATURE& feature, Geometry& geometry) {
  const auto status = static_cast<Status>(feature.GetGeometry(geometry));
  // noMoreRecords means that the feature has no geometry: that is allowed, and `geometry` is null
  // then.
  return status == Status::noMoreRecords ? Status::ok : status;
}

/// Checks a feature, and then stores its geometry. `locked` is the one that follows points so far.
Status checkAndStore(Job& job, KV7_FEATURE& feature, bool mayBePoint, const Geometry& locked,
                     Geometry& geometry, GeometryParts& parts, Part& stream) {
  // The checks come first, so that a refused feature stores nothing in X24. The order also matters
  // for the anchors: they must be in the geometry before it is stored.
  Status status = checkId(job, feature);
  if (status == Status::ok) {
    status = checkReferences(job, feature);
  }
  if (status == Status::ok) {
    status = takeGeometry(feature, geometry);
  }
  if (status == Status::ok && geometry && (feature.status & isLocked) != 0) {
    geometry = withAnchors(job, geometry, locked);
  }
  return status == Status::ok ? KV7_StoreFeatureParts(job, geometry, mayBePoint, parts, stream)
                              : status;
}

/// Puts the caller's feature with its new stream over the record.
Status fill(StoredRecord& record, const KV7_FEATURE& feature, Part& stream) {
  const KV7_FEATUREDATA& plain = feature;
  // Saved because takeFrom fills the record anew from the caller's data; the number has to remain
  // that of the record under way.
  const std::uint32_t number = record.number;
  const Status status = record.takeFrom(&plain);
  auto& [data, geometry] = record.as<FeatureRecord>();
  data.geometryType = static_cast<std::uint32_t>(feature.GetGeometryType());
  // The new stream goes into the record without a copy, and what the record held ends up in the
  // caller's `stream`.
  std::swap(geometry, stream);
  record.number = number;
  return status;
}

Status onMap(Status status) {
  return status == Status::spatialIndexRefused ? Status::invalidData : status;
}

}  // namespace

// Nothing is given back to the caller's feature as its key until the record is inserted. Up to
// then each step runs only if the one before succeeded.
Status addFeature(Job& job, KV7_FEATURE& feature, GeometryParts& parts) {
  const RecordClass& row = featureClass();
  KV7_FEATUREDATA& plain = feature;
  feature.geometryType = 0;
  Status status = job.openOrCreate(row.file);
  if (status == Status::ok) {
    status = job.change(row.file);
  }
  if (status == Status::ok) {
    status = feature.GetData() ? row.checkTexts(&plain) : Status::invalidData;
  }
  StoredRecord record;
  // A key that the caller has chosen must still be free; with 0 the number is found later.
  if (status == Status::ok && feature.key != 0 &&
      succeeded(KV7_ReadByKey(job, row.id, feature.key, record))) {
    status = Status::duplicateKey;
  }
  Geometry geometry;
  Stream stream;
  if (status == Status::ok) {
    status = checkAndStore(job, feature, false, nullptr, geometry, parts, stream);
  }
  if (status != Status::ok) {
    return status;
  }
  // Taken before the insertion changes the file, because noteCorners needs the mark from before.
  const std::uint64_t markBefore = IDX_GetChangeMark(job.file(row));
  record = StoredRecord(row);
  record.number = feature.key != IDX_NONE ? feature.key : 0;
  MapPlace place(geometry.get(), feature.key);
  // The map entry names the record and is added before it, so the number must be known by now.
  // With key 0 and a next serial of 58, both the record and its rectangle get 58. A feature
  // without a place on the map keeps 0 here and has its number once it is inserted.
  if (place.tree != noTree && record.number == 0) {
    if (IDX_NextSerial(job.file(row), record.number) != engine::Status::ok) {
      return Status::invalidData;
    }
    place.rectangle.SetObjectID(record.number);
  }
  status = fill(record, feature, stream);
  if (status == Status::ok) {
    status = onMap(job.spatialIndex().add(place.tree, place.rectangle));
  }
  if (status == Status::ok) {
    status = KV7_InsertCurrent(job, record);
  }
  if (status == Status::ok) {
    feature.key = record.number;
    parts.setFeature(record.number);
    noteCorners(job, markBefore, feature, geometry);
  }
  return status;
}

// Stores the new geometry beside the old one, moves the map entry, and rewrites the record. The
// old parts are removed after the rewriting, so an update that fails earlier leaves them to the
// record that still names them.
Status updateFeature(Job& job, KV7_FEATURE& feature, GeometryParts& parts) {
  const RecordClass& row = featureClass();
  const KV7_FEATUREDATA& plain = feature;
  Status status = feature.GetData() ? row.checkTexts(&plain) : Status::invalidData;
  if (status == Status::ok) {
    status = job.changeIfThere(row.file);
  }
  if (status != Status::ok) {
    return status;
  }
  StoredRecord record;
  status = KV7_ReadByKey(job, row.id, feature.key, record, true);
  if (status != Status::ok) {
    return status == Status::noMemory ? status : Status::notFound;
  }
  StoredGeometry old;
  const Status oldStatus = old.read(job, record);
  if (oldStatus == Status::noMemory) {
    return oldStatus;
  }
  // ok means a known old geometry, and noMoreRecords that there was none, which is known as well.
  // Any other status means that there is one that cannot be read; the update goes on all the same,
  // but without its rectangle.
  const bool hadGeometry = oldStatus != Status::noMoreRecords;
  const bool isOldKnown = oldStatus == Status::ok || !hadGeometry;
  Geometry geometry;
  Stream stream;
  // Asks the stored record, not the caller's feature: a feature that is locked only now has no
  // former line whose anchors could be kept.
  const bool wasLocked = (record.as<FeatureRecord>().data.status & isLocked) != 0;
  status = checkAndStore(job, feature, hadGeometry, wasLocked ? old.geometry : nullptr, geometry,
                         parts, stream);
  if (status == Status::ok) {
    const MapPlace from(old.geometry.get(), feature.key);
    const MapPlace to(geometry.get(), feature.key);
    SpatialIndex& map = job.spatialIndex();
    // Without the old rectangle its entry cannot be named, so the map is left marked instead of
    // updated.
    status = onMap(isOldKnown ? map.update(from.tree, from.rectangle, to.tree, to.rectangle)
                              : map.leaveMarked());
  }
  if (status == Status::ok) {
    status = fill(record, feature, stream);
  }
  const std::uint64_t markBefore = IDX_GetChangeMark(job.file(row));
  if (status == Status::ok) {
    // Set again because checkId moves the file to another record when it looks for the id.
    job.file(row).currentRecord = feature.key;
    status = KV7_RewriteCurrent(job, record);
  }
  if (status == Status::ok) {
    noteCorners(job, markBefore, feature, geometry);
    parts.setFeature(feature.key);
    old.parts.removeAfterwards(job);
  }
  return status;
}

// Refuses a feature that is still referenced before anything changes. Then the map entry goes,
// then the record, and last the parts that the record named.
Status deleteFeature(Job& job, std::uint32_t number) {
  const RecordClass& row = featureClass();
  Status status = job.changeIfThere(row.file);
  if (status != Status::ok) {
    return status;
  }
  StoredRecord record;
  status = KV7_ReadByKey(job, row.id, number, record, true);
  if (status != Status::ok) {
    return status == Status::noMemory ? status : Status::notFound;
  }
  status = KV7_CheckNotReferenced(job, row.id, number, DeleteMode::hard);
  if (status != Status::ok) {
    return status;
  }
  StoredGeometry old;
  status = old.read(job, record);
  // These two end the deletion with everything in place. After another failure to read the
  // geometry the feature can still be deleted, with the map left marked.
  if (status == Status::noMemory || status == Status::notOffered) {
    return status;
  }
  // A feature without a geometry takes this way too, with a null geometry for its place.
  if (status == Status::ok || status == Status::noMoreRecords) {
    const MapPlace place(old.geometry.get(), number);
    status = onMap(job.spatialIndex().remove(place.tree, place.rectangle));
  } else {
    status = job.spatialIndex().leaveMarked();
  }
  if (status != Status::ok) {
    return status;
  }
  job.file(row).currentRecord = number;
  status = KV7_DeleteCurrent(job, row);
  if (status != Status::ok) {
    return status == Status::noMemory ? status : Status::invalidData;
  }
  // Comes after the record is gone, so that no record names parts that are no longer there.
  old.parts.removeAfterwards(job);
  return Status::ok;
}

}  // namespace surveyjob::storage
