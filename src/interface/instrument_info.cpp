#include <surveyjob/instrument_info.h>

#include "interface/templates.h"
#include "object_layer/survey/instrument_info.h"

namespace ODM {

DbInstrumentInfoC* DbInstrumentInfoC::CreateInstrumentInfo(DbDatabaseC* database) {
  return create(database);
}
DbInstrumentInfoC* DbInstrumentInfoC::CreateInstrumentInfo(DbDatabaseC* database,
                                                           const DbInstrumentInfoC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(InstrumentInfo)

}  // namespace ODM
