/*
 * Packs the fields of a record into one run of checksummed bytes and takes such bytes apart again,
 * steered by a template that says where in the record a field lies and which key it feeds. A
 * template is checked against the key rules and then condensed into a SoundTemplate, whose lists
 * by width let numbers be copied in tight loops. Both compose and parse leave an index of pointers
 * into the image. Since extract and key work from that index, one of the two must have succeeded
 * first, and the image bytes must stay in place.
 */
#include "record_engine/record_image.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <type_traits>

#include "record_engine/bytes.h"

namespace surveyjob::engine {
namespace {

constexpr std::size_t headLength = 5;
constexpr std::uint16_t endMark = 0xFFFF;
constexpr std::uint32_t longestField = 31'232;
// Backs the 'B' fields that consist of zeros; checkValues refuses more than 256 of them, so
// valueIn can point here without a check of its own.
constexpr std::uint8_t zeros[256] = {};

std::uint8_t letter(const IDX_FIELD& field) {
  return field.type & 0x7F;
}
bool isStored(const IDX_FIELD& field) {
  return (field.type & IDX_FIELD::notStored) == 0;
}
bool feedsKey(const IDX_FIELD& field) {
  return field.keyType != 'N' && field.keyType != 'E';
}

// Length of the values of fixed length; 0 for all others.
constexpr std::size_t width(std::uint8_t type) {
  switch (type) {
    case 'C':
    case 'N':
      return 1;
    case 'H':
    case 'U':
      return 2;
    case 'F':
    case 'I':
    case 'L':
    case 'P':
      return 4;
    case 'M':
      return 6;
    case 'D':
      return 8;
    default:
      return 0;
  }
}

// compose leaves empty values out of the image, unless they feed a key. A negative zero equals 0,
// so 'D' and 'F' count it as empty and it is read back as plain zero.
bool isEmpty(const IDX_FIELD& field, KeySource value) {
  switch (letter(field)) {
    case 'B':
      return value.length == 0;
    case 'S':
      return value.bytes[0] == 0;
    case 'D':
      return load<double>(value.bytes) == 0;
    case 'F':
      return load<float>(value.bytes) == 0;
    case 'X':
      return true;
    default:
      return std::all_of(value.bytes, value.bytes + value.length,
                         [](std::uint8_t byte) { return byte == 0; });
  }
}

// Each byte moves the earlier ones up by a bit: the last sixteen decide. Older programs took the
// bytes as signed numbers, others as unsigned ones.
template <class Byte>
std::uint16_t checksum(const std::uint8_t* image, std::size_t length) {
  constexpr int most = 16;
  const auto value = [](std::uint8_t byte) { return static_cast<std::int16_t>(Byte(byte)); };
  const std::uint8_t* const end = image + length;
  std::uint16_t sum = 0;
  // Shorter images take the loop below, as sixteen bytes from the end would reach into the first
  // four, which must not count: the checksum itself lies there.
  if (length >= 4 + most) {
    // All at once: so many products fit into one register.
    static constexpr auto factors = [] {
      std::array<std::int16_t, most> all{};
      for (int i = 0; i < most; ++i) {
        // The last byte weighs 2, the one before it 4. An end mark alone thus adds -2 - 4 = -6
        // with signed bytes, but 510 + 1020 = 1530 with unsigned ones. Factors too large for 16
        // signed bits do no harm, since the sum is kept modulo 65536.
        all[i] = static_cast<std::int16_t>(1U << (most - i));
      }
      return all;
    }();
    for (int i = 0; i < most; ++i) {
      sum = static_cast<std::uint16_t>(sum + value(end[i - most]) * factors[i]);
    }
  } else {
    for (int i = 1; i <= static_cast<int>(length) - 4; ++i) {
      sum = static_cast<std::uint16_t>(sum + (static_cast<unsigned>(value(*(end - i))) << i));
    }
  }
  return sum;
}

}  // namespace

// ---- Templates

// Each field moves the earlier ones up by four bits: the last four decide.
std::uint16_t signatureOf(IDX_TEMPLATE fields) {
  // Net effect of a field, modulo 65536: 16 * (sum + letter) + 8 * keyType + 4 * keyMode + 2 *
  // keyNo. A single 'I' with key type 'N', mode 'N' and key 0 gives 16 * 73 + 8 * 78 + 4 * 78 =
  // 2104. Offsets and lengths play no part, so templates that differ only there share a signature.
  int sum = 0;
  for (const IDX_FIELD& field : fields.last(std::min<std::size_t>(fields.size(), 4))) {
    int value = letter(field) + sum;
    value = 2 * value + static_cast<std::int8_t>(field.keyType);
    value = 2 * value + static_cast<std::int8_t>(field.keyMode);
    value = 2 * value + static_cast<std::int8_t>(field.keyNo);
    sum = 2 * value & 0xFFFF;
  }
  return static_cast<std::uint16_t>(sum);
}

Status checkTemplate(IDX_TEMPLATE fields, const KeyRules& rules) {
  for (const IDX_FIELD& field : fields) {
    // 'C', 'N' and 'P' are always stored.
    const std::uint8_t type = letter(field);
    const bool known = type == 'B' || type == 'S' || type == 'X' || width(type) != 0;
    if (!known || (!isStored(field) && (type == 'C' || type == 'N' || type == 'P'))) {
      return Status::badFieldType;
    }
    if (field.keyNo > 15) {
      return Status::badKeyNumber;
    }
    if (feedsKey(field) && field.keyType != rules.type(field.keyNo) &&
        !(field.keyType == 'S' && rules.type(field.keyNo) == 0)) {
      return Status::keyTypeDiffers;
    }
    if (field.keyMode != 'D' && field.keyMode != 'U' && field.keyMode != 'N') {
      return Status::badKeyMode;
    }
  }
  return Status::ok;
}

SoundTemplate::SoundTemplate(IDX_TEMPLATE fields)
    : fields_(fields.begin(), fields.end()), signature_(signatureOf(fields)) {
  for (std::uint32_t i = 0; i < fields.size(); ++i) {
    const IDX_FIELD& field = fields[i];
    // The type goes in with its top bit here. If that is set the width is 0, the field lands in
    // others_, and extract finds no case for it and leaves its place in the record alone.
    const std::size_t size = width(field.type);
    widths_.push_back(isStored(field) ? static_cast<std::uint8_t>(size) : varies);
    std::vector<Number>* const numbers = size == 1   ? &bytes_
                                         : size == 2 ? &shorts_
                                         : size == 4 ? &longs_
                                         : size == 8 ? &doubles_
                                                     : nullptr;
    if (numbers) {
      numbers->push_back({field.offset, i});
    } else {
      others_.push_back(i);
    }
  }
}

bool SoundTemplate::is(IDX_TEMPLATE fields) const {
  // The descriptions are compared byte by byte, so a changed offset or length makes another
  // template. An empty template never matches, which keeps a default-made SoundTemplate from
  // passing as one that was checked.
  return fields.size() == fields_.size() && !fields.empty() &&
         std::memcmp(fields.data(), fields_.data(), fields.size_bytes()) == 0;
}

Status checkValues(IDX_TEMPLATE fields, const void* record) {
  for (const IDX_FIELD& field : fields) {
    const std::uint8_t type = letter(field);
    if (type != 'B' && type != 'S') {
      continue;
    }
    const KeySource value = valueIn(field, record);
    std::size_t length = field.length;
    if (type == 'B') {
      const bool fits = field.bytes == IDX_BYTES::behind     ? true
                        : field.bytes == IDX_BYTES::inRecord ? value.length <= field.length
                                                             : field.length <= sizeof zeros;
      if (!fits) {
        return Status::badFieldLength;
      }
      length = value.length;
    }
    if (length > longestField || (feedsKey(field) && length > maxKeyLength)) {
      return Status::badFieldLength;
    }
    // valueIn counts a closing zero even if it found none. In a room of 10, nine characters give
    // 10 and pass; ten without a zero give 11 and fail.
    if (type == 'S' && value.length > length) {
      return Status::textTooLong;
    }
  }
  return Status::ok;
}

KeySource valueIn(const IDX_FIELD& field, const void* record) {
  const auto* base = static_cast<const std::uint8_t*>(record);
  const std::uint8_t* place = base + field.offset;
  const std::uint8_t type = letter(field);
  if (const std::size_t length = width(type); length != 0) {
    return {place, length};
  }
  if (type == 'S') {
    return {place, strnlen(reinterpret_cast<const char*>(place), field.length) + 1};
  }
  if (type != 'B') {
    return {};
  }
  if (field.bytes == IDX_BYTES::zeros) {
    return {zeros, field.length};
  }
  const std::size_t length = field.lengthOffset == IDX_FIELD::nowhere
                                 ? field.length
                                 : load<std::uint16_t>(base + field.lengthOffset);
  if (field.bytes == IDX_BYTES::inRecord) {
    return {place, length};
  }
  // The record holds a pointer here. If it is null the length is 0, whatever the length field
  // says, so compose copies nothing.
  const auto* behind = load<const std::uint8_t*>(place);
  return {behind, behind ? length : 0};
}

// ---- Images

bool RecordImage::compose(IDX_TEMPLATE fields, std::uint16_t signature, const void* record,
                          std::uint8_t recordType, std::size_t capacity) {
  // Full size at once: values_ gets pointers into this buffer, which must not move while fields
  // are added.
  bytes_.resize(capacity);
  // has compares with the address of `nothing`, not its contents, so a value of zeros that was
  // written still counts as present.
  values_.assign(fields.size(), {nothing, 0});
  std::uint8_t* const begin = bytes_.data();
  std::uint8_t* const end = begin + capacity - 2;
  std::uint8_t* at = begin + headLength;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    const IDX_FIELD& field = fields[i];
    if (!isStored(field)) {
      continue;
    }
    const KeySource value = valueIn(field, record);
    // Key fields go in even when empty. An 'X' that feeds a key is then just its number with no
    // value, which is enough for has to report it.
    if (!feedsKey(field) && isEmpty(field, value)) {
      continue;
    }
    const bool isBytes = field.type == 'B';
    if (static_cast<std::size_t>(end - at) < value.length + (isBytes ? 4 : 2)) {
      return false;
    }
    store(at, static_cast<std::uint16_t>(i));
    at += 2;
    if (isBytes) {
      store(at, static_cast<std::uint16_t>(value.length));
      at += 2;
    }
    if (value.length != 0) {
      std::memcpy(at, value.bytes, value.length);
    }
    values_[i] = {at, value.length};
    at += value.length;
  }
  store(at, endMark);
  image_ = begin;
  length_ = static_cast<std::size_t>(at - begin) + 2;
  store(begin, signature);
  begin[4] = recordType;
  // Comes last, as it covers the record type and the end mark. The signed form is the one written;
  // parse accepts either.
  store(begin + 2, checksum<std::int8_t>(begin, length_));
  return true;
}

