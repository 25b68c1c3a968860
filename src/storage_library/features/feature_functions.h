// What the exported functions of features do, inside the frame of jobs/job.h.
#pragma once

#include <surveyjob/storage.h>

#include "storage_library/features/feature_geometry.h"
#include "storage_library/records/record_functions.h"

namespace surveyjob::storage {

inline const RecordClass& featureClass() {
  return *recordClass(KV7_RECTYPE::Feature);
}

/// `parts`: those that the geometry has in X24 now, for the caller's feature. Former ones go when
/// nothing can bring back the record that names them.
Status addFeature(Job& job, KV7_FEATURE& feature, GeometryParts& parts);
Status updateFeature(Job& job, KV7_FEATURE& feature, GeometryParts& parts);
Status deleteFeature(Job& job, std::uint32_t number);

/// A search on the map delivers nothing yet: `record` then has no row.
Status findFeature(Job& job, KV7_FEATUREDATA& wanted, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
                   KV7_COMPTYPE comparison, std::uint32_t scanAllowance, StoredRecord& record);
Status readFeature(Job& job, const KV7_FEATUREDATA& last, KV7_ITERATORSTATE& state,
                   KV7_SEQUENCE sequence, std::uint32_t scanAllowance, StoredRecord& record);

/// Whether a feature passes the job's feature filter, its areas aside.
bool passesFeatureFilter(Job& job, StoredRecord& record);
/// Whether a feature touches one of a filter's areas; so does one whose geometry cannot be read,
/// and without areas every one.
bool isInAreas(Job& job, StoredRecord& record, std::span<const KV7_FILTERRECTANGLE> areas);
/// An area of a filter: records have the second ordinate first.
GMP::EnvelopeC areaOf(const KV7_RECTANGLE& rectangle);

/// Gives a record that was fetched with its parts to a caller.
void giveTo(Job& job, StoredRecord& record, KV7_FEATURE& feature);

/// What KV7_FEATURE::GetGeometry makes of a stream; the feature stays as it is.
short readGeometry(const KV7_FEATURE& feature, StoredGeometry& stored);

}  // namespace surveyjob::storage
