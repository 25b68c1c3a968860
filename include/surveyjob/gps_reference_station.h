// A reference station of satellite measurements: its place and its antenna.
#pragma once

#include <surveyjob/handles.h>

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
};

}  // namespace ODM

#pragma GCC visibility pop
