#include "storage_library/points/anchors.h"

#include <map>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

namespace {

/// What has been replaced since the job was opened: geometries that were read before name it still.
struct Replacements {
  /// By what; 0: by nothing any more. What is put in place of another is not replaced itself at
  /// that moment, so no way leads in a circle.
  std::map<std::uint32_t, std::uint32_t> now;
  std::set<std::uint32_t> moving;  // whose corners get others at the end of the call
};

/// A call that fails takes it back: others may get the numbers of what it has added.
void setReplacement(Job& job, std::uint32_t anchor, std::uint32_t other) {
  auto& replacements = job.memory<Replacements>().now;
  if (other != 0 || replacements.contains(anchor)) {
    std::uint32_t& now = replacements[anchor];
    job.onFailure([&now, before = now] { now = before; });
    now = other;
  }
}

void replace(Job& job, std::uint32_t anchor, std::uint32_t other) {
  setReplacement(job, other, 0);
  setReplacement(job, anchor, other);
  auto& moving = job.memory<Replacements>().moving;
  moving.insert(anchor);
  job.beforeEnd([&job, &moving] { return moveCorners(job, std::exchange(moving, {})); });
}

/// In a job without lines nobody has an anchor.
bool hasLines(Job& job) {
  return succeeded(job.open(featureFile));
}

bool isLive(const KV7_COORD& coordinate) {
  return (coordinate.status & isDeleted) == 0;
}

/// Also where one can't be read: nobody is kept from measuring for the sake of a line.
bool hasAny(Job& job, std::uint32_t point,
            const std::function<bool(const KV7_COORD& coord)>& counts) {
  try {
    return hasCoordinates(job, point, counts);
  } catch (const ReadFailure&) {
    return true;
  }
}

}  // namespace

std::uint32_t anchorAt(Job& job, std::uint32_t point, const KV7_COORD* deleted) {
  const auto measured = [](const KV7_COORD& each) {  // whether it was, when, and its number
    return std::tuple(mayRepeat(each.coordinateClass), each.Time, each.PntNum);
  };
  std::set<std::tuple<bool, double, std::uint32_t>> all;
  (void)hasAny(job, point, [&](const KV7_COORD& each) {
    if (isLive(each)) {
      all.insert(measured(each));
    }
    return false;  // look at all of them
  });
  if (!all.empty()) {
    const auto next = deleted ? all.upper_bound(measured(*deleted)) : all.end();
    return std::get<2>(next != all.end() ? *next : *all.rbegin());
  }
  StoredRecord record;
  if (!succeeded(KV7_ReadByKey(job, KV7_RECTYPE::PointInfo, point, record))) {
    return presentAnchor(job, point);  // it is a coordinate itself, or was one
  }
  setReplacement(job, point, 0);  // those that have waited here before may have gone on
  return point;
}

void leaveAnchor(Job& job, const KV7_COORD& deleted) {
  if (!hasLines(job)) {
    return;
  }
  const std::uint32_t other = anchorAt(job, deleted.APntNum, &deleted);
  if (other != deleted.PntNum) {
    replace(job, deleted.PntNum, other);
  }
}

void offerAnchor(Job& job, const KV7_COORD& coordinate) {
  if (!hasLines(job)) {
    return;
  }
  std::vector<std::uint32_t> waiting = {coordinate.APntNum};
  const auto isOther = [&](const KV7_COORD& each) {
    waiting.push_back(each.PntNum);
    return each.PntNum != coordinate.PntNum && isLive(each);
  };
  if (hasAny(job, coordinate.APntNum, isOther)) {
    return;
  }
  for (const std::uint32_t each : waiting) {
    // The corners of a deleted position that has just come stay at the point that it has left.
    if (each != coordinate.PntNum && presentAnchor(job, each) == each) {
      replace(job, each, coordinate.PntNum);
    }
  }
}

std::uint32_t presentAnchor(Job& job, std::uint32_t anchor) {
  const auto& now = job.memory<Replacements>().now;
  for (auto next = now.find(anchor); next != now.end() && next->second != 0;
       next = now.find(anchor)) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, anchor, record)) &&
        isLive(dataOf(record).coord)) {
      break;  // it has come back
    }
    anchor = next->second;
  }
  return anchor;
}

std::uint32_t pointOf(Job& job, std::uint32_t anchor) {
  StoredRecord record;
  if (!succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Point, anchor, record))) {
    return 0;
  }
  const auto& [info, coord] = dataOf(record);
  return isFlagged(info, hasIdentity) ? anchor : coord.APntNum;
}

}  // namespace surveyjob::storage
