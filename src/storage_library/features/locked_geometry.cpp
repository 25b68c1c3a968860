/*
 * Brings geometries up to date with the survey points that their vertices name, and provides the
 * tools for segments, arcs and curves that this takes. Points are looked up through SurveyPoints,
 * and a multipoint is replaced only when that has met no obstacle. The general update picks the
 * overload for the actual class, and the exported methods run it within a job and reduce its
 * status to a GMP result. The helpers throw std::bad_alloc when a segment or curve cannot be
 * built, whereas makeArc() answers false so that its caller can draw something simpler.
 */
#include "storage_library/features/locked_geometry.h"

#include <surveyjob/records.h>

#include <vector>

#include "storage_library/features/feature_geometry.h"

namespace surveyjob::storage {

namespace {

// The original format of an arc that is defined by its centre; for such an arc the centre counts
// as a survey point too.
constexpr int centre = 1;

// Callers use the vertex without testing it, so each one goes through made() first.
Vertex madeVertex(Vertex vertex) {
  made(vertex.get());
  return vertex;
}

void changeVertices(GMP::Point3DC& point, const geometry::Access::ChangeVertex& change) {
  change(point.GetVertex());
}
void changeVertices(GMP::MultipointC& group, const geometry::Access::ChangeVertex& change) {
  for (std::uint32_t i = 0; i < group.GetPointCount(); ++i) {
    // The change is made to the point fetched here, so it has to be put back into the group.
    const Vertex point = madeVertex(group.GetPoint(i));
    change(point->GetVertex());
    (void)group.UpdatePoint(i, *point);
  }
}
void changeVertices(GMP::SegmentCollectionC& segments,
                    const geometry::Access::ChangeVertex& change) {
  geometry::Access::changeVertices(segments, change);
}

}  // namespace

// Gives null past the last segment, and loops over a path end on that. Lack of memory must throw,
// or such a loop would take it for the end of the path.
Segment segmentOf(const GMP::PathC& path, std::uint32_t index) {
  Segment segment;
  if (path.GetSegment(index, segment) == GMP::OutOfMemory) {
    throw std::bad_alloc();
  }
  return segment;
}

Vertex startOf(const GMP::SegmentC& segment) {
  return madeVertex(segment.GetFromPoint());
}

Vertex endOf(const GMP::SegmentC& segment) {
  return madeVertex(segment.GetToPoint());
}

// Null when the arc has no middle point; unlike the two ends, this must be tested.
Vertex middleOf(const GMP::CircularArcC& arc) {
  return geometry::Access::hasMidPoint(arc) ? madeVertex(arc.GetMidPoint()) : nullptr;
}

void addSegment(GMP::SegmentCollectionC& to, const GMP::SegmentC& segment) {
  if (to.AddSegment(segment) < 0) {
    throw std::bad_alloc();
  }
}

void addStraight(GMP::SegmentCollectionC& to, const GMP::Point3DC& from, const GMP::Point3DC& end) {
  GMP::LineC line;
  if (line.Create(from, end) < 0) {
    throw std::bad_alloc();
  }
  addSegment(to, line);
}

// True as soon as one vertex differs from its survey point or has none that can be used. It
// changes nothing in the path.
bool isUpdateRequired(SurveyPoints& points, const GMP::PathC& path) {
  const auto hasMoved = [&](const GMP::Point3DC& vertex) {
    const SurveyPoint& now = points.of(vertex);
    return !now.isUsable() || now.point != vertex;
  };
  for (std::uint32_t i = 0; const Segment segment = segmentOf(path, i); ++i) {
    // Each segment begins where the one before it ends, so only the first start is looked at.
    if ((i == 0 && hasMoved(*startOf(*segment))) || hasMoved(*endOf(*segment))) {
      return true;
    }
    if (const auto* curve = dynamic_cast<const GMP::MultipointCurveC*>(segment.get())) {
      GMP::Point3DC vertex;
      for (std::uint32_t j = 0; curve->GetPoint(j, vertex) >= 0; ++j) {
        if (hasMoved(vertex)) {
          return true;
        }
      }
    } else if (const auto* arc = dynamic_cast<const GMP::CircularArcC*>(segment.get())) {
      const Vertex middle = middleOf(*arc);
      // An arc may have no middle point. The centre is compared only where it defines the arc;
      // otherwise it merely follows from the other points.
      if ((middle && hasMoved(*middle)) ||
          (arc->GetOriginalFormat() == centre && hasMoved(*madeVertex(arc->GetCenterPoint())))) {
        return true;
      }
    }
  }
  return false;
}

// For segments in which nothing has moved: no coordinates are set here, and each vertex follows
// the ID of the point that was found for it.
void nameMainCoordinates(SurveyPoints& points, GMP::SegmentCollectionC& segments) {
  geometry::Access::changeVertices(segments, [&](GMP::VertexC& vertex) {
    GMP::Point3DC point;
    // The lookup takes a whole point, so the vertex is put into a temporary one.
    point.GetVertex() = vertex;
    geometry::Access::follow(vertex, points.of(point).point.GetVertex().GetID());
  });
}

// Keeps the order of the curve and also returns points that cannot be used; the caller has to sort
// them out. The pointers refer to what `points` holds.
std::vector<const SurveyPoint*> pointsOf(const GMP::MultipointCurveC& curve, SurveyPoints& points) {
  std::vector<const SurveyPoint*> found;
  GMP::Point3DC vertex;
  for (std::uint32_t i = 0; curve.GetPoint(i, vertex) >= 0; ++i) {
    found.push_back(&points.of(vertex));
  }
  return found;
}

// Takes each point in `between` as it is, so unusable ones must be gone by now.
GMP::MultipointCurveC makeCurve(std::uint32_t subType, const GMP::Point3DC& from,
                                const std::vector<const SurveyPoint*>& between,
                                const GMP::Point3DC& to) {
  GMP::MultipointCurveC curve;
  curve.SetSubType(subType);
  std::vector<GMP::Point3DC> inner;
  for (const SurveyPoint* each : between) {
    inner.push_back(each->point);
  }
  if (curve.SetFromPoint(from) < 0 || curve.SetToPoint(to) < 0 || curve.AddPoints(inner) < 0) {
    throw std::bad_alloc();
  }
  return curve;
}

// Both ends must be usable. An arc by centre follows the survey point of its centre and fails
// without it; any other keeps the old radius. The direction stays in both cases.
bool makeArc(const GMP::CircularArcC& like, const SurveyPoint& from, const SurveyPoint& to,
             SurveyPoints& points, GMP::CircularArcC& arc) {
  constexpr double tolerance = 0.001;
  if (like.GetOriginalFormat() != centre) {
    return arc.Create(from.point, to.point, like.GetRadius(), like.IsClockwise()) >= 0;
  }
  const SurveyPoint& middle = points.of(*madeVertex(like.GetCenterPoint()));
  return middle.isUsable() &&
         arc.Create(from.point, to.point, middle.point, like.IsClockwise(), tolerance) >= 0;
}

Status updateLockedGeometry(Job& job, GMP::MultipointC& group) {
  const auto reference = group.GetSpatialReference();
  if (!reference) {
    return Status::invalidData;
  }
  SurveyPoints points(job, reference.get());
  std::vector<GMP::Point3DC> now;
  for (std::uint32_t i = 0; i < group.GetPointCount(); ++i) {
    const SurveyPoint& point = points.of(*made(group.GetPoint(i).get()));
    // Only missing points drop out here, whereas rings leave out every point that is not usable.
    if (!point.isMissing()) {
      now.push_back(point.point);
    }
  }
  if (!points.hasObstacle()) {
    GMP::MultipointC updated;
    // The new group starts without a reference system, and it replaces the old one as a whole.
    updated.SetSpatialReference(reference.get());
    if (updated.AddPoints(now) < 0) {
      return Status::noMemory;
    }
    group = updated;
  }
  return points.status();
}

// Reads into a separate point, so that a failure leaves the old one untouched. A point found
// without a reference system is not taken over either, though the status is then ok.
Status updateLockedGeometry(Job& job, GMP::Point3DC& point) {
  SurveyPoints points(job, nullptr);
  GMP::Point3DC now;
  const Status status = points.read(geometry::Access::storedId(point.GetVertex()), now);
  if (status == Status::ok && now.GetSpatialReference()) {
    point = now;
  }
  return status;
}

Status updateLockedGeometry(Job& job, GMP::GeometryBaseC& geometry) {
  return forClassOf(geometry.GetGeometryType(), [&]<class Geometry>() {
    if constexpr (std::is_void_v<Geometry> || std::is_same_v<Geometry, GMP::TerrainModelC>) {
      // Types without a class and terrain models have no points to follow.
      return Status::notFound;
    } else {
      // The cast selects the overload for the class. A class without an overload of its own would
      // land in this function again and never come back.
      return updateLockedGeometry(job, static_cast<Geometry&>(geometry));
    }
  });
}

// Changes the vertices of a copy and leaves the original alone. A terrain model, or a type without
// a class, comes back as the same object, so the result is not always a copy. The geometry must
// not be null.
GMP::RefCountPtrC<GMP::GeometryBaseC> withIds(const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry,
                                              const geometry::Access::ChangeVertex& change) {
  using Result = GMP::RefCountPtrC<GMP::GeometryBaseC>;
  return forClassOf(geometry->GetGeometryType(), [&]<class Geometry>() -> Result {
    if constexpr (std::is_void_v<Geometry> || std::is_same_v<Geometry, GMP::TerrainModelC>) {
      return geometry;
    } else {
      const GMP::RefCountPtrC<Geometry> copy =
          made(new Geometry(static_cast<Geometry&>(*geometry)));
      changeVertices(*copy, change);
      return copy;
    }
  });
}

}  // namespace surveyjob::storage

