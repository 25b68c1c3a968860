// The job itself: the one object in which a job database keeps its name, its people, its settings
// and its times.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbJobC : public ObjectHandleC<JobFamily>, public JobTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbJobC() override;
  static DbJobC* CreateJob(DbDatabaseC* database);
  static DbJobC* CreateJob(DbDatabaseC* database, const DbJobC* prototype);
};

class DbJobRefC : public ReferenceHandleC<JobFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbJobRefC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
