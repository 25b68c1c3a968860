/*
 * Gathers what an exported call changes in a job's files, so that it is kept or undone as a whole.
 * runOnJob selects the job, puts a Call around the body and passes the body's result to end. For
 * each file to be changed, change begins a bracket in the calls around first and then in this one.
 * An inner end hands its work outwards; the outermost commits, directly or through the job's file
 * for joint changes. After a failure takeBack reverses the brackets and then runs the registered
 * undos, newest first.
 */
#include "storage_library/jobs/call.h"

#include <algorithm>
#include <new>
#include <random>
#include <utility>

#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/library.h"

namespace surveyjob::storage {

namespace {

std::uint32_t depth = 0;
// Goes up when depth leaves 0, so an exported call made inside another one shares its number.
std::uint32_t calls = 0;

/// Numbers the exported calls.
class Exported {
public:
  Exported() { calls += depth++ == 0 ? 1 : 0; }
  ~Exported() { --depth; }
  Exported(const Exported&) = delete;
  Exported& operator=(const Exported&) = delete;
};

/// For a new file of joint changes; 0 where the control file can't be written.
std::uint32_t markCommits(const Job& job) {
  std::random_device random;
  // The lowest bit is set so that a mark is never 0, which means failure: 6 becomes 7.
  const std::uint32_t mark = static_cast<std::uint32_t>(random()) | 1;
  return writeCommitMark(job.controlFile(), mark) ? mark : 0;
}

template <class List>
void shorten(List& list, std::size_t size) {
  list.erase(list.begin() + static_cast<std::ptrdiff_t>(size), list.end());
}

}  // namespace

Call::Call(Job& job)
    : job_(job),
      outer_(job.call_),
      lastModificationTime_(job.project.lastModificationTime),
      before_(job.actions_.sizes()) {
  job.call_ = this;
}

Call::~Call() {
  if (!isEnded_) {
    takeBack();
  }
}

std::uint32_t Call::current() {
  return depth == 0 ? 0 : calls;
}

bool Call::hasChanged(int number) const {
  return std::ranges::any_of(changes_,
                             [&](const auto& change) { return change->number == number; });
}

bool Call::holds(int number) const {
  return hasChanged(number) || (outer_ && outer_->holds(number));
}

// The outermost call has its bracket first, so each takes back no more than its own.
Status Call::change(int number) {
  if (hasChanged(number)) {
    return Status::ok;
  }
  // The outermost call opens a read-only file for writing. If this call's own bracket fails
  // afterwards, those of the outer calls stay.
  if (outer_) {
    if (const Status status = outer_->change(number); status != Status::ok) {
      return status;
    }
  } else if (job_.file(number).readOnly()) {
    if (const Status status = job_.openForWriting(number); status != Status::ok) {
      return status;
    }
  }
  // Room is made before the bracket begins, so that push_back can't run out of memory with one
  // already open.
  changes_.reserve(changes_.size() + 1);
  std::unique_ptr<Change> change(new Change{number, IDX_BRACKET(job_.files_[number])});
  const Status status = writeStatus(change->bracket.status());
  if (status == Status::ok) {
    changes_.push_back(std::move(change));
    job_.usage_[number].changed = true;
  }
  return status;
}

// ---- The end

Status Call::end(Status result) {
  if (isEnded_) {
    return Status::noDatabase;
  }
  bool mayFail = false;
  if (result == Status::ok) {
    // Stays false when the body itself failed: what is forgiven is a failure to keep, and just for
    // files whose changes may be lost.
    mayFail = !outer_ && !hasDescriptor_ && std::ranges::all_of(changes_, [](const auto& change) {
      return mayBeLost(change->number);
    });
    try {
      if (outer_) {
        handToOuter();
      } else {
        result = commit();
      }
    } catch (const std::bad_alloc&) {
      result = Status::noMemory;
    } catch (const ReadFailure&) {
      result = Status::invalidData;
    }
  }
  if (result != Status::ok) {
    if (mayFail) {  // and no later read tries again
      result = Status::ok;
      shorten(job_.actions_.onFailure, before_.onFailure);
    }
    takeBack();
    return result;
  }
  isEnded_ = true;
  // An inner call leaves its undos in the list, since an outer one may still fail. The later work
  // runs with no call set on the job.
  job_.call_ = outer_;
  if (!outer_) {
    shorten(job_.actions_.onFailure, before_.onFailure);
    job_.doWhatIsLater();
  }
  return result;
}

// The outer call already has a bracket for each of these files, through change. The descriptor
// flag has no such counterpart and must be passed on.
void Call::handToOuter() {
  for (const std::unique_ptr<Change>& change : changes_) {
    (void)change->bracket.keep();  // an inner one only ends
  }
  outer_->hasDescriptor_ |= hasDescriptor_;
}

Status Call::commit() {
  if (!job_.actions_.beforeEnd.empty()) {
    const Exported exported;  // a frame ends outside of any
    // Emptying the list first lets an action register another without altering the one being
    // walked. Files the actions change are counted below.
    for (const auto& action : std::exchange(job_.actions_.beforeEnd, {})) {
      if (const Status status = action(); status != Status::ok) {
        return status;
      }
    }
  }
  if (changes_.empty() && !hasDescriptor_) {
    return Status::ok;
  }
  if (job_.handle == 0) {  // one file, which other processes change, too
    return writeStatus(changes_[0]->bracket.keep());
  }
  const bool canWait =
      mayWait_ && !hasDescriptor_ &&
      std::ranges::all_of(changes_, [](const auto& change) { return change->bracket.canWait(); });
  if (!canWait) {
    if (const Status status = job_.flushGeometry(); status != Status::ok) {
      return status;
    }
  }
  const auto waitsElsewhere = [&] {
    return std::ranges::any_of(job_.files_, [&](const IDX_FILE& file) {
      return IDX_HasWaiting(file) && !hasChanged(static_cast<int>(&file - job_.files_.data()));
    });
  };
  // Once a job has a file for joint changes, all go there: going from one way to the other costs.
  if (!job_.commits_ && changes_.size() + (hasDescriptor_ ? 1 : 0) < 2 &&
      (canWait || !waitsElsewhere())) {
    // The count is 1 here: the descriptor alone or one file alone. One file together with the
    // descriptor makes 2 and goes to commitTogether.
    return hasDescriptor_ ? KV7_WriteControlFile(job_.controlFile(), job_.project)
                          : writeStatus(changes_[0]->bracket.keep());
  }
  return commitTogether(canWait);
}

Status Call::commitTogether(bool canWait) {
  if (!canWait) {
    // What waits of earlier changes goes along, or half of one could reach the disk.
    for (int number = 0; number < fileCount; ++number) {
      if (IDX_HasWaiting(job_.files_[number])) {
        if (const Status status = change(number); status != Status::ok) {
          return status;
        }
      }
    }
  }
  if (!job_.commits_) {
    // The object stays with the job after this call is gone, so its callback captures the job and
    // not this.
    job_.commits_ = std::make_unique<IDX_COMMITFILE>(job_.path(commitFile),
                                                     [&job = job_] { return markCommits(job); });
  }
  if (!canWait) {
    const platform::FileError error = patiently([&] { return job_.commits_->open(); });
    if (error == platform::FileError::accessDenied ||
        error == platform::FileError::readOnlyMedium) {
      job_.commits_ = nullptr;  // a change of one file needs none
      return Status::controlFileDenied;
    }
  }
  std::vector<IDX_BRACKET*> brackets;
  for (const std::unique_ptr<Change>& change : changes_) {
    brackets.push_back(&change->bracket);
  }
  if (!hasDescriptor_) {
    return writeStatus(job_.commits_->keep(brackets, canWait));
  }
  // controlFileBytes leaves the mark 0, so the one in the present control file is copied in.
  std::vector<std::byte> bytes = controlFileBytes(job_.project);
  if (!keepCommitMark(job_.controlFile(), bytes)) {
    return Status::cannotWriteFile;
  }
  const IDX_COMMITFILE::Whole descriptor = {".XCF", bytes};
  const Status status = writeStatus(job_.commits_->keep(brackets, false, &descriptor));
  // The joint change is kept by now. A failure from here on must not reach end, which would answer
  // it by taking back.
  try {
    if (status == Status::ok &&
        KV7_WriteControlFile(job_.controlFile(), job_.project) == Status::ok) {
      job_.commits_->tellWritten(descriptor);
    }
  } catch (const std::bad_alloc&) {  // it is written when the job is closed
  }
  return status;
}

void Call::takeBack() noexcept {
  isEnded_ = true;
  for (auto change = changes_.rbegin(); change != changes_.rend(); ++change) {
    (*change)->bracket.takeBack();
  }
  job_.call_ = outer_;
  shorten(job_.actions_.beforeEnd, before_.beforeEnd);
  shorten(job_.actions_.afterwards, before_.afterwards);
  // What an undo asks for in turn comes behind them, and is the outer call's.
  auto& undos = job_.actions_.onFailure;
  const std::size_t end = undos.size();
  // With 2 earlier actions and 5 in all, indexes 4, 3 and 2 run. Each is moved out first, as it
  // may register more and make the vector reallocate.
  for (std::size_t i = end; i > before_.onFailure; --i) {
    const std::function<void()> undo = std::move(undos[i - 1]);
    try {
      Call call(job_);
      undo();
      (void)call.end(Status::ok);
    } catch (...) {  // nothing more can be done; what is derived is marked for its next use
    }
  }
  // In that example entries 2 to 4 go, and an undo added at 5 moves down to 2.
  undos.erase(undos.begin() + static_cast<std::ptrdiff_t>(before_.onFailure),
              undos.begin() + static_cast<std::ptrdiff_t>(end));
  job_.project.lastModificationTime = lastModificationTime_;
}

short runOnJob(Status (*select)(short, Job*&), short handle, JobBody run, void* body) noexcept {
  try {
    Job* job = nullptr;
    const Status status = select(handle, job);
    if (status != Status::ok) {
      return static_cast<short>(status);
    }
    // Destruction runs backwards: when the body throws, the Call takes its changes back while the
    // exported call still has its number, and then the exception becomes a code.
    const Exported exported;
    Call call(*job);
    return static_cast<short>(call.end(run(body, *job)));
  } catch (const std::bad_alloc&) {
    return KV7_NO_MEMORY;
  } catch (...) {
    return KV7_INVALID_DATA;
  }
}

}  // namespace surveyjob::storage
