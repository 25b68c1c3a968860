// Names the parts of the object file that hold the segments of one geometry. Stored form:
//
//   u8 version, 1;  u24 the low bytes of the checksum of what follows
//   u32 first part, u32 stamp, u32 bytes in all
#include <surveyjob/geometry.h>

#include "geometry/access.h"
#include "geometry/checksum.h"
#include "geometry/parts.h"

namespace GMP {

using surveyjob::geometry::Access;
using surveyjob::geometry::guarded;
using surveyjob::platform::ByteReader;
using surveyjob::platform::ByteWriter;

namespace {

constexpr std::uint32_t version = 1;
// The head and three numbers, 4 bytes each.
constexpr std::uint32_t streamSize = 16;

std::uint32_t headOf(std::span<const std::byte> stored) {
  // Needs at least 16 bytes. The sum covers the 12 behind the head; the shift drops its top byte
  // and makes room for the version. A sum of 0x12345678 gives 0x34567801.
  return version | surveyjob::geometry::checksum(stored.subspan(4, streamSize - 4)) << 8;
}

}  // namespace

SegmentsPartManagerC::SegmentsPartManagerC() = default;
SegmentsPartManagerC::~SegmentsPartManagerC() = default;

void SegmentsPartManagerC::SetID(std::uint32_t id) {
  id_ = id;
}

std::uint32_t SegmentsPartManagerC::GetID() const {
  return id_;
}

RefCountPtrC<DataFileC> SegmentsPartManagerC::GetDataFile() const {
  return file_;
}

ResultT SegmentsPartManagerC::SetDataFile(DataFileC* file) {
  file_ = file;
  return 0;
}

ResultT SegmentsPartManagerC::RemoveAllParts() {
  return guarded([&] { return surveyjob::geometry::removeParts(file_.get(), parts_); });
}

std::int32_t SegmentsPartManagerC::GetStreamSize() const {
  return streamSize;
}

ResultT SegmentsPartManagerC::Save(StreamC& stream) const {
  const std::span<std::byte> place = Access::left(stream);
  if (place.size() < streamSize) {
    return Failed;
  }
  ByteWriter writer(place.data());
  // Holds the place of the head, which can only be computed once the numbers behind it are
  // written.
  writer.put<std::uint32_t>(0);
  writer.put<std::uint32_t>(parts_.first);
  writer.put<std::uint32_t>(parts_.stamp);
  writer.put<std::uint32_t>(parts_.size);
  // A second writer at the start replaces the 0; the sum does not cover these bytes, so it stays
  // valid.
  ByteWriter(place.data()).put<std::uint32_t>(headOf(place));
  Access::skip(stream, streamSize);
  return 0;
}

ResultT SegmentsPartManagerC::Load(StreamC& stream) {
  const std::span<const std::byte> place = Access::left(stream);
  if (place.size() < streamSize) {
    return Failed;
  }
  ByteReader reader(place);
  // Checks version and sum in one comparison. On failure the old parts and the position in the
  // stream remain.
  if (reader.take<std::uint32_t>() != headOf(place)) {
    return Failed;
  }
  parts_.first = reader.take<std::uint32_t>();
  parts_.stamp = reader.take<std::uint32_t>();
  parts_.size = reader.take<std::uint32_t>();
  Access::skip(stream, streamSize);
  return 0;
}

// ---- The segments that take this way

ResultT SegmentCollectionC::SaveSegments(SegmentsPartManagerC& manager) const {
  const std::int32_t size = GetStreamSizeForSegments();
  // A first part of 0 means that nothing is stored. A manager that already names parts is refused,
  // so these are not lost from sight.
  if (size < 0 || Access::parts(manager).first != 0) {
    return Failed;
  }
  return guarded([&] {
    // The whole stream is built in memory first, so if that fails nothing has been stored.
    std::vector<std::byte> content(static_cast<std::size_t>(size));
    StreamC stream(content.data(), static_cast<std::uint32_t>(size));
    const ResultT result = SaveSegments(stream);
    return result < 0 ? result
                      : surveyjob::geometry::storeParts(manager.GetDataFile().get(), content,
                                                        Access::parts(manager));
  });
}

ResultT SegmentCollectionC::SetSegmentsPartManager(SegmentsPartManagerC* manager) {
  // Nothing to load is a success, and segments that are already here are not replaced.
  if (!manager || Access::parts(*manager).first == 0 || GetSegmentCount() > 0) {
    return 0;
  }
  return guarded([&] {
    std::vector<std::byte> content;
    const ResultT result = surveyjob::geometry::loadParts(manager->GetDataFile().get(),
                                                          Access::parts(*manager), content);
    if (result < 0) {
      return result;
    }
    StreamC stream(content.data(), static_cast<std::uint32_t>(content.size()));
    // Version and checksum are checked there, and only then do the segments appear here. The
    // manager is not kept afterwards.
    return LoadSegments(stream);
  });
}

}  // namespace GMP
