#include <surveyjob/code_group.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_group.h"

namespace ODM {

DbCodeGroupC* DbCodeGroupC::CreateCodeGroup(DbDatabaseC* database) { return create(database); }
DbCodeGroupC* DbCodeGroupC::CreateCodeGroup(DbDatabaseC* database, const DbCodeGroupC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(CodeGroup)

}  // namespace ODM
