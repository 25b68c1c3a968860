// Every geometry through its stream and back; streams that were cut or changed.
#include <gtest/gtest.h>
#include <surveyjob/geometry.h>

#include <cstring>
#include <random>

namespace {

using namespace GMP;

// Saves geometries to bytes, loads them back and compares both the bytes and the values. Two
// helpers do the saving, one for whole objects and one for segments alone, and both check that the
// announced size is exact. Before a good stream is loaded, a third helper feeds the target damaged
// ones, which must fail and change nothing. A last test repairs the checksum after random changes,
// so that the code behind it meets bad lengths too.
const double unknown = GetQuietNAN4Double();

std::vector<std::byte> saved(const PersistStreamC& object) {
  std::vector<std::byte> bytes(static_cast<std::size_t>(object.GetStreamSize()));
  StreamC stream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
  EXPECT_EQ(object.Save(stream), 0);
  std::byte more;
  EXPECT_EQ(stream.Read(&more, 1), Failed);  // exactly as many bytes as announced
  return bytes;
}

// The counterpart of saved() for the segment form, which SaveSegments and LoadSegments use without
// the rest of the object.
std::vector<std::byte> savedSegments(const SegmentCollectionC& segments) {
  std::vector<std::byte> bytes(static_cast<std::size_t>(segments.GetStreamSizeForSegments()));
  StreamC stream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
  EXPECT_EQ(segments.SaveSegments(stream), 0);
  std::byte more;
  EXPECT_EQ(stream.Read(&more, 1), Failed);
  return bytes;
}

// Loads every cut and every changed form of the bytes: all must fail and leave the object alone.
template <class Load, class Save>
void refusesDamage(const std::vector<std::byte>& bytes, Load load, Save save) {
  // Taken before the first load, so that the comparison at the end covers every failed attempt
  // together.
  const std::vector<std::byte> before = save();
  // Starts with an empty stream and stops one byte short of the whole, which would load.
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    std::vector<std::byte> cut(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(size));
    StreamC stream(cut.data(), static_cast<std::uint32_t>(size));
    ASSERT_LT(load(stream), 0) << "cut after " << size;
  }
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    // These flip the lowest bit, the highest bit and all bits. None is zero, so the byte really
    // differs each time.
    for (const int change : {0x01, 0x80, 0xFF}) {
      std::vector<std::byte> changed = bytes;
      changed[i] ^= static_cast<std::byte>(change);
      StreamC stream(changed.data(), static_cast<std::uint32_t>(changed.size()));
      ASSERT_LT(load(stream), 0) << "changed at " << i;
    }
  }
  EXPECT_EQ(save(), before);
}

template <class Geometry>
Geometry reloaded(const Geometry& geometry) {
  const auto bytes = saved(geometry);
  Geometry loaded;
  // The target is still fresh here, so the failed loads must leave it as a newly made object.
  refusesDamage(
      bytes, [&](StreamC& stream) { return loaded.Load(stream); }, [&] { return saved(loaded); });
  auto copy = bytes;
  StreamC stream(copy.data(), static_cast<std::uint32_t>(copy.size()));
  EXPECT_EQ(loaded.Load(stream), 0);
  EXPECT_EQ(saved(loaded), bytes);
  std::int16_t type;
  // The type follows two stream headers. It is copied out because a place among bytes need not be
  // aligned for a 16-bit number.
  std::memcpy(&type, &bytes[2 * PersistStreamC::GetStreamHeaderSize()], sizeof type);
  EXPECT_EQ(type, geometry.GetGeometryType());
  return loaded;
}

// The numbers let a test tell whether a point came back in its right role, such as the centre of
// an arc.
Point3DC point(double x, double y, double z, std::int32_t id) {
  Point3DC made(x, y, z);
  made.GetVertex().SetID(id);
  return made;
}

// One segment of every kind, in one path.
void addAllKinds(SegmentCollectionC& segments, double z) {
  // The five segments run (0, 0), (10, 0), (10, 10), (10, 20), (0, 20) and back to (0, 0). Each
  // starts where the last one ended, so a line gets one path and an area one closed ring.
  LineC line;
  ASSERT_EQ(line.Create(point(0, 0, z, 1), point(10, 0, z, 2)), 0);
  ASSERT_EQ(segments.AddSegment(line), 0);
  CircularArcC arc;
  ASSERT_EQ(arc.Create(point(10, 0, z, 2), point(15, 5, z, 3), point(10, 10, z, 4)), 0);
  ASSERT_EQ(segments.AddSegment(arc), 0);
  // A tolerance of 0 is enough, as the centre is exactly 5 away from both ends.
  ASSERT_EQ(arc.Create(point(10, 10, z, 4), point(10, 20, z, 5), point(10, 15, z, 6), true, 0), 0);
  ASSERT_EQ(segments.AddSegment(arc), 0);
  ASSERT_EQ(arc.Create(point(10, 20, z, 5), point(0, 20, z, 7), 100, true), 0);
  ASSERT_EQ(segments.AddSegment(arc), 0);
  MultipointCurveC curve;
  curve.SetSubType(77);
  ASSERT_EQ(curve.SetFromPoint(point(0, 20, z, 7)), 0);
  ASSERT_EQ(curve.SetToPoint(point(0, 0, z, 1)), 0);
  const Point3DC inner[] = {point(-1, 15, z, 8), point(-2, 5, z, 0)};
  ASSERT_EQ(curve.AddPoints(inner), 0);
  ASSERT_EQ(segments.AddSegment(curve), 0);
}

