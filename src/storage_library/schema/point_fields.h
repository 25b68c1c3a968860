// Field templates of sessions, points, applications and what points have: results, vectors,
// attachments.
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

// The name feeds index 1, the one index of the session file, and is the one key in this header
// that is given the mode 'U'. The number of a session is no field of the template. It has 2 bytes
// in the structure, which is why points refer to their session with a 'U' field and not with a 'P'
// as for applications.
constexpr auto sessionFields = [] {
  using R = SessionRecord;
  // The entries take their offsets from the record and not from the caller's structure; the two
  // counts at the end lie outside data, so KV7_SESSIONINFO does not show them.
  return std::array{
      textField(offsetof(R, data.text1), sizeof(R{}.data.text1)),                  // 0
      keyed(textField(offsetof(R, data.name), sizeof(R{}.data.name)), 1, 0, 'U'),  // 1
      textField(offsetof(R, data.text2), sizeof(R{}.data.text2)),                  // 2
      plainField('D', offsetof(R, data.value1)),                                   // 3
      plainField('F', offsetof(R, data.value2)),                                   // 4
      plainField('P', offsetof(R, pointCount)),                                    // 5
      plainField('U', offsetof(R, secondCount)),                                   // 6
  };
}();

// One template for three classes: PointInfo, Coordinate and Point read and write the same stored
// record and differ in the part of it that they hand to the caller. A change here therefore
// reaches all three. Index 2 of the point file is fed by no field and has no tree in pointTrees,
// but its number stays taken.
constexpr auto pointFields = [] {
  using R = PointRecord;
  // Key segments name fields by their position. Index 4 is made of field 4, the application, and
  // field 7, the time, so the points of application 12 stand together in order of time, and the
  // links from points to applications search there. Field 39 only announces this key and takes no
  // bytes of the record, yet it counts as a position. A field put in before position 7 would let
  // the key read the wrong number. Fields 0, 3, 33 and 38 lie outside data and belong to the
  // record alone.
  return std::array{
      keyed(textField(offsetof(R, idKey), sizeof(R{}.idKey)), 1, 0),  // 0
      plainField('U', offsetof(R, data.info.InfFlg)),                 // 1
      plainField('P', offsetof(R, data.coord.APntNum)),               // 2
      plainField('U', offsetof(R, spareNumber)),                      // 3
      plainField('P', offsetof(R, data.coord.ApNum)),                 // 4
      plainField('U', offsetof(R, data.coord.session)),               // 5
      plainField('U', offsetof(R, data.coord.transformationSet)),     // 6
      keyed(plainField('D', offsetof(R, data.coord.Time)), 3, 7),     // 7
      plainField('P', offsetof(R, data.coord.status)),                // 8
      plainField('N', offsetof(R, data.coord.flags)),                 // 9
      plainField('N', offsetof(R, data.coord.coordinateClass)),       // 10
      plainField('N', offsetof(R, data.coord.averagingStatus)),       // 11: the low byte
      plainField('N', offsetof(R, data.coord.instrumentGroup)),       // 12
      plainField('N', offsetof(R, data.coord.attribute4)),            // 13
      plainField('N', offsetof(R, data.coord.DatmK)),                 // 14
      plainField('N', offsetof(R, data.coord.CSysK)),                 // 15
      plainField('N', offsetof(R, data.coord.HghtK)),                 // 16
      plainField('D', offsetof(R, data.coord.X)),                     // 17
      plainField('D', offsetof(R, data.coord.Y)),                     // 18
      plainField('D', offsetof(R, data.coord.Z)),                     // 19
      plainField('F', offsetof(R, data.coord.undulation)),            // 20
      plainField('N', offsetof(R, data.coord.undulationDatum)),       // 21
      plainField('N', offsetof(R, data.coord.quality.flags)),         // 22
      plainField('F', offsetof(R, data.coord.quality.scale)),         // 23
      plainField('F', offsetof(R, data.coord.quality.cofactors[0])),  // 24
      plainField('F', offsetof(R, data.coord.quality.cofactors[1])),  // 25
      plainField('F', offsetof(R, data.coord.quality.cofactors[2])),  // 26
      plainField('F', offsetof(R, data.coord.quality.cofactors[3])),  // 27
      plainField('F', offsetof(R, data.coord.quality.cofactors[4])),  // 28
      plainField('F', offsetof(R, data.coord.quality.cofactors[5])),  // 29
      plainField('N', offsetof(R, data.coord.attribute2)),            // 30
      plainField('N', offsetof(R, data.coord.attribute5)),            // 31
      plainField('P', offsetof(R, data.coord.MdbRecNum)),             // 32
      textField(offsetof(R, mdbLink), sizeof(R{}.mdbLink)),           // 33
      plainField('N', offsetof(R, data.coord.spareKind)),             // 34
      plainField('D', offsetof(R, data.coord.spareValue1)),           // 35
      plainField('D', offsetof(R, data.coord.spareValue2)),           // 36
      plainField('D', offsetof(R, data.coord.spareValue3)),           // 37
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),    // 38
      compoundField(4),                                               // 39
      partField(offsetof(R, data.coord.blobSize), offsetof(R, data.coord.blob)),  // 40
  };
}();

