// Jobs are created, opened and closed here.
#include <surveyjob/storage.h>

#include <cstdio>
#include <cstring>
#include <new>
#include <set>

#include "platform/file.h"
#include "platform/shared.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/release.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/schema/key_text.h"

using namespace surveyjob::storage;
using surveyjob::platform::Existing;
using surveyjob::platform::MutexGuard;
using surveyjob::platform::MutexResult;

namespace {

/// False while somebody else gives a job this name, or takes it from one.
bool claimFileName(const char* name, surveyjob::platform::Claim& claim) {
  return library().openTable->claim({library().workDirectory, {}, name}, claim) !=
         Status::alreadyOpen;
}

// The first free one of PRJ0001 to PRJ0999.
Status chooseFileName(KV7_PROJECT& project, surveyjob::platform::Claim& claim) {
  std::set<std::string> taken;
  if (Status status = takenFileNames(library().workDirectory, taken); status != Status::ok) {
    return status;
  }
  for (int number = 1; number <= 999; ++number) {
    char name[16];
    std::snprintf(name, sizeof name, "PRJ%04d", number);
    copyText(project.name, name, sizeof name);
    if (taken.count(name) == 0 && claimFileName(name, claim)) {
      return Status::ok;
    }
  }
  return Status::cannotWriteFile;
}

Status createProject(KV7_PROJECT& project) {
  if (Status status = KV7_ValidateProject(project);
      status != Status::ok || (project.name[0] != 0 && !isFileName(project.name))) {
    return Status::invalidData;
  }
  MutexGuard guard(*library().creating);
  MutexGuard openingGuard(*library().opening);
  if (guard.result != MutexResult::acquired || openingGuard.result != MutexResult::acquired) {
    return Status::noMemory;
  }
  const std::string directory = library().workDirectory;
  surveyjob::platform::Claim claim;
  std::set<std::string> taken;
  const bool isNamed = project.name[0] != 0;
  if (Status status = isNamed ? takenFileNames(directory, taken) : chooseFileName(project, claim);
      status != Status::ok) {
    return status;
  }
  if (taken.count(project.name) != 0) {
    KV7_PROJECT* entry = nullptr;
    if (KV7_FindProjectEntry(project, entry) == Status::ok) {
      copyDescriptor(*entry, project);
    }
    return Status::projectExists;
  }
  if (isNamed && !claimFileName(project.name, claim)) {
    return Status::alreadyOpen;
  }
  KV7_PROJECT created = project;
  created.projectNumber = 0;
  created.semanticFailure = created.versionFailure = 0;
  created.lastModificationTime = KV7_CurrentTimeMJD();
  std::memset(created.fileStates, 0, sizeof created.fileStates);
  std::memset(created.fileStates, static_cast<int>(FileState::missing), geometryFile);
  std::memset(created.quadTreeHeaders, 0, sizeof created.quadTreeHeaders);
  const std::string controlFile = jobPath(directory, project.name, "XCF");
  if (Status status = KV7_WriteControlFile(controlFile, created, Existing::refuse);
      status != Status::ok) {
    return status;
  }
  // The job is there. If its medium has gone just now, it gets its number when the jobs are listed.
  try {
    KV7_PROJECT* entry = nullptr;
    (void)library().lists.add(directory, created);
    if (KV7_FindProjectEntry(created, entry) == Status::ok) {
      project.projectNumber = entry->projectNumber;
    }
    return Status::ok;
  } catch (const std::bad_alloc&) {
    (void)surveyjob::platform::removeFile(controlFile);
    library().lists.forget(directory);
    return Status::noMemory;
  }
}

// The control file says what there is: a list may be older.
Status readListedProject(const std::string& directory, const KV7_PROJECT& asked,
                         KV7_PROJECT& project) {
  KV7_PROJECT* entry = nullptr;
  if (Status status = findListedProject(asked, entry); status != Status::ok) {
    return status;
  }
  const std::string path = jobPath(directory, entry->name, "XCF");
  if (Status status = KV7_ReadControlFile(path, project); status != Status::ok) {
    return status;
  }
  project.projectNumber = entry->projectNumber;
  std::memcpy(project.name, entry->name, sizeof project.name);
  return Status::ok;
}

Status openProject(KV7_PROJECT& asked, short& handle, KV7_OPENMODE mode) {
  if (mode != KV7_OPENMODE::Shared && mode != KV7_OPENMODE::Exclusive) {
    return Status::invalidData;
  }
  Library& state = library();
  auto job = std::make_unique<Job>(state.workDirectory);
  {
    MutexGuard guard(*state.opening);
    if (guard.result != MutexResult::acquired) {
      return Status::noMemory;
    }
    if (state.openTable->contains(openEntry(state.workDirectory, asked))) {
      return Status::alreadyOpen;
    }
    if (Status status = readListedProject(job->directory, asked, job->project);
        status != Status::ok) {
      return status;
    }
    if (Status status = job->keepOthersOut(); status != Status::ok) {
      return status;
    }
  }
  VersionDifference difference;
  Status status = KV7_CheckVersion(KV7_DBTYPE::ControlFile, job->controlFile(), difference);
  if (status != Status::ok) {
    asked.semanticFailure = difference.semantics;
    asked.versionFailure = difference.format;
    return status;
  }
  if (status = job->recover(); status != Status::ok) {
    return status;
  }
  job->handle = state.newHandle();
  job->mode = mode;
  for (int number = 0; number < fileCount; ++number) {
    if (job->state(number) == FileState::open) {  // when its last process died
      job->setState(number, FileState::closed);
    }
  }
  state.lists.update(job->directory, job->project.name, job->project);
  handle = job->handle;
  state.jobs.push_back(std::move(job));
  return Status::ok;
}

}  // namespace

