/*
 * Turns the header that a record file carries into bytes and back, and compares the release in it
 * with the library's own. Open files go through the engine's custom header; closed ones are read
 * directly at a fixed offset. Both ways of reading a full header end in FileHeader::parse, which
 * has to know beforehand whether it is a code list, as the two layouts part after the first four
 * bytes. KV7_CheckVersion needs the release alone and takes it through readRelease.
 */
#include "storage_library/jobs/release.h"

#include <algorithm>
#include <span>

#include "platform/bytes.h"
#include "platform/file.h"
#include "storage_library/jobs/file_attempts.h"

namespace surveyjob::storage {

namespace {

using platform::ByteReader;
using platform::ByteWriter;

constexpr std::uint32_t codeListMagic = 0x0A0B0C0E;
constexpr std::size_t largestBlock = 243;
constexpr std::size_t engineHeaderSize = 496;
// A block of the largest size must lie within the bytes read from the file's start: 92 + 243 = 335
// of 496.
constexpr std::size_t blockOffset = 92;

void putVersions(ByteWriter& writer, const _KV7_RELEASE& release) {
  for (std::uint8_t value :
       {release.format, release.secondFormat, release.semanticMajor, release.semanticMinor}) {
    writer.put<std::uint8_t>(value);
  }
}

void takeVersions(ByteReader& reader, _KV7_RELEASE& release) {
  release.format = reader.take<std::uint8_t>();
  release.secondFormat = reader.take<std::uint8_t>();
  release.semanticMajor = reader.take<std::uint8_t>();
  release.semanticMinor = reader.take<std::uint8_t>();
}

// The order and widths here are the stored form, and parse must take them in the same way. A
// change on one side alone makes existing files unreadable.
void put(ByteWriter& writer, const FileHeader& header) {
  putVersions(writer, header.release);
  if (header.isCodeList) {
    writer.put<std::uint32_t>(codeListMagic);
    writer.put<std::uint32_t>(0);
    // A code list stores the first three of the seven counters; after reading, the other four are
    // 0.
    for (int i = 0; i < 3; ++i) {
      writer.put<std::uint32_t>(header.counters[i]);
    }
    writer.put<double>(header.creationTime);
    writer.putText(header.texts[0]);
    writer.putText(header.texts[1]);
    writer.put<std::uint64_t>(0);
    writer.put<std::uint8_t>(0);
    return;
  }
  writer.put<double>(header.release.value);
  writer.putText(header.release.buildDate);
  writer.put<double>(header.creationTime);
  writer.put<std::uint16_t>(header.projectNumber);
  for (std::uint32_t counter : header.counters) {
    writer.put<std::uint32_t>(counter);
  }
}

}  // namespace

// The second format, the value and the build date play no part. Stored 4, 0, 1, 1 against own 4,
// 0, 1, 0 differs in semantics only.
VersionDifference differenceOf(const _KV7_RELEASE& stored, const _KV7_RELEASE& own) {
  return {.format = stored.format != own.format,
          .semantics = stored.semanticMajor != own.semanticMajor ||
                       stored.semanticMinor != own.semanticMinor};
}

// At least four bytes must be readable at this address.
_KV7_RELEASE releaseAt(const std::byte* bytes) {
  _KV7_RELEASE release;
  ByteReader reader(std::span(bytes, 4));
  takeVersions(reader, release);
  return release;
}

const _KV7_RELEASE* libraryRelease(KV7_DBTYPE kind) {
  switch (kind) {
    case KV7_DBTYPE::ControlFile:
      return &controlFileRelease;
    case KV7_DBTYPE::JobFiles:
      return &jobRelease;
    case KV7_DBTYPE::CodeList:
    case KV7_DBTYPE::CodeListByName:
      return &codeListRelease;
    case KV7_DBTYPE::CoordinateSystems:
    case KV7_DBTYPE::SharedCoordinateSystems:
      return &coordinateSystemRelease;
  }
  return nullptr;
}

// The first pass has no buffer and just counts, the second fills a block of exactly that size.
// Both must therefore write the same fields.
std::vector<std::uint8_t> FileHeader::bytes() const {
  ByteWriter counter;
  put(counter, *this);
  std::vector<std::uint8_t> block(counter.size());
  ByteWriter writer(reinterpret_cast<std::byte*>(block.data()));
  put(writer, *this);
  return block;
}

// isCodeList must be set before the call. Bytes behind the header are ignored, so a caller may
// pass a longer block. On failure the object stays as it was, since everything is first read into
// a local header.
bool FileHeader::parse(const std::uint8_t* block, std::size_t size) {
  ByteReader reader(std::as_bytes(std::span(block, size)));
  FileHeader header;
  header.isCodeList = isCodeList;
  takeVersions(reader, header.release);
  if (isCodeList) {
    // The magic number and the zero behind it, 4 + 4 bytes, are skipped in one go.
    reader.take<std::uint64_t>();
    for (int i = 0; i < 3; ++i) {
      header.counters[i] = reader.take<std::uint32_t>();
    }
    header.creationTime = reader.take<double>();
    reader.takeText(header.texts[0]);
    reader.takeText(header.texts[1]);
  } else {
    header.release.value = reader.take<double>();
    reader.takeText(header.release.buildDate);
    header.creationTime = reader.take<double>();
    header.projectNumber = reader.take<std::uint16_t>();
    for (std::uint32_t& value : header.counters) {
      value = reader.take<std::uint32_t>();
    }
  }
  // The single reads are not checked; a block that is too short shows here, before anything is
  // taken over.
  if (reader.failed()) {
    return false;
  }
  *this = header;
  return true;
}

bool readFileHeader(const std::string& path, FileHeader& header) {
  std::uint8_t head[engineHeaderSize];
  platform::File file;
  return file.open(path, platform::Access::read, platform::Share::readWrite) ==
             platform::FileError::none &&
         file.read(0, head, sizeof head) == platform::FileError::none &&
         header.parse(head + blockOffset, largestBlock);
}

// The caller's release is assigned at the very end, so it keeps its content when the file can't be
// opened or read.
Status readRelease(KV7_DBTYPE kind, const std::string& path, _KV7_RELEASE& release) {
  const bool isControlFile = kind == KV7_DBTYPE::ControlFile;
  const bool isCodeList = kind == KV7_DBTYPE::CodeList || kind == KV7_DBTYPE::CodeListByName;
  std::byte head[engineHeaderSize];
  platform::File file;
  const auto open = [&] {
    return file.open(path, platform::Access::read, platform::Share::readWrite);
  };
  // A record file may be in use for long, and then it is known to be ours.
  if ((isControlFile ? patiently(open) : open()) != platform::FileError::none ||
      file.read(0, head, isControlFile ? 12 : sizeof head) != platform::FileError::none) {
    return Status::noMoreRecords;
  }
  _KV7_RELEASE stored;
  // In a control file the four numbers are bytes 4 to 7, within the 12 that were read; in a record
  // file they open the custom block.
  ByteReader reader(std::span<const std::byte>(head).subspan(isControlFile ? 4 : blockOffset));
  takeVersions(reader, stored);
  // A code list has its magic number at this place, and of a control file too little was read.
  if (!isControlFile && !isCodeList) {
    stored.value = reader.take<double>();
    reader.takeText(stored.buildDate);
  }
  release = stored;
  return Status::ok;
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;
namespace engine = surveyjob::engine;

Status KV7_ReadFileHeaderRecord(IDX_FILE& file, bool isCodeList, FileHeader& header) {
  std::uint8_t block[largestBlock];
  std::size_t length = 0;
  const engine::Status status = IDX_GetCustomHeader(file, block, sizeof block, length);
  if (status == engine::Status::outOfMemory) {
    return Status::noMemory;
  }
  header.isCodeList = isCodeList;
  // Whatever length the engine reports, parse gets no more than the 243 bytes that the buffer has.
  return status == engine::Status::ok && header.parse(block, std::min(length, sizeof block))
             ? Status::ok
             : Status::invalidData;
}

Status KV7_WriteFileHeaderRecord(IDX_FILE& file, const FileHeader& header) {
  const std::vector<std::uint8_t> block = header.bytes();
  const engine::Status status = IDX_SetCustomHeader(file, block.data(), block.size());
  return status == engine::Status::ok            ? Status::ok
         : status == engine::Status::outOfMemory ? Status::noMemory
                                                 : Status::invalidData;
}

// Both flags can be set although one status is returned: stored 3, 0, 1, 1 against own 4, 0, 1, 0
// sets both and gives formatVersion. The flags are cleared first, so a file that passes unread, or
// a kind without a release, reports no difference.
Status KV7_CheckVersion(KV7_DBTYPE kind, const std::string& path, VersionDifference& difference) {
  difference = {};
  _KV7_RELEASE stored;
  const _KV7_RELEASE* own = libraryRelease(kind);
  if (!own || readRelease(kind, path, stored) != Status::ok) {
    return Status::ok;
  }
  difference = differenceOf(stored, *own);
  return difference.format      ? Status::formatVersion
         : difference.semantics ? Status::semanticVersion
                                : Status::ok;
}