// The caller's structure is itself the record, with no spare part behind it. The one index is over
// Identifier, which attachmentTexts allows to be empty, so a record without an identifier is still
// accepted.
constexpr auto attachmentFields = [] {
  using R = KV7_ATTACHMENT;
  // The file name and the content are separate fields: attachedFile is a text of fixed room, while
  // the blob is a part of variable length, described by the place of its size and the place of its
  // data.
  return std::array{
      keyed(textField(offsetof(R, Identifier), sizeof(R{}.Identifier)), 1, 0),  // 0
      plainField('N', offsetof(R, Kind)),                                       // 1
      textField(offsetof(R, attachedFile), sizeof(R{}.attachedFile)),           // 2
      partField(offsetof(R, blobSize), offsetof(R, blob)),                      // 3
  };
}();

// Applications are found by type through index 1 and by creation time through index 2. ApplID has
// no index, so a search by name has to read the records. The numbers in fields 8 and 9 are links
// without an index as well.
constexpr auto applicationFields = [] {
  using R = WithPart<KV7_APPLICATION>;
  // Three parts of variable length, each with its own size field. Settings and result belong to
  // the caller's structure, the spare part to the record that WithPart puts around it.
  return std::array{
      textField(offsetof(R, data.ApplID), sizeof(R{}.data.ApplID)),           // 0
      plainField('P', offsetof(R, data.version)),                             // 1
      plainField('N', offsetof(R, data.DomK)),                                // 2
      keyed(plainField('P', offsetof(R, data.Type)), 1, 5),                   // 3
      plainField('P', offsetof(R, data.InfFlg)),                              // 4
      plainField('P', offsetof(R, data.LObjStat)),                            // 5
      keyed(plainField('D', offsetof(R, data.CTime)), 2, 7),                  // 6
      plainField('D', offsetof(R, data.MTime)),                               // 7
      plainField('P', offsetof(R, data.Inf)),                                 // 8
      plainField('P', offsetof(R, data.Set)),                                 // 9
      partField(offsetof(R, data.settingsSize), offsetof(R, data.settings)),  // 10
      partField(offsetof(R, data.resultSize), offsetof(R, data.result)),      // 11
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),            // 12
  };
}();

// This template has no part of variable length, so the whole structure counts as plain. Only the
// name is indexed: nothing leads from a point to the vectors that start or end there, and the two
// links from vectors to coordinates accordingly name no index.
constexpr auto vectorFields = [] {
  using R = KV7_VECTOR;
  // The two point numbers are not neighbours, since slopeDefinition stands between them. The order
  // is that of the stored bytes and must not be tidied up.
  return std::array{
      keyed(textField(offsetof(R, VectorID), sizeof(R{}.VectorID)), 1, 0),  // 0
      plainField('N', offsetof(R, hasHorizontalDistance)),                  // 1
      plainField('D', offsetof(R, time)),                                   // 2
      plainField('P', offsetof(R, basePoint)),                              // 3
      plainField('N', offsetof(R, slopeDefinition)),                        // 4
      plainField('P', offsetof(R, endPoint)),                               // 5
      plainField('N', offsetof(R, HDistMode)),                              // 6
      plainField('D', offsetof(R, dHorizDist)),                             // 7
      plainField('N', offsetof(R, bearingKind)),                            // 8
      plainField('D', offsetof(R, bearing)),                                // 9
      plainField('N', offsetof(R, bearingFlag)),                            // 10
      plainField('F', offsetof(R, bearingValue4)),                          // 11
      plainField('D', offsetof(R, slopeAngle)),                             // 12
      plainField('F', offsetof(R, slopePercentage)),                        // 13
      plainField('F', offsetof(R, horizontalComponent)),                    // 14
      plainField('F', offsetof(R, verticalComponent)),                      // 15
      plainField('D', offsetof(R, heightDifference)),                       // 16
  };
}();

// Shares its file and keys with the results of features. Index 1 leads from a coordinate to its
// results; index 2 orders by application, role and sequence number, and index 3 by application and
// time. Both compound keys begin with the application, so either would bring its results together;
// the link check uses index 2.
constexpr auto pointResultFields = [] {
  using R = WithPart<KV7_PNT_RESULTS>;
  // Fields 5 and 7 announce the compound keys and hold no bytes, but they are counted: without
  // field 5, the time would move from position 6 to 5 and the segment {7, 6} of index 3 would meet
  // a field that is not an f64.
  return std::array{
      plainField('P', offsetof(R, data.ApNum)),                       // 0
      keyed(plainField('P', offsetof(R, data.TPNum)), 1, 5),          // 1
      plainField('P', offsetof(R, data.SqN)),                         // 2
      plainField('U', offsetof(R, data.PRFlg)),                       // 3
      textField(offsetof(R, data.Role), sizeof(R{}.data.Role)),       // 4
      compoundField(2),                                               // 5
      plainField('D', offsetof(R, data.Time)),                        // 6
      compoundField(3),                                               // 7
      partField(offsetof(R, data.blobSize), offsetof(R, data.blob)),  // 8
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),    // 9
  };
}();

}  // namespace surveyjob::storage
