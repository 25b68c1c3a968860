// Wide texts: their measure, and the ways to UTF-8 and to bytes and back.
#include <gtest/gtest.h>
#include <surveyjob/values.h>

#include <algorithm>
#include <cstring>
#include <string>

namespace {

using Text = ODM::WStringC<10>;

// Given as the length, this makes assignFromUtf8 read up to the terminator; on success the length
// comes back as the byte count without it.
constexpr std::uint32_t toTerminator = 0xFFFFFFFF;

// Ten units give at most 40 bytes of UTF-8, so 64 leaves room for the terminator and nothing is
// cut here.
std::string utf8(const Text& text) {
  char buffer[64];
  const std::uint32_t length = text.convertToUtf8(buffer, sizeof buffer);
  EXPECT_EQ(length, std::strlen(buffer));
  return buffer;
}

TEST(Texts, ToUtf8) {
  const struct {
    std::wstring text;
    // Counted as in UTF-16, whatever the width of wchar_t: a character above 0xFFFF counts two,
    // and so does the invalid 0x110000.
    std::uint32_t units;
    // Half a surrogate pair or a value above 0x10FFFF becomes EF BF BD. Nine letters and a
    // two-unit character need 11 units, so the whole character is dropped and nine letters stay.
    std::string bytes;
  } cases[] = {
      {L"", 0, ""},
      {L"a\u00E4\u20AC", 3, "a\xC3\xA4\xE2\x82\xAC"},
      {L"\U0001F600", 2, "\xF0\x9F\x98\x80"},
      {{wchar_t(0xD83D), wchar_t(0xDE00)}, 2, "\xF0\x9F\x98\x80"},
      {{wchar_t(0xD83D), L'x'}, 2, "\xEF\xBF\xBDx"},
      {{wchar_t(0xDE00)}, 1, "\xEF\xBF\xBD"},
      {{wchar_t(0x110000)}, 2, "\xEF\xBF\xBD"},
      {{wchar_t(0xFFFF)}, 1, "\xEF\xBF\xBF"},
      {std::wstring(11, L'b'), 11, std::string(10, 'b')},
      // No character is cut into halves, in whichever way it is written.
      {std::wstring(9, L'c') + L"\U0001F600", 11, std::string(9, 'c')},
      {std::wstring(9, L'd') + std::wstring{wchar_t(0xD83D), wchar_t(0xDE00)}, 11,
       std::string(9, 'd')},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.bytes);
    const Text text(each.text.c_str());
    // Measures the source before the cut, so it may exceed the ten units that the text holds.
    EXPECT_EQ(Text::wstrlen(each.text.c_str()), each.units);
    EXPECT_LE(text.length(), 10u);
    EXPECT_EQ(utf8(text), each.bytes);
  }
}

TEST(Texts, FromUtf8) {
  const struct {
    std::string bytes;
    // 0 is success, 1 malformed UTF-8, -1 valid bytes that need more than ten units: eight digits
    // and a two-unit character fit, nine digits and the same character do not.
    int result;
    std::wstring text;
  } cases[] = {
      {"", 0, L""},
      {"a\xC3\xA4\xE2\x82\xAC", 0, L"a\u00E4\u20AC"},
      {"\xF0\x9F\x98\x80", 0, L"\U0001F600"},
      {"\xEF\xBF\xBF", 0, {wchar_t(0xFFFF)}},
      {"0123456789", 0, L"0123456789"},
      {"01234567\xF0\x9F\x98\x80", 0, L"01234567\U0001F600"},
      {"0123456789a", -1, L""},
      {"012345678\xF0\x9F\x98\x80", -1, L""},
      {"a\x80", 1, L""},
      {"\xC3", 1, L""},
      {"\xC3x", 1, L""},
      {"\xC0\x80", 1, L""},
      {"\xE0\x80\x80", 1, L""},
      {"\xED\xA0\xBD\xED\xB8\x80", 1, L""},
      {"\xF4\x90\x80\x80", 1, L""},
      {"\xF8\x88\x80\x80\x80", 1, L""},
      {"\xFF", 1, L""},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.bytes);
    for (const auto given : {static_cast<std::uint32_t>(each.bytes.size()), toTerminator}) {
      Text text(L"before");
      std::uint32_t length = given;
      EXPECT_EQ(text.assignFromUtf8(each.bytes.c_str(), length), each.result);
      // A failed call must leave both the old text and the given length as they were.
      EXPECT_EQ(text.wcstr(), each.result == 0 ? each.text : L"before");
      EXPECT_EQ(length, each.result == 0 ? each.bytes.size() : given);
    }
  }
  Text cut;
  // The length ends after C3, so the sequence is incomplete although A4 follows in memory.
  std::uint32_t length = 2;
  EXPECT_EQ(cut.assignFromUtf8("a\xC3\xA4", length), 1) << "bytes behind the length are not read";
}

TEST(Texts, WritesWholeCharactersAsFarAsTheyFit) {
  const Text text(L"a\u20ACb");
  char buffer[8];
  // The index is the buffer size, terminator included. The euro sign takes three bytes, so sizes 3
  // and 4 still give only "a", and size 5 is the first to hold 1 + 3 + 1.
  const std::string fits[] = {"", "", "a", "a", "a", "a\xE2\x82\xAC", "a\xE2\x82\xAC\x62"};
  for (std::uint32_t size = 0; size < std::size(fits); ++size) {
    std::fill(std::begin(buffer), std::end(buffer), '#');
    // The result is the length of the full conversion, even when less was written.
    EXPECT_EQ(text.convertToUtf8(buffer, size), 5u);
    if (size > 0) {
      EXPECT_EQ(buffer, fits[size]);
    }
    // The byte just behind the given size must stay untouched; at size 0 that is the first one, so
    // not even a terminator is written.
    EXPECT_EQ(buffer[size], '#');
  }
}

TEST(Texts, BytesBecomeCharactersAndBack) {
  const Text text("a\xFFz");
  EXPECT_STREQ(text.wcstr(), L"a\u00FFz");
  char buffer[4] = "###";
  EXPECT_TRUE(text.cstr(buffer, 4));
  EXPECT_STREQ(buffer, "a\xFFz");
  // Three characters need four bytes with the terminator; on failure the buffer is emptied instead
  // of holding a part.
  EXPECT_FALSE(text.cstr(buffer, 3));
  EXPECT_STREQ(buffer, "");
  // 0x100 is the first value that no single byte can hold.
  EXPECT_FALSE(Text(L"a\u0100").cstr(buffer, 4));
  EXPECT_STREQ(buffer, "");
}

TEST(Texts, Order) {
  EXPECT_TRUE(Text(L"ab") <= Text(L"ab"));
  EXPECT_TRUE(Text(L"ab") <= Text(L"abc"));
  EXPECT_FALSE(Text(L"b") <= Text(L"abc"));
  // The order goes by character value, not by alphabet: Z is 0x5A and a is 0x61.
  EXPECT_TRUE(Text(L"Z") <= Text(L"a"));
  EXPECT_TRUE(Text(L"ab") != Text(L"ac"));
  // The cast picks the constructor for wide texts, as a bare nullptr would suit the narrow one
  // too.
  EXPECT_TRUE(Text(static_cast<const wchar_t*>(nullptr)) == Text());
  EXPECT_TRUE(Text(L'x') == Text("x"));
}

}  // namespace
