// Lines, areas and groups that follow their survey points: what becomes of each kind of segment
// when points have moved, lost their position or are gone.
#include <bit>
#include <ctime>
#include <filesystem>

#include "storage_library/feature_support.h"
#include "storage_library/features/locked_geometry.h"
#include "storage_library/jobs/call.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

// Handed to setPoint as well as to textOf and vertex, so the expected texts hold only for corners
// that have really followed. A corner left at its old place would be 1,000 away from its letter.
constexpr double shift = 1'000;  // all points have moved to the east

// One row of a table. In the texts A-B is a line, A(B)C an arc through B, A[Z]C an arc around the
// centre Z, A<>C an arc given by its radius and A{BC}D a curve with the inner points B and C. A
// bar stands where the figure is interrupted.
struct Case {
  std::string before;
  // A set of letters, not a text: "BC" means the two points B and C. In a line the neighbours of
  // such a point are joined across it.
  std::string gone;
  // Letters of points that still exist but have no position. A line is cut at such a point instead
  // of being joined: without C, A-B B-C C-D becomes A-B B-D if C is gone but A-B | D-D if C is
  // only unplaced.
  std::string unplaced;
  // Empty if nothing of the figure is left. The update still has to return 0 then.
  std::string after;
};

class LockedGeometry : public FeatureTest {
protected:
  // The points have to be in the job before a figure is drawn, since its corners name them by
  // number.
  LockedGeometry() { addPoints(); }

  // Sets all the letters, not just those that a row names. The rows of a table share one job, so a
  // point that was gone in one row has to be there again for the next.
  void setPoints(const Case& now) {
    for (const char* letter = letters; *letter != 0; ++letter) {
      // Gone is asked first, so a letter that stood in both sets would count as gone.
      setPoint(*letter, shift,
               now.gone.find(*letter) != std::string::npos       ? PointState::gone
               : now.unplaced.find(*letter) != std::string::npos ? PointState::unplaced
                                                                 : PointState::there);
    }
  }
  // Runs a table of lines against the one job of the test. Each row first sets the points and then
  // draws a new line with the old places, so no row depends on the result of the one before.
  void checkLines(const std::vector<Case>& cases) {
    for (const Case& each : cases) {
      SCOPED_TRACE(each.before + ", gone " + each.gone + ", unplaced " + each.unplaced);
      setPoints(each);
      // The two arguments are the kinds of coordinate system and datum, as in CSysK and DatmK of a
      // coordinate. The line needs such a reference: without one the update fails, which the last
      // test checks.
      GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
      draw(*line, each.before);
      EXPECT_EQ(FeatureDataC().UpdateLockedPolyline(job, line), 0);
      EXPECT_EQ(textOf(*line, shift), each.after);
    }
  }
};

TEST_F(LockedGeometry, Lines) {
  // Where a cut or a loss leaves a single point, it is kept as a line to itself. With C unplaced,
  // A-B B-C C-D loses both lines at C and D stays as D-D. If D-E follows, D is already the start
  // of that line and no D-D is needed. The last row shows that a loss in one part leaves the part
  // behind the bar alone.
  checkLines({
      {"A-B B-C", "", "", "A-B B-C"},
      {"A-B B-C C-D", "C", "", "A-B B-D"},
      {"A-B B-C C-D", "BC", "", "A-D"},
      {"A-B B-C C-D", "A", "", "B-C C-D"},
      {"A-B B-C C-D", "D", "", "A-B B-C"},
      {"A-B B-C C-D", "", "C", "A-B | D-D"},
      {"A-B B-C C-D D-E", "", "C", "A-B | D-E"},
      {"A-B B-C C-D", "", "B", "A-A | C-D"},
      {"A-B B-C", "BC", "", "A-A"},
      {"A-B B-C", "AB", "", "C-C"},
      {"A-B", "", "A", "B-B"},
      {"A-B", "AB", "", ""},
      {"A-B B-C | E-F", "B", "", "A-C | E-F"},
  });
}

TEST_F(LockedGeometry, ArcsOfThreePoints) {
  // An arc that loses one of its points for good becomes the straight line between the other two:
  // A(B)C gives A-C, B-C or A-B. If its middle point has no place, the arc is cut there and its
  // ends stay, as A-A and C-C or as ends of the neighbouring lines. Both rules can meet: with C
  // gone and B unplaced, A(B)C C-D gives A-A | D-D, because D can not be joined to A across B.
  checkLines({
      {"A(B)C", "", "", "A(B)C"},
      {"A-B B(C)D", "B", "", "A-C C-D"},  // the start comes from the line before
      {"A(B)C", "", "B", "A-A | C-C"},
      {"A(B)C C-D", "", "B", "A-A | C-D"},
      {"D-A A(B)C C-E", "", "B", "D-A | C-E"},
      {"A(B)C", "B", "", "A-C"},
      {"A(B)C C-D", "", "C", "A-B | D-D"},
      {"A(B)C", "B", "C", "A-A"},
      {"A(B)C", "", "BC", "A-A"},
      {"D-A A(B)C", "B", "C", "D-A"},
      {"A(B)C C-D", "C", "", "A-B B-D"},
      {"A(B)C C-D", "C", "B", "A-A | D-D"},
      {"A(B)C C-D", "BC", "", "A-D"},
      {"A(B)C", "BC", "", "A-A"},
      {"A(B)C", "A", "", "B-C"},
      {"A(B)C", "AB", "", "C-C"},
      {"A(B)C C-D", "AB", "", "C-D"},
      {"A(B)C C-D", "A", "C", "B-B | D-D"},
      {"A(B)C C-D", "AC", "", "B-D"},
      {"A(B)C", "AC", "", "B-B"},
      {"A(B)C", "AB", "C", ""},
  });
}

TEST_F(LockedGeometry, ArcsWithACentreOrARadius) {
  // The centre is no corner of the line. If it is gone, the ends stay and the arc becomes A-C. If
  // an end is gone, the arc is given up too, because centre or radius belonged to the old pair of
  // ends: A[Z]C C-D without C is A-D.
  checkLines({
      {"A[Z]C C-D", "", "", "A[Z]C C-D"},
      {"A<>C C-D", "", "", "A<>C C-D"},
      {"A[Z]C C-D", "D", "", "A[Z]C"},  // moving one point keeps the arcs of the others
      {"A[Z]C", "Z", "", "A-C"},
      {"A[Z]C C-D", "C", "", "A-D"},
      {"A-B B<>C", "B", "", "A-C"},
      {"A<>C C-D", "", "C", "A-A | D-D"},
  });
}

// Such an arc is straight.
TEST_F(LockedGeometry, AnArcThatHasOnlyEnds) {
  // Only the two ends are set: no middle point, centre or radius. The update has to move such an
  // arc by its ends alone.
  GMP::CircularArcC arc;
  ASSERT_GE(arc.SetFromPoint(vertex('A')), 0);
  ASSERT_GE(arc.SetToPoint(vertex('B')), 0);
  GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(referenceOf(3, 1).get());
  ASSERT_GE(line->AddSegment(arc), 0);
  ASSERT_GE(area->AddSegment(arc), 0);
  // Closes the area behind the arc from A to B. The arc remains segment 0 in both figures, which
  // the loop below relies on.
  draw(*area, "B-C C-A");
  // Only B moves. A keeps its place, so the end of the arc must be moved by itself and not
  // together with the start.
  setPoint('B', shift);
  EXPECT_EQ(FeatureDataC().UpdateLockedPolyline(job, line), 0);
  EXPECT_EQ(FeatureDataC().UpdateLockedArea(job, area), 0);
  // The casts give both pointers one type. Without them the braced list has no common element type
  // and the loop does not compile.
  for (const GMP::SegmentCollectionC* path : {static_cast<GMP::SegmentCollectionC*>(line.get()),
                                              static_cast<GMP::SegmentCollectionC*>(area.get())}) {
    GMP::RefCountPtrC<GMP::SegmentC> segment;
    ASSERT_GE(path->GetSegment(0, segment), 0);
    EXPECT_EQ(*segment->GetToPoint(), vertex('B', shift));
  }
}

TEST_F(LockedGeometry, Curves) {
  // Inner points that are gone just drop out, and if an end is gone the nearest inner point takes
  // its part: A{BD}C C-E without C is A{B}D D-E. A{}B is a curve that has no inner points left. An
  // unplaced point cuts the curve, and its neighbours become ends: A{BCDE}F without a place for D
  // gives A{B}C | E{}F. A curve that has shrunk to one point is left out where a neighbouring line
  // holds that point, otherwise it stays as A{}A.
  checkLines({
      {"A{BC}D", "", "", "A{BC}D"},          {"A{BC}D", "B", "", "A{C}D"},
      {"A-B B{CD}E", "B", "", "A-C C{D}E"},  // straight to the first point that is left
      {"A-B B{C}E", "BC", "", "A-E"},        {"A-B B{C}E", "BC", "E", "A-A"},
      {"A-B B{C}E E-F", "BCE", "", "A-F"},   {"A{B}C C-D", "", "C", "A{}B | D-D"},
      {"A{B}C", "B", "C", "A{}A"},           {"A{BD}C C-E", "C", "", "A{B}D D-E"},
      {"A{B}C C-D", "BC", "", "A-D"},        {"A{B}C", "BC", "", "A{}A"},
      {"D-A A{B}C", "BC", "", "D-A"},        {"A{B}C", "AB", "", "C{}C"},
      {"A{B}C C-D", "AB", "", "C-D"},        {"A{B}C", "ABC", "", ""},
      {"A{BCDE}F", "", "D", "A{B}C | E{}F"},  // cut in two
      {"A{BCD}E", "", "B", "A{}A | C{D}E"},  {"A-B B{CDE}F", "B", "C", "A-A | D{E}F"},
      {"A{BCD}E", "A", "", "B{CD}E"},        {"A-B B{C}D", "BCD", "", "A-A"},
  });
}

