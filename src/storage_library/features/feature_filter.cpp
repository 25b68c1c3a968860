// The feature filter of a job.
#include <algorithm>
#include <cstring>
#include <new>
#include <span>

#include "storage_library/features/feature_functions.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

// The index whose keys hold geometry type, feature type and id. Only these keys are decoded here;
// those of other indexes say nothing about the filter.
constexpr int byTypes = 7;

bool hasAcceptedTypes(const KV7_FEATUREFILTER& filter, std::uint32_t geometryType,
                      std::uint8_t featureType) {
  // Mode 0 switches a list off, whatever it holds. Otherwise both lists have to let the feature
  // pass.
  return (filter.geometryTypeMode == 0 || passesList(filter.geometryTypeMode, filter.geometryTypes,
                                                     filter.geometryTypeCount, geometryType)) &&
         (filter.featureTypeMode == 0 || passesList(filter.featureTypeMode, filter.featureTypes,
                                                    filter.featureTypeCount, featureType));
}

bool hasAcceptedId(const KV7_FEATUREFILTER& filter, const char (&id)[49]) {
  // The same count serves featureNumbers in passesFeatureFilter, so it can be above 0 while there
  // are no ids. A null pointer therefore means no restriction, too.
  if (filter.featureCount == 0 || !filter.featureIds) {
    return true;
  }
  const std::span ids(filter.featureIds, filter.featureCount);
  // The comparison is bounded by the 49 bytes of the field, so an id that fills it without a
  // closing null is compared correctly as well.
  return std::ranges::any_of(
      ids, [&](const char(&listed)[49]) { return std::strncmp(listed, id, sizeof id) == 0; });
}

bool isOn(const RecordFilters& filters) {
  return filters.features.isOn != 0;
}

bool acceptsKey(const RecordFilters& filters, int index, const IDX_KEY& key) {
  // True only means that the key doesn't rule the feature out: a key of another index passes, and
  // the decision is left to accepts, which has the whole record.
  if (index != byTypes) {
    return true;
  }
  const KV7_FEATUREFILTER& filter = filters.features.filter;
  KV7_FEATUREDATA feature;
  KV7_DecodeFeatureKey(key, feature.geometryType, feature.FeaTy, feature.FeatId);
  return hasAcceptedTypes(filter, feature.geometryType, feature.FeaTy) &&
         hasAcceptedId(filter, feature.FeatId);
}

/// The index is ordered by geometry types first; feature types and ids begin anew in each of them.
bool endsAt(const RecordFilters& filters, int index, const IDX_KEY& key, KV7_SEQUENCE direction) {
  const KV7_FEATUREFILTER& filter = filters.features.filter;
  // Only with mode 1 and a list that isn't empty can the order of the index tell that nothing more
  // will come. In all other cases the search has to go on.
  if (index != byTypes || filter.geometryTypeMode != 1 || filter.geometryTypeCount == 0) {
    return false;
  }
  KV7_FEATUREDATA feature;
  KV7_DecodeFeatureKey(key, feature.geometryType, feature.FeaTy, feature.FeatId);
  const auto type = static_cast<std::int32_t>(feature.geometryType);
  // The count comes from the caller, so it is limited to the room that the array has.
  const std::size_t count =
      std::min<std::size_t>(filter.geometryTypeCount, std::size(filter.geometryTypes));
  // The search ends when no listed type lies at the key's type or beyond it in the direction of
  // travel. With 2 and 5 listed, going on to the next, a key of type 3 doesn't end it, since 5 is
  // still ahead, but one of type 6 does. Backwards, type 1 ends it. A key of type 0 never does.
  return type != 0 && std::ranges::none_of(std::span(filter.geometryTypes, count), [&](auto each) {
           const auto listed = static_cast<std::int32_t>(each);
           return direction == KV7_SEQUENCE::Next ? listed >= type : listed <= type;
         });
}

bool accepts(Job& job, StoredRecord& record) {
  // The areas come second, because they need the geometry to be loaded, while a feature that fails
  // the other tests is dropped without that.
  return passesFeatureFilter(job, record) &&
         isInAreas(job, record, filtersOf(job).features.filter.rectangles);
}

}  // namespace

constinit const FilterRules featureFilter = {isOn, acceptsKey, accepts, endsAt};

GMP::EnvelopeC areaOf(const KV7_RECTANGLE& rectangle) {
  GMP::EnvelopeC area;
  area.SetXYCoords(rectangle.first.Y, rectangle.first.X, rectangle.second.Y, rectangle.second.X);
  return area;
}

bool isInAreas(Job& job, StoredRecord& record, std::span<const KV7_FILTERRECTANGLE> areas) {
  // Slots that are not set don't count. Without any that is set, the geometry isn't even read.
  if (std::ranges::none_of(areas, isSet)) {
    return true;
  }
  StoredGeometry stored;
  const Status status = stored.read(job, record);
  // Lack of memory must not pass for a geometry that cannot be read, since that would accept the
  // feature. Every other failure leaves the geometry null and is handled below.
  if (status == Status::noMemory) {
    throw std::bad_alloc();
  }
  const auto* geometry = dynamic_cast<const GMP::GeometryC*>(stored.geometry.get());
  GMP::EnvelopeC envelope;
  if (!geometry || geometry->GetEnvelope(envelope) < 0) {
    return true;
  }
  // Ordinates can be compared only within the same kind of system and datum, so a rectangle of
  // another kind never matches. A geometry without a reference touches no area.
  const auto reference = geometry->GetSpatialReference();
  return reference && std::ranges::any_of(areas, [&](const KV7_FILTERRECTANGLE& slot) {
           return isSet(slot) && slot.rectangle.CSysK == reference->GetSystemKind() &&
                  slot.rectangle.DatmK == reference->GetDatumKind() &&
                  areaOf(slot.rectangle).Overlaps(envelope);
         });
}

bool passesFeatureFilter(Job& job, StoredRecord& record) {
  const auto& [filter, isActive] = filtersOf(job).features;
  if (isActive == 0) {
    return true;
  }
  const KV7_FEATUREDATA& feature = record.as<FeatureRecord>().data;
  if (!hasAcceptedTypes(filter, feature.geometryType, feature.FeaTy) ||
      !hasAcceptedId(filter, feature.FeatId)) {
    return false;
  }
  // A null pointer gives an empty span, whatever the count says. If ids and numbers are both
  // given, a feature has to be in both lists.
  const std::span numbers(filter.featureNumbers, filter.featureNumbers ? filter.featureCount : 0);
  if (!numbers.empty() && !isListed(numbers, numbers.size(), record.number)) {
    return false;
  }
  const std::span codes(filter.codeDescriptors,
                        filter.codeDescriptors ? filter.codeDescriptorCount : 0);
  const std::span groups(filter.codeGroups, filter.codeGroups ? filter.codeGroupCount : 0);
  // Codes are not part of the feature record: they are looked up in the job by owner and record
  // number. The status masks are tested only for features that pass this.
  return hasCode(job, ownerFeature, record.number, codes, groups) &&
         passesMasks(feature.status, filter.positiveStatusMode, filter.positiveStatusMask,
                     filter.negativeStatusMode, filter.negativeStatusMask);
}

}  // namespace surveyjob::storage
