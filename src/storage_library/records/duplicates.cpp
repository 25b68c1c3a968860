/*
 * Looks for another record that already holds a value which must be unique, before a structure is
 * stored. Most checks walk the run of index entries that share the structure's key and pass over
 * the entry with the structure's own number, so changing a record doesn't make it collide with
 * itself. Where the key alone doesn't decide, the record is fetched and compared too. The checks
 * share one signature and keep no state between calls.
 */
#include "storage_library/records/duplicates.h"

#include <cstring>

#include "storage_library/jobs/counters.h"
#include "storage_library/records/key_run.h"
#include "storage_library/records/record_by_name.h"
#include "storage_library/records/record_rules.h"
#include "storage_library/records/references.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

constexpr int shortCutIndex = 2;
constexpr int codeIndex = 2;  // of attributes
// Code descriptors with this value have no short cut, so they may share it freely.
constexpr std::uint32_t noShortCut = 0x7FFFFFFF;

}  // namespace

Status checkName(Job& job, const RecordClass& row, void* structure, bool) {
  KeyRun run(job, row, nameIndex, structure);
  return run.next() && run.number() != row.number(structure) ? Status::duplicateKey : Status::ok;
}

Status checkNameAndTime(Job& job, const RecordClass& row, void* structure, bool isNew) {
  if (job.handle == 0) {
    return checkName(job, row, structure, isNew);
  }
  // Equal names alone are allowed here, so the whole run is searched. Two records named "A" with
  // times 100 and 200 can stand side by side; a third "A" with 200 is refused. The number is
  // compared first, which spares fetching the record itself.
  KeyRun run(job, row, nameIndex, structure);
  while (run.next()) {
    StoredRecord other;
    if (run.number() != row.number(structure) &&
        succeeded(KV7_FetchRecord(job, row, false, other)) &&
        modificationTime(row.id, other.buffer.bytes) == modificationTime(row.id, structure)) {
      return Status::duplicateKey;
    }
  }
  return Status::ok;
}

// The limit of one applies to adding within a job. Changes, and the work directory with its handle
// 0, go by name and time alone.
Status checkTransformationSet(Job& job, const RecordClass& row, void* structure, bool isNew) {
  return isNew && job.handle != 0 && recordCount(job, row) != 0
             ? Status::duplicateKey
             : checkNameAndTime(job, row, structure, isNew);
}

Status checkCodeDescriptor(Job& job, const RecordClass& row, void* structure, bool isNew) {
  auto& descriptor = *static_cast<KV7_CODE_DESCRIPTOR*>(structure);
  // A duplicate that is stored already must not block other changes of its record.
  StoredRecord stored;
  // The order of the conditions matters: `stored` is looked at only after it has been read. A
  // changed record whose stored form can't be read is treated as having a new short cut.
  const bool hasNewShortCut =
      descriptor.CDeSCut != noShortCut &&
      (isNew || !succeeded(KV7_ReadByKey(job, row.id, descriptor.CDeNum, stored)) ||
       stored.as<CodeDescriptorRecord>().data.CDeSCut != descriptor.CDeSCut);
  if (hasNewShortCut) {
    KeyRun run(job, row, shortCutIndex, structure);
    while (run.next()) {
      if (run.number() != descriptor.CDeNum) {
        return Status::duplicateKey;
      }
    }
  }
  StoredRecord other;
  const Status status = KV7_FindCodeDescriptorByName(job, descriptor, other);
  if (status == Status::ok) {
    return other.number != descriptor.CDeNum ? Status::duplicateKey : Status::ok;
  }
  // When adding, a search that failed for another reason than "not found" stops the record. A
  // change is let through.
  return isNew && status != Status::notFound ? status : Status::ok;
}

Status checkAttributeDescriptor(Job& job, const RecordClass& row, void* structure, bool isNew) {
  const auto& descriptor = *static_cast<const KV7_ATTRIB_DESCRIPTOR*>(structure);
  StoredRecord stored;
  // With code and name unchanged there is nothing new to judge, so a duplicate stored earlier
  // doesn't block changes to other fields.
  if (!isNew && succeeded(KV7_ReadByKey(job, row.id, descriptor.ADeNum, stored))) {
    const KV7_ATTRIB_DESCRIPTOR& before = stored.as<AttributeDescriptorRecord>().data;
    if (before.CDeNum == descriptor.CDeNum &&
        std::strcmp(before.ADeName, descriptor.ADeName) == 0) {
      return Status::ok;
    }
  }
  KeyRun run(job, row, codeIndex, structure);
  while (run.next()) {
    StoredRecord other;
    if (run.number() != descriptor.ADeNum && succeeded(KV7_FetchRecord(job, row, false, other)) &&
        std::strcmp(other.as<AttributeDescriptorRecord>().data.ADeName, descriptor.ADeName) == 0) {
      return Status::duplicateKey;
    }
  }
  return Status::ok;
}

Status checkPair(Job& job, const RecordClass& row, void* structure, bool) {
  // An ok here says that the pair was found, hence the reversed answer. Any other status lets the
  // record pass.
  return KV7_CheckUniquePair(job, row.id, structure) == Status::ok ? Status::duplicateKey
                                                                   : Status::ok;
}

}  // namespace surveyjob::storage
