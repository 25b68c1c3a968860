// Every projection against published worked examples, there and back.
#include <gtest/gtest.h>
#include <surveyjob/converter.h>
#include <surveyjob/values.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <utility>

#include "support/process.h"

namespace {

// Angles go to the converter in radians, so each published value in degrees is multiplied by this.
constexpr double degree = std::numbers::pi / 180;

// Adds minutes and seconds to the degrees as they stand, so a western or southern angle needs its
// minus sign in front of the call: -dms(61, 20, 0) is -61.33 degrees, while dms(-61, 20, 0) would
// be -60.67.
constexpr double dms(double degrees, double minutes, double seconds) {
  return (degrees + minutes / 60 + seconds / 3600) * degree;
}

// Holds the axis in metres and the flattening as its inverse, the way such figures are published.
// makeSet() takes the reciprocal, so the second value must not be zero; a zero axis is allowed and
// used as a case for refusal.
struct EllipsoidSize {
  double axis, inverseFlattening;
};
constexpr EllipsoidSize airy{6377563.396, 299.3249646};
constexpr EllipsoidSize bessel{6377397.155, 299.1528128};
constexpr EllipsoidSize clarke1866{6378206.4, 294.9786982};
// Defined by its two half axes, so the inverse flattening comes from a / (a - b): 6378249.2 /
// 21734.2, about 293.466.
constexpr EllipsoidSize clarkeIgn{6378249.2, 6378249.2 / (6378249.2 - 6356515)};
constexpr EllipsoidSize everest{6377298.556, 300.8017};
constexpr EllipsoidSize grs80{6378137, 298.257222101};
constexpr EllipsoidSize wgs84{6378137, 298.257223563};

// Fills in just the reference ellipsoid and the projection. The other parts of the set stay as
// constructed, which the tests for refused transformations rely on: they start from such a set and
// add one part at a time.
CVT::TransformationSetC makeSet(const CVT::ProjectionParamC& parameters, EllipsoidSize size) {
  CVT::EllipsoidC ellipsoid;
  ellipsoid.SetSemiMajorAxis(size.axis);
  ellipsoid.SetFlattening(1 / size.inverseFlattening);
  CVT::ProjectionC projection;
  projection.SetProjectionParameters(parameters);
  CVT::TransformationSetC set;
  set.SetReferenceEllipsoid(ellipsoid);
  set.SetProjection(projection);
  return set;
}

// Sets what the parameter object has of the values that most projections share.
template <class Parameters>
Parameters origin(double lat, double lon, double east, double north, double scale) {
  // Longitude, easting and northing must have setters in each type used here, or the call does not
  // compile. Latitude and scale are optional: for a type without a setter the value given is
  // silently dropped.
  Parameters parameters;
  parameters.SetLambda0(lon);
  parameters.SetFalseE(east);
  parameters.SetFalseN(north);
  // The check has to be made while compiling, since a plain if would still need SetPhi0 to exist
  // in each type.
  if constexpr (requires { parameters.SetPhi0(lat); }) {
    parameters.SetPhi0(lat);
  }
  // Types name their scale setter differently. SetScale is tried first, so a type that had both
  // would get SetScale alone.
  if constexpr (requires { parameters.SetScale(scale); }) {
    parameters.SetScale(scale);
  } else if constexpr (requires { parameters.SetScale0(scale); }) {
    parameters.SetScale0(scale);
  }
  return parameters;
}

// What x and y mean depends on the system: in system 2 they are latitude and longitude in radians,
// in system 3 northing and easting, so north comes before east in both. System 1 has geocentric x,
// y and z.
ODM::PositionC position(std::uint32_t system, std::uint32_t datum, std::uint32_t height, double x,
                        double y, double z) {
  ODM::PositionC value;
  value.system = {system, datum, height};
  value.point = {x, y, z};
  return value;
}

// Wraps a copy of the source and the codes of the target for Convert2 and unwraps the result. A
// ConversionErrorC passes through to the caller, which the tests for refusals need.
ODM::PositionC convert(CVT::ConverterC& converter, const ODM::PositionC& from, std::uint32_t system,
                       std::uint32_t datum, std::uint32_t height) {
  SDI::PositionC source(new ODM::PositionC(from));
  SDI::CoordinateReferenceSystemC target(
      new ODM::CoordinateReferenceSystemC(system, datum, height));
  SDI::PositionC result;
  converter.Convert2(source, target, result);
  // Returned by value, because the wrapper that holds the result ends with this function.
  return *result.GetImpl();
}

// Angles are in radians and lengths in metres, whatever unit the example was published in. East
// stands before north here, but the converted point has them the other way round, so the
// comparison crosses them over. The accuracy applies to the grid values; angles on the way back
// have a fixed limit of their own.
struct Example {
  const char* name;
  CVT::TransformationSetC set;
  double lat, lon, east, north;
  double accuracy;  // half a unit in the last published digit, and a bit for the way back
};

std::vector<Example> examples() {
  std::vector<Example> list;
  list.push_back({"transverse Mercator, Great Britain",
                  makeSet(origin<CVT::TransverseMercatorPrjParamC>(49 * degree, -2 * degree, 400000,
                                                                   -100000, 0.9996012717),
                          airy),
                  dms(52, 39, 27.2531), dms(1, 43, 4.5177), 651409.903, 313177.270, 0.001});
  // The zone number stands for all that the other entries spell out: zone 32 has its central
  // meridian at 9 degrees east, so this place lies 3 degrees off it, on the edge of the zone.
  CVT::UtmPrjParamC utm;
  utm.SetZoneNumber(32);
  list.push_back({"UTM, zone 32 north", makeSet(utm, grs80), 55 * degree, 12 * degree, 691875.6321,
                  6098907.8250, 0.0001});
  // The latitude was published in gon, of which 100 make a right angle: 55 * 0.9 is 49.5 degrees.
  // The longitude is in radians already.
  auto lambert =
      origin<CVT::LambertPrjParamC>(55 * 0.9 * degree, 0.04079234433, 600000, 200000, 0.99987734);
  // With one parallel, the cone touches at the latitude of origin, so both latitudes must be the
  // same 49.5 degrees.
  lambert.SetPhi(lambert.GetPhi0());
  // Calculated by its publisher from a cone constant of nine digits.
  list.push_back({"Lambert, one parallel, France", makeSet(lambert, clarkeIgn), 0.8726646260,
                  0.1455120990, 1029705.0818, 272723.8510, 0.003});
  // The false easting of 609601.2192 m is 2,000,000 US survey feet. The scale is 1 because two
  // standard parallels already settle it.
  auto texas = origin<CVT::Lambert2PrjParamC>(dms(27, 50, 0), -99 * degree, 609601.2192, 0, 1);
  texas.SetPhi1(dms(28, 23, 0));
  texas.SetPhi2(dms(30, 17, 0));
  // The US survey foot, not the international one of 0.3048 m. The difference of two millionths
  // matters: over 2963503.91 feet it comes to 1.8 m, while the example is held to 2 mm.
  constexpr double foot = 1200.0 / 3937;
  list.push_back({"Lambert, two parallels, Texas", makeSet(texas, clarke1866), dms(28, 30, 0),
                  -96 * degree, 2963503.91 * foot, 254759.80 * foot, 0.002});
  // Published with the grid angle of the next one; here the grid is turned to the azimuth instead.
  auto borneo = origin<CVT::ObliqueMercatorPrjParamC>(4 * degree, 115 * degree, 590476.87,
                                                      442857.65, 0.99984);
  borneo.SetAngle(dms(53, 18, 56.9537));
  // Azimuth less grid angle: 0 degrees 11' 8.5852", or about 0.00324 radians.
  const double turn = borneo.GetAngle() - dms(53, 7, 48.3685);
  // The grid is turned about its false origin, so the offsets from there are turned and not the
  // full ordinates: about 88768.86 m east and 153705.13 m north.
  const double east = 679245.73 - borneo.GetFalseE(), north = 596562.78 - borneo.GetFalseN();
  // A clockwise turn of the published point, which moves it about 498 m east and 289 m south. The
  // false origin is added again afterwards.
  list.push_back({"oblique Mercator by azimuth, Borneo", makeSet(borneo, everest),
                  dms(5, 23, 14.1129), dms(115, 48, 19.8196),
                  borneo.GetFalseE() + east * std::cos(turn) + north * std::sin(turn),
                  borneo.GetFalseN() + north * std::cos(turn) - east * std::sin(turn), 0.006});
  auto skewed = origin<CVT::RectifiedSkewedOrthoPrjParamC>(4 * degree, 115 * degree, 590476.87,
                                                           442857.65, 0.99984);
  skewed.SetAngle(dms(53, 7, 48.3685));
  // With choice 1 the angle is taken as the grid angle, so the published ordinates serve as they
  // are. The entry above leaves the choice alone and gives an azimuth.
  skewed.SetAngleChoice(1);
  list.push_back({"rectified skewed by grid angle, Borneo", makeSet(skewed, everest),
                  dms(5, 23, 14.1129), dms(115, 48, 19.8196), 679245.73, 596562.78, 0.006});
  auto swiss = origin<CVT::ObliqueMercatorPrjParamC>(dms(46, 57, 8.66), dms(7, 26, 22.5), 2600000,
                                                     1200000, 1);
  // The line leaves the centre at a right angle to the meridian. That is a limiting case in the
  // formulas of this projection, so it has an example of its own, and further latitudes in the
  // test of the centre below.
  swiss.SetAngle(90 * degree);
  list.push_back({"oblique Mercator due east, Switzerland", makeSet(swiss, bessel),
                  dms(47, 3, 28.95659), dms(8, 29, 11.11127), 2679520.05, 1212273.44, 0.006});
  // Metres in a link. The axis was published in links too and has to be converted along with the
  // ordinates: 31706587.88 links are about 6378293.65 m.
  constexpr double link = 0.201166195164;
  list.push_back({"Cassini-Soldner, Trinidad",
                  makeSet(origin<CVT::CassiniSoldnerPrjParamC>(dms(10, 26, 30), -dms(61, 20, 0),
                                                               430000 * link, 325000 * link, 1),
                          {31706587.88 * link, 294.2606764}),
                  10 * degree, -62 * degree, 66644.94 * link, 82536.22 * link, 0.002});
  // Published with a scale of 0.997, which is taken out here.
  list.push_back({"Mercator, Indonesia",
                  makeSet(origin<CVT::MercatorPrjParamC>(0, 110 * degree, 0, 0, 1), bessel),
                  -3 * degree, 120 * degree, (5009726.58 - 3900000) / 0.997,
                  (569150.82 - 900000) / 0.997, 0.006});
  // The latitude of origin names the pole. It has to be a pole: 80 degrees is among the refused
  // cases below.
  list.push_back(
      {"polar stereographic, north",
       makeSet(origin<CVT::PolarStereographicPrjParamC>(90 * degree, 0, 2000000, 2000000, 0.994),
               wgs84),
       73 * degree, 44 * degree, 3320416.75, 632668.43, 0.006});
  list.push_back({"double stereographic, Netherlands",
                  makeSet(origin<CVT::DoubleStereographicPrjParamC>(
                              dms(52, 9, 22.178), dms(5, 23, 15.5), 155000, 463000, 0.9999079),
                          bessel),
                  53 * degree, 6 * degree, 196105.283, 557057.739, 0.001});
  return list;
}

// Converts each example to the grid and from there back to latitude and longitude, with the same
// datum and height codes on both sides, so that only the projection is at work.
TEST(Projection, MeetsWorkedExamples) {
  for (const Example& example : examples()) {
    SCOPED_TRACE(example.name);
    // A new converter for each example, so that nothing kept from an earlier set can help or harm
    // the next.
    CVT::ConverterC converter;
    converter.SetTransformationSet(example.set);
    const auto grid =
        convert(converter, position(2, 1, 1, example.lat, example.lon, 12.5), 3, 1, 1);
    // The grid point has its northing in x and its easting in y.
    EXPECT_NEAR(grid.point.x, example.north, example.accuracy);
    EXPECT_NEAR(grid.point.y, example.east, example.accuracy);
    // Compared exactly: a projection has no business with the height, so not even rounding may
    // touch it.
    EXPECT_EQ(grid.point.z, 12.5);
    // Starts from the calculated point and not from the published one, so the rounding of the
    // published digits does not enter. That allows the narrow limit of 1e-11 radians, about 0.06
    // mm on the ground.
    const auto back = convert(converter, grid, 2, 1, 1);
    EXPECT_NEAR(back.point.x, example.lat, 1e-11);
    EXPECT_NEAR(back.point.y, example.lon, 1e-11);
  }
}

// Two sets that differ only in SetRectify must give clearly different grids, and the way back must
// honour the setting as well.
TEST(Projection, UnrectifiedSkewedGridIsTurned) {
  auto parameters = origin<CVT::RectifiedSkewedOrthoPrjParamC>(4 * degree, 115 * degree, 0, 0, 1);
  parameters.SetAngle(53 * degree);
  CVT::ConverterC rectified, skewed;
  rectified.SetTransformationSet(makeSet(parameters, everest));
  parameters.SetRectify(false);
  skewed.SetTransformationSet(makeSet(parameters, everest));
  // One degree north and east of the centre, more than 150 km away, so that a turn of many degrees
  // shows as many kilometres. At the centre itself, which stays where it is in a turn, it would
  // not show.
  const auto place = position(2, 1, 0, 5 * degree, 116 * degree, 0);
  const auto a = convert(rectified, place, 3, 1, 0).point;
  const auto b = convert(skewed, place, 3, 1, 0).point;
  EXPECT_GT(std::hypot(a.x - b.x, a.y - b.y), 1000);
  // Had the way back taken the grid for a rectified one, another longitude would come out.
  EXPECT_NEAR(convert(skewed, position(3, 1, 0, b.x, b.y, 0), 2, 1, 0).point.y, 116 * degree,
              1e-11);
}

// Checks the position and the direction of the grid without published figures: the centre must
// fall on the false origin, and two places equally far to its east and west must lie level and
// equally far from it.
TEST(Projection, ObliqueGridsHaveTheirCentreInTheMiddleAndNorthAbove) {
  // Only the first entry names std::pair; the others take their type from it, with the azimuth as
  // an int. The cases cover both sides of the equator, lines due east, due west (270 and -90 are
  // the same direction) and slanting ones.
  for (const auto& [lat, azimuth] : {std::pair{dms(47, 8, 39.8174), 90},  // Hungary
                                     {-31 * degree, 90},
                                     {0.5 * degree, 90},
                                     {47 * degree, 270},
                                     {-31 * degree, -90},
                                     {47 * degree, 120},
                                     {-31 * degree, 210}}) {
    SCOPED_TRACE(azimuth);
    const double lon = dms(7, 26, 22.5);
    auto parameters = origin<CVT::ObliqueMercatorPrjParamC>(lat, lon, 2600000, 1200000, 1);
    parameters.SetAngle(azimuth * degree);
    CVT::ConverterC converter;
    converter.SetTransformationSet(makeSet(parameters, bessel));
    // Gives the grid point for a place on the latitude of the centre, so many radians to the east
    // of it.
    const auto at = [&](double aside) {
      return convert(converter, position(2, 1, 0, lat, lon + aside, 0), 3, 1, 0).point;
    };
    EXPECT_NEAR(at(0).x, 1200000, 1e-4);
    EXPECT_NEAR(at(0).y, 2600000, 1e-4);
    // Level means that grid north is true north at the centre. At 47 degrees 1e-4 radians are
    // about 435 m, so a grid turned by a single second of arc would already differ by some 4 mm
    // here.
    EXPECT_NEAR(at(1e-4).x, at(-1e-4).x, 1e-4);
    EXPECT_NEAR(at(1e-4).y - 2600000, 2600000 - at(-1e-4).y, 1e-4);
    // A grid turned by 180 degrees would pass both checks of symmetry; this one finds it.
    EXPECT_GT(at(1e-4).y, 2600000);
  }
}

// Zone 1 begins at the 180th meridian, so places just west of it have longitudes near +180 degrees
// although the central meridian is at -177. The converter must treat them as neighbours.
TEST(Projection, BothSidesOfTheDateLineMeet) {
  CVT::UtmPrjParamC utm;
  utm.SetZoneNumber(1);
  utm.SetHemisphere(1);
  CVT::ConverterC converter;
  converter.SetTransformationSet(makeSet(utm, wgs84));
  const double lat = -17 * degree;
  const auto at = [&](double lon) {
    return convert(converter, position(2, 1, 0, lat, lon, 0), 3, 1, 0).point;
  };
  // One meridian under two names has to give one easting.
  EXPECT_NEAR(at(180 * degree).y, at(-180 * degree).y, 1e-6);
  // A ten-millionth of a radian to either side: 0.61 m each.
  const double width = at(-std::numbers::pi + 1e-7).y - at(std::numbers::pi - 1e-7).y;
  // About 1.22 m. The sign counts as well: the place just past -180 degrees must lie east of the
  // one just short of +180.
  EXPECT_NEAR(width, 2e-7 * 6383606 * std::cos(lat), 0.01);
  const auto west =
      convert(converter, position(3, 1, 0, at(179 * degree).x, at(179 * degree).y, 0), 2, 1, 0);
  // The longitude must come back as 179 degrees, not as -181, the same meridian counted on from
  // the central one.
  EXPECT_NEAR(west.point.y, 179 * degree, 1e-11);
}

// PROJ gives ordinates for these, too: those of other places.
TEST(Projection, RefusesWhatHasNoPlaceOnTheMap) {
  // Each of the three is asked for places outside what its projection can show, in both
  // directions.
  CVT::ConverterC mercator, cassini, transverse;
  mercator.SetTransformationSet(
      makeSet(origin<CVT::MercatorPrjParamC>(0, 110 * degree, 0, 0, 1), wgs84));
  cassini.SetTransformationSet(
      makeSet(origin<CVT::CassiniSoldnerPrjParamC>(10 * degree, -61 * degree, 0, 0, 1), wgs84));
  transverse.SetTransformationSet(
      makeSet(origin<CVT::TransverseMercatorPrjParamC>(0, 9 * degree, 500000, 0, 1), wgs84));
  // 5 - from exchanges systems 2 and 3, so a place is always asked for in the other one. It works
  // for these two codes only.
  const auto refuses = [](CVT::ConverterC& converter, std::uint32_t from, double x, double y) {
    EXPECT_THROW(convert(converter, position(from, 1, 0, x, y, 0), 5 - from, 1, 0),
                 CVT::ConversionErrorC)
        << from << ": " << x << ' ' << y;
  };
  // Half the equator is pi * 6378137, or about 20037508 m, and this easting is far beyond it.
  // Simply wrapped round, it would give the longitude of another place.
  refuses(mercator, 3, 5500000, 56500000);  // a digit too much
  // A finite number, but its square is more than a double can hold.
  refuses(mercator, 3, 0, 1e200);
  refuses(transverse, 3, 5500000, 1e200);
  refuses(cassini, 3, 100000, 56500000);
  // 130 degrees from the central meridian, on the far side of the earth.
  refuses(cassini, 2, 45 * degree, 69 * degree);
  // On the equator 86 degrees from the central meridian, close to the point at 90 degrees where
  // this projection runs to infinity.
  refuses(transverse, 2, 0, 95 * degree);
  // Opposite the central meridian lies an edge of the map, where a place stands twice.
  for (const double lon : {-70 * degree, 290 * degree}) {
    // Both longitudes are the one meridian 180 degrees from 110, reached from either side.
    const auto edge = convert(mercator, position(2, 1, 0, 0.5, lon, 0), 3, 1, 0).point;
    // The right and left edges show the same places, so both eastings must be accepted on the way
    // back.
    for (const double east : {edge.y, -edge.y}) {
      const auto back = convert(mercator, position(3, 1, 0, edge.x, east, 0), 2, 1, 0).point;
      // The result may differ from the longitude asked for by a full turn. The remainder takes
      // whole turns out, so that 290 and -70 degrees compare as equal.
      EXPECT_NEAR(std::remainder(back.y - lon, 2 * std::numbers::pi), 0, 1e-11);
    }
  }
}

// Another program may have told PROJ where its files are, and have files of its own there.
TEST(Projection, IsTheSameWhateverTheMachineSetsForPROJ) {
  CVT::UtmPrjParamC utm;
  utm.SetZoneNumber(32);
  // At 20 degrees east the place is 11 degrees from the central meridian, where the methods for
  // this projection no longer agree to the last bit. In the middle of the zone a change of method
  // could pass unseen. The converter is new in each call, so that one set up before the
  // environment changed is not used again.
  const auto farFromTheZone = [&] {
    CVT::ConverterC converter;
    converter.SetTransformationSet(makeSet(utm, wgs84));
    return convert(converter, position(2, 1, 0, 50 * degree, 20 * degree, 0), 3, 1, 0).point;
  };
  // Has to be calculated before PROJ_LIB is set, to have something to compare with.
  const auto expected = farFromTheZone();
  const std::string folder = surveyjob::test::testDirectory() + "proj";
  std::filesystem::create_directory(folder);
  // Read by PROJ, this would switch its transverse Mercator to another method. The stream is a
  // temporary and closes at the end of the statement, so the file is complete before the next
  // conversion.
  std::ofstream(folder + "/proj.ini") << "[general]\ntmerc_default_algo = evenden_snyder\n";
  // Capturing begins before the variable is set, since a complaint about the folder counts as a
  // difference too.
  testing::internal::CaptureStderr();
  ::setenv("PROJ_LIB", folder.c_str(), 1);
  const auto found = farFromTheZone();
  ::unsetenv("PROJ_LIB");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  // Exact on purpose: the same method with the same input gives the same bits, and a tolerance
  // could hide a change of method.
  EXPECT_EQ(found.x, expected.x);
  EXPECT_EQ(found.y, expected.y);
}

// Parameters that describe no projection are refused when something is converted. Setting them
// must not throw, as only the conversion stands inside EXPECT_THROW.
TEST(Projection, RefusesWhatIsNotDefined) {
  // UTM has the zones 1 to 60. zone0 is left just as constructed, without any zone number.
  CVT::UtmPrjParamC zone61, zone0, hemisphere2;
  zone61.SetZoneNumber(61);
  hemisphere2.SetZoneNumber(32);
  hemisphere2.SetHemisphere(2);
  auto notPolar = origin<CVT::PolarStereographicPrjParamC>(80 * degree, 0, 0, 0, 1);
  auto noScale = origin<CVT::TransverseMercatorPrjParamC>(0, 0, 0, 0, 0);
  // Each comparison with NaN is false, so a check that only looks for values that are too small or
  // too large lets it through.
  auto notANumber = origin<CVT::MercatorPrjParamC>(0, std::nan(""), 0, 0, 1);
  auto thirdAngle = origin<CVT::ObliqueMercatorPrjParamC>(0.1, 0, 0, 0, 1);
  thirdAngle.SetAngle(1);
  // The examples above use the choice as constructed and 1; this is a value beyond those.
  thirdAngle.SetAngleChoice(2);
  auto shifted = origin<CVT::TransverseMercatorXXPrjParamC>(0, 0, 0, 0, 1);
  // Pointers to the base class, so that one loop serves all types. The first two objects are made
  // with new and deleted after the loop; the others are locals and must not be.
  const CVT::ProjectionParamC* refused[] = {new CVT::UndefinedPrjParamC,
                                            new CVT::CustomizedPrjParamC(3),
                                            &zone61,
                                            &zone0,
                                            &hemisphere2,
                                            &notPolar,
                                            &noScale,
                                            &notANumber,
                                            &thirdAngle,
                                            &shifted};
  for (std::size_t i = 0; i < std::size(refused); ++i) {
    SCOPED_TRACE(i);
    CVT::ConverterC converter;
    converter.SetTransformationSet(makeSet(*refused[i], wgs84));
    EXPECT_THROW(convert(converter, position(2, 1, 0, 0.9, 0.1, 0), 3, 1, 0),
                 CVT::ConversionErrorC);
  }
  delete refused[0];
  delete refused[1];
  // An ellipsoid without size is refused too, though its flattening and the projection are in
  // order.
  CVT::ConverterC flat;
  flat.SetTransformationSet(
      makeSet(origin<CVT::MercatorPrjParamC>(0, 0, 0, 0, 1), {0, 298.257223563}));
  EXPECT_THROW(convert(flat, position(2, 1, 0, 0.9, 0.1, 0), 3, 1, 0), CVT::ConversionErrorC);
}

// Datum 0 goes with WGS 84 and datum 1 with the reference ellipsoid of the set. Bessel is chosen
// for the set because its axis is about 740 m shorter, so a mix-up cannot stay within the limits.
TEST(Converter, CartesianCoordinatesUseTheEllipsoidOfTheirDatum) {
  CVT::ConverterC converter;
  converter.SetTransformationSet(makeSet(origin<CVT::MercatorPrjParamC>(0, 0, 0, 0, 1), bessel));
  // North Sea, from a published example in WGS 84.
  const auto place = position(2, 0, 1, dms(53, 48, 33.820), dms(2, 7, 46.380), 73.0);
  const auto to = convert(converter, place, 1, 0, 1).point;
  EXPECT_NEAR(to.x, 3771793.968, 0.02);
  EXPECT_NEAR(to.y, 140253.342, 0.02);
  EXPECT_NEAR(to.z, 5124304.349, 0.02);
  const auto equator = convert(converter, position(2, 1, 1, 0, 0, 100), 1, 1, 1).point;
  // At latitude and longitude 0, x is just the axis plus the height: 6377497.155 here, where WGS
  // 84 would give 6378237.
  EXPECT_NEAR(equator.x, bessel.axis + 100, 1e-6);
  // Geocentric coordinates contain the height, so the source can have height code 0 and the result
  // still get its 73 m.
  const auto back = convert(converter, position(1, 0, 0, to.x, to.y, to.z), 2, 0, 1);
  EXPECT_NEAR(back.point.x, place.point.x, 1e-11);
  EXPECT_NEAR(back.point.z, 73, 1e-6);
}

TEST(Converter, KeepsDropsOrRefusesHeights) {
  CVT::UtmPrjParamC utm;
  utm.SetZoneNumber(32);
  CVT::ConverterC converter;
  converter.SetTransformationSet(makeSet(utm, wgs84));
  // Height code 0 is no height; 1 and 2 are two kinds that do not turn into each other. A height
  // may be kept or dropped but not made up, and geocentric coordinates need kind 1. Systems 0 and
  // 4 convert to themselves only.
  struct {
    std::uint32_t fromSystem, fromHeight, toSystem, toHeight;
    bool possible;
  } cases[] = {{2, 1, 3, 1, true},  {2, 2, 3, 2, true},  {2, 2, 3, 0, true},  {2, 1, 3, 2, false},
               {2, 0, 3, 1, false}, {2, 1, 1, 0, true},  {2, 2, 1, 1, false}, {2, 0, 1, 1, false},
               {2, 1, 2, 0, true},  {2, 1, 2, 2, false}, {4, 1, 2, 1, false}, {2, 1, 4, 1, false},
               {4, 1, 4, 1, true},  {0, 0, 0, 0, true},  {2, 0, 0, 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.fromSystem << '/' << c.fromHeight << " to " << c.toSystem
                                    << '/' << c.toHeight);
    // 0.8 and 0.15 radians are about 45.8 degrees north and 8.6 east, inside zone 32, so that only
    // the codes can be a reason to refuse.
    const auto from = position(c.fromSystem, 1, c.fromHeight, 0.8, 0.15, 250);
    if (!c.possible) {
      EXPECT_THROW(convert(converter, from, c.toSystem, 1, c.toHeight), CVT::ConversionErrorC);
      continue;
    }
    const auto to = convert(converter, from, c.toSystem, 1, c.toHeight);
    EXPECT_TRUE(to.system.isEqual({c.toSystem, 1, c.toHeight}));
    // In system 1, z is a geocentric coordinate and not a height.
    if (c.toSystem != 1) {
      // Reads as (toHeight or fromSystem == 0) ? 250 : 0. From 2/2 to 3/0 the height is dropped
      // and z is 0; from system 0 to itself the point stays untouched, with its 250.
      EXPECT_EQ(to.point.z, c.toHeight || c.fromSystem == 0 ? 250 : 0);
    }
  }
}

TEST(Converter, RefusesTransformationsThatNothingDefines) {
  CVT::UtmPrjParamC utm;
  utm.SetZoneNumber(32);
  const auto place = position(2, 1, 0, 0.8, 0.15, 0);
  // Tells whether the conversion was refused with a ConversionErrorC; another exception would end
  // the test. It calls Convert2 itself, since convert() does not let the caller see the result
  // after a failure.
  const auto refuses = [&](const CVT::TransformationSetC& set, std::uint32_t system,
                           std::uint32_t datum) {
    CVT::ConverterC converter;
    converter.SetTransformationSet(set);
    SDI::PositionC source(new ODM::PositionC(place)), result;
    // A refused conversion must leave the result as it was, so its state is kept for comparison.
    const ODM::PositionC before = *result.GetImpl();
    SDI::CoordinateReferenceSystemC target(new ODM::CoordinateReferenceSystemC(system, datum, 0));
    try {
      converter.Convert2(source, target, result);
    } catch (const CVT::ConversionErrorC&) {
      EXPECT_TRUE(result.GetImpl()->isEqual(before));
      return true;
    }
    return false;
  };
  const CVT::TransformationSetC plain = makeSet(utm, wgs84);
  EXPECT_FALSE(refuses(plain, 3, 1));
  EXPECT_FALSE(refuses(plain, 3, 2));  // latitude and longitude pass between datums as they are
  EXPECT_TRUE(refuses(plain, 3, 3));
  // An empty set has neither ellipsoid nor projection to work with.
  EXPECT_TRUE(refuses(CVT::TransformationSetC(), 3, 1));
  auto set = plain;
  // A datum transformation matters only where the datum changes. Within datum 1 the conversion
  // goes on, while the step to datum 2, which the plain set allowed, is now refused.
  set.SetDatumTransformation(CVT::Helmert3dTrfT());
  EXPECT_FALSE(refuses(set, 3, 1));
  EXPECT_TRUE(refuses(set, 3, 2));
  // Back to the plain set, so that each case has just one addition.
  set = plain;
  set.SetProjectedTransformation(CVT::Helmert2dTrfT());
  EXPECT_TRUE(refuses(set, 3, 1));
  // The addition concerns the grid, so latitude and longitude still pass, even between datums.
  EXPECT_FALSE(refuses(set, 2, 2));
  set = plain;
  set.SetLocalTransformation(CVT::Affine2dTrfT());
  EXPECT_TRUE(refuses(set, 3, 1));
  set = plain;
  set.SetLOCGModel(CVT::LOCGModelC());
  EXPECT_TRUE(refuses(set, 3, 1));
}

}  // namespace
