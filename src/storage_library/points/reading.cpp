// Finding points, and reading them in order: along an index or along a search on the map, through
// the point filter. A filter can ask for main coordinates only; then each point is delivered once.
#include <algorithm>
#include <optional>
#include <string>

#include "storage_library/points/key_limits.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"
#include "storage_library/records/iteration.h"
#include "storage_library/records/search_keys.h"
#include "storage_library/records/spatial_searches.h"
#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint32_t pointsOnMap = 1;  // the type of object

bool isSet(const KV7_FILTERRECTANGLE& slot) {
  return slot.isSet != 0;
}

GMP::EnvelopeC envelopeOf(const KV7_RECTANGLE& area) {
  GMP::EnvelopeC envelope;
  envelope.SetXYCoords(area.first.X, area.first.Y, area.second.X, area.second.Y);
  return envelope;
}

/// The index along which all classes of points are read.
void setIndex(Job& job, std::uint16_t index) noexcept {
  using enum KV7_RECTYPE;
  job.currentIndex(PointInfo) = job.currentIndex(Coordinate) = job.currentIndex(Point) = index;
}

/// Reads along an index, which stays the current one only when a record is delivered.
class IndexChange {
public:
  IndexChange(Job& job, KV7_RECTYPE id, std::uint16_t index)
      : job_(job), before_(job.currentIndex(id)) {
    setIndex(job, index);
  }
  ~IndexChange() {
    if (!isKept_) {
      setIndex(job_, before_);
    }
  }
  IndexChange(const IndexChange&) = delete;
  IndexChange& operator=(const IndexChange&) = delete;
  void keep() { isKept_ = true; }

private:
  Job& job_;
  const std::uint16_t before_;
  bool isKept_ = false;
};

bool isForward(KV7_SEQUENCE sequence) {
  return onwards(sequence) == KV7_SEQUENCE::Next;
}

class PointReader {
public:
  PointReader(Job& job, KV7_RECTYPE id, int index, std::uint32_t scanAllowance)
      : job_(job),
        file_(job.file(pointFile)),
        id_(id),
        index_(index),
        counter_(scanAllowance),
        filter_(filtersOf(job).points.filter),
        isFiltered_(filtersOf(job).points.isOn != 0),
        wantsMain_(isFiltered_ && filter_.mainOnly != 0 && id != KV7_RECTYPE::PointInfo) {
    if (isFiltered_ && filter_.pointCount == 1 && filter_.pointIds && !filter_.pointNumbers &&
        filter_.idRangeCount == 0) {
      onlyId_ = idOf(filter_.pointIds[0]);
    }
    if (isFiltered_ && (index != pointIdIndex || onlyId_.empty())) {
      limits_.emplace(filter_, id, index);
    }
  }

  /// Only points of this id count, along any index.
  void stayOn(std::string pointId) {
    onlyId_ = std::move(pointId);
    staysOnId_ = true;
  }
  /// Only entries with the key of the present one count.
  void stayOnKey() { onlyKey_ = IDX_CurrentKey(file_, index_); }
  /// The id under which the file stands in the index of ids.
  std::string currentId() const {
    const IDX_KEY& key = IDX_CurrentKey(file_, pointIdIndex);
    return idIn(reinterpret_cast<const char*>(key.bytes), key.length);
  }

  /// Judges the record on which the file stands.
  Status readCurrent(StoredRecord& record) {
    if (wantsMain_ && index_ == pointIdIndex) {
      Status status = fetch(record);
      return status == Status::ok ? fetchMain(idOf(dataOf(record).info.PointID), record) : status;
    }
    Status status = fetch(record);
    if (status != Status::ok) {
      return status == Status::noMemory ? status : Status::noMoreRecords;
    }
    if (!hasPart(record) && id_ != KV7_RECTYPE::Point) {
      return Status::notFound;
    }
    return accept(record);
  }

