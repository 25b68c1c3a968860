// The stored form of a geometry, without the segments of lines and areas:
//
//    0  u32  checksum of all that follows
//    4  u32  size of the whole
//    8  u8   version, 1
//    9  u8   class of the spatial reference; u8 system, u8 datum, u8 height kind
//   13  3 x u8  0
//   16  i16  type of the geometry
//   18  u16  bit 0: there are no heights
//   20  the body:
//        point        a vertex
//        point group  u32 count, vertices
//        terrain      u32 first part, u32 stamp, u32 size, 4 x f64 envelope
//
//   a vertex: i32 id, f64 x, f64 y, and f64 z if there are heights
#include <surveyjob/geometry.h>

#include <cstring>

#include "geometry/access.h"
#include "geometry/checksum.h"

namespace surveyjob::geometry {

void write(ByteWriter& writer, const GMP::VertexC& vertex, bool heights) {
  writer.put<std::int32_t>(vertex.GetID());
  writer.put<double>(vertex.GetX());
  writer.put<double>(vertex.GetY());
  if (heights) {
    writer.put<double>(vertex.GetZ());
  }
}

GMP::VertexC readVertex(ByteReader& reader, bool heights) {
  GMP::VertexC vertex;
  const auto id = reader.take<std::int32_t>();
  vertex.SetID(id);
  Access::follow(vertex, id);  // whoever saves it again can tell it from a new one
  const double x = reader.take<double>();
  const double y = reader.take<double>();
  vertex.SetCoords(x, y, heights ? reader.take<double>() : GMP::GetQuietNAN4Double());
  return vertex;
}

}  // namespace surveyjob::geometry

namespace GMP {

using surveyjob::geometry::Access;
using surveyjob::geometry::checksum;
using surveyjob::geometry::guarded;
using surveyjob::platform::ByteReader;
using surveyjob::platform::ByteWriter;

namespace {

constexpr std::uint8_t version = 1;
constexpr std::uint16_t noHeights = 1;
constexpr std::size_t headerSize = 20;

}  // namespace

StreamC::StreamC(void* block, std::uint32_t size)
    : block_(static_cast<std::byte*>(block)), size_(block ? size : 0) {}

ResultT StreamC::Clear() {
  if (size_ > 0) {
    std::memset(block_, 0, size_);
  }
  position_ = 0;
  return 0;
}

ResultT StreamC::Write(const void* bytes, std::uint32_t count) {
  if (count > size_ - position_) {
    return Failed;
  }
  if (count > 0) {
    std::memcpy(block_ + position_, bytes, count);
  }
  position_ += count;
  return 0;
}

ResultT StreamC::Read(void* bytes, std::uint32_t count) {
  if (count > size_ - position_) {
    return Failed;
  }
  if (count > 0) {
    std::memcpy(bytes, block_ + position_, count);
  }
  position_ += count;
  return 0;
}

PersistStreamC::~PersistStreamC() = default;

std::uint32_t PersistStreamC::GetStreamHeaderSize() {
  return 8;
}

ResultT GeometryBaseC::SetSpatialReference(SpatialReferenceC* reference) {
  reference_ = reference;
  return 0;
}

bool GeometryC::hasHeights() const {
  return false;
}

void GeometryC::writeBody(ByteWriter&, bool) const {}

bool GeometryC::readBody(ByteReader& reader, bool) {
  return reader.left() == 0;
}

std::int32_t GeometryC::GetStreamSize() const {
  if (!Access::canStore(GetSpatialReference().get())) {
    return Failed;
  }
  ByteWriter body;
  writeBody(body, hasHeights());
  const std::size_t size = headerSize + body.size();
  return size <= std::numeric_limits<std::int32_t>::max() ? static_cast<std::int32_t>(size)
                                                          : Failed;
}

ResultT GeometryC::Save(StreamC& stream) const {
  const std::int32_t size = GetStreamSize();
  const std::span<std::byte> place = Access::left(stream);
  if (size < 0 || place.size() < static_cast<std::size_t>(size)) {
    return Failed;
  }
  const bool heights = hasHeights();
  ByteWriter writer(place.data());
  writer.put<std::uint32_t>(0);
  writer.put<std::uint32_t>(static_cast<std::uint32_t>(size));
  writer.put<std::uint8_t>(version);
  Access::write(writer, GetSpatialReference().get());
  writer.putBytes("\0\0", 3);
  writer.put<std::int16_t>(static_cast<std::int16_t>(GetGeometryType()));
  writer.put<std::uint16_t>(heights ? 0 : noHeights);
  writeBody(writer, heights);
  ByteWriter(place.data()).put<std::uint32_t>(checksum(place.subspan(4, writer.size() - 4)));
  Access::skip(stream, writer.size());
  return 0;
}

ResultT GeometryC::Load(StreamC& stream) {
  const std::span<const std::byte> left = Access::left(stream);
  ByteReader start(left);
  const auto sum = start.take<std::uint32_t>();
  const auto size = start.take<std::uint32_t>();
  if (size < headerSize || size > left.size() || checksum(left.subspan(4, size - 4)) != sum) {
    return Failed;
  }
  ByteReader reader(left.subspan(8, size - 8));
  if (reader.take<std::uint8_t>() != version) {
    return Failed;
  }
  RefCountPtrC<SpatialReferenceC> reference;
  if (const ResultT result = Access::read(reader, reference); result < 0) {
    return result;
  }
  for (int i = 0; i < 3; ++i) {
    reader.take<std::uint8_t>();
  }
  const auto type = reader.take<std::int16_t>();
  const auto flags = reader.take<std::uint16_t>();
  if (type != GetGeometryType() || flags > noHeights) {
    return Failed;
  }
  const ResultT result = guarded([&]() -> ResultT {
    ByteReader body(left.subspan(headerSize, size - headerSize));
    return readBody(body, flags != noHeights) ? 0 : Failed;
  });
  if (result >= 0) {
    SetSpatialReference(reference.get());
    Access::skip(stream, size);
  }
  return result;
}

}  // namespace GMP
