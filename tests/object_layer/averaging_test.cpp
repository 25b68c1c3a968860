// The mean of a point that was measured several times, and the system it is computed in.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "object_layer/averaging/ordinate_calculators.h"
#include "object_layer/error_of.h"
#include "object_layer/measured_point.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

constexpr double pi = std::numbers::pi;
// A factor that turns degrees into radians: 47 * degrees is about 0.8203.
constexpr double degrees = pi / 180;
using Point = MeasuredPoint;

// In an ellipsoidal system x and y are radians, where 1e-9 of latitude is already about 6 mm.
// Tests that need more than that pass a smaller tolerance.
void expectNear(const CoordinatePointC& actual, const CoordinatePointC& expected,
                double tolerance = 1e-9) {
  EXPECT_NEAR(actual.x, expected.x, tolerance);
  EXPECT_NEAR(actual.y, expected.y, tolerance);
  EXPECT_NEAR(actual.z, expected.z, tolerance);
}

// The result states of the entries, one digit for each.
std::string statesOf(AveragePointListI& list) {
  // A 2 stands for too far away in position, a 4 for too far in height and a 6 for both. A 0 means
  // within the limits, but entries that could not be compared show it too.
  std::string states;
  for (const AveragePointListEntryC* entry : entriesOf(&list)) {
    states += std::to_string(entry->resultState);
    for (double each : {entry->diffOrd[0], entry->diffOrd[1], entry->diffOrd[2], entry->diffPos,
                        entry->diffHgt}) {
      // Differences must be finite even for entries whose own coordinates are not, such as the NaN
      // in a case below.
      EXPECT_TRUE(std::isfinite(each));
    }
  }
  return states;
}

// The outcome: the result states, how many entries are used, the iterations.
void expectMean(const char* name, const std::vector<MeasuredPoint>& points,
                const CoordinatePointC& expected, float deviation, const QMatrixC& cofactors,
                std::uint32_t flags, const std::string& outcome) {
  SCOPED_TRACE(name);
  MeasuredList list(points);
  PositionC mean;
  AverageManagerC::CalcInfoT info;
  // An assertion, because the mean and the info mean nothing after a refusal. It leaves this
  // function only, and the next case still runs.
  ASSERT_TRUE(AverageManagerC().calculateAveragePosition(&list, &mean, &info));
  expectNear(mean.point, expected);
  EXPECT_EQ(mean.coordinateClass, 30U);
  EXPECT_NEAR(mean.quality.standardDeviation, deviation, 1e-7);
  // Of the six cofactors the three on the diagonal are compared; they are the first, fourth and
  // sixth in the initializer.
  EXPECT_NEAR(mean.quality.cofactors.q11, cofactors.q11, 1e-4);
  EXPECT_NEAR(mean.quality.cofactors.q22, cofactors.q22, 1e-4);
  EXPECT_NEAR(mean.quality.cofactors.q33, cofactors.q33, 1e-4);
  // In the cases below this is 7 when all three ordinates have a quality, 3 when the height has
  // none, and 0 when a single point without quality decides.
  EXPECT_EQ(mean.quality.flags, flags);
  EXPECT_EQ(info.ulNumEntries, points.size());
  // "00400 5 2" reads: the third of five entries is an outlier in height, five are used, two
  // iterations. Outliers count as used, excluded entries do not.
  EXPECT_EQ(statesOf(list) + ' ' + std::to_string(info.ulNumUsed) + ' ' +
                std::to_string(info.ulNumIterations),
            outcome);
}

}  // namespace

