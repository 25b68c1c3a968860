// Searching by key. Each class has its own keys: fields of its structure that an index is made of.
#include <cmath>
#include <cstring>

#include "storage_library/records/iteration.h"
#include "storage_library/records/key_run.h"
#include "storage_library/records/record_by_name.h"
#include "storage_library/records/record_functions.h"
#include "storage_library/records/search_keys.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

using EngineStatus = engine::Status;

// The largest difference between two times that still count as equal, in the unit in which the key
// stores them. isEqual() uses it for keys marked isTime.
constexpr double sameTime = 1e-6;

/// Ends the texts by which records are searched within their fields.
void endTexts(const RecordClass& row, void* structure) {
  // This writes into the caller's structure. A text that fills its field loses its last character:
  // with offset 40 and size 16, byte 55 becomes 0.
  for (const TextLimit& limit : row.texts) {
    static_cast<char*>(structure)[limit.offset + limit.size - 1] = 0;
  }
}

/// What the caller looks for.
class Search {
public:
  // The file must be open already, since a reference to it is taken here. Job, row, key and
  // structure are kept by reference or pointer, so they must outlive the search.
  Search(Job& job, const RecordClass& row, const SearchKey& key, KV7_COMPTYPE comparison,
         std::uint32_t scanAllowance, void* structure)
      : job_(job),
        file_(job.file(row)),
        row_(row),
        rules_(recordRules(row.id)),
        key_(key),
        comparison_(comparison),
        scanAllowance_(scanAllowance),
        structure_(structure) {
    // filter_ stays null while the filter is off, and then isRejected() is false for every record.
    if (rules_.filter && rules_.filter->isOn(filtersOf(job))) {
      filter_ = rules_.filter;
    }
    // This must come before the key is built, so that the key is made from the ended texts.
    endTexts(row, structure);
    if (!key.isNumber()) {
      (void)keyOf(file_, row, key.index, structure, wanted_);
    }
  }

  /// The first record that qualifies, whatever the filter says of it.
  Status find(StoredRecord& record) {
    // There are three ways: by number without an index, by name through KV7_FindByName, and
    // through the entries of an index. The last one can land on an entry of another class in the
    // same file, hence goToClass() before the record is fetched.
    if (key_.isNumber()) {
      return findNumber(record);
    }
    if (isByName()) {
      const Status status = findName(record);
      return status == Status::ok && key_.walk == Walk::nameAndTime ? goToTime(record) : status;
    }
    if (!find(static_cast<IDX_COMPARE>(comparison_)) || !goToClass(comparison_)) {
      return Status::notFound;
    }
    return fetch(record);
  }

  /// Whether a number that no record has leads to the next one.
  bool findsNeighbour() const {
    // An exact search never slides to a neighbour. Otherwise the rules of the class decide, or,
    // for code descriptors and features, whether their filter is on.
    return key_.isNumber() && comparison_ != KV7_COMPTYPE::Equal &&
           (rules_.findsNeighbours || (filter_ && (row_.id == KV7_RECTYPE::CodeDescriptor ||
                                                   row_.id == KV7_RECTYPE::Feature)));
  }
  Status findNeighbour(StoredRecord& record) {
    const std::uint32_t number = row_.number(structure_);
    const KV7_SEQUENCE sequence = onwards(comparison_);
    return number == 0 && sequence == KV7_SEQUENCE::Previous  // there is nothing before 0
               ? Status::notFound
               : readOnFrom(number, structure_, sequence, record);
  }

  bool isRejected(StoredRecord& record) const { return filter_ && !filter_->accepts(job_, record); }
  /// The first one that the filter accepts, behind one that it rejects.
  Status findAccepted(StoredRecord& record) {
    // Only another record with the same key will do. For times no key bounds the reading, because
    // two times that count as equal can differ in their bytes; isEqual() judges the result
    // instead.
    if (comparison_ == KV7_COMPTYPE::Equal) {
      return findOtherEqual(record, key_.isTime ? nullptr : key());
    }
    // Say 10 is wanted and the entries are 9, 10, 10, with the first 10 found rejected: the other
    // 10 is tried next, and 9 only after that.
    if (comparison_ == KV7_COMPTYPE::LessOrEqual && !key_.isNumber() && isEqual(record)) {
      // Any equal record comes before a smaller one.
      Status status = findOtherEqual(record, key());
      if (status == Status::notFound) {
        status = findLess(record);
      }
      // findLess() does not ask the filter, so its record is tested here. If it is rejected too,
      // the reading below goes on from that smaller record, not from the first one found.
      if (status != Status::ok || !isRejected(record)) {
        return status;
      }
    }
    return readOnFrom(record, onwards(comparison_));
  }

private:
  bool isByName() const { return key_.walk == Walk::name || key_.walk == Walk::nameAndTime; }

