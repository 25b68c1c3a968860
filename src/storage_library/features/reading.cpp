// Finding features, and reading them in order: along an index, or along a search on the map.
#include <algorithm>

#include "storage_library/features/feature_functions.h"
#include "storage_library/records/iteration.h"
#include "storage_library/records/spatial_searches.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint32_t featuresOnMap = 30;  // all types of rectangles that are searched

SpatialQuery queryOf(const KV7_FEATUREFILTER& filter) {
  SpatialQuery query = queryAround(filter.rectangles, areaOf);
  query.types = featuresOnMap;
  return query;
}

// Goes on with the search that findFeature began. A hit that cannot be read, or that the filter or
// the areas refuse, is passed over; want of memory ends the reading at once. A state without a
// search answers like the end of one.
Status readFromMap(Job& job, const KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
                   std::uint32_t scanAllowance, StoredRecord& record) {
  SpatialSearch* search = searchOf(job, state, featuresOnMap);
  if (!search) {
    return Status::noMoreRecords;
  }
  if (sequence == KV7_SEQUENCE::First) {
    search->beginAgain();
  }
  IDX_READBRACKET reading(job.file(featureClass()));
  ScanCounter counter(scanAllowance);
  bool isUsedUp = false;
  GMP::QuadTreeObjectC object;
  Status status = Status::ok;
  while ((status = search->next(job, object)) == Status::ok) {
    // One that cannot be read must not hide those behind it.
    status = KV7_ReadByKey(job, KV7_RECTYPE::Feature, object.GetObjectID(), record, true);
    if (status == Status::noMemory) {
      return status;
    }
    if (status == Status::ok && passesFeatureFilter(job, record) &&
        isInAreas(job, record, search->areas)) {
      return Status::ok;
    }
    // Asked after each hit that is not delivered, and kept once true. The answer waits for a hit
    // that could be read, so that `record` holds a feature when scanAllowanceUsed is returned.
    isUsedUp |= counter.isUsedUp();
    if (isUsedUp && status == Status::ok) {
      return Status::scanAllowanceUsed;
    }
  }
  // What ended the search: the loop condition has replaced the status of the last read.
  return status;
}

}  // namespace

// With the spatial key this only begins a search and leaves `record` as it is; readFeature then
// delivers the hits. With the other keys the record is searched for at once.
Status findFeature(Job& job, KV7_FEATUREDATA& wanted, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
                   KV7_COMPTYPE comparison, std::uint32_t scanAllowance, StoredRecord& record) {
  const RecordClass& row = featureClass();
  if (key == KV7_KEYTYPE::Spatial) {
    const auto& [filter, isOn] = filtersOf(job).features;
    // A filter that is on but has no rectangle set gives no place to search, so the features are
    // taken in the order of their numbers.
    if (isOn == 0 || std::ranges::any_of(filter.rectangles, isSet)) {
      state = {.recordNumber = 0, .index = mapIndex, .search = 0};
      if (Status status = job.open(row.file); status != Status::ok) {
        return status == Status::noMemory ? status : Status::notFound;
      }
      const SpatialQuery query = queryOf(filter);
      const Status status =
          query.tree == noTree ? Status::invalidData : beginSearch(job, query, state);
      if (status == Status::ok) {
        // Set after success only: a search that could not begin leaves the former order to
        // readFeature.
        setCurrentIndex(job, row, mapIndex);
      }
      return status;
    }
    key = KV7_KEYTYPE::FeatureNumber;
  }
  return searchRecord(job, row, &wanted, state, key, comparison, scanAllowance, record);
}

// The index in the state decides; 0 stands for the job's current one. Reading along the map needs
// the search that findFeature put into the state.
Status readFeature(Job& job, const KV7_FEATUREDATA& last, KV7_ITERATORSTATE& state,
                   KV7_SEQUENCE sequence, std::uint32_t scanAllowance, StoredRecord& record) {
  const RecordClass& row = featureClass();
  const int index = state.index != 0 ? state.index : currentIndex(job, row.id);
  if (index != mapIndex) {
    return readInOrder(job, row, &last, state, sequence, scanAllowance, record);
  }
  if (Status status = job.open(row.file); status != Status::ok) {
    // A job without the file reads like one without features.
    return status == Status::noFile ? Status::noMoreRecords : status;
  }
  const Status status = readFromMap(job, state, sequence, scanAllowance, record);
  if (isDelivered(status)) {
    setCurrentIndex(job, row, mapIndex);
  }
  return status;
}

}  // namespace surveyjob::storage
