/*
 * Turns numbers, flags and texts into bytes and back. The getters go through readExactly, which
 * raises when the window runs short; the putters end in OutStreamC::write, which alone checks the
 * room and grows the memory. Nothing in the bytes tells an element's type, so a reader must ask in
 * the order in which they were written.
 */
#include "object_layer/core/stream.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "object_layer/core/raise.h"

namespace ODM {

static_assert(std::endian::native == std::endian::little, "numbers are written as they stand");

namespace {

constexpr std::uint32_t growth = 1024;
constexpr std::uint32_t longestText = 0xFFFF;

}  // namespace

std::int32_t StreamBufC::getByte() {
  // The cast keeps a byte 0xFF apart from the end: it gives 255, not -1.
  return cursor_ == end_ ? -1 : static_cast<std::uint8_t>(*cursor_++);
}

std::int32_t StreamBufC::read(char* target, std::int32_t n) {
  // A negative n counts as 0, and so does a window over null, where both pointers are equal.
  const auto count = std::clamp<std::ptrdiff_t>(n, 0, end_ - cursor_);
  std::copy_n(cursor_, count, target);
  cursor_ += count;
  return static_cast<std::int32_t>(count);
}

void InStreamC::readExactly(void* target, std::int32_t n) {
  // A short read has already used up the remaining bytes when this raises.
  if (window_.read(static_cast<char*>(target), n) != n) {
    raise(ERR_Cannot_Read_Stream);
  }
}

void InStreamC::get(bool& value) {
  char character;
  get(character);
  value = character != '0';
}

void InStreamC::get(std::string& text) {
  std::uint16_t length;
  get(length);
  std::string found(length, '\0');
  readExactly(found.data(), length);
  found.resize(std::strlen(found.c_str()));
  text = std::move(found);
}

void InStreamC::get(wchar_t* buffer, std::uint16_t count) {
  char32_t former = 0;  // a high surrogate that waits for its other half
  for (; count > 0; --count) {
    std::uint16_t unit;
    get(unit);
    if (former != 0 && unit >= 0xDC00 && unit < 0xE000) {
      // Overwrites the high half stored in the round before: 0xD83D, 0xDE00 become 0x10000 +
      // 0xF400 + 0x200 = 0x1F600. Halves without a partner stay as they are.
      buffer[-1] = static_cast<wchar_t>(0x10000 + ((former - 0xD800) << 10) + (unit - 0xDC00));
      former = 0;
    } else {
      *buffer++ = unit;
      former = unit >= 0xD800 && unit < 0xDC00 ? unit : 0;
    }
  }
  *buffer = 0;
}

void InStreamC::read(char* buffer, std::uint16_t n) {
  readExactly(buffer, n);
  buffer[n] = 0;
}

OutStreamC::OutStreamC()
    : buffer_(static_cast<char*>(std::malloc(growth))), capacity_(growth), ownsBuffer_(true) {
  if (!buffer_) {
    raise(ERR_No_Memory);
  }
}

OutStreamC::OutStreamC(char* buffer, std::uint32_t capacity)
    : buffer_(buffer), capacity_(!buffer ? 0 : capacity), ownsBuffer_(false) {}

OutStreamC::~OutStreamC() {
  if (ownsBuffer_) {
    std::free(buffer_);
  }
}

void OutStreamC::put(const char* text) {
  const std::size_t length = !text ? 0 : strnlen(text, longestText);
  put(static_cast<std::uint16_t>(length));
  write(text, static_cast<std::int32_t>(length));
}

void OutStreamC::put(const wchar_t* text) {
  std::u16string units;
  for (; text && *text != 0 && units.size() < longestText; ++text) {
    const auto c = static_cast<char32_t>(*text);
    if (c <= 0xFFFF) {
      units += static_cast<char16_t>(c);
    } else if (c > 0x10FFFF) {
      units += u"\uFFFD\uFFFD";  // as many units as such a character counts elsewhere
    } else {
      units += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
      units += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
    }
  }
  // The loop checks the size before it appends, so a pair added at 65,534 units ends at 65,536.
  // Cutting back to 65,534 removes the whole pair, not half of it.
  if (units.size() > longestText) {
    units.resize(longestText - 1);
  }
  put(static_cast<std::uint16_t>(units.size()));
  write(reinterpret_cast<const char*>(units.data()), static_cast<std::int32_t>(2 * units.size()));
}

void OutStreamC::write(const char* data, std::int32_t n) {
  if (n <= 0) {
    return;
  }
  // In 64 bits the sum can't wrap round and pass for a small one.
  const std::uint64_t needed = std::uint64_t{position_} + static_cast<std::uint32_t>(n);
  if (needed > capacity_) {
    if (!ownsBuffer_) {
      return;
    }
    // Rounds up to whole steps: 1,025 needed bytes give 2,048.
    const std::uint64_t capacity = (needed + growth - 1) / growth * growth;
    void* larger = capacity > UINT32_MAX ? nullptr : std::realloc(buffer_, capacity);
    // A part that is silently missing would make everything behind it unreadable.
    if (!larger) {
      // The old block is still valid and in buffer_, so the destructor frees it.
      raise(ERR_No_Memory);
    }
    buffer_ = static_cast<char*>(larger);
    capacity_ = static_cast<std::uint32_t>(capacity);
  }
  std::memcpy(buffer_ + position_, data, static_cast<std::uint32_t>(n));
  position_ = static_cast<std::uint32_t>(needed);
}

}  // namespace ODM
