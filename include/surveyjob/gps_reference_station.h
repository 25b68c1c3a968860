// A reference station of satellite measurements: its place and its antenna.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

#pragma GCC visibility push(default)

namespace ODM {

class DbGpsReferenceStationC : public ObjectHandleC<GpsReferenceStationFamily>,
                               public GpsReferenceStationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbGpsReferenceStationC() override;
  static DbGpsReferenceStationC* CreateGpsReferenceStation(DbDatabaseC* database);
  static DbGpsReferenceStationC* CreateGpsReferenceStation(DbDatabaseC* database,
                                                           const DbGpsReferenceStationC* prototype);

  std::uint16_t GetReferenceId() const;
  void SetReferenceId(std::uint16_t id);
  ReferencePositionTypeT GetReferencePositionType() const;
  void SetReferencePositionType(ReferencePositionTypeT type);
  SDI::CoordinateReferenceSystemC GetCoordinateReferenceSystem() const;
  void SetCoordinateReferenceSystem(const SDI::CoordinateReferenceSystemC& system);
  SDI::CoordinatePointC GetCoordinates() const;
  void SetCoordinates(const SDI::CoordinatePointC& coordinates);
  float GetAntennaHeight() const;
  void SetAntennaHeight(float height);
  float GetHorizontalAntennaOffset() const;
  void SetHorizontalAntennaOffset(float offset);
  const wchar_t* GetAntennaName() const;
  void SetAntennaName(const wchar_t* name);  // 30 characters
  std::uint8_t GetAntennaType() const;
  void SetAntennaType(std::uint8_t type);
  std::uint8_t GetAntennaMeasType() const;
  void SetAntennaMeasType(std::uint8_t type);
  /// 8 bits: those above do nothing.
  std::uint16_t GetStatus() const;
  void ModifyStatus(std::uint16_t set, std::uint16_t clear);
  ReferencePositionTypeT GetMeasuringPoint() const;
  void SetMeasuringPoint(ReferencePositionTypeT point);
  /// The point on which it stands. ERR_Foreign_Reference for one of another database.
  DbTechnicalPointRefC GetStationPoint() const;
  void SetStationPoint(const DbTechnicalPointRefC& point);

  /// The station as receivers exchange it: everything but the horizontal offset and the station
  /// point. Of the measurement type they only know whether it is 0; any other one comes back as 1.
  void GetStationData(SDI::GPSRefStationDataC& data) const;
  void SetStationData(const SDI::GPSRefStationDataC& data);
};

class DbGpsReferenceStationRefC : public ReferenceHandleC<GpsReferenceStationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbGpsReferenceStationRefC() override;
};

class DbGpsReferenceStationIteratorC : public IteratorHandleC<GpsReferenceStationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbGpsReferenceStationIteratorC() override;
};

class DbGpsReferenceStationSortCriterionC : public SortCriterionHandleC<GpsReferenceStationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbGpsReferenceStationSortCriterionC() override;
};

class DbGpsReferenceStationExtentC : public ExtentHandleC<GpsReferenceStationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbGpsReferenceStationExtentC() override;

  /// The station that a satellite measurement names. Nothing is read, as for CreateRefForUniqueId.
  DbGpsReferenceStationRefC CreateRefForGPSMeasData(const SDI::GPSMeasDataC& data) const;
};

}  // namespace ODM

#pragma GCC visibility pop
