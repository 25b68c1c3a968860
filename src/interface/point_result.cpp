#include <surveyjob/point_result.h>

#include "interface/templates.h"
#include "object_layer/survey/point_result.h"

namespace ODM {

DbPointResultC* DbPointResultC::CreatePointResult(DbDatabaseC* database) {
  return create(database);
}
DbPointResultC* DbPointResultC::CreatePointResult(DbDatabaseC* database,
                                                  const DbPointResultC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(PointResult)
SURVEYJOB_FILTERS(PointResult)
SURVEYJOB_SET(PointResult)

}  // namespace ODM
