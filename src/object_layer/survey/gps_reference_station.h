// A reference station of satellite measurements: its place and its antenna.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class GpsReferenceStationC : public PersistentC<GpsReferenceStationC> {
public:
  using ReferencePositionTypeT = GpsReferenceStationTypes::ReferencePositionTypeT;
  static constexpr std::uint32_t MAX_LEN_ANTENNA_NAME = 30;

  GpsReferenceStationC() = default;
  // From storage.
  GpsReferenceStationC(ObjectIdC const& id, std::uint16_t referenceId,
                       ReferencePositionTypeT positionType,
                       CoordinateReferenceSystemC const& system,
                       CoordinatePointC const& coordinates, float antennaHeight,
                       float horizontalAntennaOffset, wchar_t const* antennaName,
                       std::uint8_t antennaType, std::uint8_t antennaMeasType, std::uint8_t status,
                       ReferencePositionTypeT measuringPoint,
                       d_RefC<TechnicalPointC> const& stationPoint);
  GpsReferenceStationC(GpsReferenceStationC const&) = default;
  GpsReferenceStationC& operator=(GpsReferenceStationC const&) = default;
  ~GpsReferenceStationC() override;

  std::uint16_t getReferenceId() const { return referenceId_; }
  void setReferenceId(std::uint16_t id) { set(referenceId_, id); }
  ReferencePositionTypeT getReferencePositionType() const { return positionType_; }
  void setReferencePositionType(ReferencePositionTypeT type) { set(positionType_, type); }
  CoordinateReferenceSystemC const& getCoordinateReferenceSystem() const { return system_; }
  void setCoordinateReferenceSystem(CoordinateReferenceSystemC const& s) { set(system_, s); }
  CoordinatePointC const& getCoordinates() const { return coordinates_; }
  void setCoordinates(CoordinatePointC const& coordinates) { set(coordinates_, coordinates); }
  float getAntennaHeight() const { return antennaHeight_; }
  void setAntennaHeight(float height) { set(antennaHeight_, height); }
  float getHorizontalAntennaOffset() const { return horizontalAntennaOffset_; }
  void setHorizontalAntennaOffset(float offset) { set(horizontalAntennaOffset_, offset); }
  wchar_t const* getAntennaName() const { return antennaName_.wcstr(); }
  void setAntennaName(wchar_t const* name) { setText(antennaName_, name); }
  std::uint8_t getAntennaType() const { return antennaType_; }
  void setAntennaType(std::uint8_t type) { set(antennaType_, type); }
  std::uint8_t getAntennaMeasType() const { return antennaMeasType_; }
  void setAntennaMeasType(std::uint8_t type) { set(antennaMeasType_, type); }
  std::uint8_t getStatus() const { return status_; }
  void modifyStatus(std::uint8_t toSet, std::uint8_t toClear) {
    set(status_, static_cast<std::uint8_t>(modifiedFlags(status_, toSet, toClear)));
  }
  ReferencePositionTypeT getMeasuringPoint() const { return measuringPoint_; }
  void setMeasuringPoint(ReferencePositionTypeT point) { set(measuringPoint_, point); }
  d_RefC<TechnicalPointC> const& getStationPoint() const { return stationPoint_; }
  void setStationPoint(d_RefC<TechnicalPointC> const& p) { setReference(stationPoint_, p); }

  // Everything but the horizontal offset and the station point, as receivers exchange it.
  void getStationData(SDI::GPSRefStationDataImplC& data) const;
  void setStationData(SDI::GPSRefStationDataImplC const& data);

  void listParts(PartsC& parts) override;

private:
  std::uint16_t referenceId_ = 0;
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
