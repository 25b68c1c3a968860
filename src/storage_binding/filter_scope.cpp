/*
 * Puts other filters into a job of the storage library and keeps the former ones for the
 * destructor; coordinate systems have a job of their own.
 */
#include "storage_binding/filter_scope.h"

#include "storage_library/records/record_rules.h"

namespace ODM {

const LibraryFilters& noFilters() {
  // Not deleted on purpose of lifetime: it stays usable while static objects are destroyed.
  static const auto& none =
      *new LibraryFilters(std::make_shared<surveyjob::storage::RecordFilters>());
  return none;
}

FilterScope::FilterScope(KV7_RECTYPE type, short handle, const LibraryFilters& filters) {
  const bool isShared =
      surveyjob::storage::isCoordinateSystem(*surveyjob::storage::recordClass(type));
  surveyjob::storage::Job* job = nullptr;
  status_ = static_cast<short>(isShared ? KV7_SelectCoordSysDb(handle, job)
                                        : KV7_SelectDatabase(handle, job));
  // On failure job_ stays null, and the destructor restores nothing.
  if (status_ == KV7_OK) {
    former_ = std::exchange(surveyjob::storage::sharedFiltersOf(*job), filters);
    job_ = job;
  }
}

}  // namespace ODM
