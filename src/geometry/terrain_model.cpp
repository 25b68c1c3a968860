// Terrain models: triangles over shared points, kept in the object file. The stored content:
//
//   u32 points, u32 triangles; the points as vertices with heights; 3 x u32 corners each
#include <surveyjob/geometry.h>

#include <algorithm>

#include "geometry/access.h"
#include "geometry/parts.h"

namespace GMP {

using surveyjob::geometry::guarded;
using surveyjob::geometry::readVertex;
using surveyjob::geometry::StoredParts;
using surveyjob::geometry::vertexSize;
using surveyjob::platform::ByteReader;
using surveyjob::platform::ByteWriter;

// Models hold this through a pointer to const, so copies of a model can share one content. A
// change makes a new object instead of writing into the shared one.
struct TerrainModelC::ContentT {
  std::vector<VertexC> points;
  std::vector<std::array<std::uint32_t, 3>> corners;

  // Corners count from 0, so with 4 points the indices 0 to 3 are sound and 4 is not. A content
  // without triangles is sound.
  bool isSound() const {
    return std::ranges::all_of(corners, [&](const auto& triangle) {
      return std::ranges::all_of(triangle, [&](auto corner) { return corner < points.size(); });
    });
  }

  std::vector<std::byte> store() const {
    // 8 bytes for the two counts and 3 x 4 = 12 for each triangle. The writer gets only the start
    // of the buffer, so this sum must match what is written below and what load expects.
    std::vector<std::byte> bytes(8 + points.size() * vertexSize(true) + corners.size() * 12);
    ByteWriter writer(bytes.data());
    writer.put<std::uint32_t>(static_cast<std::uint32_t>(points.size()));
    writer.put<std::uint32_t>(static_cast<std::uint32_t>(corners.size()));
    for (const VertexC& point : points) {
      surveyjob::geometry::write(writer, point, true);
    }
    for (const auto& triangle : corners) {
      writer.putBytes(triangle.data(), sizeof triangle);
    }
    return bytes;
  }

