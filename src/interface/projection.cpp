#include <surveyjob/projection.h>

#include "interface/templates.h"
#include "object_layer/catalogue/projection.h"

namespace ODM {

DbProjectionC* DbProjectionC::CreateProjection(DbDatabaseC* database) { return create(database); }
DbProjectionC* DbProjectionC::CreateProjection(DbDatabaseC* database,
                                               const DbProjectionC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(Projection)
SURVEYJOB_FILTERS(Projection)

}  // namespace ODM
