// The values of a survey that callers and library hand to each other: texts, positions,
// measurements, instrument data; and the two bases that tie every object to its handles.
//
// An implementation object (API::ImplObjectC) has at most one holder, the handle whose destruction
// destroys it, at most one handle of its own, made on the first GetApiBase, and any number of
// handles that only look at it. Object and handles may be destroyed in any order.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace API {

class ImplObjectC;

/// The base of every handle.
class BaseC {
public:
  /// Lets go of the implementation; its holder destroys it.
  virtual ~BaseC();
  /// Lets go of the present implementation and becomes the holder of the given one (null: of none).
  /// A former holder goes on looking at it.
  virtual void SetImplObject(ImplObjectC* object);

  /// Every handle keeps the implementation that it has.
  BaseC& operator=(const BaseC&) { return *this; }

  ImplObjectC* GetImpl() const { return impl_; }

protected:
  BaseC() = default;
  /// Looks at the object without holding it.
  explicit BaseC(ImplObjectC* object);
  /// A copy starts empty.
  BaseC(const BaseC&) {}

private:
  friend class ImplObjectC;
  ImplObjectC* impl_ = nullptr;
};

/// The base of every implementation object; always the first one.
class ImplObjectC {
public:
  /// Empties every handle that looks at the object and deletes its own one.
  virtual ~ImplObjectC() {
    if (handles_ != 0) {
      dropHandles();
    }
  }
  /// The object's own handle. A derived class makes it on the first call (keepApiBase).
  virtual BaseC* GetApiBase() const;

  /// Handles belong to one object: a copy has none, a target of an assignment keeps its own.
  ImplObjectC() = default;
  ImplObjectC(const ImplObjectC&) {}
  ImplObjectC& operator=(const ImplObjectC&) { return *this; }

  /// The holder goes on looking at the object, but no longer destroys it.
  void Disconnect();

protected:
  /// Makes a handle that looks at this object, or at none yet, the object's own one and returns it.
  /// If that fails, the handle is deleted.
  BaseC* keepApiBase(BaseC* handle) const;
  /// For objects that tasks share: from now on each task may make handles that look at the object,
  /// and destroy its own ones, at any time. The object must outlive these tasks.
  void shareHandles();
  /// The own handle, made on the first call from a class whose constructor takes an object.
  template <class OwnHandle>
  BaseC* ownHandle() const {
    BaseC* handle = ImplObjectC::GetApiBase();
    return handle ? handle : keepApiBase(new OwnHandle(nullptr));
  }

private:
  friend class BaseC;
  struct Links;

  BaseC* onlyHandle() const;
  Links& links() const;
  void setHolder(BaseC* handle);
  bool removeHandle(BaseC* handle);
  void dropHandles();

  /// The only handle, with its roles in the lowest bits, or Links; 0 without handles.
  mutable std::uintptr_t handles_ = 0;
};

}  // namespace API

namespace ODM {

/// A text of at most N 16-bit units: a character above U+FFFF counts two. What is longer is cut,
/// never inside a character. length() is a measure, not an index into wcstr().
template <std::uint32_t N>
class WStringC {
public:
  WStringC() { text_[0] = 0; }
  WStringC(const wchar_t* text);
  /// Each byte becomes one character, 0 to 255.
  WStringC(const char* text);
  explicit WStringC(wchar_t character);
  WStringC(const WStringC& other);
  WStringC& operator=(const WStringC& other);

  const wchar_t* wcstr() const { return text_; }
  std::uint32_t length() const { return wstrlen(text_); }
  bool isEmpty() const { return text_[0] == 0; }
  /// The length of any text in 16-bit units, beyond N too.
  static std::uint32_t wstrlen(const wchar_t* text);

  /// Character by character, by value.
  bool operator==(const WStringC& other) const;
  bool operator!=(const WStringC& other) const { return !(*this == other); }
  bool operator<=(const WStringC& other) const;

