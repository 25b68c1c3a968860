// Steps from record to record of one class, in one order, through a selection. It knows nothing of
// objects; iterator.h makes the object layer's iterators of it.
//
// Copies go on from the same place and share what they have read.
#pragma once

#include "object_layer/core/storage.h"
#include "storage_binding/selection.h"

namespace ODM {

class KV7RecordIteratorC {
public:
  KV7RecordIteratorC(const StoredClassT& stored, std::shared_ptr<const SelectionC> selection,
                     const KeyOrderT& order);

  /// Reads on: KV7_OK, KV7_NO_MORE_RECORDS, or KV7_SCAN_ALLOWANCE_USED with a record that is not
  /// selected; then the caller reads on. Whatever else comes, the iterator stays where it was.
  /// 20011: there is nothing that a next or previous record could follow.
  short read(short handle, KV7_SEQUENCE sequence);

  /// Where a search begins. From there the caller reads: first so, then onwards.
  struct StartT {
    KV7_SEQUENCE first = KV7_SEQUENCE::Current;
    KV7_SEQUENCE onwards = KV7_SEQUENCE::Next;
  };
  /// KV7_NOT_FOUND: no record of the class compares so. 20014: the same object as one without number.
  short beginSearch(short handle, RecordPtr key, const KeyOrderT& order,
                    CompareTypeEnumT comparison, StartT& start);
  /// The walk goes on in the order of the search, no longer only among what it asked for.
  void endSearch() { wanted_ = nullptr; }

  /// Null when it stands on none.
  const RecordPtr& record() const { return record_; }
  const SelectionC& selection() const { return *selection_; }

private:
  short readWithin(short handle, RecordC& record, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence);
  std::uint16_t indexOf(const KeyOrderT& order) const;

  const StoredClassT* stored_;
  std::shared_ptr<const SelectionC> selection_;
  const KeyOrderT* order_;
  KV7_ITERATORSTATE state_;
  RecordPtr record_;  // or what a search stands for
  RecordPtr wanted_;  // while a search for records with one key is under way
  bool leavesBorder_ = false;
};

}  // namespace ODM
