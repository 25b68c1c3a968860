// Field templates of the coordinate-system file.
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

// The lambda is called where it stands, so the list is worked out by the compiler and the alias R
// stays local to it. The order of the lines makes the record, while offsetof only tells where in
// memory a value lies: a member may move within its struct without changing the field numbers.
// plainField is given a letter and an offset and never sees the type of the member, so a member
// whose type changes would still compile under its old letter.
constexpr auto transformationSetFields = [] {
  using R = WithPart<KV7_TRFSET>;
  // std::array takes its element type and its count, here 15, from the list. The 'P' fields stand
  // in two groups, 0 to 3 and 9 to 11; bringing them together would renumber the fields between
  // them. zerosField is given no offset and so belongs to no member, but it takes up number 12:
  // without it residualDistribution would move from 13 to 12.
  return std::array{
      plainField('P', offsetof(R, data.ellipsoid)),                           // 0
      plainField('P', offsetof(R, data.mapProjection)),                       // 1
      plainField('P', offsetof(R, data.datumTransformation)),                 // 2
      plainField('P', offsetof(R, data.geoidModel)),                          // 3
      plainField('D', offsetof(R, data.modificationTime)),                    // 4
      plainField('N', offsetof(R, data.targetDatum)),                         // 5
      plainField('N', offsetof(R, data.kind)),                                // 6
      plainField('N', offsetof(R, data.status)),                              // 7
      keyed(textField(offsetof(R, data.name), sizeof(R{}.data.name)), 1, 0),  // 8
      plainField('P', offsetof(R, data.projectedTransformation)),             // 9
      plainField('P', offsetof(R, data.localGridModel)),                      // 10
      plainField('P', offsetof(R, data.localTransformation)),                 // 11
      zerosField(1),                                                          // 12
      plainField('N', offsetof(R, data.residualDistribution)),                // 13
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),            // 14
  };
}();

// The list names four members of data: time, kind, name and status. What else data holds reaches
// the record only through packed, so packed has to be filled before a record is written and taken
// apart after one is read.
constexpr auto transformationFields = [] {
  using R = TransformationRecord;
  // bytesField needs three things: where the size lies, where the bytes begin and how many there
  // is room for. The operand of sizeof is not evaluated, so R{} builds no record here. It gives
  // the whole length of the array, which means that a longer name array in the struct would change
  // field 2 without a change in this list.
  return std::array{
      plainField('D', offsetof(R, data.modificationTime)),                    // 0
      plainField('N', offsetof(R, data.kind)),                                // 1
      keyed(textField(offsetof(R, data.name), sizeof(R{}.data.name)), 1, 0),  // 2
      bytesField(offsetof(R, packed.size), offsetof(R, packed.bytes),
                 sizeof(R{}.packed.bytes)),       // 3
      plainField('N', offsetof(R, data.status)),  // 4
  };
}();

// The letters follow each other as in transformationFields, but field 1 is taken from ePrjType.
// The two lists still cannot stand in for each other, because the offsets count from the start of
// their own record type.
constexpr auto mapProjectionFields = [] {
  using R = MapProjectionRecord;
  // keyed wraps the text field and adds no field of its own, so the name counts once, as 2, and
  // the packed bytes follow as 3.
  return std::array{
      plainField('D', offsetof(R, data.modificationTime)),                    // 0
      plainField('N', offsetof(R, data.ePrjType)),                            // 1
      keyed(textField(offsetof(R, data.name), sizeof(R{}.data.name)), 1, 0),  // 2
      bytesField(offsetof(R, packed.size), offsetof(R, packed.bytes),
                 sizeof(R{}.packed.bytes)),       // 3
      plainField('N', offsetof(R, data.status)),  // 4
  };
}();

// The struct is used as it is, with no part and no packed bytes beside it. A member that the list
// does not name therefore has no way into the record.
constexpr auto ellipsoidFields = [] {
  using R = KV7_REFELLIPS;
  // The fields 0, 2 and 3 have the same letter. Swapping two of these lines would still compile,
  // and stored records would then give one value in place of the other.
  return std::array{
      plainField('D', offsetof(R, semiMajorAxis)),                  // 0
      keyed(textField(offsetof(R, name), sizeof(R{}.name)), 1, 0),  // 1
      plainField('D', offsetof(R, flattening)),                     // 2
      plainField('D', offsetof(R, modificationTime)),               // 3
      plainField('N', offsetof(R, status)),                         // 4
  };
}();

// Of the two texts only the name is keyed; fileName is carried along without a key.
constexpr auto geoidModelFields = [] {
  using R = KV7_GEOIDMODEL;
  // The zeros field at the end takes number 6 although no member belongs to it, so a field added
  // behind it would be 7.
  return std::array{
      plainField('N', offsetof(R, DatmK)),                          // 0
      plainField('N', offsetof(R, CSysK)),                          // 1
      plainField('N', offsetof(R, kind)),                           // 2
      keyed(textField(offsetof(R, name), sizeof(R{}.name)), 1, 0),  // 3
      textField(offsetof(R, fileName), sizeof(R{}.fileName)),       // 4
      plainField('D', offsetof(R, modificationTime)),               // 5
      zerosField(1),                                                // 6
  };
}();

