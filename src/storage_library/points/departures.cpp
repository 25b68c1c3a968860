// The corners of lines and areas when coordinates go from one point to another. They stay with
// their point as long as it has a coordinate, else they go along with one that has left it. Where
// that comes to a point that has lost all its own ones, the corners there go on in the same way: so
// figures keep their shape when the ids of a whole day were off by one.
#include <map>
#include <set>

#include "storage_library/jobs/library.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

namespace {

using Numbers = std::map<std::uint32_t, std::uint32_t>;

/// 0 for a record without a coordinate that counts.
std::uint32_t pointOf(StoredRecord& record) {
  const auto& [info, coord] = dataOf(record);
  return isFlagged(info, hasCoordinate) && (coord.status & isDeleted) == 0 ? coord.APntNum : 0;
}

/// Whether a point has a coordinate, some of them aside.
bool hasOther(Job& job, std::uint32_t point, const std::set<std::uint32_t>& aside) {
  StoredRecord record;
  if (!succeeded(KV7_ReadByKey(job, KV7_RECTYPE::PointInfo, point, record))) {
    return false;
  }
  PointRun run(job, dataOf(record).info.PointID);
  while (run.next()) {
    if (!succeeded(run.fetch(false, record))) {
      throw ReadFailure();
    }
    if (pointOf(record) == point && !aside.contains(run.number())) {
      return true;
    }
  }
  return false;
}

}  // namespace

Status moveCorners(Job& job, const Departures& departures) {
  Numbers present;  // by the numbers that corners have
  std::set<std::uint32_t> moved;
  for (const auto& [coordinate, point, home] : departures) {
    present[point] = home;
    moved.insert(coordinate);
  }
  Numbers next;  // where the first one that has left a point is now
  for (const auto& [coordinate, point, home] : departures) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, coordinate, record)) &&
        pointOf(record) != 0) {
      next.emplace(present[point], pointOf(record));
    }
  }
  Numbers left;
  for (const auto& [point, to] : next) {
    auto each = hasOther(job, point, {}) ? next.end() : next.find(point);
    while (each != next.end() && left.insert(*each).second) {
      each = hasOther(job, each->second, moved) ? next.end() : next.find(each->second);
    }
  }
  for (auto& [point, number] : present) {
    const auto along = left.find(number);
    number = along != left.end() ? along->second : number;
  }
  std::erase_if(present, [](const auto& each) { return each.first == each.second; });
  return present.empty() ? Status::ok : library().renumberCorners(job, present);
}

}  // namespace surveyjob::storage
