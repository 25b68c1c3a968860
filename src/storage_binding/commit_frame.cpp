#include "storage_binding/commit_frame.h"

#include <map>

#include "storage_binding/errors.h"

namespace ODM {

std::shared_ptr<CommitFrameC> CommitFrameC::of(short handle) {
  using surveyjob::storage::Job;
  static auto& frames = *new std::map<const Job*, std::weak_ptr<CommitFrameC>>;
  Job* job = nullptr;
  checkStatus(static_cast<short>(KV7_SelectCoordSysDb(handle, job)), "KV7_SelectDatabase()",
              ERR_Database_Closed);
  std::erase_if(frames, [](const auto& each) { return each.second.expired(); });
  std::weak_ptr<CommitFrameC>& place = frames[job];
  std::shared_ptr<CommitFrameC> frame = place.lock();
  if (!frame || !frame->isOpen()) {
    frame = std::make_shared<CommitFrameC>(*job);
    place = frame;
  }
  return frame;
}

short CommitFrameC::keep() {
  if (!call_) {
    return isKept_ ? KV7_OK : KV7_ABORTED;
  }
  const short status = static_cast<short>(call_->end(surveyjob::storage::Status::ok));
  call_.reset();
  isKept_ = status == KV7_OK;
  return status;
}

}  // namespace ODM