std::uint8_t* RecordImage::buffer(std::size_t capacity) {
  if (bytes_.size() < capacity) {
    bytes_.resize(capacity);
  }
  return bytes_.data();
}

Status RecordImage::parse(const SoundTemplate& sound, const std::uint8_t* image,
                          std::size_t length) {
  image_ = image;
  length_ = length;
  if (length < headLength + 2) {
    return Status::damagedRecord;
  }
  const auto sum = load<std::uint16_t>(image + 2);
  if (sum != checksum<std::int8_t>(image, length) && sum != checksum<std::uint8_t>(image, length)) {
    return Status::damagedRecord;
  }
  if (load<std::uint16_t>(image) != sound.signature_) {
    return Status::otherTemplate;
  }
  const std::size_t count = sound.fields_.size();
  values_.assign(count, {nothing, 0});
  KeySource* const values = values_.data();
  const std::uint8_t* const widths = sound.widths_.data();
  const std::uint8_t* const end = image + length;
  std::size_t next = 0;
  for (const std::uint8_t* at = image + headLength;;) {  // where there is room for a number
    const std::size_t number = load<std::uint16_t>(at);
    at += 2;
    // Numbers must rise, which rules out repeated fields. After field 1 of three, next is 2: a 2
    // goes on, a 1 is refused, 0xFFFF ends the image.
    if (number < next || number >= count) {
      return number == endMark ? Status::ok : Status::otherTemplate;
    }
    std::size_t size = widths[number];
    if (size == SoundTemplate::varies) {
      const std::uint8_t type = sound.fields_[number].type;
      if (!isStored(sound.fields_[number])) {
        return Status::otherTemplate;
      }
      if (type == 'B') {
        if (end - at < 2) {
          return Status::damagedRecord;
        }
        size = load<std::uint16_t>(at);
        at += 2;
      } else if (type == 'S') {
        // Without a closing zero in the rest this gives one byte more than there is, and the check
        // below refuses it.
        size = strnlen(reinterpret_cast<const char*>(at), static_cast<std::size_t>(end - at)) + 1;
      }
    }
    // Keeps two bytes back, so the load at the top of the loop stays inside the image.
    if (size + 2 > static_cast<std::size_t>(end - at)) {  // with the next number
      return Status::damagedRecord;
    }
    values[number] = {at, size};
    next = number + 1;
    at += size;
  }
}

