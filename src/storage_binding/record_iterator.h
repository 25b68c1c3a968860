// Steps from record to record of one class, in one order, through a selection. It knows nothing of
// objects; iterator.h makes the object layer's iterators of it.
//
// Copies go on from the same place and share what they have read.
#pragma once

#include <optional>

#include "object_layer/core/storage.h"
#include "storage_binding/filter_scope.h"
#include "storage_binding/map_walk.h"
#include "storage_binding/selection.h"

namespace ODM {

class KV7RecordIteratorC {
public:
  KV7RecordIteratorC(const StoredClassT& stored, std::shared_ptr<const SelectionC> selection,
                     const KeyOrderT& order);

  /// Reads on: KV7_OK, KV7_NO_MORE_RECORDS, or KV7_SCAN_ALLOWANCE_USED at a record that is not
  /// asked for; then the caller reads on from it. After any other status the iterator is where it
  /// was. ERR_Iterator_Not_Started: nothing is there that a next or previous record could follow.
  short read(short handle, KV7_SEQUENCE sequence);

  /// How a search is read.
  struct SearchT {
    KV7_SEQUENCE first = KV7_SEQUENCE::Current;
    std::optional<KV7_SEQUENCE> onwards;  // none: only the first record qualifies
  };
  /// Goes to where a search begins, and from now on in its order. KV7_NOT_FOUND: no record compares
  /// so. ERR_Null_Reference: the same object as one without number.
  short beginSearch(short handle, const RecordPtr& key, const KeyOrderT& order,
                    CompareTypeEnumT comparison, SearchT& search);
  void endSearch();

  /// Null when it stands on none.
  const RecordPtr& record() const { return record_; }
  const SelectionC& selection() const { return *selection_; }

private:
  /// The two ways to begin a search: the record itself, or a place in an index.
  short searchNumber(short handle, const RecordPtr& key, const KeyOrderT& order,
                     CompareTypeEnumT comparison, SearchT& search);
  short searchKey(short handle, const RecordPtr& key, const KeyOrderT& order,
                  CompareTypeEnumT comparison, SearchT& search);
  void standOn(RecordPtr record, const KeyOrderT& order);

  short readFromIndex(surveyjob::storage::Job& job, short handle, KV7_SEQUENCE sequence);
  /// What is to be said of the present record, which was read with this status.
  short delivered(short status) const;
  short prepareFilters(short handle);
  void listFew(short handle, RecordPtr& only);
  using BorderPtr = std::shared_ptr<surveyjob::storage::Border>;
  BorderPtr borderOfSelection() const;
  std::uint16_t indexOf(const KeyOrderT& order) const;
  bool goesInCircles(surveyjob::storage::Job& job, KV7_SEQUENCE sequence);

  const StoredClassT* stored_;
  std::shared_ptr<const SelectionC> selection_;
  const KeyOrderT* order_;
  LibraryFilters filters_;  // those of the selection, from the first read on
  KV7_ITERATORSTATE state_;
  KV7_SEQUENCE sequence_ = KV7_SEQUENCE::First;  // the last one
  std::uint64_t steps_ = 0;                      // as often in a row
  MapWalkC mapWalk_;            // in the order of the map, or over a few records that are listed
  std::uint64_t listMark_ = 0;  // of the file when they were listed; 0: none are
  RecordPtr record_;
  RecordPtr wanted_;  // during a search for records with the key of this one
  BorderPtr border_;  // beyond it nothing can qualify; null: there is none
};

}  // namespace ODM
