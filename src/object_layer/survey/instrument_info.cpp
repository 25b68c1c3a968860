#include "object_layer/survey/instrument_info.h"

namespace ODM {

InstrumentInfoC::InstrumentInfoC(ObjectIdC const& id, InstrumentInfoDataC const& data,
                                 InstrumentGroupKindT group)
    : data_(data), group_(group) {
  becomeStored(id);
}

InstrumentInfoC::~InstrumentInfoC() = default;

}  // namespace ODM
