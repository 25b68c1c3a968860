// Compact copies of a code list or of the shared coordinate systems, and the code list of one job
// for another.
#include <surveyjob/storage.h>

#include <cstring>
#include <set>

#include "platform/file.h"
#include "platform/shared.h"
#include "record_engine/record_file.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/recovery.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_class.h"

using namespace surveyjob::storage;
using surveyjob::platform::Existing;
using surveyjob::platform::FileError;

namespace {

// As open jobs and lists of projects know it, whichever way leads there.
std::string pathOf(const std::string& directory) {
  const std::string path = surveyjob::platform::fullPath(directory);
  return path.empty() ? directory + '/' : path;
}

// Keeps everybody from opening, removing or renaming a job while its files are copied.
Status reserve(Job& job, const std::string& fileName) {
  copyText(job.project.name, fileName.c_str(), fileName.size());
  return job.keepOthersOut();
}

// Everything that a compaction makes, to be removed when it fails: the first file last.
class Made {
public:
  ~Made() { remove(); }
  void remove() {
    for (; !paths_.empty(); paths_.pop_back()) {
      (void)surveyjob::platform::removeFile(paths_.back());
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
  const RecordFile& format = *recordFile(file);
  // Only a job may lack the file: it has no codes then.
  const bool isThere = file == sharedCoordinateSystemFile || surveyjob::platform::fileExists(from);
  if (isThere && IDX_Open(source, from, 'E', 2, format.keys) != Status::ok &&
      IDX_Open(source, from, 'E', 1, format.keys) != Status::ok) {  // nobody may write there
    return surveyjob::storage::Status::notInitialised;
  }
  if (IDX_Create(destination, to, 'E', 1, format.keys, format.trees) != Status::ok) {
    return surveyjob::storage::Status::cannotWriteFile;
  }
  const bool isCopied = !isThere || IDX_CopyFile(source, destination) == Status::ok;
  const bool isClosed =
      (!isThere || IDX_Close(source) == Status::ok) && IDX_Close(destination) == Status::ok;
  return !isCopied  ? surveyjob::storage::Status::invalidData
         : isClosed ? surveyjob::storage::Status::ok
                    : surveyjob::storage::Status::cannotWriteFile;
}

// The control file, which makes it a job, last.
std::vector<std::string> filesOfCopy(const std::string& job) {
  std::vector<std::string> files;
  for (int number = 0; number < fileCount && !job.empty(); ++number) {
    files.push_back(jobPath({}, job, number));
  }
  if (!job.empty()) {
    files.push_back(job + ".XCF");
  }
  return files;
}

bool isSameControlFile(const std::string& left, const std::string& right) {
  KV7_PROJECT a;
  KV7_PROJECT b;
  return KV7_ReadControlFile(left, a) == Status::ok &&
         KV7_ReadControlFile(right, b) == Status::ok && controlFileBytes(a) == controlFileBytes(b);
}

// The compacted file is called ".NEW". A job gets a copy of it, and it stays as a mark until all
// files of the job are there; where the job has no code list, it is an empty one.
Status compact(const std::string& from, const std::string& to, const std::string& file, int number,
               const std::string& job) {
  if (job.empty() && surveyjob::platform::fileExists(to + file)) {
    return Status::cannotWriteFile;
  }
  const std::string draft = to + file.substr(0, file.size() - 4) + ".NEW";
  const auto finish = [&] {
    const FileError error = job.empty() ? renameFile(draft, to + file, Existing::refuse)
                                        : surveyjob::platform::removeFile(draft);
    (void)surveyjob::platform::flushDirectory(to);
    return error == FileError::none ? Status::ok : Status::cannotWriteFile;
  };
  const std::vector<std::string> files = filesOfCopy(job);
  Made made;
  if (surveyjob::platform::fileExists(draft)) {  // an attempt was killed
    IDX_FILE left;
    if (IDX_Open(left, draft, 'E', 1, keysOfFile(number)) != surveyjob::engine::Status::ok) {
      return Status::cannotWriteFile;  // or it is not ours
    }
    (void)IDX_Close(left);
    const std::string controlFile = jobPath(to, job, "XCF");
    if (!job.empty() && surveyjob::platform::fileExists(controlFile)) {
      // Only its last step is missing. Somebody may have worked with the copy or the job since.
      const Status status = finish();
      return isSameControlFile(jobPath(from, job, "XCF"), controlFile) ? status
                                                                       : Status::cannotWriteFile;
    }
    made.add(draft);
    for (const std::string& each : files) {
      made.add(to + each);
    }
    made.remove();
  } else if (!job.empty()) {
    // A job that is there already, or what is left of one, would lose its files to this one.
    std::set<std::string> taken;
    if (takenFileNames(to, taken) != Status::ok || taken.count(job) != 0) {
      return Status::cannotWriteFile;
    }
  }

  made.add(draft);
  Status status = copyRecords(from + file, draft, number);
  for (const std::string& each : files) {
    // Every job has a control file: without its medium it would seem to have none at all.
    if (status == Status::ok &&
        (hasExtension(each, ".XCF") || surveyjob::platform::fileExists(from + each))) {
      made.add(to + each);
      if (surveyjob::platform::copyFile(each == file ? draft : from + each, to + each) !=
          FileError::none) {
        status = Status::cannotWriteFile;
      }
    }
  }
  if (status == Status::ok) {
    status = finish();
  }
  if (status == Status::ok) {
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
    const std::string to = pathOf(destination);
    if (kind == KV7_DBTYPE::SharedCoordinateSystems) {
      return compact(from, to, sharedCoordinateSystemsName, sharedCoordinateSystemFile, {});
    }
    if (!name || !isFileName(name)) {
      return Status::notInitialised;  // as for any file that cannot be opened
    }
    const std::string file = std::string(name) + ".X06";
    Job source(from);
    Job target(to);
    Status status = reserve(source, name);
    if (status == Status::ok && (finishCommits(from, name) != Status::ok ||
                                 !surveyjob::platform::fileExists(jobPath(from, name, "XCF")))) {
      status = Status::notInitialised;
    }
    if (status == Status::ok && surveyjob::platform::isSameDirectory(from, to)) {
      status = Status::cannotWriteFile;
    }
    if (std::set<std::string> taken; status == Status::ok) {
      status = takenFileNames(to, taken);  // nobody finishes a removal while the name is reserved
    }
    if (status == Status::ok) {
      status = reserve(target, name);
    }
    if (status == Status::ok) {
      status = compact(from, to, file, codeListFile, name);
      library().lists.forget(to);  // there is another job now
    }
    return status;
  });
}

short KV7_CopyCodelist(const char* targetName, const char* targetDirectory, const char* sourceName,
                       const char* sourceDirectory) {
  return onLibrary([&]() -> Status {
    if (!targetName || !targetDirectory || !sourceName || !sourceDirectory) {
      return Status::nullArgument;
    }
    const std::string to = pathOf(targetDirectory);
    const std::string from = pathOf(sourceDirectory);
    const std::string source = jobPath(from, sourceName, "X06");
    const std::string target = jobPath(to, targetName, "X06");
    if (!isFileName(sourceName) || !surveyjob::platform::fileExists(source)) {
      return Status::noMoreRecords;
    }
    if (!isFileName(targetName)) {
      return Status::cannotWriteFile;
    }
    Job reserved(to);
    if (Status status = reserve(reserved, targetName); status != Status::ok) {
      return status;
    }
    // An open source opens its code list again when it needs it.
    Job* job = library().findJob(from, sourceName);
    const Status ready = job ? job->close(codeListFile) : finishCommits(from, sourceName);
    // Who has the source open elsewhere keeps its code list only as long as it is in use.
    if ((ready != Status::ok && ready != Status::alreadyOpen) ||
        finishCommits(to, targetName) != Status::ok) {
      return Status::cannotWriteFile;
    }
    if (std::strcmp(targetName, sourceName) == 0 &&
        surveyjob::platform::isSameDirectory(to, from)) {
      return Status::ok;
    }
    const FileError error = surveyjob::platform::copyFile(source, target);
    return error == FileError::none    ? Status::ok
           : error == FileError::inUse ? Status::alreadyOpen
                                       : Status::cannotWriteFile;
  });
}
