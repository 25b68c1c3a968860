/*
 * Passes calls on the public GPS reference station handle to its object-layer implementation, and
 * finds a station from a GPS measurement. Numbers, enumerations and strings go straight through.
 * SDI values and point references are wrapped differently on each side, so getters convert with
 * copyIn and setters unwrap with valueOf.
 */
#include <surveyjob/gps_reference_station.h>
#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/survey/gps_reference_station.h"

namespace ODM {

std::uint16_t DbGpsReferenceStationC::GetReferenceId() const { return GetImpl()->getReferenceId(); }
void DbGpsReferenceStationC::SetReferenceId(std::uint16_t id) { GetImpl()->setReferenceId(id); }
auto DbGpsReferenceStationC::GetReferencePositionType() const -> ReferencePositionTypeT {
  return GetImpl()->getReferencePositionType();
}
void DbGpsReferenceStationC::SetReferencePositionType(ReferencePositionTypeT type) {
  GetImpl()->setReferencePositionType(type);
}
SDI::CoordinateReferenceSystemC DbGpsReferenceStationC::GetCoordinateReferenceSystem() const {
  return copyIn<SDI::CoordinateReferenceSystemC>(GetImpl()->getCoordinateReferenceSystem());
}
void DbGpsReferenceStationC::SetCoordinateReferenceSystem(
    const SDI::CoordinateReferenceSystemC& system) {
  GetImpl()->setCoordinateReferenceSystem(valueOf(system));
}
SDI::CoordinatePointC DbGpsReferenceStationC::GetCoordinates() const {
  return copyIn<SDI::CoordinatePointC>(GetImpl()->getCoordinates());
}
void DbGpsReferenceStationC::SetCoordinates(const SDI::CoordinatePointC& coordinates) {
  GetImpl()->setCoordinates(valueOf(coordinates));
}
float DbGpsReferenceStationC::GetAntennaHeight() const { return GetImpl()->getAntennaHeight(); }
void DbGpsReferenceStationC::SetAntennaHeight(float height) { GetImpl()->setAntennaHeight(height); }
float DbGpsReferenceStationC::GetHorizontalAntennaOffset() const {
  return GetImpl()->getHorizontalAntennaOffset();
}
void DbGpsReferenceStationC::SetHorizontalAntennaOffset(float offset) {
  GetImpl()->setHorizontalAntennaOffset(offset);
}
const wchar_t* DbGpsReferenceStationC::GetAntennaName() const {
  return GetImpl()->getAntennaName();
}
void DbGpsReferenceStationC::SetAntennaName(const wchar_t* name) {
  GetImpl()->setAntennaName(name);
}
std::uint8_t DbGpsReferenceStationC::GetAntennaType() const { return GetImpl()->getAntennaType(); }
void DbGpsReferenceStationC::SetAntennaType(std::uint8_t type) { GetImpl()->setAntennaType(type); }
std::uint8_t DbGpsReferenceStationC::GetAntennaMeasType() const {
  return GetImpl()->getAntennaMeasType();
}
void DbGpsReferenceStationC::SetAntennaMeasType(std::uint8_t type) {
  GetImpl()->setAntennaMeasType(type);
}
std::uint16_t DbGpsReferenceStationC::GetStatus() const { return GetImpl()->getStatus(); }
void DbGpsReferenceStationC::ModifyStatus(std::uint16_t set, std::uint16_t clear) {
  // The implementation takes 8-bit masks, so only the low byte of each argument counts: 0x0101
  // arrives as 0x01, and 0x0100 arrives as 0.
  GetImpl()->modifyStatus(static_cast<std::uint8_t>(set), static_cast<std::uint8_t>(clear));
}
auto DbGpsReferenceStationC::GetMeasuringPoint() const -> ReferencePositionTypeT {
  return GetImpl()->getMeasuringPoint();
}
// The measuring point shares its enumeration with the reference position type but has its own
// implementation setter, so the compiler will not notice if the two are mixed up.
void DbGpsReferenceStationC::SetMeasuringPoint(ReferencePositionTypeT point) {
  GetImpl()->setMeasuringPoint(point);
}
DbTechnicalPointRefC DbGpsReferenceStationC::GetStationPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getStationPoint());
}
void DbGpsReferenceStationC::SetStationPoint(const DbTechnicalPointRefC& point) {
  // The reference is unwrapped and handed on without a null test here.
  GetImpl()->setStationPoint(valueOf(point));
}

// The caller supplies the object to fill. The implementation receives the value inside it
// directly, so no copyIn is needed as in the getters that return by value.
void DbGpsReferenceStationC::GetStationData(SDI::GPSRefStationDataC& data) const {
  GetImpl()->getStationData(valueOf(data));
}
void DbGpsReferenceStationC::SetStationData(const SDI::GPSRefStationDataC& data) {
  GetImpl()->setStationData(valueOf(data));
}

DbGpsReferenceStationRefC DbGpsReferenceStationExtentC::CreateRefForGPSMeasData(
    const SDI::GPSMeasDataC& data) const {
  // The station id stored in the measurement serves as the unique id in this extent, so a
  // measurement with id 17 gives the same result as CreateRefForUniqueId(17). An id without a
  // station is not tested for here.
  return CreateRefForUniqueId(valueOf(data).referenceStationId);
}

SURVEYJOB_FAMILY(GpsReferenceStation)

}  // namespace ODM
