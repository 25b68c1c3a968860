// A line, an area or another figure of the survey, built from points.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbFeatureC : public ObjectHandleC<FeatureFamily>, public FeatureTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbFeatureC() override;
  static DbFeatureC* CreateFeature(DbDatabaseC* database);
  static DbFeatureC* CreateFeature(DbDatabaseC* database, const DbFeatureC* prototype);
};

class DbFeatureRefC : public ReferenceHandleC<FeatureFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFeatureRefC() override;
};

class DbFeatureIteratorC : public IteratorHandleC<FeatureFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFeatureIteratorC() override;
};

class DbFeatureSortCriterionC : public SortCriterionHandleC<FeatureFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFeatureSortCriterionC() override;
  using SortCriterionHandleC::GetSortCrit;
  using SortCriterionHandleC::GetSortOrder;
};

class DbFeatureExtentC : public ExtentHandleC<FeatureFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFeatureExtentC() override;
};

class DbFeatureFilterC : public FilterHandleC<FeatureFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFeatureFilterC() override;
};

class DbFeatureFilterListC : public FilterListHandleC<FeatureFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFeatureFilterListC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
