// Compact copies of a code list or of the shared coordinate systems, and the code list of one job
// for another.
#include <surveyjob/storage.h>

#include <cstdio>

#include "platform/file.h"
#include "platform/shared.h"
#include "record_engine/record_file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/schema/record_class.h"

using namespace surveyjob::storage;
using surveyjob::platform::Existing;
using surveyjob::platform::FileError;

namespace {

std::string withSeparator(std::string directory) {
  if (!directory.empty() && directory.back() != '/') {
    directory += '/';
  }
  return directory;
}

// Keeps everybody from opening, removing or renaming a job while its files are copied.
class Reservation {
public:
  ~Reservation() {
    if (isHeld_) {
      library().openTable->remove(job_);
    }
  }
  Status take(const std::string& directory, const std::string& fileName) {
    surveyjob::platform::NamedMutex opening(openMutex);
    surveyjob::platform::MutexGuard guard(opening);
    job_ = {directory, {}, fileName};
    OpenTable& table = *library().openTable;
    if (table.contains(job_)) {
      return Status::alreadyOpen;
    }
    Status status = table.claim(job_, claim_);
    if (status == Status::ok) {
      status = table.add(job_);
    }
    isHeld_ = status == Status::ok;
    return status;
  }

private:
  surveyjob::platform::Claim claim_;
  OpenJob job_;
  bool isHeld_ = false;
};

// Everything that a compaction makes, to be removed when it fails.
class Made {
public:
  ~Made() {
    for (const std::string& path : paths_) {
      (void)surveyjob::platform::removeFile(path);
    }
  }
  void add(const std::string& path) { paths_.push_back(path); }
  void keep() { paths_.clear(); }

private:
  std::vector<std::string> paths_;
};

Status copyRecords(const std::string& from, const std::string& to, int file) {
  using surveyjob::engine::Status;
  IDX_FILE source;
  IDX_FILE destination;
  const auto keys = keysOfFile(file);
  if (IDX_Open(source, from, 'E', 2, keys) != Status::ok) {
    return surveyjob::storage::Status::notInitialised;
  }
  if (IDX_Create(destination, to, 'E', 1, keys, indexTrees(file)) != Status::ok) {
    return surveyjob::storage::Status::cannotWriteFile;
  }
  const bool isCopied = IDX_CopyFile(source, destination) == Status::ok;
  const bool isClosed = IDX_Close(source) == Status::ok && IDX_Close(destination) == Status::ok;
  return !isCopied  ? surveyjob::storage::Status::invalidData
         : isClosed ? surveyjob::storage::Status::ok
                    : surveyjob::storage::Status::cannotWriteFile;
}

// A job's other files; the control file, which makes it a job, last.
Status copyOtherFiles(const std::string& from, const std::string& to, const std::string& name,
                      Made& made) {
  std::vector<std::string> files;
  for (int number = 0; number < fileCount; ++number) {
    if (number != codeListFile) {
      char extension[16];
      std::snprintf(extension, sizeof extension, ".X%02d", number);
      files.push_back(name + extension);
    }
  }
  files.push_back(name + ".XCF");
  for (const std::string& file : files) {
    if (!surveyjob::platform::fileExists(from + file)) {
      continue;
    }
    if (!surveyjob::platform::fileExists(to + file)) {
      made.add(to + file);
    }
    if (surveyjob::platform::copyFile(from + file, to + file) != FileError::none) {
      return Status::cannotWriteFile;
    }
  }
  return Status::ok;
}

Status compact(const std::string& from, const std::string& to, const std::string& file, int number,
               const std::string& job) {
  // A job that is there already would lose its files to this one. But a killed attempt, which has
  // left its draft, is begun anew.
  const std::string draft = to + file + "~";
  const bool isAnew = surveyjob::platform::fileExists(draft);
  if (surveyjob::platform::fileExists(to + file) ||
      (!job.empty() && !isAnew && surveyjob::platform::fileExists(jobPath(to, job, "XCF")))) {
    return Status::cannotWriteFile;
  }
  Made made;
  (void)surveyjob::platform::removeFile(draft);
  made.add(draft);
  Status status = copyRecords(from + file, draft, number);
  if (status == Status::ok && !job.empty()) {
    status = copyOtherFiles(from, to, job, made);
  }
  if (status == Status::ok &&
      surveyjob::platform::renameFile(draft, to + file, Existing::refuse) != FileError::none) {
    status = Status::cannotWriteFile;
  }
  if (status == Status::ok) {
    (void)surveyjob::platform::flushDirectory(to);
    made.keep();
  }
  return status;
}

}  // namespace

short KV7Compact(KV7_DBTYPE kind, const char* name, const char* destination) {
  return onLibrary([&]() -> Status {
    if (kind != KV7_DBTYPE::CodeListByName && kind != KV7_DBTYPE::SharedCoordinateSystems) {
      return Status::notOffered;
    }
    if (!destination || *destination == 0) {
      return Status::cannotWriteFile;
    }
    const std::string from = library().workDirectory;
    const std::string to = withSeparator(destination);
    if (kind == KV7_DBTYPE::SharedCoordinateSystems) {
      return compact(from, to, "TRFSET.DAT", sharedCoordinateSystemFile, {});
    }
    if (!name || !isFileName(name)) {
      return Status::notInitialised;  // as for any file that cannot be opened
    }
    Reservation reservation;
    const Status status = reservation.take(from, name);
    return status == Status::ok ? compact(from, to, std::string(name) + ".X06", codeListFile, name)
                                : status;
  });
}

short KV7_CopyCodelist(const char* targetName, const char* targetDirectory, const char* sourceName,
                       const char* sourceDirectory) {
  return onLibrary([&]() -> Status {
    if (!targetName || !targetDirectory || !sourceName || !sourceDirectory) {
      return Status::nullArgument;
    }
    const std::string to = withSeparator(targetDirectory);
    const std::string from = withSeparator(sourceDirectory);
    const std::string source = jobPath(from, sourceName, "X06");
    if (!isFileName(sourceName) || !surveyjob::platform::fileExists(source)) {
      return Status::noMoreRecords;
    }
    if (!isFileName(targetName)) {
      return Status::cannotWriteFile;
    }
    Reservation reservation;
    if (Status status = reservation.take(to, targetName); status != Status::ok) {
      return status;
    }
    // An open source opens its code list again when it needs it.
    if (Job* job = library().findJob(from, sourceName);
        job && job->close(codeListFile) != Status::ok) {
      return Status::cannotWriteFile;
    }
    return surveyjob::platform::copyFile(source, jobPath(to, targetName, "X06")) == FileError::none
               ? Status::ok
               : Status::cannotWriteFile;
  });
}