  bool load(std::span<const std::byte> bytes) {
    ByteReader reader(bytes);
    const std::size_t pointCount = reader.take<std::uint32_t>();
    const std::size_t triangleCount = reader.take<std::uint32_t>();
    // The counts must account for exactly the bytes that are left. A count that does not fit fails
    // here, before resize asks for memory.
    if (reader.left() != pointCount * vertexSize(true) + triangleCount * 12) {
      return false;
    }
    points.resize(pointCount);
    for (VertexC& point : points) {
      point = readVertex(reader, true);
    }
    corners.resize(triangleCount);
    for (auto& triangle : corners) {
      for (std::uint32_t& corner : triangle) {
        corner = reader.take<std::uint32_t>();
      }
    }
    // Indices from a file are checked like those of a caller, so users of a loaded content need
    // not test them again.
    return !reader.failed() && isSound();
  }
};

TerrainModelC::TerrainModelC() = default;
TerrainModelC::~TerrainModelC() = default;
TerrainModelC::TerrainModelC(const TerrainModelC&) = default;
TerrainModelC& TerrainModelC::operator=(const TerrainModelC&) = default;

// Content in memory comes first, then an empty one if nothing is stored either, and only then the
// file. What is loaded is not kept in the model, so each call reads the file again until Store or
// keepContent holds on to it.
ResultT TerrainModelC::content(std::shared_ptr<const ContentT>& found) const {
  if (content_ || parts_.first == 0) {
    found = content_ ? content_ : std::make_shared<const ContentT>();
    return 0;
  }
  std::vector<std::byte> bytes;
  if (const ResultT result = surveyjob::geometry::loadParts(file_.get(), parts_, bytes);
      result < 0) {
    return result;
  }
  const auto loaded = std::make_shared<ContentT>();
  if (!loaded->load(bytes)) {
    return Failed;
  }
  found = loaded;
  return 0;
}

ResultT TerrainModelC::SetTriangles(std::span<const VertexC> points,
                                    std::span<const std::array<std::uint32_t, 3>> corners) {
  return guarded([&]() -> ResultT {
    const auto content = std::make_shared<ContentT>();
    content->points.assign(points.begin(), points.end());
    content->corners.assign(corners.begin(), corners.end());
    // Checked before a member changes, so refused triangles leave the model as it was.
    if (!content->isSound()) {
      return Failed;
    }
    // The envelope covers all points, including those that no triangle uses.
    EnvelopeC envelope;
    for (const VertexC& point : points) {
      envelope.Extend(point.GetX(), point.GetY());
    }
    content_ = content;
    envelope_ = envelope;
    parts_ = {};  // whoever holds the former content has a copy that names it
    return 0;
  });
}

ResultT TerrainModelC::GetTriangles(std::vector<VertexC>& points,
                                    std::vector<std::array<std::uint32_t, 3>>& corners) const {
  return guarded([&] {
    std::shared_ptr<const ContentT> found;
    const ResultT result = content(found);
    if (result >= 0) {
      // The content may be shared, so it is copied. Swapping afterwards means the caller's vectors
      // change only when both copies have succeeded.
      auto copy = *found;
      points.swap(copy.points);
      corners.swap(copy.corners);
    }
    return result;
  });
}

// Answers without reading the file: Store writes no parts for a content without points, so stored
// parts mean there are some.
bool TerrainModelC::IsEmpty() const {
  return content_ ? content_->points.empty() : parts_.first == 0;
}

RefCountPtrC<DataFileC> TerrainModelC::GetDataFile() const {
  return file_;
}

// readBody restores the parts but no file, so a model read from a stream needs this before its
// content can be loaded.
ResultT TerrainModelC::SetDataFile(DataFileC* file) {
  file_ = file;
  return 0;
}

ResultT TerrainModelC::Store(DataFileC* file) {
  return guarded([&]() -> ResultT {
    const RefCountPtrC<DataFileC> target = file ? file : file_;
    std::shared_ptr<const ContentT> found;
    if (!target) {
      return Failed;
    }
    // Must come before file_ changes, because content that is not in memory is read from the
    // former file.
    if (const ResultT result = content(found); result < 0) {
      return result;
    }
    StoredParts parts;
    if (!found->points.empty()) {
      const ResultT result = surveyjob::geometry::storeParts(target.get(), found->store(), parts);
      if (result < 0) {
        return result;
      }
    }
    content_ = found;  // stays when what is stored now is taken back
    parts_ = parts;
    file_ = target;
    return 0;
  });
}

ResultT TerrainModelC::Delete() {
  return guarded([&] {
    const ResultT result = surveyjob::geometry::removeParts(file_.get(), parts_);
    // With the content still in memory the model keeps its triangles and can be stored again, so
    // its envelope must stay too.
    if (result >= 0 && !content_) {
      envelope_ = EnvelopeC();
    }
    return result;
  });
}

// The stream gets only the place of the parts and the envelope, not the triangles. A model with
// points must therefore go through Store first; an empty one can be saved at once.
ResultT TerrainModelC::Save(StreamC& stream) const {
  return parts_.first == 0 && !IsEmpty() ? Failed : GeometryC::Save(stream);
}

GeometryBaseC::TypeT TerrainModelC::GetGeometryType() const {
  return TerrainModel;
}

ResultT TerrainModelC::GetEnvelope(EnvelopeC& envelope) const {
  envelope = envelope_;
  return 0;
}

// Writes 3 x 4 + 4 x 8 = 44 bytes. readBody takes them in the same order and refuses input that is
// shorter or has bytes left over.
void TerrainModelC::writeBody(ByteWriter& writer, bool) const {
  double x1, y1, x2, y2;
  envelope_.GetXYCoords(x1, y1, x2, y2);
  writer.put<std::uint32_t>(parts_.first);
  writer.put<std::uint32_t>(parts_.stamp);
  writer.put<std::uint32_t>(parts_.size);
  for (const double coordinate : {x1, y1, x2, y2}) {
    writer.put<double>(coordinate);
  }
}

bool TerrainModelC::readBody(ByteReader& reader, bool) {
  StoredParts parts;
  parts.first = reader.take<std::uint32_t>();
  parts.stamp = reader.take<std::uint32_t>();
  parts.size = reader.take<std::uint32_t>();
  double corners[4];
  for (double& coordinate : corners) {
    coordinate = reader.take<double>();
  }
  if (reader.failed() || reader.left() > 0) {
    return false;
  }
  // Members change only once the whole body has been read. The former content goes, as it does not
  // belong to the new parts; content() loads the new one when it is needed.
  parts_ = parts;
  envelope_.SetXYCoords(corners[0], corners[1], corners[2], corners[3]);
  content_ = nullptr;
  return true;
}

}  // namespace GMP

// Loads the content if necessary and holds it in the model, so that the triangles remain available
// when the stored parts are removed.
GMP::ResultT surveyjob::geometry::Access::keepContent(GMP::TerrainModelC& model) {
  return guarded([&] {
    std::shared_ptr<const GMP::TerrainModelC::ContentT> found;
    const GMP::ResultT result = model.content(found);
    if (result >= 0) {
      model.content_ = found;
    }
    return result;
  });
}