TEST_F(LockedGeometry, Rings) {
  // A ring has to stay closed, so here an unplaced point is bridged just like one that is gone:
  // without C both give A-B B-D D-A, where a line would be cut. If the first corner is lost the
  // ring starts at the next one and closes there: without A, A-B B-C C-D D-A becomes B-C C-D D-B.
  for (const Case& each : std::vector<Case>{
           {"A-B B-C C-D D-A", "", "", "A-B B-C C-D D-A"},
           {"A-B B-C C-D D-A", "C", "", "A-B B-D D-A"},
           {"A-B B-C C-D D-A", "", "C", "A-B B-D D-A"},
           {"A-B B-C C-D D-A", "A", "", "B-C C-D D-B"},
           {"A-B B-C C-D D-A", "ABCD", "", ""},
           {"A(B)C C-A", "B", "", "A-C C-A"},
           {"A(B)C C-D D-A", "C", "", "A-B B-D D-A"},
           {"A(B)C C-D D-A", "A", "", "B-C C-D D-B"},
           {"A(B)C C-D D-A", "AC", "", "B-D D-B"},
           {"A[Z]C C-A", "", "", "A[Z]C C-A"},
           {"A[Z]C C-A", "Z", "", "A-C C-A"},
           {"A<>C C-A", "", "", "A<>C C-A"},
           {"A{BC}D D-A", "B", "", "A{C}D D-A"},
           {"A{BC}D D-A", "D", "", "A{B}C C-A"},
           {"A{BC}D D-A", "A", "", "B{C}D D-B"},
       }) {
    SCOPED_TRACE(each.before + ", gone " + each.gone + ", unplaced " + each.unplaced);
    setPoints(each);
    // A new ring for each row, as the update changes the ring that it is given.
    GMP::RefCountPtrC<GMP::RingC> ring = new GMP::RingC(referenceOf(3, 1).get());
    draw(*ring, each.before);
    EXPECT_EQ(FeatureDataC().UpdateLockedRing(job, ring), 0);
    EXPECT_EQ(textOf(*ring, shift), each.after);
  }
}

TEST_F(LockedGeometry, AreasLoseTheRingsWhosePointsAreGone) {
  // Builds the same area anew for each call and returns its text after the update. Only the state
  // of the points differs between the calls.
  const auto updated = [&](const Case& now) {
    setPoints(now);
    GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(referenceOf(3, 1).get());
    GMP::RingC inner;
    GMP::RingC outer;
    GMP::RingC other;
    draw(inner, "E-F F-E");
    draw(outer, "A-B B-C C-A");
    draw(other, "G-H H-G");
    // The inner ring is added to the outer one and not to the area. That is why its text stands in
    // brackets behind that of the outer ring, while the third ring follows after a bar.
    outer.AddRing(inner);
    area->AddRing(outer);
    area->AddRing(other);
    EXPECT_EQ(FeatureDataC().UpdateLockedArea(job, area), 0);
    return textOf(*area, shift);
  };
  EXPECT_EQ(updated({"", "", "", ""}), "A-B B-C C-A (E-F F-E) | G-H H-G");
  EXPECT_EQ(updated({"", "EF", "", ""}), "A-B B-C C-A | G-H H-G");
  EXPECT_EQ(updated({"", "GH", "", ""}), "A-B B-C C-A (E-F F-E)");
  // E and F are still there, but their ring lies within the one that is lost and goes with it.
  EXPECT_EQ(updated({"", "ABC", "", ""}), "G-H H-G");
}

TEST_F(LockedGeometry, Groups) {
  // B is gone and D has no position. In a group nothing has to be joined or cut, so both are
  // simply left out.
  setPoints({"", "B", "D", ""});
  GMP::MultipointC group;
  group.SetSpatialReference(referenceOf(3, 1).get());
  group.AddPoints(std::array{vertex('A'), vertex('B'), vertex('C'), vertex('D'),
                             GMP::Point3DC(1, 2, 3)});  // names no point
  EXPECT_EQ(FeatureDataC().UpdateMultipoint(job, group), 0);
  // A, C and the point without a name. This has to be asserted, since the lines below read the
  // points by index.
  ASSERT_EQ(group.GetPointCount(), 3U);
  EXPECT_EQ(*group.GetPoint(0), vertex('A', shift));
  EXPECT_EQ(*group.GetPoint(1), vertex('C', shift));
  // A point that names no survey point can not be followed. It keeps its entry in the group but
  // loses its position.
  EXPECT_TRUE(std::isnan(group.GetPoint(2)->GetVertex().GetX()));
}

// A point without a height keeps its place in lines and areas.
TEST_F(LockedGeometry, HeightsComeAndGo) {
  // Line and area are drawn once, before the loop, so each update starts from the heights that the
  // one before has left. The last round must therefore take away the 8 that is already there.
  GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(referenceOf(3, 1).get());
  draw(*line, "A-B B-C");
  draw(*area, "A-B B-C C-A");
  // Collects the height at the end of each segment until GetSegment fails. In both figures entry 0
  // is B and entry 1 is C, and the number of entries tells whether a segment was lost.
  const auto heights = [](const GMP::SegmentCollectionC& in) {
    std::vector<double> found;
    GMP::RefCountPtrC<GMP::SegmentC> segment;
    for (std::uint32_t i = 0; in.GetSegment(i, segment) >= 0; ++i) {
      found.push_back(segment->GetToPoint()->GetVertex().GetZ());
    }
    return found;
  };
  for (const double height : {7.0, 8.0, GMP::GetQuietNAN4Double()}) {
    KV7_COORD coord = coordinateOf('B', 0);
    // Both numbers are that of the point, so this changes the coordinate that B already has and
    // does not give it a second one.
    coord.PntNum = coord.APntNum = number('B');
    coord.HghtK = std::isnan(height) ? 0 : 1;
    // In the last round Z holds a 9 that HghtK declares to be no height. If the update looked at Z
    // alone, the 9 would appear in the figures.
    coord.Z = std::isnan(height) ? 9 : height;
    ASSERT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
    EXPECT_EQ(FeatureDataC().UpdateLockedPolyline(job, line), 0);
    EXPECT_EQ(FeatureDataC().UpdateLockedArea(job, area), 0);
    ASSERT_EQ(heights(*line).size(), 2U);
    ASSERT_EQ(heights(*area).size(), 3U);
    // The heights 7, 8 and none have to arrive in both figures alike.
    for (const double found : {heights(*line)[0], heights(*area)[0]}) {
      // A NaN is not equal to itself, so the case without a height needs its own comparison.
      EXPECT_TRUE(found == height || (std::isnan(found) && std::isnan(height))) << found;
    }
    // C was given no height. That of its neighbour must not spread to it.
    EXPECT_TRUE(std::isnan(heights(*line)[1]));
  }
}

TEST_F(LockedGeometry, CurvesAreFreedFromPointsThatAreGone) {
  const FeatureDataC data;
  // Repairs one segment, named by its index, directly with the functions for arcs and curves
  // instead of a whole update. The points are set without a shift, since only the kind of the
  // segments is of interest here.
  const auto repaired = [&](const char* before, const char* gone, std::uint32_t index) {
    for (const char* letter = letters; *letter != 0; ++letter) {
      setPoint(*letter, 0,
               std::string(gone).find(*letter) != std::string::npos ? PointState::gone
                                                                    : PointState::there);
    }
    GMP::PathC path;
    path.SetSpatialReference(referenceOf(3, 1).get());
    draw(path, before);
    // A brace occurs only in curves. It decides which of the two functions gets the path.
    const bool isArc = std::string(before).find('{') == std::string::npos;
    const GMP::ResultT result = isArc ? data.Handle3PtCurves(job, &path, index)
                                      : data.HandleMultiPointCurves(job, &path, index);
    return result < 0 ? "failed" : textOf(path);
  };
  EXPECT_EQ(repaired("A(B)C", "", 0), "A(B)C");
  // The arc is dissolved into two lines, and B stays as their common corner although it is gone.
  // This differs from UpdateLockedPolyline, which gives A-C for such an arc.
  EXPECT_EQ(repaired("D-A A(B)C", "B", 1), "D-A A-B B-C");
  // An arc around a centre does not run through three named points, so this function refuses it.
  EXPECT_EQ(repaired("A[Z]C", "A", 0), "failed");
  // The path has one segment, so index 1 lies behind its end.
  EXPECT_EQ(repaired("A(B)C", "A", 1), "failed");
  EXPECT_EQ(repaired("A{BCD}E", "C", 0), "A{BD}E");
  // The start that is gone is split off as a line, and the curve begins at its first inner point.
  // An end that is gone is split off only if something follows: the next two calls give A{BC}D at
  // the end of the path, but A{BC}D D-E E-F in front of another line.
  EXPECT_EQ(repaired("A{BCD}E", "A", 0), "A-B B{CD}E");
  EXPECT_EQ(repaired("A{BCD}E", "E", 0), "A{BC}D");
  EXPECT_EQ(repaired("A{BCD}E E-F", "E", 0), "A{BC}D D-E E-F");
  // Without inner points there is nothing left that the curve could begin with, so the whole
  // segment goes.
  EXPECT_EQ(repaired("A{}B B-C", "A", 0), "B-C");
  // Both ends are gone and one inner point is left, too few for a curve. What remains is the line
  // from the old start to B; the line behind it is not touched and still begins at C.
  EXPECT_EQ(repaired("A{B}C C-D", "AC", 0), "A-B C-D");
  EXPECT_EQ(data.Handle3PtCurves(job, nullptr, 0), GMP::Failed);
}

