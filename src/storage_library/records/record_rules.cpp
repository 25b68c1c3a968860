#include "storage_library/records/record_rules.h"

#include <array>
#include <vector>

#include "storage_library/records/duplicates.h"

namespace surveyjob::storage {

namespace {

using enum KV7_RECTYPE;
using enum Check;

constexpr Checks inJobFiles = {number, duplicates, references};
constexpr Checks inCodeList = {references, number, duplicates};

constexpr Checks numberFirst = {number, duplicates, references};
constexpr Checks duplicatesFirst = {duplicates, number, references};
constexpr Checks numberLast = {duplicates, references, number};
constexpr Checks referencesFirst = {references, number, duplicates};

constexpr auto noKeys = Reservation::none;
constexpr auto all = Reservation::all;

constexpr bool neighbours = true;

template <class Structure>
constexpr std::size_t timeOf = offsetof(Structure, modificationTime);

/// Class, checks of an add, checks of an update, key reservation, ...
constexpr RecordRules rules[] = {
    {Session, inJobFiles, numberFirst},

    {Feature, inJobFiles, numberFirst, noKeys, nullptr, 0, &featureFilter},
    {FeatureRelation, inJobFiles, numberFirst, noKeys, checkPair, 0, nullptr, neighbours},
    {FeatureResult, inJobFiles, numberFirst, noKeys, nullptr, 0, &featureResultFilter},

    {CodeGroup, inCodeList, numberLast, all, checkName},
    {CodeDescriptor, inCodeList, numberLast, all, checkCodeDescriptor, 0, &codeDescriptorFilter},
    {AttributeDescriptor, inCodeList, referencesFirst, all, checkAttributeDescriptor},

    {TransformationSet, inJobFiles, numberLast, all, checkTransformationSet, timeOf<KV7_TRFSET>},
    {Transformation, inJobFiles, duplicatesFirst, noKeys, checkNameAndTime, timeOf<KV7_TRANSFORM>},
    {MapProjection, inJobFiles, duplicatesFirst, noKeys, checkNameAndTime, timeOf<KV7_MAPPRJ>},
    {Ellipsoid, inJobFiles, duplicatesFirst, noKeys, checkNameAndTime, timeOf<KV7_REFELLIPS>},
    {GeoidModel, inJobFiles, duplicatesFirst, noKeys, checkNameAndTime, timeOf<KV7_GEOIDMODEL>},
    {ControlPointPair, inJobFiles, numberLast, all},
    {LocalGridModel, inJobFiles, duplicatesFirst, noKeys, checkNameAndTime, timeOf<KV7_LOCG>},

    {FreeCode, inJobFiles, numberLast},
    {PointResult, inJobFiles, numberFirst, all, nullptr, 0, &pointResultFilter},
    {Application, inJobFiles, numberFirst, all, nullptr, 0, &applicationFilter},
    {Vector, inJobFiles, numberFirst, noKeys, checkName},
    {ZntCorrection, inJobFiles, numberFirst, all, nullptr, 0, nullptr, neighbours},
    {InstrumentInfo, inJobFiles, numberFirst, all, nullptr, 0, nullptr, neighbours},
    {InstrumentSetup, inJobFiles, numberFirst, all, nullptr, 0, nullptr, neighbours},
    {ZntCalibration, inJobFiles, numberFirst, all, nullptr, 0, nullptr, neighbours},
    {ZntMeasurement, inJobFiles, numberFirst, all, nullptr, 0, &measurementFilter},
    {CodeInstance, inJobFiles, numberFirst, noKeys, checkPair, 0, nullptr, neighbours},
    {AttributeInstance, inJobFiles, numberFirst, noKeys, checkPair, 0, nullptr, neighbours},
    {RoadStationing, inJobFiles, numberFirst, all, nullptr, 0, nullptr, neighbours},
    {RoadStationEquation, inJobFiles, numberFirst},
    {GpsReferenceStation, inJobFiles, numberFirst, all, nullptr, 0, nullptr, neighbours},
    {Attachment, inJobFiles, numberFirst, noKeys, nullptr, 0, nullptr, neighbours},
    {RoadSuperelevation, inJobFiles, numberFirst, Reservation::reads, nullptr, 0, nullptr,
     neighbours},
    {RoadPathStation, inJobFiles, numberFirst, Reservation::reads, nullptr, 0, nullptr, neighbours},
};

/// For classes with functions of their own.
constexpr RecordRules none = {{}, inJobFiles, numberFirst};

constexpr std::array<const RecordRules*, 81> places = [] {
  std::array<const RecordRules*, 81> found;
  found.fill(&none);
  for (const RecordRules& row : rules) {
    found[static_cast<std::size_t>(row.id)] = &row;
  }
  return found;
}();

}  // namespace

const RecordRules& recordRules(KV7_RECTYPE id) {
  return *places[static_cast<std::size_t>(id)];
}

void setCurrentIndex(Job& job, const RecordClass& row, std::uint16_t index) {
  job.currentIndex(row.id) = index;
  if (isCoordinateSystem(row)) {
    job.currentIndex(LocalGridModel) = index;
  } else if (row.id != RoadSuperelevation && row.id != RoadPathStation) {
    static const auto classesOfFile = [] {
      std::array<std::vector<KV7_RECTYPE>, fileCount> classes;
      for (const RecordClass& each : recordClasses()) {
        classes[each.file].push_back(each.id);
      }
      return classes;
    }();
    for (const KV7_RECTYPE other : classesOfFile[row.file]) {
      job.currentIndex(other) = index;
    }
  }
}

}  // namespace surveyjob::storage
