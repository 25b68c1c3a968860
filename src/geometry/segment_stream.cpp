// The stored form of the segments of a line, an area, a path or a ring:
//
//   u8 version, 1;  u8 flags, bit 0: there are no heights
//   u32 paths or rings; each: u32 segments, these, u32 inner rings in the same form
//   u32 checksum of all this
//
//   a segment: u8 type; bit 7: it starts where the one before ends, and its start is left out
//     vertices from and to
//     arc     u8 format, u8 clockwise, then a vertex (formats 1 and 4) or f64 radius
//     curve   u32 sub-type, u32 count, vertices
//
// Rings lie at most 32 deep.
#include <surveyjob/geometry.h>

#include <algorithm>

#include "geometry/access.h"
#include "geometry/checksum.h"

namespace surveyjob::geometry {

namespace {

constexpr std::uint8_t version = 1;
constexpr std::uint8_t noHeights = 1;
constexpr std::uint8_t startsAtLastEnd = 0x80;
constexpr int deepest = 32;

// Arcs made from their centre or from a point between; the others have a radius.
bool hasThirdVertex(std::uint8_t arcFormat) {
  return arcFormat == 1 || arcFormat == 4;
}

bool isHigh(const GMP::VertexC& vertex) {
  // A missing height is NaN; 0 is a height like any other.
  return !std::isnan(vertex.GetZ());
}

// Decides whether a start can be left out and still be restored exactly. Bits are compared because
// 0.0 == -0.0 although they differ, and because NaN is not equal to itself. Heights count only if
// they are stored.
bool isIdentical(const GMP::VertexC& a, const GMP::VertexC& b, bool heights) {
  const auto same = [](double x, double y) {
    return std::bit_cast<std::uint64_t>(x) == std::bit_cast<std::uint64_t>(y);
  };
  return a.GetID() == b.GetID() && same(a.GetX(), b.GetX()) && same(a.GetY(), b.GetY()) &&
         (!heights || same(a.GetZ(), b.GetZ()));
}

// A single height anywhere, inner rings included, makes the whole stream hold heights.
bool hasHeights(const GMP::SegmentCollectionC& path) {
  return std::ranges::any_of(Access::segments(path), Access::hasHeights) ||
         std::ranges::any_of(Access::parts(path),
                             [](const auto& part) { return hasHeights(*part); });
}

// One path or ring. False when its inner rings lie too deep.
bool writePath(ByteWriter& writer, const GMP::SegmentCollectionC& path, bool heights, int depth) {
  writer.put<std::uint32_t>(static_cast<std::uint32_t>(Access::segments(path).size()));
  // Starts anew for each path, so its first segment has its start written out; read() relies on
  // this.
  const GMP::VertexC* lastEnd = nullptr;
  for (const auto& segment : Access::segments(path)) {
    Access::write(writer, segment, lastEnd, heights);
    lastEnd = &segment.to;
  }
  writer.put<std::uint32_t>(static_cast<std::uint32_t>(Access::parts(path).size()));
  return std::ranges::all_of(Access::parts(path), [&](const auto& ring) {
    // The outermost path has depth 1. One at depth 32 may be written, but if it has inner rings
    // the result is false, and what was written so far is of no use.
    return depth < deepest && writePath(writer, *ring, heights, depth + 1);
  });
}

// A failure is only noted in the reader and the path is returned as far as it got, so the caller
// must ask failed() before using it.
GMP::RefCountPtrC<GMP::PathC> readPath(ByteReader& reader, bool isRing, bool heights, int depth) {
  const auto path = counted<GMP::PathC>(isRing ? new GMP::RingC : new GMP::PathC);
  Access::Segments& segments = Access::segments(*path);
  const auto count = reader.take<std::uint32_t>();
  // The count comes from the stream, so memory is reserved only if the rest could hold that many.
  // The shortest segment is a type byte and one vertex, its start being left out.
  if (reader.holds(count, 1 + vertexSize(heights))) {
    segments.reserve(count);
  }
  for (std::uint32_t i = 0; i < count && !reader.failed(); ++i) {
    Access::read(reader, heights, segments);
  }
  const auto rings = reader.take<std::uint32_t>();
  // Only rings have inner rings. The limit is that of writePath() and also bounds the recursion.
  if (rings > 0 && (!isRing || depth == deepest)) {
    reader.fail();
  }
  for (std::uint32_t i = 0; i < rings && !reader.failed(); ++i) {
    Access::parts(*path).push_back(readPath(reader, true, heights, depth + 1));
  }
  return path;
}

}  // namespace

bool Access::hasHeights(const Held& segment) {
  if (isHigh(segment.from) || isHigh(segment.to)) {
    return true;
  }
  // For a line the pointer is null, and so are both casts, which gives false at the end.
  if (const auto* arc = dynamic_cast<const GMP::CircularArcC*>(segment.curve.get())) {
    return isHigh(arc->third_);
  }
  const auto* curve = dynamic_cast<const GMP::MultipointCurveC*>(segment.curve.get());
  return curve && std::ranges::any_of(curve->points_, isHigh);
}

void Access::write(ByteWriter& writer, const Held& segment, const GMP::VertexC* lastEnd,
                   bool heights) {
  using surveyjob::geometry::write;
  const auto type = static_cast<std::uint8_t>(segment.curve ? segment.curve->GetGeometryType()
                                                            : GMP::GeometryBaseC::Line);
  const bool continues = lastEnd && isIdentical(*lastEnd, segment.from, heights);
  // A line that continues the one before takes its type byte and one vertex instead of two.
  writer.put<std::uint8_t>(continues ? type | startsAtLastEnd : type);
  if (!continues) {
    write(writer, segment.from, heights);
  }
  write(writer, segment.to, heights);
  // The ends of a curve are not written again; read() sets them from those of the segment.
  if (const auto* arc = dynamic_cast<const GMP::CircularArcC*>(segment.curve.get())) {
    writer.put<std::uint8_t>(arc->format_);
    writer.put<std::uint8_t>(arc->clockwise_);
    // The format decides which of the two is stored, and read() must make the same choice.
    if (hasThirdVertex(arc->format_)) {
      write(writer, arc->third_, heights);
    } else {
      writer.put<double>(arc->radius_);
    }
  } else if (const auto* curve = dynamic_cast<const GMP::MultipointCurveC*>(segment.curve.get())) {
    writer.put<std::uint32_t>(curve->subType_);
    writer.put<std::uint32_t>(curve->GetPointCount());
    for (const GMP::VertexC& point : curve->points_) {
      write(writer, point, heights);
    }
  }
}

// Appends one segment, in the order in which write() put it down. On failure an unfinished one may
// stay at the end, so the caller has to drop the whole path.
void Access::read(ByteReader& reader, bool heights, Segments& segments) {
  const auto type = reader.take<std::uint8_t>();
  const bool continues = type & startsAtLastEnd;
  // There is no end before it to start from.
  if (continues && segments.empty()) {
    reader.fail();
    return;
  }
  // A copy, since adding to the vector may move the segment it comes from.
  const GMP::VertexC from = continues ? segments.back().to : readVertex(reader, heights);
  segments.push_back({from, readVertex(reader, heights), nullptr});
  Held& segment = segments.back();
  switch (type & ~startsAtLastEnd) {
    case GMP::GeometryBaseC::Line:
      break;
    case GMP::GeometryBaseC::CircularArc: {
      auto* const arc = new GMP::CircularArcC;
      // Owned from here on, so an exception further down does not leak it.
      segment.curve = counted(arc);
      setEnds(*arc, segment);
      arc->format_ = reader.take<std::uint8_t>();
      const auto clockwise = reader.take<std::uint8_t>();
      arc->clockwise_ = clockwise == 1;
      // Values that have no meaning are refused here, before the format selects what to read next.
      if (arc->format_ < 1 || arc->format_ > 5 || clockwise > 1) {
        reader.fail();
      } else if (hasThirdVertex(arc->format_)) {
        arc->third_ = readVertex(reader, heights);
      } else {
        arc->radius_ = reader.take<double>();
      }
      break;
    }
    case GMP::GeometryBaseC::MultipointCurve: {
      auto* const curve = new GMP::MultipointCurveC;
      segment.curve = counted(curve);
      setEnds(*curve, segment);
      curve->subType_ = reader.take<std::uint32_t>();
      const auto count = reader.take<std::uint32_t>();
      // As above, a count from the stream must fit into what is left before memory is taken for
      // it.
      if (reader.holds(count, vertexSize(heights))) {
        curve->points_.resize(count);
        for (GMP::VertexC& point : curve->points_) {
          point = readVertex(reader, heights);
        }
      }
      break;
    }
    default:
      reader.fail();
  }
}

}  // namespace surveyjob::geometry

