#include <surveyjob/transformation.h>

#include "interface/templates.h"
#include "object_layer/catalogue/transformation.h"

namespace ODM {

DbTransformationC* DbTransformationC::CreateTransformation(DbDatabaseC* database) {
  return create(database);
}
DbTransformationC* DbTransformationC::CreateTransformation(DbDatabaseC* database,
                                                           const DbTransformationC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(Transformation)
SURVEYJOB_FILTERS(Transformation)

}  // namespace ODM
