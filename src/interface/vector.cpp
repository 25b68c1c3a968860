#include <surveyjob/vector.h>

#include "interface/templates.h"
#include "object_layer/survey/vector.h"

namespace ODM {

DbVectorC* DbVectorC::CreateVector(DbDatabaseC* database) { return create(database); }
DbVectorC* DbVectorC::CreateVector(DbDatabaseC* database, const DbVectorC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(Vector)

}  // namespace ODM
