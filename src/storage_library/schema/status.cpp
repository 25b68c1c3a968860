/*
 * Translates the result of an attempted change in the record engine into the status that the
 * library's callers receive.
 */
#include "storage_library/schema/status.h"

namespace surveyjob::storage {

Status writeStatus(engine::Status status) {
  switch (status) {
    case engine::Status::ok:
      return Status::ok;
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
      // Status has a fixed underlying type, so it can carry a number that none of its enumerators
      // names.
      return static_cast<Status>(status);
  }
}

}  // namespace surveyjob::storage
