// What the exported functions of points do, inside the frame of jobs/job.h.
#pragma once

#include <surveyjob/storage.h>

#include "storage_library/points/measurement_link.h"
#include "storage_library/records/record_functions.h"
#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

Status addPointInfo(Job& job, KV7_PNTINFO& info);
Status addPoint(Job& job, KV7_PNTCOORD& point, const Measurement& measurement);
/// The first one of a point gets the number of the point, unless it has and keeps another one.
Status addCoordinate(Job& job, KV7_COORD& coord, const Measurement& measurement,
                     bool keepsNumber = false);

Status updatePointInfo(Job& job, KV7_PNTINFO& info);
/// A coordinate that moves to another point may have been the home of the old one: `leftPoint` is
/// then the number that the old one has from now on, else 0. With `isNewNumber` it is one that no
/// point has had, so references to other points can't lead to it.
Status updateCoordinate(Job& job, KV7_COORD& coord, const Measurement& measurement,
                        std::uint32_t& leftPoint, bool isNewNumber = false);

Status deletePointInfo(Job& job, KV7_PNTINFO& info);
Status deleteCoordinate(Job& job, KV7_COORD& coord);
/// These only mark the record. A structure that holds nothing but its number stands for the stored
/// one; any other is written with the mark.
Status softDeletePointInfo(Job& job, KV7_PNTINFO& info);
/// The structure may name another point, as in an update.
Status softDeleteCoordinate(Job& job, KV7_COORD& coord, std::uint32_t& leftPoint);

/// How many coordinates the job has. They are counted at the first question; from then on adding
/// and deleting keep the number.
Status countCoordinates(Job& job, std::uint32_t& count);

// `id` is PointInfo, Coordinate or Point. What the structure holds is known of the record from
// which an iteration goes on.

Status findPoint(Job& job, KV7_RECTYPE id, const KV7_PNTCOORD& wanted, KV7_ITERATORSTATE& state,
                 KV7_KEYTYPE key, KV7_COMPTYPE comparison, std::uint32_t scanAllowance,
                 StoredRecord& record);
Status readPoint(Job& job, KV7_RECTYPE id, const KV7_PNTCOORD& last, KV7_ITERATORSTATE& state,
                 KV7_SEQUENCE sequence, std::uint32_t scanAllowance, StoredRecord& record);

}  // namespace surveyjob::storage

/// The main coordinate of a point, as KV7_GetMain tells. notFound when it has none that the point
/// filter accepts. The point file then stands elsewhere.
surveyjob::storage::Status KV7_GetMainWorker(surveyjob::storage::Job& job, const char* pointId,
                                             surveyjob::storage::StoredRecord& record);
