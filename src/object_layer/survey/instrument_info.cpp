/*
 * Builds the entry of an instrument from stored values and declares it stored.
 */
#include "object_layer/survey/instrument_info.h"

namespace ODM {

InstrumentInfoC::InstrumentInfoC(const ObjectIdC& id, const InstrumentInfoDataC& data,
                                 InstrumentGroupKindT group)
    : data_(data), group_(group) {
  becomeStored(id);
}

}  // namespace ODM
