// References checked before a write, and records that would join the same two records twice.
#include "storage_library/records/references.h"

#include <optional>

#include "storage_library/records/key_run.h"
#include "storage_library/schema/record_values.h"

using namespace surveyjob::storage;

namespace {

/// The record of each class that a new one named last: many in a row name the same ones.
struct Named {
  std::uint32_t number = 0;
  std::uint64_t changeMark = 0;
};
struct LastNamed : ForEachClass<Named> {};

/// Whether the record is there that a link names by this number.
bool isThere(Job& job, const Link& link, std::uint32_t number, const void* structure,
             const void* stored) {
  const bool isOld = stored && link.numberIn(stored) == number;
  if (link.to == KV7_RECTYPE{} || (isOld && !link.blocksDelete)) {
    return true;
  }
  // A point may be deleted and still be there. Its deleted coordinates may change then.
  const bool mustLive =
      link.from == KV7_RECTYPE::Coordinate && link.to == KV7_RECTYPE::PointInfo &&
      !(isOld && (static_cast<const KV7_COORD*>(structure)->status & isDeleted) != 0);
  IDX_FILE& file = job.file(*recordClass(link.to));
  Named& known = job.memory<LastNamed>()[link.to];
  if (!mustLive && known.number == number && known.changeMark == IDX_GetChangeMark(file)) {
    return true;
  }
  StoredRecord record;
  if (!succeeded(KV7_ReadByKey(job, link.to, number, record))) {
    return false;
  }
  known = {.number = number, .changeMark = IDX_GetChangeMark(file)};
  return !mustLive || (record.as<PointRecord>().data.info.InfFlg & isDeleted) == 0;
}

// A search for records that join the same two records: the index where those that name the one
// stand side by side, the same for the other one, and what must agree.
struct PairSearch {
  int index;
  int otherIndex;            // 0: there is none
  std::uint8_t otherLength;  // of the beginning of its key that counts; 0: all of it
  bool (*isSame)(const void* a, const void* b);
};

template <class Structure, auto... members>
bool agree(const void* a, const void* b) {
  return (
      (static_cast<const Structure*>(a)->*members == static_cast<const Structure*>(b)->*members) &&
      ...);
}

const PairSearch* pairSearch(KV7_RECTYPE id) {
  static constexpr PairSearch relations = {
      5, 6, 4,
      agree<KV7_FEATURERELATION, &KV7_FEATURERELATION::ChldNr, &KV7_FEATURERELATION::PareNr>};
  static constexpr PairSearch codes = {
      2, 1, 0,
      agree<KV7_CODE_INSTANCE, &KV7_CODE_INSTANCE::CInstDescrNum, &KV7_CODE_INSTANCE::CInstONum,
            &KV7_CODE_INSTANCE::CInstOType>};
  static constexpr PairSearch attributes = {
      1, 0, 0,
      agree<KV7_ATTRIB_INSTANCE, &KV7_ATTRIB_INSTANCE::CInNum, &KV7_ATTRIB_INSTANCE::ADeNum>};
  switch (id) {
    case KV7_RECTYPE::FeatureRelation:
      return &relations;
    case KV7_RECTYPE::CodeInstance:
      return &codes;
    case KV7_RECTYPE::AttributeInstance:
      return &attributes;
    default:
      return nullptr;
  }
}

}  // namespace

Status KV7_CheckReferences(Job& job, KV7_RECTYPE id, const void* structure, const void* stored) {
  for (const Link& link : linksFrom(id)) {
    const std::uint32_t number = link.numberIn(structure);
    const bool mayBeNone =
        link.need == Need::optional || (link.need == Need::requiredWhenAdded && stored);
    const bool isSound = !link.countsIn(structure) ||
                         (number == 0 ? mayBeNone : isThere(job, link, number, structure, stored));
    if (!isSound) {
      job.memory<ViolatedRelation>().to = link.to;
      return Status::notFound;
    }
  }
  return Status::ok;
}

Status KV7_CheckUniquePair(Job& job, KV7_RECTYPE id, const void* structure) {
  const PairSearch* search = pairSearch(id);
  if (!search) {
    return Status::outOfRange;
  }
  const RecordClass& row = *recordClass(id);
  if (!succeeded(job.open(job.fileOf(row)))) {
    return Status::notFound;
  }
  const std::uint32_t own = row.number(structure);
  KeyRun run(job, row, search->index, structure);
  std::optional<KeyRun> others;
  // Thousands may name the one, or the other: behind the first few in turns, so that the shorter
  // run decides.
  constexpr int few = 16;
  KeyRun* next = &run;
  for (int passed = 0; next->next(); ++passed) {
    StoredRecord found;
    if (next->number() != own && succeeded(KV7_FetchRecord(job, row, false, found)) &&
        search->isSame(structure, found.buffer.bytes)) {
      return Status::ok;
    }
    if (passed >= few && search->otherIndex != 0) {
      if (!others) {
        others.emplace(job, row, search->otherIndex, structure, search->otherLength);
      }
      next = next == &run ? &*others : &run;
    }
  }
  return Status::notFound;
}
