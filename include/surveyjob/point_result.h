// What an application found out about a technical point, with the point's role in that application;
// the results of one application, and their filters.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbPointResultC : public ObjectHandleC<PointResultFamily>, public PointResultTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbPointResultC() override;
  static DbPointResultC* CreatePointResult(DbDatabaseC* database);
  static DbPointResultC* CreatePointResult(DbDatabaseC* database, const DbPointResultC* prototype);
};

class DbPointResultRefC : public ReferenceHandleC<PointResultFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbPointResultRefC() override;
};

class DbPointResultIteratorC : public IteratorHandleC<PointResultFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbPointResultIteratorC() override;
};

class DbPointResultSortCriterionC : public SortCriterionHandleC<PointResultFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbPointResultSortCriterionC() override;
};

class DbPointResultExtentC : public ExtentHandleC<PointResultFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbPointResultExtentC() override;
};

class DbPointResultFilterC : public FilterHandleC<PointResultFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbPointResultFilterC() override;
};

class DbPointResultFilterListC : public FilterListHandleC<PointResultFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbPointResultFilterListC() override;
};

class DbPointResultSetC : public ChildSetHandleC<PointResultFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbPointResultSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
