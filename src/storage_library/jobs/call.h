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
  /// One that gathers makes whatever the calls inside it do to a file one operation.
  explicit Call(Job& job, bool gathers = false);
  /// Takes everything back if end was not called.
  ~Call();
  Call(const Call&) = delete;
  Call& operator=(const Call&) = delete;

  /// Keeps the changes after ok, takes them back after anything else. Answers the first failure.
  Status end(Status result);

  Status change(int number);
  void onFailure(std::function<void()> undo);
  /// What is done when the outermost call has succeeded.
  void afterwards(std::function<void()> action);

  /// The outermost call under way in this process; 0 outside of one.
  static std::uint32_t current();

private:
  struct Change {
    int number;
    std::optional<IDX_BRACKET> bracket;
  };

  void takeBack() noexcept;
  bool hasChanged(int number) const;

  Job& job_;
  Call* outer_;
  double lastModificationTime_;
  std::optional<std::uint32_t> coordinateCount_;
  std::vector<std::unique_ptr<Change>> changes_;
  std::vector<std::function<void()>> undos_;
  std::vector<std::function<void()>> later_;
  bool isEnded_ = false;
};

}  // namespace surveyjob::storage
