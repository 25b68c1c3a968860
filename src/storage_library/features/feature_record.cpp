// The feature record: a plain part whose variable-length part is its own, and a geometry that
// copies share.
#include <surveyjob/records.h>

#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "storage_library/features/feature_functions.h"
#include "storage_library/schema/key_text.h"

using surveyjob::storage::storedType;

// One geographic system shared by all feature data, made by the first constructor that runs. If
// there is no memory for it, it stays null and the next constructor tries again.
GMP::RefCountPtrC<GMP::SpatialReferenceC> FeatureDataC::m_spGC;

namespace {

// A copy from malloc; null when there is nothing to copy, or no memory.
void* duplicate(const void* bytes, std::uint16_t size) {
  // The memory has to be from malloc, because whoever owns the block releases it with std::free.
  void* copy = bytes && size > 0 ? std::malloc(size) : nullptr;
  if (copy) {
    std::memcpy(copy, bytes, size);
  }
  return copy;
}

// The source may hold the very block that is replaced, so it is copied first.
void replace(void*& block, std::uint16_t& size, const void* bytes, std::uint16_t count) {
  void* copy = duplicate(bytes, count);
  std::free(std::exchange(block, copy));
  // When the copy fails, the size becomes 0 together with the null block, so a size never promises
  // bytes that are not there.
  size = copy ? count : 0;
}

}  // namespace

FeatureDataC::FeatureDataC() {
  if (!m_spGC) {
    m_spGC = new GMP::GeographicCoordinateSystemC;
  }
}

// The delegated constructor runs first, because the assignment frees the stream that it replaces
// and needs a valid member for that.
FeatureDataC::FeatureDataC(const FeatureDataC& other) : FeatureDataC() {
  *this = other;
}

FeatureDataC& FeatureDataC::operator=(const FeatureDataC& other) {
  if (this != &other) {
    // The stream is duplicated, since each object frees its own. The geometry and the part
    // managers are shared instead: a change made through one copy shows in the other.
    replace(stream, streamSize, other.stream, other.streamSize);
    dataFile = other.dataFile;
    geometry = other.geometry;
    segments = other.segments;
    verticalAlignment = other.verticalAlignment;
    std::memcpy(projectName, other.projectName, sizeof projectName);
    std::memcpy(directory, other.directory, sizeof directory);
  }
  return *this;
}

FeatureDataC::~FeatureDataC() {
  std::free(stream);
}

// Without memory data_ is null and no exception is thrown, so the methods below test it before
// they use it.
KV7_FEATURE::KV7_FEATURE() : data_(new(std::nothrow) FeatureDataC) {}

KV7_FEATURE::KV7_FEATURE(const KV7_FEATURE& other) : KV7_FEATURE() {
  if (data_) {
    *this = other;
  }
}

KV7_FEATURE::~KV7_FEATURE() {
  delete data_;
}

KV7_FEATURE& KV7_FEATURE::operator=(const KV7_FEATURE& other) {
  // The plain part goes through the other assignment, which gives this feature its own blob. The
  // geometry data follows only if both sides have any.
  if (this != &other) {
    *this = static_cast<const KV7_FEATUREDATA&>(other);
    if (data_ && other.data_) {
      *data_ = *other.data_;
    }
  }
  return *this;
}

KV7_FEATURE& KV7_FEATURE::operator=(const KV7_FEATUREDATA& other) {
  KV7_FEATUREDATA& plain = *this;
  if (&plain != &other) {
    void* block = blob;
    std::uint16_t size = blobSize;
    // The plain assignment below overwrites every member, the blob pointer included. So the
    // duplicate is made and the old block freed beforehand, and pointer and size are put back
    // afterwards; otherwise two features would own one block.
    replace(block, size, other.blob, other.blobSize);
    plain = other;
    blob = block;
    blobSize = size;
  }
  return *this;
}

short KV7_FEATURE::SetGeometry(const GMP::GeometryBaseC* geometry) {
  if (!data_) {
    return KV7_INVALID_DATA;
  }
  if (geometry) {
    const int type = geometry->GetGeometryType();
    // forClassOf picks void for a type that no feature can have. Null skips this test and takes
    // the geometry away.
    if (!surveyjob::storage::forClassOf(
            type, []<class Geometry>() { return !std::is_void_v<Geometry>; })) {
      return type == surveyjob::storage::notOfferedType ? KV7_NOT_OFFERED : KV7_INVALID_DATA;
    }
  }
  // The caller's object is shared, not copied, so changes that are made to it later are seen here
  // too.
  data_->geometry = const_cast<GMP::GeometryBaseC*>(geometry);
  return KV7_OK;
}

GMP::GeometryBaseC::TypeT KV7_FEATURE::GetGeometryType() const {
  // A live geometry goes before the stream. Without one, the type is taken from the stream's first
  // bytes and nothing is loaded.
  if (data_ && data_->geometry) {
    return data_->geometry->GetGeometryType();
  }
  std::int16_t type = 0;
  if (!data_ || !storedType({data_->streamSize, data_->stream}, type)) {
    return GMP::GeometryBaseC::Unknown;
  }
  return static_cast<GMP::GeometryBaseC::TypeT>(type);
}

std::int32_t KV7_FEATURE::GetClosestGeometryPart() const {
  return -1;
}

namespace surveyjob::storage {

void giveTo(Job& job, StoredRecord& record, KV7_FEATURE& feature) {
  KV7_FEATUREDATA& plain = feature;
  std::free(plain.blob);  // as an assignment does: no two features share one
  record.giveTo(&plain);
  FeatureDataC* data = feature.GetData();
  // Without room for geometry data the plain part is still delivered, and the stream stays with
  // the record.
  if (!data) {
    return;
  }
  Part& geometry = record.as<FeatureRecord>().geometry;
  // The inner exchange takes the block from the record, so that it has one owner; the outer one
  // puts it in place and hands the former stream to free.
  std::free(std::exchange(data->stream, std::exchange(geometry.data, nullptr)));
  data->streamSize = std::exchange(geometry.size, 0);
  data->dataFile = job.geometry();
  data->geometry = nullptr;  // made anew from the stream when it is asked for
  data->segments = nullptr;
  data->verticalAlignment = nullptr;
  // GetDatabaseID finds the job again by directory and project name, which is needed only while
  // there is a stream to make a geometry from.
  if (data->stream) {
    copyText(data->directory, job.directory.c_str(), job.directory.size());
    copyText(data->projectName, job.project.name, sizeof job.project.name);
  }
}

}  // namespace surveyjob::storage
