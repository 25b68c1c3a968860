// The filters of a job, and how they judge records.
#pragma once

#include <surveyjob/storage.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>

#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

/// A filter and its switch.
template <class Filter>
struct Switched {
  Filter filter;
  std::uint16_t isOn = 0;
};

/// The records whose keys begin like that of a structure.
struct Border {
  const void* structure = nullptr;
  std::uint8_t length = 0;  // of the beginning, of a key of several fields; 0: the whole key
  IDX_KEY key = {};         // made by the first read
};

/// Which coordinates the point filter has chosen as the main ones, by the ids of their points; 0:
/// none. It holds as long as the points and the filter stay as they are.
struct ChosenMains {
  std::uint64_t changeMark = 0;  // of the points; 0: nothing is known
  bool isOnMap = false;          // where the filter leaves areas to the search
  std::unordered_map<std::string, std::uint32_t> numbers = {};
};

struct RecordFilters {
  RecordFilters();

  Switched<KV7_PNTFILTER> points;
  ChosenMains mains;
  Switched<KV7_APPLFILTER> applications;
  Switched<KV7_PNTRESFILTER> pointResults;
  Switched<KV7_ZNTMEASFILTER> measurements;
  Switched<KV7_CODEDESCRFILTER> codeDescriptors;
  Switched<KV7_FEATUREFILTER> features;
  Switched<KV7_FEATURE_RESULT_FILTER> featureResults;
  Border* border = nullptr;           // reading in order begins and ends there
  ForEachClass<std::uint16_t> index;  // on which it steps, unless the iteration names one
};

/// The filters of a job, all off at first. Others may take their place for a while.
struct SharedFilters {
  std::shared_ptr<RecordFilters> inUse = std::make_shared<RecordFilters>();
};
inline std::shared_ptr<RecordFilters>& sharedFiltersOf(Job& job) {
  return job.memory<SharedFilters>().inUse;
}
inline RecordFilters& filtersOf(Job& job) {
  return *sharedFiltersOf(job);
}

/// How the filter of a class judges its records.
struct FilterRules {
  bool (*isOn)(const RecordFilters& filters);
  /// What the entry of an index alone tells: false when the record need not be read.
  bool (*acceptsKey)(const RecordFilters& filters, int index, const IDX_KEY& key);
  bool (*accepts)(Job& job, StoredRecord& record);
  /// Whether no later entry in this direction can pass, either. Asked where a key did not.
  bool (*endsAt)(const RecordFilters& filters, int index, const IDX_KEY& key,
                 KV7_SEQUENCE direction) = nullptr;
};

extern const FilterRules applicationFilter;
extern const FilterRules pointResultFilter;
extern const FilterRules measurementFilter;
extern const FilterRules codeDescriptorFilter;
extern const FilterRules featureResultFilter;
extern const FilterRules featureFilter;

// ---- Conditions that all filters are made of

/// Whether a value is in a list. Counts may exceed the array that they belong to.
template <class List>
bool isListed(const List& values, std::size_t count, std::uint32_t value) {
  const auto end = std::begin(values) + std::min<std::size_t>(count, std::size(values));
  return std::find(std::begin(values), end, value) != end;
}
/// Whether a list lets a value pass; an empty one does. Callers ask only with a mode other than 0,
/// except for the choice of a main coordinate.
template <class List>
bool passesList(std::uint32_t mode, const List& values, std::size_t count, std::uint32_t value) {
  return count == 0 || (mode == 1 && isListed(values, count, value)) ||
         (mode == 2 && !isListed(values, count, value));
}

/// Whether a state passes a positive and a negative mask.
constexpr bool passesMasks(std::uint32_t state, std::uint32_t positiveMode,
                           std::uint32_t positiveMask, std::uint32_t negativeMode,
                           std::uint32_t negativeMask) {
  const auto isMet = [&](std::uint32_t mode, std::uint32_t mask) {
    return mode == 1 ? (state & mask) == mask : (state & mask) != 0;
  };
  const auto isOn = [](std::uint32_t mode, std::uint32_t mask) { return mode != 0 && mask != 0; };
  return (!isOn(positiveMode, positiveMask) || isMet(positiveMode, positiveMask)) &&
         (!isOn(negativeMode, negativeMask) || !isMet(negativeMode, negativeMask));
}

/// Whether a slot for an area is in use.
inline bool isSet(const KV7_FILTERRECTANGLE& slot) {
  return slot.isSet != 0;
}

/// Whether an object carries one of these codes, or one of these groups if no codes are given.
/// Without either everything passes. `ownerType`: as ownerPoint.
bool hasCode(Job& job, std::uint8_t ownerType, std::uint32_t owner,
             std::span<const std::uint32_t> codes, std::span<const std::uint32_t> groups);

}  // namespace surveyjob::storage
