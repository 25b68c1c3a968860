// A code that was recorded for itself, at no point and no feature.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbFreeCodeC : public ObjectHandleC<FreeCodeFamily>, public FreeCodeTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbFreeCodeC() override;
  static DbFreeCodeC* CreateFreeCode(DbDatabaseC* database);
  static DbFreeCodeC* CreateFreeCode(DbDatabaseC* database, const DbFreeCodeC* prototype);
};

class DbFreeCodeRefC : public ReferenceHandleC<FreeCodeFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFreeCodeRefC() override;
};

class DbFreeCodeIteratorC : public IteratorHandleC<FreeCodeFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFreeCodeIteratorC() override;
};

class DbFreeCodeSortCriterionC : public SortCriterionHandleC<FreeCodeFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFreeCodeSortCriterionC() override;
};

class DbFreeCodeExtentC : public ExtentHandleC<FreeCodeFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFreeCodeExtentC() override;
};

class DbFreeCodeFilterC : public FilterHandleC<FreeCodeFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFreeCodeFilterC() override;
};

class DbFreeCodeFilterListC : public FilterListHandleC<FreeCodeFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFreeCodeFilterListC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
