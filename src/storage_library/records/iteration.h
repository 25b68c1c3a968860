// Where an iteration over records stands between two calls.
#pragma once

#include "storage_library/records/filters.h"

namespace surveyjob::storage {

/// How far reading in sequence has come, for each class.
struct Reading {
  struct Delivery {
    std::uint16_t index = 0;                       // 0: none
    const KV7_ITERATORSTATE* iteration = nullptr;  // tells it from others; it may be gone
    std::uint64_t changeMark = 0;
    RecordBuffer structure;  // up to its first part
  };

  /// What it delivered last. An iteration that goes on from there finds the index still standing
  /// there.
  ForEachClass<Delivery> last;
  KV7_SEQUENCE pointDirection = KV7_SEQUENCE::Current;  // in which points were read last
};
inline Reading& readingOf(Job& job) {
  return job.memory<Reading>();
}

/// The index on which reading a class in sequence steps.
inline std::uint16_t& currentIndex(Job& job, KV7_RECTYPE id) {
  return filtersOf(job).index[id];
}
/// Sets it for the classes that share it, too.
void setCurrentIndex(Job& job, const RecordClass& row, std::uint16_t index);

/// Lets an iteration that goes on from this record find its place at once. ReadFailure when it
/// would go in circles, since the index is damaged. `from`: where the iteration stood before.
void rememberDelivery(Job& job, const RecordClass& row, std::uint16_t index,
                      const StoredRecord& record, KV7_SEQUENCE sequence,
                      const KV7_ITERATORSTATE& from);

}  // namespace surveyjob::storage

/// Puts the class's file back on the record that an iteration delivered last. `structure` is that
/// record (of points always a KV7_PNTCOORD): its keys tell where it stood. invalidData: it is gone,
/// or has another key now; the file then stands in its gap, and a step delivers the neighbour.
surveyjob::storage::Status KV7_RestoreIteration(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                                const void* structure,
                                                const KV7_ITERATORSTATE* state);