// ---- Exported

using namespace surveyjob::storage;

namespace {

constexpr auto invalidArgument = static_cast<GMP::ResultT>(0x80070057U);

template <class Geometry>
GMP::ResultT update(short handle, Geometry* geometry) {
  // Tested before the job is entered, as the step below uses the geometry at once.
  if (!geometry) {
    return invalidArgument;
  }
  const short status =
      onJob(handle, [&](Job& job) { return updateLockedGeometry(job, *geometry); });
  // Every status but KV7_OK becomes Failed, so a caller cannot tell a missing point from a
  // geometry that does not follow points.
  return status == KV7_OK ? 0 : GMP::Failed;
}

}  // namespace

GMP::ResultT FeatureDataC::GetSurveyPoint(short handle, std::uint32_t key,
                                          GMP::Point3DC& point) const {
  const short status =
      onJob(handle, [&](Job& job) { return SurveyPoints(job, nullptr).read(key, point); });
  return status == KV7_OK ? 0 : GMP::Failed;
}

// The object behind the pointer is updated in place, so others that share it see the change. Its
// actual class is found at run time.
GMP::ResultT FeatureDataC::UpdateLockedGeometry(
    short handle, GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry) const {
  return update(handle, geometry.get());
}
GMP::ResultT FeatureDataC::UpdateMultipoint(short handle, GMP::MultipointC& points) const {
  return update(handle, &points);
}
// Here the declared type chooses the overload, without the search for the actual class; the same
// holds for areas and rings.
GMP::ResultT FeatureDataC::UpdateLockedPolyline(short handle,
                                                GMP::RefCountPtrC<GMP::Polyline2DC>& line) const {
  return update(handle, line.get());
}
GMP::ResultT FeatureDataC::UpdateLockedArea(short handle,
                                            GMP::RefCountPtrC<GMP::Area2DC>& area) const {
  return update(handle, area.get());
}
GMP::ResultT FeatureDataC::UpdateLockedRing(short handle,
                                            GMP::RefCountPtrC<GMP::RingC>& ring) const {
  return update(handle, ring.get());
}
