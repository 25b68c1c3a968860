// Satellite measurements of coordinates stand in a database of another program. A coordinate holds
// the link to its measurement, and that program is told what becomes of the coordinate.
#pragma once

#include <surveyjob/storage.h>
#include <surveyjob/values.h>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// What the caller knows of a new measurement; both may be null.
struct Measurement {
  const SDI::GPSMeasDataImplC* data = nullptr;
  const ODM::PositionC* position = nullptr;
};

inline bool isLinked(const KV7_COORD& coord) {
  return coord.MdbRecNum != 0 || coord.mdbLink[0] != 0;
}

/// Whether a coordinate keeps its own link when a measurement is saved.
constexpr bool keepsLink(const KV7_COORD& coord) {
  return coord.attribute2 == 6;
}

// Each is about the record `number` of the point `pointId`. invalidData: the other program refuses,
// or there is none.

/// The coordinate and its measurement belong together, or the coordinate is deleted.
Status reportLink(const Job& job, std::uint32_t number, const char* pointId, const KV7_COORD& coord,
                  bool isDeleted, const SDI::GPSMeasDataImplC* data = nullptr);
/// Before the other program hears of a change: if the call or its frame fails, it is told once more
/// what the coordinate was, so that it does not give up the measurement of a living point. With
/// what was measured, if the change replaces it or gives it up.
void tellAgainOnFailure(Job& job, std::uint32_t number, const char* pointId,
                        const KV7_COORD& former, bool losesData);
/// Saves a new measurement and links the coordinate to it. If the call or its frame fails, the
/// other program hears that the coordinate is deleted.
Status saveMeasurement(Job& job, std::uint32_t number, const char* pointId, KV7_COORD& coord,
                       const Measurement& measurement, bool isNewPoint);

}  // namespace surveyjob::storage
