// Circular arcs. An arc keeps the points that it was made from; its circle follows from them, so
// that it stays right when an end is moved.
#include <surveyjob/geometry.h>

#include <algorithm>

#include "geometry/access.h"

namespace GMP {

using surveyjob::geometry::Access;

namespace {

enum Format : std::uint8_t { Centre = 1, Radius = 2, ThreePoints = 4 };

struct Vector {
  double x, y;
  Vector operator-(const Vector& other) const { return {x - other.x, y - other.y}; }
  double cross(const Vector& other) const { return x * other.y - y * other.x; }
  double length() const { return std::hypot(x, y); }
};

Vector planeOf(const VertexC& vertex) {
  return {vertex.GetX(), vertex.GetY()};
}

bool isKnown(const Point3DC& point) {
  return std::isfinite(point.GetVertex().GetX()) && std::isfinite(point.GetVertex().GetY());
}

}  // namespace

struct CircularArcC::CircleT {
  double radius = 0;    // 0: a straight arc
  Vector centre{0, 0};  // from the arc's start, which keeps flat arcs exact
  bool clockwise = false;
};

CircularArcC::CircleT CircularArcC::circle() const {
  const Vector from = planeOf(Access::from(*this));
  const Vector chord = planeOf(Access::to(*this)) - from;
  const Vector third = planeOf(third_) - from;
  if (format_ == Centre) {
    const double toEnd = (planeOf(third_) - planeOf(Access::to(*this))).length();
    return {(third.length() + toEnd) / 2, third, clockwise_};
  }
  if (format_ == ThreePoints) {
    const double cross = third.cross(chord);
    // What rounding of the coordinates can make of three points on one line.
    const double extent = std::max({std::abs(from.x), std::abs(from.y), third.length()});
    const double noise = 8 * std::numeric_limits<double>::epsilon() * extent *
                         std::max(third.length(), chord.length());
    if (!(std::abs(cross) > noise)) {
      return {};
    }
    const double a = third.x * third.x + third.y * third.y;
    const double b = chord.x * chord.x + chord.y * chord.y;
    const Vector centre{(chord.y * a - third.y * b) / (2 * cross),
                        (third.x * b - chord.x * a) / (2 * cross)};
    return {centre.length(), centre, cross < 0};
  }
  // The centre of the shorter arc lies to the right of the chord when the arc runs clockwise.
  const double half = chord.length() / 2;
  if (!(half > 0)) {
    return {};
  }
  const double height = std::sqrt(std::max(0.0, radius_ * radius_ - half * half));
  const double side = (clockwise_ ? height : -height) / (2 * half);
  return {radius_, {chord.x / 2 + chord.y * side, chord.y / 2 - chord.x * side}, clockwise_};
}

ResultT CircularArcC::Create(const Point3DC& from, const Point3DC& middle, const Point3DC& to) {
  if (!isKnown(from) || !isKnown(middle) || !isKnown(to)) {
    return Failed;
  }
  setEnds(from, to);
  third_ = middle.GetVertex();
  format_ = ThreePoints;
  return 0;
}

ResultT CircularArcC::Create(const Point3DC& from, const Point3DC& to, const Point3DC& centre,
                             bool clockwise, double tolerance) {
  const Vector middle = planeOf(centre.GetVertex());
  const double start = (planeOf(from.GetVertex()) - middle).length();
  const double end = (planeOf(to.GetVertex()) - middle).length();
  if (!(start > 0 && end > 0 && std::abs(start - end) <= tolerance)) {
    return Failed;
  }
  setEnds(from, to);
  third_ = centre.GetVertex();
  format_ = Centre;
  clockwise_ = clockwise;
  return 0;
}

ResultT CircularArcC::Create(const Point3DC& from, const Point3DC& to, double radius,
                             bool clockwise) {
  const double chord = (planeOf(to.GetVertex()) - planeOf(from.GetVertex())).length();
  if (!(chord > 0 && chord <= 2 * radius * (1 + 1e-9) && std::isfinite(radius))) {
    return Failed;
  }
  setEnds(from, to);
  radius_ = radius;
  format_ = Radius;
  clockwise_ = clockwise;
  return 0;
}

std::int32_t CircularArcC::GetOriginalFormat() const {
  return format_;
}

RefCountPtrC<Point3DC> CircularArcC::GetMidPoint() const {
  return Access::hasMidPoint(*this) ? pointOf(third_) : nullptr;
}

RefCountPtrC<Point3DC> CircularArcC::GetCenterPoint() const {
  return format_ == Centre ? pointOf(third_) : nullptr;
}

double CircularArcC::GetRadius() const {
  return circle().radius;
}

bool CircularArcC::IsClockwise() const {
  return circle().clockwise;
}

void CircularArcC::SetEmpty() {
  SegmentC::SetEmpty();
  third_ = VertexC();
  radius_ = 0;
  format_ = ThreePoints;
  clockwise_ = false;
}

GeometryBaseC::TypeT CircularArcC::GetGeometryType() const {
  return CircularArc;
}

SegmentC* CircularArcC::clone() const {
  return new CircularArcC(*this);
}

void CircularArcC::extend(EnvelopeC& envelope) const {
  const Vector from = planeOf(Access::from(*this));
  const Vector chord = planeOf(Access::to(*this)) - from;
  if (format_ == ThreePoints) {
    envelope.Extend(third_.GetX(), third_.GetY());
  }
  const CircleT circle = this->circle();
  if (!(circle.radius > 0)) {
    return;
  }
  // How far the circle reaches beyond the arc's start in a direction in which the start lies
  // `along` from the centre, and `across` beside it. Exact for flat arcs too, whose centre is far.
  const auto reach = [&](double along, double across) {
    return along > 0 ? across * across / (circle.radius + along) : circle.radius - along;
  };
  const Vector start{-circle.centre.x, -circle.centre.y};
  const Vector outermost[] = {{reach(start.x, start.y), -start.y},
                              {-reach(-start.x, start.y), -start.y},
                              {-start.x, reach(start.y, start.x)},
                              {-start.x, -reach(-start.y, start.x)}};
  const bool full = chord.x == 0 && chord.y == 0;
  for (const Vector& point : outermost) {
    // The arc is what of the circle lies on one side of the chord.
    const double side = chord.cross(point);
    if (full || (circle.clockwise ? side > 0 : side < 0)) {
      envelope.Extend(from.x + point.x, from.y + point.y);
    }
  }
}

}  // namespace GMP

bool surveyjob::geometry::Access::hasMidPoint(const GMP::CircularArcC& arc) {
  return arc.format_ == GMP::ThreePoints && !std::isnan(arc.third_.GetX());
}