  /// Each character becomes one byte. False, with an empty text in the buffer, when a character is
  /// above 255 or the text with its terminator does not fit.
  bool cstr(char* buffer, std::uint32_t size) const;
  /// Writes as many whole characters as fit, always terminated. Returns the length of the whole
  /// text in bytes, without the terminator, also when it did not fit.
  std::uint32_t convertToUtf8(char* buffer, std::uint32_t size) const;
  /// length: the number of bytes, 0xFFFFFFFF for "up to the terminator"; then the bytes read.
  /// Returns 0; -1 for more than N units; 1 for bytes that are not UTF-8. After a failure text and
  /// length are as before.
  int assignFromUtf8(const char* bytes, std::uint32_t& length);

private:
  wchar_t text_[N + 1];
};

extern template class WStringC<10>;
extern template class WStringC<16>;
extern template class WStringC<30>;
extern template class WStringC<32>;
extern template class WStringC<64>;
extern template class WStringC<128>;
extern template class WStringC<255>;

/// Copies the text with its terminator.
void wstrcpy(wchar_t* target, const wchar_t* source);
/// Copies at most n characters; terminated only when the terminator is among them.
void wstrncpy(wchar_t* target, const wchar_t* source, std::uint32_t n);

/// What the ordinates of a position mean.
class CoordinateReferenceSystemC : public API::ImplObjectC {
public:
  /// 0 unset, 1 cartesian, 2 ellipsoidal (latitude and longitude in radians, height), 3 grid,
  /// 4 height only. Here and below any other number is kept as it is.
  using CoordSystemKindT = std::uint32_t;
  using GeodeticDatumKindT = std::uint32_t;  // 0 WGS 84, 1 and 2 the job's own
  using HeightKindT = std::uint32_t;         // 0 no height, 1 above the ellipsoid, 2 above the sea

  CoordinateReferenceSystemC() = default;
  CoordinateReferenceSystemC(CoordSystemKindT system, GeodeticDatumKindT datum, HeightKindT height)
      : systemKind(system), datumKind(datum), heightKind(height) {}
  API::BaseC* GetApiBase() const override;

  bool isEqual(const CoordinateReferenceSystemC& other) const;

  CoordSystemKindT systemKind = 0;
  GeodeticDatumKindT datumKind = 0;
  HeightKindT heightKind = 0;
};

/// Ordinates 1, 2 and 3.
class CoordinatePointC : public API::ImplObjectC {
public:
  CoordinatePointC() = default;
  CoordinatePointC(double first, double second, double third) : x(first), y(second), z(third) {}
  API::BaseC* GetApiBase() const override;

  double x = 0;
  double y = 0;
  double z = 0;
};

/// The cofactors of three ordinates.
class QMatrixC {
public:
  QMatrixC() = default;
  QMatrixC(float c11, float c12, float c13, float c22, float c23, float c33)
      : q11(c11), q12(c12), q13(c13), q22(c22), q23(c23), q33(c33) {}

  float q11 = 0;
  float q12 = 0;
  float q13 = 0;
  float q22 = 0;
  float q23 = 0;
  float q33 = 0;
};

/// The variance of an ordinate is its cofactor (q11, q22, q33) times the deviation squared.
class CoordinateQualityC : public API::ImplObjectC {
public:
  CoordinateQualityC() = default;
  CoordinateQualityC(float deviation, const QMatrixC& matrix, std::uint8_t known)
      : standardDeviation(deviation), cofactors(matrix), flags(known) {}
  API::BaseC* GetApiBase() const override;

  float standardDeviation = 0;
  QMatrixC cofactors;
  std::uint8_t flags = 0;  // 0x1, 0x2, 0x4: the quality of ordinate 1, 2, 3 is known
};

/// The geoid undulation that a height was computed with.
class UndulationMementoC {
public:
  UndulationMementoC() = default;
  UndulationMementoC(float undulation, CoordinateReferenceSystemC::GeodeticDatumKindT datum,
                     bool valid)
      : undulation_(undulation), datum_(datum), valid_(valid) {}

  float getUndulation() const { return undulation_; }
  CoordinateReferenceSystemC::GeodeticDatumKindT getGeodeticDatum() const { return datum_; }
  bool isValid() const { return valid_; }

private:
  float undulation_ = 0;
  CoordinateReferenceSystemC::GeodeticDatumKindT datum_ = 0;
  bool valid_ = false;
};

class PositionC : public API::ImplObjectC {
public:
  /// 15, 20 (given), 25, 30 (average), 35 (measured, to be averaged), 40, 45, 50 (in no rectangle
  /// and not on the map). Of the positions of a point that of the lowest class counts.
  using CoordinateClassEnumT = std::uint32_t;
  using InstrumentGroupKindT = std::uint32_t;

