#include <surveyjob/znt_calibration.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_calibration.h"

namespace ODM {

DbZNTCalibrationC* DbZNTCalibrationC::CreateZNTCalibration(DbDatabaseC* database) {
  return create(database);
}
DbZNTCalibrationC* DbZNTCalibrationC::CreateZNTCalibration(DbDatabaseC* database,
                                                           const DbZNTCalibrationC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(ZNTCalibration)

}  // namespace ODM
