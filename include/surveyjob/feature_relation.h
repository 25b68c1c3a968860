// A feature's place among the parts of another one; the relations in which a feature is parent or
// child.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbFeatureRelationC : public ObjectHandleC<FeatureRelationFamily>,
                           public FeatureRelationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbFeatureRelationC() override;
  static DbFeatureRelationC* CreateFeatureRelation(DbDatabaseC* database);
  static DbFeatureRelationC* CreateFeatureRelation(DbDatabaseC* database,
                                                   const DbFeatureRelationC* prototype);
};

class DbFeatureRelationRefC : public ReferenceHandleC<FeatureRelationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFeatureRelationRefC() override;
};

class DbFeatureRelationIteratorC : public IteratorHandleC<FeatureRelationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFeatureRelationIteratorC() override;
};

class DbFeatureRelationSortCriterionC : public SortCriterionHandleC<FeatureRelationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFeatureRelationSortCriterionC() override;
};

class DbFeatureRelationExtentC : public ExtentHandleC<FeatureRelationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFeatureRelationExtentC() override;
};

class DbFeatureRelationFilterC : public FilterHandleC<FeatureRelationFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFeatureRelationFilterC() override;
};

class DbFeatureRelationFilterListC : public FilterListHandleC<FeatureRelationFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFeatureRelationFilterListC() override;
};

class DbFeatureRelationSetC : public ChildSetHandleC<FeatureRelationFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbFeatureRelationSetC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
