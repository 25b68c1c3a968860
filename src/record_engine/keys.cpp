/*
 * Orders, checks and assembles the keys of a file. Declare puts the key types into a new header;
 * adopt takes them from an existing one, compares them with the caller's definitions and must
 * succeed before keys are compared or built. From then on the type of an index decides how its
 * keys are measured, compared and made. Compound keys are a length byte followed by segments,
 * which append writes and compareCompound reads back in the same order, so both depend on the same
 * segment list.
 */
#include "record_engine/keys.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "record_engine/bytes.h"

namespace surveyjob::engine {
namespace {

// Compares instead of subtracting, since the difference of two 32-bit numbers can overflow.
template <class Number>
int compareNumbers(const std::uint8_t* a, const std::uint8_t* b) {
  const auto x = load<Number>(a);
  const auto y = load<Number>(b);
  return x < y ? -1 : x > y;
}

// What is not a number comes behind all numbers, so that it cannot hide them.
template <class Float>
int compareFloats(const std::uint8_t* a, const std::uint8_t* b) {
  const auto x = load<Float>(a);
  const auto y = load<Float>(b);
  if (std::isnan(x) || std::isnan(y)) {
    // NaN against 1.0 gives 1, 1.0 against NaN gives -1, and two NaNs are equal.
    return static_cast<int>(std::isnan(x)) - static_cast<int>(std::isnan(y));
  }
  return x < y ? -1 : x > y;
}

// Folds only the letters A to Z; other bytes keep their value.
std::uint8_t folded(std::uint8_t c) {
  return c >= 'A' && c <= 'Z' ? c + 32 : c;
}

// Texts end at their NUL or with the key that they are a part of.
int compareTexts(const std::uint8_t* a, std::size_t aLength, const std::uint8_t* b,
                 std::size_t bLength, bool fold) {
  for (std::size_t i = 0;; ++i) {
    // Past its end a text reads as NUL, so the shorter one comes first: "ab" against "abc" gives 0
    // - 'c', which is negative. With no difference, x being 0 means that both have ended.
    const std::uint8_t x = i < aLength ? a[i] : 0;
    const std::uint8_t y = i < bLength ? b[i] : 0;
    const int difference = fold ? folded(x) - folded(y) : x - y;
    if (difference != 0 || x == 0) {
      return difference;
    }
  }
}

int compareBytes(const std::uint8_t* a, const std::uint8_t* b) {
  // Compares the common part first, then the lengths: 2 bytes "ab" against 3 bytes "abc" are equal
  // over two bytes, and 2 - 3 puts the shorter first.
  const int difference = std::memcmp(a + 1, b + 1, std::min(a[0], b[0]));
  return difference != 0 ? difference : a[0] - b[0];
}

// Only for types with a fixed length; among those, the default case is left for type 23.
int compareFixed(int type, const std::uint8_t* a, const std::uint8_t* b) {
  switch (type) {
    case 3:
    case 5:
      return compareNumbers<std::int32_t>(a, b);
    case 4:
      return compareNumbers<std::int16_t>(a, b);
    case 6:
      return compareFloats<float>(a, b);
    case 7:
      return compareFloats<double>(a, b);
    case 9:
      return std::memcmp(a, b, 6);
    case 10:
      return compareNumbers<std::uint16_t>(a, b);
    case 21:
      return compareNumbers<std::int8_t>(a, b);
    case 22:
      return a[0] - b[0];
    default:
      return compareNumbers<std::uint32_t>(a, b);
  }
}

// How many of the remaining bytes a segment takes; all of them if it is cut short.
std::size_t segmentLength(int type, const std::uint8_t* value, std::size_t available) {
  // At least one byte must be available, because the length byte is read unchecked. A text counts
  // its NUL, but a text "ab" that fills the last two bytes without one takes 2, not 3.
  std::size_t length = fixedKeyLengths[type];
  if (isText(type)) {
    length = strnlen(reinterpret_cast<const char*>(value), available) + 1;
  } else if (isBytes(type)) {
    length = value[0] + 1U;
  }
  return std::min(length, available);
}

}  // namespace

// A key number of 0 ends the list early. When a later definition is refused, the types of the
// earlier ones are already in the header.
Status KeyRules::declare(std::span<const IDX_KEYDEF> keys, Header& header) {
  for (const IDX_KEYDEF& key : keys.first(std::min<std::size_t>(keys.size(), indexCount))) {
    if (key.keyNo == 0) {
      break;
    }
    if (key.keyNo > 15) {
      return Status::badKeyNumber;
    }
    if (key.keyType > 23) {
      return Status::badKeyType;
    }
    header.setKeyType(key.keyNo, key.keyType);
  }
  return Status::ok;
}

Status KeyRules::adopt(std::span<const IDX_KEYDEF> keys, const Header& header) {
  for (int index = 0; index < 22; ++index) {
    types_[index] = static_cast<std::uint8_t>(header.keyType(index));
    segments_[index] = {};
    // Without definitions a file is accepted only if its indexes below 15 are plain text, the type
    // 0 of a header where nothing was declared.
    if (keys.empty() && index < 15 && types_[index] != 0) {
      return Status::badKeyType;
    }
  }
  // The engine's own indexes, whatever a damaged header says.
  types_[freedIndex] = types_[recordIndex] = 0;
  types_[lockIndex] = 2;
  for (const IDX_KEYDEF& key : keys.first(std::min<std::size_t>(keys.size(), indexCount))) {
    if (key.keyNo == 0) {
      break;
    }
    if (key.keyNo > 15) {
      return Status::badKeyNumber;
    }
    // The definition must name the very type stored in the file, since the entries are already
    // sorted by it.
    if (key.keyType > 23 || key.keyType != types_[key.keyNo]) {
      return Status::badKeyType;
    }
    if (key.keyType == 8) {
      // Types below 24 keep the look-ups by segment type within their table. A type without a form
      // still passes here and is refused by append when a key is built.
      if (key.segments.empty() || key.segments.size() > 243 ||
          std::ranges::any_of(key.segments,
                              [](const IDX_KEYSEG& segment) { return segment.type >= 24; })) {
        return Status::badSegments;
      }
      segments_[key.keyNo] = key.segments;
    }
  }
  return Status::ok;
}

int KeyRules::compare(int index, const std::uint8_t* a, const std::uint8_t* b) const {
  const int type = types_[index];
  if (fixedKeyLengths[type] != 0) {
    return compareFixed(type, a, b);
  }
  if (type == 0) {
    // strcmp may run freely because length has found the NUL of both keys.
    return std::strcmp(reinterpret_cast<const char*>(a), reinterpret_cast<const char*>(b));
  }
  if (type == 8) {
    return compareCompound(index, a, b);
  }
  if (type == 1) {
    return compareTexts(a, maxKeyLength, b, maxKeyLength, true);
  }
  if (isBytes(type)) {
    return compareBytes(a, b);
  }
  // Reached by types that have no form, such as 11. The flag is mutable since compare is const,
  // and OpenFile::result looks at it when a bracket ends.
  formless = true;
  return 0;
}

int KeyRules::compareCompound(int index, const std::uint8_t* a, const std::uint8_t* b) const {
  std::size_t aLeft = a[0];
  std::size_t bLeft = b[0];
  ++a;
  ++b;
  for (const IDX_KEYSEG& segment : segments_[index]) {
    // A key that runs out while equal so far counts as equal, so one with only its leading
    // segments matches every key that begins with them.
    if (aLeft == 0 || bLeft == 0) {
      break;
    }
    const int type = segment.type;
    const std::size_t aLength = segmentLength(type, a, aLeft);
    const std::size_t bLength = segmentLength(type, b, bLeft);
    int result = 0;
    if (fixedKeyLengths[type] != 0) {
      // A key that ends within a number is damaged; it counts as equal.
      result =
          aLength == fixedKeyLengths[type] && bLength == aLength ? compareFixed(type, a, b) : 0;
    } else if (isText(type)) {
      result = compareTexts(a, aLength, b, bLength, type == 1);
    } else if (isBytes(type) && a[0] < aLeft && b[0] < bLeft) {
      // The length byte and all its bytes must lie within what is left: a length of 5 needs 6
      // bytes. Otherwise the segment counts as equal.
      result = compareBytes(a, b);
    }
    if (result != 0) {
      // The first segment that differs decides, and a descending one turns the result round.
      return segment.descending ? -result : result;
    }
    a += aLength;
    b += bLength;
    aLeft -= aLength;
    bLeft -= bLength;
  }
  return 0;
}

// Adds one segment behind those already in the key. Texts and bytes that are too long for the
// segment are cut, unlike in buildOfType, which refuses them.
Status KeyRules::append(const IDX_KEYSEG& segment, KeySource value, IDX_KEY& key) {
  const std::size_t most = segment.maxLength != 0 ? segment.maxLength : maxKeyLength;
  std::uint8_t part[256] = {};
  std::size_t length = fixedKeyLengths[segment.type];
  if (length != 0) {
    if (value.bytes) {
      // Takes the first bytes of a wider value, so a 32-bit field feeding a 16-bit segment gives
      // two of its four bytes. A shorter or empty value is filled up with the zeros of part.
      std::memcpy(part, value.bytes, std::min(length, value.length));
    }
  } else if (isText(segment.type)) {
    const std::size_t room = std::min(value.length, most);
    if (value.bytes) {
      length = strnlen(reinterpret_cast<const char*>(value.bytes), room);
      std::memcpy(part, value.bytes, length);
    }
    // Counts the NUL, which part already holds. With a maxLength of 3, "abcdef" becomes "abc" and
    // takes 4 bytes; an empty value takes 1.
    ++length;
  } else if (isBytes(segment.type)) {
    length = value.bytes ? std::min(value.length, most) : 0;
    part[0] = static_cast<std::uint8_t>(length);
    if (length != 0) {
      std::memcpy(part + 1, value.bytes, length);
    }
    ++length;
  } else {
    return Status::badSegments;
  }
  // The key's length starts at 1 for its length byte, so the limit covers that byte too and the
  // final length fits into it.
  if (key.length + length > maxKeyLength) {
    return Status::textTooLong;
  }
  std::memcpy(key.bytes + key.length, part, length);
  key.length += length;
  return Status::ok;
}

Status KeyRules::copy(int index, const void* from, IDX_KEY& key) const {
  const auto* bytes = static_cast<const std::uint8_t*>(from);
  // The caller gives no length, so the end must be found from the key itself within 242 bytes.
  const int length = this->length(index, bytes, maxKeyLength);
  if (length < 0) {
    return Status::textTooLong;
  }
  key.length = static_cast<std::size_t>(length);
  std::memcpy(key.bytes, bytes, key.length);
  return Status::ok;
}

Status KeyRules::buildOfType(int type, KeySource value, IDX_KEY& key) {
  if (isBytes(type)) {
    // At most 241 bytes, as the length byte takes one of the 242.
    if (value.length >= maxKeyLength) {
      return Status::textTooLong;
    }
    key.bytes[0] = static_cast<std::uint8_t>(value.length);
    if (value.length != 0) {
      std::memcpy(key.bytes + 1, value.bytes, value.length);
    }
    key.length = value.length + 1;
    return Status::ok;
  }
  if (isText(type)) {
    // An empty value may have null bytes, which must not reach strnlen.
    const std::size_t length =
        value.length == 0 ? 0 : strnlen(reinterpret_cast<const char*>(value.bytes), value.length);
    if (length >= maxKeyLength) {
      return Status::textTooLong;
    }
    if (length != 0) {
      std::memcpy(key.bytes, value.bytes, length);
    }
    key.bytes[length] = 0;
    key.length = length + 1;
    return Status::ok;
  }
  key.length = fixedKeyLengths[type];
  // Zeros first, so that a missing or short value still gives a key of full length.
  std::memset(key.bytes, 0, key.length);
  if (value.bytes) {
    std::memcpy(key.bytes, value.bytes, std::min(key.length, value.length));
  }
  return Status::ok;
}

}  // namespace surveyjob::engine
