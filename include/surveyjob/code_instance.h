// A code at a point, a free code or a feature; the codes of one of these.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class CodeInstParentFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbCodeInstanceC : public ObjectHandleC<CodeInstanceFamily>, public CodeInstanceTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeInstanceC() override;
  static DbCodeInstanceC* CreateCodeInstance(DbDatabaseC* database);
  static DbCodeInstanceC* CreateCodeInstance(DbDatabaseC* database,
                                             const DbCodeInstanceC* prototype);

  /// ERR_Foreign_Reference for a code, or an owner, of another database.
  DbCodeDescriptorRefC GetDescriptor() const;
  void SetDescriptor(const DbCodeDescriptorRefC& descriptor);
  /// What the code is at; no object has the same code twice (ERR_Duplicate_Key from the commit). A
  /// type that is given is not compared with the class of the owner.
  DbRefAnyC GetOwner() const;
  CodeOwnerTypeT GetOwnerType() const;
  void SetOwner(const DbAbstractPointRefC& point);
  void SetOwner(const DbFreeCodeRefC& freeCode);
  void SetOwner(const DbFeatureRefC& feature);
  void SetOwner(const DbRefAnyC& owner, CodeOwnerTypeT type);
  std::uint8_t GetCodeInstStatus() const;
  void ModifyCodeInstStatus(std::uint8_t set, std::uint8_t clear);
  double GetLastEditTime() const;
  void SetLastEditTime(double time);
  /// The values of the code's attributes. The set belongs to the code instance.
  const DbCodeAttributeInstanceSetC* GetCodeAttributeInstanceSet() const;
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

struct CodeInstParentFilterKind {
  using Base = DbCodeInstanceFilterC;
  using Class = CodeInstParentFilterC;
};

/// The codes at one object. Only its type and its unique id count, not its database.
class DbCodeInstParentFilterC : public KindHandleC<CodeInstParentFilterKind> {
public:
  using CodeOwnerTypeT = CodeInstanceTypes::CodeOwnerTypeT;

  DbCodeInstParentFilterC(const DbRefAnyC& parent, CodeOwnerTypeT type);
  using KindHandleC::KindHandleC;
  ~DbCodeInstParentFilterC() override;

  DbRefAnyC GetParentReference() const;
  CodeOwnerTypeT GetParentType() const;
  void SetParent(const DbAbstractPointRefC& point);
  void SetParent(const DbFreeCodeRefC& freeCode);
  void SetParent(const DbFeatureRefC& feature);
  void SetParent(const DbRefAnyC& parent, CodeOwnerTypeT type);
};

/// The codes at a point, a free code or a feature, which hands out the set.
class DbCodeInstanceSetC : public ChildSetHandleC<CodeInstanceFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbCodeInstanceSetC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
