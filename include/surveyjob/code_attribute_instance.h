// The value of one attribute of a code at a point, a free code or a feature.
#pragma once

#include <surveyjob/handles.h>

namespace ODM {

class CodeAttributeInstanceParentFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbVariantC;

class DbCodeAttributeInstanceC : public ObjectHandleC<CodeAttributeInstanceFamily>,
                                 public CodeAttributeInstanceTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeAttributeInstanceC() override;
  static DbCodeAttributeInstanceC* CreateCodeAttributeInstance(DbDatabaseC* database);
  static DbCodeAttributeInstanceC* CreateCodeAttributeInstance(
      DbDatabaseC* database, const DbCodeAttributeInstanceC* prototype);

  /// ERR_Foreign_Reference for an attribute, or a code instance, of another database. That the
  /// attribute belongs to the instance's code is not asked for; a code instance has one value for
  /// an attribute (ERR_Duplicate_Key from the commit).
  DbCodeAttributeDescriptorRefC GetCodeAttributeDescriptor() const;
  void SetCodeAttributeDescriptor(const DbCodeAttributeDescriptorRefC& descriptor);
  DbCodeInstanceRefC GetCodeInstance() const;
  void SetCodeInstance(const DbCodeInstanceRefC& instance);
  DbVariantC GetAttributeValue() const;
  void SetAttributeValue(const DbVariantC& value);  // any value: see below

  /// Compares the value with the type, the quantity and the range that the attribute has; with a
  /// choice list in use there is no range, and the list is not searched. No value always complies.
  ComplianceCheckResultT CheckComplianceWithDescriptor() const;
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

struct CodeAttributeInstanceParentFilterKind {
  using Base = DbCodeAttributeInstanceFilterC;
  using Class = CodeAttributeInstanceParentFilterC;
};

/// The values of one code instance.
class DbCodeAttributeInstanceParentFilterC
    : public KindHandleC<CodeAttributeInstanceParentFilterKind> {
public:
  explicit DbCodeAttributeInstanceParentFilterC(const DbCodeInstanceRefC& parent);
  using KindHandleC::KindHandleC;
  ~DbCodeAttributeInstanceParentFilterC() override;

  DbCodeInstanceRefC GetParent() const;
  void SetParent(const DbCodeInstanceRefC& parent);
};

class DbCodeAttributeInstanceSetC : public ChildSetHandleC<CodeAttributeInstanceFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbCodeAttributeInstanceSetC() override;

  /// Searches from the beginning of what the iterator walks through and leaves it on the value of
  /// this attribute, or at the end: false.
  static bool FindByCodeAttributeDescriptor(DbCodeAttributeInstanceIteratorC& iterator,
                                            const DbCodeAttributeDescriptorRefC& descriptor);
};

}  // namespace ODM

#pragma GCC visibility pop
