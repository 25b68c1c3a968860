// Wide texts, measured in 16-bit units, and their way to UTF-8 and back.
#include <surveyjob/values.h>

#include <algorithm>

namespace {

// Written by encode in place of a value that UTF-8 cannot carry, such as half a surrogate pair.
constexpr char32_t replacement = 0xFFFD;
constexpr char32_t lastCharacter = 0x10FFFF;

bool isHighSurrogate(char32_t c) {
  return c >= 0xD800 && c < 0xDC00;
}
bool isLowSurrogate(char32_t c) {
  return c >= 0xDC00 && c < 0xE000;
}

// One character of a wide text; a surrogate pair is one character in two places.
struct Character {
  char32_t value;
  // Elements of wchar_t. Where wchar_t has 32 bits, a character above 0xFFFF takes one place but
  // still two units.
  std::uint32_t places;
  std::uint32_t units;  // of 16 bits
};

// Must not be called at the terminator. Looking at text[1] is in bounds because text[0] is then
// not the end. Example: 0xD83D, 0xDE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
Character characterAt(const wchar_t* text) {
  const auto first = static_cast<char32_t>(text[0]);
  if (!isHighSurrogate(first)) {
    return {first, 1, first > 0xFFFF ? 2u : 1u};
  }
  const auto second = static_cast<char32_t>(text[1]);
  if (!isLowSurrogate(second)) {
    return {first, 1, 1};
  }
  return {0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00), 2, 2};
}

// Needs no pairing of surrogates: each half counts one unit, which makes two for the pair, as for
// the same character in a single place.
std::uint32_t measure(const wchar_t* text) {
  std::uint32_t units = 0;
  if (!text) {
    return 0;
  }
  for (; *text != 0; ++text) {
    units += static_cast<char32_t>(*text) > 0xFFFF ? 2 : 1;
  }
  return units;
}

// Whole characters of at most `capacity` units together.
void copyCut(wchar_t* target, std::uint32_t capacity, const wchar_t* source) {
  while (source && *source != 0) {
    // Below 0xD800 a character is one place and one unit, so no pair has to be looked for. With no
    // capacity left, the general way below ends the loop.
    if (capacity > 0 && static_cast<char32_t>(*source) < 0xD800) {  // nearly always
      *target++ = *source++;
      --capacity;
      continue;
    }
    const Character character = characterAt(source);
    // Stops instead of skipping, so a pair is not cut in half and nothing shorter from further on
    // slips in. The target needs capacity + 1 places.
    if (character.units > capacity) {
      break;
    }
    capacity -= character.units;
    target = std::copy_n(source, character.places, target);
    source += character.places;
  }
  *target = 0;
}

int compare(const wchar_t* left, const wchar_t* right) {
  while (*left != 0 && *left == *right) {
    ++left, ++right;
  }
  // Compared as unsigned numbers, since wchar_t may be signed. The terminator is the smallest
  // value, so a text comes before its own continuation.
  const auto a = static_cast<char32_t>(*left), b = static_cast<char32_t>(*right);
  return a < b ? -1 : a > b;
}

std::uint32_t encode(char32_t c, char (&bytes)[4]) {
  if (c > lastCharacter || isHighSurrogate(c) || isLowSurrogate(c)) {
    c = replacement;
  }
  const std::uint32_t size = c < 0x80 ? 1 : c < 0x800 ? 2 : c < 0x10000 ? 3 : 4;
  // Fills from the back, six bits at a time; what remains of c belongs in the lead byte. Example:
  // 0x20AC gives 0xAC, then 0x82, then 0xE0 | 2 = 0xE2.
  for (std::uint32_t i = size - 1; i > 0; --i, c >>= 6) {
    bytes[i] = static_cast<char>(0x80 | (c & 0x3F));
  }
  constexpr std::uint8_t lead[] = {0, 0, 0xC0, 0xE0, 0xF0};
  bytes[0] = static_cast<char>(lead[size] | c);
  return size;
}

// Reads one character and moves on behind it; false for anything that is not UTF-8. Looks at a byte
// only when those before it ask for it, so a terminator ends every text.
bool decode(const char*& bytes, std::uint32_t& left, char32_t& c) {
  const auto first = static_cast<std::uint8_t>(*bytes);
  // 0 marks a byte that cannot begin a character: a continuation byte (0x80 to 0xBF) or anything
  // from 0xF8 up.
  const std::uint32_t size = first < 0x80   ? 1
                             : first < 0xC0 ? 0
                             : first < 0xE0 ? 2
                             : first < 0xF0 ? 3
                             : first < 0xF8 ? 4
                                            : 0;
  if (size == 0 || size > left) {
    return false;
  }
  // The mask keeps the payload of the lead byte: 0x1F for two bytes, 0x0F for three, 0x07 for
  // four.
  c = size == 1 ? first : first & (0x7F >> size);
  for (std::uint32_t i = 1; i < size; ++i) {
    const auto next = static_cast<std::uint8_t>(bytes[i]);
    if ((next & 0xC0) != 0x80) {
      return false;
    }
    c = c << 6 | (next & 0x3F);
  }
  // Refuses characters written longer than necessary: 0xC0 0x80 decodes to 0, which is below 0x80.
  // The position moves only after this check, so a failure leaves bytes and left unchanged.
  constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
  if (c < smallest[size] || c > lastCharacter || isHighSurrogate(c) || isLowSurrogate(c)) {
    return false;
  }
  bytes += size;
  left -= size;
  return true;
}

}  // namespace

