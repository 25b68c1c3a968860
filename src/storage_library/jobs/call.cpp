#include "storage_library/jobs/call.h"

#include <algorithm>
#include <new>
#include <utility>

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

Call::Call(Job& job)
    : job_(job), outer_(job.call_), lastModificationTime_(job.project.lastModificationTime) {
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

void Call::keepLast(int number) {
  std::stable_partition(changes_.begin(), changes_.end(),
                        [&](const auto& change) { return change->number != number; });
}

void Call::onFailure(int after, std::function<void()> undo) {
  undos_.push_back({after, std::move(undo)});
}

bool Call::isKept(int number) const {
  return number == always || std::any_of(changes_.begin(), changes_.end(), [&](const auto& change) {
           return change->number == number && change->isKept;
         });
}

Status Call::end(Status result) {
  if (result != Status::ok) {
    takeBack();
    return result;
  }
  for (const std::unique_ptr<Change>& change : changes_) {
    const Status status = bracketStatus(change->bracket->keep());
    if (status != Status::ok) {
      takeBack();
      return status;
    }
    change->isKept = true;
  }
  if (outer_) {  // which may still fail
    for (Undo& undo : undos_) {
      if (!outer_->hasChanged(undo.after)) {
        undo.after = always;  // it has reached the disk already
      }
      outer_->undos_.push_back(std::move(undo));
    }
  }
  isEnded_ = true;
  job_.call_ = outer_;
  return result;
}

void Call::takeBack() noexcept {
  isEnded_ = true;
  for (auto change = changes_.rbegin(); change != changes_.rend(); ++change) {
    if (!(*change)->isKept) {
      (*change)->bracket->takeBack();
    }
  }
  job_.call_ = outer_;
  for (auto undo = undos_.rbegin(); undo != undos_.rend(); ++undo) {
    if (!isKept(undo->after)) {
      continue;
    }
    try {
      Call call(job_);
      undo->action();
      (void)call.end(Status::ok);
    } catch (...) {  // nothing more can be done; what is derived is marked for its next use
    }
  }
  job_.project.lastModificationTime = lastModificationTime_;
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
