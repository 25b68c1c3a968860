// One attribute of a code: its name, and the type, range, default and allowed values of what code
// attribute instances hold.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class CodeAttributeDescriptorParentFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbGenericResultC;
class DbVariantC;

class DbCodeAttributeDescriptorC : public ObjectHandleC<CodeAttributeDescriptorFamily>,
                                   public CodeAttributeDescriptorTypes {
public:
  using ValueTypeT = VariantTypes::ValueTypeT;
  using PhysicalQuantityKindT = VariantTypes::PhysicalQuantityKindT;

  DbCodeAttributeDescriptorC() = default;
  explicit DbCodeAttributeDescriptorC(const wchar_t* name);
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeAttributeDescriptorC() override;
  static DbCodeAttributeDescriptorC* CreateCodeAttributeDescriptor(DbDatabaseC* database);
  static DbCodeAttributeDescriptorC* CreateCodeAttributeDescriptor(
      DbDatabaseC* database, const DbCodeAttributeDescriptorC* prototype);

  const wchar_t* GetAttrDescrName() const;
  void SetAttrDescrName(const wchar_t* name);  // 32 characters
  DbCodeDescriptorRefC GetCodeDescriptor() const;
  /// ERR_Foreign_Reference for a code of another database.
  void SetCodeDescriptor(const DbCodeDescriptorRefC& descriptor);
  /// Says which of the values below are used: 1 the choice list, 2 the range, 64 the default, 128
  /// the last used value.
  std::uint16_t GetCodeAttrDescrStatus() const;
  void ModifyCodeAttrDescrStatus(std::uint16_t set, std::uint16_t clear);

  /// Type and quantity are those of the value that was given last; none of the others is changed or
  /// refused for that. An attribute that takes any text has them from a default, used or not. A
  /// value without quantity leaves the former one: what was a distance becomes a text only after a
  /// commit without any value.
  ValueTypeT GetValueType() const;
  PhysicalQuantityKindT GetPhysicalQuantityKind() const;
  DbVariantC GetRangeFrom() const;
  void SetRangeFrom(const DbVariantC& value);
  DbVariantC GetRangeTo() const;
  void SetRangeTo(const DbVariantC& value);
  DbVariantC GetDefault() const;
  void SetDefault(const DbVariantC& value);
  DbVariantC GetLastUsedValue() const;
  void SetLastUsedValue(const DbVariantC& value);

  void ClearChoiceList();
  /// A value without type is ignored. ERR_Out_Of_Range for more than 100 values.
  void Append2ChoiceList(const DbVariantC& value);
  /// False, with the value untouched, at the end of the list. The place in the list belongs to the
  /// object: all who walk through it move the same one.
  bool GetFirstChoiceListItem(DbVariantC& value);
  bool GetNextChoiceListItem(DbVariantC& value);

  /// Whether the values that are used are there, and all values of one type and quantity. What is
  /// not consistent is refused by the commit: ERR_Inconsistent_Object, with the result's number.
  ConsistencyCheckResulT CheckConsistency() const;
  /// A copy of all values, in the form in which they are stored; null without any. It goes with its
  /// handle, which the caller deletes unless an object takes the copy (SetGenericResult).
  DbGenericResultC* PeekValueContainer() const;
  /// A new value for this attribute, the default if that is used. In the descriptor's database; a
  /// transient one if wanted, or when the descriptor is transient itself. That one goes with its
  /// handle, which the caller deletes.
  DbCodeAttributeInstanceC* CreateAttributeInstance(bool transient);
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

struct CodeAttributeDescriptorParentFilterKind {
  using Base = DbCodeAttributeDescriptorFilterC;
  using Class = CodeAttributeDescriptorParentFilterC;
};

/// The attributes of one code.
class DbCodeAttributeDescriptorParentFilterC
    : public KindHandleC<CodeAttributeDescriptorParentFilterKind> {
public:
  explicit DbCodeAttributeDescriptorParentFilterC(const DbCodeDescriptorRefC& parent);
  using KindHandleC::KindHandleC;
  ~DbCodeAttributeDescriptorParentFilterC() override;

  DbCodeDescriptorRefC GetParent() const;
  void SetParent(const DbCodeDescriptorRefC& parent);
};

class DbCodeAttributeDescriptorSetC : public ChildSetHandleC<CodeAttributeDescriptorFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbCodeAttributeDescriptorSetC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
