// A total station set up over, or beside, a point.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

/// Measurements name the set-up that they were made from. It needs a station and an instrument. How
/// well it fits, the results of its application tell: DbSetupApplResultsAccessorC, and
/// DbSetupPointResultAccessorC for each target.
class DbZNTInstrumentSetupC : public ObjectHandleC<ZNTInstrumentSetupFamily>,
                              public InstrumentTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbZNTInstrumentSetupC() override;
  static DbZNTInstrumentSetupC* CreateZNTInstrumentSetup(DbDatabaseC* database);
  static DbZNTInstrumentSetupC* CreateZNTInstrumentSetup(DbDatabaseC* database,
                                                         const DbZNTInstrumentSetupC* prototype);

  SDI::ZNTSetupDataC GetZNTSetupData() const;
  void SetZNTSetupData(const SDI::ZNTSetupDataC& data);
  double GetModificationTime() const;
  void SetModificationTime(double time);
  /// ERR_Foreign_Reference for a point, or an instrument, of another database.
  DbTechnicalPointRefC GetStationTechPoint() const;
  void SetStationTechPoint(const DbTechnicalPointRefC& point);
  DbTechnicalPointRefC GetSourceStationTechPoint() const;
  void SetSourceStationTechPoint(const DbTechnicalPointRefC& point);
  DbTechnicalPointRefC GetBackSideTechPoint() const;
  void SetBackSideTechPoint(const DbTechnicalPointRefC& point);
  DbInstrumentInfoRefC GetInstrumentInfo() const;
  void SetInstrumentInfo(const DbInstrumentInfoRefC& info);
};

class DbZNTInstrumentSetupRefC : public ReferenceHandleC<ZNTInstrumentSetupFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbZNTInstrumentSetupRefC() override;
};

class DbZNTInstrumentSetupIteratorC : public IteratorHandleC<ZNTInstrumentSetupFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbZNTInstrumentSetupIteratorC() override;
};

class DbZNTInstrumentSetupSortCriterionC : public SortCriterionHandleC<ZNTInstrumentSetupFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbZNTInstrumentSetupSortCriterionC() override;
};

class DbZNTInstrumentSetupExtentC : public ExtentHandleC<ZNTInstrumentSetupFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbZNTInstrumentSetupExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
