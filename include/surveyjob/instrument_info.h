// An instrument that took part in a job.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Gives a program typed handles on the instruments of a job database. The five classes share one
// family argument, which binds object, reference, iterator, sort criterion and extent to the same
// kind of record. Their constructors come from the handle templates; only the object handle adds
// calls of its own, for creating an instrument and for its data and group.
class DbInstrumentInfoC : public ObjectHandleC<InstrumentInfoFamily>, public InstrumentTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbInstrumentInfoC() override;
  static DbInstrumentInfoC* CreateInstrumentInfo(DbDatabaseC* database);
  static DbInstrumentInfoC* CreateInstrumentInfo(DbDatabaseC* database,
                                                 const DbInstrumentInfoC* prototype);

  // Returned by value: a change to the result reaches the instrument only when it is passed to
  // SetInstrumentInfoData.
  SDI::InstrumentInfoDataC GetInstrumentInfoData() const;
  void SetInstrumentInfoData(const SDI::InstrumentInfoDataC& data);
  SDI::PositionC::InstrumentGroupKindT GetInstrumentGroup() const;
  void SetInstrumentGroup(SDI::PositionC::InstrumentGroupKindT group);
};

class DbInstrumentInfoRefC : public ReferenceHandleC<InstrumentInfoFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbInstrumentInfoRefC() override;
};

class DbInstrumentInfoIteratorC : public IteratorHandleC<InstrumentInfoFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbInstrumentInfoIteratorC() override;
};

class DbInstrumentInfoSortCriterionC : public SortCriterionHandleC<InstrumentInfoFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbInstrumentInfoSortCriterionC() override;
};

class DbInstrumentInfoExtentC : public ExtentHandleC<InstrumentInfoFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbInstrumentInfoExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