// R puts transformationKey beside the pair. It holds the number of the transformation as text,
// such as 12, so the pairs of one transformation share the same key text.
constexpr auto controlPointPairFields = [] {
  using R = ControlPointPairRecord;
  // Both points go through the same ten fields, source from 2 and dest from 12, so a dest field is
  // its source field plus 10: Y is 8 and 18. The quality values come behind the residuals with
  // eight fields for a point, from 26 and from 34. There cofactors[i] is 28 + i for source and 36
  // + i for dest, so cofactors[3] is 31 and 39. A change to one point has to keep this step for
  // the other.
  return std::array{
      keyed(textField(offsetof(R, transformationKey), sizeof(R{}.transformationKey)), 1, 0),  // 0
      plainField('N', offsetof(R, data.Flags)),                                               // 1
      textField(offsetof(R, data.source.PointID), sizeof(R{}.data.source.PointID)),           // 2
      plainField('N', offsetof(R, data.source.DatmK)),                                        // 3
      plainField('N', offsetof(R, data.source.CSysK)),                                        // 4
      plainField('N', offsetof(R, data.source.HghtK)),                                        // 5
      plainField('N', offsetof(R, data.source.coordinateClass)),                              // 6
      plainField('D', offsetof(R, data.source.X)),                                            // 7
      plainField('D', offsetof(R, data.source.Y)),                                            // 8
      plainField('D', offsetof(R, data.source.Z)),                                            // 9
      plainField('F', offsetof(R, data.source.undulation)),                                   // 10
      plainField('N', offsetof(R, data.source.undulationDatum)),                              // 11
      textField(offsetof(R, data.dest.PointID), sizeof(R{}.data.dest.PointID)),               // 12
      plainField('N', offsetof(R, data.dest.DatmK)),                                          // 13
      plainField('N', offsetof(R, data.dest.CSysK)),                                          // 14
      plainField('N', offsetof(R, data.dest.HghtK)),                                          // 15
      plainField('N', offsetof(R, data.dest.coordinateClass)),                                // 16
      plainField('D', offsetof(R, data.dest.X)),                                              // 17
      plainField('D', offsetof(R, data.dest.Y)),                                              // 18
      plainField('D', offsetof(R, data.dest.Z)),                                              // 19
      plainField('F', offsetof(R, data.dest.undulation)),                                     // 20
      plainField('N', offsetof(R, data.dest.undulationDatum)),                                // 21
      plainField('D', offsetof(R, data.ResidX)),                                              // 22
      plainField('D', offsetof(R, data.ResidY)),                                              // 23
      plainField('D', offsetof(R, data.ResidZ)),                                              // 24
      zerosField(1),                                                                          // 25
      plainField('N', offsetof(R, data.source.quality.flags)),                                // 26
      plainField('F', offsetof(R, data.source.quality.scale)),                                // 27
      plainField('F', offsetof(R, data.source.quality.cofactors[0])),                         // 28
      plainField('F', offsetof(R, data.source.quality.cofactors[1])),                         // 29
      plainField('F', offsetof(R, data.source.quality.cofactors[2])),                         // 30
      plainField('F', offsetof(R, data.source.quality.cofactors[3])),                         // 31
      plainField('F', offsetof(R, data.source.quality.cofactors[4])),                         // 32
      plainField('F', offsetof(R, data.source.quality.cofactors[5])),                         // 33
      plainField('N', offsetof(R, data.dest.quality.flags)),                                  // 34
      plainField('F', offsetof(R, data.dest.quality.scale)),                                  // 35
      plainField('F', offsetof(R, data.dest.quality.cofactors[0])),                           // 36
      plainField('F', offsetof(R, data.dest.quality.cofactors[1])),                           // 37
      plainField('F', offsetof(R, data.dest.quality.cofactors[2])),                           // 38
      plainField('F', offsetof(R, data.dest.quality.cofactors[3])),                           // 39
      plainField('F', offsetof(R, data.dest.quality.cofactors[4])),                           // 40
      plainField('F', offsetof(R, data.dest.quality.cofactors[5])),                           // 41
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),                            // 42
  };
}();

// As in geoidModelFields, the name is the keyed text. The two file names have no key.
constexpr auto localGridModelFields = [] {
  using R = KV7_LOCG;
  // originalFileName stands as 4, away from fileName in 1, and each text is given the length of
  // its own array.
  return std::array{
      keyed(textField(offsetof(R, name), sizeof(R{}.name)), 1, 0),             // 0
      textField(offsetof(R, fileName), sizeof(R{}.fileName)),                  // 1
      plainField('D', offsetof(R, modificationTime)),                          // 2
      plainField('N', offsetof(R, modelKind)),                                 // 3
      textField(offsetof(R, originalFileName), sizeof(R{}.originalFileName)),  // 4
      zerosField(1),                                                           // 5
  };
}();

}  // namespace surveyjob::storage
