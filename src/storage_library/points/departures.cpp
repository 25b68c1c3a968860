// The corners of lines and areas when coordinates go from one point to another. They stay with
// their point as long as it keeps a coordinate, else they go along with the first one that has left
// it. So figures keep their shape when the ids of a whole day are corrected together.
#include <map>
#include <ranges>
#include <set>

#include "storage_library/jobs/library.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

namespace {

/// 0 for a record without a coordinate that counts.
std::uint32_t pointOf(StoredRecord& record) {
  const auto& [info, coord] = dataOf(record);
  return isFlagged(info, hasCoordinate) && (coord.status & isDeleted) == 0 ? coord.APntNum : 0;
}

/// Whether a point has a coordinate that has not just come.
bool keepsCoordinate(Job& job, std::uint32_t point, const std::set<std::uint32_t>& moved) {
  StoredRecord record;
  if (!succeeded(KV7_ReadByKey(job, KV7_RECTYPE::PointInfo, point, record))) {
    return false;
  }
  PointRun run(job, dataOf(record).info.PointID);
  while (run.next()) {
    if (!succeeded(run.fetch(false, record))) {
      throw ReadFailure();
    }
    if (pointOf(record) == point && !moved.contains(run.number())) {
      return true;
    }
  }
  return false;
}

}  // namespace

Status moveCorners(Job& job, const Departures& departures) {
  std::set<std::uint32_t> moved;
  std::map<std::uint32_t, std::uint32_t> numbers;  // by those that corners have
  for (const auto& [coordinate, point, home] : departures) {
    moved.insert(coordinate);
    numbers[point] = home;
  }
  std::map<std::uint32_t, std::uint32_t> along;  // to where the first one has gone from each point
  for (const Departure& each : std::views::reverse(departures)) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, each.coordinate, record)) &&
        pointOf(record) != 0) {
      along[numbers[each.point]] = pointOf(record);
    }
  }
  for (auto& [point, number] : numbers) {
    const auto next = along.find(number);
    if (next != along.end() && !keepsCoordinate(job, number, moved)) {
      number = next->second;
    }
  }
  std::erase_if(numbers, [](const auto& each) { return each.first == each.second; });
  return numbers.empty() ? Status::ok : library().renumberCorners(job, numbers);
}

}  // namespace surveyjob::storage
