#include "object_layer/survey/znt_instrument_setup.h"

namespace ODM {

ZNTInstrumentSetupC::ZNTInstrumentSetupC(ObjectIdC const& id, ZNTSetupDataC const& data,
                                         double modificationTime,
                                         d_RefC<TechnicalPointC> const& station,
                                         d_RefC<TechnicalPointC> const& sourceStation,
                                         d_RefC<TechnicalPointC> const& backSide,
                                         d_RefC<InstrumentInfoC> const& instrument)
    : data_(data),
      modificationTime_(modificationTime),
      station_(station),
      sourceStation_(sourceStation),
      backSide_(backSide),
      instrument_(instrument) {
  becomeStored(id);
}

ZNTInstrumentSetupC::~ZNTInstrumentSetupC() = default;

void ZNTInstrumentSetupC::listParts(PartsC& parts) {
  parts.add(station_, sourceStation_, backSide_, instrument_);
}

}  // namespace ODM
