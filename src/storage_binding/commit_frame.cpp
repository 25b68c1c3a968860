/*
 * Lets commits to one job share a single open call: of() hands out the present frame or begins
 * another, and keep() ends the call and remembers whether that succeeded.
 */
#include "storage_binding/commit_frame.h"

namespace ODM {

std::shared_ptr<CommitFrameC> CommitFrameC::of(surveyjob::storage::Job& job) {
  struct PresentT {
    std::weak_ptr<CommitFrameC> frame;
  };
  // The job holds only a weak reference, so a frame lives as long as its users do.
  std::weak_ptr<CommitFrameC>& place = job.memory<PresentT>().frame;
  std::shared_ptr<CommitFrameC> frame = place.lock();
  if (!frame || !frame->isOpen()) {
    frame = std::make_shared<CommitFrameC>(job);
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
