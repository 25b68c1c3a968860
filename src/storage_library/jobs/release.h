// What every file of a job says about itself: the release that wrote it, when, and how many records
// of each kind it holds.
//
// A record file keeps this in the custom block of its header, behind the engine's own 92 bytes. All
// files but the code list:
//
//   0      4 x u8   format, second format, semantics major, minor
//   4      f64      0
//   12     text     build date with its NUL, n + 1 bytes
//   13+n   f64      creation time; u16 number of the project; 7 x u32 counters
//
// The code list (X06):
//
//   0      4 x u8   as above; u32 0x0A0B0C0E; u32 0
//   12     3 x u32  counters
//   24     f64      creation time; two texts with their NUL; 2 x u32 0; u8 0
#pragma once

#include <surveyjob/storage.h>

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "record_engine/record_file.h"
#include "storage_library/schema/status.h"

namespace surveyjob::storage {

// The date is part of the stored form and keeps its length.
inline constexpr _KV7_RELEASE jobRelease = {4, 0, 1, 0, 0.0, "Apr  6 2016"};
inline constexpr _KV7_RELEASE controlFileRelease = jobRelease;
inline constexpr _KV7_RELEASE codeListRelease = jobRelease;
inline constexpr _KV7_RELEASE coordinateSystemRelease = jobRelease;
inline constexpr _KV7_RELEASE nameListRelease = {1, 0, 1, 0, 0.0, "Apr  6 2016"};

/// The library's own release for a kind of database; null for other numbers.
const _KV7_RELEASE* libraryRelease(KV7_DBTYPE kind);

/// The header of a record file, in both forms.
struct FileHeader {
  bool isCodeList = false;
  _KV7_RELEASE release;  // of a code list only the first four numbers
  double creationTime = 0;
  std::uint16_t projectNumber = 0;
  std::array<std::uint32_t, 7> counters = {};  // a code list has three
  char texts[2][97] = {};                      // of a code list

  std::vector<std::uint8_t> bytes() const;
  /// False when the block does not hold a header.
  bool parse(const std::uint8_t* block, std::size_t size);
};

/// The header of a record file that need not be open; false when it cannot be read.
bool readFileHeader(const std::string& path, FileHeader& header);

/// The release stored in a file that need not be open: a record file, or the control file for kind
/// ControlFile. noMoreRecords when it cannot be read.
Status readRelease(KV7_DBTYPE kind, const std::string& path, _KV7_RELEASE& release);

struct VersionDifference {
  bool format = false;
  bool semantics = false;
};

VersionDifference differenceOf(const _KV7_RELEASE& stored, const _KV7_RELEASE& own);
/// The first four numbers of a release, as files have them.
_KV7_RELEASE releaseAt(const std::byte* bytes);

}  // namespace surveyjob::storage

/// The header of an open file: invalidData when it has none, or none can be written.
surveyjob::storage::Status KV7_ReadFileHeaderRecord(IDX_FILE& file, bool isCodeList,
                                                    surveyjob::storage::FileHeader& header);
surveyjob::storage::Status KV7_WriteFileHeaderRecord(IDX_FILE& file,
                                                     const surveyjob::storage::FileHeader& header);

/// Compares a file's release with the library's: semanticVersion, or formatVersion, which goes
/// first. A file whose release cannot be read passes.
surveyjob::storage::Status KV7_CheckVersion(KV7_DBTYPE kind, const std::string& path,
                                            surveyjob::storage::VersionDifference& difference);