TEST(AveragingTest, ComputesMeanAndQuality) {
  constexpr double nan = std::numeric_limits<double>::quiet_NaN();
  // The mean's variance in x is 0.02 squared, 0.0004; in y it is 0.000225 and in z 0.0001. Their
  // average is 0.00024167, whose root is the deviation 0.0155456. A cofactor is the ordinate's
  // variance divided by that average: 0.0004 / 0.00024167 = 1.655.
  expectMean("two without quality", {Point(100, 200, 50), Point(100.04, 200.03, 50.02)},
             {100.02, 200.015, 50.01}, 0.015545632F, {1.655172F, 0, 0, 0.931034F, 0, 0.413793F}, 7,
             "00 2 2");
  // Weights go with the inverse square of the deviation, so 0.01 against 0.02 gives 4 to 1, and
  // the mean moves by a fifth of 0.05 to 100.01.
  expectMean("weights from the quality",
             {Point(100, 200, 50).quality(0.01F), Point(100.05, 200, 50.05).quality(0.02F)},
             {100.01, 200, 50.01}, 0.016329932F, {1.5F, 0, 0, 0, 0, 1.5F}, 7, "00 2 2");
  // The cofactors 4 reduce the weight in one ordinate only: y moves by 0.05 / 5 to 200.01, z by
  // 0.05 * 4 / 5 to 50.04, and x stays in the middle.
  expectMean(
      "weights for each ordinate",
      {Point(100, 200, 50).quality(1, 1, 1, 4), Point(100.05, 200.05, 50.05).quality(1, 1, 4, 1)},
      {100.025, 200.01, 50.04}, 0.021794495F, {1.315789F, 0, 0, 0.842105F, 0, 0.842105F}, 7,
      "00 2 2");
  // With weights x would be 100.008. The plain mean of 100.02 shows that one entry without quality
  // switches them off for the others, even if it is excluded itself.
  expectMean("no weights because of one point without quality, though it is excluded",
             {Point(100, 200, 50).quality(0.01F), Point(100.04, 200.03, 50.02).quality(0.02F),
              Point(100, 200, 50).excluded()},
             {100.02, 200.015, 50.01}, 0.015545632F, {1.655172F, 0, 0, 0.931034F, 0, 0.413793F}, 7,
             "000 2 2");
  expectMean("no weights because one would be infinite",
             {Point(100, 200, 50).quality(0), Point(100.04, 200.03, 50.02).quality(0.02F)},
             {100.02, 200.015, 50.01}, 0.015545632F, {1.655172F, 0, 0, 0.931034F, 0, 0.413793F}, 7,
             "00 2 2");
  // The point without a height still counts in position: x and y are means of three, z is the mean
  // of 10 and 10.02.
  expectMean("a missing height", {Point(0, 0, 10), Point(0.02, 0), Point(0.04, 0.03, 10.02)},
             {0.02, 0.01, 10.01}, 0.010540926F, {1.2F, 0, 0, 0.9F, 0, 0.9F}, 7, "000 3 2");
  // The height keeps its own cofactor: 0.01 * 4 / variance.
  expectMean("a single height", {Point(0, 0, 10).quality(0.01F, 1, 1, 4), Point(0.02, 0.04)},
             {0.01, 0.02, 10}, 0.015811388F, {0.4F, 0, 0, 1.6F, 0, 160}, 7, "00 2 2");
  // An outlier in height loses its say in the position as well: x is 0.06 / 4 = 0.015, where all
  // five would give 0.012.
  expectMean("an outlier in height",
             {Point(0, 0, 10), Point(0.02, 0, 10), Point(0, 0, 10.2), Point(0.02, 0, 10),
              Point(0.02, 0, 10)},
             {0.015, 0, 10}, 0.002886751F, {3, 0, 0, 0, 0, 0}, 7, "00400 5 2");
  // The forced point decides alone, however far away it is, and the two that agree with each other
  // become the outliers.
  expectMean("a forced outlier", {Point(0, 0), Point(0.01, 0), Point(10, 0).forced()}, {10, 0, 0},
             0, {}, 0, "220 3 2");
  // The mean of all four would be 0.225. After four iterations 0.13 and 0.12 are left, and their
  // mean is 0.125.
  expectMean("limits that move with the mean",
             {Point(0.13, 0), Point(0.3, 0), Point(0.35, 0), Point(0.12, 0)}, {0.125, 0, 0},
             0.003535534F, {2, 0, 0, 0, 0, 0}, 3, "0220 4 4");
  // The mean has a height in every second iteration only.
  expectMean("forced ones decide when nothing settles",
             {Point(0.24, 0), Point(0.12, 0, 0.15), Point(0.12, 0).forced(), Point(0.12, 0, 0.4),
              Point(0.04, 0).forced()},
             {0.08, 0, 0}, 0.028284271F, {2, 0, 0, 0, 0, 0}, 3, "20000 5 26");
  // Two points give no majority, so one of them has to be chosen. Without a quality the time stamp
  // decides.
  expectMean("two far from each other: the newer one", {Point(0, 0).at(1), Point(1, 0).at(2)},
             {1, 0, 0}, 0, {}, 0, "20 2 1");
  // The quality goes before the time stamp: the older point wins with 0.01 against 0.02, and its
  // own quality becomes that of the mean.
  expectMean("two far from each other: the better one",
             {Point(0, 0).at(1).quality(0.01F), Point(1, 0).at(2).quality(0.02F)}, {0, 0, 0}, 0.01F,
             {1, 0, 0, 1, 0, 1}, 7, "02 2 1");
  expectMean("an excluded one in an unknown system has no neighbours",
             {Point(9, 9, 9).in(7, 1, 1).excluded(), Point(0.5, 0.5, 0).in(2, 0, 1).at(1),
              Point(0.5, 0.5, 1).in(2, 0, 1).at(2)},
             {0.5, 0.5, 1}, 0, {}, 0, "040 2 1");
  // A longitude of 1.55 is nearly 89 degrees. The excluded points come first in the list, yet the
  // distances must not be measured around them.
  expectMean("excluded ones a quarter of the way around the earth",
             {Point(0, 0, 0).in(2, 0, 1).excluded(), Point(0, 0, 0).in(2, 0, 1).excluded(),
              Point(0, 1.55, 5).in(2, 0, 1), Point(0, 1.55, 5).in(2, 0, 1)},
             {0, 1.55, 5}, 0, {}, 7, "0000 2 2");
  // All four heights count for z, while x and y come from the last two entries alone.
  expectMean("mere heights, which come first but have no place to measure around",
             {Point(0, 0, 5).in(4, 0, 1), Point(0, 0, 5.02).in(4, 0, 1),
              Point(0.5, 0.5, 5).in(2, 0, 1), Point(0.5, 0.5, 5.02).in(2, 0, 1)},
             {0.5, 0.5, 5.01}, 0.003333333F, {0, 0, 0, 0, 0, 3}, 7, "0000 4 2");
  // A forced status does not help a coordinate like 1e200: neither it nor the NaN is used, so two
  // of the four entries remain.
  expectMean("what is no place is left out",
             {Point(nan, 0), Point(1e200, 0).forced(), Point(1, 2), Point(1.04, 2)}, {1.02, 2, 0},
             0.014142136F, {2, 0, 0, 0, 0, 0}, 3, "0000 2 2");
}