// ---- Coordinate systems

/// A grid whose coordinates are easily told from radians.
KV7_TRFSET addGrid(short job) {
  // The set names ellipsoid and projection by their keys, so both are added before it. The
  // returned set lets a test change it later with KV7_Update.
  KV7_REFELLIPS ellipsoid{0, 1, 0, "WGS84", 6378137, 1 / 298.257223563};
  EXPECT_EQ(KV7_Add(job, ellipsoid), KV7_OK);
  KV7_MAPPRJ projection{0, 1, 1, 0, "grid"};
  // The 500,000 is added to all east values, 0.15 is the central meridian in radians and 1 the
  // scale. A result near 500,000 can thus not be mistaken for an angle such as 0.16.
  projection.params.tmp = {500'000, 0, 0, 0.15, 1, 0.1};
  EXPECT_EQ(KV7_Add(job, projection), KV7_OK);
  KV7_TRFSET set{0, "set", 1, 0, 0, 0, ellipsoid.key, projection.key};
  EXPECT_EQ(KV7_Add(job, set), KV7_OK);
  return set;
}

// A position as latitude and longitude in radians, in X and Y. Both numbers are set to the given
// one, which makes it the coordinate in the record of that point. A caller that passes 0 has to
// fill them in.
KV7_COORD satelliteCoordinate(std::uint32_t point) {
  KV7_COORD coord;
  coord.PntNum = coord.APntNum = point;
  coord.coordinateClass = '#';
  coord.CSysK = 2;
  coord.X = 0.8;
  coord.Y = 0.16;
  return coord;
}

TEST_F(LockedGeometry, SatellitePointsMoveNothingWhereTheyCanNotBeConverted) {
  KV7_COORD coord = satelliteCoordinate(number('B'));
  // B now has latitude and longitude, but the job has no projection yet. So B can not be brought
  // into the grid of the line.
  ASSERT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  // A could be followed without trouble. Whether it moves shows if a figure is updated in part or
  // only as a whole.
  setPoint('A', shift);
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B B-C");
  const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  group->SetSpatialReference(referenceOf(3, 1).get());
  group->AddPoints(std::array{vertex('A'), vertex('B')});
  // The 4 is the status of a locked feature, one that follows its points when it is read. Without
  // it the figure would be returned as stored.
  const std::uint32_t lineNumber = addFeature("line", line.get(), 4);
  const std::uint32_t groupNumber = addFeature("group", group.get(), 4);
  // Reads the feature anew for each value, so the update on reading is what is tested. For a line
  // it takes the start of the segment; that is why the line has a second segment, whose start is
  // B.
  const auto x = [&](std::uint32_t feature, std::uint32_t index) {
    const Geometry geometry = geometryOf(read(feature));
    if (const auto* points = dynamic_cast<const GMP::MultipointC*>(geometry.get())) {
      return points->GetPoint(index)->GetVertex().GetX();
    }
    GMP::RefCountPtrC<GMP::SegmentC> segment;
    dynamic_cast<const GMP::Polyline2DC&>(*geometry).GetSegment(index, segment);
    return segment->GetFromPoint()->GetVertex().GetX();
  };
  // A figure is moved as a whole or not at all: as long as B can not be converted, A stays at its
  // old place too, otherwise the shape would be torn.
  const auto expectStored = [&] {  // all of it stays as it was stored
    for (const std::uint32_t feature : {lineNumber, groupNumber}) {
      EXPECT_EQ(x(feature, 0), vertex('A').GetVertex().GetX());
      EXPECT_EQ(x(feature, 1), vertex('B').GetVertex().GetX());
    }
  };
  expectStored();  // without a projection
  KV7_TRFSET set = addGrid(job);
  const auto expectMoved = [&] {
    for (const std::uint32_t feature : {lineNumber, groupNumber}) {
      EXPECT_EQ(x(feature, 0), vertex('A', shift).GetVertex().GetX());
      // B lies 0.16 - 0.15 = 0.01 radians east of the central meridian. On a sphere that is 0.01 *
      // 6378137 * cos(0.8), about 44,437 m, so x is near 544,437. The 100 m allow for the
      // difference between sphere and ellipsoid.
      EXPECT_NEAR(x(feature, 1), 500'000 + 0.01 * 6378137 * std::cos(0.8), 100);
    }
  };
  expectMoved();
  // Nor can a program take a corner that it has read elsewhere.
  const auto project = [&] {
    const Geometry geometry = geometryOf(read(groupNumber));
    const auto corner = dynamic_cast<const GMP::MultipointC&>(*geometry).GetPoint(0);
    return corner->Project(referenceOf(2, 0).get(), {});
  };
  EXPECT_EQ(project(), 0);
  KV7_TRANSFORM none{0, 1, 0, 0, "none"};
  KV7_TRANSFORM shifts{0, 1, 3, 0, "shift"};
  ASSERT_EQ(KV7_Add(job, none), KV7_OK);
  ASSERT_EQ(KV7_Add(job, shifts), KV7_OK);
  // Puts the shift into one member of the set at a time, and the transformation that does nothing
  // into it again before the next turn. So each of the three must be enough by itself to prevent
  // the conversion.
  for (std::uint32_t KV7_TRFSET::* const transformation :
       {&KV7_TRFSET::datumTransformation, &KV7_TRFSET::projectedTransformation,
        &KV7_TRFSET::localTransformation}) {
    set.*transformation = shifts.key;
    ASSERT_EQ(KV7_Update(job, set), KV7_OK);
    // The lines do not stay where the previous turn has moved them: reading gives the stored
    // places again, as the moved ones were not saved.
    expectStored();
    EXPECT_EQ(project(), GMP::NoConversion);
    set.*transformation = none.key;
    ASSERT_EQ(KV7_Update(job, set), KV7_OK);
    expectMoved();
  }
}

// There is no way from a height above the ellipsoid to one above the sea: a line goes to the place
// and keeps the height that it has there.
TEST_F(LockedGeometry, AHeightOfAnotherKindStays) {
  // With C gone the line from B to C shrinks to B, so its end is the corner that is checked below.
  setPoint('C', 0, PointState::gone);
  // Once in the grid and once as latitude and longitude. The numbers are filled in below, hence
  // the 0.
  for (KV7_COORD coord : {coordinateOf('B', shift), satelliteCoordinate(0)}) {
    coord.PntNum = coord.APntNum = number('B');
    coord.HghtK = 1;
    coord.Z = 50;
    ASSERT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
    const auto reference = referenceOf(coord.CSysK, coord.DatmK);
    // The coordinate has a height of kind 1, the line wants kind 2. Place and height are therefore
    // treated separately.
    reference->SetHeightKind(2);
    GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(reference.get());
    GMP::Point3DC place(0, 0, 7);
    // The corner starts at 0, 0 with height 7. Only this number connects it to B.
    place.GetVertex().SetID(static_cast<std::int32_t>(number('B')));
    GMP::LineC segment;
    segment.Create(place, vertex('C'));
    line->AddSegment(segment);
    EXPECT_EQ(FeatureDataC().UpdateLockedPolyline(job, line), 0);
    // East comes from Y and north from X of the coordinate. The height is still the 7 of the
    // corner and not the 50 of the point.
    EXPECT_EQ(*line->GetToPoint(), GMP::Point3DC(coord.Y, coord.X, 7));
  }
}

TEST_F(LockedGeometry, APointHasThePositionOfItsMainCoordinate) {
  // The cartesian coordinate below can be turned into latitude, longitude and height only with an
  // ellipsoid.
  addGrid(job);
  const FeatureDataC data;
  GMP::Point3DC point;
  EXPECT_EQ(data.GetSurveyPoint(job, number('B'), point), 0);
  EXPECT_EQ(point, vertex('B'));
  EXPECT_EQ(point.GetSpatialReference()->GetDatumKind(), 1U);

  KV7_COORD cartesian = satelliteCoordinate(number('C'));
  cartesian.CSysK = 1;
  cartesian.HghtK = 1;
  // The 6378137 is the large half axis of the ellipsoid. On the x axis latitude and longitude are
  // 0, and what exceeds the half axis is the height, here 100.
  cartesian.X = 6378137 + 100;  // on the equator, 100 m up
  cartesian.Y = cartesian.Z = 0;
  ASSERT_EQ(KV7_Update(job, cartesian, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(data.GetSurveyPoint(job, number('C'), point), 0);
  EXPECT_NEAR(point.GetVertex().GetX(), 0, 1e-9);
  EXPECT_NEAR(point.GetVertex().GetY(), 0, 1e-9);
  EXPECT_NEAR(point.GetVertex().GetZ(), 100, 1e-3);
  // Cartesian coordinates are not returned as such but as latitude, longitude and height, which is
  // system kind 2.
  EXPECT_EQ(point.GetSpatialReference()->GetSystemKind(), 2U);

  KV7_COORD height = coordinateOf('D', 0);
  height.PntNum = height.APntNum = number('D');
  // This kind of coordinate has a height only. The call succeeds nevertheless and reports the
  // missing place as NaN.
  height.CSysK = 4;
  height.HghtK = 2;
  height.Z = 7;
  ASSERT_EQ(KV7_Update(job, height, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(data.GetSurveyPoint(job, number('D'), point), 0);
  EXPECT_TRUE(std::isnan(point.GetVertex().GetX()));
  EXPECT_EQ(point.GetVertex().GetZ(), 7);

  setPoint('E', 0, PointState::gone);
  // A point without a position, the number 0 and a number that is not in the job. Each fails and
  // leaves the caller's point as it was, here with the 7 from the call before.
  for (const std::uint32_t gone : {number('E'), 0U, 4711U}) {
    EXPECT_EQ(data.GetSurveyPoint(job, gone, point), GMP::Failed);
    EXPECT_EQ(point.GetVertex().GetZ(), 7);
  }
}

// Without its ellipsoid the point would seem to lie on the map where it lies in space.
TEST_F(LockedGeometry, APointIsNotPlacedWhileItsEllipsoidIsAwayWithTheMedium) {
  addGrid(job);
  KV7_COORD cartesian = satelliteCoordinate(number('C'));
  // The conversion from space to latitude and longitude needs the ellipsoid, which is not part of
  // the coordinate's own record.
  cartesian.CSysK = cartesian.DatmK = cartesian.HghtK = 1;
  cartesian.X = 6378137 + 100;  // on the equator, 100 m up
  cartesian.Y = 0;
  ASSERT_EQ(KV7_Update(job, cartesian, nullptr, nullptr), KV7_OK);
  // Closing and opening again leaves the job without what it had read before. Otherwise the
  // ellipsoid could still be in memory and its absence would not be noticed.
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const short again = open("Job");
  KV7_PNTINFO info{.APntNum = number('C')};
  KV7_ITERATORSTATE state;  // the point itself is in memory from now on
  ASSERT_EQ(KV7_Find(again, info, state, KV7_KEYTYPE::PointNumber, KV7_COMPTYPE::Equal, 0), KV7_OK);

  // The path ends with a separator, which has to go before the new name is formed.
  const std::string away = directory.substr(0, directory.size() - 1) + " away";
  std::filesystem::rename(directory, away);
  GMP::Point3DC point;
  // The point could be read, its ellipsoid could not. That must be an error and not a position
  // calculated without it.
  EXPECT_EQ(FeatureDataC().GetSurveyPoint(again, number('C'), point), GMP::Failed);
  std::filesystem::rename(away, directory);
  // The failure must not be remembered: once the directory is back, the same call on the same open
  // job succeeds.
  EXPECT_EQ(FeatureDataC().GetSurveyPoint(again, number('C'), point), 0);
  EXPECT_NEAR(point.GetVertex().GetZ(), 100, 1e-3);
}

// A point that was measured again: the line goes to its main coordinate and names that from then
// on.
TEST_F(LockedGeometry, VerticesFollowTheMainCoordinate) {
  KV7_COORD better = coordinateOf('B', shift);
  // This makes it a second coordinate of B. It gets a number of its own, which is asserted below,
  // because otherwise the test could not tell which of the two a corner names.
  better.APntNum = number('B');
  better.coordinateClass = '!';  // goes before the measured one
  ASSERT_EQ(KV7_Add(job, better, nullptr, nullptr), KV7_OK);
  ASSERT_NE(better.PntNum, number('B'));
  // Checks place and number separately, as two points at the same place compare equal even if they
  // name different coordinates.
  const auto expectBetter = [&](const GMP::SegmentCollectionC& figure) {
    GMP::RefCountPtrC<GMP::SegmentC> segment;
    ASSERT_GE(figure.GetSegment(0, segment), 0);
    const auto end = segment->GetToPoint();
    EXPECT_EQ(*end, vertex('B', shift));
    EXPECT_EQ(end->GetVertex().GetID(), static_cast<std::int32_t>(better.PntNum));
  };
  GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(referenceOf(3, 1).get());
  draw(*line, "A-B B-C");
  draw(*area, "A-B B-C C-A");
  // The first round goes from the number of the point to that of the better coordinate, the second
  // starts from the latter.
  for (int i = 0; i < 2; ++i) {  // the new name leads to the same place
    EXPECT_EQ(FeatureDataC().UpdateLockedPolyline(job, line), 0);
    EXPECT_EQ(FeatureDataC().UpdateLockedArea(job, area), 0);
    expectBetter(*line);
    expectBetter(*area);
  }
  // Stored figures name the points. Nothing has moved since, and they are read as they were.
  for (const std::uint32_t each :
       {addFeature("line", line.get(), 4), addFeature("area", area.get(), 4)}) {
    expectBetter(dynamic_cast<GMP::SegmentCollectionC&>(*geometryOf(read(each))));
  }
}

// The position that a line has followed may go: an average, or what was measured wrongly.
TEST_F(LockedGeometry, CornersStayWhileTheirPointsHaveAPosition) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  const GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(referenceOf(3, 1).get());
  const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  // Together the figures contain a line, an arc of three points, an arc with a centre and a curve,
  // so corners, middle points, centres and inner points all have to follow.
  draw(*line, "A-B B(C)D D{E}F");
  draw(*area, "A-B B[Z]D D-A");
  group->SetSpatialReference(referenceOf(3, 1).get());
  group->AddPoints(std::array{vertex('G')});
  const std::array features = {addFeature("line", line.get(), 4), addFeature("area", area.get(), 4),
                               addFeature("group", group.get(), 4),
                               addFeature("tree", line.get(), 4)};
  const GMP::RefCountPtrC<GMP::Point3DC> place = new GMP::Point3DC(vertex('H'));
  place->SetSpatialReference(referenceOf(3, 1).get());
  KV7_FEATURE tree = read(features[3]);
  // The feature was created with the geometry of the line and gets its single point only here. It
  // is the fourth kind of figure that is followed.
  ASSERT_EQ(tree.SetGeometry(place.get()), KV7_OK);
  ASSERT_EQ(KV7_Update(job, tree, 0), KV7_OK);
  // Each feature is first read, changed in something other than its geometry and saved. Only then
  // the places are compared, so a save that lost the connection to the points would show up here
  // or in a later call.
  const auto expectAt = [&](double east) {
    for (const std::uint32_t each : features) {
      KV7_FEATURE edited = read(each);
      edited.FeaTy = 1;
      EXPECT_EQ(KV7_Update(job, edited, 0), KV7_OK);
    }
    const auto geometry = [&](int i) { return geometryOf(read(features.at(i))); };
    EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometry(0)), east), "A-B B(C)D D{E}F");
    EXPECT_EQ(textOf(dynamic_cast<GMP::Area2DC&>(*geometry(1)), east), "A-B B[Z]D D-A");
    const Geometry points = geometry(2);
    ASSERT_EQ(dynamic_cast<GMP::MultipointC&>(*points).GetPointCount(), 1U);
    EXPECT_EQ(*dynamic_cast<GMP::MultipointC&>(*points).GetPoint(0), vertex('G', east));
    EXPECT_EQ(dynamic_cast<GMP::Point3DC&>(*geometry(3)), vertex('H', east));
  };
  // Each point gets a second coordinate to the east, which the figures prefer. They are kept so
  // that they can be deleted again by their numbers.
  std::vector<KV7_COORD> averages;
  for (const char* letter = letters; *letter != 0; ++letter) {
    averages.push_back(coordinateOf(*letter, shift));
    averages.back().APntNum = number(*letter);
    averages.back().coordinateClass = 30;
    ASSERT_EQ(KV7_Add(job, averages.back(), nullptr, nullptr), KV7_OK);
  }
  expectAt(shift);
  KV7_FEATURE edited = read(features[0]);
  Geometry following;  // its vertices name the averages
  // The geometry is taken while the averages exist, and the feature is saved after they are
  // deleted. The saved corners thus name coordinates that are no more and still have to find their
  // points.
  ASSERT_EQ(edited.GetGeometry(following), KV7_OK);
  for (KV7_COORD& average : averages) {
    ASSERT_EQ(KV7_DelByKey(job, average), KV7_OK);
  }
  ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
  expectAt(0);
  // The new position is added before the old one is deleted, so no point is without a position in
  // between. The figures then have to go from the deleted one to the one that is left.
  for (const char* letter = letters; *letter != 0; ++letter) {
    KV7_COORD again = coordinateOf(*letter, shift);
    again.APntNum = number(*letter);
    ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
    KV7_COORD wrong{.PntNum = number(*letter)};
    ASSERT_EQ(KV7_DeleteTechnicalPoint(job, wrong), KV7_OK);
  }
  expectAt(shift);
}

// Its record names positions until then.
TEST_F(LockedGeometry, ALineThatIsLockedLaterNamesItsPoints) {
  KV7_COORD average = coordinateOf('B', 0);
  average.APntNum = number('B');
  average.coordinateClass = 30;
  ASSERT_EQ(KV7_Add(job, average, nullptr, nullptr), KV7_OK);
  GMP::Point3DC end = vertex('B');
  // The corner names the average and not the point. After the average is deleted, this number by
  // itself leads nowhere.
  end.GetVertex().SetID(static_cast<std::int32_t>(average.PntNum));
  GMP::LineC segment;
  segment.Create(vertex('A'), end);
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  line->AddSegment(segment);
  // Stored without the status of a locked feature. The connection to the points has to be made by
  // the update that sets status 4, while the average still exists.
  const std::uint32_t feature = addFeature("line", line.get());
  KV7_FEATURE locked = read(feature);
  locked.status = 4;
  ASSERT_EQ(KV7_Update(job, locked, 0), KV7_OK);
  ASSERT_EQ(KV7_DelByKey(job, average), KV7_OK);
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), "A-B");
  // The line in memory still carries the number of the deleted average. Storing it again must not
  // cost the corner its connection to B.
  ASSERT_EQ(locked.SetGeometry(line.get()), KV7_OK);  // drawn anew by one who knows the numbers
  ASSERT_EQ(KV7_Update(job, locked, 0), KV7_OK);
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), "A-B");
}

