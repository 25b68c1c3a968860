// The segments of lines, areas, paths and rings. Paths and rings hold segments, lines and areas
// hold paths and rings. Most segments are lines: of these only the ends are held, and who asks for
// one gets a new object. Of others an object is held, which never changes, so that copies can share
// it.
#include <surveyjob/geometry.h>

#include <algorithm>

#include "geometry/access.h"

namespace GMP {

using surveyjob::geometry::Access;
using surveyjob::geometry::counted;
using surveyjob::geometry::guarded;

namespace {

// A ring must be copied as a ring: copying it as a PathC would lose its type.
RefCountPtrC<PathC> copyOf(const PathC& path) {
  return path.GetGeometryType() == GeometryBaseC::Ring
             ? counted<PathC>(new RingC(static_cast<const RingC&>(path)))
             : counted(new PathC(path));
}

// Copies the paths themselves, so that changing a path of one geometry does not change the other.
// The curves within may still be shared.
std::vector<RefCountPtrC<PathC>> copiesOf(const std::vector<RefCountPtrC<PathC>>& paths) {
  std::vector<RefCountPtrC<PathC>> copies;
  copies.reserve(paths.size());
  for (const auto& path : paths) {
    copies.push_back(copyOf(*path));
  }
  return copies;
}

Access::Held held(const SegmentC& segment) {
  RefCountPtrC<SegmentC> curve;
  if (segment.GetGeometryType() != GeometryBaseC::Line) {
    // A clone, so that the caller can go on changing its segment without reaching the one held
    // here.
    curve = counted(Access::clone(segment));
    curve->SetSpatialReference(nullptr);  // it has that of its geometry
  }
  return {Access::from(segment), Access::to(segment), curve};
}

// Null: no memory.
SegmentC* copyOf(const Access::Held& segment) {
  if (segment.curve) {
    // The held curve may belong to several collections, so it is not handed out itself.
    return Access::clone(*segment.curve);
  }
  auto* const line = new LineC;
  if (line) {
    Access::setEnds(*line, segment);
  }
  return line;
}

bool meet(const VertexC& a, const VertexC& b) {
  // Compares the coordinates only; the ids of the vertices play no part.
  return Point3DC(a.GetX(), a.GetY(), a.GetZ()) == Point3DC(b.GetX(), b.GetY(), b.GetZ());
}

// A line from a point to itself closes nothing.
bool isClosed(const Access::Segments& ring) {
  // Needs at least one segment, as front() and back() do. A single curve may close on itself, such
  // as a full circle.
  return (ring.size() > 1 || ring.front().curve) && meet(ring.front().from, ring.back().to);
}

}  // namespace

SegmentCollectionC::SegmentCollectionC(const SegmentCollectionC& other)
    : segments_(other.segments_), parts_(copiesOf(other.parts_)) {}

SegmentCollectionC& SegmentCollectionC::operator=(const SegmentCollectionC& other) {
  // Both copies are made before anything is replaced, so an exception leaves this collection as it
  // was, and assigning it to itself works.
  auto segments = other.segments_;
  parts_ = copiesOf(other.parts_);
  segments_.swap(segments);
  return *this;
}

SegmentCollectionC::~SegmentCollectionC() = default;

// Decides where the segments are: a path or ring has them in segments_ and its inner rings in
// parts_, while a line or area has them in the segments_ of its parts.
bool SegmentCollectionC::isPath() const {
  const GeometryBaseC::TypeT type = geometry().GetGeometryType();
  return type == GeometryBaseC::Path || type == GeometryBaseC::Ring;
}

// Turns an index over all segments into a path and the index within it. With parts of 3 and 4
// segments, 5 becomes index 2 of the second part. On failure the index may have been reduced
// already.
ResultT SegmentCollectionC::find(std::uint32_t& index, const SegmentCollectionC*& path) const {
  if (isPath()) {
    path = this;
    return index < segments_.size() ? 0 : Failed;
  }
  for (const auto& part : parts_) {
    if (index < part->segments_.size()) {
      path = part.get();
      return 0;
    }
    index -= static_cast<std::uint32_t>(part->segments_.size());
  }
  return Failed;
}

std::uint32_t SegmentCollectionC::GetSegmentCount() const {
  std::size_t count = segments_.size();
  // Segments of inner rings are not counted, just as find() does not reach them.
  if (!isPath()) {
    for (const auto& part : parts_) {
      count += part->segments_.size();
    }
  }
  return static_cast<std::uint32_t>(count);
}

ResultT SegmentCollectionC::GetSegment(std::uint32_t index, RefCountPtrC<SegmentC>& segment) const {
  const SegmentCollectionC* path = nullptr;
  if (find(index, path) < 0) {
    return Failed;
  }
  const RefCountPtrC<SegmentC> copy(copyOf(path->segments_[index]));
  if (!copy) {
    return OutOfMemory;
  }
  // Held curves carry no reference, so each object that is handed out gets that of the geometry.
  copy->SetSpatialReference(geometry().GetSpatialReference().get());
  segment = copy;
  return 0;
}

ResultT SegmentCollectionC::AddSegment(const SegmentC& segment) {
  if (!Access::isComplete(segment)) {
    return Failed;
  }
  return guarded([&] {
    const auto added = held(segment);
    if (isPath()) {
      segments_.push_back(added);
      return 0;
    }
    const bool isArea = geometry().GetGeometryType() == GeometryBaseC::Area2D;
    if (!parts_.empty()) {
      auto& last = parts_.back()->segments_;
      // A segment continues the last path if it starts where that ends, except in an area whose
      // last ring is closed. After (0,0), (4,0), (4,3), (0,0), a segment from (0,0) begins a new
      // ring in an area but continues the path in a line.
      if (!last.empty() && meet(last.back().to, added.from) && !(isArea && isClosed(last))) {
        last.push_back(added);
        return 0;
      }
    }
    const auto path = counted<PathC>(isArea ? new RingC : new PathC);
    path->SetSpatialReference(geometry().GetSpatialReference().get());
    // Filled before it joins parts_, so that running out of memory here leaves no empty path
    // behind.
    path->segments_.push_back(added);
    parts_.push_back(path);
    return 0;
  });
}

// The index must name an existing segment, which then follows the new one. An index equal to the
// count fails, so appending takes AddSegment().
ResultT SegmentCollectionC::InsertSegment(std::uint32_t index, const SegmentC& segment) {
  const SegmentCollectionC* path = nullptr;
  if (!Access::isComplete(segment) || find(index, path) < 0) {
    return Failed;
  }
  return guarded([&] {
    // find() is const, but what it returns is this collection or one of its own parts, which may
    // be changed here.
    auto& segments = const_cast<SegmentCollectionC*>(path)->segments_;
    segments.insert(segments.begin() + index, held(segment));
    return 0;
  });
}

ResultT SegmentCollectionC::UpdateSegment(std::uint32_t index, const SegmentC& segment) {
  const SegmentCollectionC* path = nullptr;
  if (!Access::isComplete(segment) || find(index, path) < 0) {
    return Failed;
  }
  return guarded([&] {
    // The neighbours keep their ends, even if these no longer meet the new segment.
    const_cast<SegmentCollectionC*>(path)->segments_[index] = held(segment);
    return 0;
  });
}

ResultT SegmentCollectionC::RemoveSegment(std::uint32_t index) {
  const SegmentCollectionC* found = nullptr;
  if (find(index, found) < 0) {
    return Failed;
  }
  auto* path = const_cast<SegmentCollectionC*>(found);
  path->segments_.erase(path->segments_.begin() + index);
  // A path left without segments goes, unless it has inner rings. A path or ring that is changed
  // directly stays, even when empty.
  if (path != this && path->segments_.empty() && path->parts_.empty()) {
    std::erase_if(parts_, [&](const auto& part) { return part.get() == path; });
  }
  return 0;
}

void SegmentCollectionC::RemoveAllSegments() {
  if (isPath()) {
    // The inner rings of a path or ring stay; in the other case they go with their parts.
    segments_.clear();
  } else {
    parts_.clear();
  }
}

// ---- Paths and rings

std::uint32_t SegmentCollectionC::partCount() const {
  return static_cast<std::uint32_t>(parts_.size());
}

// The object still belongs to parts_; null if there is no such part.
PathC* SegmentCollectionC::part(std::uint32_t index) const {
  return index < parts_.size() ? parts_[index].get() : nullptr;
}

ResultT SegmentCollectionC::addPart(const PathC& part) {
  return guarded([&] {
    // A copy, so later changes to the caller's path do not show here.
    const auto added = copyOf(part);
    added->SetSpatialReference(geometry().GetSpatialReference().get());
    parts_.push_back(added);
    return 0;
  });
}

ResultT SegmentCollectionC::removePart(std::uint32_t index) {
  if (index >= parts_.size()) {
    return Failed;
  }
  parts_.erase(parts_.begin() + index);
  return 0;
}

// Only the parts need it: segments take the reference when they are handed out.
void SegmentCollectionC::shareReference(SpatialReferenceC* reference) {
  for (const auto& part : parts_) {
    part->SetSpatialReference(reference);
  }
}

void SegmentCollectionC::extend(EnvelopeC& envelope) const {
  for (const auto& [from, to, curve] : segments_) {
    // The ends are added here for all segments, so a curve only has to add what may reach beyond
    // them.
    envelope.Extend(from.GetX(), from.GetY());
    envelope.Extend(to.GetX(), to.GetY());
    if (curve) {
      Access::extend(*curve, envelope);
    }
  }
  for (const auto& part : parts_) {
    part->extend(envelope);
  }
}

}  // namespace GMP