TEST(AveragingTest, FindsOutliersInAnyOrder) {
  // The first three belong together, the next two are off in position and the last one is off in
  // height. The digits "000224" follow the same order.
  std::vector<MeasuredPoint> points{Point(0, 0, 1), Point(0.02, 0, 1), Point(0.04, 0, 1),
                                    Point(1, 0, 1), Point(1, 5, 1),    Point(0, 0, 9)};
  std::vector<int> order{0, 1, 2, 3, 4, 5};
  // next_permutation goes through all 720 orders only when it starts from the sorted one.
  do {
    std::vector<MeasuredPoint> ordered;
    std::string states;
    for (int each : order) {
      ordered.push_back(points[static_cast<std::size_t>(each)]);
      // The expected digits are moved along with the points, so every state is checked against the
      // point that it belongs to.
      states += "000224"[each];
    }
    MeasuredList list(ordered);
    PositionC mean;
    AverageManagerC::CalcInfoT info;
    ASSERT_TRUE(AverageManagerC().calculateAveragePosition(&list, &mean, &info));
    expectNear(mean.point, {0.02, 0, 1});
    ASSERT_EQ(statesOf(list), states);
    EXPECT_EQ(info.ulNumWithinLimits, 3U);
  } while (std::next_permutation(order.begin(), order.end()));
}

TEST(AveragingTest, TellsHowFarEachEntryIsFromTheMean) {
  // The second one does not count, the third one has no height to compare.
  MeasuredList list({Point(0, 0, 10), Point(3, 4, 7).excluded(), Point(0, 0).excluded()});
  PositionC mean;
  ASSERT_TRUE(AverageManagerC().calculateAveragePosition(&list, &mean, nullptr));
  expectNear(mean.point, {0, 0, 10});
  // Differences are the mean minus the entry: 0 - 3 in x, 10 - 7 in height. The distance in
  // position is 5, from 3 and 4.
  EXPECT_EQ(list[1].diffOrd[0], -3);
  EXPECT_EQ(list[1].diffOrd[1], -4);
  EXPECT_EQ(list[1].diffOrd[2], 3);
  EXPECT_EQ(list[1].diffPos, 5);
  EXPECT_EQ(list[1].diffHgt, 3);
  EXPECT_EQ(list[2].diffHgt, 0);
  // The excluded point is compared with the limits as well and gets 6 for position and height
  // together, although it has no influence on the mean.
  EXPECT_EQ(statesOf(list), "060");
}

