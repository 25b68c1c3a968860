#include "storage_library/jobs/renaming.h"

#include <algorithm>
#include <new>
#include <set>
#include <vector>

#include "platform/file.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/removal.h"

namespace surveyjob::storage {

namespace {

using platform::FileError;

// Memory cards mostly know no second names: a copy does as well.
FileError addName(const std::string& path, const std::string& newPath) {
  const FileError error = platform::linkFile(path, newPath);
  return error == FileError::accessDenied
             ? platform::copyFile(path, newPath, platform::Existing::refuse)
             : error;
}

/// New files. They go again, the last one first, unless their number is taken back to 0.
struct NewFiles {
  ~NewFiles() {
    while (made > 0 && platform::removeFile(paths[made - 1]) == FileError::none) {
      --made;
    }
  }
  std::vector<std::string> paths;
  std::size_t made = 0;
};

/// The old name that a mark holds; empty when it is not ours.
std::string readMark(const std::string& path) {
  platform::File file;
  char text[65];
  std::size_t size = 0;
  if (patiently([&] { return file.open(path, platform::Access::read, platform::Share::read); }) !=
          FileError::none ||
      file.read(0, text, sizeof text, &size) != FileError::shortRead) {
    return {};
  }
  const std::string name(text, size);
  return isFileName(name) ? name : std::string();
}

}  // namespace

// The files are listed before anything is written: without its medium a job has none of them.
Status renameFiles(const std::string& directory, const std::string& from,
                   const KV7_PROJECT& updated) {
  const std::string to = updated.name;
  const std::string controlFile = jobPath(directory, from, "XCF");
  const std::string newControlFile = jobPath(directory, to, "XCF");
  std::vector<std::string> names;
  if (Status status = filesOfJob(directory, from, names); status != Status::ok) {
    return status;
  }
  // Nor do drafts get another name, or the mark of an earlier rename that somebody is finishing.
  std::erase_if(names, [](const std::string& name) {
    return name.ends_with(".XCF") || name.ends_with("~") || name.ends_with(renameMark);
  });
  NewFiles added;
  added.paths = {directory + to + renameMark};
  for (const std::string& name : names) {
    added.paths.push_back(directory + to + name.substr(from.size()));
  }
  // Other programs may have files that are called like the job's new ones.
  if (platform::fileExists(newControlFile) ||
      std::ranges::any_of(added.paths, platform::fileExists)) {
    return Status::invalidData;
  }
  if (Status status = KV7_WriteControlFile(controlFile, updated); status != Status::ok) {
    return status;
  }
  if (platform::writeFile(added.paths[0], from.data(), from.size(), platform::Existing::refuse) !=
      FileError::none) {
    return Status::invalidData;
  }
  added.made = 1;
  for (const std::string& name : names) {
    if (addName(directory + name, added.paths[added.made]) != FileError::none) {
      return Status::invalidData;
    }
    ++added.made;
  }
  (void)platform::flushDirectory(directory);
  if (patiently([&] {
        return platform::renameFile(controlFile, newControlFile, platform::Existing::refuse);
      }) != FileError::none) {
    return Status::invalidData;
  }
  added.made = 0;
  (void)platform::flushDirectory(directory);
  return Status::ok;
}

// Of the name that goes only those files are the job's that it has under the other name, too. Who
// moves them just now has claimed both names.
void finishRename(const std::string& directory, const std::string& newName) noexcept {
  try {
    const std::string mark = newName + renameMark;
    const std::string oldName = readMark(directory + mark);
    const bool isRenamed = platform::fileExists(jobPath(directory, newName, "XCF"));
    const std::string& kept = isRenamed ? newName : oldName;
    const std::string& gone = isRenamed ? oldName : newName;
    platform::Claim claim;
    std::vector<std::string> names;  // at once: the medium may go away and come back at any moment
    if (oldName.empty() || library().openTable->claim({directory, {}, gone}, claim) != Status::ok ||
        filesOf(directory, names) != Status::ok) {
      return;
    }
    const std::set<std::string> all(names.begin(), names.end());
    if (!all.contains(kept + ".XCF")) {
      return;
    }
    const bool isTaken = all.contains(gone + ".XCF");  // by another job
    std::erase_if(names, [&](const std::string& name) {
      const bool isOthers = name.ends_with(renameMark) && readMark(directory + name).empty();
      if (isTaken || !isFileOf(name, gone) || name == mark || isOthers) {
        return true;
      }
      std::string other = kept + name.substr(gone.size());
      if (other.ends_with("~")) {
        other.pop_back();  // a draft
      }
      return !all.contains(other);
    });
    removeFiles(directory, names, mark);
  } catch (const std::bad_alloc&) {  // they go later
  }
}

}  // namespace surveyjob::storage
