#include <surveyjob/geoid_model.h>

#include "interface/templates.h"
#include "object_layer/catalogue/geoid_model.h"

namespace ODM {

DbGeoidModelC* DbGeoidModelC::CreateGeoidModel(DbDatabaseC* database) { return create(database); }
DbGeoidModelC* DbGeoidModelC::CreateGeoidModel(DbDatabaseC* database,
                                               const DbGeoidModelC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(GeoidModel)

}  // namespace ODM