// What was measured under a wrong id goes to the right one, with all that was drawn there.
TEST_F(LockedGeometry, CornersGoAlongWithTheirPosition) {
  // Draws a short line and a large one, both with their end at A, since both sizes have to behave
  // alike. The keys of both are returned.
  const auto drawToA = [&](const std::string& name) {
    const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
    const GMP::RefCountPtrC<GMP::Polyline2DC> large = new GMP::Polyline2DC(*line);
    draw(*line, "B-A");
    // Each pass adds a way to B and back, so the large line also ends at A, whatever its length.
    while (large->GetSegmentCount() < largeLine) {
      draw(*large, "A-B B-A");
    }
    return std::array{addFeature(name, line.get(), 4), addFeature("large " + name, large.get(), 4)};
  };
  const auto expectEndAt = [&](const std::array<std::uint32_t, 2>& features, double shift) {
    for (const std::uint32_t each : features) {
      const Geometry geometry = geometryOf(read(each));
      EXPECT_EQ(*dynamic_cast<GMP::Polyline2DC&>(*geometry).GetToPoint(), vertex('A', shift));
    }
  };
  const auto measureAgain = [&](double shift) {
    KV7_COORD coord = coordinateOf('A', shift);
    coord.APntNum = number('A');
    EXPECT_EQ(KV7_Add(job, coord, nullptr, nullptr), KV7_OK);
    return coord;
  };
  KV7_PNTINFO right;
  setText(right.PointID, "right");
  ASSERT_EQ(KV7_Add(job, right), KV7_OK);
  // Takes a copy, so the caller's coordinate still names A. The one in the job moves to the right
  // point.
  const auto correct = [&](KV7_COORD coord) {
    coord.APntNum = right.APntNum;
    EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  };
  // Drawn while A has one position. The lines drawn after the second measurement belong to that
  // one, although they are shown at the first as long as both are at A.
  const std::array early = drawToA("early");
  const KV7_COORD second = measureAgain(shift);
  const std::array late = drawToA("late");
  expectEndAt(late, 0);  // lines go through the first position of a point
  correct(second);
  // The second position has left A. The early lines stay at 0 with the first one, the late ones go
  // along to 1,000.
  expectEndAt(early, 0);
  expectEndAt(late, shift);
  const KV7_COORD third = measureAgain(2 * shift);
  const KV7_COORD fourth = measureAgain(3 * shift);
  KV7_COORD first{.PntNum = number('A')};
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);
  correct(fourth);
  // The first position is deleted and the fourth has left, so the third, at 2,000, is what A still
  // has. When that one goes to the right point as well, the lines follow it there and take the
  // first position of that point, the second measurement at 1,000.
  expectEndAt(early, 2 * shift);  // what was measured in its place stays
  correct(third);
  expectEndAt(early, shift);  // the first one there
}

