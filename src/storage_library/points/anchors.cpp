#include "storage_library/points/anchors.h"

#include <algorithm>
#include <limits>
#include <map>
#include <memory>
#include <ranges>
#include <tuple>

#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

namespace {

using Anchors = std::set<std::uint32_t>;

struct Replacements {
  std::map<std::uint32_t, std::uint32_t> now;  // lines that were read before have the former ones
  std::weak_ptr<Anchors> ofCall;  // what the call under way has replaced; kept for its end
};

bool isLive(const KV7_PNTCOORD& record) {
  return isFlagged(record.info, hasCoordinate) && (record.coord.status & isDeleted) == 0;
}

void replace(Job& job, std::uint32_t anchor, std::uint32_t other) {
  auto& [now, ofCall] = job.memory<Replacements>();
  now.erase(other);
  now[anchor] = other;
  std::shared_ptr<Anchors> replaced = ofCall.lock();
  if (!replaced) {
    replaced = std::make_shared<Anchors>();
    job.beforeEnd([&job, replaced] { return moveCorners(job, *replaced); });
    ofCall = replaced;
  }
  replaced->insert(anchor);
}

/// The records of a point, by their numbers.
std::map<std::uint32_t, KV7_PNTCOORD> recordsOf(Job& job, std::uint32_t point) {
  std::map<std::uint32_t, KV7_PNTCOORD> records;
  StoredRecord record;
  if (!succeeded(KV7_ReadByKey(job, KV7_RECTYPE::PointInfo, point, record))) {
    return records;
  }
  for (PointRun run(job, dataOf(record).info.PointID); run.next();) {
    if (run.fetch(false, record) != Status::ok) {
      throw ReadFailure();  // it may belong to the point
    }
    const KV7_PNTCOORD& data = dataOf(record);
    if (record.number == point || data.coord.APntNum == point) {
      records.emplace(record.number, data);
    }
  }
  return records;
}

}  // namespace

std::uint32_t anchorAt(Job& job, std::uint32_t point) {
  constexpr double never = -std::numeric_limits<double>::infinity();
  std::tuple latest = {false, never, point};  // whether it was measured, when, and its number
  for (const auto& [number, record] : recordsOf(job, point)) {
    if (isLive(record)) {
      latest =
          std::max(latest, {mayRepeat(record.coord.coordinateClass), record.coord.Time, number});
    }
  }
  return std::get<2>(latest);
}

void leaveAnchor(Job& job, std::uint32_t coordinate, std::uint32_t point) {
  if (const std::uint32_t other = anchorAt(job, point); other != coordinate) {
    replace(job, coordinate, other);
  }
}

void offerAnchor(Job& job, const KV7_COORD& coordinate) {
  std::map<std::uint32_t, KV7_PNTCOORD> others = recordsOf(job, coordinate.APntNum);
  others.erase(coordinate.PntNum);
  if (std::ranges::none_of(others | std::views::values, isLive)) {
    for (const std::uint32_t each : others | std::views::keys) {
      replace(job, each, coordinate.PntNum);
    }
  }
}

std::uint32_t presentAnchor(Job& job, std::uint32_t anchor) {
  const auto& replacements = job.memory<Replacements>().now;
  for (auto next = replacements.find(anchor); next != replacements.end();
       next = replacements.find(anchor)) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, anchor, record)) &&
        isLive(dataOf(record))) {
      break;
    }
    anchor = next->second;
  }
  return anchor;
}

}  // namespace surveyjob::storage
