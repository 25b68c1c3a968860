// A code at a point, a free code or a feature; the codes of one of these.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbCodeInstanceC : public ObjectHandleC<CodeInstanceFamily>, public CodeInstanceTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeInstanceC() override;
  static DbCodeInstanceC* CreateCodeInstance(DbDatabaseC* database);
  static DbCodeInstanceC* CreateCodeInstance(DbDatabaseC* database,
                                             const DbCodeInstanceC* prototype);
};

class DbCodeInstanceRefC : public ReferenceHandleC<CodeInstanceFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbCodeInstanceRefC() override;
};

class DbCodeInstanceIteratorC : public IteratorHandleC<CodeInstanceFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbCodeInstanceIteratorC() override;
};

class DbCodeInstanceSortCriterionC : public SortCriterionHandleC<CodeInstanceFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbCodeInstanceSortCriterionC() override;
};

class DbCodeInstanceExtentC : public ExtentHandleC<CodeInstanceFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbCodeInstanceExtentC() override;
};

class DbCodeInstanceFilterC : public FilterHandleC<CodeInstanceFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbCodeInstanceFilterC() override;
};

class DbCodeInstanceFilterListC : public FilterListHandleC<CodeInstanceFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbCodeInstanceFilterListC() override;
};

class DbCodeInstanceSetC : public ChildSetHandleC<CodeInstanceFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbCodeInstanceSetC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