// Whatever else their points have, and whenever the line was read that is saved.
TEST_F(LockedGeometry, CornersGoBackAndOnWithTheirPositions) {
  KV7_COORD first = coordinateOf('A', 0);  // in the record of its point, but the second one is not
  first.PntNum = number('A');
  KV7_COORD second = coordinateOf('B', 0);
  second.APntNum = number('B');
  first.coordinateClass = second.coordinateClass = '(';  // any other one of a point comes before it
  ASSERT_EQ(KV7_Update(job, first, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(KV7_Add(job, second, nullptr, nullptr), KV7_OK);
  KV7_COORD joined{.PntNum = number('B')};
  // After this B has only the added coordinate, whose number is not that of the point. Both ways
  // of storing a position are thus covered.
  ASSERT_EQ(KV7_DelByKey(job, joined), KV7_OK);
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  std::vector<std::uint32_t> lines = {feature};
  // Looks the point up by its id each time, because its number may change when the coordinate in
  // its own record moves away.
  const auto move = [&](KV7_COORD& coord, const char* id) {
    KV7_PNTINFO point;
    setText(point.PointID, id);
    KV7_ITERATORSTATE state;
    EXPECT_EQ(KV7_Find(job, point, state, KV7_KEYTYPE::PointId, KV7_COMPTYPE::Equal, 0), KV7_OK);
    coord.APntNum = point.APntNum;
    EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  };
  const auto expectLine = [&](const char* text) {
    // Covers the copy as well once it has been added. A copy has to follow like the line it was
    // made from.
    for (const std::uint32_t each : lines) {
      EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(each)))), text);
    }
  };
  // Changes something other than the geometry. The feature may have been read before several
  // moves, and saving it must not undo them.
  const auto save = [&](KV7_FEATURE line) {
    line.FeaTy = 1;
    EXPECT_EQ(KV7_Update(job, line, 0), KV7_OK);
  };
  move(first, "D");
  move(second, "E");
  // The corners go along to D and E and are shown at the better positions that these points have
  // themselves.
  expectLine("D-E");
  save(read(feature));  // at the wrong points
  lines.push_back(addFeature("copy", geometryOf(read(feature)).get(), 4));
  // A further position at E, which lies at the place of C and ranks behind E's own. It matters at
  // the end, when it is the last one left there.
  KV7_COORD other = coordinateOf('C', 0);
  other.APntNum = number('E');
  other.coordinateClass = '(';
  ASSERT_EQ(KV7_Add(job, other, nullptr, nullptr), KV7_OK);
  KV7_COORD home = coordinateOf('E', 0);
  home.PntNum = number('E');
  move(home, "H");  // the point needs another record
  move(first, "F");
  move(second, "D");
  expectLine("F-D");
  move(first, "A");
  move(second, "B");
  expectLine("A-B");
  KV7_FEATURE earlier = read(feature);
  Geometry following;
  ASSERT_EQ(earlier.GetGeometry(following), KV7_OK);
  storage::Job* open = nullptr;
  ASSERT_EQ(KV7_SelectDatabase(job, open), storage::Status::ok);
  // The two positions exchange their points within one commit and then change back. In between
  // both belong to the same point, so a corner that followed points instead of positions would end
  // up at the wrong one.
  for (const auto& [a, b] : {std::pair{"B", "A"}, {"A", "B"}}) {
    storage::Call exchanging(*open);
    move(first, a);
    move(second, b);
    ASSERT_EQ(exchanging.end(storage::Status::ok), storage::Status::ok);
    // Saved as it was read before the exchange. The numbers in it must be understood by the
    // positions they stood for then.
    save(earlier);
    expectLine("A-B");  // each corner with its position
  }
  // A now has another position, so the corner could stay there when the first one leaves. It has
  // to go along to D nevertheless.
  KV7_COORD again = coordinateOf('G', 0);
  again.APntNum = first.APntNum;
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  move(first, "D");
  expectLine("D-B");
  save(earlier);
  expectLine("D-B");
  // This geometry was taken before all these moves and is updated directly, without being read
  // from the job again.
  EXPECT_EQ(FeatureDataC().UpdateLockedGeometry(job, following), 0);
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*following)), "D-B");
  move(second, "E");
  const KV7_FEATURE unseen = read(feature);  // nobody asks for its geometry
  ASSERT_EQ(KV7_DelByKey(job, second), KV7_OK);
  save(unseen);
  // E's own position went to H earlier and the second one is deleted. What E still has is the one
  // at the place of C.
  expectLine("D-C");
}

// After its position was deleted a point may have none for a while.
TEST_F(LockedGeometry, CornersWaitForAPositionAndGoAlongWithIt) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  const auto expectLine = [&](const char* text) {
    EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), text);
  };
  // What was measured there keeps the record of the point from the next position.
  insert(job, KV7_RECTYPE::ZntMeasurement, KV7_ZNT_MEASUREMENT{.ReTPN = number('A')});
  KV7_COORD first{.PntNum = number('A')};
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);
  // A has no position, so only B is left of the line.
  expectLine("B-B");
  storage::Job* open = nullptr;
  ASSERT_EQ(KV7_SelectDatabase(job, open), storage::Status::ok);
  {
    // Left without calling end, so what happens within the block is taken back. Inside it the new
    // position already counts.
    storage::Call failing(*open);
    KV7_COORD again = coordinateOf('D', 0);
    again.APntNum = number('A');
    EXPECT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
    expectLine("D-B");
  }
  KV7_PNTCOORD other;  // has the number of the one that was taken back
  setText(other.info.PointID, "other");
  other.coord = coordinateOf('E', 0);
  ASSERT_EQ(KV7_Add(job, other, nullptr, nullptr), KV7_OK);
  // The number of the position that was taken back is in use again, but by another point. The
  // corner waits for A and must not take the number for an answer.
  expectLine("B-B");
  KV7_COORD better = coordinateOf('G', 0);
  better.APntNum = number('A');
  ASSERT_EQ(KV7_Add(job, better, nullptr, nullptr), KV7_OK);
  expectLine("G-B");
  // Deletes the position that the target point had, so that the moved one is its only one. The
  // text of a line then shows that the corner follows the moved position and not one that was
  // there before.
  const auto moveTo = [&](KV7_COORD& coord, char point) {  // and leave it alone there
    coord.APntNum = number(point);
    EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
    KV7_COORD there{.PntNum = number(point)};
    EXPECT_EQ(KV7_DelByKey(job, there), KV7_OK);
  };
  moveTo(better, 'F');
  expectLine("G-B");
  // The corner now waits at F, where its position was last, and no longer at A.
  ASSERT_EQ(KV7_DelByKey(job, better), KV7_OK);
  KV7_COORD next = coordinateOf('E', 0);  // not a new one, but it has come from elsewhere
  next.PntNum = number('E');
  next.APntNum = number('F');
  // E's position comes to F and ends the waiting there. From then on the corner belongs to it and
  // goes along to H.
  ASSERT_EQ(KV7_Update(job, next, nullptr, nullptr), KV7_OK);
  moveTo(next, 'H');
  expectLine("E-B");
}

