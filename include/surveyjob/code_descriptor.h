// One code of a job's code list: what it is called, how it is drawn and typed in, what it is for.
// Code instances attach it to points, free codes and features.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class CodeDescrGroupFilterC;
class CodeDescrIntendedUseFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbCodeDescriptorC : public ObjectHandleC<CodeDescriptorFamily>, public CodeDescriptorTypes {
public:
  DbCodeDescriptorC() = default;
  explicit DbCodeDescriptorC(const wchar_t* codeId);
  using ObjectHandleC::ObjectHandleC;
  ~DbCodeDescriptorC() override;
  static DbCodeDescriptorC* CreateCodeDescriptor(DbDatabaseC* database);
  static DbCodeDescriptorC* CreateCodeDescriptor(DbDatabaseC* database,
                                                 const DbCodeDescriptorC* prototype);

  /// No two codes of a job have both the same id and the same use, or the same shortcut:
  /// ERR_Duplicate_Key from the commit.
  const wchar_t* GetCodeId() const;
  void SetCodeId(const wchar_t* id);  // 16 characters
  IntendedUseKindT GetIntendedUse() const;
  void SetIntendedUse(IntendedUseKindT use);
  const wchar_t* GetDescription() const;
  void SetDescription(const wchar_t* description);  // 32 characters
  DbCodeGroupRefC GetCodeGroup() const;
  /// ERR_Foreign_Reference for a group of another database.
  void SetCodeGroup(const DbCodeGroupRefC& group);

  /// What is typed in for the code, as a number and as a text; each follows the other one.
  /// 0x7FFFFFFF is none. With the highest bit it is up to three characters, the first in the lowest
  /// byte, and comes first in the order of the shortcuts; anything else is the number itself.
  std::uint32_t GetShortCut() const;
  void SetShortCut(std::uint32_t shortCut);
  /// At most three characters. Digits are a number, unless they begin with 0; a character
  /// above U+00FE becomes a space.
  const wchar_t* GetWcharShortCut() const;
  void SetWcharShortCut(const wchar_t* text);

  double GetLastModificationTime() const;
  void SetLastModificationTime(double time);
  double GetLastUsageTime() const;
  void SetLastUsageTime(double time);
  SDI::DisplayAttributesC GetDisplayAttributes() const;
  void SetDisplayAttributes(const SDI::DisplayAttributesC& attributes);
  std::uint16_t GetStatus() const;
  void ModifyStatus(std::uint16_t set, std::uint16_t clear);
  /// 0, 1 or 2, kept in the bits 4 and 8 of the status. Any other value changes nothing.
  std::uint16_t GetStringableFlag() const;
  void SetStringableFlag(std::uint16_t flag);

  /// A new instance of this code, in the descriptor's database; a transient one if wanted, or when
  /// the descriptor is transient itself. That one goes with its handle, which the caller deletes.
  DbCodeInstanceC* CreateCodeInstance(bool transient);
  /// The attributes of this code. The set belongs to it.
  const DbCodeAttributeDescriptorSetC* GetCodeAttributeDescriptorSet() const;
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

struct CodeDescrGroupFilterKind {
  using Base = DbCodeDescriptorFilterC;
  using Class = CodeDescrGroupFilterC;
};

/// The codes of certain groups, or of all others. Without groups it admits everything.
class DbCodeDescrGroupFilterC : public KindHandleC<CodeDescrGroupFilterKind> {
public:
  DbCodeDescrGroupFilterC();
  DbCodeDescrGroupFilterC(const DbCodeGroupRefC& group, bool exclusion);
  using KindHandleC::KindHandleC;
  ~DbCodeDescrGroupFilterC() override;

  void AppendCodeGroup(const DbCodeGroupRefC& group);
  int GetCount() const;
  DbCodeGroupRefC GetCodeGroupAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearCodeGroups();
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

struct CodeDescrIntendedUseFilterKind {
  using Base = DbCodeDescriptorFilterC;
  using Class = CodeDescrIntendedUseFilterC;
};

/// Codes for certain uses, or for all others. The mask has bit n for use n, 0 to 6;
/// ERR_Invalid_Enum_Value from a query with other bits. A mask of 0 admits everything.
class DbCodeDescrIntendedUseFilterC : public KindHandleC<CodeDescrIntendedUseFilterKind> {
public:
  explicit DbCodeDescrIntendedUseFilterC(std::uint32_t intendedUse = 0, bool exclusion = false);
  using KindHandleC::KindHandleC;
  ~DbCodeDescrIntendedUseFilterC() override;

  std::uint32_t GetIntendedUse() const;
  void SetIntendedUse(std::uint32_t intendedUse);
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

}  // namespace ODM

#pragma GCC visibility pop
