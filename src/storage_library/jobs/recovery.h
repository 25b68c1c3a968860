// What the last commits of a job have left in its X25 when their process or the power died. Before
// anybody reads, copies or replaces a file of a closed job, it goes to its places.
#pragma once

#include <string>
#include <vector>

#include "storage_library/schema/status.h"

namespace surveyjob::storage {

/// alreadyOpen: one of the files is in use; diskFull: nobody can write there now.
Status finishCommits(const std::string& directory, const std::string& fileName);
/// The same for all jobs of a directory that nobody has open. `names` are its files.
void finishCommits(const std::string& directory, const std::vector<std::string>& names);

}  // namespace surveyjob::storage
