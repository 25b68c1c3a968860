#include <surveyjob/locg_model.h>

#include "interface/templates.h"
#include "object_layer/catalogue/locg_model.h"

namespace ODM {

DbLOCGModelC* DbLOCGModelC::CreateLOCGModel(DbDatabaseC* database) { return create(database); }
DbLOCGModelC* DbLOCGModelC::CreateLOCGModel(DbDatabaseC* database, const DbLOCGModelC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(LOCGModel)

}  // namespace ODM
