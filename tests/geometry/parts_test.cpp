// Segments and terrain models that are kept in parts of the object file.
#include <gtest/gtest.h>
#include <surveyjob/geometry.h>

#include <string>

#include "geometry/parts.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::test {
namespace {

using namespace GMP;

// Puts segments and triangles into a data file, reads them back and compares the two, mostly as
// serialised bytes. The geometry itself goes into parts of the file, while a part manager or
// terrain model saved to a stream only refers to them. A reloaded one therefore needs SetDataFile
// before it can fetch anything. The tests also cover parts that were replaced, failing disk calls,
// a closed file and a part that points to itself.
RefCountPtrC<DataFileC> newFile(const std::string& name) {
  RefCountPtrC<DataFileC> file(new DataFileC);
  EXPECT_EQ(file->Create((testDirectory() + "parts_" + name).c_str()), 0);
  return file;
}

// Each line starts where the last one ended, with y running from 0 to 6 and falling back to 0. A
// failed ASSERT leaves only this helper, so the calling test goes on with fewer segments.
void addZigzag(SegmentCollectionC& segments, int count) {
  LineC line;
  for (int i = 0; i < count; ++i) {
    ASSERT_EQ(line.Create(Point3DC(i, i % 7, i), Point3DC(i + 1, (i + 1) % 7, i + 1)), 0);
    ASSERT_EQ(segments.AddSegment(line), 0);
  }
}

// The buffer has exactly the size the object announced, so the save has to fit into it. The stream
// writes straight into the vector's memory, which must not be resized while the stream is in use.
template <class Save>
std::vector<std::byte> bytesOf(std::int32_t size, Save save) {
  std::vector<std::byte> bytes(static_cast<std::size_t>(size));
  StreamC stream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
  EXPECT_EQ(save(stream), 0);
  return bytes;
}

std::vector<std::byte> segmentsOf(const SegmentCollectionC& segments) {
  return bytesOf(segments.GetStreamSizeForSegments(),
                 [&](StreamC& stream) { return segments.SaveSegments(stream); });
}

// Flips one bit in each byte in turn, and Load must refuse every such copy with a negative result.
// The sound bytes then go into the same object, so the refused loads must have left it usable.
template <class Object>
void copyThroughStream(const Object& from, Object& to) {
  auto bytes = bytesOf(from.GetStreamSize(), [&](StreamC& stream) { return from.Save(stream); });
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    auto changed = bytes;
    changed[i] ^= std::byte{0x10};
    StreamC stream(changed.data(), static_cast<std::uint32_t>(changed.size()));
    ASSERT_LT(to.Load(stream), 0) << i;
  }
  StreamC stream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
  ASSERT_EQ(to.Load(stream), 0);
}

