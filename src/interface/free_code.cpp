#include <surveyjob/free_code.h>

#include "interface/templates.h"
#include "object_layer/survey/free_code.h"

namespace ODM {

DbFreeCodeC* DbFreeCodeC::CreateFreeCode(DbDatabaseC* database) { return create(database); }
DbFreeCodeC* DbFreeCodeC::CreateFreeCode(DbDatabaseC* database, const DbFreeCodeC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(FreeCode)
SURVEYJOB_FILTERS(FreeCode)

}  // namespace ODM
