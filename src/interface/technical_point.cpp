#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/survey/technical_point.h"

namespace ODM {

DbTechnicalPointC* DbTechnicalPointC::CreateTechnicalPoint(DbDatabaseC* database) {
  return create(database);
}
DbTechnicalPointC* DbTechnicalPointC::CreateTechnicalPoint(DbDatabaseC* database,
                                                           const DbTechnicalPointC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(TechnicalPoint)
SURVEYJOB_FILTERS(TechnicalPoint)

}  // namespace ODM
