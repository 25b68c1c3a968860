#include <surveyjob/znt_measurement.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

DbZNTMeasurementC* DbZNTMeasurementC::CreateZNTMeasurement(DbDatabaseC* database) {
  return create(database);
}
DbZNTMeasurementC* DbZNTMeasurementC::CreateZNTMeasurement(DbDatabaseC* database,
                                                           const DbZNTMeasurementC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(ZNTMeasurement)
SURVEYJOB_FILTERS(ZNTMeasurement)
SURVEYJOB_SET(ZNTMeasurement)

}  // namespace ODM