  API::BaseC* GetApiBase() const override;

  /// Every member is equal; two not-a-numbers count as equal.
  bool isEqual(const PositionC& other) const;
  /// 3 position and height, 2 position, 1 height, 0 nothing; from the kinds of the system alone.
  std::uint32_t getNumOfDimensions() const;
  /// One number for the quality of that many dimensions, smaller is better. False, with the result
  /// untouched, when it is not known.
  bool calculateCQ(std::uint32_t dimensions, float& quality) const;

  CoordinateReferenceSystemC system;
  CoordinatePointC point;
  CoordinateQualityC quality;
  UndulationMementoC undulation;
  CoordinateClassEnumT coordinateClass = 50;
  std::uint32_t attribute2 = 0;
  InstrumentGroupKindT instrumentGroup = 0;
  std::uint32_t attribute4 = 0;
  std::uint32_t attribute5 = 0;
};

/// Two corners as they were given, swapped ones too.
class RectangleC : public API::ImplObjectC {
public:
  RectangleC() = default;
  RectangleC(const CoordinateReferenceSystemC& reference, const CoordinatePointC& first,
             const CoordinatePointC& second)
      : system(reference), minimum(first), maximum(second) {}
  API::BaseC* GetApiBase() const override;

  CoordinateReferenceSystemC system;
  CoordinatePointC minimum;
  CoordinatePointC maximum;
};

class DisplayAttributesC : public API::ImplObjectC {
public:
  API::BaseC* GetApiBase() const override;

  std::uint32_t colour = 0;
  std::uint16_t values[6] = {};
  std::uint32_t last = 0;
};

class InstrumentInfoDataC : public API::ImplObjectC {
public:
  using InstrumentInfoStatusT = std::uint32_t;

  InstrumentInfoDataC() = default;
  /// A null text is an empty one. The narrow texts are kept at any length.
  InstrumentInfoDataC(const wchar_t* instrumentName, InstrumentInfoStatusT status,
                      const char* instrumentType, const char* instrumentFamily,
                      const char* instrumentSerialNum, const char* edmSerialNum,
                      float angleAccuracy, std::uint32_t instrumentFwVersion,
                      std::uint32_t edmFwVersion, std::uint32_t lkrFwVersion,
                      std::uint32_t targetSearchFwVersion);
  API::BaseC* GetApiBase() const override;

  const WStringC<16>& getInstrumentName() const { return instrumentName_; }
  InstrumentInfoStatusT getInstrumentInfoStatus() const { return status_; }
  const char* getInstrumentType() const { return instrumentType_.c_str(); }
  const char* getInstrumentFamily() const { return instrumentFamily_.c_str(); }
  const char* getInstrumentSerialNum() const { return instrumentSerialNum_.c_str(); }
  const char* getEDMSerialNum() const { return edmSerialNum_.c_str(); }
  float getAngleAccuracy() const { return angleAccuracy_; }
  std::uint32_t getInstrumentFwVersion() const { return instrumentFwVersion_; }
  std::uint32_t getEDMFwVersion() const { return edmFwVersion_; }
  std::uint32_t getLKRFwVersion() const { return lkrFwVersion_; }
  std::uint32_t getTargetSearchFwVersion() const { return targetSearchFwVersion_; }

private:
  WStringC<16> instrumentName_;
  InstrumentInfoStatusT status_ = 0;
  std::string instrumentType_;
  std::string instrumentFamily_;
  std::string instrumentSerialNum_;
  std::string edmSerialNum_;
  float angleAccuracy_ = 0;
  std::uint32_t instrumentFwVersion_ = 0;
  std::uint32_t edmFwVersion_ = 0;
  std::uint32_t lkrFwVersion_ = 0;
  std::uint32_t targetSearchFwVersion_ = 0;
};

/// One measurement of a total station. Nothing is calculated with it: programs that share jobs
/// agree on units, and on what the kinds mean.
class ZNTMeasDataC : public API::ImplObjectC {
public:
  using StatusT = std::uint32_t;
  using DataSourceKindT = std::uint32_t;
  using FaceKindT = std::uint32_t;
  using EDMKindT = std::uint32_t;
  using EDMModeT = std::uint32_t;
  using LKRModeEnumT = std::uint32_t;
  using ReflectorKindT = std::uint32_t;

