// Coordinates that have left their points. The corners of lines and areas follow them: how, tells
// features/corners.cpp.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

struct Departures {
  std::map<std::uint32_t, std::uint32_t> points;  // the former one of each coordinate
  /// What corners may name, and its number now: these points, and coordinates that have moved
  /// before. In place of a deleted one stands its point.
  std::map<std::uint32_t, std::uint32_t> numbers;
};

/// Those who know features fill this in at the start.
inline Status (*moveCorners)(Job& job, const Departures& departures) = nullptr;

/// Those of the calls under way. Corners follow them when the outermost one ends.
inline Departures& departuresOf(Job& job) {
  struct UnderWay {
    std::weak_ptr<Departures> departures;  // which the outermost call keeps
  };
  std::weak_ptr<Departures>& underWay = job.memory<UnderWay>().departures;
  std::shared_ptr<Departures> departures = underWay.lock();
  if (!departures) {
    departures = std::make_shared<Departures>();
    job.beforeEnd([&job, departures] { return moveCorners(job, *departures); });
    underWay = departures;
  }
  return *departures;
}

/// Numbers that lines may still name which were read earlier, and what corners name instead: those
/// of deleted coordinates, and of points whose corners have gone along with a coordinate.
struct FormerNumbers {
  std::map<std::uint32_t, std::uint32_t> now;
};
/// What corners name instead of a number that a line was read with.
inline std::uint32_t presentNumber(Job& job, std::uint32_t number) {
  const auto& numbers = job.memory<FormerNumbers>().now;
  const auto now = numbers.find(number);
  return now != numbers.end() ? now->second : number;
}

}  // namespace surveyjob::storage
