#include <surveyjob/control_point_pair.h>

#include "interface/templates.h"
#include "object_layer/catalogue/control_point_pair.h"

namespace ODM {

DbControlPointPairC* DbControlPointPairC::CreateControlPointPair(DbDatabaseC* database) {
  return create(database);
}
DbControlPointPairC* DbControlPointPairC::CreateControlPointPair(
    DbDatabaseC* database, const DbControlPointPairC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(ControlPointPair)
SURVEYJOB_FILTERS(ControlPointPair)
SURVEYJOB_SET(ControlPointPair)

}  // namespace ODM
