// The stored form of a record:
//
//   0    u16 signature of the template
//   2    u16 checksum of everything from 4 on
//   4    u8 record-type code
//   5    the fields that hold something, in order: u16 number, for 'B' u16 length, value
//   end  u16 0xFFFF
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "record_engine/field.h"
#include "record_engine/keys.h"
#include "record_engine/status.h"

namespace surveyjob::engine {

/// Checks a template against the keys of a file, and for writing also the values of the record.
Status checkForReading(IDX_TEMPLATE fields, const KeyRules& rules);
Status checkForWriting(IDX_TEMPLATE fields, const KeyRules& rules, const void* record);

/// The value of a field in a record; no bytes: it has none.
KeySource valueIn(const IDX_FIELD& field, const void* record);

/// A stored record, taken apart.
class RecordImage {
public:
  /// Makes the stored form of a record. False: it is longer than `capacity`.
  bool compose(IDX_TEMPLATE fields, const void* record, std::uint8_t recordType,
               std::size_t capacity);
  /// Room to read a stored form into.
  std::uint8_t* buffer(std::size_t capacity);
  /// Takes a stored form apart; it must stay where it is.
  Status parse(IDX_TEMPLATE fields, const std::uint8_t* image, std::size_t length);

  const std::uint8_t* bytes() const { return image_; }
  std::size_t length() const { return length_; }
  std::uint8_t recordType() const { return image_[4]; }

  /// Puts the values into a record. On a failure the record keeps what it held.
  Status extract(IDX_TEMPLATE fields, void* record) const;
  bool has(std::size_t field) const { return values_[field].bytes != nullptr; }
  /// The key that a field feeds.
  Status key(IDX_TEMPLATE fields, std::size_t field, const KeyRules& rules, IDX_KEY& key) const;

private:
  std::vector<std::uint8_t> bytes_;
  const std::uint8_t* image_ = nullptr;
  std::size_t length_ = 0;
  std::vector<KeySource> values_;  // by field number; no bytes: not in the image
  bool hasBytes_ = false;          // a 'B' field that was taken apart
};

}  // namespace surveyjob::engine
