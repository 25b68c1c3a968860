#include <surveyjob/road.h>

#include "interface/templates.h"
#include "object_layer/catalogue/road.h"

namespace ODM {

DbRoadStationingC* DbRoadStationingC::CreateRoadStationing(DbDatabaseC* database) {
  return create(database);
}
DbRoadStationingC* DbRoadStationingC::CreateRoadStationing(DbDatabaseC* database,
                                                           const DbRoadStationingC* prototype) {
  return create(database, prototype);
}

DbRoadStationEquationC* DbRoadStationEquationC::CreateRoadStationEquation(DbDatabaseC* database) {
  return create(database);
}
DbRoadStationEquationC* DbRoadStationEquationC::CreateRoadStationEquation(
    DbDatabaseC* database, const DbRoadStationEquationC* prototype) {
  return create(database, prototype);
}

DbRoadSuperElevationC* DbRoadSuperElevationC::CreateRoadSuperElevation(DbDatabaseC* database) {
  return create(database);
}
DbRoadSuperElevationC* DbRoadSuperElevationC::CreateRoadSuperElevation(
    DbDatabaseC* database, const DbRoadSuperElevationC* prototype) {
  return create(database, prototype);
}

DbRoadPathStationC* DbRoadPathStationC::CreateRoadPathStation(DbDatabaseC* database) {
  return create(database);
}
DbRoadPathStationC* DbRoadPathStationC::CreateRoadPathStation(DbDatabaseC* database,
                                                              const DbRoadPathStationC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(RoadStationing)
SURVEYJOB_FAMILY(RoadStationEquation)
SURVEYJOB_FAMILY(RoadSuperElevation)
SURVEYJOB_FAMILY(RoadPathStation)

}  // namespace ODM
