#include "storage_library/jobs/project_list.h"

#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/recovery.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

Status ProjectLists::get(const std::string& directory, ProjectList*& list) {
  for (ProjectList& held : lists_) {
    if (held.directory == directory) {
      list = &held;
      return Status::ok;
    }
  }
  return scan(directory, list);
}

void ProjectLists::forget(const std::string& directory) {
  for (ProjectList& held : lists_) {
    if (held.directory == directory) {
      held = {};
    }
  }
}

Status ProjectLists::scan(const std::string& directory, ProjectList*& list) {
  // Names and numbers belong together: nobody may rename a job in between.
  platform::MutexGuard guard(*library().opening);
  if (guard.result != platform::MutexResult::acquired) {
    return Status::noMemory;
  }
  ProjectList found;
  std::vector<std::string> names;
  if (Status status = filesOf(directory, names); status != Status::ok) {
    return status;
  }
  finishRemovals(directory, names);
  finishCommits(directory, names);
  for (const std::string& name : names) {
    KV7_PROJECT project;
    if (!hasExtension(name, ".XCF") || name.size() - 4 >= sizeof project.name - 3 ||
        KV7_ReadControlFile(directory + name, project) != Status::ok) {
      continue;
    }
    copyText(project.name, name.c_str(), name.size() - 4);
    if (const Job* job = library().findJob(directory, project.name)) {
      project.projectNumber = job->project.projectNumber;  // which its user has seen
    }
    found.projects.push_back(project);
  }
  found.directory = directory;
  if (found.projects.empty()) {  // the medium may be away: its jobs keep their numbers
    empty_ = std::move(found);
    list = &empty_;
    return Status::ok;
  }
  KV7_SyncNumberList(found);
  KV7_SortProjectList(found);
  auto place = std::find_if(lists_.begin(), lists_.end(),
                            [](const ProjectList& held) { return held.directory.empty(); });
  if (place == lists_.end()) {
    place = lists_.begin() + (lastScanned_ == 0 ? 2 : lastScanned_ - 1);
  }
  *place = std::move(found);
  lastScanned_ = static_cast<int>(place - lists_.begin());
  list = &*place;
  return Status::ok;
}

Status ProjectLists::add(const std::string& directory, const KV7_PROJECT& project) {
  ProjectList* list = nullptr;
  if (Status status = get(directory, list); status != Status::ok) {
    return status;
  }
  if (list == &empty_) {  // the first project of the directory is found by scanning it again
    return get(directory, list);
  }
  const std::string name = project.name;
  std::erase_if(list->projects, [&](const KV7_PROJECT& entry) { return entry.name == name; });
  list->projects.push_back(project);
  KV7_SyncNumberList(*list);
  KV7_SortProjectList(*list);
  return Status::ok;
}

void ProjectLists::update(const std::string& directory, std::string_view fileName,
                          const KV7_PROJECT& project) {
  for (ProjectList& held : lists_) {
    for (KV7_PROJECT& entry : held.projects) {
      if (held.directory == directory && entry.name == fileName) {
        entry = project;
        if (fileName != project.name) {
          KV7_SyncNumberList(held);
          KV7_SortProjectList(held);
        }
        return;
      }
    }
  }
}

void ProjectLists::remove(const std::string& directory, const std::string& fileName) {
  for (ProjectList& held : lists_) {
    if (held.directory == directory) {
      std::erase_if(held.projects,
                    [&](const KV7_PROJECT& entry) { return entry.name == fileName; });
      if (held.projects.empty()) {
        held = {};
      }
    }
  }
}

}  // namespace surveyjob::storage

using surveyjob::storage::Job;
using surveyjob::storage::jobPath;
using surveyjob::storage::library;
using surveyjob::storage::ProjectList;
using surveyjob::storage::Status;

Status KV7_GetProjectList(ProjectList*& list) {
  return library().lists.get(library().workDirectory, list);
}

Status KV7_FindProjectEntry(const KV7_PROJECT& project, KV7_PROJECT*& entry) {
  entry = nullptr;
  ProjectList* list = nullptr;
  if (Status status = KV7_GetProjectList(list); status != Status::ok) {
    return status;
  }
  // File names of one directory differ, so there is at most one.
  for (KV7_PROJECT& listed : list->projects) {
    if (std::strncmp(listed.name, project.name, sizeof project.name) == 0) {
      entry = &listed;
      return Status::ok;
    }
  }
  return Status::notFound;
}

void KV7_SortProjectList(ProjectList& list) {
  std::stable_sort(
      list.projects.begin(), list.projects.end(),
      [](const KV7_PROJECT& a, const KV7_PROJECT& b) { return std::strcmp(a.name, b.name) < 0; });
}

Status KV7_UpdateControlFileTail(Job& job) {
  // A process that writes the descriptor anew just now has read the old state. One that does not go
  // on is no reason to keep the job open.
  surveyjob::platform::MutexGuard guard(*library().opening, 1000);
  library().lists.update(job.directory, job.project.name, job.project);
  return surveyjob::storage::writeControlFileTail(job.controlFile(), job.project);
}

void KV7_ForceProjectListRefresh(bool rescan) {
  surveyjob::storage::onLibrary([&] {
    library().lists.forget(library().workDirectory);
    ProjectList* list = nullptr;
    return rescan ? KV7_GetProjectList(list) : Status::ok;
  });
}
