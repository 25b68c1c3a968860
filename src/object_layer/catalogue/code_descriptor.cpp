#include "object_layer/catalogue/code_descriptor.h"

#include <algorithm>
#include <string>

#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/catalogue/create_beside.h"
#include "object_layer/core/raise.h"

namespace ODM {

namespace {

constexpr std::uint32_t isText = 0x80000000;
constexpr std::uint16_t stringableBits[] = {4, 8};

std::wstring textOf(std::uint32_t shortCut) {
  if (shortCut == CodeDescriptorC::noShortCut) {
    return {};
  }
  if ((shortCut & isText) == 0) {
    return std::to_wstring(shortCut);
  }
  std::wstring text;
  for (unsigned place = 0; place < CodeDescriptorC::MAX_ALPHA_SHORTCUT; ++place) {
    const wchar_t character = shortCut >> (8 * place) & 0xFF;
    if (character == 0) {
      break;
    }
    text += character;
  }
  return text;
}

std::uint32_t numberOf(const std::wstring& text) {
  if (text.empty()) {
    return CodeDescriptorC::noShortCut;
  }
  bool isNumber = text[0] != L'0';
  std::uint32_t number = 0;
  std::uint32_t packed = 0;
  for (std::size_t place = 0; place < text.size(); ++place) {
    isNumber = isNumber && text[place] >= L'0' && text[place] <= L'9';
    number = number * 10 + static_cast<std::uint32_t>(text[place] - L'0');
    packed |= static_cast<std::uint32_t>(text[place]) << (8 * place);
  }
  return isNumber ? number : packed | isText;
}

}  // namespace

CodeDescriptorC::CodeDescriptorC(const wchar_t* codeId)
    : codeId_(checkedText<MAX_CODE_ID_SIZE>(codeId)) {}

CodeDescriptorC::CodeDescriptorC(const ObjectIdC& id, IntendedUseKindT intendedUse,
                                 const wchar_t* codeId, const wchar_t* description,
                                 const d_RefC<CodeGroupC>& codeGroup, std::uint32_t shortCut,
                                 double lastModificationTime, double lastUsageTime,
                                 const DisplayAttributesC& displayAttributes, std::uint16_t status)
    : intendedUse_(intendedUse),
      codeId_(checkedText<MAX_CODE_ID_SIZE>(codeId)),
      description_(checkedText<MAX_DESCRIPTION_SIZE>(description)),
      codeGroup_(codeGroup),
      shortCut_(shortCut),
      textShortCut_(textOf(shortCut).c_str()),
      lastModificationTime_(lastModificationTime),
      lastUsageTime_(lastUsageTime),
      displayAttributes_(displayAttributes),
      status_(status) {
  becomeStored(id);
}

void CodeDescriptorC::setShortCut(std::uint32_t shortCut) {
  mark_modified();
  shortCut_ = shortCut;
  textShortCut_ = WStringC<10>(textOf(shortCut).c_str());
}

void CodeDescriptorC::setWcharShortCut(const wchar_t* text) {
  std::wstring narrow = !text ? L"" : text;
  if (WStringC<10>::wstrlen(narrow.c_str()) > MAX_ALPHA_SHORTCUT) {
    refuseText(text, MAX_ALPHA_SHORTCUT);
  }
  std::replace_if(narrow.begin(), narrow.end(), [](wchar_t c) { return c >= 255; }, L' ');
  mark_modified();
  shortCut_ = numberOf(narrow);
  textShortCut_ = WStringC<10>(narrow.c_str());
}

void CodeDescriptorC::modifyStatus(std::uint16_t toSet, std::uint16_t toClear) {
  set(status_, static_cast<std::uint16_t>(modifiedFlags(status_, toSet, toClear)));
}

std::uint16_t CodeDescriptorC::getStringableFlag() const {
  const bool one = (status_ & stringableBits[0]) != 0;
  const bool two = (status_ & stringableBits[1]) != 0;
  return one == two ? 0 : one ? 1 : 2;
}

void CodeDescriptorC::setStringableFlag(std::uint16_t flag) {
  if (flag > 2) {
    mark_modified();
    return;
  }
  modifyStatus(flag == 0 ? 0 : stringableBits[flag - 1], flag == 0   ? 12
                                                         : flag == 1 ? stringableBits[1]
                                                                     : stringableBits[0]);
}

const CodeAttributeDescriptorSetC& CodeDescriptorC::getCodeAttributeDescriptorSet() const {
  return attributeDescriptors_.get(this);
}

CodeInstanceC* CodeDescriptorC::createCodeInstance(bool transientOnly) const {
  CodeInstanceC* const instance = createBeside<CodeInstanceC>(*this, transientOnly);
  instance->setDescriptor(d_RefC<CodeDescriptorC>(this));
  return instance;
}

void CodeDescriptorC::listParts(PartsC& parts) {
  parts.add(codeGroup_);
}

}  // namespace ODM
