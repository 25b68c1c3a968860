// From the live geometry of a feature to its stored form, and to its place on the map.
#include <algorithm>
#include <cstdlib>
#include <limits>
#include <memory>
#include <utility>

#include "storage_library/features/feature_geometry.h"

namespace surveyjob::storage {

namespace {

/// Holds the flushes of X24 back: the end of the call has one for all.
class WithoutFlush {
public:
  // The level is read before the body sets it to 0, and the destructor puts it back on every way
  // out, early returns included. A second guard on the same file finds 0 and restores 0, so the
  // outermost one brings the old level back.
  explicit WithoutFlush(GMP::DataFileC& file) : file_(file), level_(file.GetSecurityLevel()) {
    (void)file_.SetSecurityLevel(0);
  }
  ~WithoutFlush() { (void)file_.SetSecurityLevel(level_); }
  // A copy would put the level back at its own end, while the first guard still counts on 0.
  WithoutFlush(const WithoutFlush&) = delete;
  WithoutFlush& operator=(const WithoutFlush&) = delete;

private:
  GMP::DataFileC& file_;
  const std::uint32_t level_;
};

/// What a geometry takes in a stream; below 0 when it cannot tell.
std::int64_t sizeInStream(const GMP::GeometryC& geometry, const SegmentLists& lists,
                          const GeometryParts& parts) {
  // Example: a geometry of 100 bytes with one list of 40 gives 100 + 40 + 1 = 141. Without lists
  // the loop does not run, and a negative size goes back as it is, still below 0 for the callers.
  std::int64_t size = geometry.GetStreamSize();
  for (std::size_t i = 0; i < lists.size(); ++i) {
    // `lists` and `parts.segments` share their index. An empty manager means that the segments
    // themselves go into the stream.
    const GeometryParts::Manager& manager = parts.segments[i];
    const std::int32_t list =
        manager ? manager->GetStreamSize() : lists[i]->GetStreamSizeForSegments();
    if (size < 0 || list < 0) {
      return -1;
    }
    // The extra byte is the flag that save() writes ahead of each list.
    size += list + 1;
  }
  return size;
}

// Writes the geometry, then a flag and its content for each list, in the order that sizeInStream()
// counts. The two must change together, since the callers make the buffer with exactly the size
// counted there. The first failure ends the writing and is the result.
GMP::ResultT save(const GMP::GeometryC& geometry, const SegmentLists& lists,
                  const GeometryParts& parts, GMP::StreamC& stream) {
  GMP::ResultT result = geometry.Save(stream);
  for (std::size_t i = 0; result >= 0 && i < lists.size(); ++i) {
    const GeometryParts::Manager& manager = parts.segments[i];
    const std::uint8_t isInParts = manager ? 1 : 0;
    result = stream.Write(&isInParts, 1);
    if (result >= 0) {
      result = manager ? manager->Save(stream) : lists[i]->SaveSegments(stream);
    }
  }
  return result;
}

/// The model itself then names the new content, as the record will.
Status storeTerrain(Job& job, GMP::TerrainModelC& model, GeometryParts& parts) {
  // A counted reference, so that the model is still there if the failure step runs after the
  // caller has let it go.
  const GMP::RefCountPtrC<GMP::TerrainModelC> shared = &model;
  // Set up before the store, with a copy from before it, so that a store that fails halfway is
  // undone in the live model as well.
  job.onFailure([shared, before = model] { *shared = before; });
  const Status status = statusOf(model.Store(job.geometry()));
  if (status == Status::ok) {
    // A copy of its own: what the parts name stays the same when the live model is changed or set
    // back.
    parts.terrain = made(new GMP::TerrainModelC(model));
  }
  return status;
}

GMP::QuadTreeObjectC::TypeT typeOnMap(GMP::GeometryBaseC::TypeT type) {
  return forClassOf(type, []<class Geometry>() {
    using enum GMP::QuadTreeObjectC::TypeT;
    // A line may be Polyline2DC or a class derived from it; the others must match exactly.
    // Whatever fits none of them ends as Undefined.
    return std::is_same_v<Geometry, GMP::Point3DC>         ? Point
           : std::is_same_v<Geometry, GMP::MultipointC>    ? Multipoint
           : std::is_base_of_v<GMP::Polyline2DC, Geometry> ? Line
           : std::is_same_v<Geometry, GMP::Area2DC>        ? Area
                                                           : Undefined;
  });
}

}  // namespace

// Collects the geometry's own segments first and the vertical alignment after them, and this order
// decides which entry of GeometryParts::segments belongs to which list. The entries are plain
// pointers, so the geometry must outlive this object.
SegmentLists::SegmentLists(const GMP::GeometryBaseC& geometry) {
  auto& own = const_cast<GMP::GeometryBaseC&>(geometry);
  forClassOf(geometry.GetGeometryType(), [&]<class Geometry>() {
    if constexpr (std::is_base_of_v<GMP::SegmentCollectionC, Geometry>) {
      lists_[size_++] = &static_cast<Geometry&>(own);
    }
    if constexpr (std::is_same_v<Geometry, GMP::Polyline3DC>) {
      // Held in a member because the list below is only a plain pointer into it.
      alignment_ = static_cast<Geometry&>(own).GetVerticalAlignment();
      lists_[size_++] = alignment_.get();
    }
  });
}

// Writes everything in place, as the parts passed on are empty. The cast to a reference throws
// std::bad_cast for an object that is no GMP::GeometryC; a failed save gives an empty vector.
std::vector<std::byte> bytesOf(const GMP::GeometryBaseC& geometry) {
  const auto& object = dynamic_cast<const GMP::GeometryC&>(geometry);
  const SegmentLists lists(geometry);
  // A size of -1 would turn into the largest std::size_t in the vector's length, so it is raised
  // to 0.
  const std::int64_t size = std::max<std::int64_t>(0, sizeInStream(object, lists, {}));
  std::vector<std::byte> bytes(static_cast<std::size_t>(size));
  GMP::StreamC stream(bytes.data(), static_cast<std::uint32_t>(size));
  (void)stream.Clear();
  return save(object, lists, {}, stream) >= 0 ? bytes : std::vector<std::byte>();
}

// Takes the parts out of the geometry file. The caller hears of no failure: when the file cannot
// be opened, the parts simply stay.
void GeometryParts::remove(Job& job) const {
  if (job.open(geometryFile) != Status::ok) {
    return;
  }
  const WithoutFlush atOnce(*job.geometry());
  for (const Manager& manager : segments) {
    if (manager) {
      (void)manager->RemoveAllParts();
    }
  }
  if (terrain) {
    (void)terrain->Delete();
  }
}

// The step takes a copy of the parts, since this object may be gone when it runs. The job is held
// by reference. Without any part in the file there is nothing to queue.
void GeometryParts::removeAfterwards(Job& job) const {
  if (segments[0] || segments[1] || terrain) {
    job.afterwards([&job, parts = *this] { parts.remove(job); });
  }
}

// Only the managers of segments get the number; the terrain is passed over.
void GeometryParts::setFeature(std::uint32_t number) const {
  for (const Manager& manager : segments) {
    if (manager) {
      manager->SetID(number);
    }
  }
}

// A null geometry is allowed, because the cast of a null pointer gives null. Tree and rectangle
// are set only for a geometry with a reference system and an envelope that is not empty.
MapPlace::MapPlace(const GMP::GeometryBaseC* geometry, std::uint32_t feature) {
  const auto* object = dynamic_cast<const GMP::GeometryC*>(geometry);
  const auto reference = object ? object->GetSpatialReference() : nullptr;
  GMP::EnvelopeC envelope;
  // The order counts: a reference can only come from an object, so once the first test has passed,
  // `object` may be used.
  if (!reference || object->GetEnvelope(envelope) < 0 || envelope.IsEmpty()) {
    return;
  }
  tree = KV7_CrsQuadTree(reference->GetSystemKind(), reference->GetDatumKind());
  rectangle.SetEnvelope(envelope);
  rectangle.SetObjectID(feature);
  rectangle.SetType(typeOnMap(object->GetGeometryType()));
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

// Decides whether the content fits in the record's stream or goes to the geometry file, and then
// writes the stream. `parts` is changed only after all of it has been written to the file.
Status KV7_StoreFeatureParts(Job& job, const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry,
                             bool mayBePoint, GeometryParts& parts, Part& stream) {
  if (!geometry) {
    return KV7_WriteGeometryStream(geometry, parts, stream);
  }
  const auto* object = dynamic_cast<const GMP::GeometryC*>(geometry.get());
  if (!object || (object->GetGeometryType() == GMP::GeometryBaseC::Point && !mayBePoint)) {
    return Status::invalidData;
  }
  auto* terrain = dynamic_cast<GMP::TerrainModelC*>(geometry.get());
  const SegmentLists lists(*geometry);
  // Measured with empty parts, as if all segments stayed in the stream.
  const std::int64_t size = sizeInStream(*object, lists, {});
  if (size < 0) {
    return Status::invalidData;
  }
  // A terrain goes to the file whatever its size. Otherwise the limit itself is already too much,
  // and then all lists move, not just the longer one.
  if (terrain || (lists.size() > 0 && size >= GMP::DataFileC::GetMaxObjectSize())) {
    Status status = job.open(geometryFile);
    if (status != Status::ok) {
      return status;
    }
    const WithoutFlush together(*job.geometry());
    job.hasNewGeometry = true;
    // When any later step fails, whatever was written of it goes again, unless the record that
    // names it may still be there.
    const auto written = std::make_shared<GeometryParts>();
    // Registered before the first write. It shares `written` with the steps below, so it finds
    // whatever they have put there by then, even after this call has returned.
    job.onFailure([&job, written] {
      if (!job.isInDoubt(featureFile)) {
        written->remove(job);
      }
    });
    if (terrain) {
      status = storeTerrain(job, *terrain, *written);
    }
    for (std::size_t i = 0; status == Status::ok && i < lists.size(); ++i) {
      // A reference into `written`: the manager is listed there before its segments are saved, so
      // that a save that stops halfway can be removed too.
      GeometryParts::Manager& manager = written->segments[i];
      manager = made(new GMP::SegmentsPartManagerKV7C);
      (void)manager->SetDataFile(job.geometry());
      status = statusOf(lists[i]->SaveSegments(*manager));
      if (status == Status::invalidData) {  // the segments have told their size, so they are sound
        status = Status::diskFull;
      }
    }
    if (status != Status::ok) {
      return status;
    }
    parts = *written;
  }
  return KV7_WriteGeometryStream(geometry, parts, stream);
}

// Builds the new block completely before touching `stream`, which keeps its old content on every
// failure. Without a geometry the stream becomes empty, with null data and size 0.
Status KV7_WriteGeometryStream(const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry,
                               const GeometryParts& parts, Part& stream) {
  std::int64_t size = 0;
  void* bytes = nullptr;
  if (geometry) {
    const auto* object = dynamic_cast<const GMP::GeometryC*>(geometry.get());
    if (!object) {
      return Status::invalidData;
    }
    const SegmentLists lists(*geometry);
    size = sizeInStream(*object, lists, parts);
    if (size < 0) {
      return Status::invalidData;
    }
    // Room for two flags in every case. A geometry of 50 bytes without lists takes 52; with one
    // list of 30 it takes 50 + 31 + 1 = 82.
    size += 2 - static_cast<std::int64_t>(lists.size());  // the flags that it does not have
    // 65535 still passes; one more would be cut off in the 16 bits of `stream.size`.
    if (size > std::numeric_limits<std::uint16_t>::max()) {
      // The engine's answer to a part that no record can hold.
      return static_cast<Status>(surveyjob::engine::Status::badFieldLength);
    }
    bytes = std::malloc(static_cast<std::size_t>(size));
    if (!bytes) {
      return Status::noMemory;
    }
    GMP::StreamC target(bytes, static_cast<std::uint32_t>(size));
    (void)target.Clear();
    if (const GMP::ResultT result = save(*object, lists, parts, target); result < 0) {
      std::free(bytes);
      return statusOf(result);
    }
  }
  // The stream takes over the new block and the old one is released, so both must come from
  // malloc.
  std::free(std::exchange(stream.data, bytes));
  stream.size = static_cast<std::uint16_t>(size);
  return Status::ok;
}
