// What one exported call has changed in a job, and how it is kept or taken back.
//
// Whoever wants several exported calls on one job to be one operation holds a `Call` of his own
// around them, a frame:
//
//   Job* job = nullptr;
//   if (KV7_SelectDatabase(handle, job) == Status::ok) {
//     Call frame(*job);
//     short status = KV7_Add(handle, code);                         // and as many as there are
//     status = status == KV7_OK ? KV7_Add(handle, point) : status;
//     const Status kept = frame.end(static_cast<Status>(status));   // or taken back
//   }
//
// A call that fails inside takes back its own changes and no others; the frame goes on. Until the
// frame ends nothing of it reaches the disk, and the job's files can't be closed. Frames of one job
// end in the reverse order of their beginning.
#pragma once

#include <memory>
#include <vector>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// Calls may be nested: the outer one then decides about everything.
class Call {
public:
  explicit Call(Job& job);
  /// Takes everything back if end was not called.
  ~Call();
  Call(const Call&) = delete;
  Call& operator=(const Call&) = delete;

  /// Keeps the changes after ok, takes them back after anything else. Answers the first failure;
  /// noDatabase when the job was closed meanwhile, with the end of the library.
  Status end(Status result);

  Status change(int number);
  /// The job's descriptor is to reach the control file with the other changes.
  void changeDescriptor() { hasDescriptor_ = true; }
  /// Whether this call, or one around it, has begun to change a file.
  bool holds(int number) const;

  /// The exported call under way in this process; 0 outside of one.
  static std::uint32_t current();

private:
  friend class Job;
  struct Change {
    int number;
    IDX_BRACKET bracket;
  };

  void handToOuter();
  Status commit();
  Status commitTogether(bool canWait);
  void takeBack() noexcept;
  bool hasChanged(int number) const;

  Job& job_;
  Call* outer_;
  double lastModificationTime_;
  std::vector<std::unique_ptr<Change>> changes_;
  const Job::Actions::Sizes before_;  // the actions behind are this call's
  bool hasDescriptor_ = false;
  bool mayWait_ = true;  // at security level low
  bool isEnded_ = false;
};

}  // namespace surveyjob::storage
