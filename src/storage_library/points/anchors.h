// Each corner of a line or area that is locked to survey points has an anchor: the coordinate that
// was measured last at its point when it was drawn. It goes with that coordinate to whatever point
// this is given, so it needs no change when ids are corrected. Only when its anchor is deleted it
// gets another one, from the same point, or waits there for the next. In older jobs some wait where
// there is one.
#pragma once

#include <cstdint>
#include <set>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// For a new corner at this point: a coordinate, or the point itself while it has none. For one
/// whose anchor was deleted: what was measured next, most likely in its place.
std::uint32_t anchorAt(Job& job, std::uint32_t point, const KV7_COORD* deleted = nullptr);
/// The present one of a corner that had this one when it was read.
std::uint32_t presentAnchor(Job& job, std::uint32_t anchor);

/// The point where corners with this anchor are, or wait; 0: nothing is left of it.
std::uint32_t pointOf(Job& job, std::uint32_t anchor);

/// Corners leave a coordinate that was deleted.
void leaveAnchor(Job& job, const KV7_COORD& deleted);
/// Corners that wait at the point of a coordinate, which has no other one, take this: when it is
/// new, and when it leaves for another point.
void offerAnchor(Job& job, const KV7_COORD& coordinate);

/// Those who know features fill this in at the start: called at the end of a call, it moves the
/// corners that have left these.
inline Status (*moveCorners)(Job& job, const std::set<std::uint32_t>& anchors) = nullptr;

}  // namespace surveyjob::storage
