// Reading points in order: along an index, along a search on the map, or from one main coordinate
// to the next. Each record is judged by the point filter.
#pragma once

#include <string>

#include "storage_library/points/point_entries.h"
#include "storage_library/records/spatial_searches.h"
#include "storage_library/records/stored_record.h"

namespace surveyjob::storage {

class PointReader {
public:
  PointReader(Job& job, KV7_RECTYPE id, int index, std::uint32_t scanAllowance);

  /// Where along the index it looks.
  PointEntries& entries() { return entries_; }

  /// Judges the record on which the file stands.
  Status readCurrent(StoredRecord& record);
  /// Goes to the first or last record, or to the neighbour of the place where the file stands, and
  /// from there to the next one that counts. `from`: the id of the point delivered last.
  Status read(KV7_SEQUENCE sequence, const std::string& from, StoredRecord& record);
  /// The next one of a search on the map.
  Status readFromMap(SpatialSearch& search, KV7_SEQUENCE sequence, StoredRecord& record);

private:
  Status fetch(StoredRecord& record);
  bool hasPart(StoredRecord& record) const;
  Status accept(StoredRecord& record);
  Status acceptMain(StoredRecord& record);
  Status fetchMain(const std::string& pointId, StoredRecord& record);
  Status readMain(KV7_SEQUENCE sequence, const std::string& from, StoredRecord& record);

  Job& job_;
  IDX_FILE& file_;
  const KV7_RECTYPE id_;
  const int index_;
  const bool wantsMain_;
  ScanCounter counter_;
  PointEntries entries_;
};

}  // namespace surveyjob::storage
