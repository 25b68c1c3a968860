// The corners of lines and areas that are locked to survey points, when coordinates go from one
// point to another. They stay with their point as long as it keeps a coordinate, else they go along
// with the oldest that has left it; with a deleted one only when others have come in its place. So
// figures keep their shape when the ids of a whole day are corrected together.
//
// At a point that has others they name this coordinate instead of the point: they go on or back
// with it when the new id was wrong, too. Its record tells that they may (PointRecord::named). So
// they can be given its point when it is deleted, and other deletions need not look for them.
#include <cstdlib>
#include <ranges>
#include <set>
#include <utility>

#include "storage_library/features/feature_functions.h"
#include "storage_library/features/locked_geometry.h"
#include "storage_library/points/point_record.h"
#include "storage_library/records/reading.h"

namespace surveyjob::storage {

namespace {

using Numbers = std::map<std::uint32_t, std::uint32_t>;

/// What corners name from now on, by what they named.
Numbers newNumbers(Job& job, const Departures& departures) {
  struct Oldest {
    bool isLive = false;  // if any is
    std::uint32_t coordinate = 0, point = 0;
  };
  const auto isLive = [](const KV7_COORD& coord) { return (coord.status & isDeleted) == 0; };
  const auto isKept = [&](const KV7_COORD& coord) {
    return isLive(coord) && !departures.points.contains(coord.PntNum);
  };
  std::map<std::uint32_t, Oldest> left;  // by point, and by coordinate for corners that name it
  for (const auto& [coordinate, point] : std::views::reverse(departures.points)) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, coordinate, record))) {
      const KV7_COORD& coord = dataOf(record).coord;
      const Oldest now = {isLive(coord), coordinate, coord.APntNum};
      Oldest& oldest = left[departures.numbers.at(point)];
      if (now.isLive || !oldest.isLive) {
        oldest = now;
      }
      left[coordinate] = now;
    }
  }
  Numbers numbers;
  for (auto [point, number] : departures.numbers) {
    if (const auto now = departures.numbers.find(number); now != departures.numbers.end()) {
      number = now->second;  // the point of a deleted coordinate may have got another one, too
    }
    const auto oldest = left.find(number);
    if (oldest != left.end() && !hasCoordinates(job, number, isKept) &&
        (oldest->second.isLive || hasCoordinates(job, number, isLive))) {
      const Oldest& now = oldest->second;
      const bool isAlone = !hasCoordinates(job, now.point, [&](const KV7_COORD& coord) {
        return isLive(coord) && coord.PntNum != now.coordinate;
      });
      number = isAlone ? now.point : now.coordinate;
    }
    if (number != point || departures.points.contains(number)) {
      numbers.emplace(point, number);
    }
  }
  return numbers;
}

/// Which features have a corner at which point or coordinate, as long as the mark of their file is
/// the same.
struct Corners {
  std::uint64_t changeMark = 0;
  std::set<std::pair<std::uint32_t, std::uint32_t>> features;  // the number at the corner first
};

/// Nothing tells who has a corner at a point but the geometries themselves. They are read once for
/// many points: who takes this from the job puts it back, with the mark of the file.
Corners takeCorners(Job& job) {
  const RecordClass& row = featureClass();
  IDX_FILE& file = job.file(row);
  Corners corners = std::exchange(job.memory<Corners>(), {});
  if (corners.changeMark == IDX_GetChangeMark(file)) {
    return corners;
  }
  corners = {};
  for (auto step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::first); isAtEntry(step);
       step = IDX_Step(file, IDX_RECORDS, IDX_MOVE::next)) {
    StoredRecord record;
    StoredGeometry stored;
    if (standsOnClass(job, row) && succeeded(KV7_FetchRecord(job, row, true, record)) &&
        (record.as<FeatureRecord>().data.status & isLocked) != 0 &&
        succeeded(stored.read(job, record))) {
      (void)withIds(stored.geometry, [&](const GMP::VertexC& vertex) {
        corners.features.emplace(vertex.GetID(), record.number);
      });
    }
  }
  return corners;
}

/// Whoever deletes this coordinate learns that corners may name it.
Status markCoordinate(Job& job, std::uint32_t number) {
  StoredRecord record;
  const Status status = readForChange(job, hasCoordinate, number, record);
  if (status != Status::ok || hasCorners(record)) {
    return status;
  }
  record.as<PointRecord>().named = {1, made(std::calloc(1, 1))};
  return rewritePoint(job, record);
}

}  // namespace

// Each figure is written once, however many of its corners have other numbers.
Status letCornersFollow(Job& job, const Departures& departures) {
  const Numbers numbers = newNumbers(job, departures);
  if (numbers.empty() || !succeeded(job.open(featureFile))) {
    return Status::ok;
  }
  Corners corners = takeCorners(job);
  std::set<std::uint32_t> changed;
  for (const auto& [number, newNumber] : numbers) {
    const auto begin = corners.features.lower_bound({number, 0});
    auto end = begin;
    for (; end != corners.features.end() && end->first == number; ++end) {
      changed.insert(end->second);
    }
    if (begin == end) {
      continue;
    }
    if (departures.points.contains(newNumber)) {
      if (const Status status = markCoordinate(job, newNumber); status != Status::ok) {
        return status;
      }
    }
    corners.features.erase(begin, end);
    job.memory<FormerNumbers>().now[number] = newNumber;
  }
  for (const std::uint32_t feature : changed) {
    StoredRecord record;
    StoredGeometry old;
    GeometryParts parts;
    Stream stream;
    Status status = KV7_ReadByKey(job, KV7_RECTYPE::Feature, feature, record, true);
    if (status == Status::ok) {
      status = old.read(job, record);
    }
    if (status == Status::ok) {
      const auto geometry = withIds(old.geometry, [&](GMP::VertexC& vertex) {
        const auto other = numbers.find(static_cast<std::uint32_t>(vertex.GetID()));
        if (other != numbers.end()) {
          corners.features.emplace(other->second, feature);
          vertex.SetID(static_cast<std::int32_t>(other->second));
        }
      });
      status = KV7_StoreFeatureParts(job, geometry, true, parts, stream);
    }
    if (status == Status::ok) {
      std::swap<Part>(record.as<FeatureRecord>().geometry, stream);
      status = KV7_RewriteCurrent(job, record);
    }
    if (status != Status::ok) {
      return status;
    }
    old.parts.removeAfterwards(job);
  }
  corners.changeMark = IDX_GetChangeMark(job.file(featureFile));
  job.memory<Corners>() = std::move(corners);
  return Status::ok;
}

}  // namespace surveyjob::storage
