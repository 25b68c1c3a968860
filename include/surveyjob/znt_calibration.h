// The errors that a calibration found in a total station.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbZNTCalibrationC : public ObjectHandleC<ZNTCalibrationFamily>, public InstrumentTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbZNTCalibrationC() override;
  static DbZNTCalibrationC* CreateZNTCalibration(DbDatabaseC* database);
  static DbZNTCalibrationC* CreateZNTCalibration(DbDatabaseC* database,
                                                 const DbZNTCalibrationC* prototype);
};

class DbZNTCalibrationRefC : public ReferenceHandleC<ZNTCalibrationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbZNTCalibrationRefC() override;
};

class DbZNTCalibrationIteratorC : public IteratorHandleC<ZNTCalibrationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbZNTCalibrationIteratorC() override;
};

class DbZNTCalibrationSortCriterionC : public SortCriterionHandleC<ZNTCalibrationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbZNTCalibrationSortCriterionC() override;
};

class DbZNTCalibrationExtentC : public ExtentHandleC<ZNTCalibrationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbZNTCalibrationExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
