// A named group of codes in a job's code list.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

#pragma GCC visibility push(default)

namespace ODM {

// Ties the handle templates to code groups: CodeGroupFamily is the argument of each base, so
// object, reference, iterator, sort criterion and extent belong together.
class DbCodeGroupC : public ObjectHandleC<CodeGroupFamily>, public CodeGroupTypes {
public:
  // Has to be declared: the constructor below suppresses the implicit one, and inheriting
  // constructors brings in no default constructor.
  DbCodeGroupC() = default;
  // Explicit, so that a plain text does not turn into a group unasked.
  explicit DbCodeGroupC(const wchar_t* name);
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeGroupC() override;
  static DbCodeGroupC* CreateCodeGroup(DbDatabaseC* database);
  static DbCodeGroupC* CreateCodeGroup(DbDatabaseC* database, const DbCodeGroupC* prototype);

  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);  // 32 characters
  std::uint8_t GetStatus() const;
  void ModifyStatus(std::uint8_t set, std::uint8_t clear);
};

// Without the using-declaration for operator=, the implicit copy assignment would hide the
// assignments of the base.
class DbCodeGroupRefC : public ReferenceHandleC<CodeGroupFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbCodeGroupRefC() override;
};

class DbCodeGroupIteratorC : public IteratorHandleC<CodeGroupFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbCodeGroupIteratorC() override;
};

class DbCodeGroupSortCriterionC : public SortCriterionHandleC<CodeGroupFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbCodeGroupSortCriterionC() override;
};

class DbCodeGroupExtentC : public ExtentHandleC<CodeGroupFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbCodeGroupExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
