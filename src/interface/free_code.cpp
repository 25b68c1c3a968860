#include <surveyjob/application.h>
#include <surveyjob/code_instance.h>
#include <surveyjob/free_code.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/survey/free_code.h"

namespace ODM {

double DbFreeCodeC::GetTimeStamp() const { return GetImpl()->getTimeStamp(); }
void DbFreeCodeC::SetTimeStamp(double time) { GetImpl()->setTimeStamp(time); }
DbApplicationRefC DbFreeCodeC::GetCreatorApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getCreatorApplication());
}
void DbFreeCodeC::SetCreatorApplication(const DbApplicationRefC& application) {
  GetImpl()->setCreatorApplication(valueOf(application));
}
const DbCodeInstanceSetC* DbFreeCodeC::GetCodeInstanceSet() const {
  return ownHandle<DbCodeInstanceSetC>(&GetImpl()->getCodeInstanceSet());
}

SURVEYJOB_FAMILY(FreeCode)
SURVEYJOB_FILTERS(FreeCode)
SURVEYJOB_KIND(FreeCodeApplicationFilter)

}  // namespace ODM
