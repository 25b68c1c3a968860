// Searching by key. Each class has its own keys: fields of its structure that an index is made of.
#include <cmath>
#include <cstring>

#include "storage_library/records/record_by_name.h"
#include "storage_library/records/record_functions.h"
#include "storage_library/records/search_keys.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

using EngineStatus = engine::Status;

constexpr double sameTime = 1e-6;

/// Ends the texts by which records are searched within their fields.
void endTexts(const RecordClass& row, void* structure) {
  for (const TextLimit& limit : row.texts) {
    static_cast<char*>(structure)[limit.offset + limit.size - 1] = 0;
  }
}

/// What the caller looks for.
class Search {
public:
  Search(Job& job, const RecordClass& row, const SearchKey& key, KV7_COMPTYPE comparison,
         void* structure)
      : job_(job),
        file_(job.file(row)),
        row_(row),
        key_(key),
        comparison_(comparison),
        structure_(structure) {
    endTexts(row, structure);
    if (key.index != IDX_RECORDS) {
      RecordBuffer record;
      row.take(structure, record);
      // What cannot be stored may still have its key.
      (void)row.complete(record);
      (void)IDX_GetField(file_, key.index, row.fields, record.bytes, -1, wanted_);
    }
  }

  Status find(StoredRecord& record) {
    switch (key_.walk) {
      case Walk::number:
        return findNumber(record);
      case Walk::name:
        return findName(record);
      case Walk::nameAndTime: {
        const Status status = findName(record);
        return status == Status::ok ? goToTime(record) : status;
      }
      default:
        break;
    }
    if (!find(static_cast<IDX_COMPARE>(comparison_)) || !goToClass(comparison_)) {
      return Status::notFound;
    }
    return fetch(record);
  }

  /// Whether a record has the key that was looked for.
  bool isEqual(StoredRecord& record) const {
    if (key_.walk == Walk::number) {
      return record.number == row_.number(structure_);
    }
    if (row_.id == KV7_RECTYPE::CodeDescriptor && key_.index == nameIndex) {
      const auto& wanted = *static_cast<const KV7_CODE_DESCRIPTOR*>(structure_);
      const auto& found = record.as<CodeDescriptorRecord>().data;
      return std::strcmp(found.CDeID, wanted.CDeID) == 0 &&
             (wanted.CDeIntUse == 0 || found.CDeIntUse == wanted.CDeIntUse);
    }
    IDX_KEY key;
    if (IDX_GetField(file_, key_.index, row_.fields, record.buffer.bytes, -1, key) !=
        EngineStatus::ok) {
      return false;
    }
    if (key_.isTime) {
      double wanted = 0;
      double found = 0;
      std::memcpy(&wanted, wanted_.bytes, sizeof wanted);
      std::memcpy(&found, key.bytes, sizeof found);
      return std::abs(found - wanted) <= sameTime;
    }
    return key.length == wanted_.length && std::memcmp(key.bytes, wanted_.bytes, key.length) == 0;
  }

  /// The key that entries of the index have; null when records are found in another way.
  const IDX_KEY* key() const {
    const bool isEntry =
        key_.walk != Walk::number && key_.walk != Walk::name && key_.walk != Walk::nameAndTime;
    return isEntry ? &wanted_ : nullptr;
  }

  /// The nearest one before all that are equal.
  Status findLess(StoredRecord& record) {
    if (key_.walk == Walk::name) {
      return KV7_FindByName(job_, row_.id, structure_, KV7_COMPTYPE::Less, record);
    }
    return find(IDX_COMPARE::less) && goToClass(KV7_COMPTYPE::Less) ? fetch(record)
                                                                    : Status::notFound;
  }

private:
  bool find(IDX_COMPARE comparison) {
    return isAtEntry(IDX_Find(file_, key_.index, wanted_.bytes, 'N', comparison));
  }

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
    const std::size_t offset = recordRules(row_.id).timeOffset;
    double wanted = 0;
    std::memcpy(&wanted, static_cast<std::byte*>(structure_) + offset, sizeof wanted);
    for (;;) {
      double time = 0;
      std::memcpy(&time, record.buffer.bytes + offset, sizeof time);
      if (time == wanted) {
        return Status::ok;
      }
      if (KV7_StepByIndex(job_, row_, KV7_SEQUENCE::Next) != Status::ok ||
          !IDX_StandsOnKey(file_, key_.index, wanted_.bytes)) {
        return Status::notFound;
      }
      if (Status status = fetch(record); status != Status::ok) {
        return status;
      }
    }
  }

  /// From an entry that qualifies to one of the class.
  bool goToClass(KV7_COMPTYPE comparison) {
    if (key_.walk == Walk::none || standsOnClass(job_, row_)) {
      return true;
    }
    if (key_.walk == Walk::type) {
      return false;
    }
    const bool staysOnKey = key_.walk == Walk::equalKeys && comparison == KV7_COMPTYPE::Equal;
    if (key_.walk == Walk::equalKeys && comparison == KV7_COMPTYPE::LessOrEqual) {
      // Equal ones come before smaller ones.
      if (goToClass(KV7_COMPTYPE::Equal)) {
        return true;
      }
      return find(IDX_COMPARE::less) && goToClass(KV7_COMPTYPE::Less);
    }
    const IDX_MOVE move =
        key_.walk == Walk::equalKeys ? static_cast<IDX_MOVE>(onwards(comparison)) : IDX_MOVE::next;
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
  const SearchKey& key_;
  const KV7_COMPTYPE comparison_;
  void* structure_;
  IDX_KEY wanted_;
};

}  // namespace

