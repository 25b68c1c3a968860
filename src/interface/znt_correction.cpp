/*
 * Forwards the correction handle's calls to its implementation object; the correction data is
 * converted by copyIn and valueOf on its way, while the modification time is a plain double and
 * passes unchanged.
 */
#include <surveyjob/znt_correction.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_correction.h"

namespace ODM {

SDI::ZNTCorrectionDataC DbZNTCorrectionC::GetZNTCorrectionData() const {
  return copyIn<SDI::ZNTCorrectionDataC>(GetImpl()->getZNTCorrectionData());
}
void DbZNTCorrectionC::SetZNTCorrectionData(const SDI::ZNTCorrectionDataC& data) {
  GetImpl()->setZNTCorrectionData(valueOf(data));
}
double DbZNTCorrectionC::GetModificationTime() const { return GetImpl()->getModificationTime(); }
void DbZNTCorrectionC::SetModificationTime(double time) { GetImpl()->setModificationTime(time); }

SURVEYJOB_FAMILY(ZNTCorrection)

}  // namespace ODM
