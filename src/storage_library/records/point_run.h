// The records of one point id: that of the point itself and those of its coordinates.
//
//   PointRun run(job, "P17");
//   while (run.next()) {
//     ... the point file, which is open, stands on the record run.number() ...
//   }
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

/// The records with exactly this point id, in the order of their keys. Nothing else may move the
/// index of ids meanwhile.
class PointRun {
public:
  PointRun(Job& job, const char* pointId);
  /// Only those that have a coordinate of this class.
  PointRun(Job& job, const char* pointId, std::uint8_t coordinateClass);

  /// False at the end. What can't be read is no end: a damaged index ends the call.
  bool next();
  std::uint32_t number() const { return file_.currentRecord; }
  /// The record on which the run stands.
  Status fetch(bool withParts, StoredRecord& record);

private:
  Job& job_;
  IDX_FILE& file_;
  std::string start_;  // of the keys
  bool isFirst_ = true;
};

/// Whether a point has a coordinate that counts, in its own record or in another one.
bool hasCoordinates(Job& job, std::uint32_t point,
                    const std::function<bool(const KV7_COORD& coord)>& counts);

}  // namespace surveyjob::storage