namespace GMP {

using surveyjob::geometry::Access;
using surveyjob::geometry::checksum;
using surveyjob::geometry::guarded;
using surveyjob::platform::ByteReader;
using surveyjob::platform::ByteWriter;

bool SegmentCollectionC::write(ByteWriter& writer) const {
  // Must be known first: the flag comes before the vertices and applies to all of them.
  const bool heights = surveyjob::geometry::hasHeights(*this);
  writer.put<std::uint8_t>(surveyjob::geometry::version);
  writer.put<std::uint8_t>(heights ? 0 : surveyjob::geometry::noHeights);
  // A path or ring counts as one and writes itself; a line or area writes its parts.
  writer.put<std::uint32_t>(isPath() ? 1 : partCount());
  return isPath() ? surveyjob::geometry::writePath(writer, *this, heights, 1)
                  : std::ranges::all_of(parts_, [&](const auto& part) {
                      return surveyjob::geometry::writePath(writer, *part, heights, 1);
                    });
}

std::int32_t SegmentCollectionC::GetStreamSizeForSegments() const {
  // Without a place to write to, this serves only to find the size, so the size follows from the
  // same code as the content. The 4 bytes are the checksum.
  ByteWriter writer;
  if (!write(writer) || writer.size() + 4 > std::numeric_limits<std::int32_t>::max()) {
    return Failed;
  }
  return static_cast<std::int32_t>(writer.size() + 4);
}

ResultT SegmentCollectionC::SaveSegments(StreamC& stream) const {
  const std::int32_t size = GetStreamSizeForSegments();
  const std::span<std::byte> place = Access::left(stream);
  // Checked before the first byte, because the writer below is given only the start of the place.
  if (size < 0 || place.size() < static_cast<std::size_t>(size)) {
    return Failed;
  }
  ByteWriter writer(place.data());
  write(writer);
  // The size is taken before the checksum is added, so the sum covers exactly what precedes it.
  // Afterwards the size includes its 4 bytes, which are skipped as well.
  writer.put<std::uint32_t>(checksum(place.first(writer.size())));
  Access::skip(stream, writer.size());
  return 0;
}

ResultT SegmentCollectionC::LoadSegments(StreamC& stream) {
  return guarded([&]() -> ResultT {
    const std::span<const std::byte> left = Access::left(stream);
    ByteReader reader(left);
    const auto version = reader.take<std::uint8_t>();
    const auto flags = reader.take<std::uint8_t>();
    const auto count = reader.take<std::uint32_t>();
    if (version != surveyjob::geometry::version || flags > surveyjob::geometry::noHeights ||
        (isPath() && count != 1)) {
      return Failed;
    }
    const GeometryBaseC::TypeT type = geometry().GetGeometryType();
    const bool rings = type == GeometryBaseC::Ring || type == GeometryBaseC::Area2D;
    // Everything is read into this first. Until the checksum has been compared, neither the
    // geometry nor the position in the stream changes.
    std::vector<RefCountPtrC<PathC>> parts;
    for (std::uint32_t i = 0; i < count && !reader.failed(); ++i) {
      parts.push_back(surveyjob::geometry::readPath(reader, rings, flags == 0, 1));
    }
    // The end of what the checksum covers, so it must be taken before the sum is read.
    const std::size_t size = reader.position();
    const auto sum = reader.take<std::uint32_t>();
    if (reader.failed() || checksum(left.first(size)) != sum) {
      return Failed;
    }
    if (isPath()) {
      // This keeps the path alive: the assignment to parts below drops the vector's hold on it
      // while its own inner rings are moved out.
      const RefCountPtrC<PathC> path = parts.front();
      segments_.swap(path->segments_);
      parts = std::move(path->parts_);
    }
    parts_.swap(parts);
    // The paths were read without a reference and get that of this geometry.
    shareReference(geometry().GetSpatialReference().get());
    // The position now lies behind the checksum, ready for what follows in the stream.
    Access::skip(stream, reader.position());
    return 0;
  });
}

}  // namespace GMP
