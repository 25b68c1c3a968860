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

/// Whether this is a file of a job: what stands before its last dot is the job's file name.
bool isFileOf(const std::string& name, const std::string& fileName);

/// All of them. noFile when there are none: a job has its control file at least, so its medium is
/// away.
Status filesOfJob(const std::string& directory, const std::string& fileName,
                  std::vector<std::string>& names);

/// Removes files of a directory, and then the one that tells of them, if they are all gone.
void removeFiles(const std::string& directory, const std::vector<std::string>& names,
                 const std::string& last);

/// Whether somebody has one of the job's files open: then its name can't go.
bool isInUse(const std::string& directory, const std::string& fileName);

/// File names that a new job cannot have: there is a control file, even a damaged one, or record
/// files, which may be all that is left of a job.
Status takenFileNames(const std::string& directory, std::set<std::string>& taken);

/// Finishes the removals and renames that killed processes have left behind in a directory. `names`
/// are its files, with or without them.
void finishRemovals(const std::string& directory, const std::vector<std::string>& names);

}  // namespace surveyjob::storage
