/*
 * Holds as data how some classes depart from the usual checks, filters, key reservations and
 * neighbour searches. At compile time the rows are spread over a table with a place for each
 * class, where a class without a row gets the shared default. recordRules therefore needs no
 * search and never meets a null pointer, and modificationTime takes its offset from the same
 * table. Nothing here changes at run time, so the references handed out stay valid.
 */
#include "storage_library/records/record_rules.h"

#include <array>
#include <cstring>
#include <vector>

#include "storage_library/records/duplicates.h"

namespace surveyjob::storage {

namespace {

using enum KV7_RECTYPE;
using enum Check;

// The order shows when more than one check would fail, as the first failure gives the status. If
// an update has a taken name and an unknown number, this order reports the duplicate, while the
// default order reports the number.
constexpr Checks duplicatesFirst = {duplicates, number, references};
constexpr Checks numberLast = {duplicates, references, number};
constexpr Checks referencesFirst = {references, number, duplicates};

constexpr auto all = Reservation::all;

template <class Structure>
constexpr std::size_t timeOf = offsetof(Structure, modificationTime);

// A field left out keeps its default from RecordRules: no reservation, no filter, and number,
// duplicates, references as the order of checks. The order of the rows is free, but each class may
// have only one, since a later row would replace an earlier one. Designated initializers must
// follow the order of the members.
constexpr RecordRules rules[] = {
    {.id = Feature, .filter = &featureFilter},
    {.id = FeatureRelation, .checkDuplicates = checkPair, .findsNeighbours = true},
    {.id = FeatureResult, .filter = &featureResultFilter},

    {.id = CodeGroup,
     .add = referencesFirst,
     .update = numberLast,
     .reservation = all,
     .checkDuplicates = checkName},
    {.id = CodeDescriptor,
     .add = referencesFirst,
     .update = numberLast,
     .reservation = all,
     .checkDuplicates = checkCodeDescriptor,
     .filter = &codeDescriptorFilter},
    {.id = AttributeDescriptor,
     .add = referencesFirst,
     .update = referencesFirst,
     .reservation = all,
     .checkDuplicates = checkAttributeDescriptor},

    {.id = TransformationSet,
     .update = numberLast,
     .reservation = all,
     .checkDuplicates = checkTransformationSet,
     .timeOffset = timeOf<KV7_TRFSET>},
    {.id = Transformation,
     .update = duplicatesFirst,
     .checkDuplicates = checkNameAndTime,
     .timeOffset = timeOf<KV7_TRANSFORM>},
    {.id = MapProjection,
     .update = duplicatesFirst,
     .checkDuplicates = checkNameAndTime,
     .timeOffset = timeOf<KV7_MAPPRJ>},
    {.id = Ellipsoid,
     .update = duplicatesFirst,
     .checkDuplicates = checkNameAndTime,
     .timeOffset = timeOf<KV7_REFELLIPS>},
    {.id = GeoidModel,
     .update = duplicatesFirst,
     .checkDuplicates = checkNameAndTime,
     .timeOffset = timeOf<KV7_GEOIDMODEL>},
    {.id = LocalGridModel,
     .update = duplicatesFirst,
     .checkDuplicates = checkNameAndTime,
     .timeOffset = timeOf<KV7_LOCG>},
    {.id = ControlPointPair, .update = numberLast, .reservation = all},

    {.id = FreeCode, .update = numberLast},
    {.id = PointResult, .reservation = all, .filter = &pointResultFilter},
    {.id = Application, .reservation = all, .filter = &applicationFilter},
    {.id = Vector, .checkDuplicates = checkName},
    {.id = ZntCorrection, .reservation = all, .findsNeighbours = true},
    {.id = InstrumentInfo, .reservation = all, .findsNeighbours = true},
    {.id = InstrumentSetup, .reservation = all, .findsNeighbours = true},
    {.id = ZntCalibration, .reservation = all, .findsNeighbours = true},
    {.id = ZntMeasurement, .reservation = all, .filter = &measurementFilter},
    {.id = CodeInstance, .checkDuplicates = checkPair, .findsNeighbours = true},
    {.id = AttributeInstance, .checkDuplicates = checkPair, .findsNeighbours = true},
    {.id = RoadStationing, .reservation = all, .findsNeighbours = true},
    {.id = GpsReferenceStation, .reservation = all, .findsNeighbours = true},
    {.id = Attachment, .findsNeighbours = true},
    {.id = RoadSuperelevation, .reservation = Reservation::reads, .findsNeighbours = true},
    {.id = RoadPathStation, .reservation = Reservation::reads, .findsNeighbours = true},
};

/// For all other classes.
constexpr RecordRules usual;

constexpr ForEachClass<const RecordRules*> places = [] {
  ForEachClass<const RecordRules*> found;
  // Filling comes first, so that a class that no row names still has rules.
  found.fill(&usual);
  for (const RecordRules& row : rules) {
    found[row.id] = &row;
  }
  return found;
}();

}  // namespace

const RecordRules& recordRules(KV7_RECTYPE id) {
  return *places[id];
}

double modificationTime(KV7_RECTYPE id, const void* structure) {
  double time = 0;
  // Copying the bytes works at any alignment, which reading through a cast pointer would not. The
  // class must have an offset in its row: with the default 0, the first bytes of the structure
  // would be taken for a time.
  std::memcpy(&time, static_cast<const std::byte*>(structure) + recordRules(id).timeOffset,
              sizeof time);
  return time;
}

}  // namespace surveyjob::storage
