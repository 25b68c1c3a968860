// CRC-32C, eight bytes at a time: by the processor's own instruction, or from eight tables.
#include "geometry/checksum.h"

#include <array>
#include <cstring>

namespace surveyjob::geometry {

namespace {

using Tables = std::array<std::array<std::uint32_t, 256>, 8>;

// Table 0 holds what the polynomial makes of one byte, worked out bit by bit. Table t holds what
// the same byte makes when t zero bytes follow it, got by pushing the entry of table t - 1 through
// table 0 once more.
constexpr Tables makeTables() {
  Tables tables{};
  for (std::uint32_t i = 0; i < 256; ++i) {
    std::uint32_t value = i;
    for (int bit = 0; bit < 8; ++bit) {
      value = (value >> 1) ^ (value & 1 ? 0x82F63B78u : 0);
    }
    tables[0][i] = value;
  }
  for (std::size_t t = 1; t < 8; ++t) {
    for (std::size_t i = 0; i < 256; ++i) {
      const std::uint32_t value = tables[t - 1][i];
      tables[t][i] = (value >> 8) ^ tables[0][value & 0xFF];
    }
  }
  return tables;
}

constexpr Tables tables = makeTables();

#ifdef __x86_64__
[[gnu::target("sse4.2")]] std::uint32_t checksumByProcessor(std::span<const std::byte> bytes,
                                                            std::uint32_t before) {
  // Undoes the inversion that ended the call before, so that checksum(b, checksum(a)) equals the
  // checksum of a followed by b.
  std::uint64_t sum = ~before;
  for (; bytes.size() >= 8; bytes = bytes.subspan(8)) {
    std::uint64_t word;
    std::memcpy(&word, bytes.data(), 8);
    sum = __builtin_ia32_crc32di(sum, word);
  }
  auto rest = static_cast<std::uint32_t>(sum);
  for (const std::byte byte : bytes) {
    rest = __builtin_ia32_crc32qi(rest, static_cast<std::uint8_t>(byte));
  }
  return ~rest;
}
#endif

}  // namespace

std::uint32_t checksum(std::span<const std::byte> bytes, std::uint32_t before) {
#ifdef __x86_64__
  if (__builtin_cpu_supports("sse4.2")) {
    return checksumByProcessor(bytes, before);
  }
#endif
  std::uint32_t sum = ~before;
  while (bytes.size() >= 8) {
    std::uint64_t word;
    std::memcpy(&word, bytes.data(), 8);
    // The running sum is folded into the low four bytes of the word, so the eight lookups below
    // carry it along and it can start again from 0.
    word ^= sum;
    sum = 0;
    for (std::size_t i = 0; i < 8; ++i) {
      // Byte i still has 7 - i bytes of the word behind it, hence that table: byte 0 takes
      // tables[7], byte 7 takes tables[0].
      sum ^= tables[7 - i][(word >> (8 * i)) & 0xFF];
    }
    bytes = bytes.subspan(8);
  }
  for (const std::byte byte : bytes) {
    sum = (sum >> 8) ^ tables[0][(sum ^ static_cast<std::uint32_t>(byte)) & 0xFF];
  }
  return ~sum;
}

}  // namespace surveyjob::geometry