  /// Whether a record has the key that was looked for.
  bool isEqual(StoredRecord& record) const {
    if (key_.isNumber()) {
      return record.number == row_.number(structure_);
    }
    // The id must agree, but a wanted CDeIntUse of 0 matches any use. The comparison of the ids
    // relies on the wanted text having been ended in the constructor.
    if (row_.id == KV7_RECTYPE::CodeDescriptor && key_.index == nameIndex) {
      const auto& wanted = *static_cast<const KV7_CODE_DESCRIPTOR*>(structure_);
      const auto& found = record.as<CodeDescriptorRecord>().data;
      return std::strcmp(found.CDeID, wanted.CDeID) == 0 &&
             (wanted.CDeIntUse == 0 || found.CDeIntUse == wanted.CDeIntUse);
    }
    IDX_KEY key;
    // The key of the found record is made anew from its fields. If that fails, the record counts
    // as not equal.
    if (IDX_GetField(file_, key_.index, row_.fields, record.buffer.bytes, -1, key) !=
        EngineStatus::ok) {
      return false;
    }
    // The key bytes are copied into doubles and compared with a tolerance: a difference of
    // 0.0000005 is equal, one of 0.000002 is not.
    if (key_.isTime) {
      double wanted = 0;
      double found = 0;
      std::memcpy(&wanted, wanted_.bytes, sizeof wanted);
      std::memcpy(&found, key.bytes, sizeof found);
      return std::abs(found - wanted) <= sameTime;
    }
    // The lengths are compared first, so memcmp never reads past the shorter key.
    return key.length == wanted_.length && std::memcmp(key.bytes, wanted_.bytes, key.length) == 0;
  }

  /// The key that entries of the index have; null when records are found in another way.
  const IDX_KEY* key() const { return key_.isNumber() || isByName() ? nullptr : &wanted_; }

  /// The nearest one before all that are equal.
  Status findLess(StoredRecord& record) {
    if (key_.walk == Walk::name) {
      return KV7_FindByName(job_, row_.id, structure_, KV7_COMPTYPE::Less, record);
    }
    return find(IDX_COMPARE::less) && goToClass(KV7_COMPTYPE::Less) ? fetch(record)
                                                                    : Status::notFound;
  }

  // Reads forward from the record; a given key bounds the run. On notFound the record may already
  // hold a later one that was read, so callers must not use it then.
  Status findOtherEqual(StoredRecord& record, const IDX_KEY* within) {
    if (key_.isNumber()) {  // there is no other one
      return Status::notFound;
    }
    const Status status = readOnFrom(record, KV7_SEQUENCE::Next, within);
    // Without a bounding key the reading can leave the equal records, so what it delivers is
    // checked once more.
    return isDelivered(status) && !isEqual(record) ? Status::notFound : status;
  }

  // Starts an iteration at the given number, which need not belong to a record. Its end is
  // reported as notFound, since the caller asked for a search.
  Status readOnFrom(std::uint32_t number, const void* last, KV7_SEQUENCE sequence,
                    StoredRecord& record, const IDX_KEY* within = nullptr) {
    const KV7_ITERATORSTATE at = {.recordNumber = number, .index = key_.index};
    const Status status =
        readOn(job_, row_, key_.index, last, &at, sequence, scanAllowance_, record, within);
    return status == Status::noMoreRecords ? Status::notFound : status;
  }
  Status readOnFrom(StoredRecord& record, KV7_SEQUENCE sequence, const IDX_KEY* within = nullptr) {
    return readOnFrom(record.number, record.buffer.bytes + row_.structureOffset, sequence, record,
                      within);
  }

  bool find(IDX_COMPARE comparison) {
    return isAtEntry(IDX_Find(file_, key_.index, wanted_.bytes, 'N', comparison));
  }

  // The index has an entry here, so a record that cannot be read is reported as invalidData and
  // not mistaken for an unsuccessful search.
  Status fetch(StoredRecord& record) {
    const Status status = KV7_FetchRecord(job_, row_, true, record);
    return status == Status::ok || status == Status::noMemory ? status : Status::invalidData;
  }

  Status findNumber(StoredRecord& record) {
    const Status status = KV7_ReadByKey(job_, row_.id, row_.number(structure_), record, true);
    return status == Status::ok || status == Status::noMemory || status == Status::formatVersion
               ? status
               : Status::notFound;
  }

  Status findName(StoredRecord& record) {
    return KV7_FindByName(job_, row_.id, structure_, comparison_, record);
  }

