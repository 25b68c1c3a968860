// Which corners have which anchor (points/anchors.h), and how they get another one.
#include <map>
#include <set>
#include <utility>

#include "storage_library/features/feature_functions.h"
#include "storage_library/features/locked_geometry.h"
#include "storage_library/points/anchors.h"
#include "storage_library/records/reading.h"

namespace surveyjob::storage {

namespace {

using geometry::Access;
using Geometry = GMP::RefCountPtrC<GMP::GeometryBaseC>;

/// What readers are shown of a geometry now, but for lines from a corner to itself: one that is
/// left alone has such a line until it has neighbours again.
Geometry shownOf(Job& job, const Geometry& geometry) {
  const Geometry shown = withIds(geometry, [](const GMP::VertexC&) {});
  if (updateLockedGeometry(job, *shown) == Status::noMemory) {
    throw std::bad_alloc();
  }
  if (auto* const line = dynamic_cast<GMP::Polyline2DC*>(shown.get())) {
    for (const auto& path : Access::parts(*line)) {
      std::erase_if(Access::segments(*path), [](const Access::Held& each) {
        return !each.curve && Access::storedId(each.from) == Access::storedId(each.to);
      });
    }
  }
  return shown;
}

/// The segments of a line's last path; null where there is none.
Access::Segments* lastPathOf(const Geometry& geometry) {
  auto* const line = dynamic_cast<GMP::Polyline2DC*>(geometry.get());
  return line && !Access::parts(*line).empty() ? &Access::segments(*Access::parts(*line).back())
                                               : nullptr;
}

/// What is stored of a geometry that was read and is saved. Its program has not seen the corners
/// that wait for a position, so it can't have removed them: what was stored stays, and goes on
/// where the line does, if readers are shown the same of it as of what is saved.
Geometry withWaiting(Job& job, const Geometry& saved, Geometry stored) {
  const Geometry now = shownOf(job, saved);
  Geometry shown = shownOf(job, stored);
  auto* const path = lastPathOf(stored);
  auto* const from = lastPathOf(shown);
  auto* const to = lastPathOf(now);
  if (path && !path->empty() && from && to && from->size() < to->size()) {
    Access::Segments added(to->begin() + static_cast<std::ptrdiff_t>(from->size()), to->end());
    added.front().from = path->back().to;
    path->insert(path->end(), added.begin(), added.end());
    stored = withIds(stored, [](GMP::VertexC& vertex) { vertex.SetID(Access::storedId(vertex)); });
    shown = shownOf(job, stored);
  }
  if (bytesOf(*shown) != bytesOf(*now)) {
    return saved;
  }
  std::set<std::int32_t> lost;  // drawn to points that have no position either
  (void)withIds(saved, [&](const GMP::VertexC& vertex) { lost.insert(vertex.GetID()); });
  (void)withIds(stored, [&](const GMP::VertexC& vertex) { lost.erase(vertex.GetID()); });
  return lost.empty() ? stored : saved;
}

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

Geometry withAnchors(Job& job, const Geometry& geometry, const Geometry& stored) {
  std::map<std::uint32_t, GMP::VertexC> read;  // corners that the program has from a line
  (void)withIds(geometry, [&](const GMP::VertexC& vertex) {
    if (Access::follows(vertex)) {
      read.emplace(presentAnchor(job, Access::storedId(vertex)), vertex);
    }
  });
  std::multimap<std::uint32_t, std::uint32_t> others;  // of the stored line, by their points
  const Geometry whole = !stored ? stored : withIds(stored, [&](GMP::VertexC& vertex) {
    const std::uint32_t anchor = presentAnchor(job, vertex.GetID());
    if (const auto now = read.find(anchor); now != read.end()) {
      vertex = now->second;
    } else if (const std::uint32_t point = pointOf(job, anchor); point != 0) {
      others.emplace(point, anchor);
    }
    vertex.SetID(static_cast<std::int32_t>(anchor));
  });
  bool isAnew = false;  // its program has not read it, and says which corners there are
  const Geometry saved = withIds(geometry, [&](GMP::VertexC& vertex) {
    std::uint32_t anchor = Access::storedId(vertex);
    if (Access::follows(vertex)) {
      anchor = presentAnchor(job, anchor);
    } else {
      isAnew = read.empty();
      const auto former = others.extract(anchor);
      anchor = former ? former.mapped() : anchorAt(job, anchor);
    }
    vertex.SetID(static_cast<std::int32_t>(anchor));
  });
  return !isAnew && !others.empty() ? withWaiting(job, saved, whole) : saved;
}

void noteCorners(Job& job, std::uint64_t markBefore, const KV7_FEATUREDATA& feature,
                 const Geometry& geometry) {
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
