/*
 * Keeps the averaging entries in an owning linked list with a single cursor. An entry copies
 * status, position and time from its point when it is built, so later changes to the point don't
 * reach it. The free functions collect plain pointers by moving the list's own cursor, so they
 * disturb any walk in progress, and the pointers last only until their entries are removed.
 */
#include "object_layer/averaging/average_point_list.h"

#include <iterator>

#include "object_layer/core/persistent.h"
#include "object_layer/core/raise.h"
#include "object_layer/survey/technical_point.h"

namespace ODM {

AveragePointListEntryC::AveragePointListEntryC(const TechnicalPointC* point) {
  if (point) {
    technicalPoint = point;
    pointStatus = tempStatus = point->getAveragingStatus();
    pointPosition = homogenisedPosition = cachePosition = point->getPosition();
    timeStamp = point->getTimeStamp();
  }
}

API::BaseC* AveragePointListEntryC::GetApiBase() const {
  return apiHandle(*this, HandleRole::averagePoint);
}

std::vector<AveragePointListEntryC*> entriesOf(AveragePointListI* list) {
  std::vector<AveragePointListEntryC*> entries;
  AveragePointListEntryC* entry = requiredObject(list).getFirstEntry();
  for (; entry; entry = list->getNextEntry()) {
    entries.push_back(entry);
  }
  return entries;
}

std::vector<AveragePointListEntryC*> requiredEntries(AveragePointListI* list) {
  std::vector<AveragePointListEntryC*> entries = entriesOf(list);
  if (entries.empty()) {
    raise(ERR_No_Input);
  }
  return entries;
}

API::BaseC* SimpleAveragePointListC::GetApiBase() const {
  return apiHandle(*this, HandleRole::averagePointList);
}

void SimpleAveragePointListC::addEntry(AveragePointListEntryC* entry) {
  if (!entry) {
    return;
  }
  // The empty slot comes first, so nothing can fail once the entry has changed hands. If a step
  // below throws, the slot goes and the entry remains the caller's.
  entries_.emplace_back();
  try {
    if (entry->isListed_.isSet) {
      // The copy starts with its flag unset, since ListedFlag doesn't copy it.
      entry = new AveragePointListEntryC(*entry);
    } else {
      entry->Disconnect();
    }
  } catch (...) {
    entries_.pop_back();
    throw;
  }
  entry->isListed_.isSet = true;
  entries_.back().reset(entry);
}

AveragePointListEntryC* SimpleAveragePointListC::getFirstEntry() {
  cursor_ = entries_.begin();
  return getCurrentEntry();
}

AveragePointListEntryC* SimpleAveragePointListC::getCurrentEntry() {
  return cursor_ != entries_.end() ? cursor_->get() : nullptr;
}

AveragePointListEntryC* SimpleAveragePointListC::getNextEntry() {
  if (cursor_ != entries_.end()) {
    ++cursor_;
  }
  return getCurrentEntry();
}

AveragePointListEntryC* SimpleAveragePointListC::getPreviousEntry() {
  if (cursor_ != entries_.begin()) {
    --cursor_;
  }
  return getCurrentEntry();
}

bool SimpleAveragePointListC::isAtEnd() {
  if (cursor_ == entries_.end()) {
    getPreviousEntry();
  }
  // In an empty list the cursor can't step back, and the first test keeps std::next from going
  // beyond the end.
  return entries_.empty() || std::next(cursor_) == entries_.end();
}

AveragePointListEntryC* SimpleAveragePointListC::removeCurrentEntry() {
  if (cursor_ != entries_.end()) {
    // Erasing deletes the entry and invalidates the cursor, which therefore takes the returned
    // successor.
    cursor_ = entries_.erase(cursor_);
  }
  return getCurrentEntry();
}

void SimpleAveragePointListC::removeAll() {
  entries_.clear();
  cursor_ = entries_.end();
}

}  // namespace ODM
