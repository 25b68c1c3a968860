#include <surveyjob/job.h>

#include "interface/templates.h"
#include "object_layer/catalogue/job.h"

namespace ODM {

DbJobC* DbJobC::CreateJob(DbDatabaseC* database) { return create(database); }
DbJobC* DbJobC::CreateJob(DbDatabaseC* database, const DbJobC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_OBJECT(Job)

}  // namespace ODM
