// One attribute of a code: its name, and the type, range, default and allowed values of what code
// attribute instances hold.
#pragma once

#include <memory>
#include <vector>

#include "object_layer/core/persistent.h"
#include "object_layer/core/variant.h"

namespace ODM {

class CodeAttributeDescriptorC : public PersistentC<CodeAttributeDescriptorC> {
public:
  using ConsistencyCheckResulT = CodeAttributeDescriptorTypes::ConsistencyCheckResulT;
  using ValueTypeT = VariantTypes::ValueTypeT;
  using PhysicalQuantityKindT = VariantTypes::PhysicalQuantityKindT;
  static constexpr std::uint32_t MAX_ATTR_DESCR_NAME_SIZE = 32;
  static constexpr std::uint32_t MAX_NUMBER_OF_CHOICE_LIST_ITEMS = 100;

  /// What the status says of the values.
  static constexpr std::uint32_t choiceListUsed = 1;
  static constexpr std::uint32_t rangeUsed = 2;
  static constexpr std::uint32_t defaultUsed = 64;
  static constexpr std::uint32_t lastValueUsed = 128;

  CodeAttributeDescriptorC() = default;
  explicit CodeAttributeDescriptorC(const wchar_t* name);
  /// From storage, with what peekValueContainer gave. ERR_Value_Does_Not_Fit_Type for values that
  /// contradict each other.
  CodeAttributeDescriptorC(const ObjectIdC& id, const wchar_t* name, std::uint32_t status,
                           std::unique_ptr<GenericResultC> values,
                           const d_RefC<CodeDescriptorC>& codeDescriptor);
  CodeAttributeDescriptorC(const CodeAttributeDescriptorC& other);
  CodeAttributeDescriptorC& operator=(const CodeAttributeDescriptorC& other);

  const wchar_t* getAttrDescrName() const { return name_.wcstr(); }
  void setAttrDescrName(const wchar_t* name) { setText(name_, name); }
  const d_RefC<CodeDescriptorC>& getCodeDescriptor() const { return codeDescriptor_; }
  void setCodeDescriptor(const d_RefC<CodeDescriptorC>& d) { setReference(codeDescriptor_, d); }
  std::uint32_t getCodeAttrDescrStatus() const { return status_; }
  void modifyCodeAttrDescrStatus(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(status_, set, clear);
  }

  /// Both follow the values: that of the last one given counts.
  ValueTypeT getValueType() const { return valueType_; }
  PhysicalQuantityKindT getPhysicalQuantityKind() const { return quantity_; }
  const VariantC& getRangeFrom() const { return rangeFrom_; }
  void setRangeFrom(const VariantC& value) { setValue(rangeFrom_, value); }
  const VariantC& getRangeTo() const { return rangeTo_; }
  void setRangeTo(const VariantC& value) { setValue(rangeTo_, value); }
  const VariantC& getDefault() const { return default_; }
  void setDefault(const VariantC& value) { setValue(default_, value); }
  const VariantC& getLastUsedValue() const { return lastUsedValue_; }
  void setLastUsedValue(const VariantC& value) { setValue(lastUsedValue_, value); }

  void clearChoiceList();
  /// A value without type changes nothing. ERR_Out_Of_Range for more than 100 values.
  void append2ChoiceList(const VariantC& value);
  /// False at the end of the list.
  bool getFirstChoiceListItem(VariantC& value);
  bool getNextChoiceListItem(VariantC& value);

  ConsistencyCheckResulT checkConsistency() const;
  /// All values in the form in which they are stored; null without any.
  std::unique_ptr<GenericResultC> peekValueContainer() const;
  /// A new instance, with the default value if that is used: in the descriptor's database, or a
  /// transient one, which the caller owns. ERR_Database_Closed when the database is gone.
  CodeAttributeInstanceC* createAttributeInstance(bool transientOnly) const;

  void listParts(PartsC& parts) override;

private:
  void setValue(VariantC& attribute, const VariantC& value);
  void follow(const VariantC& value);
  bool readValue(const GenericResultC& values, const char* key, VariantC& value);

  d_RefC<CodeDescriptorC> codeDescriptor_;
  WStringC<MAX_ATTR_DESCR_NAME_SIZE> name_;
  std::uint32_t status_ = 0;
  ValueTypeT valueType_ = 0;
  PhysicalQuantityKindT quantity_ = 0;
  VariantC rangeFrom_;
  VariantC rangeTo_;
  VariantC default_;
  VariantC lastUsedValue_;
  std::vector<VariantC> choiceList_;
  std::size_t cursor_ = 0;  // the item last given; the size of the list at its end
};

class CodeAttributeDescriptorParentFilterC
    : public ParentFilterC<CodeAttributeDescriptorParentFilterC, CodeAttributeDescriptorC, 801,
                           CodeDescriptorC> {
public:
  using ParentFilterC::meets_condition;
  using ParentFilterC::ParentFilterC;
  bool meets_condition(const CodeAttributeDescriptorC* descriptor) const override;
};

/// The attributes of a code.
class CodeAttributeDescriptorSetC
    : public ChildrenC<CodeAttributeDescriptorC, CodeAttributeDescriptorParentFilterC,
                       CodeAttributeDescriptorTypes::SC_CODE_DESCRIPTOR> {
public:
  using ChildrenC::ChildrenC;
};

}  // namespace ODM
