/*
 * Delivers the next point that counts, along an index or from a search on the map. Each read moves
 * the file, fetches the record that it stands on, and lets accept apply the search's id and the
 * filter, until one passes, the entries end or the scan allowance is used up. Where only main
 * coordinates are wanted, the index of ids is walked point by point through readMain, while other
 * indexes keep their order and acceptMain refuses the records that are not main. Those choices are
 * remembered with the job's filters, beyond the life of one reader.
 */
#include "storage_library/points/point_reader.h"

#include "storage_library/points/point_filter.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"

namespace surveyjob::storage {

namespace {

bool wantsMain(Job& job, KV7_RECTYPE id) {
  const auto& [filter, isOn] = filtersOf(job).points;
  return isOn != 0 && filter.mainOnly != 0 && id != KV7_RECTYPE::PointInfo;
}

/// Callers may change their arrays between two calls. Codes change without the points.
bool hasArrays(const KV7_PNTFILTER& filter) {
  return filter.pointNumbers || filter.pointIds || filter.idRanges || filter.codeGroups ||
         filter.codeDescriptors || filter.timeRanges;
}

}  // namespace

PointReader::PointReader(Job& job, KV7_RECTYPE id, int index, std::uint32_t scanAllowance)
    : job_(job),
      file_(job.file(pointFile)),
      id_(id),
      index_(index),
      wantsMain_(wantsMain(job, id)),
      counter_(scanAllowance),
      entries_(job, id, index) {
  // The remembered choices are checked against the file's change mark, which cannot show that a
  // caller's array has changed. With such arrays each reader starts without them.
  if (wantsMain_ && hasArrays(filtersOf(job).points.filter)) {
    filtersOf(job).mains = {};
  }
}

Status PointReader::readCurrent(StoredRecord& record) {
  if (const Status status = fetch(record); status != Status::ok) {
    return status == Status::noMemory ? status : Status::noMoreRecords;
  }
  if (wantsMain_ && index_ == pointIdIndex) {
    // Along the ids any record of a point stands for the point. Its id is handed over as a
    // separate string, because KV7_GetMainWorker clears the record before it searches.
    return fetchMain(idOf(dataOf(record).info.PointID), record);
  }
  if (!hasPart(record) && id_ != KV7_RECTYPE::Point) {
    return Status::notFound;
  }
  return accept(record);
}

Status PointReader::read(KV7_SEQUENCE sequence, const std::string& from, StoredRecord& record) {
  if (wantsMain_ && index_ == pointIdIndex) {
    return readMain(sequence, from, record);
  }
  const KV7_SEQUENCE direction = onwards(sequence);
  for (bool isThere = entries_.go(sequence); isThere; isThere = entries_.step(direction)) {
    if (entries_.isOutside(sequence) || !entries_.goToKind(direction)) {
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
    // The record still holds the last one looked at, so the caller can see how far the search came
    // and go on from there.
    if (counter_.isUsedUp()) {
      return Status::scanAllowanceUsed;
    }
  }
  return Status::noMoreRecords;
}

Status PointReader::readFromMap(SpatialSearch& search, KV7_SEQUENCE sequence,
                                StoredRecord& record) {
  if (sequence == KV7_SEQUENCE::First) {
    search.beginAgain();
  }
  GMP::QuadTreeObjectC object;
  bool isUsedUp = false;
  Status status = Status::ok;
  while ((status = search.next(job_, object)) == Status::ok) {
    // fetch reads the record that the file holds as current, so the number found on the map has to
    // be set first.
    file_.currentRecord = object.GetObjectID();
    // One that cannot be read must not hide those behind it.
    status = fetch(record);
    const bool isRead = status == Status::ok;
    if (isRead) {
      status = isInAreas(search.areas, dataOf(record).coord) ? accept(record) : Status::notFound;
    }
    if (status == Status::ok || status == Status::noMemory) {
      return status;
    }
    // The allowance may run out on a record that cannot be read. That is kept in mind until the
    // next readable one, so that the caller gets a record to go on from.
    isUsedUp |= counter_.isUsedUp();
    if (isUsedUp && isRead) {
      return Status::scanAllowanceUsed;
    }
    // The present place is a single object; the search does not move on to others for it.
    if (sequence == KV7_SEQUENCE::Current) {
      return Status::noMoreRecords;
    }
  }
  return status;
}

Status PointReader::fetch(StoredRecord& record) {
  return KV7_FetchRecord(job_, pointClass(), true, record);
}

bool PointReader::hasPart(StoredRecord& record) const {
  const std::uint16_t needed = id_ == KV7_RECTYPE::PointInfo    ? hasIdentity
                               : id_ == KV7_RECTYPE::Coordinate ? hasCoordinate
                                                                : hasIdentity | hasCoordinate;
  return isFlagged(dataOf(record).info, needed);
}

// notFound: it does not count.
Status PointReader::accept(StoredRecord& record) {
  if (entries_.leavesOut(dataOf(record).info.PointID)) {
    return Status::notFound;
  }
  if (!wantsMain_) {
    return passesPointFilter(job_, id_, dataOf(record)) ? Status::ok : Status::notFound;
  }
  return acceptMain(record);
}

// A point is delivered where its main coordinate stands. One that was measured all day has
// thousands of others, mixed with those of all other points: the choice is made once.
Status PointReader::acceptMain(StoredRecord& record) {
  constexpr std::size_t mostKnown = 10'000;
  ChosenMains& mains = filtersOf(job_).mains;
  const std::uint64_t mark = IDX_GetChangeMark(file_);
  const bool isOnMap = index_ == mapIndex;
  // A choice holds only for an unchanged file and for the same kind of walk, since the filter
  // leaves out its areas on the map. At 10,000 points the memory is emptied and begins anew.
  if (mains.changeMark != mark || mains.isOnMap != isOnMap || mains.numbers.size() >= mostKnown) {
    mains = {.changeMark = mark, .isOnMap = isOnMap};
  }
  const std::string pointId = idOf(dataOf(record).info.PointID);
  // If records 7, 9 and 12 belong to a point whose main one is 9, reading 7 notes 9, and 12 is
  // then refused without another choice. Record 9 itself goes on below, because it has to be
  // fetched as the main one.
  if (const auto known = mains.numbers.find(pointId);
      known != mains.numbers.end() && known->second != record.number) {
    return Status::notFound;
  }
  StoredRecord main;
  const Status status = KV7_GetMainWorker(job_, pointId.c_str(), main);
  if (index_ == IDX_RECORDS) {  // reading has moved it
    (void)IDX_SetPosition(file_, IDX_RECORDS, "", record.number);
  }
  // The choice has read other records of the point. The place is restored before any return, or
  // the walk would go on from the wrong record.
  file_.currentRecord = record.number;
  if (status == Status::noMemory) {
    return status;
  }
  if (status != Status::ok || main.number != record.number) {
    // 0 notes that the point has no main coordinate, so its other records are refused at once.
    // Lack of memory has returned above and is not noted as an answer.
    mains.numbers[pointId] = status == Status::ok ? main.number : 0;
    return Status::notFound;
  }
  // The chosen copy replaces the fetched one because it may carry the mark that several measured
  // coordinates were found.
  record = std::move(main);
  return Status::ok;
}

// ---- Main coordinates in the order of the points

Status PointReader::fetchMain(const std::string& pointId, StoredRecord& record) {
  const Status status = KV7_GetMainWorker(job_, pointId.c_str(), record);
  // Other failures count as a point without a main coordinate, so that one damaged point does not
  // end the walk over the rest.
  return status == Status::ok || status == Status::noMemory ? status : Status::notFound;
}

Status PointReader::readMain(KV7_SEQUENCE sequence, const std::string& from, StoredRecord& record) {
  const KV7_SEQUENCE direction = onwards(sequence);
  bool isThere = entries_.goFrom(from, sequence);
  while (isThere && !entries_.isOutside(sequence)) {
    const std::string pointId = entries_.currentId();
    // An intact key has a line feed right behind the id. Without it the borders built from the id
    // would not fit this entry, so the walk moves on by a single one.
    if (IDX_CurrentKey(file_, pointIdIndex).bytes[pointId.size()] != '\n') {  // damaged
      isThere = entries_.step(direction);
      continue;
    }
    const Status status = fetchMain(pointId, record);
    if (status != Status::notFound) {
      return status;
    }
    if (counter_.isUsedUp()) {  // the point's first record shows how far the search came
      return entries_.find(pointId + '\n', IDX_COMPARE::greaterOrEqual) &&
                     fetch(record) == Status::ok
                 ? Status::scanAllowanceUsed
                 : Status::noMoreRecords;
    }
    // fetchMain has moved the file, so the next point is searched for by the id and not by a step
    // from the present place.
    isThere = entries_.stepOver(pointId, direction);
  }
  return Status::noMoreRecords;
}

}  // namespace surveyjob::storage
