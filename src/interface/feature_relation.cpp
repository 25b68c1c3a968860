#include <surveyjob/feature_relation.h>

#include "interface/templates.h"
#include "object_layer/catalogue/feature_relation.h"

namespace ODM {

DbFeatureRelationC* DbFeatureRelationC::CreateFeatureRelation(DbDatabaseC* database) {
  return create(database);
}
DbFeatureRelationC* DbFeatureRelationC::CreateFeatureRelation(DbDatabaseC* database,
                                                              const DbFeatureRelationC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(FeatureRelation)
SURVEYJOB_FILTERS(FeatureRelation)
SURVEYJOB_SET(FeatureRelation)

}  // namespace ODM
