// The entries of an index that a walk over points looks at. The point filter, or a search for one
// id or key, leaves out what cannot count: no record is read for that.
#pragma once

#include <optional>
#include <string>

#include "storage_library/points/key_limits.h"
#include "storage_library/records/record_functions.h"

namespace surveyjob::storage {

class PointEntries {
public:
  /// For points that are read as `id`.
  PointEntries(Job& job, KV7_RECTYPE id, int index);

  /// Only points of this id count, along any index.
  void stayOn(std::string pointId);
  /// Only entries with the key of the present one count, or with a given one.
  void stayOnKey();
  void stayOnKey(const IDX_KEY& key) { onlyKey_ = key; }
  /// What only the record tells, along another index than that of ids.
  bool leavesOut(const char* pointId) const { return staysOnId_ && onlyId_ != pointId; }

  /// Goes to the first or last entry that can count, or on from the place where the file stands.
  bool go(KV7_SEQUENCE sequence);
  bool step(KV7_SEQUENCE direction);
  /// Whether the current entry, and all behind it, cannot count.
  bool isOutside(KV7_SEQUENCE sequence) const;
  /// Passes over entries of the wrong datum kinds and coordinate classes, which the keys of the
  /// index of ids tell. With a list of datums a point counts once, where it has shown all of them.
  bool goToKind(KV7_SEQUENCE direction);

  // ---- Along the index of ids, from point to point, whatever records they have

  /// The id under which the file stands.
  std::string currentId() const;
  bool find(const std::string& start, IDX_COMPARE compare);
  bool goFrom(const std::string& pointId, KV7_SEQUENCE sequence);
  bool stepOver(const std::string& pointId, KV7_SEQUENCE direction);

private:
  bool findEnd(KV7_SEQUENCE sequence);
  bool goToOnlyId(KV7_SEQUENCE sequence);

  IDX_FILE& file_;
  const int index_;
  const KV7_PNTFILTER* filter_ = nullptr;  // while it is on
  std::optional<KeyLimits> limits_;
  std::string onlyId_;  // the only one that is read along the index of ids
  bool staysOnId_ = false;
  std::optional<IDX_KEY> onlyKey_;
};

}  // namespace surveyjob::storage
