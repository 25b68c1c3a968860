// The checksum that tells damaged or foreign bytes: CRC-32C.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace surveyjob::geometry {

/// Goes on from the checksum of the bytes before, so that pieces can be summed one by one.
std::uint32_t checksum(std::span<const std::byte> bytes, std::uint32_t before = 0);

}  // namespace surveyjob::geometry
