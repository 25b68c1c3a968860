// Whether another record still names one that is to be deleted. The list of links says who may name
// whom: where an index begins with the number it is searched, else the file is read from its end.
#include <algorithm>
#include <cstring>
#include <map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "storage_library/records/key_run.h"
#include "storage_library/records/point_run.h"
#include "storage_library/records/reading.h"
#include "storage_library/records/references.h"
#include "storage_library/schema/record_values.h"

using namespace surveyjob::storage;
using EngineStatus = surveyjob::engine::Status;

namespace {

using enum KV7_RECTYPE;

/// The numbers that the records of one class name where no index tells it.
struct NamedNumbers {
  // The file's mark when the numbers were gathered; they hold only while the file still has it.
  std::uint64_t changeMark = 0;
  std::unordered_set<std::uint32_t> numbers;
};
/// By that class and the one that is named.
using AllNamedNumbers = std::map<std::pair<KV7_RECTYPE, KV7_RECTYPE>, NamedNumbers>;

// Writes a number into an otherwise unused structure as the link would hold it, with the selector
// value if the link has one, so that a key can be made from it.
void put(RecordBuffer& structure, const Link& link, std::uint32_t number) {
  std::memcpy(structure.bytes + link.offset, &number, link.width);
  if (link.selectorValue != 0) {
    std::memcpy(structure.bytes + link.selectorOffset, &link.selectorValue, 1);
  }
}

bool isInIndex(Job& job, const RecordClass& row, const Link& link, std::uint32_t number) {
  RecordBuffer structure;
  put(structure, link, number);
  bool isCompound = false;
  for (const IDX_KEYDEF& key : keysOfFile(row.file)) {
    isCompound |= key.keyNo == link.index && key.keyType == 8;
  }
  // A compound key is cut behind the number and its selector, so that entries match whatever their
  // further fields hold. A link 4 bytes wide with a selector gives 5; 0 compares the whole key.
  const int length = isCompound ? link.width + (link.selectorValue != 0 ? 1 : 0) : 0;
  return KeyRun(job, row, link.index, structure.bytes, static_cast<std::uint8_t>(length)).next();
}

/// Which numbers the records of a class name in fields without an index. They are read once:
/// deleting many records in a row does not read the file each time.
Status readNamed(Job& job, const RecordClass& row, const std::vector<const Link*>& links,
                 NamedNumbers& named) {
  IDX_FILE& file = job.file(row);
  EngineStatus status = IDX_Step(file, IDX_RECORDS, IDX_MOVE::last);
  const std::uint64_t mark = IDX_GetChangeMark(file);
  if (named.changeMark == mark) {
    return Status::ok;
  }
  // This also clears the mark, which is set again only after the whole walk. A walk that returns
  // early therefore leaves no half-filled set that passes for a complete one.
  named = {};
  for (; isAtEntry(status); status = IDX_Step(file, IDX_RECORDS, IDX_MOVE::previous)) {
    if (!standsOnClass(job, row)) {
      continue;
    }
    StoredRecord record;
    if (!succeeded(KV7_FetchRecord(job, row, false, record))) {
      if (row.id != TransformationSet) {
        continue;
      }
      // An unreadable transformation set fails the check instead of being passed over. All links
      // in the list lead to the same class, so the first one tells which status applies.
      return links[0]->to == Transformation ? Status::referenceViolated : Status::invalidData;
    }
    const void* const structure = record.buffer.bytes + row.structureOffset;
    for (const Link* link : links) {
      const std::uint32_t number = link->numberIn(structure);
      // A record that names itself does not count: record 7 with a 7 in a link to its own class
      // adds nothing, while a 7 in another record does.
      if (link->countsIn(structure) && number != 0 &&
          !(row.id == link->to && record.number == number)) {
        named.numbers.insert(number);
      }
    }
  }
  named.changeMark = mark;
  return Status::ok;
}

Status searchFile(Job& job, const RecordClass& row, const std::vector<const Link*>& links,
                  std::uint32_t number) {
  // One set serves all links between the two classes, whatever the number asked for.
  NamedNumbers& named = job.memory<AllNamedNumbers>()[{row.id, links[0]->to}];
  const Status status = readNamed(job, row, links, named);
  return status == Status::ok && named.numbers.count(number) != 0 ? Status::referenceViolated
                                                                  : status;
}

/// Searches the records of one class.
Status search(Job& job, const RecordClass& row, KV7_RECTYPE id, std::uint32_t number,
              DeleteMode mode) {
  std::vector<const Link*> withoutIndex;
  for (const Link& link : linksFrom(row.id)) {
    if (link.to != id || !link.blocksDelete) {
      continue;
    }
    if (Status status = job.open(job.fileOf(row)); status != Status::ok) {
      // Without a file the class has no records that could name anything; other failures leave the
      // question open and are returned.
      return status == Status::noFile ? Status::ok : status;
    }
    // Coordinates are found through the id of their point. Unless the mode is hard, those marked
    // as deleted do not stand in the way.
    if (link.to == PointInfo && link.from == Coordinate) {
      if (hasCoordinates(job, number, [mode](const KV7_COORD& coord) {
            return mode == DeleteMode::hard || (coord.status & isDeleted) == 0;
          })) {
        return Status::referenceViolated;
      }
    } else if (link.index == 0) {
      // Put off until the indexes have been asked: they may settle it without reading the file,
      // and one walk then serves all these links.
      withoutIndex.push_back(&link);
    } else if (isInIndex(job, row, link, number)) {
      return Status::referenceViolated;
    }
  }
  return withoutIndex.empty() ? Status::ok : searchFile(job, row, withoutIndex, number);
}

}  // namespace

