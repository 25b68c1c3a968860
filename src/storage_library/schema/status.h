// What the functions of the storage library answer each other.
#pragma once

#include <surveyjob/storage.h>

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

}  // namespace surveyjob::storage
