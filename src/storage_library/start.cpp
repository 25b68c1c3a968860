// The library's start and its end.
#include <surveyjob/storage.h>

#include "record_engine/record_file.h"
#include "storage_library/features/feature_geometry.h"
#include "storage_library/features/locked_geometry.h"
#include "storage_library/jobs/library.h"
#include "storage_library/points/anchors.h"
#include "storage_library/points/point_record.h"

using namespace surveyjob::storage;
using surveyjob::platform::NamedMutex;

namespace {

// Empties the library state but leaves isInitialised, the open table and the two mutexes alone;
// AtExit takes those down afterwards. Jobs go from the back, and callbacks are taken back before a
// job is closed. The loop ends because each pass is expected to shorten the list, either through
// KV7_Close or through drop.
void forgetEverything(Library& state) noexcept {
  try {
    while (!state.jobs.empty()) {
      Job* job = state.jobs.back().get();
      job->takeBackCalls();
      // A job without a handle cannot go through KV7_Close, and one whose close fails would stay
      // at the back and be met again without end. Both are closed directly and dropped here,
      // whatever closeFiles reports.
      if (job->handle == 0 || KV7_Close(job->handle) != KV7_OK) {
        (void)job->closeFiles();
        state.drop(job);
      }
    }
  } catch (...) {  // out of memory: the system closes the rest
    state.jobs.clear();
  }
  state.lists.clear();
  state.currentProjects.clear();
  state.workDirectory = Library::defaultWorkDirectory;
}

// Closes what a program has left open when it ends. It is made last, so everything that it needs is
// still there.
struct AtExit {
  ~AtExit() {
    Library& state = library();
    forgetEverything(state);
    state.isInitialised = false;
    state.openTable.reset();
    state.creating.reset();
    state.opening.reset();
  }
};

}  // namespace

short KV7_Init(INIT_MODE mode) {
  if (mode != INIT_MODE::Normal) {
    return KV7_BAD_INIT_MODE;
  }
  Library& state = library();
  if (state.isInitialised) {
    return KV7_OK;
  }
  // Everything that can fail is built in locals first, so an exception or an invalid object leaves
  // the state as it was and a later call can try again.
  try {
    auto table = std::make_unique<OpenTable>();
    auto creating = std::make_unique<NamedMutex>("KV7_MUTEXObjCreatePrj");
    auto opening = std::make_unique<NamedMutex>("KV7_MUTEXObjOpenPrj");
    if (!table->isValid() || !creating->isValid() || !opening->isValid()) {
      return KV7_NO_MEMORY;
    }
    IDX_ResetCacheSettings();
    moveCorners = moveToPresentAnchors;
    spatialSources.points = givePoints;
    spatialSources.features = giveFeatures;
    state.openTable = std::move(table);
    state.creating = std::move(creating);
    state.opening = std::move(opening);
    state.isInitialised = true;
    // Made once, at the first start that succeeds. Static objects are destroyed in reverse order,
    // so those finished before this one outlive it.
    static AtExit atExit;
    return KV7_OK;
  } catch (...) {
    return KV7_NO_MEMORY;
  }
}

short KV7_UnregisterTask() {
  Library& state = library();
  if (!state.isInitialised) {
    return KV7_OK;
  }
  // The library stays initialised after this: the table and mutexes remain, and a later KV7_Init
  // returns at once.
  forgetEverything(state);
  FeatureDataC::m_spGC = nullptr;
  return KV7_OK;
}
