// The elements of a byte stream, and streams that end too early or are full.
#include "object_layer/core/stream.h"

#include <gtest/gtest.h>

#include <functional>

#include "object_layer/blob_support.h"

using namespace surveyjob::test;

namespace {

using namespace std::string_literals;
using ODM::InStreamC;
using ODM::OutStreamC;

// Numbers are written with their lowest byte first, so the short -2 becomes FE FF, and a bool
// becomes the character 1 or 0. Texts have a 16-bit length in front and no zero at the end; they
// stop at the first zero, even in a std::string. Wide texts count UTF-16 units, so one emoji has
// length 2. Raw writes have no length, and a negative size writes nothing.
TEST(Stream, Elements) {
  const struct {
    std::function<void(OutStreamC&)> write;
    // A std::string made with the s suffix, because a plain literal would end at its first zero
    // byte.
    std::string bytes;
  } cases[] = {
      {[](OutStreamC& s) { s.put('a'); }, "a"s},
      {[](OutStreamC& s) { s.put(static_cast<short>(-2)); }, "\xFE\xFF"s},
      {[](OutStreamC& s) { s.put(1); }, "\x01\0\0\0"s},
      {[](OutStreamC& s) { s.put(1.0f); }, "\0\0\x80\x3F"s},
      {[](OutStreamC& s) { s.put(1.0); }, "\0\0\0\0\0\0\xF0\x3F"s},
      {[](OutStreamC& s) { s.put(true), s.put(false); }, "10"s},
      {[](OutStreamC& s) { s.put("abc"); }, "\x03\0abc"s},
      {[](OutStreamC& s) { s.put("a\0b"s); }, "\x01\0a"s},
      {[](OutStreamC& s) { s.put(""); }, "\0\0"s},
      {[](OutStreamC& s) { s.put(L"ab"); }, "\x02\0a\0b\0"s},
      {[](OutStreamC& s) { s.put(L"\U0001F600"); }, "\x02\0\x3D\xD8\x00\xDE"s},
      {[](OutStreamC& s) { s.write("a\0b", 3); }, "a\0b"s},
      {[](OutStreamC& s) { s.write("a", -1); }, ""s},
  };
  for (const auto& each : cases) {
    OutStreamC stream;
    each.write(stream);
    EXPECT_EQ(std::string(stream.buffer(), stream.position()), each.bytes)
        << "case " << &each - cases;
  }
}

TEST(Stream, ReadsWhatWasWritten) {
  OutStreamC out;
  out.put(static_cast<std::uint8_t>(200));
  out.put(-3.5);
  out.put(false);
  out.put("text");
  out.put(L"x\U0001F600y");
  // A text written by hand: length 5, then a, a zero and b, c, d. The 2 behind it is read as a
  // bool and counts as true.
  out.write("\x05\0a\0bcd2", 8);
  InStreamC in(out.buffer(), out.position());
  std::uint8_t byte;
  double number;
  bool boolean;
  std::string text;
  std::uint16_t count;
  // Four UTF-16 units, since the emoji takes two, and one place for the zero that get() puts
  // behind them.
  wchar_t wide[5];
  in.get(byte), in.get(number), in.get(boolean), in.get(text), in.get(count);
  in.get(wide, count);
  EXPECT_EQ(byte, 200);
  EXPECT_EQ(number, -3.5);
  EXPECT_FALSE(boolean);
  EXPECT_EQ(text, "text");
  EXPECT_EQ(count, 4);
  EXPECT_STREQ(wide, L"x\U0001F600y");
  in.get(text), in.get(boolean);
  EXPECT_EQ(text, "a") << "ends at its zero byte";
  EXPECT_TRUE(boolean) << "and the stream stands behind all of it";
}

// Each stream lacks at least one byte of what is asked for: three bytes for a number of four, a
// text with length 4 but three characters, two wide units that need four bytes. A failed read
// throws and leaves number and text as they were.
TEST(Stream, EndsTooEarly) {
  std::uint32_t number = 7;
  std::string text = "before";
  bool boolean = false;
  char raw[4];
  wchar_t wide[3];
  EXPECT_EQ(errorOf([&] { InStreamC("abc", 3).get(number); }), ODM::ERR_Cannot_Read_Stream);
  EXPECT_EQ(errorOf([&] { InStreamC("\x04\0abc", 5).get(text); }), ODM::ERR_Cannot_Read_Stream);
  EXPECT_EQ(errorOf([&] { InStreamC("", 0).get(boolean); }), ODM::ERR_Cannot_Read_Stream);
  EXPECT_EQ(errorOf([&] { InStreamC("ab", 2).read(raw, 3); }), ODM::ERR_Cannot_Read_Stream);
  EXPECT_EQ(errorOf([&] { InStreamC("abc", 3).get(wide, 2); }), ODM::ERR_Cannot_Read_Stream);
  EXPECT_EQ(errorOf([&] { InStreamC(nullptr, 5).get(number); }), ODM::ERR_Cannot_Read_Stream);
  EXPECT_EQ(number, 7u);
  EXPECT_EQ(text, "before");
  EXPECT_FALSE(InStreamC(nullptr, 5).good());
}

TEST(Stream, Growth) {
  char buffer[4];
  OutStreamC fixed(buffer, sizeof buffer);
  fixed.put(static_cast<short>(1));
  // The short has taken two of the four bytes. The number would need four more, so it is left out
  // as a whole, without an error.
  fixed.put(1);
  EXPECT_EQ(fixed.position(), 2u);

  OutStreamC owning;
  EXPECT_EQ(owning.capacity(), 1024u);
  const std::string many(1025, 'x');
  // One byte more than the 1024 at the start; the capacity goes to 2048 and what was written is
  // kept.
  owning.write(many.data(), 1025);
  EXPECT_EQ(owning.capacity(), 2048u);
  EXPECT_EQ(std::string(owning.buffer(), owning.position()), many);
}

TEST(Stream, TextsTooLongForTheirLengthAreCut) {
  // The 16-bit length ends at 65535. In the last case 65534 letters and an emoji make 65536 units;
  // a cut at 65535 would split the emoji, so it is left out entirely and 65534 remain.
  const struct {
    std::function<void(OutStreamC&)> write;
    std::uint32_t size;
  } cases[] = {
      {[](OutStreamC& s) { s.put(std::string(70000, 'x')); }, 65535},
      {[](OutStreamC& s) { s.put(std::wstring(70000, 'x').c_str()); }, 2 * 65535},
      {[](OutStreamC& s) { s.put((std::wstring(65534, 'x') + L"\U0001F600").c_str()); }, 2 * 65534},
  };
  for (const auto& each : cases) {
    OutStreamC stream;
    each.write(stream);
    // The 2 is the length in front of the text.
    EXPECT_EQ(stream.position(), 2 + each.size);
  }
}

}  // namespace
