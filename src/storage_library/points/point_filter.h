// The filter of points: its conditions, and what it says of a point.
#pragma once

#include <span>

#include "storage_library/records/filters.h"

namespace surveyjob::storage {

/// Whether a text matches a pattern of UTF-8 characters: `?` is any one, `*` any run of them.
bool matchesPattern(const char* pattern, const char* text);
/// Whether a coordinate is in one of a filter's areas, whose corners may be swapped. Without areas
/// every one is.
bool isInAreas(std::span<const KV7_FILTERRECTANGLE> areas, const KV7_COORD& coord);

/// Whether a point passes the job's point filter. `readAs` is PointInfo, Coordinate or Point: what
/// the caller reads decides which conditions count, and the class's current index whether its place
/// is compared. A filter that is off lets everything pass.
bool passesPointFilter(Job& job, KV7_RECTYPE readAs, const KV7_PNTCOORD& point);

}  // namespace surveyjob::storage
