// Coordinates that have left their points. The corners of lines and areas follow them: how, tells
// features/corners.cpp.
#pragma once

#include <cstdint>
#include <map>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

struct Departures {
  std::map<std::uint32_t, std::uint32_t> points;  // the former one of each coordinate
  /// What corners may name, and its number now: these points, and coordinates that have moved
  /// before. In place of a deleted one stands its point.
  std::map<std::uint32_t, std::uint32_t> numbers;
};

/// Those of the calls under way. Corners follow them when the outermost one ends.
Departures& departuresOf(Job& job);
/// Those who know features fill this in at the start.
inline Status (*moveCorners)(Job& job, const Departures& departures) = nullptr;

/// Numbers that lines may still name which were read earlier, and what corners name instead: those
/// of deleted coordinates, and of points whose corners have gone along with a coordinate.
struct FormerNumbers {
  std::map<std::uint32_t, std::uint32_t> now;
};
/// What corners name instead of a number that a line was read with.
std::uint32_t presentNumber(Job& job, std::uint32_t number);

}  // namespace surveyjob::storage