Status RecordImage::extract(const SoundTemplate& sound, void* record) const {
  // A pass of its own ahead of the writing. For bytes behind a pointer the room is the length the
  // record gives now, so it must be read before the second pass overwrites it.
  for (const std::uint32_t i : sound.others_) {
    const IDX_FIELD& field = sound.fields_[i];
    if (field.type == 'B' && field.bytes != IDX_BYTES::zeros && has(i)) {
      const KeySource there = valueIn(field, record);
      const std::size_t room = field.bytes == IDX_BYTES::inRecord ? field.length : there.length;
      if ((field.bytes == IDX_BYTES::inRecord || there.bytes) && values_[i].length > room) {
        return Status::damagedRecord;
      }
    }
  }
  auto* const base = static_cast<std::uint8_t*>(record);
  // With a constant width each copy is one instruction.
  const auto putNumbers = [base, values = values_.data()]<std::size_t size>(
                              std::span<const SoundTemplate::Number> numbers,
                              std::integral_constant<std::size_t, size>) {
    for (const SoundTemplate::Number& number : numbers) {
      // Fields not in the image point to eight zero bytes, so they become zero without a branch;
      // no width here may exceed eight.
      std::memcpy(base + number.offset, values[number.field].bytes, size);
    }
  };
  putNumbers(sound.bytes_, std::integral_constant<std::size_t, 1>());
  putNumbers(sound.shorts_, std::integral_constant<std::size_t, 2>());
  putNumbers(sound.longs_, std::integral_constant<std::size_t, 4>());
  putNumbers(sound.doubles_, std::integral_constant<std::size_t, 8>());
  for (const std::uint32_t i : sound.others_) {
    const IDX_FIELD& field = sound.fields_[i];
    const KeySource value = values_[i];
    std::uint8_t* place = base + field.offset;
    if (const std::size_t size = width(field.type); size != 0) {
      std::memcpy(place, value.bytes, size);
    } else if (field.type == 'S' && field.length != 0) {
      // The stored length includes the closing zero. "survey" has 7: for a room of 5, min(6, 4) =
      // 4 characters are copied and a zero follows. An absent text becomes empty.
      const std::size_t length =
          std::min<std::size_t>(value.length != 0 ? value.length - 1 : 0, field.length - 1);
      if (length != 0) {
        std::memcpy(place, value.bytes, length);
      }
      place[length] = 0;
    } else if (field.type == 'B' && field.bytes != IDX_BYTES::zeros) {
      if (field.bytes == IDX_BYTES::behind) {
        place = load<std::uint8_t*>(place);
      }
      if (field.lengthOffset != IDX_FIELD::nowhere) {
        store(base + field.lengthOffset, static_cast<std::uint16_t>(value.length));
      }
      if (place && value.length != 0) {
        std::memcpy(place, value.bytes, value.length);
      }
    }
  }
  return Status::ok;
}

Status RecordImage::key(IDX_TEMPLATE fields, std::size_t field, const KeyRules& rules,
                        IDX_KEY& key) const {
  const int index = fields[field].keyNo;
  // An absent field gives an empty source here, not the eight zero bytes that extract copies.
  const auto valueOf = [this](std::size_t number) {
    return has(number) ? values_[number] : KeySource{};
  };
  if (fields[field].type != 'X') {
    return rules.build(index, valueOf(field), key);
  }
  return rules.buildCompound(
      index,
      [&](std::uint32_t number, KeySource& value) {
        if (number >= values_.size()) {
          return Status::noField;
        }
        value = valueOf(number);
        return Status::ok;
      },
      key);
}

}  // namespace surveyjob::engine
