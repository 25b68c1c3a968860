// What one exported call has changed in a job, and how it is kept or taken back.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// Calls may be nested: the outer one then decides about everything.
class Call {
public:
  static constexpr int always = -1;

  explicit Call(Job& job);
  /// Takes everything back if end was not called.
  ~Call();
  Call(const Call&) = delete;
  Call& operator=(const Call&) = delete;

  /// Keeps the changes after ok, takes them back after anything else. Answers the first failure.
  Status end(Status result);

  Status change(int number);
  void keepLast(int number);
  void onFailure(int after, std::function<void()> undo);

  /// The outermost call under way in this process; 0 outside of one.
  static std::uint32_t current();

private:
  struct Undo {
    int after;
    std::function<void()> action;
  };
  struct Change {
    int number;
    std::optional<IDX_BRACKET> bracket;
    bool isKept = false;
  };

  void takeBack() noexcept;
  bool hasChanged(int number) const;
  bool isKept(int number) const;

  Job& job_;
  Call* outer_;
  double lastModificationTime_;
  std::vector<std::unique_ptr<Change>> changes_;
  std::vector<Undo> undos_;
  bool isEnded_ = false;
};

}  // namespace surveyjob::storage
