// A project's descriptor is written anew, and its files can get another name.
//
// New names come first, as second names of the same files. Then the control file is renamed: that
// decides. The old names go last. Before that step a failure takes everything back, and a killed
// process leaves at worst second names, which keep a new job from using the name.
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

/// Before the files move: the new name must be free, and nobody may have the job open but we.
Status claimName(const std::string& directory, Job* job, const std::string& oldName,
                 const std::string& newName, platform::Claim& claim) {
  if (!isFileName(newName)) {
    return Status::invalidData;
  }
  std::set<std::string> taken;
  if (Status status = takenFileNames(directory, taken); status != Status::ok) {
    return status;
  }
  if (taken.count(newName) != 0) {
    return Status::projectExists;
  }
  const std::string& name = job ? newName : oldName;  // an open job has claimed the old one
  if (Status status = library().openTable->claim({directory, {}, name}, claim);
      status != Status::ok) {
    return status;
  }
  const bool canGo = (!job || job->closeFiles() == Status::ok) && !isInUse(directory, oldName);
  return canGo ? Status::ok : Status::invalidData;
}

/// Second names of files. They go again unless their number is taken back to 0.
struct SecondNames {
  ~SecondNames() {
    for (std::size_t i = 0; i < made; ++i) {
      (void)platform::removeFile(paths[i]);
    }
  }
  std::vector<std::string> paths;
  std::size_t made = 0;
};

// All paths first: once the control file has its new name, nothing may fail for want of memory.
Status moveFiles(const std::string& directory, const std::string& from, const std::string& to) {
  std::vector<std::string> all;
  if (Status status = filesOfJob(directory, from, all); status != Status::ok) {
    return status;
  }
  const std::string controlFile = jobPath(directory, from, "XCF");
  const std::string newControlFile = jobPath(directory, to, "XCF");
  std::vector<std::string> files;  // that get a second name: no drafts
  SecondNames names;
  for (std::string& name : all) {
    if (!name.ends_with(".XCF") && !name.ends_with("~")) {
      files.push_back(directory + name);
      names.paths.push_back(directory + to + name.substr(from.size()));
    }
    name = directory + name;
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
  for (const std::string& path : all) {  // what stays would keep the old name from being used
    (void)patiently([&] { return platform::removeFile(path); });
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
  call.onFailure([&job, before = job.project] { setDescriptor(job, before); });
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
  surveyjob::platform::Claim claim;
  if (isMoving) {
    if (Status status = claimName(directory, job, oldName, newName, claim); status != Status::ok) {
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
  if (Status status = KV7_WriteControlFile(controlFile, updated); status != Status::ok) {
    return status;
  }
  const OpenJob before = job ? openEntry(*job) : OpenJob();
  if (isMoving) {
    Status status = Status::noMemory;
    try {
      status = moveFiles(directory, oldName, newName);
    } catch (const std::bad_alloc&) {  // it has taken everything back
    }
    if (status != Status::ok) {
      (void)KV7_WriteControlFile(controlFile, stored);
      return status;
    }
  }

  updated.projectNumber = project.projectNumber;
  if (job) {
    copyDescriptor(updated, job->project);
    job->claim = std::move(claim);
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
