#include "storage_library/jobs/library.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "platform/file.h"
#include "platform/process.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/recovery.h"
#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

Library& library() {
  static Library state;
  if (const std::uint32_t process = platform::currentProcessId(); state.process != process) {
    std::ranges::move(state.jobs, std::back_inserter(state.jobsOfParent));
    state.jobs.clear();
    state.process = process;
  }
  return state;
}

Job* Library::findJob(short handle) {
  for (const std::unique_ptr<Job>& job : jobs) {
    if (job->handle == handle) {
      return job.get();
    }
  }
  return nullptr;
}

Job* Library::findJob(std::string_view directory, std::string_view fileName) {
  for (const std::unique_ptr<Job>& job : jobs) {
    if (job->handle != 0 && job->directory == directory && job->project.name == fileName) {
      return job.get();
    }
  }
  return nullptr;
}

Job* Library::findCoordinateSystems(const std::string& directory) {
  for (const std::unique_ptr<Job>& job : jobs) {
    if (job->handle == 0 && job->directory == directory) {
      return job.get();
    }
  }
  return nullptr;
}

short Library::newHandle() const {
  short handle = 1;
  const auto isTaken = [&](const auto& job) { return job->handle == handle; };
  while (std::ranges::any_of(jobs, isTaken) || std::ranges::any_of(jobsOfParent, isTaken)) {
    ++handle;
  }
  return handle;
}

void Library::drop(const Job* job) {
  std::erase_if(jobs, [&](const auto& held) { return held.get() == job; });
}

OpenJob openEntry(const std::string& directory, const KV7_PROJECT& project) {
  const auto text = [](const auto& field) {
    return std::string(field, strnlen(field, sizeof field));
  };
  return {directory, text(project.jobName), text(project.name)};
}

IDX_FILE* recordsOf(const std::string& directory, const std::string& fileName, int number,
                    IDX_FILE& other) {
  if (Job* job = library().findJob(directory, fileName)) {
    return succeeded(job->open(number)) ? &job->file(number) : nullptr;
  }
  const std::string path = jobPath(directory, fileName, number);
  const engine::Status status =
      patiently(other, [&] { return IDX_Open(other, path, 'E', 1, keysOfFile(number)); });
  if (status == engine::Status::outOfMemory) {
    throw std::bad_alloc();
  }
  return status == engine::Status::ok ? &other : nullptr;
}

bool isFileName(const std::string& name) {
  return !name.empty() && name.size() <= 64 && name != "." && name != ".." &&
         std::none_of(name.begin(), name.end(), [](char letter) {
           return static_cast<unsigned char>(letter) < ' ' || letter == 0x7F ||
                  std::strchr("/\\:*?\"<>|", letter);
         });
}

void copyDescriptor(const KV7_PROJECT& from, KV7_PROJECT& to) {
  KV7_PROJECT copy = from;
  copy.lastModificationTime = to.lastModificationTime;
  std::copy(std::begin(to.fileStates), std::end(to.fileStates), copy.fileStates);
  std::copy(std::begin(to.quadTreeHeaders), std::end(to.quadTreeHeaders), copy.quadTreeHeaders);
  to = copy;
}

Status findListedProject(const KV7_PROJECT& asked, KV7_PROJECT*& entry) {
  const Status status = KV7_FindProjectEntry(asked, entry);
  if (status != Status::ok) {
    return status == Status::notFound ? Status::noFile : status;
  }
  // The list keeps it: the medium may be away for a moment only.
  return platform::fileExists(jobPath(library().workDirectory, entry->name, "XCF"))
             ? Status::ok
             : Status::noFile;
}

Status findClosedProject(KV7_PROJECT& project) {
  if (library().openTable->contains(openEntry(library().workDirectory, project))) {
    return Status::alreadyOpen;
  }
  KV7_PROJECT* entry = nullptr;
  const Status status = findListedProject(project, entry);
  if (status == Status::ok) {
    (void)finishCommits(library().workDirectory, entry->name);  // what can't be written is read old
    copyDescriptor(*entry, project);
  }
  return status;
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

Status KV7_ValidateProject(const KV7_PROJECT& project) {
  const auto fits = [](const auto& field, std::size_t limit) {
    return strnlen(field, sizeof field) <= limit;
  };
  const bool isValid =
      fits(project.name, 64) && fits(project.jobName, 96) && fits(project.description, 192) &&
      fits(project.creator, 96) && fits(project.fieldParty, 96) && fits(project.client, 96) &&
      fits(project.street, 96) && fits(project.mapReference, 96) && fits(project.codelistName, 96);
  return isValid ? Status::ok : Status::invalidData;
}

Status KV7_SelectDatabase(short handle, Job*& job) {
  Library& state = library();
  if (!state.isInitialised) {
    return Status::notInitialised;
  }
  job = handle == 0 ? nullptr : state.findJob(handle);
  return job ? Status::ok : Status::noDatabase;
}

Status KV7_SelectCoordSysDb(short handle, Job*& job) {
  if (handle != 0) {
    return KV7_SelectDatabase(handle, job);
  }
  Library& state = library();
  if (!state.isInitialised) {
    return Status::notInitialised;
  }
  job = state.findCoordinateSystems(state.workDirectory);
  if (!job) {
    if (state.openTable->isFull()) {
      return Status::noMemory;
    }
    state.jobs.push_back(std::make_unique<Job>(state.workDirectory));
    job = state.jobs.back().get();
  }
  return Status::ok;
}

Status KV7_FreeOneFileHandle() {
  for (const std::unique_ptr<Job>& job : library().jobs) {
    if (job->closeUnused() == Status::ok) {
      return Status::ok;
    }
  }
  return Status::cannotClose;
}

short KV7_GetWorkDB(char* directory) {
  return onLibrary([&] {
    if (!directory) {
      return Status::nullArgument;
    }
    std::strcpy(directory, library().workDirectory.c_str());
    return Status::ok;
  });
}

short KV7_SetWorkDB(const char* directory) {
  return onLibrary([&] {
    if (!directory || *directory == 0) {
      return Status::badDirectory;
    }
    std::string path = directory;
    if (path.back() != '/') {
      path += '/';
    }
    if (path.size() > 170 ||
        surveyjob::platform::makeDirectories(path) != surveyjob::platform::FileError::none) {
      return Status::badDirectory;
    }
    path = surveyjob::platform::fullPath(path);
    if (path.empty() || path.size() > 170) {
      return Status::badDirectory;
    }
    library().workDirectory = path;
    return Status::ok;
  });
}
