// Calibrations of total stations as records.
#include "object_layer/survey/znt_calibration.h"

#include "object_layer/survey/instrument_info.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// Links a ZNTCalibrationC with its record. No field serves as a name, so there is neither a nameOf
// nor a makeWay(), and the number gives the only order.
struct Calibrations {
  using Object = ZNTCalibrationC;
  using Structure = KV7_ZNT_CALIBRATION;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::ZntCalibration;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::ZntCalibrationNumber)};
  static constexpr DumpT dump = {">>>>>> STORED ZNT CALIBRATIONS >>>>>\n\n",
                                 "CalNum | InfNum | VtIdxErr  | TiltAxErr | CreaTime \n", 51};

  static void write(const Object& calibration, Structure& record) {
    // The errors and the creation time come from the data object, while the instrument is a
    // reference held by the calibration itself. read() keeps the same division.
    const ZNTCalibrationDataC& data = calibration.getZNTCalibrationData();
    record.InfNum = numberOf(calibration.getInstrumentInfo());
    record.CreaTime = data.getCreationTime();
    record.compensatorLongitudinalIndexError = data.getCompensatorLongitudinalIndexError();
    record.compensatorTransversalIndexError = data.getCompensatorTransversalIndexError();
    record.VtIdxErr = data.getVerticalIndexError();
    record.hzCollimationError = data.getHzCollimationError();
    record.TiltAxErr = data.getTiltingAxisError();
    record.horizontalLKRError = data.getHorizontalLKRError();
    record.verticalLKRError = data.getVerticalLKRError();
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // The arguments go by position, in the order in which write() fills the fields. Two errors
    // that change places here would still compile.
    const ZNTCalibrationDataC data(record.CreaTime, record.compensatorLongitudinalIndexError,
                                   record.compensatorTransversalIndexError, record.VtIdxErr,
                                   record.hzCollimationError, record.TiltAxErr,
                                   record.horizontalLKRError, record.verticalLKRError);
    return std::make_unique<Object>(id, data, referenceTo<InstrumentInfoC>(id, record.InfNum));
  }

  // Shows three of the values, with four decimals: an index error of 0.00004 appears as 0.0000,
  // though the record holds it in full.
  static std::string describe(const Structure& record) {
    return format("  %3u  |  %3u   | %4.4f | %4.4f | %4.4f \n", record.CalNum, record.InfNum,
                  record.VtIdxErr, record.TiltAxErr, record.CreaTime);
  }
};

}  // namespace

// A const at namespace scope is private to its file by default; extern gives it external linkage.
extern constinit const StoredClassT storedZNTCalibration = storedClass<Calibrations>();

}  // namespace ODM
