/*
 * Pins the stored bytes of transformation and map projection parameters, kind by kind. Each table
 * row pairs a structure with bytes written out by hand; check packs it, compares, unpacks and
 * packs again, then tries a block that is one byte short. The last two tests cover what unpacking
 * leaves alone and which kinds are refused.
 */
#include "storage_library/schema/parameter_block.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace surveyjob::storage {
namespace {

/// The stored form, to be written down field by field.
class Bytes {
public:
  Bytes& u8(std::uint8_t value) { return add(value); }
  Bytes& u16(std::uint16_t value) { return add(value); }
  Bytes& u32(std::uint32_t value) { return add(value); }
  /// f64 values first, first + 1, ...
  Bytes& f64(double first, int count = 1) {
    for (int i = 0; i < count; ++i) {
      add(first + i);
    }
    return *this;
  }
  std::string text;

private:
  template <class Value>
  Bytes& add(Value value) {
    // The type alone sets the width, and the bytes go in as they lie in memory: u16(0x203) gives
    // 3, 2 on a little-endian machine.
    text.append(reinterpret_cast<const char*>(&value), sizeof value);
    return *this;
  }
};

template <class Params>
struct Case {
  int kind;
  Params params;
  Bytes stored;
  std::size_t length;
};

// The size is passed along because a block can hold zero bytes, at which a C string would end.
std::string textOf(const PackedParameters& packed) {
  return {reinterpret_cast<const char*>(packed.bytes), packed.size};
}

// The round trip is judged by packed bytes and not by members, since packing can drop bits: of
// 0x10203 in the first transformation only 0x203 is stored.
template <class Params, class Pack, class Unpack>
void check(const Case<Params>& one, Pack pack, Unpack unpack) {
  SCOPED_TRACE(one.kind);
  const auto kind = static_cast<std::uint8_t>(one.kind);
  PackedParameters packed;
  ASSERT_EQ(pack(one.params, packed, kind), Status::ok);
  EXPECT_EQ(packed.size, one.length);
  EXPECT_EQ(textOf(packed), one.stored.text);

  Params read;
  // With 0xAA in every byte, a stored member that unpacking forgets shows up in the second packing
  // instead of passing as zero.
  std::memset(&read, 0xAA, sizeof read);
  ASSERT_EQ(unpack(read, packed, kind), Status::ok);
  PackedParameters again;
  ASSERT_EQ(pack(read, again, kind), Status::ok);
  EXPECT_EQ(textOf(again), one.stored.text);

  // A part that is too short changes nothing.
  Params untouched;
  std::memset(&untouched, 0xAA, sizeof untouched);
  const Params before = untouched;
  // Only the size shrinks. Unpacking must check it before its first write, or the comparison with
  // the copy fails.
  --packed.size;
  EXPECT_EQ(unpack(untouched, packed, kind), Status::invalidData);
  EXPECT_EQ(std::memcmp(&untouched, &before, sizeof before), 0);
}

TEST(ParameterBlock, Transformations) {
  using P = KV7_TRANSFORM_PARAMS;
  // Members are stored without padding: kind 1 takes 2 + 1 + 10 * 8 + 1 = 84 bytes.
  const Case<P> cases[] = {
      {1, P{.helmert3d = {0x10203, 4, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 2}},
       Bytes().u16(0x203).u8(4).f64(1, 10).u8(2), 84},
      {2, P{.helmert2d = {3, 1, 2, 3, 4, 5, 6, 1}}, Bytes().u16(3).f64(1, 6).u8(1), 51},
      {3, P{.affine2d = {1, 2, 3, 4, 5, 6, 7, 8}}, Bytes().f64(1, 8), 64},
      {4, P{.approx1d = {3, 2, 1, 2, 3, 4, 5}}, Bytes().u16(3).u8(2).f64(1, 5), 43},
      {5, P{.hybrid3d = {70000, 70001, 2}}, Bytes().u32(70000).u32(70001).u8(2), 9},
      {6, P{.affineCol3d = {1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}},
       Bytes().u8(1).f64(1, 14).u32(15).u32(16), 121},
  };
  for (const Case<P>& one : cases) {
    check(one, KV7_PackTransformBlob, KV7_UnpackTransformBlob);
  }
}

TEST(ParameterBlock, Projections) {
  using P = KV7_MAPPRJ_PARAMS;
  // The stored order can differ from that of the members: kind 10 puts Rectify (1) before
  // AngleChoice (0), and kind 12 puts Rotation (7) between ZoneWidth (6) and ShiftdX (8).
  const Case<P> cases[] = {
      {1, P{.tmp = {1, 2, 3, 4, 5, 6}}, Bytes().f64(1, 6), 48},
      {2, P{.utm = {0x102, 1}}, Bytes().u8(2).u8(1).u8(1), 3},
      {3, P{.lambertOne = {1, 2, 3, 4, 5, 6}}, Bytes().f64(1, 6), 48},
      {4, P{.cust = {17}}, Bytes().u16(17), 2},
      {5, P{.obliqueMercator = {1, 2, 3, 4, 5, 6, 1}}, Bytes().f64(1, 6).u8(1), 49},
      {6, P{.cassiniSoldner = {1, 2, 3, 4}}, Bytes().f64(1, 4), 32},
      {7, P{.mercator = {1, 2, 3}}, Bytes().f64(1, 3), 24},
      {8, P{.lambertTwo = {1, 2, 3, 4, 5, 6}}, Bytes().f64(1, 6), 48},
      {9, P{.polarStereographic = {1, 2, 3, 4, 5}}, Bytes().f64(1, 5), 40},
      {10,
       P{.rso = {.FalseE = 1,
                 .FalseN = 2,
                 .Phi0 = 3,
                 .Lambda0 = 4,
                 .Angle = 5,
                 .Scale = 6,
                 .AngleChoice = 0,
                 .Rectify = true}},
       Bytes().f64(1, 6).u8(1).u8(0), 50},
      {11, P{.doubleStereographic = {1, 2, 3, 4, 5}}, Bytes().f64(1, 5), 40},
      {12,
       P{.tmpXX = {.FalseE = 1,
                   .FalseN = 2,
                   .Phi0 = 3,
                   .Lambda0 = 4,
                   .Scale0 = 5,
                   .ZoneWidth = 6,
                   .ShiftdX = 8,
                   .ShiftdY = 9,
                   .Rotation = 7,
                   .Scale = 10}},
       Bytes().f64(1, 10), 80},
  };
  for (const Case<P>& one : cases) {
    check(one, KV7_PackMapPrjBlob, KV7_UnpackMapPrjBlob);
  }
}

TEST(ParameterBlock, OnlyTheStructureOfTheKindIsReplaced) {
  KV7_MAPPRJ_PARAMS params{.tmp = {1, 2, 3, 4, 5, 6}};
  PackedParameters packed;
  ASSERT_EQ(KV7_PackMapPrjBlob({.utm = {32, 0}}, packed, 2), Status::ok);
  // tmp and utm share their storage. Kind 2 may write within the first eight bytes only, so the
  // second double of tmp is still 2.
  ASSERT_EQ(KV7_UnpackMapPrjBlob(params, packed, 2), Status::ok);
  EXPECT_EQ(params.utm.ZoneNumber, 32);
  double second = 0;
  std::memcpy(&second, reinterpret_cast<const char*>(&params) + sizeof second, sizeof second);
  EXPECT_EQ(second, 2);
}

TEST(ParameterBlock, KindsOutOfRange) {
  KV7_TRANSFORM_PARAMS transformation{};
  KV7_MAPPRJ_PARAMS projection{};
  PackedParameters packed;
  // A full block rules out a refusal for being too short, and the same size at the end shows that
  // refused packing left it alone.
  packed.size = sizeof packed.bytes;
  for (const std::uint8_t kind : {0, 7, 255}) {
    EXPECT_EQ(KV7_PackTransformBlob(transformation, packed, kind), Status::outOfRange);
    EXPECT_EQ(KV7_UnpackTransformBlob(transformation, packed, kind), Status::outOfRange);
  }
  for (const std::uint8_t kind : {0, 13, 255}) {
    EXPECT_EQ(KV7_PackMapPrjBlob(projection, packed, kind), Status::outOfRange);
    EXPECT_EQ(KV7_UnpackMapPrjBlob(projection, packed, kind), Status::outOfRange);
  }
  EXPECT_EQ(packed.size, sizeof packed.bytes);
}

}  // namespace
}  // namespace surveyjob::storage
