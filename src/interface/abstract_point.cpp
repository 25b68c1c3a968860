#include <surveyjob/abstract_point.h>

#include "interface/templates.h"
#include "object_layer/survey/abstract_point.h"

namespace ODM {

DbAbstractPointC* DbAbstractPointC::CreateAbstractPoint(DbDatabaseC* database) {
  return create(database);
}
DbAbstractPointC* DbAbstractPointC::CreateAbstractPoint(DbDatabaseC* database,
                                                        const DbAbstractPointC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_OBJECT(AbstractPoint)

}  // namespace ODM
