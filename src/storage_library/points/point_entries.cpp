/*
 * Moves the point file's position along one index and tells when a walk has left the entries that
 * can count. The constructor turns the job's filter into a single id or into key limits, and
 * stayOn and stayOnKey narrow the walk further, so they belong before the first go. After that a
 * caller alternates go or step with isOutside and goToKind. The position lives in the file, not
 * here, so anything else that moves the file moves this walk too.
 */
#include "storage_library/points/point_entries.h"

#include "storage_library/records/filters.h"
#include "storage_library/records/reading.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

bool isForward(KV7_SEQUENCE sequence) {
  return onwards(sequence) == KV7_SEQUENCE::Next;
}

}  // namespace

PointEntries::PointEntries(Job& job, KV7_RECTYPE id, int index)
    : file_(job.file(pointFile)), index_(index) {
  const auto& [filter, isOn] = filtersOf(job).points;
  if (isOn == 0) {
    return;
  }
  filter_ = &filter;
  // One listed id, with neither numbers nor ranges beside it, is searched for directly. Along the
  // index of ids that makes key limits needless; other indexes still get them.
  if (filter.pointCount == 1 && filter.pointIds && !filter.pointNumbers &&
      filter.idRangeCount == 0) {
    onlyId_ = idOf(filter.pointIds[0]);
  }
  if (index != pointIdIndex || onlyId_.empty()) {
    limits_.emplace(filter, id, index);
  }
}

void PointEntries::stayOn(std::string pointId) {
  onlyId_ = std::move(pointId);
  staysOnId_ = true;
}

void PointEntries::stayOnKey() {
  onlyKey_ = IDX_CurrentKey(file_, index_);
}

bool PointEntries::go(KV7_SEQUENCE sequence) {
  // A sequence that onwards leaves as it is continues from the present place; any other one starts
  // at an end.
  return sequence == onwards(sequence) ? step(sequence) && goToOnlyId(sequence) : findEnd(sequence);
}

bool PointEntries::step(KV7_SEQUENCE direction) {
  return isAtEntry(IDX_Step(file_, index_, static_cast<IDX_MOVE>(direction)));
}

bool PointEntries::isOutside(KV7_SEQUENCE sequence) const {
  return (index_ == pointIdIndex ? !onlyId_.empty() && currentId() != onlyId_
                                 : onlyKey_ && !IDX_StandsOnKey(file_, index_, onlyKey_->bytes)) ||
         (limits_ && limits_->isBehind(file_, isForward(sequence)));
}

bool PointEntries::findEnd(KV7_SEQUENCE sequence) {
  if (onlyKey_) {
    return isAtEntry(goToBorder(file_, index_, *onlyKey_, sequence));
  }
  if (index_ != pointIdIndex || onlyId_.empty()) {
    return limits_ ? limits_->findEnd(file_, isForward(sequence)) : step(sequence);
  }
  // In these keys a line feed follows the id, and the vertical tab is the next higher character.
  // For "P1" the entries therefore lie from "P1\n" up to, but not including, "P1\v", while "P10"
  // sorts behind both because '0' is higher still.
  return isForward(sequence) ? find(onlyId_ + '\n', IDX_COMPARE::greaterOrEqual)
                             : find(onlyId_ + '\v', IDX_COMPARE::less);
}

// A search may begin anywhere: who stands before the only id goes there.
bool PointEntries::goToOnlyId(KV7_SEQUENCE sequence) {
  if (index_ != pointIdIndex || onlyId_.empty()) {
    return true;
  }
  const auto* const key = reinterpret_cast<const char*>(IDX_CurrentKey(file_, pointIdIndex).bytes);
  // Before is meant in the direction of the walk: going backwards it is a key at or above the id's
  // upper border. A key already past the id is left alone, and isOutside then ends the walk.
  const bool isBefore = isForward(sequence) ? onlyId_ + '\n' > key : onlyId_ + '\v' <= key;
  return !isBefore || findEnd(sequence);
}

bool PointEntries::goToKind(KV7_SEQUENCE direction) {
  if (index_ != pointIdIndex || !filter_ || filter_->mainOnly != 0 ||
      (filter_->datums[0] == 0 && filter_->classCount == 0)) {
    return true;
  }
  std::string pointId;
  std::string seen;
  std::size_t wanted = 0;
  while (wanted < 3 && filter_->datums[wanted] != 0) {
    ++wanted;
  }
  for (;;) {
    const PointKey key(IDX_CurrentKey(file_, pointIdIndex));
    if (pointId != key.id) {
      pointId = key.id;
      seen.clear();
    }
    const bool hasDatum = filter_->datumMode != 0 && passesList(filter_->datumMode, filter_->datums,
                                                                filter_->datumCount, key.datum);
    bool isTaken =
        !hasDatum || filter_->classMode == 0 ||
        passesList(filter_->classMode, filter_->classes, filter_->classCount, key.coordinateClass);
    // Only an entry that brings a new datum can complete the set. With two listed and entries of
    // datums 1, 1, 2 in one call, the first is noted, the second is a repeat, and the third makes
    // two and is taken.
    if (isTaken && filter_->datumMode == 1 && wanted != 0) {
      isTaken = seen.find(static_cast<char>(key.datum)) == std::string::npos;
      if (isTaken) {
        seen += static_cast<char>(key.datum);
        isTaken = seen.size() >= wanted;
      }
    }
    if (isTaken) {
      return true;
    }
    if (!step(direction) || isOutside(direction)) {
      return false;
    }
  }
}

std::string PointEntries::currentId() const {
  const IDX_KEY& key = IDX_CurrentKey(file_, pointIdIndex);
  return idIn(reinterpret_cast<const char*>(key.bytes), key.length);
}

bool PointEntries::find(const std::string& start, IDX_COMPARE compare) {
  return isAtEntry(IDX_Find(file_, pointIdIndex, start.c_str(), 0, compare));
}

bool PointEntries::goFrom(const std::string& pointId, KV7_SEQUENCE sequence) {
  return sequence == onwards(sequence) ? stepOver(pointId, sequence) && goToOnlyId(sequence)
                                       : findEnd(sequence);
}

bool PointEntries::stepOver(const std::string& pointId, KV7_SEQUENCE direction) {
  // The borders are those of findEnd with the directions exchanged, so that all entries of the
  // point are passed at once: forwards from "P1" the search starts at "P1\v".
  return isForward(direction) ? find(pointId + '\v', IDX_COMPARE::greaterOrEqual)
                              : find(pointId + '\n', IDX_COMPARE::less);
}

}  // namespace surveyjob::storage
