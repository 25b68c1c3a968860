#include <surveyjob/code_descriptor.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_descriptor.h"

namespace ODM {

DbCodeDescriptorC* DbCodeDescriptorC::CreateCodeDescriptor(DbDatabaseC* database) {
  return create(database);
}
DbCodeDescriptorC* DbCodeDescriptorC::CreateCodeDescriptor(DbDatabaseC* database,
                                                           const DbCodeDescriptorC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(CodeDescriptor)
SURVEYJOB_FILTERS(CodeDescriptor)

}  // namespace ODM
