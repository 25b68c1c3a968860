#include <surveyjob/feature.h>

#include "interface/templates.h"
#include "object_layer/catalogue/feature.h"

namespace ODM {

DbFeatureC* DbFeatureC::CreateFeature(DbDatabaseC* database) { return create(database); }
DbFeatureC* DbFeatureC::CreateFeature(DbDatabaseC* database, const DbFeatureC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(Feature)
SURVEYJOB_FILTERS(Feature)

}  // namespace ODM
