/*
 * Turns a job's descriptor into the bytes of its control file and back. The file is a fixed
 * header, with release, commit mark and body length, followed by a body that ends in a tail of
 * fixed size. The whole file can be written anew, or the tail or the mark overwritten in place.
 * The put and take functions mirror each other field by field, and bodyLength decides for each
 * reader whether a header is acceptable. A new image starts with mark 0, so replacing a file means
 * carrying over the mark it already has.
 */
#include "storage_library/jobs/control_file.h"

#include <cstring>
#include <span>

#include "platform/bytes.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/release.h"

namespace surveyjob::storage {

namespace {

using platform::ByteReader;
using platform::ByteWriter;

constexpr std::uint32_t magic = 0x0A0B0C0D;
// Four bytes each for magic, release and mark, two fixed bytes, and two for the length of the
// body.
constexpr std::size_t headerSize = 16;
constexpr std::size_t markAt = 8;
constexpr std::size_t tailSize = 78;
// Two zero bytes close the body behind the tail, which makes 80.
constexpr std::size_t endSize = tailSize + 2;
// Well above endSize, so takeBody can split 80 bytes off any body that bodyLength accepts.
constexpr std::size_t smallestBody = 346;

// Must write exactly tailSize bytes, because writeControlFileTail provides a buffer of that size:
// 8 for the time and 70 for headers and states.
void putTail(ByteWriter& writer, const KV7_PROJECT& project) {
  writer.put<double>(project.lastModificationTime);
  for (std::uint32_t id : project.quadTreeHeaders) {
    writer.put<std::uint32_t>(id);
  }
  writer.putBytes(project.fileStates, sizeof project.fileStates);
}

// A corner takes 29 bytes, so a rectangle with its three leading bytes takes 61.
void putCorner(ByteWriter& writer, const KV7_CORNER& corner) {
  for (double value : {corner.X, corner.Y, corner.Z}) {
    writer.put<double>(value);
  }
  writer.put<float>(corner.undulation);
  writer.put<std::uint8_t>(corner.undulationDatum);
}

// The order and types here are the layout of the file, and takeBody must follow both. The tail has
// to stay last, since it is found from the end of the body.
void putBody(ByteWriter& writer, const KV7_PROJECT& project) {
  writer.putText(project.jobName);
  writer.put<std::uint16_t>(project.statusFlags);
  writer.put<std::uint16_t>(project.subKind);
  writer.put<std::uint16_t>(project.kind);
  writer.putText(project.creator);
  writer.putText(project.client);
  writer.putText(project.street);
  writer.putText(project.mapReference);
  writer.put<std::uint16_t>(project.transformationSet);
  writer.put<double>(project.creationTime);
  writer.putText(project.fieldParty);
  writer.putText(project.description);
  writer.put<float>(project.timeZone);
  writer.put<std::int8_t>(project.leapSeconds);
  writer.put<std::uint8_t>(project.averagingMode);
  writer.put<std::uint8_t>(project.datumForAveraging);
  writer.put<float>(project.avgLimitPos);
  writer.put<float>(project.avgLimitHgt);
  for (float limit : project.absDiffLimits) {
    writer.put<float>(limit);
  }
  writer.put<double>(project.interseptionCircle);
  writer.put<std::uint32_t>(project.codeDescriptorSorting);
  writer.put<std::uint32_t>(project.codelistManagerTemplateId);
  writer.put<std::uint32_t>(project.reserved);
  writer.putText(project.codelistName);
  for (const KV7_RECTANGLE* rectangle :
       {&project.initialRectangleWGS84, &project.initialRectangleLocal,
        &project.initialRectangleLocal2}) {
    writer.put<std::uint8_t>(rectangle->DatmK);
    writer.put<std::uint8_t>(rectangle->CSysK);
    writer.put<std::uint8_t>(rectangle->HghtK);
    putCorner(writer, rectangle->first);
    putCorner(writer, rectangle->second);
  }
  putTail(writer, project);
  writer.put<std::uint16_t>(0);
}

void takeCorner(ByteReader& reader, KV7_CORNER& corner) {
  corner.X = reader.take<double>();
  corner.Y = reader.take<double>();
  corner.Z = reader.take<double>();
  corner.undulation = reader.take<float>();
  corner.undulationDatum = reader.take<std::uint8_t>();
}

// The body is split from its end: of 400 bytes, the first 320 hold the front fields and the tail
// begins at 320. Bytes left over between the two are passed over. The caller must turn away a
// length of 0 first, or the subtraction would wrap around. After false the project may be partly
// filled.
bool takeBody(std::span<const std::byte> body, KV7_PROJECT& project) {
  ByteReader reader(body.first(body.size() - endSize));
  reader.takeText(project.jobName);
  project.statusFlags = reader.take<std::uint16_t>();
  project.subKind = reader.take<std::uint16_t>();
  project.kind = reader.take<std::uint16_t>();
  reader.takeText(project.creator);
  reader.takeText(project.client);
  reader.takeText(project.street);
  reader.takeText(project.mapReference);
  project.transformationSet = reader.take<std::uint16_t>();
  project.creationTime = reader.take<double>();
  reader.takeText(project.fieldParty);
  reader.takeText(project.description);
  project.timeZone = reader.take<float>();
  project.leapSeconds = reader.take<std::int8_t>();
  project.averagingMode = reader.take<std::uint8_t>();
  project.datumForAveraging = reader.take<std::uint8_t>();
  project.avgLimitPos = reader.take<float>();
  project.avgLimitHgt = reader.take<float>();
  for (float& limit : project.absDiffLimits) {
    limit = reader.take<float>();
  }
  project.interseptionCircle = reader.take<double>();
  project.codeDescriptorSorting = reader.take<std::uint32_t>();
  project.codelistManagerTemplateId = reader.take<std::uint32_t>();
  project.reserved = reader.take<std::uint32_t>();
  reader.takeText(project.codelistName);
  for (KV7_RECTANGLE* rectangle : {&project.initialRectangleWGS84, &project.initialRectangleLocal,
                                   &project.initialRectangleLocal2}) {
    rectangle->DatmK = reader.take<std::uint8_t>();
    rectangle->CSysK = reader.take<std::uint8_t>();
    rectangle->HghtK = reader.take<std::uint8_t>();
    takeCorner(reader, rectangle->first);
    takeCorner(reader, rectangle->second);
  }
  ByteReader tail(body.last(endSize));
  project.lastModificationTime = tail.take<double>();
  for (std::uint32_t& id : project.quadTreeHeaders) {
    id = tail.take<std::uint32_t>();
  }
  for (std::uint8_t& state : project.fileStates) {
    state = tail.take<std::uint8_t>();
  }
  return !reader.failed();
}

// The length of the body; 0 when this is no control file.
std::size_t bodyLength(std::span<const std::byte> header) {
  ByteReader reader(header);
  const bool isControlFile = reader.take<std::uint32_t>() == magic;
  // Skips release and mark, which are not judged here. If the first fixed byte is wrong, the
  // second is not taken and the length is read one byte early, but the answer is 0 then anyway.
  reader.take<std::uint64_t>();
  const bool isKnown = reader.take<std::uint8_t>() == 1 && reader.take<std::uint8_t>() == 0;
  const std::size_t length = reader.take<std::uint16_t>();
  return isControlFile && isKnown && length >= smallestBody ? length : 0;
}

// Causes without a status of their own, such as inUse, become cannotWriteFile.
Status writeStatus(platform::FileError error) {
  switch (error) {
    case platform::FileError::none:
      return Status::ok;
    case platform::FileError::notFound:
      return Status::controlFilePath;
    case platform::FileError::accessDenied:
    case platform::FileError::readOnlyMedium:
      return Status::controlFileDenied;
    case platform::FileError::diskFull:
      return Status::diskFull;
    case platform::FileError::exists:
      return Status::projectExists;
    default:
      return Status::cannotWriteFile;
  }
}

}  // namespace

// Puts the body twice: the first writer has no buffer and just counts, which gives the size to
// allocate and the length for the header.
std::vector<std::byte> controlFileBytes(const KV7_PROJECT& project) {
  ByteWriter counter;
  putBody(counter, project);
  std::vector<std::byte> bytes(headerSize + counter.size());
  ByteWriter writer(bytes.data());
  writer.put<std::uint32_t>(magic);
  for (std::uint8_t value : {controlFileRelease.format, controlFileRelease.secondFormat,
                             controlFileRelease.semanticMajor, controlFileRelease.semanticMinor}) {
    writer.put<std::uint8_t>(value);
  }
  writer.put<std::uint32_t>(0);
  writer.put<std::uint8_t>(1);
  writer.put<std::uint8_t>(0);
  writer.put<std::uint16_t>(static_cast<std::uint16_t>(counter.size()));
  putBody(writer, project);
  return bytes;
}

// Leaves the header, its mark and the front fields as they are. A file that can't be opened, read
// or parsed answers formatVersion.
Status writeControlFileTail(const std::string& path, const KV7_PROJECT& project) {
  platform::File file;
  std::byte header[headerSize];
  const platform::FileError error = patiently(
      [&] { return file.open(path, platform::Access::readWrite, platform::Share::readWrite); });
  if (error != platform::FileError::none ||
      file.read(0, header, sizeof header) != platform::FileError::none) {
    return Status::formatVersion;
  }
  const std::uint8_t release[] = {controlFileRelease.format, controlFileRelease.secondFormat,
                                  controlFileRelease.semanticMajor,
                                  controlFileRelease.semanticMinor};
  const std::size_t length = bodyLength(header);
  std::vector<std::byte> body(length);
  KV7_PROJECT stored;
  // The release must match in all four bytes before anything is written into this layout, whereas
  // KV7_ReadControlFile accepts a difference and reports it. The fields in stored are not used;
  // taking them tests the body.
  if (length == 0 || std::memcmp(header + 4, release, sizeof release) != 0 ||
      file.read(headerSize, body.data(), length) != platform::FileError::none ||
      !takeBody(body, stored)) {
    return Status::formatVersion;
  }
  std::byte tail[tailSize];
  ByteWriter writer(tail);
  putTail(writer, project);
  // For a body of 400 bytes this is 320, so 78 bytes go to offset 336 of the file and the closing
  // two stay. An unchanged tail costs no write.
  const std::size_t place = length - endSize;
  if (std::memcmp(body.data() + place, tail, sizeof tail) == 0) {
    return Status::ok;
  }
  return file.writeFlushed(headerSize + place, tail, sizeof tail) == platform::FileError::none
             ? Status::ok
             : Status::cannotWriteFile;
}

namespace {

/// shortRead: it is no control file.
platform::FileError readMark(const std::string& path, std::uint32_t& mark) {
  platform::File file;
  std::byte header[headerSize];
  platform::FileError error = patiently(
      [&] { return file.open(path, platform::Access::read, platform::Share::readWrite); });
  if (error == platform::FileError::none) {
    error = file.read(0, header, sizeof header);
  }
  if (error == platform::FileError::none) {
    std::memcpy(&mark, header + markAt, sizeof mark);
    // The mark is filled in even when the header is refused, so callers must go by the answer.
    return bodyLength(header) == 0 ? platform::FileError::shortRead : error;
  }
  return error;
}

}  // namespace

bool readCommitMark(const std::string& path, std::uint32_t& mark) {
  return readMark(path, mark) == platform::FileError::none;
}

// The mark of a valid file is copied to bytes 8 to 11. After shortRead there is none to keep, and
// the file may be replaced. Any other error, notFound included, answers false, since a mark that
// could not be read would be lost.
bool keepCommitMark(const std::string& path, std::vector<std::byte>& bytes) {
  std::uint32_t mark = 0;
  const platform::FileError error = readMark(path, mark);
  if (error == platform::FileError::none) {
    std::memcpy(bytes.data() + markAt, &mark, sizeof mark);
  }
  return error == platform::FileError::none || error == platform::FileError::shortRead;
}

bool writeCommitMark(const std::string& path, std::uint32_t mark) {
  // Another process may write the descriptor anew just now.
  platform::MutexGuard guard(*library().opening, 1000);
  std::uint32_t present = 0;
  // Reading first also makes sure that this is a control file before four of its bytes are
  // overwritten.
  if (guard.result != platform::MutexResult::acquired || !readCommitMark(path, present)) {
    return false;
  }
  if (present == mark) {
    return true;
  }
  platform::File file;
  const platform::FileError error = patiently(
      [&] { return file.open(path, platform::Access::readWrite, platform::Share::readWrite); });
  return error == platform::FileError::none &&
         file.writeFlushed(markAt, &mark, sizeof mark) == platform::FileError::none;
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;
namespace platform = surveyjob::platform;

Status KV7_WriteControlFile(const std::string& path, const KV7_PROJECT& project,
                            platform::Existing existing) {
  std::vector<std::byte> bytes = controlFileBytes(project);
  // Worked out before the write, so that running out of memory here can't follow a file already
  // written.
  const std::string directory = platform::directoryOf(path);
  // A file that must not exist yet has no mark to carry over.
  if (existing == platform::Existing::replace && !keepCommitMark(path, bytes)) {
    return Status::cannotWriteFile;
  }
  const platform::FileError error =
      patiently([&] { return platform::writeFile(path, bytes.data(), bytes.size(), existing); });
  if (error != platform::FileError::none) {
    return writeStatus(error);
  }
  // The file is there; what a power cut may still cost is only its new name.
  (void)platform::flushDirectory(directory);
  return Status::ok;
}

// Another release is no failure: the status is ok, and the caller has to look at semanticFailure
// and versionFailure. A file that can't be read leaves an empty project.
Status KV7_ReadControlFile(const std::string& path, KV7_PROJECT& project) {
  project = {};
  platform::File file;
  std::byte header[headerSize];
  const platform::FileError error = patiently(
      [&] { return file.open(path, platform::Access::read, platform::Share::readWrite); });
  if (error != platform::FileError::none ||
      file.read(0, header, sizeof header) != platform::FileError::none) {
    return Status::formatVersion;
  }
  std::vector<std::byte> body(bodyLength(header));
  if (body.empty() ||
      file.read(headerSize, body.data(), body.size()) != platform::FileError::none ||
      !takeBody(body, project)) {
    project = {};
    return Status::formatVersion;
  }
  const VersionDifference difference = differenceOf(releaseAt(header + 4), controlFileRelease);
  project.semanticFailure = difference.semantics;
  project.versionFailure = difference.format;
  // A name list stored as open is reported as closed; the file itself is not changed.
  std::uint8_t& nameList = project.fileStates[nameListFile];
  if (FileState{nameList} == FileState::open) {
    nameList = static_cast<std::uint8_t>(FileState::closed);
  }
  return Status::ok;
}
