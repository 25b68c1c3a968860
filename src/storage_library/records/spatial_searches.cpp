/*
 * Searches of the spatial index stay alive between calls of a program. A query is made from the
 * filter's areas, its iterator is kept in the job's memory under a number, and the caller's state
 * carries that number to find it again. Objects are then delivered one by one, without repeats
 * when the index changes meanwhile. A search ends when it is finalized, but since a program may
 * forget that, each new search also clears away old ones.
 */
#include "storage_library/records/spatial_searches.h"

#include <algorithm>
#include <cmath>

#include "geometry/access.h"
#include "storage_library/jobs/job.h"
#include "storage_library/records/filters.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

// Search numbers have 16 bits and 0 is not given out, so 65535 can run at once.
constexpr std::size_t mostRunning = 0xFFFF;

// A program that never ends its searches must run out of neither them nor memory. Each new search
// looks at a few others, so it takes no longer when there are many.
void lookAfterOthers(SpatialSearches& searches) {
  auto& running = searches.running;
  // Crowded means 32767 searches or more. Only then does one without a keeper go, once more than
  // 16383 others have begun since its last use. One with an expired keeper goes at any time.
  const bool isCrowded = running.size() >= mostRunning / 2;
  for (int i = 0; i < 2 && !running.empty(); ++i) {
    // lookedAt moves round the numbers in a circle: with 3, 8 and 20 running and 8 looked at last,
    // 20 and then 3 come next. It is stored before the erasure, so it need not name a running
    // search.
    auto next = running.upper_bound(searches.lookedAt);
    if (next == running.end()) {
      next = running.begin();
    }
    searches.lookedAt = next->first;
    const SpatialSearch& search = next->second;
    if (search.keeper ? search.keeper->expired()
                      : isCrowded && searches.begun - search.lastUse > mostRunning / 4) {
      running.erase(next);
    }
  }
  // Pauses the search that was numbered 100 before the latest one. The cast wraps round: for 50 it
  // gives 65486.
  const auto former = running.find(static_cast<std::uint16_t>(searches.last - 100));
  if (former != running.end()) {
    geometry::Access::pause(former->second.iterator);
  }
}

/// Whether a search around the areas meets objects outside of them: of several it knows only the
/// rectangle around them, and a corner that is not a number does not limit it.
bool meetsOthers(std::span<const KV7_FILTERRECTANGLE> slots) {
  const auto isLimited = [](const KV7_RECTANGLE& area) {
    return !std::isnan(area.first.X) && !std::isnan(area.first.Y) && !std::isnan(area.second.X) &&
           !std::isnan(area.second.Y);
  };
  // With no area set or with several the first test decides, so the second one dereferences only
  // when exactly one is set.
  return std::ranges::count_if(slots, isSet) != 1 ||
         !isLimited(std::ranges::find_if(slots, isSet)->rectangle);
}

}  // namespace

// The slots must not be empty, since the first one gives the tree when none is set. Set areas of
// another tree than the first set one add nothing to the envelope.
SpatialQuery queryAround(std::span<const KV7_FILTERRECTANGLE> slots,
                         GMP::EnvelopeC (*envelopeOf)(const KV7_RECTANGLE& area)) {
  const auto treeOf = [](const KV7_FILTERRECTANGLE& slot) {
    return KV7_CrsQuadTree(slot.rectangle.CSysK, slot.rectangle.DatmK);
  };
  const auto first = std::ranges::find_if(slots, isSet);
  SpatialQuery query;
  query.tree = treeOf(first != slots.end() ? *first : slots.front());
  for (const KV7_FILTERRECTANGLE& slot : slots) {
    if (isSet(slot) && treeOf(slot) == query.tree) {
      double x1, y1, x2, y2;
      envelopeOf(slot.rectangle).GetXYCoords(x1, y1, x2, y2);
      query.envelope.Extend(x1, y1);
      query.envelope.Extend(x2, y2);
    }
  }
  // Areas from 0 to 10 and from 20 to 30 give an envelope from 0 to 30, which also meets what lies
  // between them. The areas go along so that such objects can be told apart.
  if (meetsOthers(slots)) {
    std::ranges::copy(slots, query.areas.begin());
  }
  return query;
}

// What was met must be forgotten too, or objects would be skipped as repeats after a change of the
// index.
void SpatialSearch::beginAgain() {
  iterator.Reset();
  met_ = {};
}

Status SpatialSearch::next(Job& job, GMP::QuadTreeObjectC& object) {
  Status status = Status::ok;
  do {
    status = job.spatialIndex().next(tree, iterator, object);
  } while (status == Status::ok && isMetAgain(job, object.GetObjectID()));
  if (status == Status::noMoreRecords) {  // the program may never end the search
    met_ = {};
  }
  return status;
}

// While the index is unchanged, numbers are only noted, without a lookup. After a change they move
// into a set that is asked from then on: with 4 and 7 noted, 7 is skipped when met again and 9 is
// delivered.
bool SpatialSearch::isMetAgain(Job& job, std::uint32_t number) {
  if (changeMark == job.spatialIndex().changeMark()) {
    met_.untilChange.push_back(number);
    return false;
  }
  met_.all.insert(met_.untilChange.begin(), met_.untilChange.end());
  met_.untilChange.clear();
  return !met_.all.insert(number).second;
}

Status beginSearch(Job& job, const SpatialQuery& query, KV7_ITERATORSTATE& state) {
  auto& searches = job.memory<SpatialSearches>();
  ++searches.begun;
  lookAfterOthers(searches);
  if (searches.running.size() == mostRunning) {
    return Status::noMemory;
  }
  // This ends only because the check above guarantees a free number.
  do {
    ++searches.last;
  } while (searches.last == 0 || searches.running.count(searches.last) != 0);
  SpatialSearch& search = searches.running[searches.last];
  search.tree = query.tree;
  search.types = query.types;
  search.areas = query.areas;
  search.lastUse = searches.begun;
  const Status status =
      query.closestTo
          ? job.spatialIndex().closest(query.tree, query.types, query.envelope, *query.closestTo,
                                       search.iterator)
          : job.spatialIndex().query(query.tree, query.types, query.envelope, search.iterator);
  // A failed query leaves no entry behind, and the caller's state stays as it was.
  if (status != Status::ok) {
    searches.running.erase(searches.last);
    return status;
  }
  search.changeMark = job.spatialIndex().changeMark();
  state = {.recordNumber = 0, .index = mapIndex, .search = searches.last};
  return Status::ok;
}

// Types of 0 accept any search; otherwise they must equal those it was begun with. Each lookup
// renews lastUse, which counts begun searches, not time.
SpatialSearch* searchOf(Job& job, const KV7_ITERATORSTATE& state, std::uint32_t types) {
  auto& searches = job.memory<SpatialSearches>();
  const auto found = searches.running.find(state.search);
  if (found == searches.running.end() || (types != 0 && found->second.types != types)) {
    return nullptr;
  }
  found->second.lastUse = searches.begun;
  return &found->second;
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

short KV7_FinalizeIteration(short handle, KV7_RECTYPE recordClass, KV7_ITERATORSTATE& state) {
  return onJob(handle, [&](Job& job) {
    using enum KV7_RECTYPE;
    if (recordClass != Coordinate && recordClass != Feature && recordClass != Point) {
      return Status::outOfRange;
    }
    if (state.index != mapIndex) {
      return Status::invalidData;
    }
    // A search that is already gone is no error, so finalizing twice is ok.
    job.memory<SpatialSearches>().running.erase(state.search);
    return Status::ok;
  });
}
