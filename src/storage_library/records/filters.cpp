// Setting filters, and the filters of applications, results, measurements and code descriptors.
#include "storage_library/records/filters.h"

#include <cstring>
#include <initializer_list>

#include "storage_library/jobs/spatial_index.h"
#include "storage_library/records/key_run.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

using namespace surveyjob::storage;

namespace {

// ---- What a filter must fulfil to be set

bool areModes(std::initializer_list<std::uint32_t> modes) {
  // A mode is 0, 1 or 2, and 0 switches its condition off. Modes 0 and 2 together pass; 1 and 3
  // together fail because of the 3.
  return std::ranges::all_of(modes, [](std::uint32_t mode) { return mode <= 2; });
}

/// A list that is on must not count more than its array holds.
template <class List>
bool fits(std::uint32_t mode, std::size_t count, const List& values) {
  // The count of a list that is off doesn't matter, since the judging functions skip such a list.
  // `std::size` needs a real array, so lists behind a pointer can't be checked this way.
  return mode == 0 || count <= std::size(values);
}

bool isValid(const KV7_APPLFILTER& filter) {
  return areModes({filter.typeMode, filter.domainMode}) &&
         fits(filter.typeMode, filter.typeCount, filter.types) &&
         fits(filter.domainMode, filter.domainCount, filter.domains);
}

// The code groups lie behind a pointer, so there is no array size to hold their count against.
// `acceptsGroup` deals with a null pointer.
bool isValid(const KV7_CODEDESCRFILTER& filter) {
  return areModes({filter.codeGroupMode, filter.intendedUseMode}) &&
         fits(filter.intendedUseMode, filter.intendedUseCount, filter.intendedUses);
}

/// Results of points and of features, measurements.
template <class Filter>
bool isValid(const Filter& filter) {
  // Serves the filters that have no overload of their own, as an exact non-template overload is
  // preferred. A new filter with lists needs its own `isValid`, or only these two modes would be
  // looked at.
  return areModes({filter.positiveMode, filter.negativeMode});
}

bool isValid(const KV7_FEATUREFILTER& filter) {
  return areModes({filter.positiveStatusMode, filter.negativeStatusMode, filter.geometryTypeMode,
                   filter.featureTypeMode});
}

bool isValid(const KV7_PNTFILTER& filter) {
  // A count above 0 needs an array behind it. `pointCount` covers two arrays, and one of them is
  // enough.
  const bool hasArrays = (filter.pointCount == 0 || filter.pointNumbers || filter.pointIds) &&
                         (filter.codeDescriptorCount == 0 || filter.codeDescriptors) &&
                         (filter.idRangeCount == 0 || filter.idRanges);
  // A second datum that isn't 0 is refused while `datumMode` is 0. The lists from the datums
  // onwards are arrays within the filter, so their counts are held against the array sizes.
  return hasArrays &&
         areModes({filter.positiveInfoMode, filter.negativeInfoMode, filter.positiveStatusMode,
                   filter.negativeStatusMode, filter.positiveFlagsMode, filter.negativeFlagsMode,
                   filter.datumMode}) &&
         (filter.datums[1] == 0 || filter.datumMode != 0) &&
         fits(filter.datumMode, filter.datumCount, filter.datums) &&
         fits(filter.classMode, filter.classCount, filter.classes) &&
         fits(filter.systemMode, filter.systemCount, filter.systems) &&
         fits(filter.heightMode, filter.heightCount, filter.heights) &&
         fits(filter.instrumentGroupMode, filter.instrumentGroupCount, filter.instrumentGroups) &&
         fits(filter.attribute2Mode, filter.attribute2Count, filter.attribute2Values);
}

// `member` points to one of the filters in `RecordFilters`, so this one body serves each kind of
// filter, and overload resolution picks the `isValid` that fits it.
template <auto member, class Filter>
short setFilter(short handle, const Filter& filter) {
  return onJob(handle, [&](Job& job) {
    auto& stored = filtersOf(job).*member;
    stored.isOn = 1;
    if (!isValid(filter)) {
      return Status::invalidData;
    }
    // Reached only by a filter that passed the check; a refused one leaves the stored conditions
    // as they were. `mains` is emptied whichever kind of filter is set.
    stored.filter = filter;
    filtersOf(job).mains = {};
    return Status::ok;
  });
}

// Gives the stored conditions whether the filter is on or off; `askSwitch` tells which.
template <auto member, class Filter>
short getFilter(short handle, Filter& filter) {
  return onJob(handle, [&](Job& job) {
    filter = (filtersOf(job).*member).filter;
    return Status::ok;
  });
}

// Touches only the switch. The conditions stay stored, so a filter that is switched off and on
// again works as before. The number is kept as given: 5 counts as on, and `askSwitch` gives back
// 5.
template <auto member>
short switchFilter(short handle, std::uint16_t isActive) {
  return onJob(handle, [&](Job& job) {
    (filtersOf(job).*member).isOn = isActive;
    return Status::ok;
  });
}

template <auto member>
short askSwitch(short handle, std::uint16_t& isActive) {
  return onJob(handle, [&](Job& job) {
    isActive = (filtersOf(job).*member).isOn;
    return Status::ok;
  });
}

// ---- Judging records

template <auto member>
bool isOn(const RecordFilters& filters) {
  return (filters.*member).isOn != 0;
}

// Reads a value from the front of a key. Copying bytes avoids any demand on their alignment. The
// shorter of the two lengths is taken: a 4-byte number uses the first 4 bytes of a 12-byte key,
// and with a 2-byte key the other two bytes stay 0.
template <class Value>
Value keyAs(const IDX_KEY& key) {
  Value value{};
  std::memcpy(&value, key.bytes, std::min(sizeof value, key.length));
  return value;
}

// A wanted number of 0 asks for nothing in particular and lets every record pass.
bool isAskedFor(std::uint32_t wanted, std::uint32_t number) {
  return wanted == 0 || wanted == number;
}

// Used for the key and for the record, so that both checks judge a type alike.
bool acceptsType(const KV7_APPLFILTER& filter, std::uint32_t type) {
  return filter.typeMode == 0 || passesList(filter.typeMode, filter.types, filter.typeCount, type);
}

bool acceptsApplication(Job& job, StoredRecord& record) {
  const KV7_APPLFILTER& filter = filtersOf(job).applications.filter;
  const auto& application = record.as<KV7_APPLICATION>();
  return acceptsType(filter, application.Type) &&
         (filter.domainMode == 0 ||
          passesList(filter.domainMode, filter.domains, filter.domainCount, application.DomK));
}

// Only the keys of index 1 begin with the type. Keys of other indexes say nothing about it and
// pass, which leaves the decision to `acceptsApplication`. A key check may refuse only what the
// record check would refuse too, or the result would depend on the index in use.
bool acceptsApplicationKey(const RecordFilters& filters, int index, const IDX_KEY& key) {
  return index != 1 || acceptsType(filters.applications.filter, keyAs<std::uint32_t>(key));
}

// An empty role in the filter accepts all roles. The comparison stops at the size of the filter's
// field, so a name that fills it without a closing zero is not read beyond its end.
template <class Filter>
bool hasRole(const Filter& filter, const char* role) {
  return filter.roleName[0] == 0 ||
         std::strncmp(filter.roleName, role, sizeof filter.roleName) == 0;
}

/// Both kinds of results have the same index keys.
template <class Filter>
bool acceptsResultKey(const Filter& filter, std::uint32_t wanted, int index, const IDX_KEY& key) {
  // Here the key begins with the number of the point or feature, which each caller passes as
  // `wanted` because the field has a different name in its filter.
  if (index == 1) {
    return isAskedFor(wanted, keyAs<std::uint32_t>(key));
  }
  if (index != 2) {
    return true;
  }
  // Index 2 joins application and role in one key, so both conditions can be judged without the
  // record.
  std::uint32_t application = 0;
  char role[17];
  KV7_DecodeResultKey(key, application, role);
  return isAskedFor(filter.applicationKey, application) && hasRole(filter, role);
}

bool acceptsPointResultKey(const RecordFilters& filters, int index, const IDX_KEY& key) {
  const KV7_PNTRESFILTER& filter = filters.pointResults.filter;
  return acceptsResultKey(filter, filter.techPointKey, index, key);
}

// Repeats the conditions of the key check, because a walk along another index has tested only some
// of them or none. The flags are judged only here, as the key checks don't see them.
bool acceptsPointResult(Job& job, StoredRecord& record) {
  const KV7_PNTRESFILTER& filter = filtersOf(job).pointResults.filter;
  const auto& result = record.as<KV7_PNT_RESULTS>();
  return isAskedFor(filter.applicationKey, result.ApNum) &&
         isAskedFor(filter.techPointKey, result.TPNum) && hasRole(filter, result.Role) &&
         passesMasks(result.PRFlg, filter.positiveMode, filter.positiveMask, filter.negativeMode,
                     filter.negativeMask);
}

bool acceptsFeatureResultKey(const RecordFilters& filters, int index, const IDX_KEY& key) {
  const KV7_FEATURE_RESULT_FILTER& filter = filters.featureResults.filter;
  return acceptsResultKey(filter, filter.featureKey, index, key);
}

// The counterpart of `acceptsPointResult`, with the feature's number in place of the point's.
bool acceptsFeatureResult(Job& job, StoredRecord& record) {
  const KV7_FEATURE_RESULT_FILTER& filter = filtersOf(job).featureResults.filter;
  const auto& result = record.as<KV7_FEATURE_RESULTS>();
  return isAskedFor(filter.applicationKey, result.ApplNr) &&
         isAskedFor(filter.featureKey, result.FeatNr) && hasRole(filter, result.Role) &&
         passesMasks(result.Flag, filter.positiveMode, filter.positiveMask, filter.negativeMode,
                     filter.negativeMask);
}

bool acceptsMeasurementKey(const RecordFilters& filters, int index, const IDX_KEY& key) {
  const KV7_ZNTMEASFILTER& filter = filters.measurements.filter;
  if (index == 1) {
    return isAskedFor(filter.techPointKey, keyAs<std::uint32_t>(key));
  }
  if (index != 2) {
    return true;
  }
  // The key holds a time as well. It has to be taken out along with the application, but the
  // filter sets no condition on it.
  std::uint32_t application = 0;
  double time = 0;
  KV7_DecodeApplTimeKey(key, application, time);
  return isAskedFor(filter.applicationKey, application);
}

// Application and point are tested together here, while a key of either index yields only one of
// the two.
bool acceptsMeasurement(Job& job, StoredRecord& record) {
  const KV7_ZNTMEASFILTER& filter = filtersOf(job).measurements.filter;
  const auto& measurement = record.as<KV7_ZNT_MEASUREMENT>();
  return isAskedFor(filter.applicationKey, measurement.ApplN) &&
         isAskedFor(filter.techPointKey, measurement.ReTPN) &&
         passesMasks(measurement.State, filter.positiveMode, filter.positiveMask,
                     filter.negativeMode, filter.negativeMask);
}

bool acceptsGroup(const KV7_CODEDESCRFILTER& filter, std::uint32_t group) {
  // Without an array the span is empty, whatever the count says, so the null pointer is never
  // followed.
  const std::span groups(filter.codeGroups, filter.codeGroups ? filter.codeGroupCount : 0);
  return filter.codeGroupMode == 0 ||
         passesList(filter.codeGroupMode, groups, groups.size(), group);
}

// Only index 6 has the code group at the front of its key. The intended use is left to the record
// check.
bool acceptsCodeDescriptorKey(const RecordFilters& filters, int index, const IDX_KEY& key) {
  return index != 6 || acceptsGroup(filters.codeDescriptors.filter, keyAs<std::uint32_t>(key));
}

bool acceptsCodeDescriptor(Job& job, StoredRecord& record) {
  const KV7_CODEDESCRFILTER& filter = filtersOf(job).codeDescriptors.filter;
  const auto& descriptor = record.as<KV7_CODE_DESCRIPTOR>();
  return acceptsGroup(filter, descriptor.CDeGrpNum) &&
         (filter.intendedUseMode == 0 || passesList(filter.intendedUseMode, filter.intendedUses,
                                                    filter.intendedUseCount, descriptor.CDeIntUse));
}

}  // namespace