// Callers keep a list and change its entries.
TEST(AveragingTest, AnEntryComesBackWhenItCanBeCompared) {
  MeasuredList list({Point(0, 0), Point(0.02, 0), Point(0.04, 0).in(5, 0, 0)});
  PositionC mean;
  AverageManagerC::CalcInfoT info;
  // In the first round the third entry is in another system and is left out. Then it is given the
  // system of the first, and the second round must take it in, whatever the first round left in
  // the list.
  for (const std::uint32_t used : {2, 3}) {
    ASSERT_TRUE(AverageManagerC().calculateAveragePosition(&list, &mean, &info));
    EXPECT_EQ(info.ulNumUsed, used);
    list[2].homogenisedPosition.system = list[0].homogenisedPosition.system;
  }
}

TEST(AveragingTest, MeasuresEllipsoidalPositionsInMetres) {
  // At the latitude -0.3 a longitude of 4e-9 is 0.02438 m long. The last one is 0.6 m away.
  const auto at = [](double longitude) { return Point(-0.3, longitude, 8).in(2, 0, 1); };
  for (double middle : {0.5, pi}) {
    SCOPED_TRACE(middle);
    // Around pi the points lie on both sides of the meridian where longitudes jump: the first just
    // below pi, the other two just above -pi. Around 0.5 there is no jump, and the results must be
    // the same.
    const double east = middle == pi ? -pi : middle;
    MeasuredList list({at(middle - 2e-9), at(east + 2e-9), at(east + 1e-7)});
    PositionC mean;
    ASSERT_TRUE(AverageManagerC().calculateAveragePosition(&list, &mean, nullptr));
    EXPECT_NEAR(mean.point.x, -0.3, 1e-15);
    // The mean may come out as pi or as -pi, which are the same meridian.
    EXPECT_NEAR(std::fabs(mean.point.y), middle, 1e-14);
    // A difference of 2e-9, and not one of nearly 2 pi, shows that the jump was taken into
    // account.
    EXPECT_NEAR(list[0].diffOrd[1], 2e-9, 1e-14);
    EXPECT_NEAR(list[1].diffOrd[1], -2e-9, 1e-14);
    EXPECT_NEAR(list[0].diffPos, 0.02438 / 2, 1e-5);
    EXPECT_EQ(statesOf(list), "002");
    // The product is the deviation of the mean longitude in metres. For two values it is half
    // their distance, about 0.0122 m.
    EXPECT_NEAR(mean.quality.standardDeviation * std::sqrt(mean.quality.cofactors.q22), 0.02438 / 2,
                1e-5);

    // One that counts and one that does not, on both sides of the meridian.
    MeasuredList single({at(middle - 2e-9), at(east + 2e-9).excluded()});
    ASSERT_TRUE(AverageManagerC().calculateAveragePosition(&single, &mean, nullptr));
    // The mean is the first point itself, so the difference spans the whole 4e-9 across the
    // meridian.
    EXPECT_NEAR(single[1].diffOrd[1], -4e-9, 1e-14);
  }
}

