// One code of a job's code list: what it is called, how it is drawn and typed in, what it is for.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbCodeDescriptorC : public ObjectHandleC<CodeDescriptorFamily>, public CodeDescriptorTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeDescriptorC() override;
  static DbCodeDescriptorC* CreateCodeDescriptor(DbDatabaseC* database);
  static DbCodeDescriptorC* CreateCodeDescriptor(DbDatabaseC* database,
                                                 const DbCodeDescriptorC* prototype);
};

class DbCodeDescriptorRefC : public ReferenceHandleC<CodeDescriptorFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbCodeDescriptorRefC() override;
};

class DbCodeDescriptorIteratorC : public IteratorHandleC<CodeDescriptorFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbCodeDescriptorIteratorC() override;
};

class DbCodeDescriptorSortCriterionC : public SortCriterionHandleC<CodeDescriptorFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbCodeDescriptorSortCriterionC() override;
};

class DbCodeDescriptorExtentC : public ExtentHandleC<CodeDescriptorFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbCodeDescriptorExtentC() override;
};

class DbCodeDescriptorFilterC : public FilterHandleC<CodeDescriptorFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbCodeDescriptorFilterC() override;
};

class DbCodeDescriptorFilterListC : public FilterListHandleC<CodeDescriptorFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbCodeDescriptorFilterListC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
