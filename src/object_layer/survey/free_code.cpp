/*
 * Builds a free code from stored values and reaches its code instances through a set that is asked
 * for with this object and its type as owner.
 */
#include "object_layer/survey/free_code.h"

#include "object_layer/catalogue/code_instance.h"

namespace ODM {

FreeCodeC::FreeCodeC(const ObjectIdC& id, double timeStamp,
                     const d_RefC<ApplicationC>& creatorApplication)
    : timeStamp_(timeStamp), creatorApplication_(creatorApplication) {
  becomeStored(id);
}

const CodeInstanceSetC& FreeCodeC::getCodeInstanceSet() const {
  return codeInstances_.get(this, CodeInstanceTypes::OT_Free_Code);
}

void FreeCodeC::listParts(PartsC& parts) {
  parts.add(creatorApplication_);
}

}  // namespace ODM
