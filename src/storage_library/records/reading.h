// Reading the records of a class one after the other, through its filter.
#pragma once

#include <surveyjob/storage.h>

#include <cstdint>

#include "storage_library/records/filters.h"

namespace surveyjob::storage {

/// How many records a filter may reject in one call.
class ScanCounter {
public:
  /// 100 for each unit, and one; 0: no limit.
  explicit ScanCounter(std::uint32_t allowance)
      : limit_(100ULL * allowance), isLimited_(allowance != 0) {}

  /// Counts a record that was looked at. True when it was the last one.
  bool isUsedUp() { return isLimited_ && count_++ == limit_; }

private:
  std::uint64_t limit_;
  std::uint64_t count_ = 0;
  bool isLimited_;
};

/// The direction in which a search or a read goes on behind a record that does not count.
constexpr KV7_SEQUENCE onwards(KV7_SEQUENCE sequence) {
  return sequence == KV7_SEQUENCE::Previous || sequence == KV7_SEQUENCE::Last
             ? KV7_SEQUENCE::Previous
             : KV7_SEQUENCE::Next;
}
constexpr KV7_SEQUENCE onwards(KV7_COMPTYPE comparison) {
  return comparison == KV7_COMPTYPE::Less || comparison == KV7_COMPTYPE::LessOrEqual
             ? KV7_SEQUENCE::Previous
             : KV7_SEQUENCE::Next;
}

/// Whether a search or a read with this status has a record for the caller.
constexpr bool isDelivered(Status status) {
  return status == Status::ok || status == Status::scanAllowanceUsed;
}

/// The key of a border in an index of the class's file; null without a border. False: no record can
/// have such a key.
bool findBorderKey(Job& job, const RecordClass& row, int index, Border* border,
                   const IDX_KEY*& key);
/// Goes to the first or the last entry with this key.
engine::Status goToBorder(IDX_FILE& file, int index, const IDX_KEY& key, KV7_SEQUENCE sequence);

/// Reads on along an index from where an iteration stands: `state`, and what it delivered last,
/// which may stand in `record`. Without a state the file's own place counts. scanAllowanceUsed
/// delivers the record that the filter rejected last; noMoreRecords. With a border it ends behind
/// the records that have this key.
Status readOn(Job& job, const RecordClass& row, int index, const void* last,
              const KV7_ITERATORSTATE* state, KV7_SEQUENCE sequence, std::uint32_t scanAllowance,
              StoredRecord& record, const IDX_KEY* border = nullptr);

}  // namespace surveyjob::storage

/// Steps on an index to the next record of the class, past those of others. notFound at the end,
/// with a border behind the records that have this key.
surveyjob::storage::Status KV7_StepByIndex(surveyjob::storage::Job& job,
                                           const surveyjob::storage::RecordClass& row, int index,
                                           KV7_SEQUENCE sequence, const IDX_KEY* border = nullptr);
