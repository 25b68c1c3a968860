// Stored coordinate systems as the converter has them.
#include <gtest/gtest.h>
#include <surveyjob/converter.h>
#include <surveyjob/storage.h>

#include <cstring>

namespace surveyjob::test {
namespace {

// Sends one parameter block through the mapping as a record of the given kind. The key is 1
// because a record with key 0 is not mapped. The name goes in as UTF-8 and must come out as wide
// characters, even where isMapped is false.
template <class Block>
CVT::ProjectionC projectionOf(std::size_t kind, const Block& block, bool isMapped = true) {
  KV7_MAPPRJ record;
  record.key = 1;
  record.ePrjType = static_cast<std::uint8_t>(kind);
  std::strcpy(record.name, "M\xC3\xBCnchen");
  std::memcpy(&record.params, &block, sizeof block);
  CVT::ProjectionC projection;
  EXPECT_EQ(FeatureDataC::MapKV7MapProjection2VYX(record, projection), isMapped) << kind;
  EXPECT_STREQ(projection.GetName(), L"M\xFCnchen");
  return projection;
}

// Blocks that are all numbers: each has its own value, and finds its own place.
template <std::size_t kind>
void checkNumbers() {
  // The same number serves as the record's ePrjType and as the index of the alternative in
  // ProjectionT, so the two numberings must agree. The block's size has to be a multiple of 8, as
  // it is filled from an array of doubles.
  std::variant_alternative_t<kind, CVT::ProjectionT> block;
  double numbers[sizeof block / sizeof(double)];
  double next = 1;
  // Counts up from 1, so no value repeats and two swapped parameters make the comparison below
  // fail.
  for (double& number : numbers) {
    number = next++;
  }
  std::memcpy(&block, numbers, sizeof block);
  const CVT::ProjectionC projection = projectionOf(kind, block);
  const auto* mapped = std::get_if<kind>(&projection.GetProjectionParameters());
  ASSERT_TRUE(mapped) << kind;
  EXPECT_EQ(std::memcmp(mapped, &block, sizeof block), 0) << kind;
}

TEST(CoordinateSystemMapping, ProjectionsKeepTheirParameters) {
  checkNumbers<1>();
  checkNumbers<3>();
  checkNumbers<6>();
  checkNumbers<7>();
  checkNumbers<8>();
  checkNumbers<9>();
  checkNumbers<11>();
  checkNumbers<12>();

  // 0 and 1 are kept, while 2 must end as 0, which 2 % 2 gives.
  for (const std::uint32_t hemisphere : {0U, 1U, 2U}) {
    const auto projection = projectionOf(2, KV7_UTM{32, hemisphere});
    const auto& utm = std::get<2>(projection.GetProjectionParameters());
    EXPECT_EQ(utm.ZoneNumber, 32);
    EXPECT_EQ(utm.Hemisphere, hemisphere % 2);  // one that there is not keeps the default
  }
  // 17 is kept and 18 falls back to 0, hence the % 18.
  for (const std::uint32_t kind : {0U, 17U, 18U}) {
    const auto projection = projectionOf(4, KV7_CUST{kind});
    EXPECT_EQ(std::get<4>(projection.GetProjectionParameters()).CustPrjKind, kind % 18);
  }
  for (const std::uint32_t choice : {0U, 1U, 2U}) {
    // The numbers 1 to 6 show by their value which place in the block they came from: Angle is the
    // fifth, Scale the sixth.
    const auto oblique = projectionOf(5, KV7_OBLIQUEMERCATOR{1, 2, 3, 4, 5, 6, choice});
    const auto& mercator = std::get<5>(oblique.GetProjectionParameters());
    EXPECT_EQ(mercator.AngleChoice, choice % 2);
    EXPECT_EQ(mercator.Angle, 5);
    EXPECT_EQ(mercator.Scale, 6);
    const auto skewed = projectionOf(10, KV7_RSO{1, 2, 3, 4, 5, 6, choice, choice == 1});
    const auto& rso = std::get<10>(skewed.GetProjectionParameters());
    EXPECT_EQ(rso.AngleChoice, choice % 2);
    EXPECT_EQ(rso.Rectify, choice == 1);
    EXPECT_EQ(rso.Lambda0, 4);
    EXPECT_EQ(rso.Scale, 6);
  }
  EXPECT_EQ(projectionOf(0, KV7_CUST{}).GetProjectionParameters().index(), 0U);
  // Kind 13 is refused, but projectionOf still expects the name to have been taken over.
  projectionOf(13, KV7_CUST{}, false);
  // Passes if the call returns, as there is no target to write to.
  FeatureDataC::mapUtmParamFromStruct(KV7_UTM{}, nullptr);
}

TEST(CoordinateSystemMapping, ModelsAndEllipsoids) {
  // Builds a model from a record with number 1. The file name must arrive even when the mapping
  // reports false.
  const auto geoidModel = [](std::uint8_t datum, std::uint8_t system, bool isMapped) {
    CVT::GeoidModelC model;
    EXPECT_EQ(FeatureDataC::MapKV7GeoidModel2VYX(
                  KV7_GEOIDMODEL{1, 0, datum, system, 0, "geoid", "geoid.gem"}, model),
              isMapped);
    EXPECT_STREQ(model.GetFileName(), "geoid.gem");
    return model;
  };
  EXPECT_EQ(geoidModel(2, 4, true).GetDatumKind(), 2U);
  EXPECT_EQ(geoidModel(2, 4, true).GetSystemKind(), 4U);
  // System 7 becomes 0 and the mapping still succeeds, whereas datum 3 with system 3 below makes
  // it fail, although the system is carried over.
  EXPECT_EQ(geoidModel(1, 7, true).GetSystemKind(), 0U);
  EXPECT_EQ(geoidModel(3, 3, false).GetSystemKind(), 3U);

  // 0, 1 and 3 are kept and 4 becomes 0, which is what kind % 4 says.
  for (const std::uint8_t kind : {0, 1, 3, 4}) {
    CVT::LOCGModelC model;
    EXPECT_TRUE(
        FeatureDataC::MapKV7LOCG2VYX(KV7_LOCG{1, 0, "grid", "a.csc", "b.csc", kind}, model));
    EXPECT_EQ(model.GetModelKind(), kind % 4U);
    EXPECT_STREQ(model.GetFileName(), "a.csc");
    EXPECT_STREQ(model.GetOriginalFileName(), "b.csc");
  }

  // A record without a number stands for none.
  CVT::EllipsoidC ellipsoid;
  CVT::ProjectionC projection;
  CVT::GeoidModelC model;
  CVT::LOCGModelC grid;
  // The leading 0 is the number. Unlike the refused kinds above, these must leave the target
  // alone: the name "x" may not show up in it.
  EXPECT_FALSE(FeatureDataC::MapKV7Ellipsoid2VYX(KV7_REFELLIPS{0, 0, 0, "x", 1, 1}, ellipsoid));
  EXPECT_FALSE(FeatureDataC::MapKV7MapProjection2VYX(KV7_MAPPRJ{0, 0, 1, 0, "x"}, projection));
  EXPECT_FALSE(FeatureDataC::MapKV7GeoidModel2VYX(KV7_GEOIDMODEL{0, 0, 0, 0, 0, "x"}, model));
  EXPECT_FALSE(FeatureDataC::MapKV7LOCG2VYX(KV7_LOCG{0, 0, "x"}, grid));
  EXPECT_STREQ(ellipsoid.GetName(), L"");
  EXPECT_STREQ(projection.GetName(), L"");
  EXPECT_STREQ(model.GetName(), L"");
  EXPECT_STREQ(grid.GetName(), L"");
}

}  // namespace
}  // namespace surveyjob::test
