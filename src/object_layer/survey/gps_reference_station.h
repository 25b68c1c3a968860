// A reference station of satellite measurements: its place and its antenna.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

// The single setters leave the marking to helpers such as set() and setReference(), while
// setStationData() marks the object once and then assigns the fields directly. A new field needs a
// place in the storage constructor, and in both station data methods if receivers exchange it.
class GpsReferenceStationC : public PersistentC<GpsReferenceStationC> {
public:
  using ReferencePositionTypeT = GpsReferenceStationTypes::ReferencePositionTypeT;
  // Counted in characters without the terminator, for which a buffer needs one element more.
  static constexpr std::uint32_t MAX_LEN_ANTENNA_NAME = 30;

  // All numbers are 0 and there is no station point; the object isn't stored yet.
  GpsReferenceStationC() = default;
  /// From storage.
  GpsReferenceStationC(const ObjectIdC& id, std::uint16_t referenceId,
                       ReferencePositionTypeT positionType,
                       const CoordinateReferenceSystemC& system,
                       const CoordinatePointC& coordinates, float antennaHeight,
                       float horizontalAntennaOffset, const wchar_t* antennaName,
                       std::uint8_t antennaType, std::uint8_t antennaMeasType, std::uint8_t status,
                       ReferencePositionTypeT measuringPoint,
                       const d_RefC<TechnicalPointC>& stationPoint);

  std::uint16_t getReferenceId() const { return referenceId_; }
  void setReferenceId(std::uint16_t id) { set(referenceId_, id); }
  ReferencePositionTypeT getReferencePositionType() const { return positionType_; }
  void setReferencePositionType(ReferencePositionTypeT type) { set(positionType_, type); }
  const CoordinateReferenceSystemC& getCoordinateReferenceSystem() const { return system_; }
  void setCoordinateReferenceSystem(const CoordinateReferenceSystemC& s) { set(system_, s); }
  const CoordinatePointC& getCoordinates() const { return coordinates_; }
  void setCoordinates(const CoordinatePointC& coordinates) { set(coordinates_, coordinates); }
  float getAntennaHeight() const { return antennaHeight_; }
  void setAntennaHeight(float height) { set(antennaHeight_, height); }
  // setStationData() leaves this value as it was, so it has to be set separately.
  float getHorizontalAntennaOffset() const { return horizontalAntennaOffset_; }
  void setHorizontalAntennaOffset(float offset) { set(horizontalAntennaOffset_, offset); }
  const wchar_t* getAntennaName() const { return antennaName_.wcstr(); }
  void setAntennaName(const wchar_t* name) { setText(antennaName_, name); }
  std::uint8_t getAntennaType() const { return antennaType_; }
  void setAntennaType(std::uint8_t type) { set(antennaType_, type); }
  // The full type, of which the exchanged record keeps only whether it is 0.
  std::uint8_t getAntennaMeasType() const { return antennaMeasType_; }
  void setAntennaMeasType(std::uint8_t type) { set(antennaMeasType_, type); }
  std::uint8_t getStatus() const { return status_; }
  // The new flags are worked out from the present ones and both masks, then cut back to the 8 bits
  // of the field.
  void modifyStatus(std::uint8_t toSet, std::uint8_t toClear) {
    set(status_, static_cast<std::uint8_t>(modifiedFlags(status_, toSet, toClear)));
  }
  ReferencePositionTypeT getMeasuringPoint() const { return measuringPoint_; }
  void setMeasuringPoint(ReferencePositionTypeT point) { set(measuringPoint_, point); }
  const d_RefC<TechnicalPointC>& getStationPoint() const { return stationPoint_; }
  void setStationPoint(const d_RefC<TechnicalPointC>& p) { setReference(stationPoint_, p); }

  /// Everything but the horizontal offset and the station point, as receivers exchange it.
  void getStationData(SDI::GPSRefStationDataImplC& data) const;
  // Replaces the exchanged fields together. A name beyond MAX_LEN_ANTENNA_NAME is cut here,
  // whereas the storage constructor passes it through checkedText().
  void setStationData(const SDI::GPSRefStationDataImplC& data);

  // The station point is the one reference to another object held here.
  void listParts(PartsC& parts) override;

private:
  std::uint16_t referenceId_ = 0;
  // Goes into the exchanged record as an 8-bit number, as does measuringPoint_.
  ReferencePositionTypeT positionType_ = 0;
  CoordinateReferenceSystemC system_;
  CoordinatePointC coordinates_;
  float antennaHeight_ = 0;
  float horizontalAntennaOffset_ = 0;
  WStringC<MAX_LEN_ANTENNA_NAME> antennaName_;
  std::uint8_t antennaType_ = 0;
  std::uint8_t antennaMeasType_ = 0;
  std::uint8_t status_ = 0;
  ReferencePositionTypeT measuringPoint_ = 0;
  d_RefC<TechnicalPointC> stationPoint_;
};

}  // namespace ODM
