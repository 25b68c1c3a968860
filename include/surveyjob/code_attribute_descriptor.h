// One attribute of a code: its name, and the type, range, default and allowed values of what code
// attribute instances hold.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbCodeAttributeDescriptorC : public ObjectHandleC<CodeAttributeDescriptorFamily>,
                                   public CodeAttributeDescriptorTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeAttributeDescriptorC() override;
  static DbCodeAttributeDescriptorC* CreateCodeAttributeDescriptor(DbDatabaseC* database);
  static DbCodeAttributeDescriptorC* CreateCodeAttributeDescriptor(
      DbDatabaseC* database, const DbCodeAttributeDescriptorC* prototype);
};

class DbCodeAttributeDescriptorRefC : public ReferenceHandleC<CodeAttributeDescriptorFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbCodeAttributeDescriptorRefC() override;
};

class DbCodeAttributeDescriptorIteratorC : public IteratorHandleC<CodeAttributeDescriptorFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbCodeAttributeDescriptorIteratorC() override;
};

class DbCodeAttributeDescriptorSortCriterionC
    : public SortCriterionHandleC<CodeAttributeDescriptorFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbCodeAttributeDescriptorSortCriterionC() override;
};

class DbCodeAttributeDescriptorExtentC : public ExtentHandleC<CodeAttributeDescriptorFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbCodeAttributeDescriptorExtentC() override;
};

class DbCodeAttributeDescriptorFilterC : public FilterHandleC<CodeAttributeDescriptorFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbCodeAttributeDescriptorFilterC() override;
};

class DbCodeAttributeDescriptorFilterListC
    : public FilterListHandleC<CodeAttributeDescriptorFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbCodeAttributeDescriptorFilterListC() override;
};

class DbCodeAttributeDescriptorSetC : public ChildSetHandleC<CodeAttributeDescriptorFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbCodeAttributeDescriptorSetC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
