// A job of the storage library keeps one filter for each class of records, which a program may have
// set through storage.h, and the order in which the next reading goes if nobody names one. While
// objects are looked for, others take their place.
#pragma once

#include <memory>

#include "storage_binding/record.h"
#include "storage_library/records/filters.h"

namespace ODM {

using LibraryFilters = std::shared_ptr<surveyjob::storage::RecordFilters>;

/// All off.
const LibraryFilters& noFilters();

/// Puts filters into the job that the records of a class belong to, as long as it lives.
class FilterScope {
public:
  FilterScope(KV7_RECTYPE type, short handle, const LibraryFilters& filters);
  ~FilterScope() {
    if (job_) {
      surveyjob::storage::sharedFiltersOf(*job_) = std::move(former_);
    }
  }
  FilterScope(const FilterScope&) = delete;
  FilterScope& operator=(const FilterScope&) = delete;

  /// KV7_OK, or why there is no such job.
  short status() const { return status_; }
  surveyjob::storage::Job& job() const { return *job_; }

private:
  surveyjob::storage::Job* job_ = nullptr;
  short status_;
  LibraryFilters former_;
};

}  // namespace ODM
