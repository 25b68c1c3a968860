// The place where a program installs its callbacks for satellite measurements.
#include <surveyjob/values.h>

namespace SDI {

VyxMdbInterface* VyxMdbInterface::getVyxMdbInterface() {
  static constinit VyxMdbInterface theOne;
  return &theOne;
}

int readPointRecFromMDB(GPSMeasDataImplC*, VyxMdbInterface::SDI_ADDITIONAL_POINTDATA&) {
  return 1;
}

}  // namespace SDI