  ZNTMeasDataC() = default;
  ZNTMeasDataC(const wchar_t* reflectorName, double timeStamp, double horizontalAngle,
               double verticalAngle, double slopeDistance, double horizontalDistance,
               double heightDiff, float reflectorHeight, double offsetUp, double offsetRight,
               double offsetLength, double inclinationLength, double inclinationCross,
               float reflectorConstant, float absDistanceAccuracy, float relDistanceAccuracy,
               float targetCenteringPositionAccuracy, float targetCenteringHeightAccuracy,
               DataSourceKindT reflectorHeightSource, DataSourceKindT slopeDistanceSource,
               DataSourceKindT horizontalDistanceSource, DataSourceKindT offsetSource,
               EDMKindT edmKind, ReflectorKindT reflectorKind, EDMModeT edmMode,
               LKRModeEnumT lkrMode, StatusT measurementStatus, FaceKindT faceKind);
  API::BaseC* GetApiBase() const override;

  const WStringC<16>& getReflectorName() const { return reflectorName_; }
  double getTimeStamp() const { return timeStamp_; }
  double getHorizontalAngle() const { return horizontalAngle_; }
  double getVerticalAngle() const { return verticalAngle_; }
  double getSlopeDistance() const { return slopeDistance_; }
  double getHorizontalDistance() const { return horizontalDistance_; }
  double getHeightDiff() const { return heightDiff_; }
  float getReflectorHeight() const { return reflectorHeight_; }
  double getOffsetUp() const { return offsetUp_; }
  double getOffsetRight() const { return offsetRight_; }
  double getOffsetLength() const { return offsetLength_; }
  double getInclinationLength() const { return inclinationLength_; }
  double getInclinationCross() const { return inclinationCross_; }
  float getReflectorConstant() const { return reflectorConstant_; }
  float getAbsDistanceAccuracy() const { return absDistanceAccuracy_; }
  float getRelDistanceAccuracy() const { return relDistanceAccuracy_; }
  float getTargetCenteringPositionAccuracy() const { return targetCenteringPositionAccuracy_; }
  float getTargetCenteringHeightAccuracy() const { return targetCenteringHeightAccuracy_; }
  DataSourceKindT getReflectorHeightSource() const { return reflectorHeightSource_; }
  DataSourceKindT getSlopeDistanceSource() const { return slopeDistanceSource_; }
  DataSourceKindT getHorizontalDistanceSource() const { return horizontalDistanceSource_; }
  DataSourceKindT getOffsetSource() const { return offsetSource_; }
  EDMKindT getEDMKind() const { return edmKind_; }
  ReflectorKindT getReflectorKind() const { return reflectorKind_; }
  EDMModeT getEDMMode() const { return edmMode_; }
  LKRModeEnumT getLKRMode() const { return lkrMode_; }
  StatusT getMeasurementStatus() const { return measurementStatus_; }
  FaceKindT getFaceKind() const { return faceKind_; }

private:
  WStringC<16> reflectorName_;
  double timeStamp_ = 0;
  double horizontalAngle_ = 0;
  double verticalAngle_ = 0;
  double slopeDistance_ = 0;
  double horizontalDistance_ = 0;
  double heightDiff_ = 0;
  float reflectorHeight_ = 0;
  double offsetUp_ = 0;
  double offsetRight_ = 0;
  double offsetLength_ = 0;
  double inclinationLength_ = 0;
  double inclinationCross_ = 0;
  float reflectorConstant_ = 0;
  float absDistanceAccuracy_ = 0;
  float relDistanceAccuracy_ = 0;
  float targetCenteringPositionAccuracy_ = 0;
  float targetCenteringHeightAccuracy_ = 0;
  DataSourceKindT reflectorHeightSource_ = 0;
  DataSourceKindT slopeDistanceSource_ = 0;
  DataSourceKindT horizontalDistanceSource_ = 0;
  DataSourceKindT offsetSource_ = 0;
  EDMKindT edmKind_ = 0;
  ReflectorKindT reflectorKind_ = 0;
  EDMModeT edmMode_ = 0;
  LKRModeEnumT lkrMode_ = 0;
  StatusT measurementStatus_ = 0;
  FaceKindT faceKind_ = 0;
};

/// How a total station was set up and oriented.
class ZNTSetupDataC : public API::ImplObjectC {
public:
  using InstrumentSetupStatusT = std::uint32_t;