// Where the caller passes an object that is already filled, this also shows that a failed load
// keeps existing segments. The good load at the end has to reproduce the bytes.
void survivesDamage(SegmentCollectionC& loaded, const SegmentCollectionC& segments) {
  const auto bytes = savedSegments(segments);
  refusesDamage(
      bytes, [&](StreamC& stream) { return loaded.LoadSegments(stream); },
      [&] { return savedSegments(loaded); });
  auto copy = bytes;
  StreamC stream(copy.data(), static_cast<std::uint32_t>(copy.size()));
  ASSERT_EQ(loaded.LoadSegments(stream), 0);
  EXPECT_EQ(savedSegments(loaded), bytes);
}

TEST(GeometryStream, PointsAndGroups) {
  Point3DC single = point(1.5, -2.5, 3.5, -4);
  const RefCountPtrC<SpatialReferenceC> reference(new UnknownCoordinateSystemC(3));
  reference->SetHeightKind(2);
  single.SetSpatialReference(reference.get());
  const Point3DC loaded = reloaded(single);
  EXPECT_EQ(loaded, single);
  EXPECT_EQ(loaded.GetVertex().GetID(), -4);
  const RefCountPtrC<SpatialReferenceC> found = loaded.GetSpatialReference();
  // The reference has to come back as its own class, not merely with the right numbers.
  EXPECT_TRUE(dynamic_cast<UnknownCoordinateSystemC*>(found.get()));
  EXPECT_EQ(found->GetSystemKind(), 3u);
  EXPECT_EQ(found->GetHeightKind(), 2u);
  // An empty point survives the trip, and its unknown coordinates compare as equal.
  EXPECT_EQ(reloaded(Point3DC()), Point3DC());

  MultipointC group;
  EXPECT_EQ(reloaded(group).GetPointCount(), 0u);
  const RefCountPtrC<SpatialReferenceC> grid(new ProjectedCoordinateSystemC);
  group.SetSpatialReference(grid.get());
  const Point3DC points[] = {point(1, 2, unknown, 1), point(3, 4, unknown, 2)};
  ASSERT_EQ(group.AddPoints(points), 0);
  const std::int32_t flat = group.GetStreamSize();
  EXPECT_EQ(reloaded(group).GetPoint(1)->GetVertex().GetID(), 2);
  // One known height makes the group store heights for both points: two doubles of 8 bytes are the
  // 16 checked below. The other point's height stays unknown.
  ASSERT_EQ(group.UpdatePoint(0, point(1, 2, 9, 1)), 0);
  EXPECT_EQ(group.GetStreamSize(), flat + 16);  // heights cost room only when there are any
  const MultipointC high = reloaded(group);
  EXPECT_EQ(high.GetPoint(0)->GetVertex().GetZ(), 9);
  EXPECT_TRUE(std::isnan(high.GetPoint(1)->GetVertex().GetZ()));
  EXPECT_TRUE(
      dynamic_cast<ProjectedCoordinateSystemC*>(high.GetPoint(1)->GetSpatialReference().get()));
  // The arguments are a start and a count. Two points from number 1 would pass the end of a group
  // of two, so nothing is removed.
  EXPECT_EQ(group.RemovePoints(1, 2), Failed);
  EXPECT_EQ(group.RemovePoints(0, 1), 0);
  EXPECT_EQ(*group.GetPoint(0), points[1]);
  EXPECT_FALSE(group.GetPoint(1));
}

TEST(GeometryStream, AnotherTypeIsRefused) {
  // The bytes are sound here; only the type in them does not fit an area.
  auto bytes = saved(Polyline2DC());
  StreamC stream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
  Area2DC area;
  EXPECT_EQ(area.Load(stream), Failed);
  Point3DC outside;
  // 256 is one more than a byte can hold. An object that cannot be stored reports this through a
  // negative size.
  const RefCountPtrC<SpatialReferenceC> reference(new UnknownCoordinateSystemC(256));
  outside.SetSpatialReference(reference.get());
  EXPECT_LT(outside.GetStreamSize(), 0);  // its stored form has one byte for it
}