// Changes each vertex in place, calling the change once for an end and the start that meets it.
// When x moves by 10, segments 0 to 5 and 5 to 9 become 10 to 15 and 15 to 19: the second start
// equals the old end 5 and takes over 15.
void surveyjob::geometry::Access::changeVertices(GMP::SegmentCollectionC& in,
                                                 const ChangeVertex& change) {
  GMP::VertexC end;  // of the last segment, as it was
  const GMP::VertexC* changedEnd = nullptr;
  for (Held& segment : in.segments_) {
    if (changedEnd && GMP::meet(segment.from, end)) {
      segment.from = *changedEnd;
    } else {
      change(segment.from);
    }
    // Kept before the change, because the next start still has the old coordinates.
    end = segment.to;
    change(segment.to);
    changedEnd = &segment.to;
    if (!segment.curve) {
      continue;
    }
    // Other collections may share this curve, so a clone is changed and then takes its place.
    const auto curve = counted(clone(*segment.curve));
    setEnds(*curve, segment);
    if (auto* const arc = dynamic_cast<GMP::CircularArcC*>(curve.get())) {
      change(arc->third_);
    } else if (auto* const points = dynamic_cast<GMP::MultipointCurveC*>(curve.get())) {
      std::ranges::for_each(points->points_, change);
    }
    segment.curve = curve;
  }
  for (const auto& part : in.parts_) {
    changeVertices(*part, change);
  }
}
