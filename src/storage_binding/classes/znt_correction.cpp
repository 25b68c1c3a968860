// Corrections of total station measurements as records.
#include "object_layer/survey/znt_correction.h"

#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// Links a ZNTCorrectionC with its record. It refers to no other object, so the id goes to the
// constructor alone and no numbers have to be turned into references.
struct Corrections {
  using Object = ZNTCorrectionC;
  using Structure = KV7_ZNT_CORRECTION;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::ZntCorrection;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::ZntCorrectionNumber)};
  static constexpr DumpT dump = {">>>>>> STORED ZNT CORRECTIONS >>>>>\n\n",
                                 "SetNum | RefRadius | DryTemp   | AtmosPPM  | CreaTime \n", 54};

  static void write(const Object& correction, Structure& record) {
    const ZNTCorrectionDataC& data = correction.getZNTCorrectionData();
    // Only the lower 16 bits of the flags are kept: 0x10001 would be stored as 1.
    record.flags = static_cast<std::uint16_t>(data.getCorrectionFlag());
    record.CreaTime = data.getCreationTime();
    // This time belongs to the correction itself, not to its data, and so read() passes it
    // separately from the creation time.
    record.modificationTime = correction.getModificationTime();
    record.RefRadius = data.getReferenceRadius();
    record.centralMeridianOffset = data.getOffsetCentralMeridian();
    record.centralMeridianScale = data.getScaleFactorCentralMeridian();
    record.DryTemp = data.getDryTemp();
    record.wetTemperature = data.getWetTemp();
    record.pressure = data.getPressure();
    record.refractionCoefficient = data.getRefractionCoefficient();
    record.AtmosPPM = data.getAtmoshericPPM();
    record.projectionPPM = data.getProjectionPPM();
    record.heightReductionPPM = data.getHeightReductionPPM();
    record.individualPPM = data.getIndividualPPM();
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // The flags come last here, though write() sets them first; the other values follow the order
    // of write(). As they go by position, a new value needs the same place here as in the
    // constructor.
    const ZNTCorrectionDataC data(
        record.CreaTime, record.RefRadius, record.centralMeridianOffset,
        record.centralMeridianScale, record.DryTemp, record.wetTemperature, record.pressure,
        record.refractionCoefficient, record.AtmosPPM, record.projectionPPM,
        record.heightReductionPPM, record.individualPPM, record.flags);
    return std::make_unique<Object>(id, data, record.modificationTime);
  }

  static std::string describe(const Structure& record) {
    return format("  %3u  | %4.4f | %4.4f | %4.4f | %4.4f \n", record.SetNum, record.RefRadius,
                  record.DryTemp, record.AtmosPPM, record.CreaTime);
  }
};

}  // namespace

// With constinit the build fails unless the value can be worked out at compile time, so globals of
// other files may use it during their own initialisation.
extern constinit const StoredClassT storedZNTCorrection = storedClass<Corrections>();

}  // namespace ODM
