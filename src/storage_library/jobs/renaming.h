// How the files of a job get another name. New names come first, as second names of the same files.
// Then the control file is renamed: that decides. The old names go last. Meanwhile a mark behind
// the new name holds the old one: when the process is killed, or the medium taken out, whoever
// lists the jobs next finishes the rename or takes it back.
#pragma once

#include <surveyjob/storage.h>

#include <string>

#include "storage_library/schema/status.h"

namespace surveyjob::storage {

constexpr const char* renameMark = ".REN";

/// Writes the descriptor and gives the files its name. The caller has claimed both names, and calls
/// finishRename when this was ok.
Status renameFiles(const std::string& directory, const std::string& from,
                   const KV7_PROJECT& updated);

/// Removes the files of the name that has no control file, and then the mark. What can't go now
/// goes when somebody lists the jobs.
void finishRename(const std::string& directory, const std::string& newName) noexcept;

}  // namespace surveyjob::storage