// An error of 0 in the table stands for a list that is accepted. Mere heights may come from
// another datum, whereas positions from two datums or heights of two kinds can't be averaged.
TEST(AveragingTest, RefusesWhatHasNoMean) {
  const struct {
    const char* name;
    std::vector<MeasuredPoint> points;
    std::uint32_t error;
  } cases[] = {
      {"nothing", {}, ERR_No_Input},
      {"an excluded one", {Point(0, 0).excluded()}, ERR_No_Input},
      {"excluded ones", {Point(0, 0).excluded(), Point(0, 0).excluded()}, ERR_No_Input},
      {"cartesian", {Point(0, 0, 0).in(1, 1, 1), Point(0, 0, 0).in(1, 1, 1)}, ERR_Logical_Error},
      {"two datums", {Point(0, 0, 0), Point(0, 0, 0).in(3, 2, 1)}, ERR_Logical_Error},
      {"two kinds of height", {Point(0, 0, 0), Point(0, 0, 0).in(3, 1, 2)}, ERR_Logical_Error},
      {"heights in another datum", {Point(0, 0, 0), Point(0, 0, 0).in(4, 2, 1)}, 0},
  };
  PositionC mean;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    MeasuredList list(each.points);
    EXPECT_EQ(errorOf([&] { AverageManagerC().calculateAveragePosition(&list, &mean, nullptr); }),
              each.error);
  }
  MeasuredList average({Point(0, 0), Point(0, 0)});
  // An average must not go into another average, so a single entry of class 30 spoils the whole
  // list.
  average[0].homogenisedPosition.coordinateClass = 30;
  EXPECT_EQ(errorOf([&] { AverageManagerC().calculateAveragePosition(&average, &mean, nullptr); }),
            ERR_Logical_Error);
  // The list is still the one that was just refused, so this error also shows that the pointer is
  // checked before the entries.
  EXPECT_EQ(
      errorOf([&] { AverageManagerC().calculateAveragePosition(&average, nullptr, nullptr); }),
      ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { AverageManagerC().calculateAveragePosition(nullptr, &mean, nullptr); }),
            ERR_Null_Pointer);
}

// ---- The target system

namespace {

// A job whose grid has its origin, northing 1000 and easting 500000, at 47 degrees north and 9
// degrees east. It has no geoid model, so heights of kind 1 and 2 can't be compared.
struct TargetSystemTest : testing::Test {
  TargetSystemTest() {
    CVT::TransverseMercatorPrjParamC parameters;
    parameters.SetFalseN(1000);
    parameters.SetFalseE(500000);
    parameters.SetPhi0(47 * degrees);
    parameters.SetLambda0(9 * degrees);
    parameters.SetScale0(1);
    CVT::ProjectionC projection;
    projection.SetProjectionParameters(parameters);
    CVT::EllipsoidC ellipsoid;
    ellipsoid.SetSemiMajorAxis(6378137);
    ellipsoid.SetFlattening(1 / 298.257223563);
    CVT::TransformationSetC set;
    set.SetProjection(projection);
    set.SetReferenceEllipsoid(ellipsoid);
    converter.SetTransformationSet(set);
    manager.setConverter(&converter);
  }

  // The manager keeps a pointer to the converter, so the converter is declared first and outlives
  // it.
  CVT::ConverterC converter;
  AverageManagerC manager;
};

// The two points lie 0.04 m and 0.0637 m north of the origin of the grid. Being 0.024 m apart,
// they can be averaged once they are in one system.
const MeasuredPoint onGrid = Point(1000.04, 500000, 400.02);
// 1e-8 of latitude are 0.0637 m there.
const MeasuredPoint onEllipsoid = Point(47 * degrees + 1e-8, 9 * degrees, 400).in(2, 0, 1);

// Three digits for system, datum and height kind: the grid with heights of kind 1 is "311", and
// without heights "310".
std::string textOf(const CoordinateReferenceSystemC& system) {
  return std::to_string(system.systemKind) + std::to_string(system.datumKind) +
         std::to_string(system.heightKind);
}

}  // namespace

