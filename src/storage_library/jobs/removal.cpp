/*
 * Removes jobs, finishes removals that were cut short, and tells which files and names belong to a
 * job. KV7_Remove takes the `opening` mutex, claims the name, makes sure that no file is in use,
 * and renames the control file; attachments and the remaining files follow. If it stops after
 * that, the ".DEL" stays behind, and finishRemovals takes the same mutex and claim to complete the
 * work with the same deleteFiles. Taking the names for a new job runs this cleanup first.
 */
#include "storage_library/jobs/removal.h"

#include <surveyjob/storage.h>

#include <algorithm>
#include <cctype>
#include <new>

#include "platform/file.h"
#include "storage_library/jobs/attachments.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/renaming.h"

namespace surveyjob::storage {

namespace {

using platform::FileError;

// "A1.X06" qualifies; "A1.XCF" and a bare ".X06" do not. The casts are needed because isdigit is
// undefined for negative characters.
bool isRecordFileName(const std::string& name) {
  const std::size_t size = name.size();
  return size > 4 && name[size - 4] == '.' && name[size - 3] == 'X' &&
         std::isdigit(static_cast<unsigned char>(name[size - 2])) != 0 &&
         std::isdigit(static_cast<unsigned char>(name[size - 1])) != 0;
}

/// What a job without control file has left, its ".DEL" last. What can't go now goes when somebody
/// lists the jobs.
void deleteFiles(const std::string& directory, const std::string& fileName) noexcept {
  try {
    std::vector<std::string> names;
    if (filesOfJob(directory, fileName, names) == Status::ok) {
      // The tombstone must not be among the files that go in any order: as long as it is there, a
      // later call can take up the removal.
      std::erase(names, fileName + ".DEL");
      removeFiles(directory, names, fileName + ".DEL");
    }
  } catch (const std::bad_alloc&) {  // they go later
  }
}

// A file of this name need not be ours. Who removes the job just now, or makes another one, has
// claimed the name.
void finishRemoval(const std::string& directory, const std::string& fileName) {
  const std::string path = jobPath(directory, fileName, "DEL");
  KV7_PROJECT project;
  platform::Claim claim;
  // The tombstone is a renamed control file, so one that does not read as such is left alone.
  if (KV7_ReadControlFile(path, project) != Status::ok ||
      library().openTable->claim({directory, {}, fileName}, claim) != Status::ok) {
    return;
  }
  // With a control file beside the tombstone the job exists, so its files must stay and just the
  // tombstone goes.
  if (platform::fileExists(jobPath(directory, fileName, "XCF"))) {
    (void)platform::removeFile(path);
  } else if (!areAttachmentsHalfRemoved(directory, fileName) ||
             removeAttachments(directory, fileName)) {
    // Attachments come before this point: if some are half removed and can't go now, the ".DEL"
    // stays for another attempt.
    deleteFiles(directory, fileName);
  }
}

}  // namespace

Status filesOf(const std::string& directory, std::vector<std::string>& names) {
  const FileError error = patiently([&] { return platform::listFiles(directory, names); });
  return error == FileError::none || error == FileError::notFound ? Status::ok
                                                                  : Status::invalidData;
}

bool isDatabaseFile(const std::string& name) {
  return hasExtension(name, ".XCF") || isRecordFileName(name) ||
         name == sharedCoordinateSystemsName;
}

// The last dot decides: "A.B.X06" is a file of "A.B", not of "A". A name without a dot belongs to
// no job.
bool isFileOf(const std::string& name, const std::string& fileName) {
  return name.rfind('.') == fileName.size() && name.starts_with(fileName) &&
         name != sharedCoordinateSystemsName;
}

Status filesOfJob(const std::string& directory, const std::string& fileName,
                  std::vector<std::string>& names) {
  const Status status = filesOf(directory, names);
  std::erase_if(names, [&](const std::string& name) { return !isFileOf(name, fileName); });
  // A listing that failed keeps its own status, since its empty result does not prove that the
  // files are missing.
  return status == Status::ok && names.empty() ? Status::noFile : status;
}

void removeFiles(const std::string& directory, const std::vector<std::string>& names,
                 const std::string& last) {
  const auto remove = [&](const std::string& name) {
    return patiently([&] { return platform::removeFile(directory + name); }) == FileError::none;
  };
  // The first file that can't be removed ends the loop, and `last` stays as the sign of unfinished
  // work. Without other files `last` goes at once.
  if (std::ranges::all_of(names, remove)) {
    // After a power cut the others must not be there without it.
    (void)platform::flushDirectory(directory);
    (void)remove(last);
  }
}

// Opening without sharing fails with inUse while somebody has the file. Other errors don't count,
// but a job whose files can't be listed is taken as in use, so that the caller keeps its hands
// off.
bool isInUse(const std::string& directory, const std::string& fileName) {
  std::vector<std::string> names;
  return filesOfJob(directory, fileName, names) != Status::ok ||
         std::any_of(names.begin(), names.end(), [&](const std::string& name) {
           platform::File file;
           return patiently([&] {
                    return file.open(directory + name, platform::Access::read,
                                     platform::Share::none);
                  }) == FileError::inUse;
         });
}

Status takenFileNames(const std::string& directory, std::set<std::string>& taken) {
  std::vector<std::string> names;
  Status status = filesOf(directory, names);
  if (status == Status::ok) {
    finishRemovals(directory, names);
    // Finishing may have removed or renamed files, so the first listing no longer holds.
    status = filesOf(directory, names);
  }
  for (const std::string& name : names) {
    if (hasExtension(name, ".XCF") || isRecordFileName(name)) {
      // "A1.XCF" and "A1.X06" both give "A1", which the set keeps once.
      taken.insert(name.substr(0, name.size() - 4));
    }
  }
  return status;
}

void finishRemovals(const std::string& directory, const std::vector<std::string>& names) {
  // Without such marks there is nothing to finish, and the mutex is not needed.
  if (std::ranges::none_of(names, [](const std::string& name) {
        return hasExtension(name, ".DEL") || hasExtension(name, renameMark);
      })) {
    return;
  }
  platform::MutexGuard guard(*library().opening);
  if (guard.result != platform::MutexResult::acquired) {
    return;
  }
  for (const std::string& name : names) {
    if (hasExtension(name, ".DEL")) {
      finishRemoval(directory, name.substr(0, name.size() - 4));
    } else if (hasExtension(name, renameMark)) {
      // Cutting four characters gives the new name only as long as renameMark has the length of
      // ".DEL".
      finishRename(directory, name.substr(0, name.size() - 4));
    }
  }
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;
using surveyjob::platform::FileError;

short KV7_Remove(KV7_PROJECT& project, std::uint16_t withAttachments) {
  return onLibrary([&]() -> Status {
    surveyjob::platform::MutexGuard guard(*library().opening);
    if (guard.result != surveyjob::platform::MutexResult::acquired) {
      return Status::noMemory;
    }
    // Has to come before the name is used below, and under the mutex, so that the job can't be
    // opened through this library in between.
    if (Status status = findClosedProject(project); status != Status::ok) {
      return status;
    }
    const std::string directory = library().workDirectory;
    const std::string fileName = project.name;
    surveyjob::platform::Claim claim;  // other users have an `opening` of their own
    if (Status status = library().openTable->claim({directory, {}, fileName}, claim);
        status != Status::ok) {
      return status;
    }
    // With the new name of the control file the job is gone, whatever becomes of the rest.
    if (isInUse(directory, fileName)) {
      return Status::invalidData;
    }
    const std::string controlFile = jobPath(directory, fileName, "XCF");
    const std::string tombstone = jobPath(directory, fileName, "DEL");
    // A tombstone left from an earlier job of this name is replaced. Up to here a failure leaves
    // the job as it was.
    const FileError error = patiently(
        [&] { return renameFile(controlFile, tombstone, surveyjob::platform::Existing::replace); });
    if (error != FileError::none) {
      return error == FileError::notFound ? Status::noFile : Status::invalidData;
    }
    (void)surveyjob::platform::flushDirectory(directory);
    // The job comes back under its old name when its attachments can't go. Refusing an existing
    // target keeps a control file that has appeared there meanwhile.
    if (withAttachments != 0 && !removeAttachments(directory, fileName)) {
      (void)renameFile(tombstone, controlFile, surveyjob::platform::Existing::refuse);
      return Status::invalidData;
    }
    // The job can no longer come back from here on, so the cached lists forget it. Files that
    // deleteFiles can't remove do not change the result.
    library().lists.remove(directory, fileName);
    deleteFiles(directory, fileName);
    return Status::ok;
  });
}

// Handle 0 stands for the shared coordinate systems of the work directory; other handles are
// refused.
short KV7_Remove(short handle) {
  return onLibrary([&]() -> Status {
    if (handle != 0) {
      return Status::invalidData;
    }
    Library& state = library();
    const std::string path = state.workDirectory + sharedCoordinateSystemsName;
    // Our own open file would stand in the way of its removal, so it is closed and dropped first.
    // It stays closed even if the removal then fails.
    if (Job* shared = state.findCoordinateSystems(state.workDirectory)) {
      (void)shared->closeFiles();
      state.drop(shared);
    }
    if (surveyjob::platform::removeFile(path) != FileError::none) {
      return Status::noFile;
    }
    (void)surveyjob::platform::flushDirectory(state.workDirectory);
    return Status::ok;
  });
}
