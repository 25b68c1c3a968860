// From the stored geometry of a feature to a live one.
#include <surveyjob/values.h>

#include <cstdlib>
#include <cstring>
#include <utility>

#include "geometry/access.h"
#include "storage_library/features/feature_functions.h"
#include "storage_library/features/locked_geometry.h"
#include "storage_library/features/spatial_references.h"
#include "storage_library/jobs/library.h"
#include "storage_library/records/coordinate_systems.h"
#include "storage_library/records/map_records.h"

namespace {

// Both switches hold for the whole process. Forcing wins over skipping: with both set, every
// geometry that has a spatial reference is updated. With neither, only features with the isLocked
// bit are.
bool isSkipped = false;
bool isForced = false;

}  // namespace

void KV7_SkipGeometryUpdateOnTheFly(bool skip) {
  isSkipped = skip;
}
bool KV7_IsGeometryUpdateOnTheFlySkipped() {
  return isSkipped;
}
void KV7_ForceGeometryUpdateOnTheFly(bool force) {
  isForced = force;
}
bool KV7_IsGeometryUpdateOnTheFlyForced() {
  return isForced;
}

namespace surveyjob::storage {

namespace {

using Manager = GeometryParts::Manager;

/// An empty geometry of a stored type; null: there is no such type.
GMP::GeometryC* makeGeometry(std::int16_t type) {
  return forClassOf(type, []<class Geometry>() -> GMP::GeometryC* {
    if constexpr (std::is_void_v<Geometry>) {
      return nullptr;
    } else {
      return made(new Geometry);
    }
  });
}

/// Loads the segments, or the manager that names their parts.
Status loadSegments(GMP::StreamC& stream, GMP::SegmentCollectionC& collection,
                    std::uint32_t feature, Manager& manager) {
  // One byte tells what follows: 1 stands for a part manager, anything else for the segments
  // themselves.
  std::uint8_t isInParts = 0;
  if (stream.Read(&isInParts, 1) < 0) {
    return Status::invalidData;
  }
  if (isInParts != 1) {
    return statusOf(collection.LoadSegments(stream));
  }
  const Manager named = made(new GMP::SegmentsPartManagerKV7C);
  named->SetID(feature);
  const Status status = statusOf(named->Load(stream));
  // The manager is handed out only once it is loaded, so a null one means that there are no parts
  // or that they could not be learnt.
  if (status == Status::ok) {
    manager = named;
  }
  return status;
}

/// X24, open.
Status openDataFile(Job& job, GMP::DataFileC* dataFile) {
  // Without a data file from the caller the answer is noFile, and nothing is opened. Failures
  // other than noFile and noMemory become invalidData, so callers have four outcomes to deal with.
  const Status status = dataFile ? job.open(geometryFile) : Status::noFile;
  return status == Status::ok || status == Status::noFile || status == Status::noMemory
             ? status
             : Status::invalidData;
}

Status loadParts(const Manager& manager, GMP::DataFileC* dataFile,
                 GMP::SegmentCollectionC& collection) {
  // No manager: the segments have already come from the stream.
  if (!manager) {
    return Status::ok;
  }
  (void)manager->SetDataFile(dataFile);
  return statusOf(collection.SetSegmentsPartManager(manager.get()));
}

}  // namespace

bool storedType(const Part& stream, std::int16_t& type) {
  // The type stands behind two stream headers and takes two bytes, so a stream has to reach at
  // least that far. It is copied out because the address need not be aligned for it.
  const std::size_t offset = 2 * std::size_t{GMP::PersistStreamC::GetStreamHeaderSize()};
  if (!stream.data || stream.size < offset + sizeof type) {
    return false;
  }
  std::memcpy(&type, static_cast<const std::byte*>(stream.data) + offset, sizeof type);
  return true;
}

Status StoredGeometry::read(Job& job, std::uint32_t feature, const Part& stored,
                            GMP::DataFileC* dataFile) {
  // Results of an earlier read are dropped first. From here on `geometry` is set only after every
  // step has succeeded, while `parts` is filled as soon as something is known.
  geometry = nullptr;
  parts = {};
  if (!stored.data) {
    return Status::noMoreRecords;
  }
  std::int16_t type = 0;
  if (!storedType(stored, type)) {
    return Status::invalidData;
  }
  // This has to come before makeGeometry, which has no class for this type either and would turn
  // the answer into invalidData.
  if (type == notOfferedType) {
    return Status::notOffered;
  }
  const GMP::RefCountPtrC<GMP::GeometryC> read = makeGeometry(type);
  if (!read) {
    return Status::invalidData;
  }
  auto* const terrain = type == GMP::GeometryBaseC::TerrainModel
                            ? static_cast<GMP::TerrainModelC*>(read.get())
                            : nullptr;
  // A terrain model always has its content in X24, so the file must be open and assigned before
  // the stream is loaded. Other types need it only if a part manager turns up.
  if (terrain) {
    if (Status status = openDataFile(job, dataFile); status != Status::ok) {
      return status;
    }
    (void)terrain->SetDataFile(dataFile);
  }
  GMP::StreamC stream(stored.data, stored.size);
  Status status = statusOf(read->Load(stream));
  if (status != Status::ok) {
    return status;
  }
  if (terrain) {
    parts.terrain = terrain;
  }
  // The reference from the stream is replaced by one that is made from the job's own coordinate
  // systems, for the same coordinate reference system.
  if (const auto reference = read->GetSpatialReference()) {
    read->SetSpatialReference(
        makeReference(coordinateSystemsOf(job), reference->GetCoordinateReferenceSystem()).get());
  }
  const SegmentLists lists(*read);
  // The lists follow the geometry in the stream, one behind the other. After a failure the place
  // where the next one begins is unknown, so the loop stops.
  for (std::size_t i = 0; status == Status::ok && i < lists.size(); ++i) {
    status = loadSegments(stream, *lists[i], feature, parts.segments[i]);
  }
  if (parts.segments[0] || parts.segments[1]) {
    const Status opened = openDataFile(job, dataFile);
    status = status == Status::ok ? opened : status;
  }
  // This runs on after an error, so that managers which could be read still get their file. The
  // first error stays the answer: if the vertical alignment fails with invalidData, the line's own
  // parts are attached all the same.
  for (std::size_t i = 0; i < lists.size(); ++i) {
    const Status loaded = loadParts(parts.segments[i], dataFile, *lists[i]);
    status = status == Status::ok ? loaded : status;
  }
  if (status == Status::ok) {
    geometry = read;
  }
  return status;
}

Status StoredGeometry::read(Job& job, StoredRecord& record) {
  return read(job, record.number, record.as<FeatureRecord>().geometry, job.geometry());
}

Status giveFeatures(Job& job, const SpatialSink& sink) {
  return giveRecords(job, featureClass(), true, [&](StoredRecord& record) {
    StoredGeometry stored;
    const Status status = stored.read(job, record);
    if (status == Status::ok) {
      const MapPlace place(stored.geometry.get(), record.number);
      return sink(place.tree, place.rectangle);
    }
    // A feature that cannot be read doesn't stop the building of the map, but the index is told of
    // the gap. A feature without a geometry leaves none. Lack of memory ends the building.
    if (status != Status::noMoreRecords && status != Status::noMemory) {
      job.spatialIndex().leaveGap();
    }
    return status == Status::noMemory ? status : Status::ok;
  });
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

bool FeatureDataC::GetDatabaseID(short& handle) const {
  // The job is looked up anew at each call, so no handle is kept that could outlive it. The handle
  // is -1 whenever the answer is false.
  handle = -1;
  if (library().isInitialised) {
    if (const Job* job = library().findJob(directory, projectName)) {
      handle = job->handle;
    }
  }
  return handle >= 0;
}

short surveyjob::storage::readGeometry(const KV7_FEATURE& feature, StoredGeometry& stored) {
  const FeatureDataC* const data = feature.GetData();
  if (!data) {
    return KV7_INVALID_DATA;
  }
  if (!data->stream) {
    return KV7_NO_MORE_RECORDS;
  }
  short handle = 0;
  if (!data->GetDatabaseID(handle)) {
    return KV7_INVALID_DATA;
  }
  return onJob(handle, [&](Job& job) {
    // The pointer kept in the feature only tells whether a data file was given; the one used is
    // the job's present one. Without it, a geometry that needs X24 ends with noFile.
    Status read = stored.read(job, feature.key, {data->streamSize, data->stream},
                              data->dataFile ? job.geometry() : nullptr);
    if (read == Status::ok && stored.parts.terrain) {
      read = statusOf(surveyjob::geometry::Access::keepContent(*stored.parts.terrain));
    }
    const bool follows = isForced || (!isSkipped && (feature.status & isLocked) != 0);
    if (read == Status::ok && follows && stored.geometry->GetSpatialReference()) {
      read = updateLockedGeometry(job, *stored.geometry);
      if (read == Status::notFound) {  // a feature can be read without the point that it was at
        read = Status::ok;
      }
    }
    return read;
  });
}

short KV7_FEATURE::GetGeometry(GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry) {
  // The first call turns the stream into a geometry, and later calls hand out that same object.
  // Without data_, readGeometry fails before anything below uses it.
  if (!data_ || !data_->geometry) {
    StoredGeometry stored;
    if (const short status = readGeometry(*this, stored); status != KV7_OK) {
      return status;
    }
    // The stream is given up only after success, so a failed call can be repeated, for instance
    // once the job is open.
    std::free(std::exchange(data_->stream, nullptr));
    data_->streamSize = 0;
    data_->geometry = stored.geometry;
    data_->segments = stored.parts.segments[0];
    data_->verticalAlignment = stored.parts.segments[1];
  }
  geometry = data_->geometry;
  return KV7_OK;
}