TEST_F(TargetSystemTest, IsTheOneThatMostEntriesReach) {
  const auto unknown = Point(1, 2, 3).in(7, 1, 1);
  const auto cartesian = Point(4e6, 7e5, 4e6).in(1, 1, 1);
  const struct {
    const char* name;
    std::vector<MeasuredPoint> points;
    // The same two points on the grid and on the ellipsoid lead to "311" with 1 here and to "201"
    // with 0.
    std::uint32_t preferredDatum;
    const char* target;
    // How many entries can't be brought to the target. In the first case the excluded entry does
    // not influence the choice of "711", but it is converted too and fails.
    std::uint32_t failures;
  } cases[] = {
      {"a single eligible one", {Point(onEllipsoid).excluded(), Point(unknown)}, 1, "711", 1},
      {"preference decides", {onEllipsoid, onGrid}, 1, "311", 0},
      {"another preference", {onGrid, onEllipsoid}, 0, "201", 0},
      {"one that nobody reaches", {unknown, onEllipsoid, onGrid}, 1, "311", 1},
      {"height that most can use", {Point(onGrid).in(3, 1, 2), onGrid, onGrid}, 1, "311", 0},
      {"preferred height", {onGrid, Point(onGrid).in(3, 1, 2)}, 1, "312", 0},
      {"no height", {Point(0, 0), Point(0, 0)}, 1, "310", 0},
      {"a cartesian one is converted", {cartesian, onEllipsoid}, 1, "201", 0},
      {"cartesian ones only", {cartesian, cartesian}, 1, "211", 0},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    MeasuredList list(each.points);
    // Set for every case, because the manager is shared and would keep the preference of the case
    // before.
    manager.setPreferredDatum(each.preferredDatum);
    const CoordinateReferenceSystemC target = manager.autoDetermineTargetCRS(&list, nullptr);
    EXPECT_EQ(textOf(target), each.target);
    EXPECT_EQ(manager.homogenizeAvrgPointList(&list, target), each.failures);
    for (const AveragePointListEntryC* entry : entriesOf(&list)) {
      const bool isConverted = (entry->internalState & AveragePointListEntryC::notConverted) == 0;
      // The system kind alone is compared, since an entry may reach the target without its height:
      // "310" instead of "311" is still a conversion.
      EXPECT_EQ(isConverted, entry->homogenisedPosition.system.systemKind == target.systemKind);
    }
  }
  // An unknown datum is stored as it is, but the choice then comes out as it does with 1.
  manager.setPreferredDatum(7);
  EXPECT_EQ(manager.getPreferredDatum(), 7U);
  MeasuredList list({onEllipsoid, onGrid});
  EXPECT_EQ(textOf(manager.autoDetermineTargetCRS(&list, nullptr)), "311");  // as before
}

TEST_F(TargetSystemTest, LeavesItsConversionsInTheCaches) {
  SDI::PositionC cartesian;
  converter.Convert2(SDI::PositionC(new PositionC(onEllipsoid.position)),
                     SDI::CoordinateReferenceSystemC(new CoordinateReferenceSystemC(1, 0, 0)),
                     cartesian);
  // A reference into the object behind the handle, so it holds only as long as the handle keeps
  // that object.
  const CoordinatePointC& point = cartesian.GetImpl()->point;
  // The grid is tried last, and without heights.
  MeasuredList list({Point(point.x, point.y, point.z).in(1, 0, 0), onEllipsoid, Point(1000, 5e5)});
  manager.setPreferredDatum(0);
  EXPECT_EQ(textOf(manager.autoDetermineTargetCRS(&list, nullptr)), "201");
  // The cache must hold the position in the system that was chosen, not one from another system
  // that was tried.
  EXPECT_EQ(textOf(list[0].cachePosition.system), "201");
  EXPECT_NEAR(list[0].cachePosition.point.z, 400, 1e-6);
}

// The target is changed from grid to ellipsoid and back on one list. Every step must start from
// the measured positions and give the same place.
TEST_F(TargetSystemTest, BringsPositionsOfTwoSystemsTogether) {
  MeasuredList list({onGrid, onEllipsoid});
  const CoordinateReferenceSystemC target = manager.autoDetermineTargetCRS(&list, nullptr);
  EXPECT_EQ(manager.homogenizeAvrgPointList(&list, target), 0U);
  PositionC mean;
  AverageManagerC::CalcInfoT info;
  ASSERT_TRUE(manager.calculateAveragePosition(&list, &mean, &info));
  expectNear(mean.point, {1000 + (0.04 + 0.0636962) / 2, 500000, 400.01}, 1e-6);
  // The info counts the systems that the points were measured in, so it is 2 even though both are
  // on the grid by now.
  EXPECT_EQ(info.ulNumDatumKinds, 2U);
  EXPECT_EQ(info.ulNumSystemKinds, 2U);

  // The same once more on the ellipsoid, then on the grid again: nothing of the local projection,
  // which distances were measured in, comes back.
  EXPECT_EQ(manager.homogenizeAvrgPointList(&list, {2, 0, 1}), 0U);
  ASSERT_TRUE(manager.calculateAveragePosition(&list, &mean, &info));
  // The mean lies 0.0518481 m north of the origin. One radian of latitude is 6369620 m there, as
  // 1e-8 gives 0.0636962 m, so the division turns metres back into radians.
  expectNear(mean.point, {47 * degrees + 0.0518481 / 6369620, 9 * degrees, 400.01}, 1e-12);
  EXPECT_EQ(manager.homogenizeAvrgPointList(&list, {3, 1, 1}), 0U);
  ASSERT_TRUE(manager.calculateAveragePosition(&list, &mean, &info));
  expectNear(mean.point, {1000.0518481, 500000, 400.01}, 1e-6);
}

