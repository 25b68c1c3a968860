// A project's descriptor is written anew, and its files can get another name.
#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "platform/shared.h"
#include "storage_library/jobs/call.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/recovery.h"
#include "storage_library/jobs/release.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/jobs/renaming.h"
#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

namespace {

bool hasTransformationSet(const std::string& directory, const std::string& fileName,
                          std::uint16_t number) {
  const RecordClass& row = *recordClass(KV7_RECTYPE::TransformationSet);
  IDX_FILE own;
  IDX_FILE* const file = recordsOf(directory, fileName, row.file, own);
  if (!file) {
    return false;
  }
  file->currentRecord = number;
  RecordBuffer record;
  return succeeded(IDX_Read(*file, row.fields, record.bytes)) && file->recordType == row.typeCode;
}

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
  library().openTable->replace(openEntry(job.directory, before),
                               openEntry(job.directory, job.project));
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
  if (Status status = KV7_ValidateProject(project); status != Status::ok) {
    return status;
  }
  Library& state = library();
  const std::string directory = state.workDirectory;
  ProjectList* list = nullptr;
  if (Status status = KV7_GetProjectList(list); status != Status::ok) {
    return status;
  }
  if (std::ranges::any_of(list->projects, [&](const KV7_PROJECT& other) {
        return std::strcmp(other.name, project.name) == 0 &&
               other.projectNumber != project.projectNumber;
      })) {
    return Status::projectExists;
  }
  const auto listed =
      std::ranges::find(list->projects, project.projectNumber, &KV7_PROJECT::projectNumber);
  if (listed == list->projects.end()) {
    return Status::notFound;
  }
  const std::string newName = project.name[0] != 0 ? project.name : listed->name;
  const OpenJob before = openEntry(directory, *listed);
  const std::string& oldName = before.fileName;
  Job* const job = state.findJob(directory, oldName);
  // What a crash has left may hold an older descriptor: that must not come over this one later.
  const Status finished = job ? job->openForWriting() : finishCommits(directory, oldName);
  if (finished != Status::ok && finished != Status::alreadyOpen) {
    return finished;
  }
  if (project.transformationSet != 0 &&
      !hasTransformationSet(directory, oldName, project.transformationSet)) {
    return Status::referenceViolated;
  }

  surveyjob::platform::MutexGuard guard(*state.opening);
  if (guard.result != surveyjob::platform::MutexResult::acquired) {
    return Status::noMemory;
  }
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
  copyText(updated.name, newName.c_str(), newName.size());
  if (job && !isMoving) {
    return changeDescriptor(*job, updated);
  }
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

  if (job) {
    copyDescriptor(updated, job->project);
    job->claim = std::move(claims.newName);
  }
  try {
    // Another process may have it open.
    state.openTable->replace(before, openEntry(directory, updated));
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

short KV7_Update(KV7_PROJECT& project) {
  return onLibrary([&] { return KV7_UpdateProject(project); });
}
