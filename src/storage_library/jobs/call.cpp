#include "storage_library/jobs/call.h"

#include <algorithm>
#include <iterator>
#include <new>
#include <utility>

#include "geometry/access.h"

namespace surveyjob::storage {

namespace {

std::uint32_t depth = 0;
std::uint32_t calls = 0;

Status bracketStatus(engine::Status status) {
  switch (status) {
    case engine::Status::ok:
      return Status::ok;
    case engine::Status::writeFailed:
      return Status::diskFull;
    case engine::Status::outOfMemory:
      return Status::noMemory;
    default:
      return static_cast<Status>(status);
  }
}

}  // namespace

Call::Call(Job& job, bool)
    : job_(job),
      outer_(job.call_),
      lastModificationTime_(job.project.lastModificationTime),
      coordinateCount_(job.coordinateCount) {
  if (depth++ == 0) {
    ++calls;
  }
  job.call_ = this;
}

Call::~Call() {
  if (!isEnded_) {
    takeBack();
  }
  --depth;
}

std::uint32_t Call::current() {
  return depth == 0 ? 0 : calls;
}

bool Call::hasChanged(int number) const {
  return std::any_of(changes_.begin(), changes_.end(),
                     [&](const auto& change) { return change->number == number; });
}

Status Call::change(int number) {
  if (hasChanged(number)) {
    return Status::ok;
  }
  if (outer_) {
    if (const Status status = outer_->change(number); status != Status::ok) {
      return status;
    }
  }
  auto change = std::make_unique<Change>();
  change->number = number;
  change->bracket.emplace(job_.files_[number]);
  const Status status = bracketStatus(change->bracket->status());
  if (status != Status::ok) {
    return status;
  }
  changes_.push_back(std::move(change));
  job_.usage_[number].changed = true;
  return Status::ok;
}

void Call::afterwards(std::function<void()> action) {
  later_.push_back(std::move(action));
}

void Call::onFailure(std::function<void()> undo) {
  undos_.push_back(std::move(undo));
}

Status Call::end(Status result) {
  if (result != Status::ok) {
    takeBack();
    return result;
  }
  if (outer_) {  // nothing may fail any more once the changes are the outer call's
    const auto makeRoom = [](auto& list, std::size_t more) {
      if (list.capacity() - list.size() < more) {
        list.reserve(2 * list.size() + more);
      }
    };
    makeRoom(outer_->undos_, undos_.size());
    makeRoom(outer_->later_, later_.size());
  }
  // Once a job has such a file, everything goes there: changing from one way to the other costs.
  if (!outer_ && job_.handle != 0 && (job_.commits_ ? !changes_.empty() : changes_.size() > 1)) {
    if (!job_.commits_) {
      job_.commits_ = std::make_unique<IDX_COMMITFILE>(job_.path(fileCount));
    }
    if (hasChanged(featureFile) && job_.securityLevel != KV7_SECLEVEL::Low &&
        job_.state(geometryFile) == FileState::open &&
        geometry::Access::flush(*job_.geometry()) < 0) {
      takeBack();
      return Status::diskFull;
    }
    while (job_.commits_->open() == platform::FileError::tooManyOpen &&
           KV7_FreeOneFileHandle() == Status::ok) {
    }
    std::vector<IDX_BRACKET*> brackets;
    for (const std::unique_ptr<Change>& change : changes_) {
      brackets.push_back(&*change->bracket);
    }
    if (const Status status = bracketStatus(job_.commits_->keep(brackets)); status != Status::ok) {
      takeBack();
      return status;
    }
  }
  for (const std::unique_ptr<Change>& change : changes_) {
    const Status status = bracketStatus(change->bracket->keep());
    if (status != Status::ok) {
      takeBack();
      return status;
    }
  }
  if (outer_) {  // which may still fail
    std::move(undos_.begin(), undos_.end(), std::back_inserter(outer_->undos_));
  }
  isEnded_ = true;
  job_.call_ = outer_;
  for (auto& action : later_) {
    if (outer_) {
      outer_->later_.push_back(std::move(action));
    } else {
      action();
    }
  }
  return result;
}

void Call::takeBack() noexcept {
  isEnded_ = true;
  for (auto change = changes_.rbegin(); change != changes_.rend(); ++change) {
    (*change)->bracket->takeBack();
  }
  job_.call_ = outer_;
  for (auto undo = undos_.rbegin(); undo != undos_.rend(); ++undo) {
    try {
      Call call(job_);
      (*undo)();
      (void)call.end(Status::ok);
    } catch (...) {  // nothing more can be done; what is derived is marked for its next use
    }
  }
  job_.project.lastModificationTime = lastModificationTime_;
  job_.coordinateCount = coordinateCount_;
  if (hasChanged(pointFile) && job_.isInDoubt(pointFile)) {
    job_.coordinateCount.reset();
  }
}

short runOnJob(Status (*select)(short, Job*&), short handle, JobBody run, void* body) noexcept {
  try {
    Job* job = nullptr;
    const Status status = select(handle, job);
    if (status != Status::ok) {
      return static_cast<short>(status);
    }
    Call call(*job);
    return static_cast<short>(call.end(run(body, *job)));
  } catch (const std::bad_alloc&) {
    return KV7_NO_MEMORY;
  } catch (...) {
    return KV7_INVALID_DATA;
  }
}

}  // namespace surveyjob::storage
