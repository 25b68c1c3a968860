/*
 * Checks texts before they are stored and looks after the one generic result that an object may
 * own. Getting, setting and assigning hand a result over through replace, which deletes the former
 * one and observes the next. The result reports back through notify, which marks the owner or
 * drops the pointer without deleting. get, set and notify mark the owner before the pointer
 * changes; assignment doesn't mark it.
 */
#include "object_layer/core/persistent.h"

#include <cstring>

#include "object_layer/core/raise.h"

namespace ODM {

void refuseText(const wchar_t* text, std::uint32_t limit) {
  char shown[1024];
  // 255 units of 16 bits take at most 765 bytes in UTF-8, so the buffer has room for them and the
  // final zero.
  WStringC<255>(text).convertToUtf8(shown, sizeof shown);
  DbErrorC::throwSpecializedError(ERR_Text_Too_Long,
                                  "More than " + std::to_string(limit) + " characters: " + shown,
                                  nullptr, __builtin_FILE(), __builtin_LINE());
}

std::string checkedText(const char* text, std::size_t limit) {
  if (!text) {
    return {};
  }
  if (std::strlen(text) > limit) {
    raise(ERR_Text_Too_Long);
  }
  return text;
}

void PartsC::take(OwnedResultC& result) {
  take(result.peek());
}

OwnedResultC::OwnedResultC(d_ObjectC& owner, const OwnedResultC& other)
    : OwnedResultC(owner, other.capacity_) {
  *this = other;
}

OwnedResultC::OwnedResultC(d_ObjectC& owner, std::unique_ptr<GenericResultC> result,
                           std::uint32_t capacity)
    : OwnedResultC(owner, capacity) {
  replace(result.release());
}

OwnedResultC& OwnedResultC::operator=(const OwnedResultC& other) {
  if (this != &other) {
    replace(other.result_ ? new GenericResultC(*other.result_) : nullptr);
  }
  return *this;
}

OwnedResultC::~OwnedResultC() {
  replace(nullptr);
}

GenericResultC* OwnedResultC::get(const char* resultType) {
  if (!result_) {
    // Stays in a unique_ptr until the object is marked: if that throws, the new result is freed
    // and the object still has none.
    auto result = std::make_unique<GenericResultC>(resultType, capacity_);
    owner_.mark_modified();
    replace(result.release());
  }
  return result_;
}

void OwnedResultC::set(GenericResultC* result) {
  owner_.mark_modified();
  // Otherwise replace would delete the very result that it is to keep.
  if (result == result_) {
    return;
  }
  if (result && result->getObserver()) {
    result = new GenericResultC(*result);
  } else if (result) {
    result->Disconnect();
  }
  replace(result);
}

void OwnedResultC::replace(GenericResultC* result) noexcept {
  if (result_) {
    result_->removeObserver();
    delete result_;
  }
  result_ = result;
  if (result_) {
    result_->setObserver(this);
    result_->resolveReferences(owner_.getObjectId());  // refuses others from now on
  }
}

void OwnedResultC::notify(std::uint32_t kind, GenericResultC* result) {
  if (kind == 0) {
    owner_.mark_modified();
  } else if (result == result_) {
    try {
      owner_.mark_modified();  // an image of the object's former state still takes the result
    } catch (...) {
      // The pointer goes even when marking fails, or replace would later delete a result that has
      // been given up.
      result_ = nullptr;
      throw;
    }
    result_ = nullptr;
  }
}

}  // namespace ODM
