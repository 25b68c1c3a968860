// The byte stream in which objects keep what has no record field of its own. Numbers are
// little-endian, floating-point ones IEEE 754; nothing is aligned.
//
//   boolean      '1' or '0'; any byte but '0' reads as true
//   narrow text  u16 length | bytes
//   wide text    u16 count of 16-bit units | units
//   raw bytes    as they are
#pragma once

#include <concepts>
#include <cstdint>
#include <string>

namespace ODM {

template <class Value, class... Others>
concept OneOf = (std::same_as<Value, Others> || ...);

template <class Value>
concept StreamNumber = OneOf<Value, char, signed char, unsigned char, short, unsigned short,
                             std::int32_t, std::uint32_t, float, double>;

/// A read window over bytes of the caller.
class StreamBufC {
public:
  StreamBufC(const char* bytes, std::uint32_t length)
      : end_(!bytes ? nullptr : bytes + length), cursor_(bytes) {}
  virtual ~StreamBufC() = default;
  virtual bool isValid() const { return cursor_ != nullptr; }

  /// The next byte, or -1 at the end.
  std::int32_t getByte();
  /// Copies at most n bytes and returns their number.
  std::int32_t read(char* target, std::int32_t n);

private:
  const char* end_;
  const char* cursor_;
};

/// Reads elements in the order in which they were written. One that is not there completely raises
/// ERR_Cannot_Read_Stream and leaves its target alone. The bytes belong to the caller and are not
/// copied.
class InStreamC {
public:
  InStreamC(const char* buffer, std::uint32_t length) : window_(buffer, length) {}
  virtual ~InStreamC() = default;
  virtual bool good() const { return window_.isValid(); }

  template <StreamNumber Number>
  void get(Number& value) {
    Number found{};
    readExactly(&found, sizeof found);
    value = found;
  }
  void get(bool& value);
  /// The text ends at its first zero byte, the stream stands behind all stored bytes.
  void get(std::string& text);
  /// Reads `count` 16-bit units, which the caller has read before, and writes a terminator. The
  /// buffer holds count + 1 characters.
  void get(wchar_t* buffer, std::uint16_t count);
  /// Reads exactly n bytes and writes a terminator behind them.
  void read(char* buffer, std::uint16_t n);

private:
  void readExactly(void* target, std::int32_t n);

  StreamBufC window_;
};

/// Writes elements into memory of its own, which grows in steps of 1,024 bytes, or into a buffer of
/// the caller, which drops every element part that does not fit.
class OutStreamC {
public:
  OutStreamC();
  OutStreamC(char* buffer, std::uint32_t capacity);
  OutStreamC(const OutStreamC&) = delete;
  OutStreamC& operator=(const OutStreamC&) = delete;
  virtual ~OutStreamC();

  template <StreamNumber Number>
  void put(Number value) {
    write(reinterpret_cast<const char*>(&value), sizeof value);
  }
  template <std::same_as<bool> Boolean>
  void put(Boolean value) {
    put(value ? '1' : '0');
  }
  /// Both texts end at their first zero. No more than 65,535 bytes or units are written.
  void put(const char* text);
  void put(const std::string& text) { put(text.c_str()); }
  void put(const wchar_t* text);
  void write(const char* data, std::int32_t n);

  const char* buffer() const { return buffer_; }
  std::uint32_t position() const { return position_; }  // the number of bytes written
  std::uint32_t capacity() const { return capacity_; }

private:
  char* buffer_;
  std::uint32_t position_ = 0;
  std::uint32_t capacity_;
  bool ownsBuffer_;
};

}  // namespace ODM
