#include "object_layer/core/filter.h"

#include <algorithm>

#include "object_layer/core/raise.h"

namespace ODM {

void AnyFilterC::checkObjectClass(const d_ObjectC* object, DomainClassIDEnumT classId) {
  if (!object) {
    raise(ERR_Null_Pointer);
  }
  if (!object->getObjectId().hasClassId(classId)) {
    raise(ERR_Wrong_Type);
  }
}

// The destructor runs when a filter can't be copied: the object is complete by then.
AnyFilterListC::AnyFilterListC(const AnyFilterListC& other) : AnyFilterListC(other.owns_) {
  for (AnyFilterC* filter : other.filters_) {
    appendFilter(filter);
  }
}

AnyFilterListC& AnyFilterListC::operator=(const AnyFilterListC& other) {
  if (this == &other) {
    return *this;
  }
  AnyFilterListC copy(other);
  std::swap(filters_, copy.filters_);
  std::swap(owns_, copy.owns_);
  cursor_ = 0;
  return *this;
}

AnyFilterListC::~AnyFilterListC() {
  if (!owns_) {
    return;
  }
  for (AnyFilterC* filter : filters_) {
    delete filter;
  }
}

API::BaseC* AnyFilterListC::GetApiBase() const {
  return apiHandle(*this, HandleRole::filterList);
}

void AnyFilterListC::appendFilter(AnyFilterC* filter) {
  if (!filter) {
    raise(ERR_Null_Reference);
  }
  if (!owns_) {
    filters_.push_back(filter);
    return;
  }
  std::unique_ptr<AnyFilterC> copy(filter->clone());
  if (!copy) {
    raise(ERR_Null_Reference);  // an untyped list
  }
  filters_.push_back(copy.get());
  copy.release();
}

AnyFilterC* AnyFilterListC::getFirstFilter() {
  cursor_ = 1;
  return filters_.empty() ? nullptr : filters_.front();
}

AnyFilterC* AnyFilterListC::getNextFilter() {
  if (cursor_ == 0 || cursor_ >= filters_.size()) {
    return nullptr;
  }
  return filters_[cursor_++];
}

bool AnyFilterListC::meets_condition(const d_ObjectC* object) const {
  if (!object) {
    raise(ERR_Null_Pointer);
  }
  return std::all_of(filters_.begin(), filters_.end(),
                     [&](const AnyFilterC* filter) { return filter->meets_condition(object); });
}

void appendTyped(AnyFilterListC& list, AnyFilterC* filter, FilterTypeEnumT base) {
  if (!filter) {
    raise(ERR_Null_Reference);
  }
  if (filter->getFilterType() == base && filter->isFilterList()) {
    for (AnyFilterC* each : *filter->getFilters()) {
      appendTyped(list, each, base);
    }
    return;
  }
  for (const AnyFilterC* present : *list.getFilters()) {
    if (present->getFilterType() == filter->getFilterType()) {
      raise(ERR_Filters_Clash);
    }
  }
  list.appendFilter(filter);
}

API::BaseC* AnySortCriterionC::GetApiBase() const {
  return apiHandle(*this, HandleRole::sortCriterion);
}

}  // namespace ODM
