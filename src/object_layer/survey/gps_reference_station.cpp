/*
 * Builds reference stations from storage and converts them to and from the record that is
 * exchanged with receivers. getStationData() and setStationData() mirror each other field by
 * field, so a field added to one belongs in the other too. The antenna's measurement type is the
 * exception, as the record has just a flag for it.
 */
#include "object_layer/survey/gps_reference_station.h"

namespace ODM {

GpsReferenceStationC::GpsReferenceStationC(
    const ObjectIdC& id, std::uint16_t referenceId, ReferencePositionTypeT positionType,
    const CoordinateReferenceSystemC& system, const CoordinatePointC& coordinates,
    float antennaHeight, float horizontalAntennaOffset, const wchar_t* antennaName,
    std::uint8_t antennaType, std::uint8_t antennaMeasType, std::uint8_t status,
    ReferencePositionTypeT measuringPoint, const d_RefC<TechnicalPointC>& stationPoint)
    : referenceId_(referenceId),
      positionType_(positionType),
      system_(system),
      coordinates_(coordinates),
      antennaHeight_(antennaHeight),
      horizontalAntennaOffset_(horizontalAntennaOffset),
      antennaName_(checkedText<MAX_LEN_ANTENNA_NAME>(antennaName)),
      antennaType_(antennaType),
      antennaMeasType_(antennaMeasType),
      status_(status),
      measuringPoint_(measuringPoint),
      stationPoint_(stationPoint) {
  becomeStored(id);
}

void GpsReferenceStationC::getStationData(SDI::GPSRefStationDataImplC& data) const {
  data.referenceId = referenceId_;
  data.positionType = static_cast<std::uint8_t>(positionType_);
  data.system = system_;
  data.coordinates = coordinates_;
  data.antennaHeight = antennaHeight_;
  // The flag is 1 for type 0 and 0 for every other type, so types 1 and 5 look the same in the
  // record.
  data.antennaMeasFlag = antennaMeasType_ == 0 ? 1 : 0;
  wstrcpy(data.antennaName, antennaName_.wcstr());
  data.antennaType = antennaType_;
  data.status = status_;
  data.measuringPoint = static_cast<std::uint8_t>(measuringPoint_);
}

void GpsReferenceStationC::setStationData(const SDI::GPSRefStationDataImplC& data) {
  mark_modified();
  // One zeroed element more than may be copied, so a longer name is cut to 30 characters and still
  // ends with a zero.
  wchar_t antennaName[MAX_LEN_ANTENNA_NAME + 1] = {};
  wstrncpy(antennaName, data.antennaName, MAX_LEN_ANTENNA_NAME);
  referenceId_ = data.referenceId;
  positionType_ = data.positionType;
  system_ = data.system;
  coordinates_ = data.coordinates;
  antennaHeight_ = data.antennaHeight;
  // Flag 0 becomes type 1 and any other flag type 0. A type of 5 therefore comes back as 1.
  antennaMeasType_ = data.antennaMeasFlag == 0 ? 1 : 0;
  antennaName_ = antennaName;
  antennaType_ = data.antennaType;
  status_ = data.status;
  measuringPoint_ = data.measuringPoint;
}

void GpsReferenceStationC::listParts(PartsC& parts) {
  parts.add(stationPoint_);
}

}  // namespace ODM
