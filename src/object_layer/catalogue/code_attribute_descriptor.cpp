#include "object_layer/catalogue/code_attribute_descriptor.h"

#include <string>

#include "object_layer/catalogue/code_attribute_instance.h"
#include "object_layer/catalogue/create_beside.h"
#include "object_layer/core/raise.h"

namespace ODM {

namespace {

// The keys of the values in their container; those of the choice list are "_0", "_1", ...
constexpr const char* rangeFromKey = "_rf";
constexpr const char* rangeToKey = "_rt";
constexpr const char* defaultKey = "_d";
constexpr const char* lastUsedKey = "_lu";

std::string itemKey(std::size_t place) {
  return std::string("_").append(std::to_string(place));
}

}  // namespace

CodeAttributeDescriptorC::CodeAttributeDescriptorC(const wchar_t* name)
    : name_(checkedText<MAX_ATTR_DESCR_NAME_SIZE>(name)) {}

CodeAttributeDescriptorC::CodeAttributeDescriptorC(const ObjectIdC& id, const wchar_t* name,
                                                   std::uint32_t status,
                                                   std::unique_ptr<GenericResultC> values,
                                                   const d_RefC<CodeDescriptorC>& codeDescriptor)
    : codeDescriptor_(codeDescriptor),
      name_(checkedText<MAX_ATTR_DESCR_NAME_SIZE>(name)),
      status_(status) {
  if (values) {
    readValue(*values, rangeFromKey, rangeFrom_);
    readValue(*values, rangeToKey, rangeTo_);
    readValue(*values, defaultKey, default_);
    readValue(*values, lastUsedKey, lastUsedValue_);
    VariantC item;
    while (readValue(*values, itemKey(choiceList_.size()).c_str(), item)) {
      choiceList_.push_back(item);
    }
    cursor_ = choiceList_.size();
  }
  if (checkConsistency() != CodeAttributeDescriptorTypes::CC_Consistent) {
    raise(ERR_Value_Does_Not_Fit_Type);
  }
  becomeStored(id);
  refreshReferenceIds();  // the values may name no database
}

CodeAttributeDescriptorC::CodeAttributeDescriptorC(const CodeAttributeDescriptorC& other)
    : CodeAttributeDescriptorC() {
  *this = other;
}

CodeAttributeDescriptorC& CodeAttributeDescriptorC::operator=(
    const CodeAttributeDescriptorC& other) {
  if (this != &other) {
    codeDescriptor_ = other.codeDescriptor_;
    name_ = other.name_;
    status_ = other.status_;
    valueType_ = other.valueType_;
    quantity_ = other.quantity_;
    rangeFrom_ = other.rangeFrom_;
    rangeTo_ = other.rangeTo_;
    default_ = other.default_;
    lastUsedValue_ = other.lastUsedValue_;
    choiceList_ = other.choiceList_;
    cursor_ = choiceList_.size();
  }
  return *this;
}

bool CodeAttributeDescriptorC::readValue(const GenericResultC& values, const char* key,
                                         VariantC& value) {
  if (!values.getVariant(key, value)) {
    return false;
  }
  if (value.getValueType() != 0) {
    valueType_ = value.getValueType();
    quantity_ = value.getPhysicalQuantity();
  }
  return true;
}

void CodeAttributeDescriptorC::follow(const VariantC& value) {
  if (value.getValueType() != 0) {
    valueType_ = value.getValueType();
    if (value.getPhysicalQuantity() != 0) {
      quantity_ = value.getPhysicalQuantity();
    }
  }
}

void CodeAttributeDescriptorC::setValue(VariantC& attribute, const VariantC& value) {
  mark_modified();
  follow(value);
  attribute = value;
}

void CodeAttributeDescriptorC::clearChoiceList() {
  mark_modified();
  choiceList_.clear();
  cursor_ = 0;
}

void CodeAttributeDescriptorC::append2ChoiceList(const VariantC& value) {
  if (value.getValueType() == 0) {
    return;
  }
  if (choiceList_.size() >= MAX_NUMBER_OF_CHOICE_LIST_ITEMS) {
    raise(ERR_Out_Of_Range);
  }
  mark_modified();
  const bool isAtEnd = cursor_ == choiceList_.size();
  choiceList_.push_back(value);
  cursor_ += isAtEnd ? 1 : 0;
  follow(value);
}

bool CodeAttributeDescriptorC::getFirstChoiceListItem(VariantC& value) {
  cursor_ = 0;
  if (choiceList_.empty()) {
    return false;
  }
  value = choiceList_.front();
  return true;
}

bool CodeAttributeDescriptorC::getNextChoiceListItem(VariantC& value) {
  if (cursor_ == choiceList_.size() || ++cursor_ == choiceList_.size()) {
    return false;
  }
  value = choiceList_[cursor_];
  return true;
}

CodeAttributeDescriptorC::ConsistencyCheckResulT CodeAttributeDescriptorC::checkConsistency()
    const {
  using Types = CodeAttributeDescriptorTypes;
  const auto isSet = [](const VariantC& value) { return value.getValueType() != 0; };
  if ((status_ & choiceListUsed) != 0 && choiceList_.empty()) {
    return Types::CC_Choice_List_Empty;
  }
  if ((status_ & rangeUsed) != 0) {
    if (!isSet(rangeFrom_) || !isSet(rangeTo_)) {
      return Types::CC_Range_Undefined;
    }
    if (rangeFrom_.getPhysicalQuantity() != rangeTo_.getPhysicalQuantity()) {
      return Types::CC_Other_Quantity;
    }
  }
  if ((status_ & defaultUsed) != 0 && !isSet(default_)) {
    return Types::CC_Default_Undefined;
  }
  if ((status_ & lastValueUsed) != 0 && !isSet(lastUsedValue_)) {
    return Types::CC_Last_Value_Undefined;
  }
  if (valueType_ == 0) {
    return Types::CC_Consistent;
  }
  const auto check = [this](const VariantC& value) -> ConsistencyCheckResulT {
    return value.getValueType() != valueType_         ? Types::CC_Other_Value_Type
           : value.getPhysicalQuantity() != quantity_ ? Types::CC_Other_Quantity
                                                      : Types::CC_Consistent;
  };
  for (const VariantC* value : {&rangeFrom_, &rangeTo_, &default_, &lastUsedValue_}) {
    if (const auto result = check(*value); isSet(*value) && result != Types::CC_Consistent) {
      return result;
    }
  }
  for (const VariantC& item : choiceList_) {
    if (const auto result = check(item); result != Types::CC_Consistent) {
      return result;
    }
  }
  return Types::CC_Consistent;
}

std::unique_ptr<GenericResultC> CodeAttributeDescriptorC::peekValueContainer() const {
  if (valueType_ == 0) {
    return nullptr;
  }
  auto values =
      std::make_unique<GenericResultC>("CodeAttributeDescriptorC", GenericResultC::defaultCapacity);
  bool isEmpty = true;
  const auto put = [&](const char* key, const VariantC& value) {
    if (value.getValueType() != 0) {
      values->setVariantIntern(key, value);
      isEmpty = false;
    }
  };
  put(rangeFromKey, rangeFrom_);
  put(rangeToKey, rangeTo_);
  put(defaultKey, default_);
  put(lastUsedKey, lastUsedValue_);
  if (choiceList_.size() > MAX_NUMBER_OF_CHOICE_LIST_ITEMS) {  // from a foreign file
    raise(ERR_Out_Of_Range);
  }
  for (std::size_t place = 0; place < choiceList_.size(); ++place) {
    put(itemKey(place).c_str(), choiceList_[place]);
  }
  return isEmpty ? nullptr : std::move(values);
}

CodeAttributeInstanceC* CodeAttributeDescriptorC::createAttributeInstance(
    bool transientOnly) const {
  auto* const instance = createBeside<CodeAttributeInstanceC>(*this, transientOnly);
  if ((status_ & defaultUsed) != 0) {
    instance->setAttributeValue(default_);
  }
  instance->setCodeAttributeDescriptor(d_RefC<CodeAttributeDescriptorC>(this));
  return instance;
}

void CodeAttributeDescriptorC::listParts(PartsC& parts) {
  parts.add(codeDescriptor_, rangeFrom_, rangeTo_, default_, lastUsedValue_);
  for (VariantC& item : choiceList_) {
    parts.add(item);
  }
}

bool CodeAttributeDescriptorParentFilterC::meets_condition(
    const CodeAttributeDescriptorC* descriptor) const {
  return requiredObject(descriptor).getCodeDescriptor() == getParent();
}

}  // namespace ODM
