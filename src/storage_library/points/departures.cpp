/*
 * Collects the coordinates that leave their points during nested calls in one shared object, which
 * moveCorners gets at the end, and looks up which number now stands for an older one.
 */
#include "storage_library/points/departures.h"

#include <memory>

namespace surveyjob::storage {

Departures& departuresOf(Job& job) {
  struct UnderWay {
    std::weak_ptr<Departures> departures;  // which the outermost call keeps
  };
  std::weak_ptr<Departures>& underWay = job.memory<UnderWay>().departures;
  std::shared_ptr<Departures> departures = underWay.lock();
  if (!departures) {
    departures = std::make_shared<Departures>();
    // The lambda's own copy of the pointer keeps the object alive until then; underWay alone would
    // not.
    job.beforeEnd([&job, departures] { return moveCorners(job, *departures); });
    underWay = departures;
  }
  return *departures;
}

std::uint32_t presentNumber(Job& job, std::uint32_t number) {
  const auto& numbers = job.memory<FormerNumbers>().now;
  const auto now = numbers.find(number);
  return now != numbers.end() ? now->second : number;
}

}  // namespace surveyjob::storage
