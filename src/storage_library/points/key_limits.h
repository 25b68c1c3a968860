// Where along an index a point filter can accept anything: a walk begins and ends there.
//
//   index of ids    listed ids, ranges of them, and a pattern up to its first wildcard
//   index of times  ranges of times
#pragma once

#include <surveyjob/storage.h>

#include <limits>
#include <string>

#include "record_engine/record_file.h"

namespace surveyjob::storage {

class KeyLimits {
public:
  /// For points that are read as `id`, which decides what conditions count.
  KeyLimits(const KV7_PNTFILTER& filter, KV7_RECTYPE id, int index);

  /// Puts the file on the first or the last entry within the limits.
  bool findEnd(IDX_FILE& file, bool forward) const;
  /// Whether neither the current entry nor any behind it, in this direction, is within them.
  bool isBehind(IDX_FILE& file, bool forward) const;

private:
  void limitIds(const KV7_PNTFILTER& filter);
  void limitTimes(const KV7_PNTFILTER& filter);

  int index_;
  /// Keys of ids from one text to before the other; an empty one is no limit.
  std::string firstId_, behindIds_;
  static constexpr double infinity = std::numeric_limits<double>::infinity();
  double firstTime_ = -infinity;
  double lastTime_ = infinity;
};

}  // namespace surveyjob::storage
