// Searches on the job's map that are under way. A search hands out its objects one by one, so it
// stays here between the calls until KV7_FinalizeIteration, or the end of the job. The iteration
// state holds its number.
#pragma once

#include <surveyjob/geometry.h>
#include <surveyjob/storage.h>

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

#include "storage_library/jobs/spatial_index.h"

namespace surveyjob::storage {

/// The slots of a filter for areas.
using FilterAreas = std::array<KV7_FILTERRECTANGLE, 3>;

struct SpatialSearch {
  int tree = noTree;
  std::uint32_t types = 0;  // of the objects
  GMP::QuadTreeIteratorC iterator;
  FilterAreas areas;  // see SpatialQuery
  /// Whoever lets go of the keeper needs the search no longer: later ones end it.
  std::optional<std::weak_ptr<const void>> keeper;
  std::uint32_t lastUse = 0;     // how many searches had begun by then
  std::uint64_t changeMark = 0;  // of the map when the search began

  void beginAgain();
  /// Each object once, also when it is moved to where the search has not been yet. noMoreRecords:
  /// that was all.
  Status next(Job& job, GMP::QuadTreeObjectC& object);

private:
  struct Met {
    std::vector<std::uint32_t> untilChange;  // of the map: a list costs less
    std::unordered_set<std::uint32_t> all;   // from then on
  };

  bool isMetAgain(Job& job, std::uint32_t number);

  Met met_;
};

/// Those that are under way.
struct SpatialSearches {
  std::map<std::uint16_t, SpatialSearch> running;  // by number, from 1
  std::uint16_t last = 0;
  std::uint16_t lookedAt = 0;  // the last one that was asked whether anybody needs it
  std::uint32_t begun = 0;
};

/// What a search on the map looks for.
struct SpatialQuery {
  int tree = noTree;
  std::uint32_t types = 0;
  GMP::EnvelopeC envelope;
  /// Where the envelope holds more than was asked for, the areas that objects must be in. The
  /// filter may be another one when they are read.
  FilterAreas areas;
  const GMP::Point3DC* closestTo = nullptr;  // sorts by the distance from it
};

/// The search of a filter's areas: in the tree of the first one, around all that belong to it.
/// Without any, the first slot still names a tree, all of which is searched. `envelopeOf` puts the
/// corners into the order of ordinates that the tree has.
SpatialQuery queryAround(std::span<const KV7_FILTERRECTANGLE> slots,
                         GMP::EnvelopeC (*envelopeOf)(const KV7_RECTANGLE& area));

/// Begins a search; the state names it. On a failure there is none.
Status beginSearch(Job& job, const SpatialQuery& query, KV7_ITERATORSTATE& state);
/// The search that a state names; null when there is none, or one for objects of other types than
/// these (0: any).
SpatialSearch* searchOf(Job& job, const KV7_ITERATORSTATE& state, std::uint32_t types);

}  // namespace surveyjob::storage
