// The corners of lines and areas when coordinates go from one point to another. They stay with
// their point as long as it keeps a coordinate, else they go along with the oldest that has left
// it. So figures keep their shape when the ids of a whole day are corrected together.
#include <map>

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

/// Whether a point has a coordinate that has not just come.
bool keepsCoordinate(Job& job, std::uint32_t point, const Numbers& moved) {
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

Status moveCorners(Job& job, const Job::Departures& departures) {
  Numbers along;  // where the oldest that has left a point is now
  for (const auto& [coordinate, point] : departures.points) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, coordinate, record)) &&
        pointOf(record) != 0) {
      along.emplace(departures.numbers.at(point), pointOf(record));
    }
  }
  Numbers numbers;  // by those that corners have
  for (auto [point, number] : departures.numbers) {
    const auto next = along.find(number);
    if (next != along.end() && !keepsCoordinate(job, number, departures.points)) {
      number = next->second;
    }
    if (number != point) {
      numbers.emplace(point, number);
    }
  }
  return numbers.empty() ? Status::ok : library().renumberCorners(job, numbers);
}

}  // namespace surveyjob::storage
