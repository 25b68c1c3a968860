// Variants: their stored bytes, typed access and comparison.
#include "object_layer/core/variant.h"

#include <gtest/gtest.h>

#include <limits>

#include "object_layer/blob_support.h"
#include "object_layer/core/database.h"

using namespace surveyjob::test;

namespace {

using namespace std::string_literals;
using ODM::VariantC;
using ODM::VariantTypes;

TEST(Variant, StoredForm) {
  // The first byte is the type and the second the low byte of the quantity; the value follows with
  // its lowest byte first, so 0xFFFE becomes FE FF. Texts have a length of two bytes before them,
  // counted in stored units: "a" and the emoji are three, because UTF-16 needs D83D and DE00 for
  // the latter.
  const struct {
    VariantC value;
    std::string bytes;
  } cases[] = {
      {VariantC(), "\0\0"s},
      {VariantC(1, 'a', 2), "\x01\x02\x61"s},
      {VariantC(4, static_cast<std::uint16_t>(0xFFFE), 0), "\x04\0\xFE\xFF"s},
      {VariantC(5, 1, 1), "\x05\x01\x01\0\0\0"s},
      {VariantC(7, 1.0f, 9), "\x07\x09\0\0\x80\x3F"s},
      {VariantC(8, 1.0, 0x101), "\x08\x01\0\0\0\0\0\0\xF0\x3F"s},
      {VariantC(9, L"a\U0001F600", VariantC::wholeText), "\x09\0\x03\0a\0\x3D\xD8\x00\xDE"s},
      {VariantC(10, "abc", VariantC::wholeText), "\x0A\0\x03\0abc"s},
      {VariantC(10, "abc", 2), "\x0A\0\x02\0ab"s},
      {VariantC(11, true), "\x0B\0\x31"s},
      {VariantC(12, 0x01020304, 0), "\x0C\0\x04\x03\x02\x01"s},
      {VariantC(9, 0), "\x09\0\0\0"s},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(testing::Message() << "type " << each.value.getValueType());
    EXPECT_EQ(stored(each.value), each.bytes);
    EXPECT_EQ(each.value.getPayloadSize(), each.bytes.size());

    VariantC read(10, "former", VariantC::wholeText);
    // Every shortened form has to fail, down to the empty one, and the variant must keep its
    // former value each time.
    for (std::size_t size = 0; size < each.bytes.size(); ++size) {
      EXPECT_EQ(errorOf([&] { load(read, each.bytes.substr(0, size)); }),
                ODM::ERR_Cannot_Read_Stream)
          << size;
    }
    EXPECT_STREQ(read.getASCIIStringVal(), "former");
    load(read, each.bytes);
    EXPECT_EQ(stored(read), each.bytes);
    // Two cases don't equal what was read back: a variant of type 0 equals nothing, and the
    // quantity 0x101 is stored as 0x01, so its upper part is lost.
    EXPECT_EQ(read == each.value,
              each.value.getValueType() != 0 && each.value.getPhysicalQuantity() < 0x100);
  }
}

TEST(Variant, StoredTypeThatIsUnknownHasNoValue) {
  VariantC read;
  // The literal is split because a, b and c are hexadecimal digits and would otherwise become part
  // of the escape \x07.
  load(read,
       "\x0F\x07"
       "abc");
  EXPECT_EQ(read.getValueType(), 15u);
  EXPECT_EQ(read.getPhysicalQuantity(), 7u);
  // Type and quantity survive, but the bytes after them are not kept.
  EXPECT_EQ(stored(read), "\x0F\x07");
  EXPECT_FALSE(read == read);
  EXPECT_EQ(errorOf([] { VariantC(15, 0); }), ODM::ERR_Value_Does_Not_Fit_Type);
}

TEST(Variant, Texts) {
  VariantC value;
  value.setLongVal(5);
  const std::wstring longest(255, L'w');
  EXPECT_EQ(errorOf([&] { value.setWStringVal((longest + L'w').c_str()); }),
            ODM::ERR_Buffer_Too_Long);
  // 254 letters and one character that takes two units in UTF-16 make 256, one more than allowed.
  // The limit counts stored units, not characters.
  EXPECT_EQ(errorOf([&] { value.setWStringVal((longest.substr(1) + L"\U0001F600").c_str()); }),
            ODM::ERR_Buffer_Too_Long);
  EXPECT_EQ(errorOf([&] { value.setASCIIStringVal("a", 256); }), ODM::ERR_Buffer_Too_Long);
  // None of the refused texts has touched the former value.
  EXPECT_EQ(value.getLongVal(), 5);
  value.setWStringVal(longest.c_str());
  // Type, quantity and the two length bytes make 4, and 255 units of two bytes make 510.
  EXPECT_EQ(value.getPayloadSize(), 514u);
  EXPECT_EQ(errorOf([&] { value.getASCIIStringVal(); }), ODM::ERR_Other_Value_Type);

  value.setWStringVal(L"abc");
  wchar_t buffer[5] = L"####";
  // On entry size is the room in the buffer, on return the length of the text without a
  // terminator. With room for 3 the text just fits and the fourth character stays '#'; with 4
  // there is space for the terminator.
  std::uint32_t size = 3;
  value.copyWStringVal(buffer, size);
  EXPECT_STREQ(buffer, L"abc#") << "no terminator in a buffer that the text fills";
  EXPECT_EQ(size, 3u);
  size = 4;
  value.copyWStringVal(buffer, size);
  EXPECT_STREQ(buffer, L"abc");
  EXPECT_EQ(size, 3u);

  value.setASCIIStringVal(nullptr);
  EXPECT_STREQ(value.getASCIIStringVal(), "");
  // Stored texts may be longer than those that setters take.
  const std::string stored = "\x0A\0\x00\x02"s + std::string(512, 'x');
  load(value, stored);
  EXPECT_EQ(value.getASCIIStringVal(), std::string(512, 'x'));
}

TEST(Variant, TypeAndQuantityMustAgree) {
  // Empty variants are not equal, not even to each other.
  EXPECT_FALSE(VariantC() == VariantC());
  EXPECT_FALSE(VariantC(5, 1, 0) == VariantC(5, 1, 1));
  EXPECT_FALSE(VariantC(5, 1, 0) == VariantC(6, 1, 0));
  EXPECT_EQ(errorOf([] { VariantC(6, 1, 0).getLongVal(); }), ODM::ERR_Other_Value_Type);
}

TEST(Variant, Order) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  const struct {
    VariantC less, greater;
  } cases[] = {
      {VariantC(5, -1, 0), VariantC(5, 1, 0)},
      {VariantC(6, 1, 0), VariantC(6, -1, 0)},
      {VariantC(8, -1.5, 0), VariantC(8, 1.5, 0)},
      {VariantC(9, L"a", 1), VariantC(9, L"ab", 2)},
      {VariantC(10, "a", 1), VariantC(10, "\xE4", 1)},
      {VariantC(12, 1, 0), VariantC(12, -1, 0)},
  };
  for (const auto& [less, greater] : cases) {
    SCOPED_TRACE(testing::Message() << "type " << less.getValueType());
    EXPECT_TRUE(less <= greater);
    EXPECT_TRUE(less <= less);
    EXPECT_FALSE(greater <= less);
  }
  // NaN is neither less than nor equal to itself, so <= must not be derived from a negated
  // "greater".
  EXPECT_FALSE(VariantC(8, nan, 0) <= VariantC(8, nan, 0));
  EXPECT_FALSE(VariantC(8, nan, 0) == VariantC(8, nan, 0));
}