  /// Goes to the first or last record, or to the neighbour of the place where the file stands, and
  /// from there to the next one that counts. `from`: the id of the point delivered last.
  Status read(KV7_SEQUENCE sequence, const std::string& from, StoredRecord& record) {
    if (wantsMain_ && index_ == pointIdIndex) {
      return readMain(sequence, from, record);
    }
    const KV7_SEQUENCE direction = onwards(sequence);
    bool isThere =
        sequence != direction ? findEnd(sequence) : step(sequence) && goToOnlyId(sequence);
    for (; isThere; isThere = step(direction)) {
      if (isOutside(sequence) || (index_ == pointIdIndex && !goToKind(direction))) {
        break;
      }
      Status status = fetch(record);
      if (status == Status::noMemory) {
        return status;
      }
      if (status != Status::ok || !hasPart(record)) {  // damaged ones must not hide those behind
        continue;
      }
      status = accept(record);
      if (status != Status::notFound) {
        return status;
      }
      if (counter_.isUsedUp()) {
        return Status::scanAllowanceUsed;
      }
    }
    return Status::noMoreRecords;
  }

  /// The next one of a search on the map.
  Status readFromMap(SpatialSearch& search, KV7_SEQUENCE sequence, StoredRecord& record) {
    if (sequence == KV7_SEQUENCE::First) {
      search.beginAgain();
    }
    GMP::QuadTreeObjectC object;
    bool isUsedUp = false;
    while (succeeded(search.next(job_, object))) {
      file_.currentRecord = object.GetObjectID();
      // One that cannot be read must not hide those behind it.
      Status status = fetch(record);
      const bool isRead = status == Status::ok;
      if (isRead) {
        status = isInAreas(search.areas, dataOf(record).coord) ? accept(record) : Status::notFound;
      }
      if (status == Status::ok || status == Status::noMemory) {
        return status;
      }
      isUsedUp |= counter_.isUsedUp();
      if (isUsedUp && isRead) {
        return Status::scanAllowanceUsed;
      }
      if (sequence == KV7_SEQUENCE::Current) {
        break;
      }
    }
    return Status::noMoreRecords;
  }

private:
  Status fetch(StoredRecord& record) { return KV7_FetchRecord(job_, pointClass(), true, record); }

  bool hasPart(StoredRecord& record) const {
    const std::uint16_t needed = id_ == KV7_RECTYPE::PointInfo    ? hasIdentity
                                 : id_ == KV7_RECTYPE::Coordinate ? hasCoordinate
                                                                  : hasIdentity | hasCoordinate;
    return isFlagged(dataOf(record).info, needed);
  }

  /// notFound: it does not count.
  Status accept(StoredRecord& record) {
    if (staysOnId_ && onlyId_ != dataOf(record).info.PointID) {
      return Status::notFound;
    }
    if (!wantsMain_) {
      return passesPointFilter(job_, id_, dataOf(record)) ? Status::ok : Status::notFound;
    }
    // A point is delivered where its main coordinate stands.
    StoredRecord main;
    const Status status = KV7_GetMainWorker(job_, dataOf(record).info.PointID, main);
    if (index_ == IDX_RECORDS) {  // reading has moved it
      (void)IDX_SetPosition(file_, IDX_RECORDS, "", record.number);
    }
    file_.currentRecord = record.number;
    if (status == Status::noMemory) {
      return status;
    }
    if (status != Status::ok || main.number != record.number) {
      return Status::notFound;
    }
    record = std::move(main);
    return Status::ok;
  }

  bool step(KV7_SEQUENCE sequence) {
    return isAtEntry(IDX_Step(file_, index_, static_cast<IDX_MOVE>(sequence)));
  }
  /// Whether the current entry, and all behind it, cannot count.
  bool isOutside(KV7_SEQUENCE sequence) const {
    return (index_ == pointIdIndex
                ? !onlyId_.empty() && currentId() != onlyId_
                : onlyKey_ && !IDX_StandsOnKey(file_, index_, onlyKey_->bytes)) ||
           (limits_ && limits_->isBehind(file_, isForward(sequence)));
  }

