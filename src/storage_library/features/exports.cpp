// The exported functions of features.
#include <surveyjob/storage.h>

#include "storage_library/features/feature_functions.h"

using namespace surveyjob::storage;

namespace {

/// The caller's geometry has its parts where they are now.
void setParts(KV7_FEATURE& feature, const GeometryParts& parts) {
  // Both managers are replaced even when the new ones are null, so none from an earlier store
  // stays behind. Index 0 belongs to the geometry itself, index 1 to its vertical alignment.
  feature.GetData()->segments = parts.segments[0];
  feature.GetData()->verticalAlignment = parts.segments[1];
}

}  // namespace

short KV7_Add(short handle, KV7_FEATURE& feature, std::uint32_t) {
  GeometryParts parts;
  // Kept before the call, because addFeature works on the caller's own feature and can write its
  // key before a later step fails.
  const std::uint32_t number = feature.key;
  const short status = onJob(handle, [&](Job& job) { return addFeature(job, feature, parts); });
  if (status == KV7_OK) {
    setParts(feature, parts);
  } else {  // another record can get the number that it had for a moment
    feature.key = number;
  }
  return status;
}

short KV7_Update(short handle, KV7_FEATURE& feature, std::uint32_t) {
  GeometryParts parts;
  // `parts` lives outside the frame of onJob, so the caller's feature is touched only once the
  // final status is known. After a failure it keeps the managers that it had.
  const short status = onJob(handle, [&](Job& job) { return updateFeature(job, feature, parts); });
  if (status == KV7_OK) {
    setParts(feature, parts);
  }
  return status;
}

short KV7_DelByKey(short handle, KV7_FEATURE& feature, std::uint32_t) {
  return onJob(handle, [&](Job& job) { return deleteFeature(job, feature.key); });
}

short KV7_Find(short handle, KV7_FEATURE& feature, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {
  return onJob(handle, [&](Job& job) {
    StoredRecord record;
    const Status status = findFeature(job, feature, state, key, comparison, scanAllowance, record);
    // A status can count as delivered while the record has no row, as with a search on the map.
    // The caller's feature then stays as it was.
    if (isDelivered(status) && record.row) {
      giveTo(job, record, feature);
    }
    return status;
  });
}

short KV7_Read(short handle, KV7_FEATURE& feature, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance) {
  return onJob(handle, [&](Job& job) {
    StoredRecord record;
    // `feature` goes in as the last one read and comes out as the next, so it is overwritten only
    // after readFeature is done with it.
    const Status status = readFeature(job, feature, state, sequence, scanAllowance, record);
    if (isDelivered(status)) {
      giveTo(job, record, feature);
    }
    return status;
  });
}
