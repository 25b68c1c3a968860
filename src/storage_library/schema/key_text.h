// Texts that records are found by, built from several fields and taken apart again, and compound
// keys as the engine delivers them from an index.
//
//   point            id, line feed, coordinate class, line feed, datum kind       P17\n35\n2
//   code group       3, name                                                      3Roads
//   code descriptor  4, code id, line feed, group number, digit of intended use   4A\n123
//   attribute        5, name                                                      5Width
//   control points   number of their transformation                               12
//
// Numbers are written as signed decimals of 32 bits.
#pragma once

#include <surveyjob/records.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>

#include "record_engine/field.h"
#include "storage_library/schema/status.h"

/// Appends class and datum kind to an id; what stands behind its first line feed is replaced.
/// invalidData, and the text stays, when the key has no room.
surveyjob::storage::Status KV7_BuildPointIdKey(char (&text)[54], std::uint8_t datumKind,
                                               std::uint8_t coordinateClass);
/// Cuts a key to its id. A text without two line feeds stays, and both numbers are 0.
void KV7_ParsePointIdKey(char (&text)[54], std::uint8_t& datumKind, std::uint8_t& coordinateClass);
/// The length of a text before its first line feed.
std::size_t KV7_firstLineLength(const char* text);

// Compound keys, segment by segment. What a key does not hold is 0 or empty.

/// Index 2 of results.
void KV7_DecodeResultKey(const IDX_KEY& key, std::uint32_t& application, char (&role)[17]);
/// Index 2 of measurements.
void KV7_DecodeApplTimeKey(const IDX_KEY& key, std::uint32_t& application, double& time);
/// Index 2 of code instances.
void KV7_DecodeByteNumberKey(const IDX_KEY& key, std::uint8_t& ownerType, std::uint32_t& owner);
/// Index 7 of features.
void KV7_DecodeFeatureKey(const IDX_KEY& key, std::uint32_t& geometryType,
                          std::uint8_t& featureType, char (&id)[49]);

namespace surveyjob::storage {

/// The id of a point in a field, which may be full, or in a key: it ends at the first line feed.
std::string idIn(const char* text, std::size_t size);
template <std::size_t size>
std::string idOf(const char (&field)[size]) {
  return idIn(field, size);
}

/// Copies at most `length` characters, and no more than fit.
template <std::size_t size>
void copyText(char (&to)[size], const char* from, std::size_t length) {
  length = strnlen(from, std::min(length, size - 1));
  std::memmove(to, from, length);
  std::memset(to + length, 0, size - length);
}

/// What the index of ids tells of a point.
struct PointKey {
  char id[54];
  std::uint8_t datum = 0;
  std::uint8_t coordinateClass = 0;

  explicit PointKey(const IDX_KEY& key) {
    copyText(id, reinterpret_cast<const char*>(key.bytes), key.length);
    KV7_ParsePointIdKey(id, datum, coordinateClass);
  }
};

void writeNameKey(char (&key)[107], char digit, const char (&name)[97]);
void readNameKey(const char (&key)[107], char (&name)[97]);

/// invalidData for an intended use that has no character.
Status writeCodeDescriptorKey(char (&key)[107], const KV7_CODE_DESCRIPTOR& descriptor);
void readCodeDescriptorKey(const char (&key)[107], KV7_CODE_DESCRIPTOR& descriptor);

void writeNumberKey(char (&key)[107], std::uint32_t number);
std::uint32_t readNumberKey(const char (&key)[107]);

}  // namespace surveyjob::storage
