// One code of a job's code list: what it is called, how it is drawn and typed in, what it is for.
// Code instances attach it to points, free codes and features.
#pragma once

#include <vector>

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeAttributeDescriptorSetC;

class CodeDescriptorC : public PersistentC<CodeDescriptorC> {
public:
  using IntendedUseKindT = CodeDescriptorTypes::IntendedUseKindT;
  static constexpr std::uint32_t MAX_CODE_ID_SIZE = 16;
  static constexpr std::uint32_t MAX_DESCRIPTION_SIZE = 32;
  static constexpr std::uint32_t MAX_ALPHA_SHORTCUT = 3;
  static constexpr std::uint32_t noShortCut = 0x7FFFFFFF;

  CodeDescriptorC() = default;
  explicit CodeDescriptorC(const wchar_t* codeId);
  /// From storage.
  CodeDescriptorC(const ObjectIdC& id, IntendedUseKindT intendedUse, const wchar_t* codeId,
                  const wchar_t* description, const d_RefC<CodeGroupC>& codeGroup,
                  std::uint32_t shortCut, double lastModificationTime, double lastUsageTime,
                  const DisplayAttributesC& displayAttributes, std::uint16_t status);

  IntendedUseKindT getIntendedUse() const { return intendedUse_; }
  void setIntendedUse(IntendedUseKindT use) { set(intendedUse_, use); }
  const wchar_t* getCodeId() const { return codeId_.wcstr(); }
  void setCodeId(const wchar_t* id) { setText(codeId_, id); }
  const wchar_t* getDescription() const { return description_.wcstr(); }
  void setDescription(const wchar_t* description) { setText(description_, description); }
  const d_RefC<CodeGroupC>& getCodeGroup() const { return codeGroup_; }
  void setCodeGroup(const d_RefC<CodeGroupC>& group) { setReference(codeGroup_, group); }
  double getLastModificationTime() const { return lastModificationTime_; }
  void setLastModificationTime(double time) { set(lastModificationTime_, time); }
  double getLastUsageTime() const { return lastUsageTime_; }
  void setLastUsageTime(double time) { set(lastUsageTime_, time); }
  const DisplayAttributesC& getDisplayAttributes() const { return displayAttributes_; }
  void setDisplayAttributes(const DisplayAttributesC& a) { set(displayAttributes_, a); }

  /// What is typed in for the code. As a number: 0x7FFFFFFF is none; with the highest bit up to
  /// three characters, the first in the lowest byte; anything else is the number itself. As a text
  /// it has at most three characters, and digits are a number unless they begin with 0.
  std::uint32_t getShortCut() const { return shortCut_; }
  void setShortCut(std::uint32_t shortCut);
  const wchar_t* getWcharShortCut() const { return textShortCut_.wcstr(); }
  void setWcharShortCut(const wchar_t* text);

  std::uint16_t getStatus() const { return status_; }
  void modifyStatus(std::uint16_t set, std::uint16_t clear);
  /// 0, 1 or 2, kept in two bits of the status. Any other value changes nothing.
  std::uint16_t getStringableFlag() const;
  void setStringableFlag(std::uint16_t flag);

  const CodeAttributeDescriptorSetC& getCodeAttributeDescriptorSet() const;
  /// A new instance of this code: in the descriptor's database, or a transient one, which the
  /// caller owns. ERR_Database_Closed when the database is gone.
  CodeInstanceC* createCodeInstance(bool transientOnly) const;

  void listParts(PartsC& parts) override;

private:
  IntendedUseKindT intendedUse_ = 0;
  WStringC<MAX_CODE_ID_SIZE> codeId_;
  WStringC<MAX_DESCRIPTION_SIZE> description_;
  d_RefC<CodeGroupC> codeGroup_;
  std::uint32_t shortCut_ = noShortCut;
  WStringC<10> textShortCut_;  // always the same shortcut as the number
  double lastModificationTime_ = 0;
  double lastUsageTime_ = 0;
  DisplayAttributesC displayAttributes_;
  std::uint16_t status_ = 0;
  OwnSetC<CodeAttributeDescriptorSetC> attributeDescriptors_;
};

/// A mask of intended uses: bit n is kind n.
class CodeDescrIntendedUseFilterC
    : public KindOfFilterC<CodeDescrIntendedUseFilterC, CodeDescriptorC, 701> {
public:
  CodeDescrIntendedUseFilterC(std::uint32_t intendedUse, bool exclusionMode)
      : intendedUse_(intendedUse), exclusionMode_(exclusionMode) {}

  std::uint32_t getIntendedUse() const { return intendedUse_; }
  void setIntendedUse(std::uint32_t use) { intendedUse_ = use; }
  /// All uses but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  std::uint32_t intendedUse_;
  bool exclusionMode_;
};

class CodeDescrGroupFilterC : public KindOfFilterC<CodeDescrGroupFilterC, CodeDescriptorC, 702> {
public:
  CodeDescrGroupFilterC() = default;
  CodeDescrGroupFilterC(const d_RefC<CodeGroupC>& group, bool exclusionMode)
      : groups_{group}, exclusionMode_(exclusionMode) {}

  void appendCodeGroup(const d_RefC<CodeGroupC>& group) { groups_.push_back(group); }
  void clearCodeGroups() { groups_.clear(); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(groups_.size()); }
  const d_RefC<CodeGroupC>& getCodeGroupAt(std::uint32_t index) const {
    return valueAt(groups_, index);
  }
  /// All groups but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  std::vector<d_RefC<CodeGroupC>> groups_;
  bool exclusionMode_ = false;
};

}  // namespace ODM