  ZNTSetupDataC() = default;
  ZNTSetupDataC(double creationTime, InstrumentSetupStatusT setupStatus, std::uint8_t setupMethod,
                double horizOrientationCorrection, double deltaAzimuthCorrection,
                double deltaAngleRightCorrection, double stdDevOrientationCorr,
                float instrumentHeight, float stationCenteringPositionAccuracy,
                float stationCenteringHeightAccuracy,
                ZNTMeasDataC::DataSourceKindT horizOrientationCorrSource,
                ZNTMeasDataC::DataSourceKindT deltaAzimuthCorrSource,
                ZNTMeasDataC::DataSourceKindT instrHeightSource);
  API::BaseC* GetApiBase() const override;

  double getCreationTime() const { return creationTime_; }
  InstrumentSetupStatusT getSetupStatus() const { return setupStatus_; }
  std::uint8_t getSetupMethod() const { return setupMethod_; }
  double getHorizOrientationCorrection() const { return horizOrientationCorrection_; }
  double getDeltaAzimuthCorrection() const { return deltaAzimuthCorrection_; }
  double getDeltaAngleRightCorrection() const { return deltaAngleRightCorrection_; }
  double getStdDevOrientationCorr() const { return stdDevOrientationCorr_; }
  float getInstrumentHeight() const { return instrumentHeight_; }
  float getStationCenteringPositionAccuracy() const { return stationCenteringPositionAccuracy_; }
  float getStationCenteringHeightAccuracy() const { return stationCenteringHeightAccuracy_; }
  ZNTMeasDataC::DataSourceKindT getHorizOrientationCorrSource() const {
    return horizOrientationCorrSource_;
  }
  ZNTMeasDataC::DataSourceKindT getDeltaAzimuthCorrSource() const {
    return deltaAzimuthCorrSource_;
  }
  ZNTMeasDataC::DataSourceKindT getInstrHeightSource() const { return instrHeightSource_; }

private:
  double creationTime_ = 0;
  InstrumentSetupStatusT setupStatus_ = 0;
  std::uint8_t setupMethod_ = 0;
  double horizOrientationCorrection_ = 0;
  double deltaAzimuthCorrection_ = 0;
  double deltaAngleRightCorrection_ = 0;
  double stdDevOrientationCorr_ = 0;
  float instrumentHeight_ = 0;
  float stationCenteringPositionAccuracy_ = 0;
  float stationCenteringHeightAccuracy_ = 0;
  ZNTMeasDataC::DataSourceKindT horizOrientationCorrSource_ = 0;
  ZNTMeasDataC::DataSourceKindT deltaAzimuthCorrSource_ = 0;
  ZNTMeasDataC::DataSourceKindT instrHeightSource_ = 0;
};

/// The instrument errors that a calibration found.
class ZNTCalibrationDataC : public API::ImplObjectC {
public:
  ZNTCalibrationDataC() = default;
  ZNTCalibrationDataC(double creationTime, double compensatorLongitudinalIndexError,
                      double compensatorTransversalIndexError, double verticalIndexError,
                      double hzCollimationError, double tiltingAxisError, double horizontalLKRError,
                      double verticalLKRError);
  API::BaseC* GetApiBase() const override;

