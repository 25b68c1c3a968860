#include <surveyjob/code_attribute_descriptor.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_attribute_descriptor.h"

namespace ODM {

DbCodeAttributeDescriptorC* DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(
    DbDatabaseC* database) {
  return create(database);
}
DbCodeAttributeDescriptorC* DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(
    DbDatabaseC* database, const DbCodeAttributeDescriptorC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(CodeAttributeDescriptor)
SURVEYJOB_FILTERS(CodeAttributeDescriptor)
SURVEYJOB_SET(CodeAttributeDescriptor)

}  // namespace ODM
