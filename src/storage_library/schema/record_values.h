// Numbers with a meaning of their own in records and indexes, once for all folders.
#pragma once

#include <cstdint>

namespace surveyjob::storage {

// KV7_PNTINFO::InfFlg. The first flag is that of KV7_COORD::status, too.
inline constexpr std::uint16_t isDeleted = 1;
inline constexpr std::uint16_t hasIdentity = 0x4000;
inline constexpr std::uint16_t hasCoordinate = 0x8000;

// KV7_CODE_INSTANCE::CInstOType: whose code it is.
inline constexpr std::uint8_t ownerPoint = 1;
inline constexpr std::uint8_t ownerFreeCode = 2;
inline constexpr std::uint8_t ownerFeature = 3;

// KV7_COORD::coordinateClass of one that is not on the map.
inline constexpr std::uint8_t classWithoutPlace = '2';

// KV7_TRANSFORM::kind of a transformation made of two others.
inline constexpr std::uint8_t hybridTransformation = 5;

// Indexes by their numbers in schema/keys.h.
inline constexpr std::uint16_t nameIndex = 1;  // of code lists, coordinate systems and others
inline constexpr std::uint16_t pointIdIndex = 1;
inline constexpr std::uint16_t codeOwnerIndex = 2;
/// No index of a file: in the state of an iteration it stands for the map.
inline constexpr std::uint16_t mapIndex = 9;

}  // namespace surveyjob::storage
