// Instruments as records.
#include "object_layer/survey/instrument_info.h"

#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

struct Instruments {
  using Object = InstrumentInfoC;
  using Structure = KV7_INSTRUMENT_INFO;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::InstrumentInfo;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::InstrumentInfoNumber)};
  static constexpr DumpT dump = {">>>>>> STORED INSTRUMENT INFOS >>>>>\n\n",
                                 "InfNum | InsGr | InstId | InstTy | SysV | AngAccu \n", 50};

  static void write(const Object& instrument, Structure& record) {
    const InstrumentInfoDataC& data = instrument.getInstrumentInfoData();
    record.status = data.getInstrumentInfoStatus();
    record.InsGr = static_cast<std::uint8_t>(instrument.getInstrumentGroup());
    putText(record.InstId, data.getInstrumentName().wcstr());
    putBytes(record.InstTy, data.getInstrumentType());
    putBytes(record.family, data.getInstrumentFamily());
    putBytes(record.serialNumber, data.getInstrumentSerialNum());
    putBytes(record.edmSerialNumber, data.getEDMSerialNum());
    record.firmwareVersion = data.getInstrumentFwVersion();
    record.AngAccu = data.getAngleAccuracy();
    record.edmFirmwareVersion = data.getEDMFwVersion();
    record.lkrFirmwareVersion = data.getLKRFwVersion();
    record.targetSearchFirmwareVersion = data.getTargetSearchFwVersion();
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    const InstrumentInfoDataC data(
        getText<16>(record.InstId).wcstr(), record.status, getBytes(record.InstTy),
        getBytes(record.family), getBytes(record.serialNumber), getBytes(record.edmSerialNumber),
        record.AngAccu, record.firmwareVersion, record.edmFirmwareVersion,
        record.lkrFirmwareVersion, record.targetSearchFirmwareVersion);
    return std::make_unique<Object>(id, data, record.InsGr);
  }

  static std::string describe(const Structure& record) {
    return format("  %3u  |  %2u   | %6s | %6s |  %2u  | %4.4f  \n", record.InfNum, record.InsGr,
                  record.InstId, record.InstTy, record.firmwareVersion, record.AngAccu);
  }
};

}  // namespace

extern constinit const StoredClassT storedInstrumentInfo = storedClass<Instruments>();

}  // namespace ODM
