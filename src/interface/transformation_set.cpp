#include <surveyjob/transformation_set.h>

#include "interface/templates.h"
#include "object_layer/catalogue/transformation_set.h"

namespace ODM {

DbTransformationSetC* DbTransformationSetC::CreateTransformationSet(DbDatabaseC* database) {
  return create(database);
}
DbTransformationSetC* DbTransformationSetC::CreateTransformationSet(
    DbDatabaseC* database, const DbTransformationSetC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(TransformationSet)

}  // namespace ODM
