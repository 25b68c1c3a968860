// Finding points, and going on from the one that was delivered last.
#include <algorithm>
#include <string>

#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_reader.h"
#include "storage_library/points/point_record.h"
#include "storage_library/records/filters.h"
#include "storage_library/records/iteration.h"
#include "storage_library/records/search_keys.h"
#include "storage_library/records/spatial_searches.h"
#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint32_t pointsOnMap = 1;  // the type of object

GMP::EnvelopeC envelopeOf(const KV7_RECTANGLE& area) {
  GMP::EnvelopeC envelope;
  envelope.SetXYCoords(area.first.X, area.first.Y, area.second.X, area.second.Y);
  return envelope;
}

/// The index along which all classes of points are read.
void setIndex(Job& job, std::uint16_t index) {
  using enum KV7_RECTYPE;
  ForEachClass<std::uint16_t>& indexes = filtersOf(job).index;
  indexes[PointInfo] = indexes[Coordinate] = indexes[Point] = index;
}

/// Reads along an index, which stays the current one only when a record is delivered.
class IndexChange {
public:
  IndexChange(Job& job, KV7_RECTYPE id, std::uint16_t index)
      : job_(job), before_(currentIndex(job, id)) {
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

/// Puts the file on the first entry that qualifies, or on the record with the number.
bool findEntry(Job& job, KV7_RECTYPE id, const SearchKey& key, const KV7_PNTCOORD& wanted,
               KV7_COMPTYPE comparison) {
  IDX_FILE& file = job.file(pointFile);
  if (key.index == IDX_RECORDS) {
    const std::uint32_t number =
        id == KV7_RECTYPE::Coordinate ? wanted.coord.PntNum : wanted.info.APntNum;
    if (number == 0) {
      (void)IDX_SetPosition(file, IDX_RECORDS, "", 0);
      return false;
    }
    const KV7_ITERATORSTATE at = {.recordNumber = number, .index = key.index, .search = 0};
    return KV7_RestoreIteration(job, KV7_RECTYPE::Point, &wanted, &at) == Status::ok;
  }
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
  std::string from = pointId;  // the id behind which the search goes on
  if (findEntry(job, id, key, wanted, comparison)) {
    if (key.index == pointIdIndex) {
      from = reader.entries().currentId();
      if (isEqual) {
        reader.entries().stayOn(pointId);
      }
    }
    const Status status = reader.readCurrent(record);
    if (isDelivered(status) || status == Status::noMemory || (isEqual && isNumber)) {
      return status;
    }
  } else if (isEqual || !isNumber) {  // only the numbers go on behind a gap
    return Status::notFound;
  }
  if (isEqual && key.index != pointIdIndex) {
    if (staysOnKey) {
      reader.entries().stayOnKey();
    } else if (pointId.empty()) {
      return Status::notFound;
    } else {
      reader.entries().stayOn(pointId);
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
  const auto& last = readingOf(job).last[KV7_RECTYPE::Point].structure.as<KV7_PNTCOORD>();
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

void finish(Job& job, KV7_SEQUENCE sequence, const StoredRecord& record, KV7_ITERATORSTATE& state) {
  Reading& reading = readingOf(job);
  const std::uint16_t index = currentIndex(job, KV7_RECTYPE::Point);
  rememberDelivery(job, pointClass(), index, record, sequence, state);
  state = {.recordNumber = record.number, .index = index, .search = 0};
  reading.pointDirection = sequence == KV7_SEQUENCE::Current ? sequence : onwards(sequence);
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
    finish(job, KV7_SEQUENCE::Current, record, state);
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
  const std::uint16_t index = state.index != 0 ? state.index : currentIndex(job, id);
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

  const IDX_KEY* border = nullptr;
  if (!findBorderKey(job, pointClass(), index, filtersOf(job).border, border)) {
    return status;
  }
  if (border) {
    reader.entries().stayOnKey(*border);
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
    const KV7_SEQUENCE direction = readingOf(job).pointDirection;
    if (status == Status::notFound && id == KV7_RECTYPE::Coordinate && record.row &&
        !isFlagged(dataOf(record).info, hasCoordinate) && direction != KV7_SEQUENCE::Current) {
      status = reader.read(direction, fromId, record);
    }
    status = status == Status::notFound ? Status::noMoreRecords : status;
  }
  if (isDelivered(status)) {
    finish(job, sequence, record, state);
    indexChange.keep();
  }
  return status;
}

}  // namespace surveyjob::storage
