// Which of a point's coordinates counts: the one of the lowest class. Of several measured ones it
// is the first, or, where the filter asks for it, the one of the highest dimension, among these the
// surest, and without known variances the latest.
#include "storage_library/points/main_coordinate.h"

#include <surveyjob/values.h>

#include <algorithm>
#include <vector>

#include "storage_library/points/point_filter.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"
#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint8_t measured = '#';  // of these the best is chosen; any other class just counts
constexpr std::uint32_t neverMain = isDeleted | 0x80000000;
constexpr std::uint32_t severalFound = 1;

ODM::PositionC positionOf(const KV7_COORD& coord) {
  const auto& [flags, scale, q] = coord.quality;
  ODM::PositionC position;
  position.system = {coord.CSysK, coord.DatmK, coord.HghtK};
  position.quality = {scale, {q[0], q[1], q[2], q[3], q[4], q[5]}, flags};
  return position;
}

int dimensionOf(const KV7_COORD& coord) {
  return static_cast<int>(positionOf(coord).getNumOfDimensions());
}

/// The choice for which no record need be read.
bool passesKey(const KV7_PNTFILTER& filter, const IDX_KEY& key) {
  const PointKey point(key);
  return passesList(filter.classMode, filter.classes, filter.classCount, point.coordinateClass) &&
         passesList(filter.datumMode, filter.datums, filter.datumCount, point.datum);
}

/// Leaves only the one that counts. False, and all of them, when none does.
bool keepMain(std::vector<StoredRecord>& found) {
  std::vector<const KV7_COORD*> candidates;
  for (StoredRecord& each : found) {
    candidates.push_back(&dataOf(each).coord);
  }
  const KV7_COORD* const chosen = chooseMainCoordinate(candidates);
  if (!chosen) {
    return false;
  }
  const auto place = std::ranges::find(candidates, chosen) - candidates.begin();
  std::swap(found.front(), found[static_cast<std::size_t>(place)]);
  found.resize(1);
  return true;
}

}  // namespace

Status positionQuality(int dimensions, const KV7_COORD& coord, float& quality) {
  quality = 0;
  const bool isKnown =
      positionOf(coord).calculateCQ(static_cast<std::uint32_t>(dimensions), quality);
  return isKnown ? Status::ok : Status::noQuality;
}

const KV7_COORD* chooseMainCoordinate(std::span<const KV7_COORD* const> candidates) {
  int dimension = 0;
  for (const KV7_COORD* coord : candidates) {
    dimension = std::max(dimension, dimensionOf(*coord));
  }
  if (dimension == 0) {
    return nullptr;
  }
  const KV7_COORD* surest = nullptr;
  const KV7_COORD* latest = nullptr;
  float bestQuality = 999999.0F;
  double bestTime = 0;
  for (const KV7_COORD* coord : candidates) {
    if (dimensionOf(*coord) != dimension) {
      continue;
    }
    float quality = 0;
    if (positionQuality(dimension, *coord, quality) == Status::ok && quality < bestQuality) {
      surest = coord;
      bestQuality = quality;
    }
    if (coord->Time > bestTime) {
      latest = coord;
      bestTime = coord->Time;
    }
  }
  return surest ? surest : latest;
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

Status KV7_GetMainWorker(Job& job, const char* pointId, StoredRecord& record) {
  record.clear();
  if (!succeeded(job.open(pointFile))) {
    return Status::notFound;
  }
  const auto& [filter, isOn] = filtersOf(job).points;
  const bool choosesAmongAll = isOn != 0 && filter.fullMainChoice != 0;
  std::size_t mostHeld = 64;  // a point may have been measured all year
  std::vector<StoredRecord> found;
  bool areSeveral = false;
  PointRun run(job, pointId);
  while ((!areSeveral || choosesAmongAll) && run.next()) {
    if (isOn != 0 && !passesKey(filter, IDX_CurrentKey(job.file(pointFile), pointIdIndex))) {
      continue;
    }
    StoredRecord candidate;
    if (Status status = run.fetch(true, candidate); status != Status::ok) {
      return status == Status::noMemory ? status : Status::invalidData;
    }
    const KV7_PNTCOORD& point = dataOf(candidate);
    if (!isFlagged(point.info, hasCoordinate) || (point.coord.status & neverMain) != 0 ||
        !passesPointFilter(job, KV7_RECTYPE::Point, point)) {
      continue;
    }
    if (point.coord.coordinateClass != measured) {
      if (found.empty()) {
        record = std::move(candidate);
        return Status::ok;
      }
      break;
    }
    areSeveral = !found.empty();
    found.push_back(std::move(candidate));
    if (choosesAmongAll && found.size() == mostHeld && !keepMain(found)) {
      mostHeld *= 2;
    }
  }
  if (found.empty()) {
    return Status::notFound;
  }
  if (choosesAmongAll && found.size() > 1 && !keepMain(found)) {
    return Status::notFound;
  }
  if (areSeveral) {
    dataOf(found.front()).coord.mainFlags |= severalFound;
  }
  record = std::move(found.front());
  return Status::ok;
}
