// File calls that are repeated where a moment's patience helps.
#pragma once

#include <surveyjob/geometry.h>

#include <string>

#include "platform/file.h"
#include "platform/process.h"
#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// Repeats a file call while the system has no handle for it that a record file could give.
template <class Action>
platform::FileError withHandles(Action&& action) {
  platform::FileError error = action();
  while (error == platform::FileError::tooManyOpen && KV7_FreeOneFileHandle() == Status::ok) {
    error = action();
  }
  return error;
}

/// The same for opening or making an object file, which does not tell why it fails: opening it once
/// more does.
template <class Action>
GMP::ResultT withHandles(const std::string& path, Action&& action) {
  GMP::ResultT result = 0;
  (void)withHandles([&] {
    platform::File file;
    result = action();
    return result == 0 ? platform::FileError::none
                       : file.open(path, platform::Access::read, platform::Share::readWrite);
  });
  return result;
}

/// And while the file is in use, as others have a control file open only for moments.
template <class Action>
platform::FileError patiently(Action&& action) {
  platform::FileError error = withHandles(action);
  for (int wait = 0; wait < 1000 && error == platform::FileError::inUse; ++wait) {
    platform::sleepMilliseconds(1);
    error = withHandles(action);
  }
  return error;
}

/// The same for opening a record file: others look into those of our jobs for moments, too, to list
/// attachments.
template <class Action>
engine::Status patiently(const IDX_FILE& file, Action&& action) {
  engine::Status status = engine::Status::ok;
  (void)patiently([&] {
    status = action();
    return status == engine::Status::ok ? platform::FileError::none : file.systemError();
  });
  return status;
}

}  // namespace surveyjob::storage
