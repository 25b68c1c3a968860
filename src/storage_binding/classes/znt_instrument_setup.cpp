// Set-ups of total stations as records.
#include "object_layer/survey/znt_instrument_setup.h"

#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// Links a ZNTInstrumentSetupC with its record. The setup holds references to one instrument and
// three technical points; the remaining values, except for the modification time, sit in its
// ZNTSetupDataC.
struct InstrumentSetups {
  using Object = ZNTInstrumentSetupC;
  using Structure = KV7_INSTRUMENT_SETUP;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::InstrumentSetup;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::InstrumentSetupNumber)};
  static constexpr DumpT dump = {
      ">>>>>> STORED INSTRUMENT SETUPS >>>>>\n\n",
      "SetNum | InfNum | TPnNum | ISSt | CreaTime  | OrientCor | OrCoS \n", 64};

  static void write(const Object& setup, Structure& record) {
    const ZNTSetupDataC& data = setup.getZNTSetupData();
    // Three of these four numbers stand for technical points: the station, the source station and
    // the back side. Their fields are alike, so a mix-up would only show in the objects that
    // read() makes.
    record.InfNum = numberOf(setup.getInstrumentInfo());
    record.TPnNum = numberOf(setup.getStationTechPoint());
    record.sourceStation = numberOf(setup.getSourceStationTechPoint());
    record.backSidePoint = numberOf(setup.getBackSideTechPoint());
    record.method = data.getSetupMethod();
    record.ISSt = static_cast<std::uint8_t>(data.getSetupStatus());
    record.CreaTime = data.getCreationTime();
    record.modificationTime = setup.getModificationTime();
    record.OrientCor = data.getHorizOrientationCorrection();
    // A source is stored beside the orientation correction, the azimuth correction and the
    // instrument height, telling where each came from. It is cut to one byte, as is the setup
    // status.
    record.OrCoS = static_cast<std::uint8_t>(data.getHorizOrientationCorrSource());
    record.deltaAzimuthCorrection = data.getDeltaAzimuthCorrection();
    record.deltaAzimuthSource = static_cast<std::uint8_t>(data.getDeltaAzimuthCorrSource());
    record.deltaAngleRightCorrection = data.getDeltaAngleRightCorrection();
    record.orientationDeviation = data.getStdDevOrientationCorr();
    record.instrumentHeight = data.getInstrumentHeight();
    record.instrumentHeightSource = static_cast<std::uint8_t>(data.getInstrHeightSource());
    record.positionAccuracy = data.getStationCenteringPositionAccuracy();
    record.heightAccuracy = data.getStationCenteringHeightAccuracy();
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // The order differs from write(): the status comes before the method, and the three sources
    // stand together at the end. All of them are plain numbers, so the compiler would accept them
    // in a wrong order.
    const ZNTSetupDataC data(record.CreaTime, record.ISSt, record.method, record.OrientCor,
                             record.deltaAzimuthCorrection, record.deltaAngleRightCorrection,
                             record.orientationDeviation, record.instrumentHeight,
                             record.positionAccuracy, record.heightAccuracy, record.OrCoS,
                             record.deltaAzimuthSource, record.instrumentHeightSource);
    // The points go in as station, source station and back side, with the instrument last, whereas
    // write() begins with the instrument.
    return std::make_unique<Object>(id, data, record.modificationTime,
                                    referenceTo<TechnicalPointC>(id, record.TPnNum),
                                    referenceTo<TechnicalPointC>(id, record.sourceStation),
                                    referenceTo<TechnicalPointC>(id, record.backSidePoint),
                                    referenceTo<InstrumentInfoC>(id, record.InfNum));
  }

  // The references appear as bare numbers, and the creation time as a plain number with four
  // decimals, not as a date. The zero in %04.4f changes nothing, since four decimals already fill
  // the width: 1.5 gives 1.5000.
  static std::string describe(const Structure& record) {
    return format("  %3u  |  %3u   |  %3u   | %4u | %04.4f | %04.4f | %4u \n", record.SetNum,
                  record.InfNum, record.TPnNum, record.ISSt, record.CreaTime, record.OrientCor,
                  record.OrCoS);
  }
};

}  // namespace

extern constinit const StoredClassT storedZNTInstrumentSetup = storedClass<InstrumentSetups>();

}  // namespace ODM
