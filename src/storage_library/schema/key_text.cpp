/*
 * Builds and takes apart two kinds of key: texts whose parts are split by line feeds, and compound
 * keys of raw bytes behind a length byte. Texts are cut at their line feeds and written with
 * copyText, which also clears the rest of the array. Compound keys go through Segments, which
 * moves along the bytes with each read, so a decoding function has to read in the order of the
 * segments. No state is kept between calls.
 */
#include "storage_library/schema/key_text.h"

#include <charconv>
#include <string>
#include <string_view>

using surveyjob::storage::copyText;
using surveyjob::storage::Status;

namespace {

template <std::size_t size>
std::string_view textOf(const char (&text)[size]) {
  return {text, strnlen(text, size)};
}

std::string_view firstLine(std::string_view text) {
  // Without a line feed find gives npos, and substr then returns the whole text.
  return text.substr(0, text.find('\n'));
}

std::string decimal(std::uint32_t number) {
  return std::to_string(static_cast<std::int32_t>(number));
}

/// The number at the beginning of a text, 0 without one.
std::uint32_t numberIn(std::string_view text) {
  // 64 bits with a sign hold both ways to write a large number: -1 and 4294967295 both end as
  // 4294967295 after the cast. Without digits from_chars leaves the 0.
  std::int64_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return static_cast<std::uint32_t>(number);
}

/// Takes a compound key apart: a length byte, then the segments.
class Segments {
public:
  explicit Segments(const IDX_KEY& key) : at_(key.bytes + 1), left_(0) {
    if (key.length > 0) {
      // The length byte is not counted, hence the - 1, which would wrap for an empty key. With a
      // length of 10 and a length byte of 20, 9 bytes are left to read.
      left_ = std::min<std::size_t>(key.bytes[0], std::min(key.length, sizeof key.bytes) - 1);
    }
  }

  template <class Number>
  void read(Number& number) {
    number = 0;
    if (left_ >= sizeof number) {
      std::memcpy(&number, at_, sizeof number);
      skip(sizeof number);
    } else {
      // A number cut short ends the key, so later segments are 0 or empty and do not begin in its
      // remaining bytes.
      left_ = 0;
    }
  }

  template <std::size_t size>
  void read(char (&text)[size]) {
    const auto* characters = reinterpret_cast<const char*>(at_);
    const std::size_t length = strnlen(characters, left_);
    copyText(text, characters, length);
    // Steps over the closing zero too. The last segment may lack it: with 2 bytes left and a
    // length of 2, a step of 3 would wrap left_.
    skip(std::min(length + 1, left_));
  }

private:
  void skip(std::size_t count) {
    at_ += count;
    left_ -= count;
  }

  const std::uint8_t* at_;
  std::size_t left_;
};

}  // namespace

Status KV7_BuildPointIdKey(char (&text)[54], std::uint8_t datumKind, std::uint8_t coordinateClass) {
  const std::string key = std::string(firstLine(textOf(text))) + '\n' +
                          std::to_string(coordinateClass) + '\n' + std::to_string(datumKind);
  if (key.size() >= sizeof text) {
    return Status::invalidData;
  }
  copyText(text, key.c_str(), key.size());
  return Status::ok;
}

void KV7_ParsePointIdKey(char (&text)[54], std::uint8_t& datumKind, std::uint8_t& coordinateClass) {
  datumKind = 0;
  coordinateClass = 0;
  const std::string_view key = textOf(text);
  const std::size_t first = key.find('\n');
  const std::size_t second = first == key.npos ? first : key.find('\n', first + 1);
  if (second == key.npos) {
    return;
  }
  coordinateClass = static_cast<std::uint8_t>(numberIn(key.substr(first + 1)));
  datumKind = static_cast<std::uint8_t>(numberIn(key.substr(second + 1, 1)));
  // Comes last, since key looks into the same text and this clears what stands behind the id.
  copyText(text, text, first);
}

std::size_t KV7_firstLineLength(const char* text) {
  return std::strcspn(text, "\n");
}

void KV7_DecodeResultKey(const IDX_KEY& key, std::uint32_t& application, char (&role)[17]) {
  Segments segments(key);
  segments.read(application);
  segments.read(role);
}

void KV7_DecodeApplTimeKey(const IDX_KEY& key, std::uint32_t& application, double& time) {
  Segments segments(key);
  segments.read(application);
  segments.read(time);
}

void KV7_DecodeByteNumberKey(const IDX_KEY& key, std::uint8_t& ownerType, std::uint32_t& owner) {
  Segments segments(key);
  segments.read(ownerType);
  segments.read(owner);
}

void KV7_DecodeFeatureKey(const IDX_KEY& key, std::uint32_t& geometryType,
                          std::uint8_t& featureType, char (&id)[49]) {
  Segments segments(key);
  segments.read(geometryType);
  segments.read(featureType);
  segments.read(id);
}

namespace surveyjob::storage {

std::string idIn(const char* text, std::size_t size) {
  return std::string(firstLine({text, strnlen(text, size)}));
}

void writeNameKey(char (&key)[107], char digit, const char (&name)[97]) {
  copyText(key, (digit + std::string(textOf(name))).c_str(), sizeof key);
}

void readNameKey(const char (&key)[107], char (&name)[97]) {
  const std::string_view text = textOf(key);
  copyText(name, text.empty() ? "" : text.data() + 1, text.empty() ? 0 : text.size() - 1);
}

Status writeCodeDescriptorKey(char (&key)[107], const KV7_CODE_DESCRIPTOR& descriptor) {
  const char digit = static_cast<char>('0' + descriptor.CDeIntUse);
  // A use of 208 gives 48 + 208 = 256, which is 0 as a character and would end the text early.
  if (digit == 0) {
    return Status::invalidData;
  }
  const std::string text =
      '4' + std::string(textOf(descriptor.CDeID)) + '\n' + decimal(descriptor.CDeGrpNum) + digit;
  copyText(key, text.c_str(), text.size());
  return Status::ok;
}

void readCodeDescriptorKey(const char (&key)[107], KV7_CODE_DESCRIPTOR& descriptor) {
  const std::string_view text = textOf(key);
  const std::string_view id = firstLine(text);
  copyText(descriptor.CDeID, id.empty() ? "" : id.data() + 1, id.empty() ? 0 : id.size() - 1);
  // In 4A\n123 the last character is the use, 3, and 12 is the group number, which is not put
  // back: CDeGrpNum stays as it was.
  descriptor.CDeIntUse = text.empty() ? 0 : static_cast<std::uint8_t>(text.back() - '0');
}

void writeNumberKey(char (&key)[107], std::uint32_t number) {
  const std::string text = decimal(number);
  copyText(key, text.c_str(), text.size());
}

std::uint32_t readNumberKey(const char (&key)[107]) {
  return numberIn(textOf(key));
}

}  // namespace surveyjob::storage