TEST_F(LockedGeometry, CornersWaitAtThePointThatADeletedPositionLeaves) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  const auto expectLine = [&](const char* text) {
    EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), text);
  };
  setPoint('A', 0, PointState::gone);
  expectLine("B-B");
  KV7_COORD deleted = coordinateOf('A', 0);
  deleted.PntNum = number('A');
  // The deleted coordinate is assigned to C while it stays deleted. The corner must not go along:
  // it waits at A, the point that the position had when it was deleted.
  deleted.APntNum = number('C');
  deleted.status = 1;
  // The last one of the other point leaves it in the same commit: it has no part in this.
  KV7_COORD last = coordinateOf('E', 0);
  last.APntNum = number('C');
  ASSERT_EQ(KV7_Add(job, last, nullptr, nullptr), KV7_OK);
  setPoint('C', 0, PointState::gone);
  last.APntNum = number('D');
  storage::Job* open = nullptr;
  ASSERT_EQ(KV7_SelectDatabase(job, open), storage::Status::ok);
  // One commit in which a deleted coordinate arrives at C and the last valid one leaves it. If the
  // two were confused, the corner would follow to D and the line would read E-B or D-B.
  storage::Call together(*open);
  EXPECT_EQ(KV7_Update(job, deleted, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(KV7_Update(job, last, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(together.end(storage::Status::ok), storage::Status::ok);
  expectLine("B-B");
  KV7_PNTINFO point;
  setText(point.PointID, "A");
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, point, state, KV7_KEYTYPE::PointId, KV7_COMPTYPE::Equal, 0), KV7_OK);
  // The new position comes to A, found by its id. That the corner takes it proves where it has
  // waited.
  KV7_COORD again = coordinateOf('D', 0);
  again.APntNum = point.APntNum;
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  expectLine("D-B");
}

// Programs save more than they have changed.
TEST_F(LockedGeometry, CornersThatWaitStayInWhatIsOnlyReadAndSaved) {
  const auto grid = referenceOf(3, 1);
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(grid.get());
  const GMP::RefCountPtrC<GMP::Polyline2DC> large = new GMP::Polyline2DC(grid.get());
  const GMP::RefCountPtrC<GMP::Polyline2DC> arcs = new GMP::Polyline2DC(grid.get());
  const GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(grid.get());
  const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  group->SetSpatialReference(grid.get());
  // A is in the middle of each figure here: as an inner corner, as the middle of an arc, as an
  // inner point of a curve and as a member of a group. Figures of all these kinds have to remember
  // it while it has no position.
  group->AddPoints(std::array{vertex('B'), vertex('A'), vertex('C')});
  draw(*line, "A-B");
  draw(*arcs, "B(A)C C[Z]E E{AF}G");
  draw(*area, "B-A A-C C-B");
  while (large->GetSegmentCount() < largeLine) {
    draw(*large, "B-A A-C C-B");
  }
  std::vector<std::uint32_t> features;
  for (const GMP::GeometryBaseC* each : std::initializer_list<const GMP::GeometryBaseC*>{
           line.get(), large.get(), arcs.get(), area.get(), group.get()}) {
    features.push_back(addFeature(std::to_string(features.size()), each, 4));
  }
  // Lists the places of the corners in their order, which allows figures of different types to be
  // compared in the same way.
  const auto placesOf = [&](std::uint32_t feature) {
    std::vector<std::pair<double, double>> places;
    (void)storage::withIds(geometryOf(read(feature)), [&](const GMP::VertexC& corner) {
      places.emplace_back(corner.GetX(), corner.GetY());
    });
    return places;
  };
  for (const char* letter = letters; *letter != 0; ++letter) {
    setPoint(*letter, shift);
  }
  // The places while all points have a position. At the end the figures have to be the same again.
  std::vector<std::vector<std::pair<double, double>>> whole;
  std::ranges::transform(features, std::back_inserter(whole), placesOf);
  KV7_COORD first{.PntNum = number('A')};
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);
  for (const std::uint32_t each : features) {
    // What is read now lacks A. Saving it must change nothing in what is shown, but must not make
    // the loss of A final either.
    const auto shown = placesOf(each);
    KV7_FEATURE edited = read(each);
    edited.FeaTy = 1;
    ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
    EXPECT_EQ(placesOf(each), shown);
  }
  EXPECT_EQ(onMap(job, FeatureTest::area(shift - 60, -60, shift + 60, 60)),
            features);  // what is saved is found where its points are
  KV7_FEATURE changed = read(features[0]);
  // A new geometry replaces the old one, and with it the corner that waits for A. So the expected
  // places of this feature are taken anew below.
  const GMP::RefCountPtrC<GMP::Polyline2DC> other = new GMP::Polyline2DC(grid.get());
  draw(*other, "B-D");
  ASSERT_EQ(changed.SetGeometry(other.get()), KV7_OK);
  ASSERT_EQ(KV7_Update(job, changed, 0), KV7_OK);
  whole[0] = placesOf(features[0]);
  KV7_COORD again = coordinateOf('A', shift);
  again.APntNum = number('A');
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  for (std::size_t i = 0; i < features.size(); ++i) {
    // The four that were only read and saved get A back at its position in the figure; the one
    // that was redrawn stays B-D.
    EXPECT_EQ(placesOf(features[i]), whole[i]) << i;
  }
  KV7_COORD last{.PntNum = number('D')};
  KV7_PNTINFO point{.APntNum = number('D')};
  ASSERT_EQ(KV7_DelByKey(job, last), KV7_OK);
  // First the position and then the point itself is deleted. For such a corner there is nothing to
  // wait for, so the save removes it and the line is no longer found at the place of D.
  ASSERT_EQ(KV7_DelByKey(job, point), KV7_OK);
  changed = read(features[0]);
  ASSERT_EQ(KV7_Update(job, changed, 0), KV7_OK);
  const Numbers atD = onMap(job, FeatureTest::area(shift + 30, -40, shift + 40, -30));
  EXPECT_EQ(std::ranges::count(atD, features[0]), 0);  // nothing is left that may come back
}

// The last post of a fence was measured badly, and the fence goes on before that is done again.
TEST_F(LockedGeometry, CornersThatWaitStayInALineThatGoesOn) {
  // A line that is stored, shortened by deleted positions, continued by a program and then
  // completed again. The two expected texts are for the time without the positions and for the
  // time after they have returned.
  struct Fence {
    std::string before;
    std::string deleted;
    std::string added;
    std::string meanwhile;
    std::string after;
    // Has a default, so the rows that need no such points can leave it out.
    std::string unplaced = {};
  };
  // In the first row the program sees A-B and adds B-D D-E. When C returns, it is put between B
  // and D, where it was. In the fourth row it sees A-A, which disappears once A-D is added. An arc
  // is not bent to a corner that returns: A-B B(D)E stays. In the row with C and F, the new end F
  // is kept and C is given up.
  for (const Fence& each : std::vector<Fence>{
           {"A-B B-C", "C", "B-D D-E", "A-B B-D D-E", "A-B B-C C-D D-E"},
           {"A-B B-C", "C", "B-D D(E)F", "A-B B-D D(E)F", "A-B B-C C-D D(E)F"},
           {"A-B | D-E E-F", "F", "E-G", "A-B | D-E E-G", "A-B | D-E E-F F-G"},
           {"A-B", "B", "A-D", "A-D", "A-B B-D"},  // A was left alone
           {"A-B", "AB", "", "", "A-B"},
           {"A-B B(C)D", "C", "D-A", "A-B B-D D-A", "A-B B(C)D D-A"},
           {"A-B B-C", "C", "B(D)E", "A-B B(D)E", "A-B B(D)E"},  // an arc begins where it was drawn
           {"A-B B-C", "CF", "B-F", "A-B", "A-B B-F"},         // what was drawn is not lost for it
           {"A-B B-C", "", "B-D", "A-B B-D", "A-B B-D", "C"},  // nor cut by a point without a place
       }) {
    SCOPED_TRACE(each.before + ", deleted " + each.deleted + ", added " + each.added);
    const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
    draw(*line, each.before);
    const std::uint32_t feature = addFeature(each.before + each.added, line.get(), 4);
    KV7_COORD second = coordinateOf('E', 0);  // a corner has its anchor also where others are drawn
    second.APntNum = number('E');
    ASSERT_EQ(KV7_Add(job, second, nullptr, nullptr), KV7_OK);
    const auto expectLine = [&](const std::string& text) {
      EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), text);
    };
    for (const char letter : each.deleted) {
      KV7_COORD wrong{.PntNum = number(letter)};
      ASSERT_EQ(KV7_DelByKey(job, wrong), KV7_OK);
    }
    for (const char letter : each.unplaced) {
      setPoint(letter, 0, PointState::unplaced);
    }
    // Read only now, so the program gets the shortened line and draws on from its last visible
    // corner.
    KV7_FEATURE edited = read(feature);
    Geometry longer;
    ASSERT_EQ(edited.GetGeometry(longer), KV7_OK);
    // The geometry is not set again: what was drawn on the one that GetGeometry returned is saved
    // with the feature.
    draw(dynamic_cast<GMP::Polyline2DC&>(*longer), each.added);
    ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
    expectLine(each.meanwhile);
    for (const char letter : each.deleted) {
      KV7_COORD again = coordinateOf(letter, 0);
      again.APntNum = number(letter);
      ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
    }
    // An unplaced point that gets its place back has to stay out of the line: it was not deleted,
    // so nothing waits for it.
    for (const char letter : each.unplaced) {
      setPoint(letter, 0);
    }
    expectLine(each.after);
  }
}

