// Field templates of features and roads.
//
// These templates are the file format: fields in their order, with letters and keys. One that has
// been released never changes, since records that are stored could not be read with another one.
// The comments are the field numbers.
#pragma once

#include <array>
#include <cstddef>

#include "record_engine/field.h"
#include "storage_library/schema/stored_records.h"

namespace surveyjob::storage {

// data and geometry lie side by side in R, and the offsets count from the start of R. They fit a
// whole FeatureRecord and not the bare data inside it.
constexpr auto featureFields = [] {
  using R = FeatureRecord;
  // The first number given to keyed and the one given to compoundField is the number of an index:
  // KV7_DecodeFeatureKey reads index 7, which is compoundField(7) here. Its key holds geometry
  // type, feature type and id, the fields 16, 6 and 0, so the order in a key is not that of the
  // fields. The display attributes take 1 + 6 + 1 fields, 8 to 15, with middle[i] in 9 + i.
  return std::array{
      keyed(textField(offsetof(R, data.FeatId), sizeof(R{}.data.FeatId)), 1, 0),  // 0
      plainField('P', offsetof(R, data.status)),                                  // 1
      plainField('P', offsetof(R, data.ApplN)),                                   // 2
      keyed(plainField('D', offsetof(R, data.creationTime)), 2, 7),               // 3
      keyed(plainField('D', offsetof(R, data.modificationTime)), 3, 7),           // 4
      compoundField(4),                                                           // 5
      plainField('N', offsetof(R, data.FeaTy)),                                   // 6
      plainField('N', offsetof(R, data.storedPointKind)),                         // 7
      plainField('P', offsetof(R, data.displayAttributes.first)),                 // 8
      plainField('U', offsetof(R, data.displayAttributes.middle[0])),             // 9
      plainField('U', offsetof(R, data.displayAttributes.middle[1])),             // 10
      plainField('U', offsetof(R, data.displayAttributes.middle[2])),             // 11
      plainField('U', offsetof(R, data.displayAttributes.middle[3])),             // 12
      plainField('U', offsetof(R, data.displayAttributes.middle[4])),             // 13
      plainField('U', offsetof(R, data.displayAttributes.middle[5])),             // 14
      plainField('P', offsetof(R, data.displayAttributes.last)),                  // 15
      plainField('P', offsetof(R, data.geometryType)),                            // 16
      compoundField(7),                                                           // 17
      partField(offsetof(R, data.blobSize), offsetof(R, data.blob)),              // 18
      partField(offsetof(R, geometry.size), offsetof(R, geometry.data)),          // 19
  };
}();

// The index numbers 5 and 6 used here are the ones left out between 4 and 7 in featureFields.
constexpr auto featureRelationFields = [] {
  using R = KV7_FEATURERELATION;
  // ChldNr has a key of its own, while PareNr is a plain field. The compound field takes number 3
  // without a member behind it.
  return std::array{
      plainField('P', offsetof(R, PareNr)),                 // 0
      keyed(plainField('P', offsetof(R, ChldNr)), 5, 5),    // 1
      plainField('P', offsetof(R, ChldSq)),                 // 2
      compoundField(6),                                     // 3
      plainField('P', offsetof(R, Roles)),                  // 4
      partField(offsetof(R, blobSize), offsetof(R, blob)),  // 5
  };
}();

// The part is made of blobSize and blob in the struct itself, so no WithPart is needed around it.
constexpr auto featureResultFields = [] {
  using R = KV7_FEATURE_RESULTS;
  // KV7_DecodeResultKey reads index 2 as application and then role, the fields 0 and 4. Sequence
  // and Flag lie between them in the record but not in that key.
  return std::array{
      plainField('P', offsetof(R, ApplNr)),                 // 0
      keyed(plainField('P', offsetof(R, FeatNr)), 1, 5),    // 1
      plainField('P', offsetof(R, Sequence)),               // 2
      plainField('U', offsetof(R, Flag)),                   // 3
      textField(offsetof(R, Role), sizeof(R{}.Role)),       // 4
      compoundField(2),                                     // 5
      plainField('D', offsetof(R, Time)),                   // 6
      compoundField(3),                                     // 7
      partField(offsetof(R, blobSize), offsetof(R, blob)),  // 8
  };
}();

// WithPart adds spare beside data, which gives the record a part that the struct itself does not
// have.
constexpr auto roadStationingFields = [] {
  using R = WithPart<KV7_ROAD_STATIONING>;
  // stationTo comes behind the two compound fields, so it is 7 and not 5, although Station is 4.
  return std::array{
      plainField('P', offsetof(R, data.CLineNr)),                   // 0
      plainField('P', offsetof(R, data.PLineNr)),                   // 1
      plainField('P', offsetof(R, data.SegNr)),                     // 2
      plainField('U', offsetof(R, data.Scope)),                     // 3
      plainField('L', offsetof(R, data.Station)),                   // 4
      compoundField(1),                                             // 5
      compoundField(2),                                             // 6
      plainField('L', offsetof(R, data.stationTo)),                 // 7
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),  // 8
  };
}();

// Records of this kind have no part, so the bare struct is enough.
constexpr auto roadStationEquationFields = [] {
  using R = KV7_ROAD_STATION_EQUATION;
  // CLineNr is keyed here, while roadStationingFields has it as a plain field. Both stations have
  // the letter 'L', as Station has there.
  return std::array{
      keyed(plainField('P', offsetof(R, CLineNr)), 3, 5),  // 0
      plainField('U', offsetof(R, Scope)),                 // 1
      plainField('L', offsetof(R, StatBac)),               // 2
      plainField('L', offsetof(R, StatAhe)),               // 3
  };
}();

// Station has the letter 'D' here and 'L' in roadStationingFields, so a line cannot be copied from
// one list to the other.
constexpr auto roadSuperelevationFields = [] {
  using R = WithPart<KV7_ROAD_SUPERELEVATION>;
  // The compound field stands between Station and SuperElev and moves the three values behind it
  // to 3, 4 and 5.
  return std::array{
      plainField('P', offsetof(R, data.Feature)),                   // 0
      plainField('D', offsetof(R, data.Station)),                   // 1
      compoundField(1),                                             // 2
      plainField('D', offsetof(R, data.SuperElev)),                 // 3
      plainField('D', offsetof(R, data.shiftRight)),                // 4
      plainField('D', offsetof(R, data.shiftHeight)),               // 5
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),  // 6
  };
}();

// Index number 8 follows the 7 of featureFields.
constexpr auto roadPathStationFields = [] {
  using R = WithPart<KV7_ROAD_PATHSTATION>;
  // The part is named by two offsets, its size and its data, and counts as one field, 5.
  return std::array{
      plainField('P', offsetof(R, data.Feature)),                   // 0
      plainField('P', offsetof(R, data.PathIndex)),                 // 1
      compoundField(8),                                             // 2
      plainField('D', offsetof(R, data.StartStation)),              // 3
      plainField('D', offsetof(R, data.EndStation)),                // 4
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),  // 5
  };
}();

}  // namespace surveyjob::storage
