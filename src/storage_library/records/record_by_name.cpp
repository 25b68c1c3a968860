// Records found by their names, and points by their ids.
#include "storage_library/records/record_by_name.h"

#include <cstring>

#include "storage_library/records/point_run.h"
#include "storage_library/records/record_rules.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

using namespace surveyjob::storage;
using EngineStatus = surveyjob::engine::Status;

namespace {

// The text by which a structure is searched: the first one that it has, in a code list behind the
// digit of its class. The key of a code descriptor goes on behind it.
bool searchText(const RecordClass& row, void* structure, std::string& key) {
  // The key text of this class is made from ulTrfNum, not from a name.
  if (row.id == KV7_RECTYPE::ControlPointPair) {
    char text[107];
    writeNumberKey(text, static_cast<KV7_TRF_CONTROL*>(structure)->ulTrfNum);
    key = text;
    return true;
  }
  if (!isCodeList(row) && !isCoordinateSystem(row)) {
    return false;
  }
  const TextLimit& name = row.texts.front();
  char* const text = static_cast<char*>(structure) + name.offset;
  // The zero goes into the caller's own structure: a name that fills its field loses its last
  // byte, and the copy below can't run past the field. With type code 4, the text "TREE" gives the
  // key "4TREE".
  text[name.size - 1] = 0;
  key = isCodeList(row) ? std::string(1, static_cast<char>('0' + row.typeCode)) + text : text;
  return true;
}

// The callers here ask again after each step instead of keeping the pointer.
const char* currentKey(IDX_FILE& file) {
  return reinterpret_cast<const char*>(IDX_CurrentKey(file, nameIndex).bytes);
}

// Reads the entry on which the name index stands if it is a code descriptor's.
Status readCodeDescriptor(Job& job, StoredRecord& record) {
  const RecordClass& row = *recordClass(KV7_RECTYPE::CodeDescriptor);
  // A step may have crossed into the keys of a neighbouring class, so the leading digit is checked
  // before the read. A failed read is notFound, too.
  return currentKey(job.file(row))[0] == '4' && succeeded(KV7_FetchRecord(job, row, true, record))
             ? Status::ok
             : Status::notFound;
}

// The entry at or beside a code id is found; the intended use decides which one is meant.
Status chooseCodeDescriptor(Job& job, const std::string& key, std::uint8_t use,
                            KV7_COMPTYPE comparison, Status status, StoredRecord& record) {
  // KV7_FindByName has left the name index on its hit, from which the steps below start. For every
  // comparison but Less it searched for the first entry at or behind the id.
  IDX_FILE& file = job.file(*recordClass(KV7_RECTYPE::CodeDescriptor));
  const auto step = [&](IDX_MOVE move) { return isAtEntry(IDX_Step(file, nameIndex, move)); };
  const bool isFound = status == Status::ok;
  if (!isFound) {
    // The search may have stopped on the first entry of the next class; the last descriptor before
    // it is then one step back. Other failures, such as invalidData, pass through unchanged.
    return status == Status::notFound && comparison == KV7_COMPTYPE::LessOrEqual &&
                   step(IDX_MOVE::previous)
               ? readCodeDescriptor(job, record)
               : status;
  }
  // With a use of 0 the id alone decides.
  const bool isExact =
      KV7_MatchNameKey(key.c_str(), use, record.as<CodeDescriptorRecord>().nameKey);
  const auto isSameId = [&] { return KV7_MatchNameKey(key.c_str(), 0, currentKey(file)); };
  // Several descriptors can share an id and differ in their use. If use 2 is wanted and the hit
  // ends in 1, the loop walks on among the keys with this id until one ends in 2. The wrong record
  // is dropped first, so that notFound leaves none behind.
  if (comparison == KV7_COMPTYPE::Equal && !isExact) {
    record.clear();
    while (step(IDX_MOVE::next) && isSameId()) {
      if (KV7_MatchNameKey(nullptr, use, currentKey(file))) {
        return readCodeDescriptor(job, record);
      }
    }
    return Status::notFound;
  }
  // An exact hit is not greater, and neither are the others with its id, whatever their use; all
  // of them are skipped.
  if (comparison == KV7_COMPTYPE::Greater && isExact) {
    bool isThere = step(IDX_MOVE::next);
    while (isThere && isSameId()) {
      isThere = step(IDX_MOVE::next);
    }
    return isThere ? readCodeDescriptor(job, record) : Status::notFound;
  }
  // The hit lies behind what was asked for, so the entry before it is the nearest smaller one.
  if (comparison == KV7_COMPTYPE::LessOrEqual && !isExact) {
    return step(IDX_MOVE::previous) ? readCodeDescriptor(job, record) : Status::notFound;
  }
  return Status::ok;
}

}  // namespace

