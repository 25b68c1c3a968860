// The value of one attribute of a code at a point, a free code or a feature.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbCodeAttributeInstanceC : public ObjectHandleC<CodeAttributeInstanceFamily>,
                                 public CodeAttributeInstanceTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeAttributeInstanceC() override;
  static DbCodeAttributeInstanceC* CreateCodeAttributeInstance(DbDatabaseC* database);
  static DbCodeAttributeInstanceC* CreateCodeAttributeInstance(
      DbDatabaseC* database, const DbCodeAttributeInstanceC* prototype);
};

class DbCodeAttributeInstanceRefC : public ReferenceHandleC<CodeAttributeInstanceFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbCodeAttributeInstanceRefC() override;
};

class DbCodeAttributeInstanceIteratorC : public IteratorHandleC<CodeAttributeInstanceFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbCodeAttributeInstanceIteratorC() override;
};

class DbCodeAttributeInstanceSortCriterionC
    : public SortCriterionHandleC<CodeAttributeInstanceFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbCodeAttributeInstanceSortCriterionC() override;
};

class DbCodeAttributeInstanceExtentC : public ExtentHandleC<CodeAttributeInstanceFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbCodeAttributeInstanceExtentC() override;
};

class DbCodeAttributeInstanceFilterC : public FilterHandleC<CodeAttributeInstanceFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbCodeAttributeInstanceFilterC() override;
};

class DbCodeAttributeInstanceFilterListC : public FilterListHandleC<CodeAttributeInstanceFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbCodeAttributeInstanceFilterListC() override;
};

class DbCodeAttributeInstanceSetC : public ChildSetHandleC<CodeAttributeInstanceFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbCodeAttributeInstanceSetC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