TEST(Variant, ReferencesKeepClassAndDatabase) {
  const ODM::d_DatabaseC database;
  // The reference needs just the handle and a number; the database is never opened.
  const ODM::d_RefC<ODM::VectorC> vector(database.getRegistryHandle(), 42);
  VariantC value;
  value.setVectorRefVal(vector);
  EXPECT_TRUE(value.getVectorRefVal() == vector);
  EXPECT_EQ(errorOf([&] { value.getTechPointRefVal(); }), ODM::ERR_Other_Value_Type);
  // Comparison looks at the type and the number 42, while the getter above also returns the
  // database.
  EXPECT_TRUE(value == VariantC(VariantTypes::VT_VectorRef, 42, 0)) << "whatever the database";
}

TEST(CompareApprox, RelativeToTheLargerMagnitude) {
  EXPECT_EQ(ODM::compareApprox(1.0, 1.0 + 1e-12, 1e-9), 0);
  // The difference is 1, but the tolerance grows with the values: 1e12 times 1e-9 allows 1000.
  EXPECT_EQ(ODM::compareApprox(1e12, 1e12 + 1, 1e-9), 0);
  EXPECT_EQ(ODM::compareApprox(2.0, 1.0, 1e-9), 1);
  EXPECT_EQ(ODM::compareApprox(1.0f, 2.0f, 1e-6f), -1);
  // With two zeros there is no magnitude to relate the difference to, and they must still count as
  // equal.
  EXPECT_EQ(ODM::compareApprox(0.0, 0.0, 1e-9), 0);
}

}  // namespace
