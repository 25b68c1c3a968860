// Envelopes, points and groups of points.
#include <surveyjob/geometry.h>

#include <algorithm>

#include "geometry/access.h"

namespace surveyjob::geometry {

// The vector grows once, before the first vertex is copied. Only the vertices are taken over, so a
// point's own spatial reference is not looked at.
GMP::ResultT addPoints(std::vector<GMP::VertexC>& to, std::span<const GMP::Point3DC> points) {
  return guarded([&] {
    const std::size_t before = to.size();
    to.resize(before + points.size());
    std::ranges::transform(points, to.begin() + static_cast<std::ptrdiff_t>(before),
                           [](const GMP::Point3DC& point) { return point.GetVertex(); });
    return 0;
  });
}

GMP::ResultT removePoints(std::vector<GMP::VertexC>& from, std::uint32_t index,
                          std::uint32_t count) {
  // The index is checked first, so that the subtraction cannot wrap, as index + count could. With
  // 5 points, index 3 and count 4 fail because 4 > 2; index 5 with count 0 passes and erases
  // nothing.
  if (index > from.size() || count > from.size() - index) {
    return GMP::Failed;
  }
  from.erase(from.begin() + index, from.begin() + index + count);
  return 0;
}

}  // namespace surveyjob::geometry

namespace GMP {

using surveyjob::geometry::Access;
using surveyjob::geometry::readVertex;
using surveyjob::geometry::vertexSize;
using surveyjob::platform::ByteReader;
using surveyjob::platform::ByteWriter;

void EnvelopeC::GetXYCoords(double& x1, double& y1, double& x2, double& y2) const {
  x1 = x1_;
  y1 = y1_;
  x2 = x2_;
  y2 = y2_;
}

// The corners may come in any order, since Extend sorts them: (5, 1) and (2, 4) give x from 2 to 5
// and y from 1 to 4. A corner with a NaN is left out.
void EnvelopeC::SetXYCoords(double x1, double y1, double x2, double y2) {
  *this = EnvelopeC();
  Extend(x1, y1);
  Extend(x2, y2);
}

void EnvelopeC::Extend(double x, double y) {
  // One NaN drops the whole pair. In an empty envelope it would otherwise become an edge.
  if (std::isnan(x) || std::isnan(y)) {
    return;
  }
  // The first pair sets both edges each way, so that the old values of an empty envelope never
  // enter a minimum or maximum.
  if (IsEmpty()) {
    x1_ = x2_ = x;
    y1_ = y2_ = y;
    return;
  }
  x1_ = std::min(x1_, x);
  x2_ = std::max(x2_, x);
  y1_ = std::min(y1_, y);
  y2_ = std::max(y2_, y);
}

double EnvelopeC::GetDeltaX() const {
  return IsEmpty() ? 0 : x2_ - x1_;
}

double EnvelopeC::GetDeltaY() const {
  return IsEmpty() ? 0 : y2_ - y1_;
}

// Each edge is halved before adding, because the sum of two very large edges could overflow to
// infinity. The NaN says that the centre has no height.
Point3DC EnvelopeC::GetCenterPoint() const {
  return {x1_ / 2 + x2_ / 2, y1_ / 2 + y2_ / 2, GetQuietNAN4Double()};
}

// ---- One point

Point3DC::Point3DC() = default;

Point3DC::Point3DC(double x, double y, double z) : vertex_(x, y, z) {}

// Two NaNs count as equal, so points without heights can match. The tolerance is 1e-12 up to a
// magnitude of 1 and grows with the larger value beyond it: at 5,000,000 it is 0.000005. The
// difference must be finite, or else an infinite coordinate would have an infinite tolerance and
// equal everything.
bool Point3DC::operator==(const Point3DC& other) const {
  const auto same = [](double a, double b) {
    return a == b || (std::isnan(a) && std::isnan(b)) ||
           (std::isfinite(a - b) &&
            std::abs(a - b) <= 1e-12 * std::max({1.0, std::abs(a), std::abs(b)}));
  };
  return same(vertex_.GetX(), other.vertex_.GetX()) && same(vertex_.GetY(), other.vertex_.GetY()) &&
         same(vertex_.GetZ(), other.vertex_.GetZ());
}

ResultT Point3DC::Project(SpatialReferenceC* target, const GeoTransformationSetC&) {
  double x = vertex_.GetX();
  double y = vertex_.GetY();
  if (std::isnan(x) || std::isnan(y)) {
    return Failed;
  }
  const RefCountPtrC<SpatialReferenceC> source = GetSpatialReference();
  if (!source || !target) {
    return NoConversion;
  }
  // Different kinds of height matter only when the point has a height and neither kind is 0.
  if (!std::isnan(vertex_.GetZ()) && source->GetHeightKind() != target->GetHeightKind() &&
      source->GetHeightKind() != 0 && target->GetHeightKind() != 0) {
    return NoConversion;
  }
  const bool changesDatum = source->GetDatumKind() != target->GetDatumKind();
  if (changesDatum && (Access::transformsDatum(*source) || Access::transformsDatum(*target))) {
    return NoConversion;
  }
  // With the same datum and system the coordinates stay bit for bit and only the reference is
  // replaced. Otherwise the source converts from 3 to 2 and the target back from 2 to 3, on local
  // copies, so a failed conversion leaves the vertex as it was.
  if (changesDatum || source->GetSystemKind() != target->GetSystemKind()) {
    ResultT result = Access::convert(*source, 3, 2, x, y);
    if (result >= 0) {
      result = Access::convert(*target, 2, 3, x, y);
    }
    if (result < 0) {
      return result;
    }
    vertex_.SetCoords(x, y, vertex_.GetZ());
  }
  return SetSpatialReference(target);
}

GeometryBaseC::TypeT Point3DC::GetGeometryType() const {
  return Point;
}

ResultT Point3DC::GetEnvelope(EnvelopeC& envelope) const {
  envelope.SetXYCoords(vertex_.GetX(), vertex_.GetY(), vertex_.GetX(), vertex_.GetY());
  return 0;
}

bool Point3DC::hasHeights() const {
  return !std::isnan(vertex_.GetZ());
}

void Point3DC::writeBody(ByteWriter& writer, bool heights) const {
  surveyjob::geometry::write(writer, vertex_, heights);
}

bool Point3DC::readBody(ByteReader& reader, bool heights) {
  const VertexC vertex = readVertex(reader, heights);
  // The body must be used up exactly. The vertex is replaced only after this check, so a bad body
  // leaves the point unchanged.
  if (reader.failed() || reader.left() > 0) {
    return false;
  }
  vertex_ = vertex;
  return true;
}

// ---- A group

std::uint32_t MultipointC::GetPointCount() const {
  return static_cast<std::uint32_t>(points_.size());
}

// The caller gets a new point, and changing it does not change the group; UpdatePoint does that.
// An index past the end gives a null pointer.
RefCountPtrC<Point3DC> MultipointC::GetPoint(std::uint32_t index) const {
  RefCountPtrC<Point3DC> point(index < points_.size() ? new Point3DC : nullptr);
  if (point) {
    point->GetVertex() = points_[index];
    point->SetSpatialReference(GetSpatialReference().get());
  }
  return point;
}

ResultT MultipointC::AddPoints(std::span<const Point3DC> points) {
  return surveyjob::geometry::addPoints(points_, points);
}

ResultT MultipointC::UpdatePoint(std::uint32_t index, const Point3DC& point) {
  if (index >= points_.size()) {
    return Failed;
  }
  points_[index] = point.GetVertex();
  return 0;
}

ResultT MultipointC::RemovePoints(std::uint32_t index, std::uint32_t count) {
  return surveyjob::geometry::removePoints(points_, index, count);
}

GeometryBaseC::TypeT MultipointC::GetGeometryType() const {
  return Multipoint;
}

// Points with a NaN in x or y do not count, and a group without points gives a newly made envelope
// and still 0.
ResultT MultipointC::GetEnvelope(EnvelopeC& envelope) const {
  envelope = EnvelopeC();
  for (const VertexC& point : points_) {
    envelope.Extend(point.GetX(), point.GetY());
  }
  return 0;
}

// One vertex with a height is enough.
bool MultipointC::hasHeights() const {
  return std::ranges::any_of(points_, [](const VertexC& p) { return !std::isnan(p.GetZ()); });
}

void MultipointC::writeBody(ByteWriter& writer, bool heights) const {
  writer.put<std::uint32_t>(GetPointCount());
  for (const VertexC& point : points_) {
    surveyjob::geometry::write(writer, point, heights);
  }
}

bool MultipointC::readBody(ByteReader& reader, bool heights) {
  const auto count = reader.take<std::uint32_t>();
  // The count is held against the bytes that are there before memory is asked for, so a damaged
  // count cannot demand a huge vector. Bytes left over are refused as well.
  if (!reader.holds(count, vertexSize(heights)) || reader.left() != count * vertexSize(heights)) {
    return false;
  }
  std::vector<VertexC> points(count);
  for (VertexC& point : points) {
    point = readVertex(reader, heights);
  }
  points_ = std::move(points);
  return true;
}

}  // namespace GMP
