// Stores, loads and removes chains of objects. They are written from the last one to the first, so
// that each can name the next, and removed in the same order, so that an interrupted removal can
// be repeated.
#include "geometry/parts.h"

#include <algorithm>
#include <random>

#include "geometry/access.h"
#include "geometry/object_file.h"
#include "platform/bytes.h"

namespace surveyjob::geometry {

using platform::ByteReader;
using platform::ByteWriter;

namespace {

constexpr std::size_t headSize = 8;
constexpr std::size_t sliceSize = ObjectFile::maxObjectSize - headSize;

std::uint32_t newStamp() {
  std::random_device random;
  return static_cast<std::uint32_t>(random()) | 1;
}

// The slice in one part, which stays until the next call, and in `id` the part behind it. Empty: it
// is gone. All slices but the last are full, so that a circle in a damaged file has an end.
std::span<const std::byte> readPart(GMP::DataFileC& file, const StoredParts& parts,
                                    std::size_t offset, std::uint32_t& id) {
  std::span<const std::byte> content;
  if (ObjectFile::of(file).read(id, content) != 0 ||
      content.size() != headSize + std::min(parts.size - offset, sliceSize)) {
    return {};
  }
  ByteReader reader(content);
  const bool isOurs = reader.take<std::uint32_t>() == parts.stamp;
  id = reader.take<std::uint32_t>();
  return isOurs ? content.subspan(headSize) : std::span<const std::byte>();
}

}  // namespace

GMP::ResultT storeParts(GMP::DataFileC* file, std::span<const std::byte> content,
                        StoredParts& parts) {
  if (!file || content.empty() || content.size() > std::numeric_limits<std::uint32_t>::max()) {
    return GMP::Failed;
  }
  ObjectFile& objects = ObjectFile::of(*file);
  StoredParts stored{0, newStamp(), static_cast<std::uint32_t>(content.size())};
  std::array<std::byte, ObjectFile::maxObjectSize> part;
  objects.begin();
  const GMP::ResultT result = guarded([&] {
    while (!content.empty()) {
      const auto slice = content.last((content.size() - 1) % sliceSize + 1);
      content = content.first(content.size() - slice.size());
      ByteWriter writer(part.data());
      writer.put<std::uint32_t>(stored.stamp);
      writer.put<std::uint32_t>(stored.first);
      writer.putBytes(slice.data(), slice.size());
      if (objects.add(std::span(part).first(writer.size()), stored.first) != 0) {
        return GMP::Failed;
      }
    }
    return objects.finish();
  });
  if (result != 0) {
    objects.takeBack();
    return result;
  }
  parts = stored;
  return 0;
}

GMP::ResultT loadParts(GMP::DataFileC* file, const StoredParts& parts,
                       std::vector<std::byte>& content) {
  if (!file) {
    return GMP::Failed;
  }
  std::vector<std::byte> loaded;
  for (std::uint32_t id = parts.first; id != 0;) {
    const auto slice = readPart(*file, parts, loaded.size(), id);
    if (slice.empty()) {
      return GMP::Failed;
    }
    loaded.insert(loaded.end(), slice.begin(), slice.end());
  }
  if (loaded.size() != parts.size) {
    return GMP::Failed;
  }
  content = std::move(loaded);
  return 0;
}

GMP::ResultT removeParts(GMP::DataFileC* file, StoredParts& parts) {
  if (parts.first == 0) {
    return 0;
  }
  if (!file || !ObjectFile::of(*file).isOpen()) {
    return GMP::Failed;
  }
  std::vector<std::uint32_t> found;
  std::size_t size = 0;
  for (std::uint32_t id = parts.first; id != 0;) {
    const std::uint32_t part = id;
    const auto slice = readPart(*file, parts, size, id);
    if (slice.empty()) {
      break;
    }
    size += slice.size();
    found.push_back(part);
  }
  std::ranges::reverse(found);
  GMP::ResultT result = ObjectFile::of(*file).giveBack(found);
  if (result == 0) {
    result = ObjectFile::of(*file).finish();
  }
  if (result == 0) {
    parts = {};
  }
  return result;
}

}  // namespace surveyjob::geometry
