// Total station measurements as records.
#include "object_layer/survey/znt_measurement.h"

#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

// Links a ZNTMeasurementC with its record and, beyond the conversions, translates filters into
// what the library can select by. Five references tie a measurement to its application, setup,
// correction, calibration and resulting point.
struct Measurements {
  using Object = ZNTMeasurementC;
  using Structure = KV7_ZNT_MEASUREMENT;
  using Filter = KV7_ZNTMEASFILTER;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::ZntMeasurement;
  // The last order has two fields: the application decides first and the time only within the same
  // application. So application 2 at time 9.0 comes before application 3 at time 1.0.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::ZntMeasurementNumber),
      orderBy<&Structure::ReTPN>(KV7_KEYTYPE::ZntMeasurementPoint),
      orderBy<&Structure::ApplN, &Structure::Time>(KV7_KEYTYPE::ApplicationAndTime)};
  static constexpr DumpT dump = {">>>>>> STORED ZNT MEASUREMENTS >>>>>\n\n",
                                 "MeasrN | ApplN | ReTPN | CaliN | CorrN | InsSN | State | LKRMo | "
                                 "DisMo | EDMMo | MPuMo | Time \n",
                                 98};

  static void write(const Object& measurement, Structure& record) {
    // Keeps the lower eight bits, so 256 would become 0. The measurement status does not go
    // through it and is assigned in its own width.
    const auto byte = [](std::uint32_t value) { return static_cast<std::uint8_t>(value); };
    const ZNTMeasDataC& data = measurement.getZNTMeasData();
    record.ApplN = numberOf(measurement.getApplication());
    record.InsSN = numberOf(measurement.getZNTInstrumentSetup());
    record.CorrN = numberOf(measurement.getZNTCorrection());
    record.CaliN = numberOf(measurement.getZNTCalibration());
    record.ReTPN = numberOf(measurement.getResultTechPoint());
    record.State = data.getMeasurementStatus();
    record.Time = data.getTimeStamp();
    record.horizontalAngle = data.getHorizontalAngle();
    record.verticalAngle = data.getVerticalAngle();
    record.face = byte(data.getFaceKind());
    record.slopeDistance = data.getSlopeDistance();
    record.slopeDistanceSource = byte(data.getSlopeDistanceSource());
    record.horizontalDistance = data.getHorizontalDistance();
    record.horizontalDistanceSource = byte(data.getHorizontalDistanceSource());
    record.heightDifference = data.getHeightDiff();
    record.reflectorHeight = data.getReflectorHeight();
    record.reflectorHeightSource = byte(data.getReflectorHeightSource());
    record.reflectorConstant = data.getReflectorConstant();
    record.offsetUp = data.getOffsetUp();
    record.offsetRight = data.getOffsetRight();
    record.offsetLength = data.getOffsetLength();
    record.offsetSource = byte(data.getOffsetSource());
    record.inclinationLength = data.getInclinationLength();
    record.inclinationCross = data.getInclinationCross();
    record.absoluteDistanceAccuracy = data.getAbsDistanceAccuracy();
    record.relativeDistanceAccuracy = data.getRelDistanceAccuracy();
    record.targetPositionAccuracy = data.getTargetCenteringPositionAccuracy();
    record.targetHeightAccuracy = data.getTargetCenteringHeightAccuracy();
    record.reflectorKind = byte(data.getReflectorKind());
    putText(record.reflectorName, data.getReflectorName().wcstr());
    record.MPuMo = byte(measurement.getMeasurementPurpose());
    record.edmKind = byte(data.getEDMKind());
    record.edmMode = byte(data.getEDMMode());
    record.lkrMode = byte(data.getLKRMode());
  }

  // The result is kept apart from the plain fields of write(). Its size and its bytes are set by
  // one call, as read() needs both to get it back.
  static void writeParts(const Object& measurement, Structure& record) {
    putResult(record.blobSize, record.blob, measurement.peekMeasurementResult());
  }

  // The object knows nothing of these two fields: write() does not set them and read() does not
  // pass them on. They are taken over from the stored record, or else they would be lost when it
  // is written anew.
  static void keep(const Structure& stored, Structure& record) {
    record.spareNumber = stored.spareNumber;
    record.spareValue = stored.spareValue;
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // The order is far from that of write(): the name comes first, then the measured values, then
    // the accuracies, and the one-byte kinds, sources and modes at the end with status and face.
    // Check each new value against the constructor, since neighbours of one type can be swapped
    // unnoticed.
    const ZNTMeasDataC data(
        getText<16>(record.reflectorName).wcstr(), record.Time, record.horizontalAngle,
        record.verticalAngle, record.slopeDistance, record.horizontalDistance,
        record.heightDifference, record.reflectorHeight, record.offsetUp, record.offsetRight,
        record.offsetLength, record.inclinationLength, record.inclinationCross,
        record.reflectorConstant, record.absoluteDistanceAccuracy, record.relativeDistanceAccuracy,
        record.targetPositionAccuracy, record.targetHeightAccuracy, record.reflectorHeightSource,
        record.slopeDistanceSource, record.horizontalDistanceSource, record.offsetSource,
        record.edmKind, record.reflectorKind, record.edmMode, record.lkrMode, record.State,
        record.face);
    // The five references have types of their own, so the compiler can tell them apart here,
    // unlike the numbers in the record.
    return std::make_unique<Object>(id, referenceTo<TechnicalPointC>(id, record.ReTPN),
                                    referenceTo<ZNTInstrumentSetupC>(id, record.InsSN),
                                    referenceTo<ZNTCalibrationC>(id, record.CaliN),
                                    referenceTo<ApplicationC>(id, record.ApplN),
                                    referenceTo<ZNTCorrectionC>(id, record.CorrN), data,
                                    record.MPuMo, getResult(id, record.blobSize, record.blob));
  }

  static void selectStatus(const ZNTMeasStatusFilterC& filter, SelectionC& selection) {
    // Bits 1, 2 and 5 to 14 are set in this mask; bits 0, 3, 4 and those from 15 upwards are not.
    // Both calls below use the same mask.
    constexpr std::uint32_t known = 0x7FE6;
    // A reference into the selection, not a copy. The positive and the negative mask fill separate
    // fields of the same library filter, so one does not overwrite the other.
    auto& own = selection.inLibrary<Filter>();
    selectBits(filter.getPositiveMask(), known, true, own.positiveMode, own.positiveMask);
    selectBits(filter.getNegativeMask(), known, false, own.negativeMode, own.negativeMask);
  }
  // Compares the same field that the order by point is built on.
  static void selectPoint(const ZNTMeasTechPointFilterC& filter, SelectionC& selection) {
    selection.equalIfStored<&Structure::ReTPN>(filter.getTechPointRef());
  }
  // Each function offered here takes another type of filter: status, point or parent, the last one
  // comparing the application number. A further type of filter needs a function of its own in this
  // list.
  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectStatus, selectPoint,
                      selectNaming<&Structure::ApplN, ZNTMeasParentFilterC>);
  }

  // The values have to follow the format and the heading in dump: after the status come lkrMode,
  // edmKind, edmMode and the purpose. These are small integers alike, so a wrong order would print
  // without complaint.
  static std::string describe(const Structure& record) {
    return format(
        "  %3u  |  %3u  |  %3u  |  %3u  |  %3u  |  %3u  |  %4u |  %4u |  %4u |  %4u |  %4u | "
        "%4.4f \n",
        record.MeasrN, record.ApplN, record.ReTPN, record.CaliN, record.CorrN, record.InsSN,
        record.State, record.lkrMode, record.edmKind, record.edmMode, record.MPuMo, record.Time);
  }
};

}  // namespace

extern constinit const StoredClassT storedZNTMeasurement = storedClass<Measurements>();

}  // namespace ODM
