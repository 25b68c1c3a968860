// How a point's coordinates are compared. KV7_GetMainWorker chooses one by it.
#pragma once

#include <surveyjob/storage.h>

#include <span>

#include "storage_library/schema/status.h"

namespace surveyjob::storage {

/// The standard deviation of a height (1 dimension), a position (2), or both (3). noQuality when
/// the variances that it needs are not known.
Status positionQuality(int dimensions, const KV7_COORD& coord, float& quality);

/// Null when none of them has a position or a height, or nothing tells them apart.
const KV7_COORD* chooseMainCoordinate(std::span<const KV7_COORD* const> candidates);

}  // namespace surveyjob::storage
