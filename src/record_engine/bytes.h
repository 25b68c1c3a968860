// Numbers as the file has them: little-endian, at any address.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

namespace surveyjob::engine {

static_assert(std::endian::native == std::endian::little);

template <class Number>
Number load(const std::uint8_t* from) {
  Number value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

template <class Number>
void store(std::uint8_t* to, Number value) {
  std::memcpy(to, &value, sizeof value);
}

}  // namespace surveyjob::engine
