// Finding and reading the projects of the work directory.
#include <algorithm>
#include <cstring>

#include "storage_library/jobs/library.h"

using namespace surveyjob::storage;

namespace {

using Projects = std::vector<KV7_PROJECT>;

// The first match in list order wins, and null means none. The pointer leads into the list itself,
// so it holds only as long as the list is not changed.
const KV7_PROJECT* findByNumber(const Projects& projects, std::uint16_t number) {
  const auto found = std::ranges::find(projects, number, &KV7_PROJECT::projectNumber);
  return found == projects.end() ? nullptr : &*found;
}

/// Greater and smaller names are taken as the list has them: the first one that qualifies.
const KV7_PROJECT* findByFileName(const Projects& projects, const KV7_PROJECT& wanted,
                                  KV7_COMPTYPE comparison) {
  using enum KV7_COMPTYPE;
  // Positive when the project's name is greater than the wanted one. The field's size bounds the
  // comparison, so a name that fills it without a NUL is not read past its end.
  const auto difference = [&](const KV7_PROJECT& project) {
    return std::strncmp(project.name, wanted.name, sizeof project.name);
  };
  const auto first = [&](auto&& qualifies) {
    const auto found = std::ranges::find_if(
        projects, [&](const KV7_PROJECT& project) { return qualifies(difference(project)); });
    return found == projects.end() ? nullptr : &*found;
  };
  const KV7_PROJECT* found = nullptr;
  // An exact match goes first, so that an earlier smaller or greater name can't hide it. With A,
  // C, E in the list, LessOrEqual C gives C, but Less than D gives A, not its neighbour C.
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

// Without a project neither the caller's record nor the current project changes. With one, it
// becomes the current project from which the next KV7_Read goes on.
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
  // The first name that is not smaller. If B was current and is gone from A, B, C, this is C: Next
  // then gives C itself, not the one after it, and Previous gives A.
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
      // Other sequences read the current project again, and find nothing once it is gone.
      return isThere ? &*place : nullptr;
  }
}

}  // namespace

// The record is both question and answer: its number or name is looked up, then the find
// overwrites it. The comparison counts for file names only.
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
    // First and Last take the ends of the list without a check, so an empty list must not get
    // there.
    const KV7_PROJECT* found = list->projects.empty() ? nullptr : next(list->projects, sequence);
    return deliver(found, project, Status::noMoreRecords);
  });
}