// The next post was measured under the id of the last one, which now has two positions.
TEST_F(LockedGeometry, CornersThatWaitStayWhenTheNextOneHasAWrongId) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B B-C");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  KV7_COORD bad{.PntNum = number('C')};
  ASSERT_EQ(KV7_DelByKey(job, bad), KV7_OK);
  // Lies at the place of D but belongs to B, which still has its own position.
  KV7_COORD next = coordinateOf('D', 0);
  next.APntNum = number('B');
  ASSERT_EQ(KV7_Add(job, next, nullptr, nullptr), KV7_OK);
  KV7_FEATURE edited = read(feature);
  Geometry longer;
  ASSERT_EQ(edited.GetGeometry(longer), KV7_OK);
  GMP::Point3DC end = vertex('D');
  // The new corner is drawn at D and names B, like the corner in front of it. It has to be tied to
  // the second position by its place, since the number alone would make both the same.
  end.GetVertex().SetID(static_cast<std::int32_t>(number('B')));
  GMP::LineC segment;
  segment.Create(vertex('B'), end);
  dynamic_cast<GMP::Polyline2DC&>(*longer).AddSegment(segment);
  ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
  // The corrected position takes the last corner to D. C has to return between B and D and not
  // behind them.
  next.APntNum = number('D');
  ASSERT_EQ(KV7_Update(job, next, nullptr, nullptr), KV7_OK);
  KV7_COORD again = coordinateOf('C', 0);
  again.APntNum = number('C');
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), "A-B B-C C-D");
}

// Also where a corner got another anchor after the line was read.
TEST_F(LockedGeometry, WhatIsSavedIsFoundWhereItsPointsAre) {
  // A second position at the same place, so the shown line does not tell which of the two its
  // corner belongs to.
  KV7_COORD second = coordinateOf('A', 0);
  second.APntNum = number('A');
  ASSERT_EQ(KV7_Add(job, second, nullptr, nullptr), KV7_OK);
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  // Read before the points move, while its geometry is asked for only afterwards.
  KV7_FEATURE edited = read(addFeature("line", line.get(), 4));
  setPoint('A', shift);
  setPoint('B', shift);
  Geometry shown;
  ASSERT_EQ(edited.GetGeometry(shown), KV7_OK);
  // This changes what the corner at A belongs to, after the feature was read. The save has to cope
  // with a record that is newer than its copy.
  ASSERT_EQ(KV7_DelByKey(job, second), KV7_OK);
  ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
  // The map has to know the line at the new places. The second search makes sure that its old
  // extent is not left behind.
  EXPECT_EQ(onMap(job, FeatureTest::area(shift - 60, -60, shift + 60, 60)), Numbers{edited.key});
  EXPECT_EQ(onMap(job, FeatureTest::area(-60, -60, 60, 60)), Numbers{});
}

TEST_F(LockedGeometry, CornersThatWaitStayWhenOthersMoveBeforeTheLineIsSaved) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "B-A A-C");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  KV7_COORD first{.PntNum = number('A')};
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);
  KV7_FEATURE edited = read(feature);
  Geometry shown;
  ASSERT_EQ(edited.GetGeometry(shown), KV7_OK);
  // The neighbours move after the geometry was taken, so what is saved has both at their old
  // places. Finding the gap at A by comparing places would fail here.
  setPoint('B', shift);
  setPoint('C', shift);
  ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
  KV7_COORD again = coordinateOf('A', shift);
  again.APntNum = number('A');
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature))), shift), "B-A A-C");
}

// In a job with lines, too, whatever has become of these.
TEST_F(LockedGeometry, APointIsMeasuredAgainBesideADamagedPosition) {
  // An unusual value, so that its eight bytes can be found in the file of the closed job.
  constexpr double unique = 12345.678;
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "B-C");
  addFeature("line", line.get(), 4);
  insert(job, KV7_RECTYPE::ZntMeasurement, KV7_ZNT_MEASUREMENT{.ReTPN = number('A')});
  KV7_COORD damaged = coordinateOf('A', 0);
  // Copied before the value is changed, so both belong to A and only the damaged one has the value
  // that is searched for.
  KV7_COORD sound = damaged;
  damaged.X = unique;
  damaged.APntNum = sound.APntNum = number('A');
  ASSERT_EQ(KV7_Add(job, damaged, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(KV7_Add(job, sound, nullptr, nullptr), KV7_OK);
  KV7_COORD first{.PntNum = number('A')};
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);
  // The files are changed directly, which needs a job that is closed and has written everything.
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  Bytes bytes = getFile(directory + "Job.X01");
  const auto place = std::ranges::search(bytes, std::bit_cast<std::array<char, 8>>(unique));
  ASSERT_FALSE(place.empty());
  // Flipping one bit is enough: the record remains in its place with its length but no longer has
  // the content that was written.
  place.front() ^= 1;
  putFile(directory + "Job.X01", bytes);
  bytes = getFile(directory + "Job.X16");
  std::fill(bytes.begin() + 1024, bytes.end(), 'x');
  putFile(directory + "Job.X16", bytes);
  const short handle = open("Job");
  KV7_COORD again = coordinateOf('A', 0);
  again.APntNum = number('A');
  // Neither the damaged neighbour nor the damaged file of the lines may prevent a new measurement
  // at the same point, nor the deletion of the sound one after it.
  EXPECT_EQ(KV7_Add(handle, again, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(KV7_DelByKey(handle, sound), KV7_OK);
}

TEST_F(LockedGeometry, ALineThatIsSavedWhileItCannotFollowKeepsItsShapeLater) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  KV7_COORD next = coordinateOf('C', 0);  // under the wrong id
  // A now has a second position at the place of C. The line still belongs to the first.
  next.APntNum = number('A');
  ASSERT_EQ(KV7_Add(job, next, nullptr, nullptr), KV7_OK);
  KV7_COORD b = coordinateOf('B', 0);
  b.PntNum = b.APntNum = number('B');
  // B can no longer be brought into the grid, so the line can not be updated when it is read and
  // saved now.
  b.CSysK = 2;  // without an ellipsoid
  ASSERT_EQ(KV7_Update(job, b, nullptr, nullptr), KV7_OK);
  KV7_FEATURE edited = read(feature);
  edited.FeaTy = 1;
  ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
  b.CSysK = 3;
  ASSERT_EQ(KV7_Update(job, b, nullptr, nullptr), KV7_OK);
  // The wrong position leaves A. If the save had tied the corner to it, the line would now be
  // drawn to another place.
  next.APntNum = number('Z');
  ASSERT_EQ(KV7_Update(job, next, nullptr, nullptr), KV7_OK);
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), "A-B");
}

TEST_F(LockedGeometry, CornersFollowPositionsThatOneCommitMoves) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  // A point without a position of its own, so both corners can only meet at what is moved there.
  KV7_PNTINFO wrong;
  setText(wrong.PointID, "wrong");
  ASSERT_EQ(KV7_Add(job, wrong), KV7_OK);
  storage::Job* open = nullptr;
  ASSERT_EQ(KV7_SelectDatabase(job, open), storage::Status::ok);
  KV7_COORD a = coordinateOf('A', 0);
  KV7_COORD b = coordinateOf('B', 0);
  a.PntNum = number('A');
  b.PntNum = number('B');
  const auto move = [&](KV7_COORD& coord, std::uint32_t point) {
    coord.APntNum = point;
    EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  };
  const auto expectLine = [&](const char* text) {
    EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), text);
  };
  storage::Call together(*open);
  move(a, wrong.APntNum);
  move(b, wrong.APntNum);
  ASSERT_EQ(together.end(storage::Status::ok), storage::Status::ok);
  // Both positions are at one point now, and a line goes through the first of them: both corners
  // are shown at the place of A.
  expectLine("A-A");
  // Though both corners were shown at the same place, each has kept its own position. So only the
  // second one leaves for C.
  move(b, number('C'));
  expectLine("A-B");  // of the two positions there, the first
  storage::Call deleting(*open);
  move(b, number('D'));
  // Moved and deleted in one commit: the corner has to go along first and then stay at D, taking
  // D's own position.
  EXPECT_EQ(KV7_DelByKey(job, b), KV7_OK);
  ASSERT_EQ(deleting.end(storage::Status::ok), storage::Status::ok);
  expectLine("A-D");
}

