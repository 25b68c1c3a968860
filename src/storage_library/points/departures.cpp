// The corners of lines and areas when coordinates go from one point to another. They stay with
// their point as long as it keeps a coordinate, else they go along with the oldest that has left
// it; with a deleted one only when others have come in its place. So figures keep their shape when
// the ids of a whole day are corrected together.
#include <map>

#include "storage_library/jobs/library.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

Status moveCorners(Job& job, const Job::Departures& departures) {
  struct Oldest {
    bool isLive;  // if any is
    std::uint32_t point;
  };
  const auto isLive = [](const KV7_COORD& coord) { return (coord.status & isDeleted) == 0; };
  const auto isKept = [&](const KV7_COORD& coord) {
    return isLive(coord) && !departures.points.contains(coord.PntNum);
  };
  std::map<std::uint32_t, Oldest> left;  // by point: where what has left it is now
  for (const auto& [coordinate, point] : departures.points) {
    StoredRecord record;
    if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Coordinate, coordinate, record))) {
      const Oldest next = {isLive(dataOf(record).coord), dataOf(record).coord.APntNum};
      Oldest& oldest = left.try_emplace(departures.numbers.at(point), next).first->second;
      oldest = next.isLive && !oldest.isLive ? next : oldest;
    }
  }
  std::map<std::uint32_t, std::uint32_t> numbers;  // by those that corners have
  for (auto [point, number] : departures.numbers) {
    const auto oldest = left.find(number);
    if (oldest != left.end() && !hasCoordinates(job, number, isKept) &&
        (oldest->second.isLive || hasCoordinates(job, number, isLive))) {
      number = oldest->second.point;
    }
    if (number != point) {
      numbers.emplace(point, number);
    }
  }
  return numbers.empty() ? Status::ok : library().renumberCorners(job, numbers);
}

}  // namespace surveyjob::storage
