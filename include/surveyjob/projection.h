// A map projection: its name and the parameters of its kind.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbProjectionC : public ObjectHandleC<ProjectionFamily>, public ReferenceSystemTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbProjectionC() override;
  static DbProjectionC* CreateProjection(DbDatabaseC* database);
  static DbProjectionC* CreateProjection(DbDatabaseC* database, const DbProjectionC* prototype);
};

class DbProjectionRefC : public ReferenceHandleC<ProjectionFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbProjectionRefC() override;
};

class DbProjectionIteratorC : public IteratorHandleC<ProjectionFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbProjectionIteratorC() override;
};

class DbProjectionSortCriterionC : public SortCriterionHandleC<ProjectionFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbProjectionSortCriterionC() override;
};

class DbProjectionExtentC : public ExtentHandleC<ProjectionFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbProjectionExtentC() override;
};

class DbProjectionFilterC : public FilterHandleC<ProjectionFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbProjectionFilterC() override;
};

class DbProjectionFilterListC : public FilterListHandleC<ProjectionFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbProjectionFilterListC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
