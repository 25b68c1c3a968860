// The way into the private members of the public classes, for the code that stores them.
#pragma once

#include <surveyjob/geometry.h>

#include <exception>
#include <functional>
#include <new>
#include <span>

#include "platform/bytes.h"

namespace surveyjob::geometry {

using platform::ByteReader;
using platform::ByteWriter;

struct Access {
  /// What is left of a stream, and the step over a piece that has been read or written there.
  static std::span<std::byte> left(const GMP::StreamC& stream) {
    return {stream.block_ + stream.position_, stream.size_ - stream.position_};
  }
  static void skip(GMP::StreamC& stream, std::size_t count) {
    stream.position_ += static_cast<std::uint32_t>(count);
  }

  /// References, stored in four bytes. A null pointer is one of them.
  static bool canStore(const GMP::SpatialReferenceC* reference);
  static void write(ByteWriter& writer, const GMP::SpatialReferenceC* reference);
  static GMP::ResultT read(ByteReader& reader,
                           GMP::RefCountPtrC<GMP::SpatialReferenceC>& reference);

  static GMP::ResultT setTransformationSet(GMP::SpatialReferenceC& reference,
                                           const CVT::TransformationSetC& set);
  /// Whether a transformation that nobody calculates lies between its datum and others.
  static bool transformsDatum(const GMP::SpatialReferenceC& reference);
  /// Between the reference's system and longitude and latitude: system kinds 3 and 2, either way.
  static GMP::ResultT convert(const GMP::SpatialReferenceC& reference, std::uint32_t from,
                              std::uint32_t to, double& x, double& y);

  using Held = GMP::SegmentCollectionC::HeldT;
  using Segments = std::vector<Held>;
  using Parts = std::vector<GMP::RefCountPtrC<GMP::PathC>>;
  static const Segments& segments(const GMP::SegmentCollectionC& path) { return path.segments_; }
  static Segments& segments(GMP::SegmentCollectionC& path) { return path.segments_; }
  static const Parts& parts(const GMP::SegmentCollectionC& path) { return path.parts_; }
  static Parts& parts(GMP::SegmentCollectionC& path) { return path.parts_; }

  static StoredParts& parts(GMP::SegmentsPartManagerC& manager) { return manager.parts_; }

  /// Takes the content into memory, so that the model outlives what is stored of it.
  static GMP::ResultT keepContent(GMP::TerrainModelC& model);

  /// Lets an iterator go on in a tree that has the same objects, behind those that it has
  /// delivered.
  static GMP::ResultT goOn(GMP::QuadTreeIteratorC& iterator, const GMP::QuadTreeC& tree);
  /// For one that may never be asked again: it keeps no more memory than it needs to go on.
  static void pause(GMP::QuadTreeIteratorC& iterator);

  /// Makes safe what was written without a flush.
  static GMP::ResultT flush(GMP::DataFileC& file);

  /// The vertex gets the id of the position that it follows, and remembers the one in its record.
  static void follow(GMP::VertexC& vertex, std::int32_t id) {
    vertex.storedId_ = vertex.storedId_ != 0 ? vertex.storedId_ : vertex.id_;
    vertex.id_ = id;
  }
  /// Whether it was read from a locked line.
  static bool follows(const GMP::VertexC& vertex) { return vertex.storedId_ != 0; }
  /// The id in its record; of a vertex that does not follow any position, its id.
  static std::int32_t storedId(const GMP::VertexC& vertex) {
    return vertex.storedId_ != 0 ? vertex.storedId_ : vertex.id_;
  }
  /// Where a segment starts at the end of the last one, both are one vertex. Raises std::bad_alloc.
  using ChangeVertex = std::function<void(GMP::VertexC&)>;
  static void changeVertices(GMP::SegmentCollectionC& in, const ChangeVertex& change);

  static GMP::SegmentC* clone(const GMP::SegmentC& segment) { return segment.clone(); }
  static const GMP::VertexC& from(const GMP::SegmentC& segment) { return segment.from_; }
  static const GMP::VertexC& to(const GMP::SegmentC& segment) { return segment.to_; }
  static void setEnds(GMP::SegmentC& segment, const Held& held) {
    segment.from_ = held.from;
    segment.to_ = held.to;
    segment.hasFrom_ = segment.hasTo_ = true;
  }
  static bool isComplete(const GMP::SegmentC& segment) {
    return segment.hasFrom_ && segment.hasTo_;
  }
  static void extend(const GMP::SegmentC& segment, GMP::EnvelopeC& envelope) {
    segment.extend(envelope);
  }
  static bool hasHeights(const Held& segment);
  /// An arc that was only given its ends has none, and is straight.
  static bool hasMidPoint(const GMP::CircularArcC& arc);
  static void write(ByteWriter& writer, const Held& segment, const GMP::VertexC* lastEnd,
                    bool heights);
  /// Adds the next segment to a path. The reader has failed when the bytes are none. Raises
  /// std::bad_alloc.
  static void read(ByteReader& reader, bool heights, Segments& segments);
};

void write(ByteWriter& writer, const GMP::VertexC& vertex, bool heights);
GMP::VertexC readVertex(ByteReader& reader, bool heights);
inline constexpr std::size_t vertexSize(bool heights) {
  return heights ? 28 : 20;
}

/// The points of a group and those between the ends of a curve.
GMP::ResultT addPoints(std::vector<GMP::VertexC>& to, std::span<const GMP::Point3DC> points);
GMP::ResultT removePoints(std::vector<GMP::VertexC>& from, std::uint32_t index,
                          std::uint32_t count);

/// Runs what may need memory and gives its result.
template <class Action>
GMP::ResultT guarded(Action action) {
  try {
    return action();
  } catch (const std::bad_alloc&) {
    return GMP::OutOfMemory;
  } catch (const std::exception&) {
    return GMP::Failed;
  }
}

/// A counted object that is there: `new` gives null when there is no memory.
template <class T>
GMP::RefCountPtrC<T> counted(T* object) {
  if (!object) {
    throw std::bad_alloc();
  }
  return object;
}

}  // namespace surveyjob::geometry