TEST_F(LockedGeometry, CornersStayWithAPositionWhoseDeletionIsRefused) {
  using SDI::VyxMdbInterface;
  auto* const program = VyxMdbInterface::getVyxMdbInterface();
  // While this function is set and returns 0, a position with a link can be changed. Without it
  // such a change is refused, which the test uses below.
  program->set_pfUpdateMdbPointRecord(
      [](const SDI::GPSMeasDataImplC*, VyxMdbInterface::SDI_ADDITIONAL_POINTDATA&) { return 0; });
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  KV7_COORD measured = coordinateOf('A', 0);
  measured.PntNum = number('A');
  measured.mdbLink[0] = 'm';
  KV7_COORD other = coordinateOf('C', 0);
  other.PntNum = number('C');
  // Ranks behind the other positions of a point, so the corner is shown at the place of the point
  // that it has been moved to.
  measured.coordinateClass = other.coordinateClass = '(';
  const std::uint32_t right = number('E');
  const auto move = [&](KV7_COORD& coord, std::uint32_t point) {
    coord.APntNum = point;
    EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  };
  move(measured, number('D'));
  storage::Job* open = nullptr;
  ASSERT_EQ(KV7_SelectDatabase(job, open), storage::Status::ok);
  storage::Call together(*open);
  move(other, right);
  program->set_pfUpdateMdbPointRecord(nullptr);
  // The deletion is refused in the middle of a commit that has already moved another position and
  // still succeeds. The corner must not be released for a deletion that did not happen.
  EXPECT_EQ(KV7_DelByKey(job, measured), KV7_INVALID_DATA);
  ASSERT_EQ(together.end(storage::Status::ok), storage::Status::ok);
  // Without its link the position can be moved again although the function is no longer set.
  measured.mdbLink[0] = 0;
  move(measured, number('B'));
  // The corner has followed to B. Had it been released by the refused deletion, it would have
  // stayed at D.
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(feature)))), "B-B");
}

TEST_F(LockedGeometry, ALineIsCopiedByTheCommitThatReplacesItsPosition) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  // Taken before the commit, so its end names the position of B that is about to be deleted.
  const Geometry earlier = geometryOf(read(addFeature("line", line.get(), 4)));
  storage::Job* open = nullptr;
  ASSERT_EQ(KV7_SelectDatabase(job, open), storage::Status::ok);
  storage::Call together(*open);
  KV7_COORD again = coordinateOf('D', 0);
  again.APntNum = number('B');
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  KV7_COORD wrong{.PntNum = number('B')};
  ASSERT_EQ(KV7_DelByKey(job, wrong), KV7_OK);
  // Added when the old position is already deleted but nothing is committed yet. The corner has to
  // find the replacement from what this commit has done so far.
  const std::uint32_t copy = addFeature("copy", earlier.get(), 4);
  ASSERT_EQ(together.end(storage::Status::ok), storage::Status::ok);
  EXPECT_EQ(textOf(dynamic_cast<GMP::Polyline2DC&>(*geometryOf(read(copy)))), "A-D");
}

TEST_F(LockedGeometry, ALineThatIsLockedNoMoreStaysAsItIs) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  // Both positions of B, and later the third one, lie at the same place. A change in the line
  // could thus be seen only in the numbers of its corners.
  KV7_COORD other = coordinateOf('B', 0);
  other.APntNum = number('B');
  ASSERT_EQ(KV7_Add(job, other, nullptr, nullptr), KV7_OK);
  KV7_COORD first{.PntNum = number('B')};
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);  // so its corners are known
  KV7_FEATURE edited = read(feature);
  // Takes away the lock. From here on the corners must keep the numbers that they have, even if
  // these positions are replaced.
  edited.status = 0;
  ASSERT_EQ(KV7_Update(job, edited, 0), KV7_OK);
  const auto idsOf = [&] {
    std::vector<std::int32_t> ids;
    (void)storage::withIds(geometryOf(read(feature)),
                           [&](const GMP::VertexC& corner) { ids.push_back(corner.GetID()); });
    return ids;
  };
  const auto before = idsOf();
  KV7_COORD next = coordinateOf('B', 0);
  next.APntNum = number('B');
  ASSERT_EQ(KV7_Add(job, next, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(KV7_DelByKey(job, other), KV7_OK);
  // The position that the line named is deleted and another one has come. A locked line would have
  // changed to its number.
  EXPECT_EQ(idsOf(), before);
}

TEST_F(LockedGeometry, ManyPointsAndLinesAreCorrectedWithoutReadingAllLinesForEach) {
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B B-C");
  // Processor time is measured, which is less disturbed by other programs than the time on the
  // clock.
  const std::clock_t start = std::clock();
  KV7_FEATURE edited;
  for (int i = 0; i < 1'000; ++i) {
    edited = read(addFeature(std::to_string(i), line.get(), 4));
  }
  const std::clock_t drawn = std::clock();
  // Each turn moves a position to Z, deletes it and saves a line. These are the steps that have to
  // look for corners that belong to a position.
  for (int i = 0; i < 200; ++i) {
    KV7_COORD coord = coordinateOf('A', 0);
    coord.PntNum = addPoint(std::to_string(i));
    coord.APntNum = number('Z');
    EXPECT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
    EXPECT_EQ(KV7_DelByKey(job, coord), KV7_OK);
    edited.FeaTy = static_cast<std::uint8_t>(i);
    EXPECT_EQ(KV7_Update(job, edited, 0), KV7_OK);
  }
  // The limit is taken from the time for drawing 1,000 lines, so it fits slow and fast machines.
  // Reading all lines for each of the 200 points would mean 200,000 reads for one kind of step
  // alone.
  EXPECT_LT(std::clock() - drawn, 5 * (drawn - start));
}

TEST_F(LockedGeometry, ASinglePointStaysWhereItsPlaceIsNotKnown) {
  KV7_COORD cartesian = satelliteCoordinate(number('A'));
  cartesian.CSysK = cartesian.DatmK = 1;  // this datum needs an ellipsoid
  cartesian.X = 6378137;
  ASSERT_EQ(KV7_Update(job, cartesian, nullptr, nullptr), KV7_OK);
  Geometry point = new GMP::Point3DC(vertex('A'));
  // The point exists, only its place can not be calculated. That counts as success and leaves the
  // geometry as it was, unlike a point that is gone, for which the next but one test expects a
  // failure.
  EXPECT_EQ(FeatureDataC().UpdateLockedGeometry(job, point), 0);
  EXPECT_EQ(static_cast<GMP::Point3DC&>(*point), vertex('A'));
}

TEST_F(LockedGeometry, ADeletedPointLeadsToNoOtherOfItsId) {
  KV7_COORD again = coordinateOf('B', 0);
  again.APntNum = number('B');
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  for (const std::uint32_t each : {number('B'), again.PntNum}) {
    KV7_COORD coord{.PntNum = each};
    ASSERT_EQ(KV7_DeleteTechnicalPoint(job, coord), KV7_OK);
  }
  KV7_PNTINFO gone{.APntNum = number('B')};
  ASSERT_EQ(KV7_DeleteAbstractPoint(job, gone), KV7_OK);
  KV7_PNTINFO other{.APntNum = number('C')};
  // C takes over the id that the deleted point had. A search by id would now find C for the old
  // numbers of B.
  setText(other.PointID, "B");
  ASSERT_EQ(KV7_Update(job, other), KV7_OK);
  GMP::Point3DC point;
  EXPECT_EQ(FeatureDataC().GetSurveyPoint(job, number('C'), point), 0);
  // Both numbers of the deleted point have to fail: the one of the point itself and the one of its
  // second coordinate.
  EXPECT_EQ(FeatureDataC().GetSurveyPoint(job, number('B'), point), GMP::Failed);
  EXPECT_EQ(FeatureDataC().GetSurveyPoint(job, again.PntNum, point), GMP::Failed);
}

TEST_F(LockedGeometry, OneUpdateServesAllTypes) {
  const FeatureDataC data;
  setPoint('A', shift);
  Geometry point = new GMP::Point3DC(vertex('A'));
  EXPECT_EQ(data.UpdateLockedGeometry(job, point), 0);
  EXPECT_EQ(static_cast<GMP::Point3DC&>(*point), vertex('A', shift));
  setPoint('A', 0, PointState::gone);
  // For a single point there is no neighbour to go to. The update fails and the point stays where
  // it was moved last.
  EXPECT_EQ(data.UpdateLockedGeometry(job, point), GMP::Failed);
  EXPECT_EQ(static_cast<GMP::Point3DC&>(*point), vertex('A', shift));

  Geometry none;
  // An empty pointer has a result of its own, different from that for a geometry of a type that
  // can not be followed.
  EXPECT_EQ(data.UpdateLockedGeometry(job, none), static_cast<GMP::ResultT>(0x80070057));
  Geometry terrain = new GMP::TerrainModelC;
  EXPECT_EQ(data.UpdateLockedGeometry(job, terrain), GMP::Failed);
  // Has no reference, so it is not known in which system the places of its corners would have to
  // be given.
  GMP::RefCountPtrC<GMP::Polyline2DC> nowhere = new GMP::Polyline2DC;
  EXPECT_EQ(data.UpdateLockedPolyline(job, nowhere), GMP::Failed);
}

}  // namespace
}  // namespace surveyjob::test