  /// The first or last entry that can count.
  bool findEnd(KV7_SEQUENCE sequence) {
    if (index_ != pointIdIndex || onlyId_.empty()) {
      return limits_ ? limits_->findEnd(file_, isForward(sequence)) : step(sequence);
    }
    return isForward(sequence) ? find(onlyId_ + '\n', IDX_COMPARE::greaterOrEqual)
                               : find(onlyId_ + '\v', IDX_COMPARE::less);
  }
  /// A search may begin anywhere: who stands before the only id goes there.
  bool goToOnlyId(KV7_SEQUENCE sequence) {
    if (index_ != pointIdIndex || onlyId_.empty()) {
      return true;
    }
    const auto* const key =
        reinterpret_cast<const char*>(IDX_CurrentKey(file_, pointIdIndex).bytes);
    const bool isBefore = isForward(sequence) ? onlyId_ + '\n' > key : onlyId_ + '\v' <= key;
    return !isBefore || findEnd(sequence);
  }
  bool find(const std::string& start, IDX_COMPARE compare) {
    return isAtEntry(IDX_Find(file_, pointIdIndex, start.c_str(), 0, compare));
  }

  // ---- Main coordinates in the order of the points

  Status fetchMain(const std::string& pointId, StoredRecord& record) {
    const Status status = KV7_GetMainWorker(job_, pointId.c_str(), record);
    return status == Status::ok || status == Status::noMemory ? status : Status::notFound;
  }
  /// The neighbour of a point, whatever records either has.
  bool stepOver(const std::string& pointId, bool forward) {
    return forward ? find(pointId + '\v', IDX_COMPARE::greaterOrEqual)
                   : find(pointId + '\n', IDX_COMPARE::less);
  }
  Status readMain(KV7_SEQUENCE sequence, const std::string& from, StoredRecord& record) {
    const bool forward = isForward(sequence);
    bool isThere = sequence == KV7_SEQUENCE::Next || sequence == KV7_SEQUENCE::Previous
                       ? stepOver(from, forward) && goToOnlyId(sequence)
                       : findEnd(sequence);
    while (isThere && !isOutside(sequence)) {
      const std::string pointId = currentId();
      if (IDX_CurrentKey(file_, pointIdIndex).bytes[pointId.size()] != '\n') {  // damaged
        isThere = step(onwards(sequence));
        continue;
      }
      const Status status = fetchMain(pointId, record);
      if (status != Status::notFound) {
        return status;
      }
      if (counter_.isUsedUp()) {  // the point's first record shows how far the search came
        return find(pointId + '\n', IDX_COMPARE::greaterOrEqual) && fetch(record) == Status::ok
                   ? Status::scanAllowanceUsed
                   : Status::noMoreRecords;
      }
      isThere = stepOver(pointId, forward);
    }
    return Status::noMoreRecords;
  }

  // ---- Datum kinds and coordinate classes, which the keys tell

  /// Passes over entries of the wrong kinds. With a list of datums a point counts once, where it
  /// has shown all of them.
  bool goToKind(KV7_SEQUENCE direction) {
    const bool hasDatums = filter_.datums[0] != 0;
    if (!isFiltered_ || filter_.mainOnly != 0 || (!hasDatums && filter_.classCount == 0)) {
      return true;
    }
    std::string pointId;
    std::string seen;
    std::size_t wanted = 0;
    while (wanted < 3 && filter_.datums[wanted] != 0) {
      ++wanted;
    }
    for (;;) {
      const IDX_KEY& key = IDX_CurrentKey(file_, pointIdIndex);
      char text[54];
      copyText(text, reinterpret_cast<const char*>(key.bytes), key.length);
      std::uint8_t datum = 0;
      std::uint8_t coordinateClass = 0;
      KV7_ParsePointIdKey(text, datum, coordinateClass);
      if (pointId != text) {
        pointId = text;
        seen.clear();
      }
      const bool passesDatum =
          filter_.datumMode == 0 ||
          passesList(filter_.datumMode, filter_.datums, filter_.datumCount, datum);
      bool isTaken =
          !(filter_.datumMode != 0 && passesDatum && filter_.classMode != 0) ||
          passesList(filter_.classMode, filter_.classes, filter_.classCount, coordinateClass);
      if (isTaken && filter_.datumMode == 1 && wanted != 0) {
        isTaken = seen.find(static_cast<char>(datum)) == std::string::npos;
        if (isTaken) {
          seen += static_cast<char>(datum);
          isTaken = seen.size() >= wanted;
        }
      }
      if (isTaken) {
        return true;
      }
      if (!step(direction) || isOutside(direction)) {
        return false;
      }
    }
  }