TEST_F(TargetSystemTest, KeepsThePositionOfWhatHasNoHeightThere) {
  MeasuredList list({onGrid, Point(onEllipsoid).in(2, 1, 2)});
  // Heights of kind 2 can't become kind 1 here. Losing the height does not count as a failure,
  // since the position could be converted.
  EXPECT_EQ(manager.homogenizeAvrgPointList(&list, {3, 1, 1}), 0U);
  EXPECT_EQ(textOf(list[1].homogenisedPosition.system), "310");
  PositionC mean;
  ASSERT_TRUE(manager.calculateAveragePosition(&list, &mean, nullptr));
  // Both points count for the northing, but the height is that of the first one alone, 400.02 and
  // not a mean.
  expectNear(mean.point, {1000.0518481, 500000, 400.02}, 1e-6);
}

// The target handed over is part of the list that the call rewrites. The last entry is the one to
// look at: it would show if the target had changed while the entries before it were converted.
TEST_F(TargetSystemTest, MayBeThatOfAnEntry) {
  MeasuredList list({onEllipsoid, onGrid, onGrid});
  manager.homogenizeAvrgPointList(&list, list[1].pointPosition.system);
  EXPECT_EQ(manager.homogenizeAvrgPointList(&list, list[0].pointPosition.system), 0U);
  manager.homogenizeAvrgPointList(&list, list[1].pointPosition.system);
  // By now the first entry is on the grid, so its homogenised system is the target "311", although
  // the point itself was measured on the ellipsoid.
  EXPECT_EQ(manager.homogenizeAvrgPointList(&list, list[0].homogenisedPosition.system), 0U);
  EXPECT_EQ(textOf(list[2].homogenisedPosition.system), "311");
  // The field is changed by hand to make the ellipsoid the target, and the last entry must follow
  // it to "201".
  list[0].homogenisedPosition.system = {2, 0, 1};
  EXPECT_EQ(manager.homogenizeAvrgPointList(&list, list[0].homogenisedPosition.system), 0U);
  EXPECT_EQ(textOf(list[2].homogenisedPosition.system), "201");
}

TEST_F(TargetSystemTest, FollowsConstraints) {
  const TechPointCoordinateSystemFilterC ellipsoidal({2, 0, 1}, true, true, false);
  MeasuredList list({onGrid, onGrid, onEllipsoid});
  // Two of the three entries are on the grid, but the filter admits the ellipsoid only, so the
  // majority does not matter.
  EXPECT_EQ(textOf(manager.autoDetermineTargetCRS(&list, &ellipsoidal)), "201");
  const TechPointCoordinateSystemFilterC nothing({5, 0, 1}, true, true, false);
  // A filter that no entry can meet is passed over, and the choice is made as if there were none.
  EXPECT_EQ(textOf(manager.autoDetermineTargetCRS(&list, &nothing)), "311");
}

