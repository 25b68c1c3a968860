// The files that are attached to a job: its records in X02 name them, relative to its directory.
#pragma once

#include <string>
#include <vector>

namespace surveyjob::storage {

/// Paths of the attached files, in the order of their records. A name that leads out of the
/// directory, and one of a file of some job, is passed over.
std::vector<std::string> attachmentsOf(const std::string& directory, const std::string& fileName);

/// Removes all of them, or none: false when one can't go.
bool removeAttachments(const std::string& directory, const std::string& fileName);
/// Whether a process has died while it removed them.
bool areAttachmentsHalfRemoved(const std::string& directory, const std::string& fileName);

}  // namespace surveyjob::storage
