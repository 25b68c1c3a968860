// The jobs of a directory, read from its control files, and the numbers that name them.
//
// Numbers are not in the control files. The record file DBM.LST in the user's private folder among
// the temporary files keeps them for all processes, as long as one of them runs:
//
//   type '"'  directory record   directory; its number is the number of this record
//   type '#'  name record        file name, directory number, number of the job, 1
#pragma once

#include <surveyjob/storage.h>

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "storage_library/schema/status.h"

namespace surveyjob::storage {

class Job;

struct ProjectList {
  std::string directory;              // empty: the place is free
  std::vector<KV7_PROJECT> projects;  // sorted by file name
};

/// The lists of the last three directories. Jobs that other processes make are seen after a
/// refresh.
class ProjectLists {
public:
  /// Scans the directory if its list is not here. The list lives until the next call.
  Status get(const std::string& directory, ProjectList*& list);
  void forget(const std::string& directory);
  void clear() { *this = {}; }
  /// A project whose control file was just written. One without a number gets one.
  Status add(const std::string& directory, const KV7_PROJECT& project);
  /// Puts the project in the place of the one with this file name, if the list is here.
  void update(const std::string& directory, std::string_view fileName, const KV7_PROJECT& project);
  void remove(const std::string& directory, const std::string& fileName);

private:
  Status scan(const std::string& directory, ProjectList*& list);

  std::array<ProjectList, 3> lists_;
  ProjectList empty_;
  int lastScanned_ = 0;
};

/// Removes the list of numbers.
void removeNumbers();

}  // namespace surveyjob::storage

/// The list of the work directory.
surveyjob::storage::Status KV7_GetProjectList(surveyjob::storage::ProjectList*& list);
/// The project with this file name: notFound.
surveyjob::storage::Status KV7_FindProjectEntry(const KV7_PROJECT& project, KV7_PROJECT*& entry);
/// Gives the projects of a list their numbers, and brings DBM.LST in step with them.
void KV7_SyncNumberList(surveyjob::storage::ProjectList& list);
void KV7_SortProjectList(surveyjob::storage::ProjectList& list);

/// Stores the state of an open job in its control file and in the list. formatVersion: the control
/// file was left alone (writeControlFileTail).
surveyjob::storage::Status KV7_UpdateControlFileTail(surveyjob::storage::Job& job);
/// Writes the descriptor of the listed project with its number anew; what the control file keeps
/// behind the descriptor stays. Another file name moves the job's files: projectExists,
/// alreadyOpen (by another process), invalidData.
surveyjob::storage::Status KV7_UpdateProject(const KV7_PROJECT& project);
