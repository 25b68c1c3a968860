/*
 * Forwards instrument data and the instrument group between the public handle and its
 * implementation object. The data structure is converted in both directions, while the group is an
 * enumeration that passes through unchanged.
 */
#include <surveyjob/instrument_info.h>

#include "interface/templates.h"
#include "object_layer/survey/instrument_info.h"

namespace ODM {

SDI::InstrumentInfoDataC DbInstrumentInfoC::GetInstrumentInfoData() const {
  return copyIn<SDI::InstrumentInfoDataC>(GetImpl()->getInstrumentInfoData());
}
void DbInstrumentInfoC::SetInstrumentInfoData(const SDI::InstrumentInfoDataC& data) {
  GetImpl()->setInstrumentInfoData(valueOf(data));
}
SDI::PositionC::InstrumentGroupKindT DbInstrumentInfoC::GetInstrumentGroup() const {
  return GetImpl()->getInstrumentGroup();
}
void DbInstrumentInfoC::SetInstrumentGroup(SDI::PositionC::InstrumentGroupKindT group) {
  GetImpl()->setInstrumentGroup(group);
}

SURVEYJOB_FAMILY(InstrumentInfo)

}  // namespace ODM
