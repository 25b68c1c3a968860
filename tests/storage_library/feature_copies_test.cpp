/*
 * Checks what happens to the memory of a feature when it is copied or assigned, and which
 * geometries a feature accepts. Blob and stream are duplicated by their sizes, while the geometry
 * is shared by pointer. The second test offers geometries with chosen type numbers and sees that a
 * refusal keeps the geometry set before.
 */
#include <gtest/gtest.h>
#include <surveyjob/storage.h>

#include <cstdlib>

namespace surveyjob::test {
namespace {

// The memory comes from malloc, as std::free needs it.
void* text(const char* from) {
  return strdup(from);
}

TEST(FeatureCopiesTest, EachHasItsOwnMemoryAndSharesTheGeometry) {
  KV7_FEATURE feature;
  ASSERT_NE(feature.GetData(), nullptr);
  feature.key = 7;
  feature.blob = text("result");
  // Six letters and the terminating zero: with 6 the copy would have no end that EXPECT_STREQ
  // could find.
  feature.blobSize = 7;
  feature.GetData()->stream = text("stream");
  feature.GetData()->streamSize = 7;
  feature.GetData()->geometry = new GMP::Point3DC;
  {
    KV7_FEATURE copy(feature);
    EXPECT_EQ(copy.key, 7U);
    EXPECT_NE(copy.blob, feature.blob);
    EXPECT_STREQ(static_cast<char*>(copy.blob), "result");
    EXPECT_NE(copy.GetData()->stream, feature.GetData()->stream);
    EXPECT_STREQ(static_cast<char*>(copy.GetData()->stream), "stream");
    EXPECT_EQ(copy.GetData()->geometry.get(), feature.GetData()->geometry.get());
    std::free(copy.blob);  // the destructor leaves it to its owner
  }
  // Source and target are one object here, so freeing the old blob before copying it would read
  // freed memory.
  KV7_FEATURE& itself = feature;
  feature = itself;
  feature = static_cast<KV7_FEATUREDATA&>(itself);
  EXPECT_STREQ(static_cast<char*>(feature.blob), "result");
  EXPECT_STREQ(static_cast<char*>(feature.GetData()->stream), "stream");

  KV7_FEATUREDATA plain = feature;  // holds the same block
  feature = plain;
  EXPECT_STREQ(static_cast<char*>(feature.blob), "result");
  plain = {};
  // This address was not allocated, so an assignment that tried to take it over and free it later
  // would crash.
  plain.blob = &plain;
  feature = plain;  // a pointer without a size is no part
  EXPECT_EQ(feature.blob, nullptr);
  EXPECT_STREQ(static_cast<char*>(feature.GetData()->stream), "stream");
  EXPECT_TRUE(FeatureDataC::m_spGC);
}

class Unusual : public GMP::GeometryBaseC {
public:
  explicit Unusual(int type) : type_(type) {}
  TypeT GetGeometryType() const override { return static_cast<TypeT>(type_); }

private:
  int type_;
};

TEST(FeatureCopiesTest, FeaturesHaveNoUnusualGeometry) {
  KV7_FEATURE feature;
  const GMP::RefCountPtrC<GMP::GeometryBaseC> point = new GMP::Point3DC;
  ASSERT_EQ(feature.SetGeometry(point.get()), KV7_OK);
  // Each refusal comes after the point was set, so the type must still be Point in every round.
  for (const auto& [type, status] : {std::pair{7, KV7_NOT_OFFERED},
                                     {0, KV7_INVALID_DATA},
                                     {3, KV7_INVALID_DATA},
                                     {8, KV7_INVALID_DATA}}) {
    const GMP::RefCountPtrC<GMP::GeometryBaseC> unusual = new Unusual(type);
    EXPECT_EQ(feature.SetGeometry(unusual.get()), status) << type;
    EXPECT_EQ(feature.GetGeometryType(), GMP::GeometryBaseC::Point);
  }
  EXPECT_EQ(feature.SetGeometry(nullptr), KV7_OK);
  EXPECT_EQ(feature.GetGeometryType(), GMP::GeometryBaseC::Unknown);
}

}  // namespace
}  // namespace surveyjob::test
