// Finding, reading and changing the projects of the work directory.
#include <algorithm>
#include <cstring>

#include "storage_library/jobs/library.h"
#include "storage_library/jobs/recovery.h"

using namespace surveyjob::storage;

namespace {

using Projects = std::vector<KV7_PROJECT>;

const KV7_PROJECT* findByNumber(const Projects& projects, std::uint16_t number) {
  const auto found = std::ranges::find(projects, number, &KV7_PROJECT::projectNumber);
  return found == projects.end() ? nullptr : &*found;
}

/// Greater and smaller names are taken as the list has them: the first one that qualifies.
const KV7_PROJECT* findByFileName(const Projects& projects, const KV7_PROJECT& wanted,
                                  KV7_COMPTYPE comparison) {
  using enum KV7_COMPTYPE;
  const auto difference = [&](const KV7_PROJECT& project) {
    return std::strncmp(project.name, wanted.name, sizeof project.name);
  };
  const auto first = [&](auto&& qualifies) {
    const auto found = std::ranges::find_if(
        projects, [&](const KV7_PROJECT& project) { return qualifies(difference(project)); });
    return found == projects.end() ? nullptr : &*found;
  };
  const KV7_PROJECT* found = nullptr;
  if (comparison == Equal || comparison == GreaterOrEqual || comparison == LessOrEqual) {
    found = first([](int order) { return order == 0; });
  }
  if (!found && (comparison == Greater || comparison == GreaterOrEqual)) {
    found = first([](int order) { return order > 0; });
  }
  if (!found && (comparison == Less || comparison == LessOrEqual)) {
    found = first([](int order) { return order < 0; });
  }
  return found;
}

Status deliver(const KV7_PROJECT* found, KV7_PROJECT& project, Status otherwise) {
  if (!found) {
    return otherwise;
  }
  library().currentProjects[library().workDirectory] = found->name;
  copyDescriptor(*found, project);
  return Status::ok;
}

/// The list is in the order of file names, so a project that is gone leaves its place.
const KV7_PROJECT* next(const Projects& projects, KV7_SEQUENCE sequence) {
  const std::string& name = library().currentProjects[library().workDirectory];
  const auto place = std::ranges::find_if(
      projects, [&](const KV7_PROJECT& project) { return project.name >= name; });
  const bool isThere = place != projects.end() && place->name == name;
  switch (sequence) {
    case KV7_SEQUENCE::Next: {
      const auto following = isThere ? place + 1 : place;
      return !name.empty() && following != projects.end() ? &*following : nullptr;
    }
    case KV7_SEQUENCE::Previous: {
      // Without a current one the last.
      const auto following = name.empty() ? projects.end() : place;
      return following != projects.begin() ? &*(following - 1) : nullptr;
    }
    case KV7_SEQUENCE::First:
      return &projects.front();
    case KV7_SEQUENCE::Last:
      return &projects.back();
    default:
      return isThere ? &*place : nullptr;
  }
}

bool hasTransformationSet(Job& job, std::uint32_t number) {
  const RecordClass& row = *recordClass(KV7_RECTYPE::TransformationSet);
  if (!succeeded(job.open(coordinateSystemFile))) {
    return false;
  }
  IDX_FILE& file = job.file(coordinateSystemFile);
  file.currentRecord = number;
  RecordBuffer record;
  return succeeded(IDX_Read(file, row.fields, record.bytes)) && file.recordType == row.typeCode;
}

bool hasTransformationSet(const KV7_PROJECT& project, std::uint16_t number) {
  const std::string& directory = library().workDirectory;
  if (Job* job = library().findJob(directory, project.name)) {
    return hasTransformationSet(*job, number);
  }
  Job closed(directory);
  closed.handle = 1;  // of a job, not of the work directory's coordinate systems
  closed.project = project;
  closed.setState(coordinateSystemFile, FileState::unknown);
  const bool isThere = hasTransformationSet(closed, number);
  (void)closed.close(coordinateSystemFile);
  return isThere;
}

Status updateProject(const KV7_PROJECT& project) {
  if (Status status = KV7_ValidateProject(project); status != Status::ok) {
    return status;
  }
  ProjectList* list = nullptr;
  if (Status status = KV7_GetProjectList(list); status != Status::ok) {
    return status;
  }
  const KV7_PROJECT* listed = findByNumber(list->projects, project.projectNumber);
  KV7_PROJECT updated = project;
  if (updated.name[0] == 0 && listed) {
    std::memcpy(updated.name, listed->name, sizeof updated.name);
  }
  const KV7_PROJECT* sameName = findByFileName(list->projects, updated, KV7_COMPTYPE::Equal);
  if (sameName && sameName->projectNumber != updated.projectNumber) {
    return Status::projectExists;
  }
  if (!listed) {
    return Status::notFound;
  }
  const KV7_PROJECT before = *listed;
  // What a crash has left may hold an older descriptor: that must not come over this one later.
  Job* const job = library().findJob(library().workDirectory, before.name);
  const Status finished =
      job ? job->openForWriting() : finishCommits(library().workDirectory, before.name);
  if (finished != Status::ok && finished != Status::alreadyOpen) {
    return finished;
  }
  if (updated.transformationSet != 0 && !hasTransformationSet(before, updated.transformationSet)) {
    return Status::referenceViolated;
  }
  const std::string& directory = library().workDirectory;
  const OpenJob former = {directory, before.jobName, before.name};
  const OpenJob latter = {directory, updated.jobName, updated.name};
  const Status status = KV7_UpdateProject(updated);
  if (status == Status::ok) {  // another process may have it open
    library().openTable->replace(former, latter);
  }
  return status;
}

}  // namespace

short KV7_Find(KV7_PROJECT& project, KV7_KEYTYPE key, KV7_COMPTYPE comparison, std::uint32_t) {
  return onLibrary([&]() -> Status {
    if (key != KV7_KEYTYPE::ProjectNumber && key != KV7_KEYTYPE::ProjectFileName) {
      return Status::badKeyType;
    }
    ProjectList* list = nullptr;
    if (Status status = KV7_GetProjectList(list); status != Status::ok) {
      return status;
    }
    const KV7_PROJECT* found = key == KV7_KEYTYPE::ProjectNumber
                                   ? findByNumber(list->projects, project.projectNumber)
                                   : findByFileName(list->projects, project, comparison);
    return deliver(found, project, Status::notFound);
  });
}

short KV7_Read(KV7_PROJECT& project, KV7_SEQUENCE sequence, std::uint32_t) {
  return onLibrary([&]() -> Status {
    ProjectList* list = nullptr;
    if (Status status = KV7_GetProjectList(list); status != Status::ok) {
      return status;
    }
    const KV7_PROJECT* found = list->projects.empty() ? nullptr : next(list->projects, sequence);
    return deliver(found, project, Status::noMoreRecords);
  });
}

short KV7_Update(KV7_PROJECT& project) {
  return onLibrary([&] { return updateProject(project); });
}
