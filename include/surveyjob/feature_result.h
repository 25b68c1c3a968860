// What an application found out about a feature, with the feature's role in that application; the
// results of one application, and their filters.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbFeatureResultC : public ObjectHandleC<FeatureResultFamily>, public FeatureResultTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbFeatureResultC() override;
  static DbFeatureResultC* CreateFeatureResult(DbDatabaseC* database);
  static DbFeatureResultC* CreateFeatureResult(DbDatabaseC* database,
                                               const DbFeatureResultC* prototype);
};

class DbFeatureResultRefC : public ReferenceHandleC<FeatureResultFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFeatureResultRefC() override;
};

class DbFeatureResultIteratorC : public IteratorHandleC<FeatureResultFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFeatureResultIteratorC() override;
};

class DbFeatureResultSortCriterionC : public SortCriterionHandleC<FeatureResultFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFeatureResultSortCriterionC() override;
};

class DbFeatureResultExtentC : public ExtentHandleC<FeatureResultFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFeatureResultExtentC() override;
};

class DbFeatureResultFilterC : public FilterHandleC<FeatureResultFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFeatureResultFilterC() override;
};

class DbFeatureResultFilterListC : public FilterListHandleC<FeatureResultFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFeatureResultFilterListC() override;
};

class DbFeatureResultSetC : public ChildSetHandleC<FeatureResultFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbFeatureResultSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