namespace surveyjob::storage {

// Each class starts out with its own first index, so a walk has a valid index before the caller
// has chosen one.
RecordFilters::RecordFilters() {
  for (const RecordClass& row : recordClasses()) {
    index[row.id] = row.firstIndex;
  }
}

// Each set of rules holds the switch, the key check and the record check, in this order. The key
// check gets no job and no record, so it can turn an entry down before anything is fetched.
// `constinit` makes sure that the rules are ready before any code runs at start-up.
constinit const FilterRules applicationFilter = {isOn<&RecordFilters::applications>,
                                                 acceptsApplicationKey, acceptsApplication};
constinit const FilterRules pointResultFilter = {isOn<&RecordFilters::pointResults>,
                                                 acceptsPointResultKey, acceptsPointResult};
constinit const FilterRules measurementFilter = {isOn<&RecordFilters::measurements>,
                                                 acceptsMeasurementKey, acceptsMeasurement};
constinit const FilterRules codeDescriptorFilter = {
    isOn<&RecordFilters::codeDescriptors>, acceptsCodeDescriptorKey, acceptsCodeDescriptor};
constinit const FilterRules featureResultFilter = {isOn<&RecordFilters::featureResults>,
                                                   acceptsFeatureResultKey, acceptsFeatureResult};

// Tells whether the owner has at least one code that is asked for. Codes take precedence: if any
// are given, the groups are ignored. With codes {7} and groups {3}, an owner whose only code is 9
// is refused even if 9 belongs to group 3; with no codes given it would pass.
bool hasCode(Job& job, std::uint8_t ownerType, std::uint32_t owner,
             std::span<const std::uint32_t> codes, std::span<const std::uint32_t> groups) {
  if (codes.empty() && groups.empty()) {
    return true;
  }
  const RecordClass& row = *recordClass(KV7_RECTYPE::CodeInstance);
  if (!succeeded(job.open(row.file))) {
    return false;
  }
  // Owner type and number together bound the run, since owners of different types can have the
  // same number.
  KV7_CODE_INSTANCE wanted;
  wanted.CInstOType = ownerType;
  wanted.CInstONum = owner;
  for (KeyRun run(job, row, codeOwnerIndex, &wanted); run.next();) {
    StoredRecord record;
    // One code that can't be read doesn't decide the matter, as a later one may still match.
    if (!succeeded(KV7_FetchRecord(job, row, false, record))) {
      continue;
    }
    const std::uint32_t code = record.as<KV7_CODE_INSTANCE>().CInstDescrNum;
    StoredRecord descriptor;
    // The descriptor is read only where groups decide, because a code instance holds just the
    // number of its code.
    if (!codes.empty()) {
      if (isListed(codes, codes.size(), code)) {
        return true;
      }
    } else if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::CodeDescriptor, code, descriptor)) &&
               isListed(groups, groups.size(),
                        descriptor.as<CodeDescriptorRecord>().data.CDeGrpNum)) {
      return true;
    }
  }
  return false;
}

}  // namespace surveyjob::storage

