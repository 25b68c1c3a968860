#include <surveyjob/ellipsoid.h>

#include "interface/templates.h"
#include "object_layer/catalogue/ellipsoid.h"

namespace ODM {

DbEllipsoidC* DbEllipsoidC::CreateEllipsoid(DbDatabaseC* database) { return create(database); }
DbEllipsoidC* DbEllipsoidC::CreateEllipsoid(DbDatabaseC* database, const DbEllipsoidC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(Ellipsoid)

}  // namespace ODM
