// Lines and multipoint curves, and what all segments share.
#include <surveyjob/geometry.h>

#include <new>

#include "geometry/access.h"

namespace GMP {

// Makes a new object with a copy of the vertex, so changing the point does not move the segment.
RefCountPtrC<Point3DC> SegmentC::pointOf(const VertexC& vertex) const {
  RefCountPtrC<Point3DC> point(new Point3DC);
  if (point) {
    point->GetVertex() = vertex;
    point->SetSpatialReference(GetSpatialReference().get());
  }
  return point;
}

void SegmentC::setEnds(const Point3DC& from, const Point3DC& to) {
  from_ = from.GetVertex();
  to_ = to.GetVertex();
  hasFrom_ = hasTo_ = true;
}

RefCountPtrC<Point3DC> SegmentC::GetFromPoint() const {
  // Null until the end has been set, and again after SetEmpty(): the flag tells an unset end from
  // one at the default coordinates.
  return hasFrom_ ? pointOf(from_) : nullptr;
}

RefCountPtrC<Point3DC> SegmentC::GetToPoint() const {
  return hasTo_ ? pointOf(to_) : nullptr;
}

ResultT SegmentC::SetFromPoint(const Point3DC& point) {
  from_ = point.GetVertex();
  hasFrom_ = true;
  return 0;
}

ResultT SegmentC::SetToPoint(const Point3DC& point) {
  to_ = point.GetVertex();
  hasTo_ = true;
  return 0;
}

void SegmentC::SetEmpty() {
  from_ = to_ = VertexC();
  hasFrom_ = hasTo_ = false;
}

// Adds nothing, since the collection adds both ends itself. Segments that may reach beyond their
// ends override this.
void SegmentC::extend(EnvelopeC&) const {}

ResultT LineC::Create(const Point3DC& from, const Point3DC& to) {
  setEnds(from, to);
  return 0;
}

GeometryBaseC::TypeT LineC::GetGeometryType() const {
  return Line;
}

SegmentC* LineC::clone() const {
  return new LineC(*this);
}

std::uint32_t MultipointCurveC::GetSubType() const {
  return subType_;
}

void MultipointCurveC::SetSubType(std::uint32_t type) {
  subType_ = type;
}

std::uint32_t MultipointCurveC::GetPointCount() const {
  return static_cast<std::uint32_t>(points_.size());
}

ResultT MultipointCurveC::GetPoint(std::uint32_t index, Point3DC& point) const {
  // Checked first, so the caller's point keeps its value when the index is too high.
  if (index >= points_.size()) {
    return Failed;
  }
  point.GetVertex() = points_[index];
  return point.SetSpatialReference(GetSpatialReference().get());
}

ResultT MultipointCurveC::AddPoints(std::span<const Point3DC> points) {
  return surveyjob::geometry::addPoints(points_, points);
}

ResultT MultipointCurveC::RemovePoints(std::uint32_t index, std::uint32_t count) {
  return surveyjob::geometry::removePoints(points_, index, count);
}

void MultipointCurveC::SetEmpty() {
  // The ends lie in the base class and need clearing too; the sub-type stays.
  SegmentC::SetEmpty();
  points_.clear();
}

GeometryBaseC::TypeT MultipointCurveC::GetGeometryType() const {
  return MultipointCurve;
}

SegmentC* MultipointCurveC::clone() const {
  try {
    return new MultipointCurveC(*this);
  } catch (const std::bad_alloc&) {  // for the points
    // Running out of memory is reported as null, so callers have to check the result.
    return nullptr;
  }
}

// Covers the points between; the ends are not among them and are added by the collection.
void MultipointCurveC::extend(EnvelopeC& envelope) const {
  for (const VertexC& point : points_) {
    envelope.Extend(point.GetX(), point.GetY());
  }
}

}  // namespace GMP