TEST(GeometryStream, LinesWithAllSegmentsAndAnAlignment) {
  for (const double z : {unknown, 5.0}) {
    Polyline3DC line;
    addAllKinds(line, z);
    // The alignment handed out belongs to the line, so segments added to it are stored with the
    // line.
    addAllKinds(*line.GetVerticalAlignment(), unknown);
    LineC apart;
    // Both ends are the same point, which a line accepts. It lies away from (0, 0), where the path
    // ended, and so begins a second path.
    ASSERT_EQ(apart.Create(point(50, 50, z, 0), point(50, 50, z, 0)), 0);
    ASSERT_EQ(line.AddSegment(apart), 0);
    Polyline3DC loaded = reloaded(line);
    survivesDamage(loaded, line);
    survivesDamage(*loaded.GetVerticalAlignment(), *line.GetVerticalAlignment());
    RefCountPtrC<PathC> path;
    EXPECT_EQ(loaded.GetPath(1, path), 0);
    RefCountPtrC<SegmentC> segment;
    // Number 2 is the arc made from a centre, whose centre point has the number 6.
    ASSERT_EQ(loaded.GetSegment(2, segment), 0);
    const auto* arc = dynamic_cast<CircularArcC*>(segment.get());
    ASSERT_TRUE(arc);
    EXPECT_EQ(arc->GetCenterPoint()->GetVertex().GetID(), 6);
    ASSERT_EQ(loaded.GetSegment(4, segment), 0);
    EXPECT_EQ(dynamic_cast<MultipointCurveC&>(*segment).GetSubType(), 77u);
    EXPECT_EQ(segment->GetFromPoint()->GetVertex().GetID(), 7);
  }
}

TEST(GeometryStream, AreasWithRingsInRings) {
  RingC island, lake;
  addAllKinds(island, unknown);
  addAllKinds(lake, 3);
  ASSERT_EQ(lake.AddRing(island), 0);
  Area2DC area;
  addAllKinds(area, unknown);
  // Ring 0 of the area then holds the lake, and the lake holds the island: three levels, followed
  // down by the chain of GetRing calls below.
  ASSERT_EQ(area.GetRing(0)->AddRing(lake), 0);
  ASSERT_EQ(area.AddRing(island), 0);
  Area2DC loaded = reloaded(area);
  survivesDamage(loaded, area);
  EXPECT_EQ(loaded.GetRingCount(), 2u);
  EXPECT_EQ(loaded.GetRing(0)->GetRing(0)->GetRing(0)->GetSegmentCount(), 5u);
  auto bytes = savedSegments(area);
  StreamC stream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
  Polyline2DC line;
  EXPECT_EQ(line.LoadSegments(stream), Failed);  // a line has no inner rings

  // As deep as rings may lie, and one deeper.
  RingC nest;
  addAllKinds(nest, unknown);
  // The innermost ring is the first level, so 31 rounds make 32.
  for (int depth = 1; depth < 32; ++depth) {
    RingC around;
    ASSERT_EQ(around.AddRing(nest), 0);
    nest = around;
  }
  RingC again;
  survivesDamage(again, nest);
  RingC tooDeep;
  // Adding the ring still works; the depth is refused when the stored size is asked for.
  ASSERT_EQ(tooDeep.AddRing(nest), 0);
  EXPECT_LT(tooDeep.GetStreamSizeForSegments(), 0);
}

TEST(GeometryStream, RandomBytesWithARightChecksumDoNoHarm) {
  // The checksum is no defence against bytes that were made on purpose: so change the length of
  // things under a checksum that fits. Finds overruns together with the sanitizers.
  Area2DC area;
  addAllKinds(area, 1);
  const auto bytes = savedSegments(area);
  // A fixed seed makes every run try the same changes, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    auto changed = bytes;
    for (int k = 0; k < 3; ++k) {
      // May also hit the last four bytes, which has no effect because the checksum is written over
      // them.
      changed[random() % changed.size()] = static_cast<std::byte>(random());
    }
    // A cyclic checksum worked out bit by bit, lowest bit first, starting from all ones and
    // inverted at the end. It covers all but the last four bytes, where it is stored.
    std::uint32_t sum = ~0u;
    for (std::size_t b = 0; b + 4 < changed.size(); ++b) {
      sum ^= static_cast<std::uint32_t>(changed[b]);
      for (int bit = 0; bit < 8; ++bit) {
        sum = (sum >> 1) ^ (sum & 1 ? 0x82F63B78u : 0);
      }
    }
    sum = ~sum;
    std::memcpy(&changed[changed.size() - 4], &sum, 4);
    StreamC stream(changed.data(), static_cast<std::uint32_t>(changed.size()));
    Area2DC loaded;
    // Success and failure are both allowed. After a success the envelope is computed so that the
    // loaded segments are really used.
    if (loaded.LoadSegments(stream) == 0) {
      EnvelopeC envelope;
      loaded.GetEnvelope(envelope);
    }
  }
}

}  // namespace
