#include "object_layer/core/generic_result.h"

#include <algorithm>
#include <cstring>

#include "object_layer/core/handles.h"
#include "object_layer/core/raise.h"

namespace ODM {

namespace {

constexpr std::uint8_t blobVersion = 1;
constexpr std::size_t longestKey = 16;       // that callers give
constexpr std::size_t longestText = 0xFFFF;  // that the stream can write
constexpr std::size_t mostPairs = 0xFFFF;

// Runs a part of reading a BLOB; its early end is told as such.
template <class Read>
void readBlob(Read read) {
  try {
    read();
  } catch (const DbErrorC& error) {
    if (error.GetKind() == ERR_Cannot_Read_Stream) {
      raise(ERR_Cannot_Read_Blob);
    }
    throw;
  }
}

}  // namespace

GenericResultC::GenericResultC(const char* resultType, std::uint32_t capacity)
    : resultType_(!resultType ? "" : resultType), capacity_(capacity) {
  if (resultType_.size() > longestText) {
    raise(ERR_Buffer_Too_Long);
  }
  measure();
}

GenericResultC::GenericResultC(const GenericResultC& other)
    : API::ImplObjectC(other),
      pairs_(other.pairs_),
      resultType_(other.resultType_),
      database_(other.database_),
      capacity_(other.capacity_),
      payloadSize_(other.payloadSize_) {}

GenericResultC& GenericResultC::operator=(const GenericResultC& other) {
  if (this == &other) {
    return *this;
  }
  Pairs pairs = other.pairs_;
  std::string resultType = other.resultType_;
  modified_ = modified_ && observer_;
  if (observer_) {
    beginChange();
  }
  pairs_ = std::move(pairs);
  cursor_ = pairs_.end();
  resultType_ = std::move(resultType);
  database_ = other.database_;
  capacity_ = other.capacity_;
  payloadSize_ = other.payloadSize_;
  return *this;
}

GenericResultC::~GenericResultC() {
  if (!observer_) {
    return;
  }
  try {
    observer_->notify(1, this);
  } catch (...) {  // the result goes in any case
  }
}

API::BaseC* GenericResultC::GetApiBase() const {
  return apiHandle(*this, HandleRole::genericResult);
}

void GenericResultC::beginChange() {
  if (modified_) {
    return;
  }
  if (observer_) {
    observer_->notify(0, this);
  }
  modified_ = true;
}

void GenericResultC::measure() {
  payloadSize_ = static_cast<std::uint32_t>(5 + resultType_.size());
  for (const auto& [key, value] : pairs_) {
    payloadSize_ += getSizeOfPair(key.c_str(), value);
  }
}

std::uint32_t GenericResultC::getSizeOfPair(const char* key, const VariantC& value) {
  const std::size_t length = !key ? 0 : std::strlen(key);
  return static_cast<std::uint32_t>(2 + length) + value.getPayloadSize();
}

void GenericResultC::setVariant(const char* key, const VariantC& value) {
  if (!key || *key == 0) {
    raise(ERR_Empty_Key);
  }
  if (std::strlen(key) > longestKey) {
    raise(ERR_Text_Too_Long);
  }
  if (*key == '_') {
    raise(ERR_Invalid_Key);
  }
  setVariantIntern(key, value);
}

void GenericResultC::setVariantIntern(const char* key, const VariantC& value) {
  if (!key) {
    raise(ERR_Empty_Key);
  }
  if (std::strlen(key) > longestText) {
    raise(ERR_Buffer_Too_Long);
  }
  const auto present = pairs_.find(key);
  const std::uint32_t oldSize = present == pairs_.end() ? 0 : getSizeOfPair(key, present->second);
  const std::uint32_t newSize = getSizeOfPair(key, value);
  // One that was read may exceed the capacity: what makes it no larger is welcome.
  if (newSize > oldSize &&
      std::uint64_t{payloadSize_} + newSize > std::uint64_t{capacity_} + oldSize) {
    raise(ERR_Result_Full);
  }
  if (present == pairs_.end() && pairs_.size() == mostPairs) {
    raise(ERR_Result_Full);
  }
  beginChange();

  if (value.isReference()) {
    const d_DatabaseC* database = value.getDatabase().getDatabase();
    if (!database_.getDatabase()) {
      database_ = value.getDatabase();
    } else if (database && database != database_.getDatabase()) {
      raise(ERR_Foreign_Variant);
    }
  }
  pairs_.insert_or_assign(key, value);
  payloadSize_ += newSize - oldSize;
}

bool GenericResultC::getVariant(const char* key, VariantC& value) const {
  const auto found = !key ? pairs_.end() : pairs_.find(key);
  if (found == pairs_.end()) {
    return false;
  }
  value = found->second;
  return true;
}

bool GenericResultC::getFirstVariant(char* key, VariantC& value) {
  cursor_ = pairs_.begin();
  return copyCurrent(key, value);
}

bool GenericResultC::getNextVariant(char* key, VariantC& value) {
  if (cursor_ != pairs_.end()) {
    ++cursor_;
  }
  return copyCurrent(key, value);
}

bool GenericResultC::copyCurrent(char* key, VariantC& value) const {
  if (cursor_ == pairs_.end()) {
    return false;
  }
  key[cursor_->first.copy(key, longestKey)] = 0;
  value = cursor_->second;
  return true;
}

bool GenericResultC::operator==(const GenericResultC& other) const {
  return resultType_ == other.resultType_ && pairs_ == other.pairs_;
}

void GenericResultC::serialize(OutStreamC& stream) const {
  stream.put(blobVersion);
  stream.put(resultType_);
  stream.put(static_cast<std::uint16_t>(pairs_.size()));
  for (const auto& [key, value] : pairs_) {
    stream.put(key);
    value.serialize(stream);
  }
}

void GenericResultC::deserialize(InStreamC& stream) {
  std::string resultType;
  Pairs pairs;
  readBlob([&] {
    std::uint8_t version;
    stream.get(version);
    if (version != blobVersion) {
      raise(ERR_Unknown_Blob_Format);
    }
    stream.get(resultType);
    std::uint16_t count;
    stream.get(count);
    for (; count > 0; --count) {
      std::string key;
      VariantC value;
      stream.get(key);
      value.deserialize(stream);
      if (value.isReference()) {
        value.setDatabase(database_);
      }
      pairs.emplace(std::move(key), std::move(value));
    }
  });
  if (observer_) {
    beginChange();
  }
  resultType_ = std::move(resultType);
  pairs_ = std::move(pairs);
  cursor_ = pairs_.end();
  measure();
}

bool GenericResultC::resolveReferences(const d_ObjectC::ObjectIdC& owner) {
  if (!owner.isNull()) {
    database_ = owner.getDatabase();
  }
  bool learnt = false;
  for (auto& [key, value] : pairs_) {
    learnt |= value.resolveReference(owner);
  }
  return learnt;
}

API::BaseC* GenericResultAccessorC::GetApiBase() const {
  return apiHandle(*this, HandleRole::genericResultAccessor);
}

GenericResultC* GenericResultAccessorC::getAttached() const {
  return !link_ ? nullptr : static_cast<GenericResultC*>(link_->GetImpl());
}

GenericResultC& GenericResultAccessorC::attached() const {
  GenericResultC* result = getAttached();
  if (!result) {
    raise(ERR_Null_Pointer);
  }
  return *result;
}

void GenericResultAccessorC::create() {
  auto result =
      std::make_unique<GenericResultC>(getAccessorName(), GenericResultC::defaultCapacity);
  auto link = std::make_shared<Link>(nullptr);
  link->SetImplObject(result.get());
  result.release();
  link->made = true;
  link_ = std::move(link);
}

void GenericResultAccessorC::attach(GenericResultC* result) {
  if (result != getAttached()) {
    link_ = std::make_shared<Link>(result);
  }
}

GenericResultC* GenericResultAccessorC::detach() {
  GenericResultC* result = getAttached();
  if (result && link_->made && !result->getObserver()) {
    API::BaseC* handle = result->GetApiBase();
    if (handle) {
      handle->SetImplObject(result);
    } else {
      result->Disconnect();
    }
  }
  link_ = nullptr;
  return result;
}

}  // namespace ODM