  Job& job_;
  IDX_FILE& file_;
  const KV7_RECTYPE id_;
  const int index_;
  ScanCounter counter_;
  const KV7_PNTFILTER& filter_;
  const bool isFiltered_;
  const bool wantsMain_;
  std::optional<KeyLimits> limits_;
  std::string onlyId_;  // the only one that is read along the index of ids
  bool staysOnId_ = false;
  std::optional<IDX_KEY> onlyKey_;
};

Status findOnMap(Job& job, KV7_ITERATORSTATE& state) {
  const KV7_PNTFILTER& filter = filtersOf(job).points.filter;
  const KV7_DISTANCESORT& sort = filter.distanceSort;
  SpatialQuery query = queryAround(filter.rectangles, envelopeOf);
  query.types = pointsOnMap;
  if (sort.isOn != 0) {
    const int tree = KV7_CrsQuadTree(sort.CSysK, sort.DatmK);
    const bool hasArea = std::ranges::any_of(filter.rectangles, isSet);
    query.tree = !hasArea || query.tree == tree ? tree : noTree;
  }
  if (query.tree == noTree) {
    return Status::invalidData;
  }
  const GMP::Point3DC from(sort.point.X, sort.point.Y, GMP::GetQuietNAN4Double());
  query.closestTo = sort.isOn != 0 ? &from : nullptr;
  return beginSearch(job, query, state);
}

/// Puts the file on the first entry that qualifies.
bool findEntry(Job& job, const SearchKey& key, const KV7_PNTCOORD& wanted,
               KV7_COMPTYPE comparison) {
  IDX_FILE& file = job.file(pointFile);
  const auto compare = static_cast<IDX_COMPARE>(comparison);
  if (key.index != pointIdIndex) {
    RecordBuffer record;
    pointClass().take(&wanted, record);
    IDX_KEY sought;
    return succeeded(
               IDX_GetField(file, key.index, pointClass().fields, record.bytes, -1, sought)) &&
           isAtEntry(IDX_Find(file, key.index, sought.bytes, 'N', compare));
  }
  const std::string pointId = idOf(wanted.info.PointID);
  const std::string start = pointId + '\n';
  const std::string end = pointId + '\v';
  const auto find = [&](const std::string& text, IDX_COMPARE how) {
    return isAtEntry(IDX_Find(file, pointIdIndex, text.c_str(), 0, how));
  };
  switch (comparison) {
    case KV7_COMPTYPE::Greater:
      return find(end, IDX_COMPARE::greaterOrEqual);
    case KV7_COMPTYPE::GreaterOrEqual:
      return find(start, IDX_COMPARE::greaterOrEqual);
    case KV7_COMPTYPE::Less:
      return find(start, IDX_COMPARE::less);
    default:
      return PointRun(job, pointId.c_str()).next();
  }
}

