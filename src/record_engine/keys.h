// Keys: their length, their order, and how they are put together. The forms stand in field.h.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>

#include "record_engine/field.h"
#include "record_engine/header.h"
#include "record_engine/status.h"

namespace surveyjob::engine {

/// The longest key with its length byte or NUL.
constexpr int maxKeyLength = 242;

/// A stored value before it becomes (a part of) a key: a text, bytes, or a number's bytes.
struct KeySource {
  const std::uint8_t* bytes = nullptr;
  std::size_t length = 0;
};

/// Length of the key types that always have the same one; 0 for all others.
inline constexpr std::uint8_t fixedKeyLengths[32] = {
    0, 0, 0, 4, 2, 4, 4, 8, 0, 6, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 4, 0, 0, 0, 0, 0, 0, 0, 0};

constexpr bool isText(int keyType) {
  return keyType <= 1;
}
constexpr bool isBytes(int keyType) {
  return keyType == 2 || (keyType >= 16 && keyType <= 20);
}

/// Key types and segment lists of one file.
class KeyRules {
public:
  /// Checks the definitions of a file to be created and puts the types into its header.
  static Status declare(std::span<const IDX_KEYDEF> keys, Header& header);
  /// Checks the definitions against the header of a file that is being opened.
  Status adopt(std::span<const IDX_KEYDEF> keys, const Header& header);

  int type(int index) const { return types_[index]; }

  /// Length of the key that begins here; -1 if it does not end within `available` bytes.
  int length(int index, const std::uint8_t* key, std::size_t available) const {
    const int type = types_[index];
    std::size_t length = fixedKeyLengths[type];
    if (isBytes(type) || type == 8) {
      length = available != 0 ? key[0] + 1U : 1;
    } else if (isText(type)) {  // mostly empty: so are the keys of all records
      length = available != 0 && key[0] == 0
                   ? 1
                   : strnlen(reinterpret_cast<const char*>(key), available) + 1;
    }
    return length <= available && length <= maxKeyLength + 1 ? static_cast<int>(length) : -1;
  }
  /// Negative, 0 or positive. Both keys must have passed `length`.
  int compare(int index, const std::uint8_t* a, const std::uint8_t* b) const;

  /// Takes over a key that a caller searches for.
  Status copy(int index, const void* from, IDX_KEY& key) const;
  /// Makes a simple key.
  Status build(int index, KeySource value, IDX_KEY& key) const {
    return buildOfType(types_[index], value, key);
  }
  static Status buildOfType(int type, KeySource value, IDX_KEY& key);
  /// Makes a compound key; `valueOf` gives the value of a field, null bytes for an empty one.
  template <class ValueOf>
  Status buildCompound(int index, ValueOf valueOf, IDX_KEY& key) const {
    key.length = 1;
    for (const IDX_KEYSEG& segment : segments_[index]) {
      KeySource value;
      Status status = valueOf(segment.fieldNo, value);
      if (status == Status::ok) {
        status = append(segment, value, key);
      }
      if (status != Status::ok) {
        return status;
      }
    }
    key.bytes[0] = static_cast<std::uint8_t>(key.length - 1);
    return Status::ok;
  }

  /// Set once keys of a type without form were compared; they count as equal.
  mutable bool formless = false;

private:
  static Status append(const IDX_KEYSEG& segment, KeySource value, IDX_KEY& key);
  int compareCompound(int index, const std::uint8_t* a, const std::uint8_t* b) const;

  std::uint8_t types_[22] = {};
  std::span<const IDX_KEYSEG> segments_[22];
};

}  // namespace surveyjob::engine
