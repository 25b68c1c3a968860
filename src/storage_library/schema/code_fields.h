// Field templates of the code list, of free codes, and of codes given to objects.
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

// A field's number is its place in the array, so an entry put in or taken out would renumber all
// that follow. Text lengths come from the members themselves: resizing nameKey would change the
// stored format without any edit here.
constexpr auto codeGroupFields = [] {
  using R = CodeGroupRecord;
  return std::array{
      keyed(textField(offsetof(R, nameKey), sizeof(R{}.nameKey)), 1, 0),  // 0
      plainField('N', offsetof(R, data.CGrpFlag)),                        // 1
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),        // 2
  };
}();

// Key numbers are independent of field numbers: key 1 is on field 7, key 2 on field 2, and no
// field has key 3. The spare fields 0 and 6 hold their places; without field 0, CDeGrpNum would
// move from 1 to 0. The display attributes are stored as eight single fields, 8 to 15, not as one
// block.
constexpr auto codeDescriptorFields = [] {
  using R = CodeDescriptorRecord;
  return std::array{
      plainField('P', offsetof(R, spareNumber)),                                      // 0
      keyed(plainField('P', offsetof(R, data.CDeGrpNum)), 6, 5),                      // 1
      keyed(plainField('P', offsetof(R, data.CDeSCut)), 2, 5),                        // 2
      plainField('D', offsetof(R, data.CDeModT)),                                     // 3
      keyed(plainField('D', offsetof(R, data.CDeUsageT)), 5, 7),                      // 4
      keyed(textField(offsetof(R, data.CDeDescr), sizeof(R{}.data.CDeDescr)), 4, 0),  // 5
      plainField('N', offsetof(R, spareKind)),                                        // 6
      keyed(textField(offsetof(R, nameKey), sizeof(R{}.nameKey)), 1, 0),              // 7
      plainField('P', offsetof(R, data.displayAttributes.first)),                     // 8
      plainField('U', offsetof(R, data.displayAttributes.middle[0])),                 // 9
      plainField('U', offsetof(R, data.displayAttributes.middle[1])),                 // 10
      plainField('U', offsetof(R, data.displayAttributes.middle[2])),                 // 11
      plainField('U', offsetof(R, data.displayAttributes.middle[3])),                 // 12
      plainField('U', offsetof(R, data.displayAttributes.middle[4])),                 // 13
      plainField('U', offsetof(R, data.displayAttributes.middle[5])),                 // 14
      plainField('P', offsetof(R, data.displayAttributes.last)),                      // 15
      plainField('U', offsetof(R, data.status)),                                      // 16
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),                    // 17
  };
}();

// The only template here with two parts, the blob inside `data` and the spare one beside it. A
// read with parts needs a row of partRoom for each, so RecordClass::mostParts must not be less
// than 2.
constexpr auto attributeDescriptorFields = [] {
  using R = AttributeDescriptorRecord;
  return std::array{
      keyed(plainField('P', offsetof(R, data.CDeNum)), 2, 5),             // 0
      keyed(textField(offsetof(R, nameKey), sizeof(R{}.nameKey)), 1, 0),  // 1
      plainField('U', offsetof(R, data.Flags)),                           // 2
      partField(offsetof(R, data.blobSize), offsetof(R, data.blob)),      // 3
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),        // 4
  };
}();

// Describes the public structure itself, with no record around it. Moving a member there changes
// only the offset, while the stored order and letters stay. Fields 2 and 3 are given no offset, so
// no member of the structure belongs to them.
constexpr auto freeCodeFields = [] {
  using R = KV7_FREECODE;
  return std::array{
      plainField('P', offsetof(R, AplNum)),             // 0
      keyed(plainField('D', offsetof(R, Time)), 3, 7),  // 1
      zerosField(1),                                    // 2
      compoundField(2),                                 // 3
  };
}();

// Keys are on the descriptor's number and on the edit time. CInstOType and CInstONum have none of
// their own here, so these two keyed fields do not lead from an object to its codes.
constexpr auto codeInstanceFields = [] {
  using R = KV7_CODE_INSTANCE;
  return std::array{
      plainField('N', offsetof(R, CInstOType)),                  // 0
      plainField('N', offsetof(R, CInstFlag)),                   // 1
      plainField('P', offsetof(R, CInstONum)),                   // 2
      keyed(plainField('P', offsetof(R, CInstDescrNum)), 1, 5),  // 3
      keyed(plainField('D', offsetof(R, CIEditTime)), 3, 7),     // 4
      compoundField(2),                                          // 5
  };
}();

// The key is on CInNum and not on ADeNum, so attributes are looked up by that number. partField
// takes the offset of the length first and that of the pointer second; both have the same type, so
// the compiler would not notice them swapped.
constexpr auto attributeInstanceFields = [] {
  using R = KV7_ATTRIB_INSTANCE;
  return std::array{
      keyed(plainField('P', offsetof(R, CInNum)), 1, 5),    // 0
      plainField('P', offsetof(R, ADeNum)),                 // 1
      partField(offsetof(R, blobSize), offsetof(R, blob)),  // 2
  };
}();

}  // namespace surveyjob::storage
