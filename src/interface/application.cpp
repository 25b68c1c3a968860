#include <surveyjob/application.h>

#include "interface/templates.h"
#include "object_layer/survey/application.h"

namespace ODM {

DbApplicationC* DbApplicationC::CreateApplication(DbDatabaseC* database) { return create(database); }
DbApplicationC* DbApplicationC::CreateApplication(DbDatabaseC* database, const DbApplicationC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(Application)
SURVEYJOB_FILTERS(Application)

}  // namespace ODM
