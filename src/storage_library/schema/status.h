// What the functions of the storage library answer each other.
#pragma once

#include <surveyjob/storage.h>

#include <new>

#include "record_engine/status.h"

namespace surveyjob::storage {

/// The codes of KV7_STATUS. Negative values are codes of the record engine that nobody translated;
/// they reach the caller as they are.
enum class [[nodiscard]] Status : short;
enum class Status : short {
  ok = KV7_OK,
  notOffered = KV7_NOT_OFFERED,
  cannotWriteFile = KV7_CANNOT_WRITE_FILE,
  noDatabase = KV7_NO_DATABASE,
  alreadyOpen = KV7_ALREADY_OPEN,
  noFile = KV7_NO_FILE,
  projectExists = KV7_PROJECT_EXISTS,
  invalidData = KV7_INVALID_DATA,
  refusedImage = KV7_REFUSED_IMAGE,
  badIndex = KV7_BAD_INDEX,
  badKeyType = KV7_BAD_KEY_TYPE,
  badInitMode = KV7_BAD_INIT_MODE,
  badSecurityLevel = KV7_BAD_SECURITY_LEVEL,
  duplicateKey = KV7_DUPLICATE_KEY,
  badDirectory = KV7_BAD_DIRECTORY,
  recordLocked = KV7_RECORD_LOCKED,
  noMoreRecords = KV7_NO_MORE_RECORDS,
  notFound = KV7_NOT_FOUND,
  diskFull = KV7_DISK_FULL,
  cannotClose = KV7_CANNOT_CLOSE,
  referenceViolated = KV7_REFERENCE_VIOLATED,
  nullArgument = KV7_NULL_ARGUMENT,
  formatVersion = KV7_FORMAT_VERSION,
  outOfRange = KV7_OUT_OF_RANGE,
  noMemory = KV7_NO_MEMORY,
  notInitialised = KV7_NOT_INITIALISED,
  noQuality = KV7_NO_QUALITY,
  controlFileDenied = KV7_CONTROL_FILE_DENIED,
  controlFilePath = KV7_CONTROL_FILE_PATH,
  noMoreKeys = KV7_NO_MORE_KEYS,
  scanAllowanceUsed = KV7_SCAN_ALLOWANCE_USED,
  semanticVersion = KV7_SEMANTIC_VERSION,
  spatialIndexRefused = KV7_SPATIAL_INDEX_REFUSED
};

/// The disk did not give what was asked for. Ends the call with invalidData.
struct ReadFailure {};

/// Whether a step on the way to an answer succeeded. When memory has run out or the disk fails any
/// answer would be wrong: then this raises std::bad_alloc, which ends the call with noMemory, or
/// ReadFailure.
inline bool succeeded(engine::Status status) {
  if (status == engine::Status::outOfMemory) {
    throw std::bad_alloc();
  }
  if (status == engine::Status::pageFailed) {
    throw ReadFailure();
  }
  return status == engine::Status::ok;
}
/// Whether a search or a step in an index came to an entry. False when there is none, or no such
/// index. Damage may hide one: then this raises ReadFailure.
inline bool isAtEntry(engine::Status status) {
  if (!succeeded(status) && status != engine::Status::notFound &&
      status != engine::Status::outOfRange) {
    throw ReadFailure();
  }
  return status == engine::Status::ok;
}
inline bool succeeded(Status status) {
  if (status == Status::noMemory) {
    throw std::bad_alloc();
  }
  return status == Status::ok;
}

/// What a caller learns of a change that the engine has tried.
inline Status writeStatus(engine::Status status) {
  switch (status) {
    case engine::Status::textTooLong:
      return Status::refusedImage;
    case engine::Status::writeFailed:
      return Status::diskFull;
    case engine::Status::outOfMemory:
      return Status::noMemory;
    case engine::Status::duplicate:
    case engine::Status::recordExists:
      return Status::duplicateKey;
    case engine::Status::lockedByOther:
      return Status::recordLocked;
    default:
      return static_cast<Status>(status);
  }
}

}  // namespace surveyjob::storage
