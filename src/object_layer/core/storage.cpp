#include "object_layer/core/storage.h"

namespace ODM {

bool ExtentImplI::find(IteratorImplI*, d_ObjectC const*, AnySortCriterionC const*,
                       CompareTypeEnumT) {
  return false;
}

void ClassMapperI::printDBG(std::ostream&) {}

}  // namespace ODM