TEST(SegmentParts, TakeTheSegmentsAndGiveThemBack) {
  const auto file = newFile("parts");
  for (const int count : {1, 5000}) {  // one part and many
    SCOPED_TRACE(count);
    Polyline2DC line;
    addZigzag(line, count);
    const auto segments = segmentsOf(line);
    RefCountPtrC<SegmentsPartManagerC> manager(new SegmentsPartManagerKV7C);
    EXPECT_EQ(line.SaveSegments(*manager), Failed);  // no file yet
    manager->SetDataFile(file.get());
    ASSERT_EQ(line.SaveSegments(*manager), 0);
    EXPECT_EQ(line.SaveSegments(*manager), Failed);  // it has parts already
    ASSERT_EQ(line.SetSegmentsPartManager(manager.get()), 0);
    EXPECT_EQ(segmentsOf(line), segments);  // what is there stays
    // With its own segments gone, the line can only get them from the file, so this comparison
    // tests the parts themselves.
    line.RemoveAllSegments();
    ASSERT_EQ(line.SetSegmentsPartManager(manager.get()), 0);
    EXPECT_EQ(segmentsOf(line), segments);

    // The stream was written by a SegmentsPartManagerKV7C and is read by the base class, so both
    // must agree on its layout.
    RefCountPtrC<SegmentsPartManagerC> reloaded(new SegmentsPartManagerC);
    copyThroughStream(*manager, *reloaded);
    reloaded->SetDataFile(file.get());
    Polyline2DC again;
    ASSERT_EQ(again.SetSegmentsPartManager(reloaded.get()), 0);
    EXPECT_EQ(segmentsOf(again), segments);

    // The first manager's parts go, and others take their places: the second finds strangers.
    ASSERT_EQ(manager->RemoveAllParts(), 0);
    // Once its parts are removed, the manager accepts segments again, which it refused above while
    // it had some.
    ASSERT_EQ(again.SaveSegments(*manager), 0);
    Polyline2DC none;
    EXPECT_EQ(none.SetSegmentsPartManager(reloaded.get()), Failed);
    EXPECT_EQ(none.GetSegmentCount(), 0u);
    // Reports success but must leave the strangers alone: the next lines still load all segments
    // through the first manager.
    EXPECT_EQ(reloaded->RemoveAllParts(), 0);
    EXPECT_EQ(none.SetSegmentsPartManager(manager.get()), 0);
    EXPECT_EQ(segmentsOf(none), segments);
  }
}

TEST(SegmentParts, AFailingDiskLeavesNoHalfStoredGeometry) {
  const auto file = newFile("failing");
  ASSERT_EQ(file->SetSecurityLevel(2), 0);
  Area2DC area;
  addZigzag(area, 3000);
  const auto segments = segmentsOf(area);
  bool succeeded = false;
  // Lets the first disk call fail, then the second, and so on, until the save ends before the
  // failing call is reached. If a save takes 12 calls, rounds 1 to 12 fail and round 13 succeeds,
  // as 12 < 13. The limit of 200 ends the loop if no save ever succeeds.
  for (std::uint64_t call = 1; !succeeded; ++call) {
    SCOPED_TRACE(call);
    ASSERT_LT(call, 200u);
    // A new manager for each round, because one that has parts refuses to save.
    SegmentsPartManagerC manager;
    manager.SetDataFile(file.get());
    {
      // Lives only in this block, so that the load below meets no planned failure.
      TestDisk disk(false);
      disk.failAt(call);
      succeeded = area.SaveSegments(manager) == 0;
      EXPECT_EQ(succeeded, disk.calls() < call);
    }
    Area2DC loaded;
    // After a failed save the manager must be as good as empty: loading from it succeeds and
    // brings no segments.
    ASSERT_EQ(loaded.SetSegmentsPartManager(&manager), 0);
    EXPECT_EQ(loaded.GetSegmentCount(), succeeded ? 3000u : 0u);
    if (succeeded) {
      EXPECT_EQ(segmentsOf(loaded), segments);
    }
  }
}

TEST(SegmentParts, NeedAnOpenFile) {
  const auto file = newFile("closed");
  Polyline2DC line, loaded;
  addZigzag(line, 10);
  SegmentsPartManagerC manager;
  manager.SetDataFile(file.get());
  ASSERT_EQ(line.SaveSegments(manager), 0);
  ASSERT_EQ(file->Close(), 0);
  EXPECT_LT(loaded.SetSegmentsPartManager(&manager), 0);
  EXPECT_LT(manager.RemoveAllParts(), 0);  // they are still there
  // The same file object is opened again, so the manager's pointer is still good and its parts can
  // be found.
  ASSERT_EQ(file->Open((testDirectory() + "parts_closed").c_str()), 0);
  EXPECT_EQ(loaded.SetSegmentsPartManager(&manager), 0);
  EXPECT_EQ(loaded.GetSegmentCount(), 10u);
}

