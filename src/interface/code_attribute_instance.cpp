#include <surveyjob/code_attribute_instance.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_attribute_instance.h"

namespace ODM {

DbCodeAttributeInstanceC* DbCodeAttributeInstanceC::CreateCodeAttributeInstance(
    DbDatabaseC* database) {
  return create(database);
}
DbCodeAttributeInstanceC* DbCodeAttributeInstanceC::CreateCodeAttributeInstance(
    DbDatabaseC* database, const DbCodeAttributeInstanceC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(CodeAttributeInstance)
SURVEYJOB_FILTERS(CodeAttributeInstance)
SURVEYJOB_SET(CodeAttributeInstance)

}  // namespace ODM
