// The library has one place in its list of projects, from which a program may be reading on with
// storage.h. While objects look for theirs, it may move.
#pragma once

#include <string>

#include "storage_library/jobs/library.h"

namespace ODM {

/// When it goes, the place in the work directory's list is again the one that it has found.
class ProjectScope {
public:
  ProjectScope()
      : place_(surveyjob::storage::library()
                   .currentProjects[surveyjob::storage::library().workDirectory]),
        former_(place_) {}
  ~ProjectScope() { place_.swap(former_); }
  ProjectScope(const ProjectScope&) = delete;
  ProjectScope& operator=(const ProjectScope&) = delete;

private:
  std::string& place_;
  std::string former_;
};

}  // namespace ODM