// In a damaged file a part may name itself, and the size be anything.
TEST(SegmentParts, ACircleEnds) {
  const auto file = newFile("circle");
  DataObjectC part;
  part.SetDataFile(file.get());
  std::array<std::uint32_t, 20> content = {7};  // the stamp, the next part
  // The part has to be stored once before its id is known. The first round writes 0 as the next
  // part, the second writes the part's own id.
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(part.Write(content.data(), sizeof content), 0);
    ASSERT_EQ(part.Store(), 0);
    content[1] = part.GetID();
  }
  // Begins at the circular part with the matching stamp 7, so neither the id nor the stamp gives a
  // reason to stop early.
  geometry::StoredParts parts = {part.GetID(), 7, 0xFFFFFFFF};
  std::vector<std::byte> loaded;
  EXPECT_EQ(geometry::loadParts(file.get(), parts, loaded), Failed);
  EXPECT_EQ(geometry::removeParts(file.get(), parts), 0);
}

TEST(TerrainModel, IsKeptInTheFile) {
  const auto file = newFile("terrain"), other = newFile("other");
  std::vector<VertexC> points;
  std::vector<std::array<std::uint32_t, 3>> corners;
  for (std::uint32_t i = 0; i < 3000; ++i) {
    points.emplace_back(i, i * 2.0, 100 + i % 5);
    // From the third point on, each point closes a triangle with the two before it, which makes
    // 2998 triangles.
    if (i >= 2) {
      corners.push_back({i - 2, i - 1, i});
    }
  }
  TerrainModelC model;
  EXPECT_TRUE(model.IsEmpty());
  // The points are numbered 0 to 2999, so corner 3000 is just past the end.
  EXPECT_EQ(model.SetTriangles(points, std::vector<std::array<std::uint32_t, 3>>{{0, 1, 3000}}),
            Failed);
  ASSERT_EQ(model.SetTriangles(points, corners), 0);
  std::vector<std::byte> block(static_cast<std::size_t>(model.GetStreamSize()));
  StreamC stream(block.data(), static_cast<std::uint32_t>(block.size()));
  EXPECT_EQ(model.Save(stream), Failed);  // it would name nothing
  EXPECT_EQ(model.Store(), Failed);
  ASSERT_EQ(model.Store(file.get()), 0);

  TerrainModelC loaded;
  copyThroughStream(model, loaded);
  loaded.SetDataFile(file.get());
  EnvelopeC envelope;
  ASSERT_EQ(loaded.GetEnvelope(envelope), 0);
  EXPECT_EQ(envelope.GetDeltaY(), 2999 * 2.0);
  // Compares all corners but only the last point's height, which is 100 + 2999 % 5 = 104.
  const auto isWhole = [&](const TerrainModelC& found) {
    std::vector<VertexC> foundPoints;
    std::vector<std::array<std::uint32_t, 3>> foundCorners;
    return !found.IsEmpty() && found.GetTriangles(foundPoints, foundCorners) == 0 &&
           foundCorners == corners && foundPoints.size() == points.size() &&
           foundPoints[2999].GetZ() == points[2999].GetZ();
  };
  EXPECT_TRUE(isWhole(loaded));

  // Stored anew, it is there twice, until the first one is deleted.
  TerrainModelC moved = loaded;
  ASSERT_EQ(moved.Store(other.get()), 0);
  ASSERT_EQ(loaded.Delete(), 0);
  EXPECT_EQ(loaded.Delete(), 0);
  EXPECT_TRUE(loaded.IsEmpty());
  EXPECT_TRUE(isWhole(moved));
  ASSERT_EQ(moved.Delete(), 0);
  EXPECT_TRUE(isWhole(moved));   // it can be stored again
  // The model and the loaded copy named the same stored object, which the copy has deleted.
  EXPECT_EQ(model.Delete(), 0);  // gone already

  TerrainModelC empty;
  empty.SetDataFile(file.get());
  EXPECT_EQ(empty.Store(), 0);
  TerrainModelC emptyToo;
  copyThroughStream(empty, emptyToo);
  EXPECT_TRUE(emptyToo.IsEmpty());
}

}  // namespace
}  // namespace surveyjob::test