  double getCreationTime() const { return creationTime_; }
  double getCompensatorLongitudinalIndexError() const { return compensatorLongitudinalIndexError_; }
  double getCompensatorTransversalIndexError() const { return compensatorTransversalIndexError_; }
  double getVerticalIndexError() const { return verticalIndexError_; }
  double getHzCollimationError() const { return hzCollimationError_; }
  double getTiltingAxisError() const { return tiltingAxisError_; }
  double getHorizontalLKRError() const { return horizontalLKRError_; }
  double getVerticalLKRError() const { return verticalLKRError_; }

private:
  double creationTime_ = 0;
  double compensatorLongitudinalIndexError_ = 0;
  double compensatorTransversalIndexError_ = 0;
  double verticalIndexError_ = 0;
  double hzCollimationError_ = 0;
  double tiltingAxisError_ = 0;
  double horizontalLKRError_ = 0;
  double verticalLKRError_ = 0;
};

/// The atmospheric and geometric corrections of distances.
class ZNTCorrectionDataC : public API::ImplObjectC {
public:
  using ZNTCorrectionFlagT = std::uint32_t;

  ZNTCorrectionDataC() = default;
  ZNTCorrectionDataC(double creationTime, double referenceRadius, double offsetCentralMeridian,
                     double scaleFactorCentralMeridian, double dryTemp, double wetTemp,
                     double pressure, double refractionCoefficient, float atmosphericPPM,
                     float projectionPPM, float heightReductionPPM, float individualPPM,
                     ZNTCorrectionFlagT correctionFlag);
  API::BaseC* GetApiBase() const override;

  double getCreationTime() const { return creationTime_; }
  double getReferenceRadius() const { return referenceRadius_; }
  double getOffsetCentralMeridian() const { return offsetCentralMeridian_; }
  double getScaleFactorCentralMeridian() const { return scaleFactorCentralMeridian_; }
  double getDryTemp() const { return dryTemp_; }
  double getWetTemp() const { return wetTemp_; }
  double getPressure() const { return pressure_; }
  double getRefractionCoefficient() const { return refractionCoefficient_; }
  float getAtmoshericPPM() const { return atmosphericPPM_; }
  float getProjectionPPM() const { return projectionPPM_; }
  float getHeightReductionPPM() const { return heightReductionPPM_; }
  float getIndividualPPM() const { return individualPPM_; }
  ZNTCorrectionFlagT getCorrectionFlag() const { return correctionFlag_; }

private:
  double creationTime_ = 0;
  double referenceRadius_ = 0;
  double offsetCentralMeridian_ = 0;
  double scaleFactorCentralMeridian_ = 0;
  double dryTemp_ = 0;
  double wetTemp_ = 0;
  double pressure_ = 0;
  double refractionCoefficient_ = 0;
  float atmosphericPPM_ = 0;
  float projectionPPM_ = 0;
  float heightReductionPPM_ = 0;
  float individualPPM_ = 0;
  ZNTCorrectionFlagT correctionFlag_ = 0;
};

}  // namespace ODM

namespace SDI {

/// A satellite reference station as receivers describe it.
class GPSRefStationDataImplC : public API::ImplObjectC {
public:
  API::BaseC* GetApiBase() const override;

  std::uint16_t referenceId = 0;
  std::uint8_t positionType = 0;
  ODM::CoordinateReferenceSystemC system;
  ODM::CoordinatePointC coordinates;
  float antennaHeight = 0;
  std::uint8_t antennaMeasFlag = 0;  // 1: measurement type 0
  wchar_t antennaName[31] = {};      // at most 30 characters, terminated or not
  std::uint8_t antennaType = 0;
  std::uint8_t status = 0;
  std::uint8_t measuringPoint = 0;
};

/// One satellite measurement. Only the callbacks of VyxMdbInterface know what the data mean.
class GPSMeasDataImplC : public API::ImplObjectC {
public:
  API::BaseC* GetApiBase() const override;

  std::uint32_t referenceStationId = 0;  // unique id of the reference station, 0 for none
  std::vector<std::uint8_t> data;
};

/// What all handles of values do: a handle holds a value of its own, and a copy is independent of
/// its source. Only the handle that a value makes for itself (GetApiBase) looks at it without
/// holding it.
template <class Value>
class ValueHandleC : public API::BaseC {
public:
  /// Holds a new default value.
  ValueHandleC();
  /// Holds the given value.
  explicit ValueHandleC(API::ImplObjectC* value);
  /// Holds a copy of the other handle's value; an empty handle gives an empty one.
  ValueHandleC(const ValueHandleC& other);
  /// Copies the value into the one that this handle has.
  ValueHandleC& operator=(const ValueHandleC& other);