namespace ODM {

template <std::uint32_t N>
WStringC<N>::WStringC(const wchar_t* text) {
  copyCut(text_, N, text);
}

template <std::uint32_t N>
WStringC<N>::WStringC(const char* text) {
  std::uint32_t i = 0;
  for (; text && i < N && text[i] != 0; ++i) {
    // Each byte becomes the character of the same number. Without the cast to unsigned, 0xE9 would
    // turn negative where char is signed.
    text_[i] = static_cast<std::uint8_t>(text[i]);
  }
  text_[i] = 0;
}

template <std::uint32_t N>
WStringC<N>::WStringC(wchar_t character) : text_{character, 0} {}

template <std::uint32_t N>
WStringC<N>::WStringC(const WStringC& other) {
  wstrcpy(text_, other.text_);
}

template <std::uint32_t N>
WStringC<N>& WStringC<N>::operator=(const WStringC& other) {
  if (this != &other) {
    wstrcpy(text_, other.text_);
  }
  return *this;
}

template <std::uint32_t N>
std::uint32_t WStringC<N>::wstrlen(const wchar_t* text) {
  return measure(text);
}

template <std::uint32_t N>
bool WStringC<N>::operator==(const WStringC& other) const {
  return compare(text_, other.text_) == 0;
}

template <std::uint32_t N>
bool WStringC<N>::operator<=(const WStringC& other) const {
  return compare(text_, other.text_) <= 0;
}

template <std::uint32_t N>
bool WStringC<N>::cstr(char* buffer, std::uint32_t size) const {
  // Succeeds only if the whole text with its terminator fits and no character is above 0xFF: "abc"
  // needs a size of 4. Otherwise the buffer is left as an empty text, not a cut one.
  if (!buffer || size == 0) {
    return false;
  }
  for (std::uint32_t i = 0; i < size; ++i) {
    if (static_cast<char32_t>(text_[i]) > 0xFF) {
      break;
    }
    buffer[i] = static_cast<char>(text_[i]);
    if (text_[i] == 0) {
      return true;
    }
  }
  buffer[0] = 0;
  return false;
}

// Returns the length of the whole text in bytes, without the terminator, even if less was written.
// A size of 0 writes nothing and so just asks for the length.
template <std::uint32_t N>
std::uint32_t WStringC<N>::convertToUtf8(char* buffer, std::uint32_t size) const {
  std::uint32_t total = 0;
  std::uint32_t written = 0;
  for (const wchar_t* text = text_; *text != 0;) {
    const Character character = characterAt(text);
    text += character.places;
    char bytes[4];
    const std::uint32_t count = encode(character.value, bytes);
    // Once a character has not fitted, written stays behind total and nothing more is copied, even
    // if a later, shorter one would fit. The strict < keeps a byte for the terminator.
    if (written == total && total + count < size) {
      std::copy_n(bytes, count, buffer + written);
      written += count;
    }
    total += count;
  }
  if (size > 0) {
    buffer[written] = 0;
  }
  return total;
}

// Returns 0 on success, 1 for bytes that are not UTF-8 and -1 for a text of more than N units. On
// entry length is the limit in bytes, on success the number used, without a terminator. Null bytes
// give an empty text and length 0.
template <std::uint32_t N>
int WStringC<N>::assignFromUtf8(const char* bytes, std::uint32_t& length) {
  std::uint32_t plain = 0;  // nearly always all of them
  while (bytes && plain < length && plain < N && bytes[plain] > 0 && bytes[plain] < 0x7F) {
    ++plain;
  }
  if (bytes && (plain == length || bytes[plain] == 0)) {
    *std::copy_n(bytes, plain, text_) = 0;
    length = plain;
    return 0;
  }
  // Decoded aside first, so a failure halfway leaves the old text and length in place.
  wchar_t text[N + 1];
  std::uint32_t count = 0;
  std::uint32_t units = 0;
  std::uint32_t left = length;
  const char* next = bytes;
  while (next && left > 0 && *next != 0) {
    char32_t c;
    if (!decode(next, left, c)) {
      return 1;
    }
    units += c > 0xFFFF ? 2 : 1;
    if (units > N) {
      return -1;
    }
    text[count++] = static_cast<wchar_t>(c);
  }
  text[count] = 0;
  wstrcpy(text_, text);
  length = static_cast<std::uint32_t>(next - bytes);
  return 0;
}

// The members are defined in this file, so another length needs a line here before other files can
// link with it.
template class WStringC<10>;
template class WStringC<16>;
template class WStringC<30>;
template class WStringC<32>;
template class WStringC<64>;
template class WStringC<128>;
template class WStringC<255>;

// Has no limit: the target must have room for the source and its terminator.
void wstrcpy(wchar_t* target, const wchar_t* source) {
  while ((*target++ = *source++) != 0) {
  }
}

// Writes no terminator when the source has n or more characters: "abcd" with n = 3 gives just a,
// b, c. The rest of a longer target is not filled.
void wstrncpy(wchar_t* target, const wchar_t* source, std::uint32_t n) {
  for (; n > 0 && (*target++ = *source++) != 0; --n) {
  }
}

}  // namespace ODM
