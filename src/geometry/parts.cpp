// Stores, loads and removes chains of objects. They are written from the last one to the first, so
// that each can name the next, and removed in the same order, so that an interrupted removal can
// be repeated.
#include "geometry/parts.h"

#include <algorithm>
#include <new>
#include <random>

#include "geometry/object_file.h"
#include "platform/bytes.h"

namespace surveyjob::geometry {

using platform::ByteReader;
using platform::ByteWriter;

namespace {

constexpr std::size_t headSize = 8;

std::uint32_t newStamp() {
  std::random_device random;
  return static_cast<std::uint32_t>(random()) | 1;
}

// Reads one part and names the next one. False: it is gone.
bool readPart(GMP::DataFileC& file, const StoredParts& parts, std::uint32_t& id,
              std::vector<std::byte>& slice) {
  GMP::DataObjectC object;
  const GMP::ResultT result = file.GetObjectByID(id, object);
  if (result == GMP::OutOfMemory) {
    throw std::bad_alloc();
  }
  if (result < 0 || object.GetSize() <= headSize) {
    return false;
  }
  slice.resize(object.GetSize());
  if (object.Read(slice.data(), object.GetSize()) < 0) {
    return false;
  }
  ByteReader reader(slice);
  const bool ours = reader.take<std::uint32_t>() == parts.stamp;
  id = reader.take<std::uint32_t>();
  slice.erase(slice.begin(), slice.begin() + headSize);
  return ours;
}

GMP::ResultT removeObjects(GMP::DataFileC& file, std::span<const std::uint32_t> lastFirst) {
  GMP::ResultT result = 0;
  for (const std::uint32_t id : lastFirst) {
    GMP::DataObjectC object;
    if (file.GetObjectByID(id, object) >= 0) {
      result = std::min(result, object.Delete());
    }
  }
  return result;
}

}  // namespace

GMP::ResultT storeParts(GMP::DataFileC* file, std::span<const std::byte> content,
                        StoredParts& parts) {
  if (!file || content.empty() || content.size() > std::numeric_limits<std::uint32_t>::max()) {
    return GMP::Failed;
  }
  const std::size_t sliceSize = GMP::DataFileC::GetMaxObjectSize() - headSize;
  const std::size_t count = (content.size() + sliceSize - 1) / sliceSize;
  const std::uint32_t stamp = newStamp();
  std::vector<std::uint32_t> stored;
  std::vector<std::byte> part;
  stored.reserve(count);
  part.reserve(headSize + sliceSize);
  ObjectFile::OneFlush oneFlush(ObjectFile::of(*file));
  GMP::ResultT result = 0;
  for (std::size_t i = count; i-- > 0 && result >= 0;) {
    const auto slice =
        content.subspan(i * sliceSize, std::min(sliceSize, content.size() - i * sliceSize));
    part.resize(headSize + slice.size());
    ByteWriter writer(part.data());
    writer.put<std::uint32_t>(stamp);
    writer.put<std::uint32_t>(stored.empty() ? 0 : stored.back());
    writer.putBytes(slice.data(), slice.size());
    GMP::DataObjectC object;
    result = object.SetDataFile(file);
    if (result >= 0) {
      result = object.Write(part.data(), static_cast<std::uint32_t>(part.size()));
    }
    if (result >= 0) {
      result = object.Store();
    }
    if (result >= 0) {
      stored.push_back(object.GetID());
    }
  }
  if (result >= 0) {
    result = oneFlush.end();
  }
  if (result < 0) {
    removeObjects(*file, stored);
    return result;
  }
  parts = {stored.back(), stamp, static_cast<std::uint32_t>(content.size())};
  return 0;
}

GMP::ResultT loadParts(GMP::DataFileC* file, const StoredParts& parts,
                       std::vector<std::byte>& content) {
  std::vector<std::byte> loaded, slice;
  for (std::uint32_t id = parts.first; id != 0;) {
    if (!file || !readPart(*file, parts, id, slice) || slice.size() > parts.size - loaded.size()) {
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
  std::vector<std::byte> slice;
  std::size_t size = 0;
  for (std::uint32_t id = parts.first; id != 0 && size < parts.size;) {
    const std::uint32_t part = id;
    if (!readPart(*file, parts, id, slice)) {
      break;
    }
    size += slice.size();
    found.push_back(part);
  }
  std::ranges::reverse(found);
  ObjectFile::OneFlush oneFlush(ObjectFile::of(*file));
  GMP::ResultT result = removeObjects(*file, found);
  result = std::min(result, oneFlush.end());
  if (result >= 0) {
    parts = {};
  }
  return result;
}

}  // namespace surveyjob::geometry