  /// Good as long as this handle. What a getter returns ends with the expression: keep the handle
  /// (`const SDI::PositionC position = point->GetPosition();`), not just this pointer.
  Value* GetImpl() const { return static_cast<Value*>(API::BaseC::GetImpl()); }
};

extern template class ValueHandleC<ODM::CoordinateReferenceSystemC>;
extern template class ValueHandleC<ODM::CoordinatePointC>;
extern template class ValueHandleC<ODM::CoordinateQualityC>;
extern template class ValueHandleC<ODM::PositionC>;
extern template class ValueHandleC<ODM::RectangleC>;
extern template class ValueHandleC<ODM::DisplayAttributesC>;
extern template class ValueHandleC<ODM::InstrumentInfoDataC>;
extern template class ValueHandleC<ODM::ZNTMeasDataC>;
extern template class ValueHandleC<ODM::ZNTSetupDataC>;
extern template class ValueHandleC<ODM::ZNTCalibrationDataC>;
extern template class ValueHandleC<ODM::ZNTCorrectionDataC>;
extern template class ValueHandleC<GPSRefStationDataImplC>;
extern template class ValueHandleC<GPSMeasDataImplC>;

class CoordinateReferenceSystemC : public ValueHandleC<ODM::CoordinateReferenceSystemC> {
public:
  using CoordSystemKindT = ODM::CoordinateReferenceSystemC::CoordSystemKindT;
  using GeodeticDatumKindT = ODM::CoordinateReferenceSystemC::GeodeticDatumKindT;
  using HeightKindT = ODM::CoordinateReferenceSystemC::HeightKindT;
  using ValueHandleC::ValueHandleC;
};

class CoordinatePointC : public ValueHandleC<ODM::CoordinatePointC> {
public:
  using ValueHandleC::ValueHandleC;
};

class CoordinateQualityC : public ValueHandleC<ODM::CoordinateQualityC> {
public:
  using ValueHandleC::ValueHandleC;
};

class PositionC : public ValueHandleC<ODM::PositionC> {
public:
  using CoordinateClassEnumT = ODM::PositionC::CoordinateClassEnumT;
  using InstrumentGroupKindT = ODM::PositionC::InstrumentGroupKindT;
  using ValueHandleC::ValueHandleC;
};

class RectangleC : public ValueHandleC<ODM::RectangleC> {
public:
  using ValueHandleC::ValueHandleC;
};

class DisplayAttributesC : public ValueHandleC<ODM::DisplayAttributesC> {
public:
  using ValueHandleC::ValueHandleC;
};

class InstrumentInfoDataC : public ValueHandleC<ODM::InstrumentInfoDataC> {
public:
  using InstrumentInfoStatusT = ODM::InstrumentInfoDataC::InstrumentInfoStatusT;
  using ValueHandleC::ValueHandleC;
};

class ZNTMeasDataC : public ValueHandleC<ODM::ZNTMeasDataC> {
public:
  using StatusT = ODM::ZNTMeasDataC::StatusT;
  using DataSourceKindT = ODM::ZNTMeasDataC::DataSourceKindT;
  using FaceKindT = ODM::ZNTMeasDataC::FaceKindT;
  using EDMKindT = ODM::ZNTMeasDataC::EDMKindT;
  using EDMModeT = ODM::ZNTMeasDataC::EDMModeT;
  using LKRModeEnumT = ODM::ZNTMeasDataC::LKRModeEnumT;
  using ReflectorKindT = ODM::ZNTMeasDataC::ReflectorKindT;
  using ValueHandleC::ValueHandleC;
};

class ZNTSetupDataC : public ValueHandleC<ODM::ZNTSetupDataC> {
public:
  using InstrumentSetupStatusT = ODM::ZNTSetupDataC::InstrumentSetupStatusT;
  using ValueHandleC::ValueHandleC;
};

class ZNTCalibrationDataC : public ValueHandleC<ODM::ZNTCalibrationDataC> {
public:
  using ValueHandleC::ValueHandleC;
};

class ZNTCorrectionDataC : public ValueHandleC<ODM::ZNTCorrectionDataC> {
public:
  using ZNTCorrectionFlagT = ODM::ZNTCorrectionDataC::ZNTCorrectionFlagT;
  using ValueHandleC::ValueHandleC;
};

class GPSRefStationDataC : public ValueHandleC<GPSRefStationDataImplC> {
public:
  using ValueHandleC::ValueHandleC;
};

class GPSMeasDataC : public ValueHandleC<GPSMeasDataImplC> {
public:
  using ValueHandleC::ValueHandleC;
};

/// Where a program that keeps satellite measurements in a database of its own installs the
/// functions that read and write them. The library calls them for points that have such
/// measurements. When an operation, or a whole commit, fails after that, the update function hears
/// what there was before: the former measurement, or that the point is deleted.
class VyxMdbInterface {
public:
  /// What a callback is told about the point, and where it answers with the link to its record.
  struct SDI_ADDITIONAL_POINTDATA {
    std::uint32_t recordNumber = 0;  // of the point record
    char pointId[49] = {};
    char linkText[7] = {};  // at most four characters
    std::uint32_t linkNumber = 0;
    char jobPath[240] = {};   // directory and file name prefix; empty when a new point is saved
    std::uint8_t flags = 0;   // bit 0: the point is deleted
    std::uint8_t source = 0;  // 5 for a coordinate that keeps its link when it is added, else 0
    std::uint8_t unused[2] = {};
  };