TEST_F(TargetSystemTest, NeedsEntriesAndAConverter) {
  MeasuredList empty({});
  // Entries that are all excluded count as no input, just like an empty list.
  MeasuredList excluded({Point(onGrid).excluded(), Point(onGrid).excluded()});
  MeasuredList list({onGrid, onGrid});
  EXPECT_EQ(errorOf([&] { manager.autoDetermineTargetCRS(nullptr, nullptr); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { manager.autoDetermineTargetCRS(&empty, nullptr); }), ERR_No_Input);
  EXPECT_EQ(errorOf([&] { manager.autoDetermineTargetCRS(&excluded, nullptr); }), ERR_No_Input);
  EXPECT_EQ(errorOf([&] { manager.homogenizeAvrgPointList(nullptr, {}); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { manager.homogenizeAvrgPointList(&empty, {}); }), ERR_No_Input);
  manager.setConverter(nullptr);
  // Both entries are already in one system, and still the converter is demanded.
  EXPECT_EQ(errorOf([&] { manager.autoDetermineTargetCRS(&list, nullptr); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { manager.homogenizeAvrgPointList(&list, {}); }), ERR_Null_Pointer);
}

// ---- The parts

TEST(OrdinateCalculatorTest, KeepsLongitudesTogether) {
  AvrgOrdCalculatorEllipsoidalC longitude(2);
  const auto meanOf = [&](double first, double second) {
    // The calculator gathers values until it is reset, so without this the pairs would run
    // together.
    longitude.reset();
    longitude.addValue(first, 0, 0, 0);
    longitude.addValue(second, 0, 0, 0);
    return longitude.getMean();
  };
  // The plain mean of 3.1 and -3.1 is 0, on the other side of the earth. The true middle of the
  // short gap is at pi, which is given as -pi.
  EXPECT_NEAR(meanOf(3.1, -3.1), -pi, 1e-12);
  // The plain difference of 6.2 is brought back by a full turn to about -0.083, the short way
  // round.
  EXPECT_NEAR(longitude.getResidual(3.1, -3.1), 6.2 - 2 * pi, 1e-12);
  EXPECT_NEAR(meanOf(-3.1, 3.12), -pi + 0.01, 1e-12);
  EXPECT_NEAR(meanOf(0.5, 0.7), 0.6, 1e-12);
}

TEST(OrdinateCalculatorTest, GivesTheSameMeanOnEveryProcessor) {
  AvrgOrdCalculatorC ordinate(1, true);
  ordinate.addValue(500.02, 0, 1, 0.001F);
  ordinate.addValue(500.06, 0, 1, 0.002F);
  // The weights are 4 to 1, so the mean is 500.02 + 0.04 / 5. The comparison is exact on purpose:
  // a tolerance would hide processors that round differently in between.
  EXPECT_EQ(ordinate.getMean(), 500.028);  // to the last bit
}

TEST(AveragePointListTest, HasOneCursor) {
  SimpleAveragePointListC list;
  EXPECT_EQ(list.getFirstEntry(), nullptr);
  EXPECT_EQ(list.getPreviousEntry(), nullptr);
  EXPECT_EQ(list.removeCurrentEntry(), nullptr);
  EXPECT_TRUE(list.isAtBegin());
  EXPECT_TRUE(list.isAtEnd());

  auto* const a = new AveragePointListEntryC;
  auto* const b = new AveragePointListEntryC;
  auto* const c = new AveragePointListEntryC;
  // The null pointer is ignored, which is why four calls give a size of 3. The cast gives the
  // braced list a single type.
  for (AveragePointListEntryC* entry : {a, b, c, static_cast<AveragePointListEntryC*>(nullptr)}) {
    list.addEntry(entry);
  }
  EXPECT_EQ(list.getSize(), 3U);
  // Adding does not place the cursor; it stands nowhere until an entry is asked for.
  EXPECT_EQ(list.getCurrentEntry(), nullptr);
  EXPECT_EQ(list.getFirstEntry(), a);
  // The two ends differ: going back from the first entry returns it again, going on from the last
  // returns null. In both cases the cursor stays where it is.
  EXPECT_EQ(list.getPreviousEntry(), a);
  EXPECT_TRUE(list.isAtBegin());
  EXPECT_EQ(list.getNextEntry(), b);
  EXPECT_FALSE(list.isAtEnd());
  EXPECT_EQ(list.getNextEntry(), c);
  EXPECT_EQ(list.getNextEntry(), nullptr);
  EXPECT_TRUE(list.isAtEnd());
  EXPECT_EQ(list.getCurrentEntry(), c);
  EXPECT_EQ(list.getPreviousEntry(), b);
  // Removing takes out b, where the cursor stands, and returns the entry that follows, which
  // becomes the current one. The second call then removes c and has nothing to return, so only a
  // is left.
  EXPECT_EQ(list.removeCurrentEntry(), c);
  EXPECT_EQ(list.removeCurrentEntry(), nullptr);
  EXPECT_EQ(list.getSize(), 1U);
}

TEST(AveragePointListTest, OwnsItsEntries) {
  struct Handle : API::BaseC {};
  Handle holder;
  holder.SetImplObject(new AveragePointListEntryC);
  auto* const entry = static_cast<AveragePointListEntryC*>(holder.GetImpl());
  SimpleAveragePointListC list, other;
  list.addEntry(entry);
  // The entry already belongs to the first list, and two owners are impossible, so the second list
  // takes a copy.
  other.addEntry(entry);  // a copy
  EXPECT_EQ(list.getFirstEntry(), entry);
  EXPECT_NE(other.getFirstEntry(), entry);
  list.removeAll();
  // Emptying the list that owns the entry also clears the handle, which would otherwise still
  // point to it.
  EXPECT_EQ(holder.GetImpl(), nullptr);
}
