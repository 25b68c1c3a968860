// The state of the storage library in this process: the work directory, the jobs that are open, and
// what is known of closed ones.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "storage_library/jobs/job.h"
#include "storage_library/jobs/open_table.h"
#include "storage_library/jobs/project_list.h"

namespace surveyjob::storage {

struct Library {
  static constexpr const char* defaultWorkDirectory = "/DATA/";

  bool isInitialised = false;
  std::unique_ptr<OpenTable> openTable;  // of all processes; there once initialised
  /// Between processes the first keeps apart those that make jobs, the second those that list,
  /// open, remove and rename them. Taken in this order, and before the mutex of the table.
  std::unique_ptr<platform::NamedMutex> creating;
  std::unique_ptr<platform::NamedMutex> opening;
  std::string workDirectory = defaultWorkDirectory;  // with its closing '/'
  ProjectLists lists;
  /// The project of each work directory that a search or read delivered last, by its file name.
  std::map<std::string, std::string> currentProjects;
  /// Open jobs, and the shared coordinate systems of directories (handle 0) that were used.
  std::vector<std::unique_ptr<Job>> jobs;
  /// What a forked process has inherited: the jobs are still its parent's, whose locks would not
  /// keep the two apart. Nothing here is used, nor ever destroyed; the handles stay taken.
  std::vector<std::unique_ptr<Job>>& jobsOfParent = *new std::vector<std::unique_ptr<Job>>;
  std::uint32_t process = 0;  // that has opened the jobs

  Job* findJob(short handle);
  /// An open job by its directory and file name.
  Job* findJob(std::string_view directory, std::string_view fileName);
  /// The shared coordinate systems of a directory, null when they were not used yet.
  Job* findCoordinateSystems(const std::string& directory);
  short newHandle() const;
  /// Forgets a job whose files are closed.
  void drop(const Job* job);
};

/// In a forked process without the jobs of its parent.
Library& library();

/// How the table of open jobs names a project of a directory.
OpenJob openEntry(const std::string& directory, const KV7_PROJECT& project);

/// A record file of a job, to be read: the job's own where it is open here, else `other`. Null when
/// it can't be opened.
IDX_FILE* recordsOf(const std::string& directory, const std::string& fileName, int number,
                    IDX_FILE& other);

/// Whether a file name can be one of ours: 1 to 64 characters, none of / \ : * ? " < > | or a
/// control character, and not . or .. .
bool isFileName(const std::string& name);

/// Copies what describes a project, without the book-keeping behind it.
void copyDescriptor(const KV7_PROJECT& from, KV7_PROJECT& to);

/// The entry of a project in the work directory's list: noFile when it is not there, or when
/// somebody has removed the project since.
Status findListedProject(const KV7_PROJECT& asked, KV7_PROJECT*& entry);

/// For calls on a project of the work directory that nobody may have open: alreadyOpen, noFile when
/// it is not listed. The caller's descriptor receives the stored one.
Status findClosedProject(KV7_PROJECT& project);

/// Runs an exported call that needs no open job: notInitialised, noMemory when memory runs out.
template <class Body>
short onLibrary(Body&& body) noexcept {
  try {
    return static_cast<short>(library().isInitialised ? body() : Status::notInitialised);
  } catch (const std::bad_alloc&) {
    return KV7_NO_MEMORY;
  } catch (...) {
    return KV7_INVALID_DATA;
  }
}

}  // namespace surveyjob::storage

/// invalidData for a text that is longer than its field allows.
surveyjob::storage::Status KV7_ValidateProject(const KV7_PROJECT& project);
