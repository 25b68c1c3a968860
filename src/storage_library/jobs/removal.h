// The files of a job, and how a job goes: its control file is renamed to ".DEL", and from then on
// there is no job. The rest follows, that file last, so whoever meets it can finish the removal.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "storage_library/schema/status.h"

namespace surveyjob::storage {

/// Names of the files of a directory; a missing directory has none. invalidData when it cannot be
/// read: then nobody knows which jobs are there.
Status filesOf(const std::string& directory, std::vector<std::string>& names);

/// Whether a file name ends so (".XCF") and has something before it.
inline bool hasExtension(const std::string& name, const char* extension) {
  return name.size() > 4 && name.ends_with(extension);
}

/// Whether this is the name of a control file, of a record file or of shared coordinate systems.
bool isDatabaseFile(const std::string& name);

/// Those of a job: what stands before their last dot is its file name. noFile when there are none:
/// a job has its control file at least, so its medium is away.
Status filesOfJob(const std::string& directory, const std::string& fileName,
                  std::vector<std::string>& names);

/// Deletes what a job without control file has left, its ".DEL" last. What can't go now goes when
/// somebody lists the jobs.
void deleteFiles(const std::string& directory, const std::string& fileName) noexcept;

/// Whether somebody has one of the job's files open: then its name can't go.
bool isInUse(const std::string& directory, const std::string& fileName);

/// File names that a new job cannot have: there is a control file, even a damaged one, or record
/// files, which may be all that is left of a job.
Status takenFileNames(const std::string& directory, std::set<std::string>& taken);

/// Finishes the removals that killed processes have left behind in a directory. `names` are its
/// files, with or without them.
void finishRemovals(const std::string& directory, const std::vector<std::string>& names);

}  // namespace surveyjob::storage
