// Which corners have which anchor (points/anchors.h), and how they get another one.
#include <set>
#include <utility>

#include "storage_library/features/feature_functions.h"
#include "storage_library/features/locked_geometry.h"
#include "storage_library/points/anchors.h"
#include "storage_library/records/reading.h"

namespace surveyjob::storage {

namespace {

/// Which features have a corner with which anchor, as long as the mark of their file is the same.
struct Corners {
  std::uint64_t changeMark = 0;
  std::set<std::pair<std::uint32_t, std::uint32_t>> features;  // the anchor first
};

/// Nothing tells who has an anchor but the geometries themselves. They are read once for many of
/// them: who takes this from the job puts it back, with the mark of the file.
Corners takeCorners(Job& job) {
  const RecordClass& row = featureClass();
  IDX_FILE& file = job.file(row);
  Corners corners = std::exchange(job.memory<Corners>(), {});
  if (corners.changeMark == IDX_GetChangeMark(file)) {
    return corners;
  }
  corners = {};
  for (auto step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::first); succeeded(step);
       step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::next)) {
    StoredRecord record;
    StoredGeometry stored;
    if (standsOnClass(job, row) && succeeded(KV7_FetchRecord(job, row, true, record)) &&
        (record.as<FeatureRecord>().data.status & isLocked) != 0 &&
        succeeded(stored.read(job, record))) {
      (void)withIds(stored.geometry, [&](const GMP::VertexC& vertex) {
        corners.features.emplace(vertex.GetID(), record.number);
      });
    }
  }
  return corners;
}

}  // namespace

void noteCorners(Job& job, std::uint64_t markBefore, const KV7_FEATUREDATA& feature,
                 const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry) {
  Corners& corners = job.memory<Corners>();
  if (corners.changeMark != markBefore) {
    return;
  }
  if (geometry && (feature.status & isLocked) != 0) {
    (void)withIds(geometry, [&](const GMP::VertexC& vertex) {
      corners.features.emplace(vertex.GetID(), feature.key);
    });
  }
  corners.changeMark = IDX_GetChangeMark(job.file(featureFile));
}

// Each figure is written once, however many of its corners get other anchors.
Status moveToPresentAnchors(Job& job, const std::set<std::uint32_t>& former) {
  if (former.empty() || !succeeded(job.open(featureFile))) {
    return Status::ok;
  }
  Corners corners = takeCorners(job);
  std::set<std::uint32_t> changed;
  for (const std::uint32_t anchor : former) {
    auto corner = corners.features.lower_bound({anchor, 0});
    const auto isHere = [&] { return corner != corners.features.end() && corner->first == anchor; };
    if (isHere() && presentAnchor(job, anchor) != anchor) {  // no failure has kept it
      for (; isHere(); corner = corners.features.erase(corner)) {
        changed.insert(corner->second);
      }
    }
  }
  for (const std::uint32_t feature : changed) {
    StoredRecord record;
    StoredGeometry old;
    GeometryParts parts;
    Stream stream;
    Status status = KV7_ReadByKey(job, KV7_RECTYPE::Feature, feature, record, true);
    if (status == Status::ok && (record.as<FeatureRecord>().data.status & isLocked) == 0) {
      continue;  // not any more
    }
    if (status == Status::ok) {
      status = old.read(job, record);
    }
    if (status == Status::ok) {
      const auto geometry = withIds(old.geometry, [&](GMP::VertexC& vertex) {
        const std::uint32_t anchor = presentAnchor(job, vertex.GetID());
        if (static_cast<std::int32_t>(anchor) != vertex.GetID()) {
          corners.features.emplace(anchor, feature);
          vertex.SetID(static_cast<std::int32_t>(anchor));
        }
      });
      status = KV7_StoreFeatureParts(job, geometry, true, parts, stream);
    }
    if (status == Status::ok) {
      std::swap<Part>(record.as<FeatureRecord>().geometry, stream);
      status = KV7_RewriteCurrent(job, record);
    }
    if (status != Status::ok) {
      return status;
    }
    old.parts.removeAfterwards(job);
  }
  corners.changeMark = IDX_GetChangeMark(job.file(featureFile));
  job.memory<Corners>() = std::move(corners);
  return Status::ok;
}

}  // namespace surveyjob::storage
