#include <surveyjob/code_instance.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_instance.h"

namespace ODM {

DbCodeInstanceC* DbCodeInstanceC::CreateCodeInstance(DbDatabaseC* database) {
  return create(database);
}
DbCodeInstanceC* DbCodeInstanceC::CreateCodeInstance(DbDatabaseC* database,
                                                     const DbCodeInstanceC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(CodeInstance)
SURVEYJOB_FILTERS(CodeInstance)
SURVEYJOB_SET(CodeInstance)

}  // namespace ODM
