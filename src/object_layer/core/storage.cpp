/*
 * Supplies defaults for storages without their own: find matches nothing, printDBG prints nothing.
 */
#include "object_layer/core/storage.h"

namespace ODM {

bool ExtentImplI::find(IteratorImplI*, const d_ObjectC*, const AnySortCriterionC*,
                       CompareTypeEnumT) {
  return false;
}

void ClassMapperI::printDBG(std::ostream&) {}

}  // namespace ODM