/// One search along an index; a status other than that of a delivered record or noMemory: nothing
/// was found. With `staysOnKey` an equal search looks at all records of its key, else at those of
/// the point's id.
Status search(Job& job, KV7_RECTYPE id, const SearchKey& key, const KV7_PNTCOORD& wanted,
              KV7_COMPTYPE comparison, bool staysOnKey, std::uint32_t scanAllowance,
              StoredRecord& record) {
  PointReader reader(job, id, key.index, scanAllowance);
  const std::string pointId = idOf(wanted.info.PointID);
  const bool isEqual = comparison == KV7_COMPTYPE::Equal;
  const bool isNumber = key.index == IDX_RECORDS;
  const std::uint32_t number =
      id == KV7_RECTYPE::Coordinate ? wanted.coord.PntNum : wanted.info.APntNum;
  Status status = Status::notFound;
  bool isThere = false;
  if (isNumber) {
    const KV7_ITERATORSTATE at = {.recordNumber = number, .index = key.index, .search = 0};
    isThere =
        number != 0 && KV7_RestoreIteration(job, KV7_RECTYPE::Point, &wanted, &at) == Status::ok;
    if (number == 0) {
      (void)IDX_SetPosition(job.file(pointFile), IDX_RECORDS, "", 0);
    }
  } else {
    isThere = findEntry(job, key, wanted, comparison);
  }
  std::string from = pointId;  // the id behind which the search goes on
  if (isThere) {
    if (key.index == pointIdIndex) {
      from = reader.currentId();
      if (isEqual) {
        reader.stayOn(pointId);
      }
    }
    status = reader.readCurrent(record);
  }
  if (isDelivered(status) || status == Status::noMemory || (!isThere && !isNumber) ||
      (isEqual && isNumber)) {
    return status;
  }
  if (isEqual && key.index != pointIdIndex) {
    if (staysOnKey) {
      reader.stayOnKey();
    } else if (pointId.empty()) {
      return Status::notFound;
    } else {
      reader.stayOn(pointId);
    }
  }
  return reader.read(onwards(comparison), from, record);
}

/// What stands, or stood, in the record of which the caller has one part.
bool completePoint(Job& job, std::uint32_t number, KV7_PNTCOORD& point) {
  StoredRecord record;
  if (succeeded(KV7_ReadByKey(job, KV7_RECTYPE::Point, number, record))) {
    point = dataOf(record);
    return true;
  }
  const auto& last = job.lastDelivery(KV7_RECTYPE::Point).structure.as<KV7_PNTCOORD>();
  if (last.info.APntNum == number) {
    point = last;
    return true;
  }
  // It has been deleted, and others were read since: its point tells the id.
  if (point.coord.APntNum == 0 ||
      !succeeded(KV7_ReadByKey(job, KV7_RECTYPE::PointInfo, point.coord.APntNum, record))) {
    return false;
  }
  point.info = dataOf(record).info;
  return true;
}

void finish(Job& job, int index, KV7_SEQUENCE sequence, const StoredRecord& record,
            KV7_ITERATORSTATE& state) {
  const auto place = static_cast<std::uint16_t>(index);
  rememberDelivery(job, pointClass(), record, place, sequence, state.recordNumber);
  state = {.recordNumber = record.number, .index = place, .search = 0};
  job.pointDirection = sequence == KV7_SEQUENCE::Current ? sequence : onwards(sequence);
}

}  // namespace

Status findPoint(Job& job, KV7_RECTYPE id, const KV7_PNTCOORD& wanted, KV7_ITERATORSTATE& state,
                 KV7_KEYTYPE keyType, KV7_COMPTYPE comparison, std::uint32_t scanAllowance,
                 StoredRecord& record) {
  const SearchKey* key = searchKey(id, keyType);
  if (!key) {
    return Status::badKeyType;
  }
  (void)KV7_LoadKeyReservation(job, KV7_RECTYPE::Point);
  if (!succeeded(job.open(pointFile))) {
    state = {.recordNumber = 0, .index = key->index, .search = 0};
    return Status::notFound;
  }
  const auto& [filter, isOn] = filtersOf(job).points;
  if (key->index == mapIndex) {
    if (isOn == 0 || filter.distanceSort.isOn != 0 ||
        std::ranges::any_of(filter.rectangles, isSet)) {
      state = {.recordNumber = 0, .index = mapIndex, .search = 0};
      const Status status = findOnMap(job, state);
      if (status == Status::ok) {
        setIndex(job, mapIndex);
      }
      return status;
    }
    key = searchKey(id, KV7_KEYTYPE::PointNumber);
  }
  // An iteration can begin here although nothing is found.
  state = {.recordNumber = 0, .index = key->index, .search = 0};
  IndexChange indexChange(job, id, key->index);

  IDX_READBRACKET reading(job.file(pointFile));
  const auto find = [&](KV7_COMPTYPE how, bool staysOnKey) {
    return search(job, id, *key, wanted, how, staysOnKey, scanAllowance, record);
  };
  Status status = Status::notFound;
  if (comparison != KV7_COMPTYPE::LessOrEqual || key->index == IDX_RECORDS) {
    status = find(comparison, id == KV7_RECTYPE::Coordinate);  // which does not tell its id
  } else {
    status = find(KV7_COMPTYPE::Equal, true);  // any equal one comes before smaller ones
    if (!isDelivered(status) && status != Status::noMemory) {
      status = find(KV7_COMPTYPE::Less, true);
    }
  }
  if (isDelivered(status)) {
    finish(job, key->index, KV7_SEQUENCE::Current, record, state);
    indexChange.keep();
    return status;
  }
  return status == Status::noMemory ? status : Status::notFound;
}

