// The corners of lines and areas when coordinates go from one point to another. They stay with
// their point as long as it keeps a coordinate, else they go along with the oldest that has left
// it. So figures keep their shape when the ids of a whole day are corrected together.
#include <map>

#include "storage_library/jobs/library.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

Status moveCorners(Job& job, const Job::Departures& departures) {
  using Numbers = std::map<std::uint32_t, std::uint32_t>;
  const auto isLive = [](const KV7_COORD& coord) { return (coord.status & isDeleted) == 0; };
  const auto isKept = [&](const KV7_COORD& coord) {
    return isLive(coord) && !departures.points.contains(coord.PntNum);
  };
  Numbers along;  // where the oldest that has left a point is now
  for (const auto& [coordinate, point] : departures.points) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, coordinate, record)) &&
        isLive(dataOf(record).coord)) {
      along.emplace(departures.numbers.at(point), dataOf(record).coord.APntNum);
    }
  }
  Numbers numbers;  // by those that corners have
  for (auto [point, number] : departures.numbers) {
    const auto next = along.find(number);
    if (next != along.end() && !hasCoordinates(job, number, isKept)) {
      number = next->second;
    }
    if (number != point) {
      numbers.emplace(point, number);
    }
  }
  return numbers.empty() ? Status::ok : library().renumberCorners(job, numbers);
}

}  // namespace surveyjob::storage
