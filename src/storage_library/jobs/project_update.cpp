// A project's descriptor is written anew, and its files can get another name.
//
// New names come first, as second names of the same files. Then the control file is renamed: that
// decides. The old names go last. Meanwhile both names have a ".DEL", as a job that goes: when the
// process is killed, or the medium taken out, whoever lists the jobs next removes the files of the
// name without control file.
#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "platform/shared.h"
#include "storage_library/jobs/call.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/release.h"
#include "storage_library/jobs/removal.h"

namespace surveyjob::storage {

namespace {

using platform::FileError;

// Memory cards mostly know no second names: a copy does as well.
FileError addName(const std::string& path, const std::string& newPath) {
  const FileError error = platform::linkFile(path, newPath);
  return error == FileError::accessDenied ? platform::copyFile(path, newPath) : error;
}

/// To keep others from the files while they move.
struct Claims {
  platform::Claim job;      // by the old name; by the new one if it is open and has that
  platform::Claim newMark;  // else others could remove the second names
};

/// Before the files move: the new name must be free, and nobody may have the job open but we.
Status claimName(const std::string& directory, Job* job, const std::string& oldName,
                 const std::string& newName, Claims& claims) {
  // Files that are open keep second names of an earlier attempt from going.
  if (!isFileName(newName) || (job && job->closeFiles() != Status::ok)) {
    return Status::invalidData;
  }
  std::set<std::string> taken;
  if (Status status = takenFileNames(directory, taken); status != Status::ok) {
    return status;
  }
  if (taken.count(newName) != 0) {
    return Status::projectExists;
  }
  OpenTable& table = *library().openTable;
  Status status = table.claim({directory, {}, job ? newName : oldName}, claims.job);
  if (status == Status::ok) {
    status = table.claim({directory, {}, newName + ".DEL"}, claims.newMark);
  }
  return status == Status::ok && isInUse(directory, oldName) ? Status::invalidData : status;
}

/// Second names of files. They go again, the last one first, unless their number is taken back to
/// 0.
struct SecondNames {
  ~SecondNames() {
    while (made > 0 && platform::removeFile(paths[made - 1]) == FileError::none) {
      --made;
    }
  }
  std::vector<std::string> paths;
  std::size_t made = 0;
};

// All paths first: once the control file has its new name, nothing may fail for want of memory. The
// files are listed before anything is written: without its medium a job has none of them.
Status moveFiles(const std::string& directory, const std::string& from,
                 const KV7_PROJECT& updated) {
  const std::string to = updated.name;
  const std::string controlFile = jobPath(directory, from, "XCF");
  const std::string newControlFile = jobPath(directory, to, "XCF");
  const std::string mark = jobPath(directory, from, "DEL");
  const std::string newMark = jobPath(directory, to, "DEL");
  std::vector<std::string> all;
  if (Status status = filesOfJob(directory, from, all); status != Status::ok) {
    return status;
  }
  std::vector<std::string> files;
  SecondNames names;
  // Files of other programs that are called like the new job must not go with it.
  std::vector<std::string> others;
  const bool isMarked =
      filesOfJob(directory, to, others) == Status::noFile && !platform::fileExists(mark);
  if (isMarked) {
    files = {controlFile, controlFile};
    names.paths = {newMark, mark};
  }
  for (const std::string& name : all) {
    if (!name.ends_with(".XCF") && !name.ends_with("~")) {  // no drafts
      files.push_back(directory + name);
      names.paths.push_back(directory + to + name.substr(from.size()));
    }
  }
  if (Status status = KV7_WriteControlFile(controlFile, updated); status != Status::ok) {
    return status;
  }
  for (; names.made < files.size(); ++names.made) {
    if (addName(files[names.made], names.paths[names.made]) != FileError::none) {
      return Status::invalidData;
    }
  }
  (void)platform::flushDirectory(directory);
  if (patiently([&] {
        return platform::renameFile(controlFile, newControlFile, platform::Existing::refuse);
      }) != FileError::none) {
    return Status::invalidData;
  }
  names.made = 0;
  (void)platform::flushDirectory(directory);
  deleteFiles(directory, from);
  if (isMarked) {
    (void)platform::removeFile(newMark);
  }
  return Status::ok;
}

/// Everybody in this process sees it at once. The entry for others comes last: it needs memory,
/// which taking back may not have.
void setDescriptor(Job& job, const KV7_PROJECT& descriptor) {
  const KV7_PROJECT before = job.project;
  copyDescriptor(descriptor, job.project);
  library().lists.update(job.directory, job.project.name, job.project);
  library().openTable->replace({job.directory, before.jobName, before.name}, openEntry(job));
}

/// Inside a frame it reaches the control file with the frame, or never.
Status changeDescriptor(Job& job, const KV7_PROJECT& descriptor) {
  Call call(job);
  job.onFailure([&job, before = job.project] { setDescriptor(job, before); });
  setDescriptor(job, descriptor);
  call.changeDescriptor();
  return call.end(Status::ok);
}

}  // namespace

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

Status KV7_UpdateProject(const KV7_PROJECT& project) {
  Library& state = library();
  const std::string directory = state.workDirectory;
  surveyjob::platform::MutexGuard guard(*state.opening);
  if (guard.result != surveyjob::platform::MutexResult::acquired) {
    return Status::noMemory;
  }
  ProjectList* list = nullptr;
  if (Status status = KV7_GetProjectList(list); status != Status::ok) {
    return status;
  }
  const auto listed =
      std::ranges::find(list->projects, project.projectNumber, &KV7_PROJECT::projectNumber);
  if (listed == list->projects.end()) {
    return Status::notFound;
  }
  const std::string oldName = listed->name;
  const std::string newName = project.name[0] != 0 ? project.name : oldName;
  Job* job = state.findJob(directory, oldName);
  const bool isMoving = newName != oldName;
  Claims claims;
  if (isMoving) {
    if (Status status = claimName(directory, job, oldName, newName, claims); status != Status::ok) {
      return status;
    }
  }

  const std::string controlFile = jobPath(directory, oldName, "XCF");
  // Written anew, the file of another release would pass for one of ours.
  VersionDifference difference;
  if (Status status = KV7_CheckVersion(KV7_DBTYPE::ControlFile, controlFile, difference);
      status != Status::ok) {
    return status;
  }
  KV7_PROJECT stored;
  if (Status status = KV7_ReadControlFile(controlFile, stored); status != Status::ok) {
    return status;
  }
  // What stands behind the descriptor is the job's own business: the caller's may be old.
  KV7_PROJECT updated = job ? job->project : stored;
  copyDescriptor(project, updated);
  std::memset(updated.name, 0, sizeof updated.name);
  newName.copy(updated.name, sizeof updated.name - 1);
  if (job && !isMoving) {
    return changeDescriptor(*job, updated);
  }
  const OpenJob before = job ? openEntry(*job) : OpenJob();
  Status status = Status::noMemory;
  try {
    status = isMoving ? moveFiles(directory, oldName, updated)
                      : KV7_WriteControlFile(controlFile, updated);
  } catch (const std::bad_alloc&) {  // it has taken everything back
  }
  if (status != Status::ok) {
    if (isMoving) {
      (void)KV7_WriteControlFile(controlFile, stored);
    }
    return status;
  }

  updated.projectNumber = project.projectNumber;
  if (job) {
    copyDescriptor(updated, job->project);
    job->claim = std::move(claims.job);
  }
  try {
    if (job) {
      state.openTable->replace(before, openEntry(*job));
    }
    if (std::string& current = state.currentProjects[directory]; current == oldName) {
      current = newName;
    }
    state.lists.update(directory, oldName, updated);
  } catch (const std::bad_alloc&) {  // the job has its new name; the next one who asks finds it
    state.lists.forget(directory);
  }
  return Status::ok;
}
