// The stored form of a record:
//
//   0    u16 signature of the template
//   2    u16 checksum of everything from 4 on
//   4    u8 record-type code
//   5    the fields that hold something, in order: u16 number, for 'B' u16 length, value
//   end  u16 0xFFFF
#pragma once

#include <cstdint>
#include <vector>

#include "record_engine/field.h"
#include "record_engine/keys.h"
#include "record_engine/status.h"

namespace surveyjob::engine {

/// Checks a template against the keys of a file.
Status checkTemplate(IDX_TEMPLATE fields, const KeyRules& rules);
/// Checks whether the values of a record can be stored.
Status checkValues(IDX_TEMPLATE fields, const void* record);
/// What the records written with a template begin with.
std::uint16_t signatureOf(IDX_TEMPLATE fields);

/// A template that was found sound, with what reading needs of it at hand.
class SoundTemplate {
public:
  SoundTemplate() = default;
  explicit SoundTemplate(IDX_TEMPLATE fields);

  bool is(IDX_TEMPLATE fields) const;
  std::uint16_t signature() const { return signature_; }

private:
  friend class RecordImage;
  struct Number {
    std::uint32_t offset;
    std::uint32_t field;
  };
  static constexpr std::uint8_t varies = 0;  // or it is not stored

  std::vector<IDX_FIELD> fields_;
  std::uint16_t signature_ = 0;
  std::vector<std::uint8_t> widths_;                      // of the stored values, by field number
  std::vector<Number> bytes_, shorts_, longs_, doubles_;  // by their widths: 1, 2, 4 and 8 bytes
  std::vector<std::uint32_t> others_;                     // the numbers of all other fields
};

/// The value of a field in a record; no bytes: it has none.
KeySource valueIn(const IDX_FIELD& field, const void* record);

/// A stored record, taken apart.
class RecordImage {
public:
  /// Makes the stored form of a record. `signature` is that of the template. False: it is longer
  /// than `capacity`.
  bool compose(IDX_TEMPLATE fields, std::uint16_t signature, const void* record,
               std::uint8_t recordType, std::size_t capacity);
  /// Room to read a stored form into.
  std::uint8_t* buffer(std::size_t capacity);
  /// Takes a stored form apart; it must stay where it is.
  Status parse(const SoundTemplate& sound, const std::uint8_t* image, std::size_t length);

  const std::uint8_t* bytes() const { return image_; }
  std::size_t length() const { return length_; }
  std::uint8_t recordType() const { return image_[4]; }

  /// Puts the values into a record. On a failure the record keeps what it held.
  Status extract(const SoundTemplate& sound, void* record) const;
  bool has(std::size_t field) const { return values_[field].bytes != nothing; }
  /// The key that a field feeds.
  Status key(IDX_TEMPLATE fields, std::size_t field, const KeyRules& rules, IDX_KEY& key) const;

private:
  static constexpr std::uint8_t nothing[8] = {};  // the value of a field that is not in the image

  std::vector<std::uint8_t> bytes_;
  const std::uint8_t* image_ = nullptr;
  std::size_t length_ = 0;
  std::vector<KeySource> values_;  // by field number
};

}  // namespace surveyjob::engine
