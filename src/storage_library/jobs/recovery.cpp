/*
 * Brings the commit file of a closed job to its end through IDX_COMMITFILE::recover, and turns the
 * engine's result into a library status. The form for a directory picks its jobs by their X25
 * names and drops each result, so one job that fails does not hold up the others.
 */
#include "storage_library/jobs/recovery.h"

#include "platform/file.h"
#include "record_engine/commit_file.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/job.h"
#include "storage_library/jobs/removal.h"

namespace surveyjob::storage {

Status finishCommits(const std::string& directory, const std::string& fileName) {
  const std::string path = jobPath(directory, fileName, "X25");
  if (!platform::fileExists(path)) {
    return Status::ok;
  }
  const std::string controlFile = jobPath(directory, fileName, "XCF");
  // After a crash somebody may have copied a backup over the job.
  const auto belongsToFiles = [&](std::uint32_t mark) {
    std::uint32_t wanted = 0;
    // Only a mark that can be read and differs speaks against the files: 7 here and 9 in the
    // control file. Mark 0 or an unreadable control file lets the commits through.
    return mark == 0 || !readCommitMark(controlFile, wanted) || wanted == mark;
  };
  switch (IDX_COMMITFILE::recover(path, belongsToFiles)) {
    case engine::Status::ok:
      return Status::ok;
    case engine::Status::lockedByOther:
      return Status::alreadyOpen;
    case engine::Status::readOnly:
    case engine::Status::writeFailed:
      return Status::diskFull;
    case engine::Status::outOfMemory:
      return Status::noMemory;
    default:
      return Status::invalidData;
  }
}

void finishCommits(const std::string& directory, const std::vector<std::string>& names) {
  for (const std::string& name : names) {
    if (hasExtension(name, ".X25")) {
      (void)finishCommits(directory, name.substr(0, name.size() - 4));
    }
  }
}

}  // namespace surveyjob::storage
