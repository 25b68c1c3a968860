// How a record in memory becomes a record in a file: templates, and the keys of a file.
//
// A record is a plain structure and a constant template that says where its fields stand:
//
//   struct Station { char name[17]; double time; std::uint16_t noteLength; void* note; };
//   constexpr IDX_FIELD stationTemplate[] = {
//       keyed(textField(offsetof(Station, name), 17), 1, 0, 'U'),
//       keyed(plainField('D', offsetof(Station, time)), 2, 7),
//       partField(offsetof(Station, noteLength), offsetof(Station, note)),
//   };
//   constexpr IDX_KEYDEF stationKeys[] = {{1, 0}, {2, 7}};
//
// A field's number is its place in the template. Numbers, types and keys are part of the file
// format: a record is only read with the template it was written with.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

/// Where the bytes of a 'B' field stand.
enum class IDX_BYTES : std::uint8_t {
  inRecord,  // at `offset`, room for `length` bytes
  behind,    // at `offset` stands a pointer to them. A read copies only if the pointer is set; the
             // length that the record holds is then the room behind it
  zeros,     // nowhere: `length` zero bytes are stored, and a read passes over them
};

/// One field of a record. Types, with their stored form:
///   'C' 'N'  1 byte          'H' 'U'      16-bit integer     'F'  32-bit float
///   'M'      6 bytes         'I' 'L' 'P'  32-bit integer     'D'  64-bit float
///   'S'      text with NUL   'B'          u16 length, bytes
///   'X'      nothing: marks a key made of several fields
/// Fields that are 0 or empty are left out of the file, unless they feed a key.
struct IDX_FIELD {
  static constexpr std::uint8_t notStored = 0x80;
  static constexpr std::uint32_t nowhere = 0xFFFFFFFF;

  std::uint8_t type = 0;       // a letter; with notStored only IDX_GetField sees the field
  std::uint8_t keyType = 'N';  // type of the key that it feeds, 0 to 23; 'N' none
  std::uint8_t keyMode = 'N';  // 'D' duplicates allowed, 'U' unique, 'N' no key
  std::uint8_t keyNo = 0;      // index 1 to 15 that it feeds; 0 none
  std::uint32_t offset = 0;    // of the value in the record
  std::uint32_t length = 0;    // 'S': room with the NUL; 'B': see IDX_BYTES
  /// 'B': offset of the u16 length in the record; a read writes the stored length there, also when
  /// the pointer is null. nowhere: the length is always `length`.
  std::uint32_t lengthOffset = nowhere;
  IDX_BYTES bytes = IDX_BYTES::inRecord;
};

/// The fields of a record in the order of their numbers.
using IDX_TEMPLATE = std::span<const IDX_FIELD>;

/// Any type but 'S', 'B' and 'X'.
constexpr IDX_FIELD plainField(char type, std::size_t offset) {
  return {.type = static_cast<std::uint8_t>(type), .offset = static_cast<std::uint32_t>(offset)};
}
constexpr IDX_FIELD textField(std::size_t offset, std::size_t sizeWithNul) {
  return {.type = 'S',
          .offset = static_cast<std::uint32_t>(offset),
          .length = static_cast<std::uint32_t>(sizeWithNul)};
}
/// Bytes behind a pointer of the record, with a u16 length beside it.
constexpr IDX_FIELD partField(std::size_t lengthOffset, std::size_t pointerOffset) {
  return {.type = 'B',
          .offset = static_cast<std::uint32_t>(pointerOffset),
          .lengthOffset = static_cast<std::uint32_t>(lengthOffset),
          .bytes = IDX_BYTES::behind};
}
/// Bytes in the record itself, with a u16 length beside them.
constexpr IDX_FIELD bytesField(std::size_t lengthOffset, std::size_t offset, std::size_t room) {
  return {.type = 'B',
          .offset = static_cast<std::uint32_t>(offset),
          .length = static_cast<std::uint32_t>(room),
          .lengthOffset = static_cast<std::uint32_t>(lengthOffset)};
}
/// Always `count` zero bytes; with 0 a field that is never written.
constexpr IDX_FIELD zerosField(std::size_t count) {
  return {.type = 'B', .length = static_cast<std::uint32_t>(count), .bytes = IDX_BYTES::zeros};
}
/// Lets a field feed an index.
constexpr IDX_FIELD keyed(IDX_FIELD field, int keyNo, int keyType, char keyMode = 'D') {
  field.keyNo = static_cast<std::uint8_t>(keyNo);
  field.keyType = static_cast<std::uint8_t>(keyType);
  field.keyMode = static_cast<std::uint8_t>(keyMode);
  return field;
}
/// A key made of the fields that the key definition of `keyNo` lists.
constexpr IDX_FIELD compoundField(int keyNo, char keyMode = 'D') {
  return keyed({.type = 'X'}, keyNo, 8, keyMode);
}

/// One part of a compound key.
struct IDX_KEYSEG {
  std::uint8_t type = 0;       // key type 0 to 7, 9, 10, 16 to 23
  std::uint32_t fieldNo = 0;   // the field that supplies it; a narrower type takes its low bytes
  std::uint8_t maxLength = 0;  // texts and bytes: at most so many; 0 means 242
  bool descending = false;
};

/// One index of a file. Key types:
///   0 text   1 text without regard to case   2, 16 to 20 bytes with a length before them
///   3, 5 i32   4 i16   6 f32   7 f64   9 six bytes   10 u16   21 i8   22 u8   23 u32
///   8 compound: a length byte, then the segments
struct IDX_KEYDEF {
  std::uint8_t keyNo = 0;  // 1 to 15
  std::uint8_t keyType = 0;
  /// Type 8 only. Must stay valid while the file is open.
  std::span<const IDX_KEYSEG> segments = {};
};

/// A key as indexes hold it.
struct IDX_KEY {
  std::uint8_t bytes[256] = {};
  std::size_t length = 0;
};
