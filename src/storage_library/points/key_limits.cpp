/*
 * Turns a point filter into bounds on one index, so that a walk can start at the first entry that
 * may match and stop after the last. The constructor sets bounds for ids or for times, depending
 * on the index and on what the points are read as; otherwise they stay open. findEnd puts the file
 * on one end, and isBehind tells when the walk has passed the other. The bounds are just an outer
 * frame: entries between two separate ranges lie within it too.
 */
#include "storage_library/points/key_limits.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

namespace {

constexpr int timeIndex = 3;
constexpr std::uint8_t timeKey = 7;

/// Behind all keys of ids up to this one. An id ends with a line feed in its key, so that it stands
/// behind longer ones that go on with a lower character.
std::string behind(std::string id) {
  // "A1" gives "A1\v", behind its key "A1\n" but before "A12\n". "A\tB" is cut to "A\v", because
  // the shorter id "A" has the key "A\n", which stands behind "A\tB\v".
  const auto isLow = [](char c) { return static_cast<unsigned char>(c) < '\n'; };
  id.erase(std::ranges::find_if(id, isLow), id.end());
  return id + '\v';
}

/// Behind all texts that begin so; empty when there is nothing behind them.
std::string behindAllOf(std::string beginning) {
  // The highest character can't be raised, so the one before it is: "AB" gives "AC", and "A\xFF"
  // gives "B".
  while (!beginning.empty() && beginning.back() == '\xFF') {
    beginning.pop_back();
  }
  if (!beginning.empty()) {
    ++beginning.back();
  }
  return beginning;
}

}  // namespace

KeyLimits::KeyLimits(const KV7_PNTFILTER& filter, KV7_RECTYPE id, int index) : index_(index) {
  if (index == pointIdIndex && id != KV7_RECTYPE::Coordinate) {
    limitIds(filter);
  } else if (index == timeIndex && id != KV7_RECTYPE::PointInfo && filter.timeRanges) {
    limitTimes(filter);
  }
}

void KeyLimits::limitIds(const KV7_PNTFILTER& filter) {
  if (filter.idRangeCount != 0 && filter.idRanges) {
    const std::span ranges(filter.idRanges, filter.idRangeCount);
    // firstId_ is still empty and would win each min below, so it needs a real start; behindIds_
    // grows from empty by max.
    firstId_ = idOf(ranges[0].first);
    bool isOpen = false;
    for (const KV7_IDRANGE& range : ranges) {
      firstId_ = std::min(firstId_, idOf(range.first));
      behindIds_ = std::max(behindIds_, behind(idOf(range.last)));
      isOpen |= range.last[0] == 0;
    }
    // One range without an end lifts the upper limit for all of them. Without the flag, its empty
    // text would count as the low limit "\v".
    if (isOpen) {
      behindIds_.clear();
    }
  }
  // Conditions apply together, so a further one can only narrow the limits.
  const auto limitTo = [this](const std::string& first, const std::string& end) {
    firstId_ = std::max(firstId_, first);
    if (!end.empty() && (behindIds_.empty() || end < behindIds_)) {
      behindIds_ = end;
    }
  };
  if (filter.pointCount != 0 && filter.pointIds && !filter.pointNumbers) {
    std::string first = idOf(filter.pointIds[0]);
    std::string end;
    for (std::uint32_t i = 0; i < filter.pointCount; ++i) {
      const std::string id = idOf(filter.pointIds[i]);
      first = std::min(first, id);
      end = std::max(end, behind(id));
    }
    limitTo(first, end);
  }
  // "AB*7" limits the walk to keys from "AB" to before "AC"; an empty pattern changes nothing.
  const std::string pattern = idOf(filter.idPattern);
  const std::string beginning = pattern.substr(0, pattern.find_first_of("?*"));
  limitTo(beginning, behindAllOf(beginning));
}

void KeyLimits::limitTimes(const KV7_PNTFILTER& filter) {
  const std::span ranges(filter.timeRanges, filter.timeRangeCount);
  if (!ranges.empty()) {
    // Turns the open limits inside out, so that the first range replaces both: 10 to 20 and 40 to
    // 50 give 10 to 50.
    std::swap(firstTime_, lastTime_);
  }
  for (const KV7_TIMERANGE& range : ranges) {
    firstTime_ = std::min(firstTime_, range.from);
    lastTime_ = std::max(lastTime_, range.to);
  }
}

bool KeyLimits::findEnd(IDX_FILE& file, bool forward) const {
  const IDX_COMPARE compare = forward ? IDX_COMPARE::greaterOrEqual : IDX_COMPARE::less;
  const std::string& id = forward ? firstId_ : behindIds_;
  // The search backward is for less, so the next higher double keeps entries at lastTime_ itself
  // within reach. Infinity stays infinity and leads to the plain step below.
  const double time = forward ? firstTime_ : std::nextafter(lastTime_, infinity);
  if (!id.empty()) {
    return isAtEntry(IDX_Find(file, index_, id.c_str(), 0, compare));
  }
  return isAtEntry(std::isfinite(time)
                       ? IDX_Find(file, index_, &time, timeKey, compare)
                       : IDX_Step(file, index_, forward ? IDX_MOVE::first : IDX_MOVE::last));
}

bool KeyLimits::isBehind(IDX_FILE& file, bool forward) const {
  const IDX_KEY& key = IDX_CurrentKey(file, index_);
  if (index_ == timeIndex) {
    double time = 0;
    std::memcpy(&time, key.bytes, sizeof time);
    return forward ? time > lastTime_ : time < firstTime_;
  }
  if (index_ != pointIdIndex) {
    return false;
  }
  const auto* text = reinterpret_cast<const char*>(key.bytes);
  // behindIds_ itself lies outside the limits, firstId_ inside.
  return forward ? !behindIds_.empty() && behindIds_ <= text : firstId_ > text;
}

}  // namespace surveyjob::storage
