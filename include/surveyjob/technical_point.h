// A position of a point: measured, imported or computed.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbTechnicalPointC : public ObjectHandleC<TechnicalPointFamily>, public TechnicalPointTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbTechnicalPointC() override;
  static DbTechnicalPointC* CreateTechnicalPoint(DbDatabaseC* database);
  static DbTechnicalPointC* CreateTechnicalPoint(DbDatabaseC* database,
                                                 const DbTechnicalPointC* prototype);
};

class DbTechnicalPointRefC : public ReferenceHandleC<TechnicalPointFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbTechnicalPointRefC() override;
};

class DbTechnicalPointIteratorC : public IteratorHandleC<TechnicalPointFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbTechnicalPointIteratorC() override;
};

class DbTechnicalPointSortCriterionC : public SortCriterionHandleC<TechnicalPointFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbTechnicalPointSortCriterionC() override;
  using SortCriterionHandleC::GetSortCrit;
  using SortCriterionHandleC::GetSortOrder;
};

class DbTechnicalPointExtentC : public ExtentHandleC<TechnicalPointFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbTechnicalPointExtentC() override;
};

class DbTechnicalPointFilterC : public FilterHandleC<TechnicalPointFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbTechnicalPointFilterC() override;
};

class DbTechnicalPointFilterListC : public FilterListHandleC<TechnicalPointFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbTechnicalPointFilterListC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
