#include <surveyjob/znt_correction.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_correction.h"

namespace ODM {

DbZNTCorrectionC* DbZNTCorrectionC::CreateZNTCorrection(DbDatabaseC* database) {
  return create(database);
}
DbZNTCorrectionC* DbZNTCorrectionC::CreateZNTCorrection(DbDatabaseC* database,
                                                        const DbZNTCorrectionC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(ZNTCorrection)

}  // namespace ODM