Status searchRecord(Job& job, const RecordClass& row, void* structure, KV7_ITERATORSTATE& state,
                    KV7_KEYTYPE keyType, KV7_COMPTYPE comparison, std::uint32_t scanAllowance,
                    StoredRecord& record) {
  const SearchKey* key = searchKey(row.id, keyType);
  if (!key) {
    return Status::badKeyType;
  }
  const RecordRules& rules = recordRules(row.id);
  if (rules.reservation == Reservation::all) {
    (void)KV7_LoadKeyReservation(job, row.id);
  }
  // An iteration can begin here although nothing is found.
  state = {.recordNumber = 0, .index = key->index};
  if (Status status = job.open(job.fileOf(row)); status != Status::ok) {
    return status == Status::noMemory || (isCoordinateSystem(row) && status != Status::noFile)
               ? status
               : Status::notFound;
  }
  const std::uint16_t indexBefore =
      job.currentIndex(isCoordinateSystem(row) ? KV7_RECTYPE::LocalGridModel : row.id);
  setCurrentIndex(job, row, key->index);

  IDX_READBRACKET reading(job.file(row));
  Search search(job, row, *key, comparison, structure);
  Status status = search.find(record);
  const bool isFiltered = rules.filter && rules.filter->isOn(filtersOf(job));
  const bool findsNeighbours =
      rules.findsNeighbours ||
      (isFiltered && (row.id == KV7_RECTYPE::CodeDescriptor || row.id == KV7_RECTYPE::Feature));
  const auto readOnFrom = [&](std::uint32_t number, const void* last, KV7_SEQUENCE sequence,
                              const IDX_KEY* within = nullptr) {
    const KV7_ITERATORSTATE at = {.recordNumber = number, .index = key->index};
    const Status result = readOn(job, row, last, &at, sequence, scanAllowance, record, within);
    return result == Status::noMoreRecords ? Status::notFound : result;
  };
  const auto readOnFromRecord = [&](KV7_SEQUENCE sequence, const IDX_KEY* within = nullptr) {
    return readOnFrom(record.number, record.buffer.bytes + row.structureOffset, sequence, within);
  };
  const auto isRejected = [&] {
    return status == Status::ok && isFiltered && !rules.filter->accepts(job, record);
  };

  if (status == Status::notFound) {
    const std::uint32_t number = row.number(structure);
    const bool isForwards = onwards(comparison) == KV7_SEQUENCE::Next;
    if (key->walk != Walk::number || comparison == KV7_COMPTYPE::Equal || !findsNeighbours) {
      setCurrentIndex(job, row, indexBefore);
    } else if (number != 0 || isForwards) {  // there is nothing before 0
      status = readOnFrom(number, structure, onwards(comparison));
    }
  } else if (isRejected()) {
    if (comparison == KV7_COMPTYPE::Equal) {
      status = key->walk == Walk::number  // there is no other one
                   ? Status::notFound
                   : readOnFromRecord(KV7_SEQUENCE::Next, key->isTime ? nullptr : search.key());
      if (isDelivered(status) && !search.isEqual(record)) {
        status = Status::notFound;
      }
    } else {
      if (comparison == KV7_COMPTYPE::LessOrEqual && key->walk != Walk::number &&
          search.isEqual(record)) {
        // Any equal record comes before a smaller one.
        status = readOnFromRecord(KV7_SEQUENCE::Next, search.key());
        if (status == Status::notFound || (isDelivered(status) && !search.isEqual(record))) {
          status = search.findLess(record);
        }
      }
      if (isRejected()) {
        status = readOnFromRecord(onwards(comparison));
      }
    }
  }
  if (isDelivered(status)) {
    state.recordNumber = record.number;
  }
  return status;
}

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