// ---- Exported

#define FILTER(Filter, member, Name)                                   \
  short KV7_SetFilter(short handle, const Filter& filter) {            \
    return setFilter<&RecordFilters::member>(handle, filter);          \
  }                                                                    \
  short KV7_GetFilter(short handle, Filter& filter) {                  \
    return getFilter<&RecordFilters::member>(handle, filter);          \
  }                                                                    \
  short KV7_Set##Name##Active(short handle, std::uint16_t isActive) {  \
    return switchFilter<&RecordFilters::member>(handle, isActive);     \
  }                                                                    \
  short KV7_Get##Name##Active(short handle, std::uint16_t& isActive) { \
    return askSwitch<&RecordFilters::member>(handle, isActive);        \
  }

// Each line yields four exported functions. The first two are overloads told apart by the filter's
// type; the other two take the same parameters for every filter, so the third argument has to make
// their names differ.
FILTER(KV7_PNTFILTER, points, PntFilter)
FILTER(KV7_APPLFILTER, applications, ApplFilter)
FILTER(KV7_PNTRESFILTER, pointResults, PntResFilter)
FILTER(KV7_ZNTMEASFILTER, measurements, ZNTMeasFilter)
FILTER(KV7_CODEDESCRFILTER, codeDescriptors, CodeDescrFilter)
FILTER(KV7_FEATUREFILTER, features, FeatureFilter)
FILTER(KV7_FEATURE_RESULT_FILTER, featureResults, FeatureResultFilter)