// Searches the name index once and then steps until an entry of the right class turns up. Only the
// file's position and the record carry the result; for code descriptors, chooseCodeDescriptor has
// the last word.
Status KV7_FindByName(Job& job, KV7_RECTYPE id, void* structure, KV7_COMPTYPE comparison,
                      StoredRecord& record) {
  record.clear();
  const RecordClass* const found = recordClass(id);
  std::string key;
  if (!found || !searchText(*found, structure, key)) {
    return statusWithoutRecords(id);
  }
  const RecordClass& row = *found;
  const bool isCodeDescriptor = id == KV7_RECTYPE::CodeDescriptor;
  KV7_COMPTYPE mode = comparison;
  if (mode == KV7_COMPTYPE::LessOrEqual && !isCodeList(row)) {
    // Any equal record comes before a smaller one, also behind one of another class.
    const Status equal = KV7_FindByName(job, id, structure, KV7_COMPTYPE::Equal, record);
    // Errors end the search here as well; only a clear notFound allows the look at smaller names.
    if (equal != Status::notFound) {
      return equal;
    }
    mode = KV7_COMPTYPE::Less;
  }
  // The key of a descriptor is longer than the text searched for, so an equal search would miss
  // it. The search goes to the first key at or behind the text instead.
  if (isCodeDescriptor && mode != KV7_COMPTYPE::Less) {
    mode = KV7_COMPTYPE::GreaterOrEqual;
  }
  const bool isBackward = mode == KV7_COMPTYPE::Less || mode == KV7_COMPTYPE::LessOrEqual;

  IDX_FILE& file = job.file(row);
  Status status = Status::notFound;
  EngineStatus entry = IDX_Find(file, nameIndex, key.c_str(), 'N', static_cast<IDX_COMPARE>(mode));
  while (isAtEntry(entry)) {
    // Equal names can belong to different classes of one file, so the loop may step on, but only
    // while the whole key stays the same.
    if (mode == KV7_COMPTYPE::Equal && key != currentKey(file)) {
      break;
    }
    // The header alone tells the class, so records of other classes are not read in full.
    if (!succeeded(IDX_ReadRecordHeader(file))) {
      break;
    }
    if (file.recordType == row.typeCode) {
      status =
          succeeded(KV7_FetchRecord(job, row, true, record)) ? Status::ok : Status::invalidData;
      break;
    }
    if (isCodeList(row)) {
      break;
    }
    entry = IDX_Step(file, nameIndex, isBackward ? IDX_MOVE::previous : IDX_MOVE::next);
  }
  if (isCodeDescriptor) {
    // The caller's comparison is passed on, not the mode, which was widened above.
    const std::uint8_t use = static_cast<KV7_CODE_DESCRIPTOR*>(structure)->CDeIntUse;
    return chooseCodeDescriptor(job, key, use, comparison, status, record);
  }
  return status;
}

// The name part is compared over the first line of the key, the use with the last character of the
// whole key: use 2 needs a key that ends in '2'. Without a text, a use of 0 matches nothing.
bool KV7_MatchNameKey(const char* text, std::uint8_t intendedUse, const char* key) {
  const std::size_t length = KV7_firstLineLength(key);
  const char last = *key ? key[std::strlen(key) - 1] : '\0';
  const bool hasUse = intendedUse != 0 && last == '0' + intendedUse;
  if (!text) {
    return hasUse;
  }
  return std::strncmp(text, key, length) == 0 && (intendedUse == 0 || hasUse);
}

Status KV7_FindCodeDescriptorByName(Job& job, KV7_CODE_DESCRIPTOR& descriptor,
                                    StoredRecord& record) {
  Status status =
      KV7_FindByName(job, KV7_RECTYPE::CodeDescriptor, &descriptor, KV7_COMPTYPE::Equal, record);
  if (status != Status::ok) {
    return status;
  }
  // Unlike in KV7_MatchNameKey, a use of 0 is not a wildcard here: the key must then end in '0'.
  const auto hasUse = [&](const char* key) {
    return *key && key[std::strlen(key) - 1] == '0' + descriptor.CDeIntUse;
  };
  if (hasUse(record.as<CodeDescriptorRecord>().nameKey)) {
    return Status::ok;
  }
  // The row is taken before the record is cleared, because clearing resets the record's pointer to
  // it.
  const RecordClass& row = *record.row;
  record.clear();
  IDX_FILE& file = job.file(row);
  while (isAtEntry(IDX_Step(file, nameIndex, IDX_MOVE::next))) {
    const char* key = currentKey(file);
    const std::size_t length = KV7_firstLineLength(key);
    // The first character is the class digit, which CDeID lacks. Length 0 has to stop the loop
    // first, since length - 1 would wrap around to a huge count.
    if (length == 0 || std::strncmp(key + 1, descriptor.CDeID, length - 1) != 0) {
      break;
    }
    if (hasUse(key)) {
      return succeeded(KV7_FetchRecord(job, row, true, record)) ? Status::ok : Status::invalidData;
    }
  }
  return Status::notFound;
}

Status KV7_FindPointById(Job& job, const char* pointId, std::uint8_t coordinateClass) {
  constexpr std::uint8_t lastDatumKind = 3;
  if (!succeeded(job.open(pointFile))) {
    return Status::notFound;
  }
  PointRun run(job, pointId, coordinateClass);
  while (run.next()) {
    StoredRecord record;
    // A record that can't be read ends the search with its own status, so that it is not mistaken
    // for a missing point.
    if (Status status = run.fetch(false, record); status != Status::ok) {
      return status;
    }
    // A deleted coordinate, or one with a datum kind above 3, does not end the search: another
    // record with the same id may still count.
    const KV7_PNTCOORD& point = record.as<PointRecord>().data;
    if ((point.info.InfFlg & hasCoordinate) != 0 && (point.coord.status & isDeleted) == 0 &&
        point.coord.DatmK <= lastDatumKind) {
      return Status::ok;
    }
  }
  return Status::notFound;
}
