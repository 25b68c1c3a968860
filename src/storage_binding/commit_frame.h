// What commits write to one job until it is safe: all of it or nothing.
#pragma once

#include <memory>
#include <optional>

#include "storage_library/jobs/call.h"

namespace ODM {

/// Connections that share a job share its frame. Used under the mutex of the storages.
class CommitFrameC {
public:
  /// The present one if there is one.
  static std::shared_ptr<CommitFrameC> of(surveyjob::storage::Job& job);

  explicit CommitFrameC(surveyjob::storage::Job& job) : call_(std::in_place, job) {}

  /// Everything since the frame began reaches the disk. The status of the storage library; after a
  /// failure nothing of it has happened.
  short keep();
  void drop() { call_.reset(); }
  bool isOpen() const { return call_.has_value(); }
  bool isKept() const { return isKept_; }

private:
  std::optional<surveyjob::storage::Call> call_;
  bool isKept_ = false;
};

}  // namespace ODM
