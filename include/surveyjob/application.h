// A run of a field program: what it was, what it worked with and what it left behind.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbApplicationC : public ObjectHandleC<ApplicationFamily>, public ApplicationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbApplicationC() override;
  static DbApplicationC* CreateApplication(DbDatabaseC* database);
  static DbApplicationC* CreateApplication(DbDatabaseC* database, const DbApplicationC* prototype);
};

class DbApplicationRefC : public ReferenceHandleC<ApplicationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbApplicationRefC() override;
};

class DbApplicationIteratorC : public IteratorHandleC<ApplicationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbApplicationIteratorC() override;
};

class DbApplicationSortCriterionC : public SortCriterionHandleC<ApplicationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbApplicationSortCriterionC() override;
};

class DbApplicationExtentC : public ExtentHandleC<ApplicationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbApplicationExtentC() override;
};

class DbApplicationFilterC : public FilterHandleC<ApplicationFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbApplicationFilterC() override;
};

class DbApplicationFilterListC : public FilterListHandleC<ApplicationFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbApplicationFilterListC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
