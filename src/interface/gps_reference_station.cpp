#include <surveyjob/gps_reference_station.h>

#include "interface/templates.h"
#include "object_layer/survey/gps_reference_station.h"

namespace ODM {

DbGpsReferenceStationC* DbGpsReferenceStationC::CreateGpsReferenceStation(DbDatabaseC* database) {
  return create(database);
}
DbGpsReferenceStationC* DbGpsReferenceStationC::CreateGpsReferenceStation(
    DbDatabaseC* database, const DbGpsReferenceStationC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(GpsReferenceStation)

}  // namespace ODM
