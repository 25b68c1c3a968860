// A measurement of a total station, with what applied when it was taken; the measurements of one
// application, and their filters.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbZNTMeasurementC : public ObjectHandleC<ZNTMeasurementFamily>, public ZNTMeasurementTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbZNTMeasurementC() override;
  static DbZNTMeasurementC* CreateZNTMeasurement(DbDatabaseC* database);
  static DbZNTMeasurementC* CreateZNTMeasurement(DbDatabaseC* database,
                                                 const DbZNTMeasurementC* prototype);
};

class DbZNTMeasurementRefC : public ReferenceHandleC<ZNTMeasurementFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbZNTMeasurementRefC() override;
};

class DbZNTMeasurementIteratorC : public IteratorHandleC<ZNTMeasurementFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbZNTMeasurementIteratorC() override;
};

class DbZNTMeasurementSortCriterionC : public SortCriterionHandleC<ZNTMeasurementFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbZNTMeasurementSortCriterionC() override;
};

class DbZNTMeasurementExtentC : public ExtentHandleC<ZNTMeasurementFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbZNTMeasurementExtentC() override;
};

class DbZNTMeasurementFilterC : public FilterHandleC<ZNTMeasurementFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbZNTMeasurementFilterC() override;
};

class DbZNTMeasurementFilterListC : public FilterListHandleC<ZNTMeasurementFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbZNTMeasurementFilterListC() override;
};

class DbZNTMeasurementSetC : public ChildSetHandleC<ZNTMeasurementFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbZNTMeasurementSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
