// Counted objects, and points on their way from one spatial reference to another.
#include <gtest/gtest.h>
#include <surveyjob/converter.h>
#include <surveyjob/geometry.h>
#include <surveyjob/values.h>

#include <cmath>
#include <numbers>
#include <thread>

namespace {

using namespace GMP;

// Checks the reference counting that spatial references rely on, and then moves points between
// coordinate systems. The helper utm builds a projected system on the wgs84 ellipsoid from a zone
// and the numbers of its datum and height. Project converts a point's coordinates and gives it the
// target as its new reference, or changes neither. Geographic coordinates are longitude and
// latitude in radians, hence this factor.
constexpr double degree = std::numbers::pi / 180;

TEST(RefCount, TheLastHolderDeletesTheObject) {
  struct Probe : RefCountC {
    explicit Probe(int& alive) : alive(alive) { ++alive; }
    // Copying the base is part of the test: the copy must start with a count of its own and not
    // take over the holders of the original.
    Probe(const Probe& other) : RefCountC(other), alive(other.alive) { ++alive; }
    ~Probe() override { --alive; }
    int& alive;
  };
  int alive = 0;
  {
    RefCountPtrC<Probe> first(new Probe(alive));
    const RefCountPtrC<const Probe> second = first;
    RefCountPtrC<Probe> copy(new Probe(*first));  // counts for itself
    // The original lives on, as second still holds it, so two objects remain.
    first = nullptr;
    EXPECT_EQ(alive, 2);
    // Assigning a pointer to itself must not drop the only holder on the way.
    copy = copy;
    copy = RefCountPtrC<Probe>();
    EXPECT_EQ(alive, 1);
    EXPECT_TRUE(second);
  }
  EXPECT_EQ(alive, 0);
}

CVT::EllipsoidC wgs84() {
  CVT::EllipsoidC ellipsoid;
  ellipsoid.SetSemiMajorAxis(6378137);
  // The familiar figure 298.257223563 is the inverse of the flattening.
  ellipsoid.SetFlattening(1 / 298.257223563);
  return ellipsoid;
}

// The 3 in the reference marks a projected system. Geographic ones have 2 there, as the test below
// shows.
RefCountPtrC<ProjectedCoordinateSystemC> utm(std::uint16_t zone, std::uint32_t datum,
                                             std::uint32_t height) {
  CVT::UtmPrjParamC parameters;
  parameters.SetZoneNumber(zone);
  CVT::ProjectionC projection;
  projection.SetProjectionParameters(parameters);
  RefCountPtrC<ProjectedCoordinateSystemC> system(new ProjectedCoordinateSystemC);
  EXPECT_EQ(system->SetCoordinateReferenceSystem({3, datum, height}), 0);
  EXPECT_EQ(system->SetReferenceEllipsoid(wgs84()), 0);
  EXPECT_EQ(system->SetProjection(projection), 0);
  return system;
}

TEST(SpatialReference, KeepsWhatItIsGiven) {
  const auto system = utm(32, 1, 2);
  EXPECT_TRUE(system->GetCoordinateReferenceSystem().isEqual({3, 1, 2}));
  EXPECT_EQ(system->GetReferenceEllipsoid()->GetSemiMajorAxis(), 6378137);
  // Index 2 is the place of the UTM parameters in the variant.
  EXPECT_EQ(system->GetProjection()->GetProjectionParameters().index(), 2u);
  EXPECT_EQ(system->GetGeoidModel(), nullptr);
  CVT::GeoidModelC geoid;
  geoid.SetName(L"Quasigeoid");
  EXPECT_EQ(system->SetGeoidModel(geoid), 0);
  EXPECT_STREQ(system->GetGeoidModel()->GetName(), L"Quasigeoid");
  const GeographicCoordinateSystemC geographic;
  EXPECT_TRUE(geographic.GetCoordinateReferenceSystem().isEqual({2, 0, 0}));
  EXPECT_EQ(geographic.GetReferenceEllipsoid(), nullptr);
  EXPECT_EQ(UnknownCoordinateSystemC(7).GetSystemKind(), 7u);
}

TEST(Project, BringsPointsFromSystemToSystem) {
  const GeoTransformationSetC& identity = GetActiveCoordSysDef()->GetTransformationSet();
  const RefCountPtrC<SpatialReferenceC> geographic(new GeographicCoordinateSystemC);
  Point3DC point(12 * degree, 55 * degree, 30);
  // The id belongs to the vertex and must survive the conversion.
  point.GetVertex().SetID(17);
  point.SetSpatialReference(geographic.get());
  const auto zone32 = utm(32, 1, 1);
  ASSERT_EQ(point.Project(zone32.get(), identity), 0);
  EXPECT_NEAR(point.GetVertex().GetX(), 691875.632, 0.002);
  EXPECT_NEAR(point.GetVertex().GetY(), 6098907.825, 0.002);
  EXPECT_EQ(point.GetVertex().GetZ(), 30);
  EXPECT_EQ(point.GetVertex().GetID(), 17);
  EXPECT_EQ(point.GetSpatialReference().get(), zone32.get());

  // Same kinds: the coordinates stay, whatever the projection.
  const Point3DC before = point;
  // The system numbers are {3, 1, 1} on both sides, and they alone decide that nothing has to be
  // computed.
  ASSERT_EQ(point.Project(utm(33, 1, 1).get(), identity), 0);
  EXPECT_EQ(point, before);
  // Another datum: by way of longitude and latitude.
  point = before;
  const auto zone33 = utm(33, 2, 1);
  ASSERT_EQ(point.Project(zone33.get(), identity), 0);
  // Longitude 12 is 3 degrees east of the central meridian of zone 32 and 3 degrees west of that
  // of zone 33. The easting falls from about 692000 to about 308000.
  EXPECT_GT(before.GetVertex().GetX() - point.GetVertex().GetX(), 300000);
  ASSERT_EQ(point.Project(geographic.get(), identity), 0);
  // An error of 1e-11 radians is less than a tenth of a millimetre on the ground.
  EXPECT_NEAR(point.GetVertex().GetX(), 12 * degree, 1e-11);
  EXPECT_NEAR(point.GetVertex().GetY(), 55 * degree, 1e-11);
}

TEST(Project, ChangesNothingWhenThereIsNoWay) {
  const GeoTransformationSetC identity;
  const RefCountPtrC<SpatialReferenceC> geographic(new GeographicCoordinateSystemC);
  const RefCountPtrC<SpatialReferenceC> unknown(new UnknownCoordinateSystemC(3));
  const RefCountPtrC<SpatialReferenceC> bare(new ProjectedCoordinateSystemC);
  const RefCountPtrC<SpatialReferenceC> datum3(new GeographicCoordinateSystemC);
  ASSERT_EQ(datum3->SetCoordinateReferenceSystem({2, 3, 0}), 0);
  const auto height1 = utm(32, 1, 1), height2 = utm(32, 1, 2);
  // Each row is one attempt at latitude 0.9. Different height systems stop a point with a height,
  // but not one whose z is NaN. An unknown system can only be projected to itself.
  struct {
    SpatialReferenceC *from, *to;
    double x, z;
    ResultT result;
  } cases[] = {
      {geographic.get(), unknown.get(), 0.2, 1, NoConversion},
      {unknown.get(), geographic.get(), 0.2, 1, NoConversion},
      {unknown.get(), unknown.get(), 0.2, 1, 0},
      {geographic.get(), bare.get(), 0.2, 1, NoConversion},
      {geographic.get(), datum3.get(), 0.2, 1, NoConversion},
      {nullptr, geographic.get(), 0.2, 1, NoConversion},
      {geographic.get(), nullptr, 0.2, 1, NoConversion},
      {height1.get(), height2.get(), 0.2, 1, NoConversion},
      {height1.get(), height2.get(), 0.2, GetQuietNAN4Double(), 0},
      {geographic.get(), height1.get(), GetQuietNAN4Double(), 1, Failed},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Point3DC point(c.x, 0.9, c.z);
    point.SetSpatialReference(c.from);
    EXPECT_EQ(point.Project(c.to, identity), c.result);
    // Holds for the rows with NaN too, as the comparison of points takes two NaN values as equal.
    EXPECT_EQ(point, Point3DC(c.x, 0.9, c.z));
    EXPECT_EQ(point.GetSpatialReference().get(), c.result == 0 ? c.to : c.from);
  }
}

TEST(Project, ThreadsShareAReference) {
  const RefCountPtrC<SpatialReferenceC> geographic(new GeographicCoordinateSystemC);
  const auto grid = utm(32, 1, 0);
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    // All threads use the same two references, so their counts go up and down from several threads
    // at once.
    threads.emplace_back([&, t] {
      for (int i = 0; i < 500; ++i) {
        Point3DC point(0.15 + 1e-5 * i, 0.8 + 1e-3 * t, 0);
        const Point3DC start = point;
        point.SetSpatialReference(geographic.get());
        ASSERT_EQ(point.Project(grid.get(), {}), 0);
        ASSERT_EQ(point.Project(geographic.get(), {}), 0);
        ASSERT_NEAR(point.GetVertex().GetX(), start.GetVertex().GetX(), 1e-11);
      }
    });
  }
  for (std::thread& thread : threads) {
    // A thread that is still joinable when the vector is destroyed would end the program.
    thread.join();
  }
}

TEST(Point3D, ComparesCoordinatesAlone) {
  Point3DC point(5e6, 1, GetQuietNAN4Double());
  point.GetVertex().SetID(4);
  // The tolerance grows with the coordinate. At 5e6 a difference of 1e-6 still counts as equal and
  // 1e-5 does not, while at 1 even 1e-11 is too much.
  EXPECT_EQ(point, Point3DC(5e6 + 1e-6, 1, GetQuietNAN4Double()));
  EXPECT_NE(point, Point3DC(5e6 + 1e-5, 1, GetQuietNAN4Double()));
  EXPECT_NE(point, Point3DC(5e6, 1 + 1e-11, GetQuietNAN4Double()));
  // A missing height equals another missing one, but not a height of 0.
  EXPECT_NE(point, Point3DC(5e6, 1, 0));
  EXPECT_NE(point, Point3DC(INFINITY, 1, GetQuietNAN4Double()));
  EXPECT_EQ(Point3DC(), Point3DC());
}

}  // namespace