short KV7_Create(KV7_PROJECT& project) {
  return onLibrary([&] { return createProject(project); });
}

short KV7_GetNextDBName(KV7_PROJECT& project) {
  return onLibrary([&] {
    surveyjob::platform::Claim claim;
    return chooseFileName(project, claim);
  });
}

short KV7_Create(short handle) {
  if (handle != 0) {
    return library().isInitialised ? KV7_INVALID_DATA : KV7_NOT_INITIALISED;
  }
  return onCoordinateSystems(handle, [&](Job& shared) {
    if (surveyjob::platform::fileExists(shared.path(sharedCoordinateSystemFile))) {
      return Status::projectExists;
    }
    const Status status = shared.create(sharedCoordinateSystemFile);
    const bool isMadeElsewhere = status == Status::cannotWriteFile &&
                                 shared.openOrCreate(sharedCoordinateSystemFile) == Status::ok;
    return isMadeElsewhere ? Status::projectExists : status;
  });
}

short KV7_Open(KV7_PROJECT& project, short& handle, KV7_OPENMODE mode) {
  return onLibrary([&] { return openProject(project, handle, mode); });
}

short KV7_Close(short handle) {
  return onLibrary([&]() -> Status {
    Library& state = library();
    if (handle == 0) {
      Job* shared = state.findCoordinateSystems(state.workDirectory);
      const Status status = shared ? shared->closeFiles() : Status::ok;
      if (status == Status::ok) {
        state.drop(shared);
      }
      return status;
    }
    Job* job = state.findJob(handle);
    if (!job) {
      return Status::noDatabase;
    }
    if (job->closeFiles() != Status::ok) {
      return Status::cannotClose;
    }
    state.drop(job);
    return Status::ok;
  });
}

short KV7_CloseAllPrjFiles(short handle) {
  return onLibrary([&] {
    Job* job = nullptr;
    const Status status = KV7_SelectDatabase(handle, job);
    return status == Status::ok ? job->closeFiles() : status;
  });
}

short KV7_SetSecurityLevel(short handle, KV7_SECLEVEL level) {
  if (level != KV7_SECLEVEL::High && level != KV7_SECLEVEL::Medium && level != KV7_SECLEVEL::Low) {
    return library().isInitialised ? KV7_BAD_SECURITY_LEVEL : KV7_NOT_INITIALISED;
  }
  return onCoordinateSystems(handle, [&](Job& job) {
    if (handle == 0) {
      if (job.open(sharedCoordinateSystemFile) != Status::ok) {
        return Status::noFile;
      }
      (void)IDX_Flush(job.file(sharedCoordinateSystemFile));
    }
    return job.setSecurityLevel(level);
  });
}

short KV7_GetSecurityLevel(short handle, KV7_SECLEVEL& level) {
  level = KV7_SECLEVEL::High;
  return onCoordinateSystems(handle, [&](Job& job) {
    level = job.securityLevel;
    return Status::ok;
  });
}

short KV7_GetPrjParam(short handle, KV7_PROJECT* project) {
  return onJob(handle, [&](Job& job) {
    if (!project) {
      return Status::nullArgument;
    }
    copyDescriptor(job.project, *project);
    return Status::ok;
  });
}

// Transactions are the business of the callers: nothing here is taken back later.
short KV7_OnStartTransaction(short, std::uint32_t) {
  return KV7_OK;
}
short KV7_OnCommitTransaction(short, std::uint32_t) {
  return KV7_OK;
}
short KV7_OnCheckPointTransaction(short, std::uint32_t) {
  return KV7_OK;
}
short KV7_OnAbortTransaction(short, std::uint32_t) {
  return KV7_OK;
}
