// Paths, rings, lines and areas: what they add to the segments that they hold.
#include <surveyjob/geometry.h>

#include "geometry/access.h"

namespace GMP {

GeometryBaseC::TypeT PathC::GetGeometryType() const {
  return Path;
}

ResultT PathC::SetSpatialReference(SpatialReferenceC* reference) {
  shareReference(reference);
  return GeometryBaseC::SetSpatialReference(reference);
}

RingC::RingC(SpatialReferenceC* reference) : PathC(reference) {}

bool RingC::IsEmpty() const {
  return GetSegmentCount() == 0;
}

std::uint32_t RingC::GetRingCount() const {
  return partCount();
}

RefCountPtrC<RingC> RingC::GetRing(std::uint32_t index) const {
  // The cast rests on the parts of a ring being rings themselves, which is why AddRing takes
  // nothing but a RingC.
  return static_cast<RingC*>(part(index));
}

ResultT RingC::AddRing(const RingC& ring) {
  return addPart(ring);
}

ResultT RingC::RemoveRing(std::uint32_t index) {
  return removePart(index);
}

GeometryBaseC::TypeT RingC::GetGeometryType() const {
  return Ring;
}

// ---- Lines

Polyline2DC::Polyline2DC(SpatialReferenceC* reference) : PolycurveC(reference) {}

// On failure the caller's pointer keeps what it held; it is set only once the path has been found.
ResultT Polyline2DC::GetPath(std::uint32_t index, RefCountPtrC<PathC>& path) const {
  PathC* found = part(index);
  if (!found) {
    return Failed;
  }
  path = found;
  return 0;
}

void Polyline2DC::RemoveAllPathes() {
  RemoveAllSegments();
}

// The end of the last segment of the last path. An empty last path gives null even if paths before
// it have segments: with two paths, the second one empty, there is no end point.
RefCountPtrC<Point3DC> Polyline2DC::GetToPoint() const {
  RefCountPtrC<SegmentC> last;
  const PathC* path = partCount() > 0 ? part(partCount() - 1) : nullptr;
  if (!path || path->GetSegmentCount() == 0 ||
      path->GetSegment(path->GetSegmentCount() - 1, last) < 0) {
    return nullptr;
  }
  return last->GetToPoint();
}

GeometryBaseC::TypeT Polyline2DC::GetGeometryType() const {
  return Polyline2D;
}

ResultT Polyline2DC::SetSpatialReference(SpatialReferenceC* reference) {
  shareReference(reference);
  return PolycurveC::SetSpatialReference(reference);
}

ResultT Polyline2DC::GetEnvelope(EnvelopeC& envelope) const {
  // Extending only widens an envelope, so it starts from a fresh one; otherwise what the caller's
  // envelope covered before would stay in the result.
  envelope = EnvelopeC();
  extend(envelope);
  return 0;
}

Polyline3DC::Polyline3DC(SpatialReferenceC* reference)
    : Polyline2DC(reference),
      verticalAlignment_(surveyjob::geometry::counted(new Polyline2DC(reference))) {}

// The alignment is copied as an object of its own. Copying just the pointer would let a change to
// one line's alignment show in the other line.
Polyline3DC::Polyline3DC(const Polyline3DC& other)
    : Polyline2DC(other),
      verticalAlignment_(surveyjob::geometry::counted(new Polyline2DC(*other.verticalAlignment_))) {
}

Polyline3DC& Polyline3DC::operator=(const Polyline3DC& other) {
  // Copied first, while this line is still untouched, so that an exception from the copy leaves
  // the line as it was. Assigning a line to itself works too: its alignment is replaced by an
  // equal copy.
  const auto alignment = surveyjob::geometry::counted(new Polyline2DC(*other.verticalAlignment_));
  Polyline2DC::operator=(other);
  verticalAlignment_ = alignment;
  return *this;
}

Polyline3DC::~Polyline3DC() = default;

// Hands out the line's own alignment, not a copy: who changes it through this pointer changes the
// line.
RefCountPtrC<Polyline2DC> Polyline3DC::GetVerticalAlignment() const {
  return verticalAlignment_;
}

GeometryBaseC::TypeT Polyline3DC::GetGeometryType() const {
  return Polyline3D;
}

// Line and alignment are kept on the same reference, as the constructor sets them up. The
// constructors and the assignment give every line an alignment, so there is no test for null here.
ResultT Polyline3DC::SetSpatialReference(SpatialReferenceC* reference) {
  verticalAlignment_->SetSpatialReference(reference);
  return Polyline2DC::SetSpatialReference(reference);
}

// ---- Areas

Area2DC::Area2DC(SpatialReferenceC* reference) : PolycurveC(reference) {}

std::uint32_t Area2DC::GetRingCount() const {
  return partCount();
}

RefCountPtrC<RingC> Area2DC::GetRing(std::uint32_t index) const {
  // As in RingC::GetRing, the cast relies on AddRing being the way in for parts. Whoever adds
  // another way must keep to rings.
  return static_cast<RingC*>(part(index));
}

ResultT Area2DC::AddRing(const RingC& ring) {
  return addPart(ring);
}

ResultT Area2DC::RemoveRing(std::uint32_t index) {
  return removePart(index);
}

GeometryBaseC::TypeT Area2DC::GetGeometryType() const {
  return Area2D;
}

ResultT Area2DC::SetSpatialReference(SpatialReferenceC* reference) {
  shareReference(reference);
  return PolycurveC::SetSpatialReference(reference);
}

ResultT Area2DC::GetEnvelope(EnvelopeC& envelope) const {
  // Begins afresh for the same reason as Polyline2DC::GetEnvelope: the result must not depend on
  // what was passed in.
  envelope = EnvelopeC();
  extend(envelope);
  return 0;
}

}  // namespace GMP