// To be called after a deletion, with the mark from before it. Sets of other classes in the same
// file stay correct, as none of their records went, and take on the new mark. Those of the deleted
// class keep the old one and are gathered again, since the record may have been the last to name a
// number.
void surveyjob::storage::keepNamedNumbers(Job& job, const RecordClass& deleted,
                                          std::uint64_t markBefore) {
  for (auto& [classes, named] : job.memory<AllNamedNumbers>()) {
    const RecordClass& row = *recordClass(classes.first);
    if (row.id != deleted.id && job.fileOf(row) == job.fileOf(deleted) &&
        named.changeMark == markBefore) {
      named.changeMark = IDX_GetChangeMark(job.file(deleted));
    }
  }
}

Status KV7_CheckNotReferenced(Job& job, KV7_RECTYPE id, std::uint32_t number, DeleteMode mode) {
  const RecordClass* deleted = recordClass(id);
  if (!deleted) {
    return Status::outOfRange;
  }
  Status status = Status::ok;
  // Receives the class at which the search stopped, be it for a reference or a failure, and an
  // empty value if there was none. After the first such class the loop searches no further.
  KV7_RECTYPE& violated = job.memory<ViolatedRelation>().to;
  for (const RecordClass& row : recordClasses()) {
    if (status == Status::ok) {
      status = search(job, row, id, number, mode);
      violated = status == Status::ok ? KV7_RECTYPE{} : row.id;
    }
  }
  // The searches may have moved this file, so it is put back on the record in question.
  if (job.open(job.fileOf(*deleted)) == Status::ok) {
    job.file(*deleted).currentRecord = number;
  }
  return status;
}

// Asks only about links that do not block a deletion and have an index. A file that cannot be
// opened counts as naming nothing.
bool KV7_IsNumberNamed(Job& job, KV7_RECTYPE id, std::uint32_t number) {
  return std::ranges::any_of(links(), [&](const Link& link) {
    if (link.to != id || link.blocksDelete || link.index == 0) {
      return false;
    }
    const RecordClass& row = *recordClass(link.from);
    return job.open(job.fileOf(row)) == Status::ok && isInIndex(job, row, link, number);
  });
}
