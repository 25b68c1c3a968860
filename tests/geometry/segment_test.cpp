// Envelopes, arcs, and how lines and areas group their segments.
#include <gtest/gtest.h>
#include <surveyjob/geometry.h>

#include <cmath>

namespace {

using namespace GMP;

// Checks envelopes, circular arcs, polylines and areas against numbers worked out by hand. Its
// helpers turn objects into plain values: an envelope becomes four doubles, two points become a
// line, and a segment put alone into a polyline lends it its envelope. The arc tests look at
// bulges through that chain; the polyline and area tests look at how added segments are grouped,
// and at what is shared and what is copied. Calls answer 0 or Failed, and ASSERT stands where
// later checks need the step to have worked.
std::array<double, 4> cornersOf(const EnvelopeC& envelope) {
  std::array<double, 4> c;
  envelope.GetXYCoords(c[0], c[1], c[2], c[3]);
  return c;
}

LineC line(double x1, double y1, double x2, double y2) {
  LineC segment;
  EXPECT_EQ(segment.Create({x1, y1, 0}, {x2, y2, 0}), 0);
  return segment;
}

EnvelopeC envelopeOf(const SegmentC& segment) {
  Polyline2DC geometry;
  EXPECT_EQ(geometry.AddSegment(segment), 0);
  EnvelopeC envelope;
  EXPECT_EQ(geometry.GetEnvelope(envelope), 0);
  return envelope;
}

TEST(Envelope, LeavesOutWhatIsNotKnown) {
  const double unknown = GetQuietNAN4Double();
  EnvelopeC envelope, other;
  EXPECT_TRUE(envelope.IsEmpty());
  // An empty envelope overlaps nothing, not even itself.
  EXPECT_FALSE(envelope.Overlaps(envelope));
  // The corners may come in any order: x from 7 to 3 is stored as 3 to 7.
  envelope.SetXYCoords(7, 1, 3, 5);
  // One unknown coordinate discards the whole point; otherwise the upper y would grow to 100.
  envelope.Extend(unknown, 100);
  EXPECT_EQ(cornersOf(envelope), (std::array<double, 4>{3, 1, 7, 5}));
  EXPECT_EQ(envelope.GetDeltaX(), 4);
  // The centre is ((3 + 7) / 2, (1 + 5) / 2) without a height. The comparison holds only because
  // points count two unknown heights as equal, which plain doubles would not.
  EXPECT_EQ(envelope.GetCenterPoint(), Point3DC(5, 3, unknown));
  other.SetXYCoords(7, 5, 9, 9);
  EXPECT_TRUE(envelope.Overlaps(other));  // touching is enough
  other.SetXYCoords(7, 5.1, 9, 9);
  EXPECT_FALSE(envelope.Overlaps(other));
  other.SetXYCoords(unknown, 1, 2, unknown);
  EXPECT_TRUE(other.IsEmpty());
}

TEST(CircularArc, EnvelopeIncludesTheBulge) {
  // With this, (s, s) and (-s, s) lie on the unit circle at 45 and 135 degrees.
  const double s = std::sqrt(0.5);
  // The same two ends give different boxes by direction: from (1, 0) to (0, 1) counter-clockwise
  // stays in one quadrant, clockwise passes (0, -1) and (-1, 0) as well. Equal ends with a centre
  // mean a full circle.
  struct {
    const char* name;
    Point3DC from, to;
    bool clockwise;
    std::array<double, 4> envelope;
  } cases[] = {
      {"quarter, counter-clockwise", {1, 0, 0}, {0, 1, 0}, false, {0, 0, 1, 1}},
      {"the other three quarters", {1, 0, 0}, {0, 1, 0}, true, {-1, -1, 1, 1}},
      {"over the top", {s, s, 0}, {-s, s, 0}, false, {-s, s, s, 1}},
      {"below", {s, s, 0}, {-s, s, 0}, true, {-1, -1, 1, s}},
      {"full circle", {0, -1, 0}, {0, -1, 0}, true, {-1, -1, 1, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    CircularArcC arc;
    ASSERT_EQ(arc.Create(c.from, c.to, Point3DC(0, 0, 0), c.clockwise, 1e-9), 0);
    const auto envelope = cornersOf(envelopeOf(arc));
    for (int i = 0; i < 4; ++i) {
      EXPECT_NEAR(envelope[i], c.envelope[i], 1e-15) << i;
    }
  }
}

TEST(CircularArc, ItsThreeFormsDescribeTheSameCircle) {
  CircularArcC points, centre, radius;
  const Point3DC from(500010, 4000000, 0), to(500000, 4000010, 0), middle(500000, 4000000, 0);
  // Places the point between the ends at 45 degrees on the circle of radius 10 around the middle.
  const double s = 10 * std::sqrt(0.5);
  ASSERT_EQ(points.Create(from, Point3DC(500000 + s, 4000000 + s, 0), to), 0);
  ASSERT_EQ(centre.Create(from, to, middle, false, 0.001), 0);
  ASSERT_EQ(radius.Create(from, to, 10, false), 0);
  for (const CircularArcC* arc : {&points, &centre, &radius}) {
    EXPECT_NEAR(arc->GetRadius(), 10, 1e-6);
    EXPECT_FALSE(arc->IsClockwise());
    const auto envelope = cornersOf(envelopeOf(*arc));
    EXPECT_NEAR(envelope[2], 500010, 1e-6);
    EXPECT_NEAR(envelope[3], 4000010, 1e-6);
  }
  // The circle is the same, but each arc remembers the form it was made from and hands out only
  // the point that belongs to it.
  EXPECT_EQ(points.GetOriginalFormat(), 4);
  EXPECT_EQ(centre.GetOriginalFormat(), 1);
  EXPECT_EQ(radius.GetOriginalFormat(), 2);
  EXPECT_TRUE(points.GetMidPoint() && !points.GetCenterPoint());
  EXPECT_TRUE(*centre.GetCenterPoint() == middle && !centre.GetMidPoint());
  // Direction follows from the order of the three points, so swapping the ends turns the arc
  // clockwise.
  ASSERT_EQ(points.Create(to, Point3DC(500000 + s, 4000000 + s, 0), from), 0);
  EXPECT_TRUE(points.IsClockwise());
}

TEST(CircularArc, RefusesWhatIsNoArcAndStaysAsItWas) {
  const Point3DC a(0, 0, 0), b(10, 0, 0), unknown;
  CircularArcC arc;
  ASSERT_EQ(arc.Create(a, b, 7, true), 0);
  // Equal ends are a full circle only with a centre; a radius alone does not say where the circle
  // lies.
  EXPECT_EQ(arc.Create(a, a, 7, false), Failed);
  // The ends are 10 apart, so no circle with a radius below 5 reaches both.
  EXPECT_EQ(arc.Create(a, b, 4.99, false), Failed);
  EXPECT_EQ(arc.Create(a, b, -7, false), Failed);
  // The centre is 5.001 from one end and 4.999 from the other, too uneven for a tolerance of
  // 0.001.
  EXPECT_EQ(arc.Create(a, b, Point3DC(5.001, 0, 0), false, 0.001), Failed);
  EXPECT_EQ(arc.Create(a, b, unknown, false, 0.001), Failed);
  EXPECT_EQ(arc.Create(a, unknown, b), Failed);
  // Still the radius of the first Create, after six refusals.
  EXPECT_EQ(arc.GetRadius(), 7);
  EXPECT_TRUE(arc.IsClockwise());
  EXPECT_EQ(arc.Create(a, b, 5 * (1 - 1e-10), false), 0);  // a half circle, but for rounding
  // Three points on one line are accepted, and a radius of 0 marks the straight case.
  EXPECT_EQ(arc.Create(a, Point3DC(5, 0, 0), b), 0);
  EXPECT_EQ(arc.GetRadius(), 0);
  // Nearly straight, and far from the origin: the bulge is still right.
  ASSERT_EQ(arc.Create(Point3DC(5e5, 4e6, 0), Point3DC(5e5 + 500, 4e6 + 1e-4, 0),
                       Point3DC(5e5 + 1000, 4e6, 0)),
            0);
  // The radius is about 500² / (2 · 1e-4) = 1.25e9, where neighbouring doubles are some 2.4e-7
  // apart. Adding it to a centre would miss the limit of 2e-9 by far.
  EXPECT_NEAR(cornersOf(envelopeOf(arc))[3], 4e6 + 1e-4, 2e-9);
}

TEST(Polyline, SegmentsContinueAPathOrBeginOne) {
  const RefCountPtrC<SpatialReferenceC> reference(new GeographicCoordinateSystemC);
  Polyline2DC polyline(reference.get());
  EXPECT_FALSE(polyline.GetToPoint());
  EXPECT_EQ(polyline.AddSegment(LineC()), Failed);
  // The third line closes a triangle at (0, 0) and the fourth goes on from there, so four share a
  // path. The fifth starts at (7, 7), away from (5, 5), and opens another.
  for (const LineC& segment :
       {line(0, 0, 1, 0), line(1, 0, 1, 1), line(1, 1, 0, 0), line(0, 0, 5, 5), line(7, 7, 8, 8)}) {
    ASSERT_EQ(polyline.AddSegment(segment), 0);
  }
  RefCountPtrC<PathC> first, second, third;
  ASSERT_EQ(polyline.GetPath(0, first), 0);  // a line goes on where it meets itself
  ASSERT_EQ(polyline.GetPath(1, second), 0);
  EXPECT_EQ(polyline.GetPath(2, third), Failed);
  EXPECT_EQ(first->GetSegmentCount(), 4u);
  EXPECT_EQ(second->GetSegmentCount(), 1u);
  EXPECT_EQ(*polyline.GetToPoint(), Point3DC(8, 8, 0));

  // Numbers run over all paths; a path is the live part, a segment is a copy.
  RefCountPtrC<SegmentC> segment;
  ASSERT_EQ(polyline.GetSegment(4, segment), 0);
  // The line was added without a reference; the copy handed out carries that of the polyline.
  EXPECT_EQ(segment->GetSpatialReference().get(), reference.get());
  ASSERT_EQ(segment->SetToPoint(Point3DC(9, 9, 0)), 0);
  EXPECT_EQ(*polyline.GetToPoint(), Point3DC(8, 8, 0));
  ASSERT_EQ(polyline.UpdateSegment(4, *segment), 0);
  EXPECT_EQ(*polyline.GetToPoint(), Point3DC(9, 9, 0));
  // Inserting through the path changes the polyline too: its count becomes 6 and the segment of
  // the second path moves from number 4 to 5.
  ASSERT_EQ(first->InsertSegment(0, line(-1, 0, 0, 0)), 0);
  EXPECT_EQ(polyline.GetSegmentCount(), 6u);
  EXPECT_EQ(polyline.GetSegment(6, segment), Failed);

  const Polyline2DC copy = polyline;
  ASSERT_EQ(polyline.RemoveSegment(5), 0);
  EXPECT_EQ(polyline.GetPath(1, third), Failed);  // the path went with its last segment
  polyline.SetSpatialReference(nullptr);
  EXPECT_FALSE(first->GetSpatialReference());
  polyline.RemoveAllPathes();
  EXPECT_EQ(polyline.GetSegmentCount(), 0u);
  EXPECT_EQ(first->GetSegmentCount(), 5u);  // still in the hands of its holder
  // The copy has its own paths and its own hold on the reference, so nothing done to the original
  // after line was copied reaches it.
  EXPECT_EQ(copy.GetSegmentCount(), 6u);
  EXPECT_EQ(copy.GetSpatialReference().get(), reference.get());
}

// The fourth line starts at (0, 0), where the first ring has just closed. A polyline would
// continue there; an area begins a second ring.
TEST(Area, AClosedRingIsNotContinued) {
  Area2DC area;
  for (const LineC& segment : {line(0, 0, 9, 0), line(9, 0, 9, 9), line(9, 9, 0, 0),
                               line(0, 0, -9, 0), line(-9, 0, -9, -9), line(-9, -9, 0, 0)}) {
    ASSERT_EQ(area.AddSegment(segment), 0);
  }
  ASSERT_EQ(area.GetRingCount(), 2u);
  RingC inner;
  for (const LineC& segment : {line(5, 1, 8, 1), line(8, 1, 8, 3), line(8, 3, 5, 1)}) {
    ASSERT_EQ(inner.AddSegment(segment), 0);
  }
  const RefCountPtrC<RingC> outer = area.GetRing(0);
  ASSERT_EQ(outer->AddRing(inner), 0);
  // Takes only the ring's own segments. The inner ring stays, yet the outer one counts as empty,
  // and the area counts just the three segments of its second ring.
  outer->RemoveAllSegments();
  EXPECT_TRUE(outer->IsEmpty());
  EXPECT_EQ(outer->GetRingCount(), 1u);
  EXPECT_EQ(area.GetSegmentCount(), 3u);
  ASSERT_EQ(area.RemoveRing(0), 0);
  // One ring is left after the removal, so number 1 is already out of range.
  EXPECT_EQ(area.RemoveRing(1), Failed);
  EXPECT_FALSE(area.GetRing(1));
  area.RemoveAllSegments();
  EXPECT_EQ(area.GetRingCount(), 0u);
}

}  // namespace