short KV7_SetQuadTreeActive(short handle, std::uint16_t isActive) {
  return onJob(handle, [&](Job& job) {
    job.spatialIndex().isOn = isActive != 0;
    return Status::ok;
  });
}

short KV7_ClearFilter(short handle, KV7_RECTYPE recordClass) {
  return onJob(handle, [&](Job& job) {
    using enum KV7_RECTYPE;
    // The parameter hides the function `recordClass` in here. Below, a filter gets back its
    // initial conditions but keeps its switch as it was. The three point types share one filter,
    // so clearing it for one clears it for all three.
    RecordFilters& filters = filtersOf(job);
    switch (recordClass) {
      case PointInfo:
      case Coordinate:
      case Point:
        filters.points.filter = {};
        return Status::ok;
      case Feature:
        filters.features.filter = {};
        return Status::ok;
      case FeatureResult:
        filters.featureResults.filter = {};
        return Status::ok;
      case CodeDescriptor:
        filters.codeDescriptors.filter = {};
        return Status::ok;
      case PointResult:
        filters.pointResults.filter = {};
        return Status::ok;
      case Application:
        filters.applications.filter = {};
        return Status::ok;
      case ZntMeasurement:
        filters.measurements.filter = {};
        return Status::ok;
      default:
        return statusWithoutRecords(recordClass);
    }
  });
}
