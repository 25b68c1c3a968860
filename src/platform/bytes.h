// Little-endian values written into and read from blocks of bytes, field by field.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

namespace surveyjob::platform {

static_assert(std::endian::native == std::endian::little);

/// Without a place it only counts.
class ByteWriter {
public:
  explicit ByteWriter(std::byte* place = nullptr) : place_(place) {}

  template <class T>
    requires std::is_arithmetic_v<T>
  void put(std::type_identity_t<T> value) {
    putBytes(&value, sizeof value);
  }
  void putBytes(const void* bytes, std::size_t count) {
    if (place_ && count > 0) {
      std::memcpy(place_ + size_, bytes, count);
    }
    size_ += count;
  }
  /// The text of a field, with a 0 behind it.
  template <std::size_t size>
  void putText(const char (&field)[size]) {
    putBytes(field, strnlen(field, size - 1));
    put<char>(0);
  }
  std::size_t size() const { return size_; }

private:
  std::byte* place_;
  std::size_t size_ = 0;
};

/// What lies behind the end reads as 0 and is remembered: ask once, when all has been read.
class ByteReader {
public:
  explicit ByteReader(std::span<const std::byte> bytes) : bytes_(bytes) {}

  template <class T>
    requires std::is_arithmetic_v<T>
  T take() {
    T value{};
    if (bytes_.size() - position_ < sizeof value) {
      failed_ = true;
      return value;
    }
    std::memcpy(&value, bytes_.data() + position_, sizeof value);
    position_ += sizeof value;
    return value;
  }
  /// A text that ends with a 0. One that another program made longer than the field is cut.
  template <std::size_t size>
  void takeText(char (&field)[size]) {
    std::size_t length = 0;
    for (char letter = take<char>(); letter != 0; letter = take<char>()) {
      if (length < size - 1) {
        field[length++] = letter;
      }
    }
  }
  /// Whether `count` things of `size` bytes can follow: ask before making room for them.
  bool holds(std::uint64_t count, std::size_t size) {
    if (count > (bytes_.size() - position_) / size) {
      failed_ = true;
    }
    return !failed_;
  }
  void fail() { failed_ = true; }
  bool failed() const { return failed_; }
  std::size_t position() const { return position_; }
  std::size_t left() const { return bytes_.size() - position_; }

private:
  std::span<const std::byte> bytes_;
  std::size_t position_ = 0;
  bool failed_ = false;
};

}  // namespace surveyjob::platform
