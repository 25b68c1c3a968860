#include <surveyjob/job.h>

#include "interface/templates.h"
#include "object_layer/catalogue/job.h"

namespace ODM {

// No transaction ever holds a job that is made: it goes with its handle.
DbJobC* DbJobC::CreateJob(DbDatabaseC* database) {
  DbJobC* const job = create(database);
  job->SetImplObject(job->GetImpl());
  return job;
}
DbJobC* DbJobC::CreateJob(DbDatabaseC* database, const DbJobC* prototype) {
  DbJobC* const job = create(database, prototype);
  job->SetImplObject(job->GetImpl());
  return job;
}

SURVEYJOB_OBJECT(Job)

}  // namespace ODM
