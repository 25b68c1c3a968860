/*
 * Restores a correction: the fields are filled first, then becomeStored receives the id.
 */
#include "object_layer/survey/znt_correction.h"

namespace ODM {

ZNTCorrectionC::ZNTCorrectionC(const ObjectIdC& id, const ZNTCorrectionDataC& data,
                               double modificationTime)
    : data_(data), modificationTime_(modificationTime) {
  becomeStored(id);
}

}  // namespace ODM
