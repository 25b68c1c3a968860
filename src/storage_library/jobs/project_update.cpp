// A project's descriptor is written anew, and its files can get another name.
#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "platform/shared.h"
#include "storage_library/jobs/call.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/release.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/jobs/renaming.h"

namespace surveyjob::storage {

namespace {

/// Both names while the files move. An open job has claimed its old one.
struct Claims {
  platform::Claim oldName;
  platform::Claim newName;
};

/// Before the files move: the new name must be free, and nobody may have the job open but we.
Status claimNames(const std::string& directory, Job* job, const std::string& oldName,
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
  Status status = table.claim({directory, {}, newName}, claims.newName);
  if (status == Status::ok && !job) {
    status = table.claim({directory, {}, oldName}, claims.oldName);
  }
  return status == Status::ok && isInUse(directory, oldName) ? Status::invalidData : status;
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
    if (Status status = claimNames(directory, job, oldName, newName, claims);
        status != Status::ok) {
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
    status = isMoving ? renameFiles(directory, oldName, updated)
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
    job->claim = std::move(claims.newName);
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
  if (isMoving) {
    claims = {};
    finishRename(directory, newName);
  }
  return Status::ok;
}