  /// From a record of the name to that with the modification time.
  Status goToTime(StoredRecord& record) {
    // Steps forward through the entries of the same name until the time agrees exactly; no
    // tolerance applies here. It gives up with notFound as soon as the name changes or the index
    // ends.
    const double wanted = modificationTime(row_.id, structure_);
    while (modificationTime(row_.id, record.buffer.bytes) != wanted) {
      if (KV7_StepByIndex(job_, row_, key_.index, KV7_SEQUENCE::Next) != Status::ok ||
          !IDX_StandsOnKey(file_, key_.index, wanted_.bytes)) {
        return Status::notFound;
      }
      if (Status status = fetch(record); status != Status::ok) {
        return status;
      }
    }
    return Status::ok;
  }

  /// From an entry that qualifies to one of the class.
  bool goToClass(KV7_COMPTYPE comparison) {
    if (standsOnClass(job_, row_)) {
      return true;
    }
    // The key no longer binds such a walk, even for Equal: an entry of another class leads to the
    // next entry of this class, whatever its key.
    if (key_.walk == Walk::later) {
      comparison = KV7_COMPTYPE::Greater;
    }
    // Split into two walks: first over the equal entries, then from the nearest smaller one. A
    // single walk in one direction would miss equal entries on the other side.
    if (comparison == KV7_COMPTYPE::LessOrEqual) {
      // Equal ones come before smaller ones.
      if (goToClass(KV7_COMPTYPE::Equal)) {
        return true;
      }
      return find(IDX_COMPARE::less) && goToClass(KV7_COMPTYPE::Less);
    }
    const bool staysOnKey = comparison == KV7_COMPTYPE::Equal;
    const auto move = static_cast<IDX_MOVE>(onwards(comparison));
    // The current entry is already known to be of another class, so the step comes before the
    // test. For Equal the walk also ends where the key changes.
    do {
      if (!isAtEntry(IDX_Step(file_, key_.index, move)) ||
          (staysOnKey && !IDX_StandsOnKey(file_, key_.index, wanted_.bytes))) {
        return false;
      }
    } while (!standsOnClass(job_, row_));
    return true;
  }

  Job& job_;
  IDX_FILE& file_;
  const RecordClass& row_;
  const RecordRules& rules_;
  const FilterRules* filter_ = nullptr;  // that of the class, while it is on
  const SearchKey& key_;
  const KV7_COMPTYPE comparison_;
  const std::uint32_t scanAllowance_;
  void* structure_;
  IDX_KEY wanted_;
};

}  // namespace

// Leaves the class's current index on the key that was used, unless nothing was found and no
// neighbour was looked for. The state names the index from early on, and a record number only when
// a record is delivered.
Status searchRecord(Job& job, const RecordClass& row, void* structure, KV7_ITERATORSTATE& state,
                    KV7_KEYTYPE keyType, KV7_COMPTYPE comparison, std::uint32_t scanAllowance,
                    StoredRecord& record) {
  const SearchKey* key = searchKey(row.id, keyType);
  if (!key) {
    return Status::badKeyType;
  }
  if (recordRules(row.id).reservation == Reservation::all) {
    (void)KV7_LoadKeyReservation(job, row.id);
  }
  // An iteration can begin here although nothing is found.
  state = {.recordNumber = 0, .index = key->index};
  // For most classes a file that cannot be opened means that nothing is found. Coordinate systems
  // report the failure itself, except for a missing file; lack of memory is reported for all.
  if (Status status = job.open(job.fileOf(row)); status != Status::ok) {
    return status == Status::noMemory || (isCoordinateSystem(row) && status != Status::noFile)
               ? status
               : Status::notFound;
  }
  // Read before the next line overwrites it, to be put back if the search fails.
  const std::uint16_t indexBefore =
      currentIndex(job, isCoordinateSystem(row) ? KV7_RECTYPE::LocalGridModel : row.id);
  setCurrentIndex(job, row, key->index);

  // Declared before the search and held until the return, so all its reads fall within one
  // bracket.
  IDX_READBRACKET reading(job.file(row));
  Search search(job, row, *key, comparison, scanAllowance, structure);
  Status status = search.find(record);
  if (status == Status::notFound) {
    if (search.findsNeighbour()) {
      status = search.findNeighbour(record);
    } else {
      setCurrentIndex(job, row, indexBefore);
    }
  } else if (status == Status::ok && search.isRejected(record)) {
    status = search.findAccepted(record);
  }
  if (isDelivered(status)) {
    state.recordNumber = record.number;
  }
  return status;
}

// The structure is overwritten only when a record is delivered. Otherwise it still holds what was
// looked for, apart from texts that were ended.
Status findRecord(Job& job, const RecordClass& row, void* structure, KV7_ITERATORSTATE& state,
                  KV7_KEYTYPE key, KV7_COMPTYPE comparison, std::uint32_t scanAllowance) {
  StoredRecord record;
  const Status status =
      searchRecord(job, row, structure, state, key, comparison, scanAllowance, record);
  if (isDelivered(status)) {
    record.giveTo(structure);
  }
  return status;
}

}  // namespace surveyjob::storage
