// Records as the field templates see them: the structure that callers hold comes first, behind it
// stands what only the file has.
//
// A part that no structure carries was written empty. It has a place here so that an update of a
// record from elsewhere can write back what it read.
#pragma once

#include <surveyjob/records.h>

#include <cstdint>

namespace surveyjob::storage {

/// Bytes behind a pointer, as the records have them.
struct Part {
  std::uint16_t size = 0;
  void* data = nullptr;
};

/// A structure that only lacks one part.
template <class Structure>
struct WithPart {
  Structure data;
  Part spare;
};

struct SessionRecord {
  KV7_SESSIONINFO data;
  std::uint32_t pointCount = 0;
  std::uint16_t secondCount = 0;
};

struct PointRecord {
  KV7_PNTCOORD data;
  char idKey[54] = {};  // id, line feed, coordinate class, line feed, datum kind
  std::uint16_t spareNumber = 0;
  char mdbLink[5] = {};
  Part spare;
};

struct CodeGroupRecord {
  KV7_CODEGROUP data;
  char nameKey[107] = {};  // '3', name
  Part spare;
};

struct CodeDescriptorRecord {
  KV7_CODE_DESCRIPTOR data;
  char nameKey[107] = {};  // '4', code id, line feed, group number, digit of the intended use
  std::uint8_t spareKind = 0;
  std::uint32_t spareNumber = 0;
  Part spare;
};

struct AttributeDescriptorRecord {
  KV7_ATTRIB_DESCRIPTOR data;
  char nameKey[107] = {};  // '5', name
  Part spare;
};

struct ControlPointPairRecord {
  KV7_TRF_CONTROL data;
  char transformationKey[107] = {};  // number of the transformation
  Part spare;
};

/// The parameters of a projection or transformation as they are stored.
struct PackedParameters {
  std::uint16_t size = 0;
  std::uint8_t bytes[121] = {};
};

struct MapProjectionRecord {
  KV7_MAPPRJ data;
  PackedParameters packed;
};

struct TransformationRecord {
  KV7_TRANSFORM data;
  PackedParameters packed;
};

struct FeatureRecord {
  KV7_FEATUREDATA data;
  Part geometry;  // the stream of FeatureDataC
};

/// One for each record class, in the file of key reservations.
struct KeyReservationRecord {
  std::uint32_t recordClass = 0;
  std::uint8_t format = 0;
  std::uint8_t secondFormat = 0;
  std::uint8_t zeros[4] = {};
  Part spare;
};

/// The database-name list has a record for each directory and one for each project in it.
struct DirectoryRecord {
  static constexpr std::uint8_t typeCode = '"';
  char directory[240] = {};
};

struct ProjectNameRecord {
  static constexpr std::uint8_t typeCode = '#';
  char fileName[240] = {};
  std::uint16_t directoryNumber = 0;  // record number of the directory's record
  std::uint16_t projectNumber = 0;
  std::uint16_t listKind = 0;  // 1
};

}  // namespace surveyjob::storage