  /// Each returns 0 for success. The pointers to constant data may be null.
  using ReadPointRecord = int (*)(GPSMeasDataImplC*, SDI_ADDITIONAL_POINTDATA&);
  using SavePointRecord = int (*)(const ODM::PositionC*, const GPSMeasDataImplC*,
                                  SDI_ADDITIONAL_POINTDATA&);
  using UpdatePointRecord = int (*)(const GPSMeasDataImplC*, SDI_ADDITIONAL_POINTDATA&);

  /// The process's one object.
  static VyxMdbInterface* getVyxMdbInterface();

  VyxMdbInterface(const VyxMdbInterface&) = delete;
  VyxMdbInterface& operator=(const VyxMdbInterface&) = delete;

  /// Null takes a callback away; none is installed at the start.
  void set_pfReadMdbPointRecord(ReadPointRecord callback) { read_ = callback; }
  void set_pfSaveMdbPointRecord(SavePointRecord callback) { save_ = callback; }
  void set_pfUpdateMdbPointRecord(UpdatePointRecord callback) { update_ = callback; }
  ReadPointRecord get_pfReadMdbPointRecord() const { return read_; }
  SavePointRecord get_pfSaveMdbPointRecord() const { return save_; }
  UpdatePointRecord get_pfUpdateMdbPointRecord() const { return update_; }

private:
  constexpr VyxMdbInterface() = default;

  std::atomic<ReadPointRecord> read_{nullptr};
  std::atomic<SavePointRecord> save_{nullptr};
  std::atomic<UpdatePointRecord> update_{nullptr};
};

// What values consist of, programs and the library have to agree on.
static_assert(alignof(ODM::PositionC) == alignof(double),
              "fields are packed: by -fpack-struct, or a #pragma pack before this header");
static_assert(sizeof(wchar_t) == 4, "wide characters are short: by -fshort-wchar");
static_assert(sizeof(VyxMdbInterface::SDI_ADDITIONAL_POINTDATA) == 308);
static_assert(offsetof(VyxMdbInterface::SDI_ADDITIONAL_POINTDATA, pointId) == 4);
static_assert(offsetof(VyxMdbInterface::SDI_ADDITIONAL_POINTDATA, linkText) == 53);
static_assert(offsetof(VyxMdbInterface::SDI_ADDITIONAL_POINTDATA, linkNumber) == 60);
static_assert(offsetof(VyxMdbInterface::SDI_ADDITIONAL_POINTDATA, jobPath) == 64);
static_assert(offsetof(VyxMdbInterface::SDI_ADDITIONAL_POINTDATA, flags) == 304);
static_assert(offsetof(VyxMdbInterface::SDI_ADDITIONAL_POINTDATA, source) == 305);

/// The standard read callback. There is no database of satellite measurements to read from: it
/// changes nothing and returns 1, "no such record".
int readPointRecFromMDB(GPSMeasDataImplC* data, VyxMdbInterface::SDI_ADDITIONAL_POINTDATA& point);

}  // namespace SDI

#pragma GCC visibility pop
