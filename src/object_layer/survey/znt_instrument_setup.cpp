/*
 * Restores a setup from storage and lists the objects it refers to. The constructor fills the
 * fields directly and calls becomeStored last.
 */
#include "object_layer/survey/znt_instrument_setup.h"

namespace ODM {

ZNTInstrumentSetupC::ZNTInstrumentSetupC(const ObjectIdC& id, const ZNTSetupDataC& data,
                                         double modificationTime,
                                         const d_RefC<TechnicalPointC>& station,
                                         const d_RefC<TechnicalPointC>& sourceStation,
                                         const d_RefC<TechnicalPointC>& backSide,
                                         const d_RefC<InstrumentInfoC>& instrument)
    : data_(data),
      modificationTime_(modificationTime),
      station_(station),
      sourceStation_(sourceStation),
      backSide_(backSide),
      instrument_(instrument) {
  becomeStored(id);
}

void ZNTInstrumentSetupC::listParts(PartsC& parts) {
  // Names all four reference members; one added to the class must be added here as well.
  parts.add(station_, sourceStation_, backSide_, instrument_);
}

}  // namespace ODM