Status readPoint(Job& job, KV7_RECTYPE id, const KV7_PNTCOORD& last, KV7_ITERATORSTATE& state,
                 KV7_SEQUENCE sequence, std::uint32_t scanAllowance, StoredRecord& record) {
  (void)KV7_LoadKeyReservation(job, KV7_RECTYPE::Point);
  if (Status status = job.open(pointFile); status != Status::ok) {
    return status == Status::noFile ? Status::noMoreRecords : status;
  }
  IDX_FILE& file = job.file(pointFile);
  const std::uint16_t index = state.index != 0 ? state.index : job.currentIndex(id);
  IndexChange indexChange(job, id, index);
  PointReader reader(job, id, index, scanAllowance);
  Status status = Status::noMoreRecords;

  IDX_READBRACKET reading(file);
  if (index == mapIndex) {
    if (SpatialSearch* search = searchOf(job, state, pointsOnMap)) {
      status = reader.readFromMap(*search, sequence, record);
    }
    if (isDelivered(status)) {
      indexChange.keep();
    }
    return status;
  }

  KV7_PNTCOORD from = last;
  if (state.recordNumber != 0) {
    // A coordinate does not know its id, by which the index of ids is ordered, and an identity not
    // the time of its coordinate.
    if (id == (index == pointIdIndex ? KV7_RECTYPE::Coordinate : KV7_RECTYPE::PointInfo) &&
        index != IDX_RECORDS && !completePoint(job, state.recordNumber, from)) {
      return Status::noMoreRecords;
    }
    (void)KV7_RestoreIteration(job, KV7_RECTYPE::Point, &from, &state);
  } else if (sequence == KV7_SEQUENCE::Next) {  // nothing was delivered yet
    sequence = KV7_SEQUENCE::First;
  } else if (sequence == KV7_SEQUENCE::Previous) {
    sequence = KV7_SEQUENCE::Last;
  }
  const std::string fromId = index == pointIdIndex ? idOf(from.info.PointID) : std::string();
  if (sequence != KV7_SEQUENCE::Current) {
    status = reader.read(sequence, fromId, record);
  } else {
    if (state.recordNumber != 0) {
      file.currentRecord = state.recordNumber;
    } else if (file.currentRecord == IDX_NONE) {
      (void)IDX_Step(file, IDX_RECORDS, IDX_MOVE::first);
    }
    status = reader.readCurrent(record);
    const KV7_SEQUENCE direction = job.pointDirection;
    if (status == Status::notFound && id == KV7_RECTYPE::Coordinate && record.row &&
        !isFlagged(dataOf(record).info, hasCoordinate) && direction != KV7_SEQUENCE::Current) {
      status = reader.read(direction, fromId, record);
    }
    status = status == Status::notFound ? Status::noMoreRecords : status;
  }
  if (isDelivered(status)) {
    finish(job, index, sequence, record, state);
    indexChange.keep();
  }
  return status;
}

}  // namespace surveyjob::storage
