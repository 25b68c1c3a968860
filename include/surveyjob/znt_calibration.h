// The errors that a calibration found in a total station.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Declares the handle types of ZNTCalibrationFamily, which get their general behaviour from the
// handle templates. A calibration has two parts that are set by separate calls: the errors as one
// SDI::ZNTCalibrationDataC value, and a reference to the instrument, which is an object of its own
// in the same database.
class DbZNTCalibrationC : public ObjectHandleC<ZNTCalibrationFamily>, public InstrumentTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbZNTCalibrationC() override;
  static DbZNTCalibrationC* CreateZNTCalibration(DbDatabaseC* database);
  static DbZNTCalibrationC* CreateZNTCalibration(DbDatabaseC* database,
                                                 const DbZNTCalibrationC* prototype);

  // Returns the whole set by value; to change one figure, alter the copy and pass it to
  // SetZNTCalibrationData.
  SDI::ZNTCalibrationDataC GetZNTCalibrationData() const;
  void SetZNTCalibrationData(const SDI::ZNTCalibrationDataC& data);
  /// ERR_Foreign_Reference for an instrument of another database.
  DbInstrumentInfoRefC GetInstrumentInfo() const;
  void SetInstrumentInfo(const DbInstrumentInfoRefC& info);
};

class DbZNTCalibrationRefC : public ReferenceHandleC<ZNTCalibrationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbZNTCalibrationRefC() override;
};

// Brings in the constructors only, so the implicit assignment operator hides those of the base,
// unlike in DbZNTCalibrationRefC.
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
