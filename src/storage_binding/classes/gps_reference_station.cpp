// Reference stations of satellite measurements as records.
#include "object_layer/survey/gps_reference_station.h"

#include "object_layer/survey/technical_point.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

struct ReferenceStations {
  using Object = GpsReferenceStationC;
  using Structure = KV7_GPS_REFERENCESTATION;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::GpsReferenceStation;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::GpsReferenceStationNumber),
      orderBy<&Structure::referenceId>(KV7_KEYTYPE::GpsReferenceStationId)};

  static void write(const Object& station, Structure& record) {
    record.point = numberOf(station.getStationPoint());
    record.status = station.getStatus();
    record.positionType = static_cast<std::uint8_t>(station.getReferencePositionType());
    record.referenceId = station.getReferenceId();
    putSystem(record, station.getCoordinateReferenceSystem());
    putPoint(record, station.getCoordinates());
    record.measuringPoint = static_cast<std::uint8_t>(station.getMeasuringPoint());
    record.antennaHeight = station.getAntennaHeight();
    record.antennaOffset = station.getHorizontalAntennaOffset();
    putText(record.antennaName, station.getAntennaName());
    record.antennaMeasurementType = station.getAntennaMeasType();
    record.antennaType = station.getAntennaType();
  }

  static void keep(const Structure& stored, Structure& record) {
    record.status |= stored.status & 0xFF00;  // objects know the low byte only
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(
        id, record.referenceId, record.positionType, getSystem(record), getPoint(record),
        record.antennaHeight, record.antennaOffset,
        getText<Object::MAX_LEN_ANTENNA_NAME>(record.antennaName).wcstr(), record.antennaType,
        record.antennaMeasurementType, static_cast<std::uint8_t>(record.status),
        record.measuringPoint, referenceTo<TechnicalPointC>(id, record.point));
  }
};

}  // namespace

extern constinit const StoredClassT storedGpsReferenceStation = storedClass<ReferenceStations>();

}  // namespace ODM
