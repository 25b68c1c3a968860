#include <surveyjob/znt_instrument_setup.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_instrument_setup.h"

namespace ODM {

DbZNTInstrumentSetupC* DbZNTInstrumentSetupC::CreateZNTInstrumentSetup(DbDatabaseC* database) {
  return create(database);
}
DbZNTInstrumentSetupC* DbZNTInstrumentSetupC::CreateZNTInstrumentSetup(
    DbDatabaseC* database, const DbZNTInstrumentSetupC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(ZNTInstrumentSetup)

}  // namespace ODM
