// The values that are set as a whole: instruments and what a total station measures with.
#include <surveyjob/values.h>

namespace ODM {

namespace {

// Turns null into an empty text, so that a caller may leave out a narrow text and the members
// behind it are built from a real pointer in every case.
const char* orEmpty(const char* text) {
  return text ? text : "";
}

}  // namespace

// Takes the whole description at once. The four narrow texts may be null, since orEmpty stands
// between them and their members; the wide name is handed on as it comes. The type, family and two
// serial numbers are neighbours of one type, as are the four firmware versions, so two arguments
// in the wrong order still compile. Keep the order of the parameters in step with every caller.
InstrumentInfoDataC::InstrumentInfoDataC(const wchar_t* instrumentName,
                                         InstrumentInfoStatusT status, const char* instrumentType,
                                         const char* instrumentFamily,
                                         const char* instrumentSerialNum, const char* edmSerialNum,
                                         float angleAccuracy, std::uint32_t instrumentFwVersion,
                                         std::uint32_t edmFwVersion, std::uint32_t lkrFwVersion,
                                         std::uint32_t targetSearchFwVersion)
    : instrumentName_(instrumentName),
      status_(status),
      instrumentType_(orEmpty(instrumentType)),
      instrumentFamily_(orEmpty(instrumentFamily)),
      instrumentSerialNum_(orEmpty(instrumentSerialNum)),
      edmSerialNum_(orEmpty(edmSerialNum)),
      angleAccuracy_(angleAccuracy),
      instrumentFwVersion_(instrumentFwVersion),
      edmFwVersion_(edmFwVersion),
      lkrFwVersion_(lkrFwVersion),
      targetSearchFwVersion_(targetSearchFwVersion) {}

// Stores one measurement just as it is given: nothing is converted, checked or derived. In
// particular the horizontal distance and height difference are not calculated from the slope
// distance and vertical angle, so a caller has to hand over values that agree. Twelve doubles and
// six floats stand in long runs, where an exchanged pair compiles without a word, and a double
// given for a float loses digits silently. The kinds and modes at the end are types of their own
// and are told apart by the compiler if they are scoped enumerations.
ZNTMeasDataC::ZNTMeasDataC(
    const wchar_t* reflectorName, double timeStamp, double horizontalAngle, double verticalAngle,
    double slopeDistance, double horizontalDistance, double heightDiff, float reflectorHeight,
    double offsetUp, double offsetRight, double offsetLength, double inclinationLength,
    double inclinationCross, float reflectorConstant, float absDistanceAccuracy,
    float relDistanceAccuracy, float targetCenteringPositionAccuracy,
    float targetCenteringHeightAccuracy, DataSourceKindT reflectorHeightSource,
    DataSourceKindT slopeDistanceSource, DataSourceKindT horizontalDistanceSource,
    DataSourceKindT offsetSource, EDMKindT edmKind, ReflectorKindT reflectorKind, EDMModeT edmMode,
    LKRModeEnumT lkrMode, StatusT measurementStatus, FaceKindT faceKind)
    : reflectorName_(reflectorName),
      timeStamp_(timeStamp),
      horizontalAngle_(horizontalAngle),
      verticalAngle_(verticalAngle),
      slopeDistance_(slopeDistance),
      horizontalDistance_(horizontalDistance),
      heightDiff_(heightDiff),
      reflectorHeight_(reflectorHeight),
      offsetUp_(offsetUp),
      offsetRight_(offsetRight),
      offsetLength_(offsetLength),
      inclinationLength_(inclinationLength),
      inclinationCross_(inclinationCross),
      reflectorConstant_(reflectorConstant),
      absDistanceAccuracy_(absDistanceAccuracy),
      relDistanceAccuracy_(relDistanceAccuracy),
      targetCenteringPositionAccuracy_(targetCenteringPositionAccuracy),
      targetCenteringHeightAccuracy_(targetCenteringHeightAccuracy),
      reflectorHeightSource_(reflectorHeightSource),
      slopeDistanceSource_(slopeDistanceSource),
      horizontalDistanceSource_(horizontalDistanceSource),
      offsetSource_(offsetSource),
      edmKind_(edmKind),
      reflectorKind_(reflectorKind),
      edmMode_(edmMode),
      lkrMode_(lkrMode),
      measurementStatus_(measurementStatus),
      faceKind_(faceKind) {}

// The three source kinds are those of ZNTMeasDataC, so setups and measurements describe the origin
// of a value with the same type. Here they belong to the orientation correction, the azimuth
// correction and the instrument height, in that order. The method is a bare byte and any number is
// kept. The corrections are stored beside each other and are neither added up nor applied.
ZNTSetupDataC::ZNTSetupDataC(double creationTime, InstrumentSetupStatusT setupStatus,
                             std::uint8_t setupMethod, double horizOrientationCorrection,
                             double deltaAzimuthCorrection, double deltaAngleRightCorrection,
                             double stdDevOrientationCorr, float instrumentHeight,
                             float stationCenteringPositionAccuracy,
                             float stationCenteringHeightAccuracy,
                             ZNTMeasDataC::DataSourceKindT horizOrientationCorrSource,
                             ZNTMeasDataC::DataSourceKindT deltaAzimuthCorrSource,
                             ZNTMeasDataC::DataSourceKindT instrHeightSource)
    : creationTime_(creationTime),
      setupStatus_(setupStatus),
      setupMethod_(setupMethod),
      horizOrientationCorrection_(horizOrientationCorrection),
      deltaAzimuthCorrection_(deltaAzimuthCorrection),
      deltaAngleRightCorrection_(deltaAngleRightCorrection),
      stdDevOrientationCorr_(stdDevOrientationCorr),
      instrumentHeight_(instrumentHeight),
      stationCenteringPositionAccuracy_(stationCenteringPositionAccuracy),
      stationCenteringHeightAccuracy_(stationCenteringHeightAccuracy),
      horizOrientationCorrSource_(horizOrientationCorrSource),
      deltaAzimuthCorrSource_(deltaAzimuthCorrSource),
      instrHeightSource_(instrHeightSource) {}

// All eight parameters are doubles, so the compiler cannot notice an exchanged pair: the order
// alone decides which error a number becomes. The compensator's longitudinal error comes before
// the transversal one, and for the LKR errors horizontal comes before vertical. The values are
// kept with their signs and are not applied to any angle here.
ZNTCalibrationDataC::ZNTCalibrationDataC(double creationTime,
                                         double compensatorLongitudinalIndexError,
                                         double compensatorTransversalIndexError,
                                         double verticalIndexError, double hzCollimationError,
                                         double tiltingAxisError, double horizontalLKRError,
                                         double verticalLKRError)
    : creationTime_(creationTime),
      compensatorLongitudinalIndexError_(compensatorLongitudinalIndexError),
      compensatorTransversalIndexError_(compensatorTransversalIndexError),
      verticalIndexError_(verticalIndexError),
      hzCollimationError_(hzCollimationError),
      tiltingAxisError_(tiltingAxisError),
      horizontalLKRError_(horizontalLKRError),
      verticalLKRError_(verticalLKRError) {}

// The values are stored whatever the correction flag says; the flag is kept beside them and is not
// consulted here. The four PPM values stay separate and are not summed, nor is the atmospheric one
// worked out from temperatures and pressure. Eight doubles come first and four floats after them,
// so a new parameter is best placed with care: a number that slips from one run into the other is
// converted silently.
ZNTCorrectionDataC::ZNTCorrectionDataC(double creationTime, double referenceRadius,
                                       double offsetCentralMeridian,
                                       double scaleFactorCentralMeridian, double dryTemp,
                                       double wetTemp, double pressure,
                                       double refractionCoefficient, float atmosphericPPM,
                                       float projectionPPM, float heightReductionPPM,
                                       float individualPPM, ZNTCorrectionFlagT correctionFlag)
    : creationTime_(creationTime),
      referenceRadius_(referenceRadius),
      offsetCentralMeridian_(offsetCentralMeridian),
      scaleFactorCentralMeridian_(scaleFactorCentralMeridian),
      dryTemp_(dryTemp),
      wetTemp_(wetTemp),
      pressure_(pressure),
      refractionCoefficient_(refractionCoefficient),
      atmosphericPPM_(atmosphericPPM),
      projectionPPM_(projectionPPM),
      heightReductionPPM_(heightReductionPPM),
      individualPPM_(individualPPM),
      correctionFlag_(correctionFlag) {}

}  // namespace ODM
