#include <surveyjob/feature_result.h>

#include "interface/templates.h"
#include "object_layer/catalogue/feature_result.h"

namespace ODM {

DbFeatureResultC* DbFeatureResultC::CreateFeatureResult(DbDatabaseC* database) {
  return create(database);
}
DbFeatureResultC* DbFeatureResultC::CreateFeatureResult(DbDatabaseC* database,
                                                        const DbFeatureResultC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(FeatureResult)
SURVEYJOB_FILTERS(FeatureResult)
SURVEYJOB_SET(FeatureResult)

}  // namespace ODM
