// How the geometry of a feature is stored. Its record has a stream:
//
//   the geometry, as GMP::PersistStreamC has it
//   lines and areas    u8 1: a part manager, or 0: the segments
//   3D lines besides   the same for the vertical alignment
//   u8 0 for each of these two that is not there
//
// A line or area whose stream would reach GMP::DataFileC::GetMaxObjectSize() has its segments in
// parts of X24, which the part managers name. The content of a terrain model is always there.
//
// On the map a feature is a rectangle with its record number.
#pragma once

#include <surveyjob/geometry.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <new>
#include <type_traits>
#include <vector>

#include "storage_library/jobs/job.h"
#include "storage_library/jobs/spatial_index.h"
#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

/// Objects of the geometry library are null when there is no memory for them.
template <class Object>
Object* made(Object* object) {
  if (!object) {
    throw std::bad_alloc();
  }
  return object;
}

inline Status statusOf(GMP::ResultT result) {
  return result >= 0                  ? Status::ok
         : result == GMP::OutOfMemory ? Status::noMemory
                                      : Status::invalidData;
}

inline constexpr int notOfferedType = 7;

/// Calls `[&]<class Geometry>() { ... }` for the class that a type of geometry has; for void when
/// no feature can have it.
template <class Action>
auto forClassOf(int type, Action action) {
  switch (type) {
    case GMP::GeometryBaseC::Point:
      return action.template operator()<GMP::Point3DC>();
    case GMP::GeometryBaseC::Multipoint:
      return action.template operator()<GMP::MultipointC>();
    case GMP::GeometryBaseC::Polyline2D:
      return action.template operator()<GMP::Polyline2DC>();
    case GMP::GeometryBaseC::Polyline3D:
      return action.template operator()<GMP::Polyline3DC>();
    case GMP::GeometryBaseC::Area2D:
      return action.template operator()<GMP::Area2DC>();
    case GMP::GeometryBaseC::TerrainModel:
      return action.template operator()<GMP::TerrainModelC>();
    default:
      return action.template operator()<void>();
  }
}

/// What a geometry has in X24.
struct GeometryParts {
  using Manager = GMP::RefCountPtrC<GMP::SegmentsPartManagerKV7C>;

  std::array<Manager, 2> segments;  // those of the geometry, and of its vertical alignment
  GMP::RefCountPtrC<GMP::TerrainModelC> terrain;

  /// What cannot be removed stays as unused room. A power cut may do the same, so the disk is not
  /// waited for.
  void remove(Job& job) const;
  /// When nothing can bring back the record that names them.
  void removeAfterwards(Job& job) const;
  void setFeature(std::uint32_t number) const;
};

/// The stream of a geometry that is on its way into a record.
struct Stream : Part {
  ~Stream() { std::free(data); }
};

/// The lists of segments that a stream has behind their geometry: none, or those of a line or an
/// area, and of a 3D line's vertical alignment.
class SegmentLists {
public:
  explicit SegmentLists(const GMP::GeometryBaseC& geometry);
  std::size_t size() const { return size_; }
  GMP::SegmentCollectionC* operator[](std::size_t index) const { return lists_[index]; }

private:
  GMP::RefCountPtrC<GMP::Polyline2DC> alignment_;
  std::array<GMP::SegmentCollectionC*, 2> lists_ = {};
  std::size_t size_ = 0;
};

/// A geometry as it was stored, in the job's coordinate systems. Also when it cannot be read,
/// `parts` has what could be learnt of them.
struct StoredGeometry {
  GMP::RefCountPtrC<GMP::GeometryBaseC> geometry;
  GeometryParts parts;

  /// noMoreRecords: there is none; notOffered: of a type that features do not have; invalidData;
  /// noFile: X24, which it needs, is missing, or was not given.
  Status read(Job& job, std::uint32_t feature, const Part& stream, GMP::DataFileC* dataFile);
  /// Of a record that was fetched with its parts.
  Status read(Job& job, StoredRecord& record);
};

/// All that a geometry has in streams, whatever its size, to compare it with others. Empty when it
/// can't be written.
std::vector<std::byte> bytesOf(const GMP::GeometryBaseC& geometry);

/// The type of a stored geometry; false when the stream is too short to tell.
bool storedType(const Part& stream, std::int16_t& type);

/// A feature on the map.
struct MapPlace {
  int tree = noTree;
  GMP::QuadTreeRectC rectangle;

  MapPlace() = default;
  /// Null, and geometries without a place, are in no tree.
  MapPlace(const GMP::GeometryBaseC* geometry, std::uint32_t feature);
};

/// Gives every feature to the map when that is built anew.
Status giveFeatures(Job& job, const SpatialSink& sink);

}  // namespace surveyjob::storage

/// Stores what belongs into X24, and makes the stream. When the call fails, X24 loses it again.
/// Only a feature that had a geometry before may become a point.
surveyjob::storage::Status KV7_StoreFeatureParts(
    surveyjob::storage::Job& job, const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry,
    bool mayBePoint, surveyjob::storage::GeometryParts& parts, surveyjob::storage::Part& stream);

/// Replaces a stream, whose memory is from malloc. Without a geometry it becomes empty; with a part
/// manager the segments are left out. A stream has at most 65,535 bytes: for more the answer is the
/// engine's badFieldLength, as for every part that no record can hold.
surveyjob::storage::Status KV7_WriteGeometryStream(
    const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry,
    const surveyjob::storage::GeometryParts& parts, surveyjob::storage::Part& stream);
