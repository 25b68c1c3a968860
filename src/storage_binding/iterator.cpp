/*
 * Moves a cursor over the records of a class and skips those that the selection doesn't accept.
 * reset(), advance() and stepBack() translate their direction into a sequence of the library and
 * go through move(); find() starts from a key instead. Both end in readOn(), the loop that reads,
 * tests and pauses. It sets isValid_ and current_, from which notDone() and getElement() answer.
 */
#include "storage_binding/iterator.h"

#include "object_layer/core/locks.h"
#include "object_layer/core/transaction.h"
#include "storage_binding/errors.h"
#include "storage_binding/storage.h"
#include "storage_library/records/reading.h"

namespace ODM {

namespace {

constexpr std::uint32_t recordsBetweenPauses = 10;  // of those that are tested here

}  // namespace

KV7IteratorImplC::KV7IteratorImplC(const StoredClassT& stored,
                                   const DatabaseRegistryHandleC& database,
                                   KV7RecordIteratorC records, bool isDescending,
                                   DbAbortTesterI* tester)
    : stored_(&stored),
      opening_(database),
      records_(std::move(records)),
      isDescending_(isDescending),
      tester_(tester) {}

KV7StorageC& KV7IteratorImplC::storage() const {
  opening_.check();
  return KV7StorageC::of(opening_.getDatabase());
}

void KV7IteratorImplC::reset(bool fromEnd) {
  // In a descending walk the ends change places: reset(false) goes to the last record and
  // reset(true) to the first.
  move(fromEnd != isDescending_ ? KV7_SEQUENCE::Last : KV7_SEQUENCE::First);
}

void KV7IteratorImplC::advance() {
  move(isDescending_ ? KV7_SEQUENCE::Previous : KV7_SEQUENCE::Next);
}

void KV7IteratorImplC::stepBack() {
  move(isDescending_ ? KV7_SEQUENCE::Next : KV7_SEQUENCE::Previous);
}

void KV7IteratorImplC::getElement(d_Ref_AnyC& reference) const {
  // Without a valid element the reference keeps what it had.
  if (isValid_) {
    reference.setObjectId({opening_.getDatabase(), stored_->id, current_});
  }
}

void KV7IteratorImplC::move(KV7_SEQUENCE sequence) {
  ObjectLayerLock lock(getStorageMutex());
  d_TransactionC::currentActive().enlistDatabase(opening_.getDatabase());
  const short status = readOn(lock, sequence, surveyjob::storage::onwards(sequence));
  // The end of the records and an abort are no errors; the caller sees them through notDone().
  if (status != KV7_OK && status != KV7_NO_MORE_RECORDS && status != KV7_ABORTED) {
    raiseReadError(status, "moveIterator(SequenceEnumT)");
  }
}

bool KV7IteratorImplC::find(const RecordPtr& key, const KeyOrderT& order, bool isDescending,
                            CompareTypeEnumT comparison) {
  ObjectLayerLock lock(getStorageMutex());
  KV7RecordIteratorC::SearchT search;
  short status = records_.beginSearch(storage().getDbHandle(), key, order, comparison, search);
  if (status == KV7_OK) {
    // The search tells which step comes first and how to go on if the record found there isn't
    // accepted.
    status = readOn(lock, search.first, search.onwards);
  }
  records_.endSearch();
  if (status == KV7_OK && comparison == CT_Same_Object && current_ != key->number()) {
    status = KV7_NOT_FOUND;  // in the order of ids a filter may give the main position in its place
  }
  isValid_ = status == KV7_OK;
  // The new direction is taken over on success alone. A miss leaves the cursor without an element
  // and returns false; other failures raise an error.
  if (isValid_) {
    isDescending_ = isDescending;
  } else if (status != KV7_NOT_FOUND && status != KV7_NO_MORE_RECORDS && status != KV7_ABORTED) {
    raiseReadError(status, "FW_find()");
  }
  return isValid_;
}

short KV7IteratorImplC::readOn(ObjectLayerLock& lock, KV7_SEQUENCE sequence,
                               std::optional<KV7_SEQUENCE> onwards) {
  const bool tests = records_.selection().tests();
  // A turn reads one record, pauses if due, and returns when the record is accepted.
  for (std::uint32_t count = 1;; ++count) {
    KV7StorageC* storage = &this->storage();
    const short status = records_.read(storage->getDbHandle(), sequence);
    if (status != KV7_OK && status != KV7_SCAN_ALLOWANCE_USED) {
      // At the end there is no element any more; after another failure the former one stays valid.
      isValid_ = isValid_ && status != KV7_NO_MORE_RECORDS;
      return status;
    }
    // True in turns 9, 19, 29 and so on, and not at all when the selection has nothing to test
    // here.
    const bool isBatch = tests && count % recordsBetweenPauses == recordsBetweenPauses - 1;
    if (status == KV7_SCAN_ALLOWANCE_USED || isBatch) {
      if (!letOthersIn(lock)) {
        isValid_ = false;
        return KV7_ABORTED;
      }
      // While the mutexes were free the database may have been closed, so the storage is fetched
      // and checked again.
      storage = &this->storage();
    }
    if (status == KV7_OK) {
      // When its object can't be made, the walk goes on behind it.
      const RecordPtr& record = records_.record();
      current_ = record->number();
      isValid_ = true;
      if (records_.selection().accepts(*record)) {
        if (!isBatch) {  // else others may have written it since
          storage->cache(*stored_, record);
        }
        return KV7_OK;
      }
    }
    // Some searches have one candidate and no way onwards; if that isn't accepted, there is
    // nothing more.
    if (!onwards) {
      isValid_ = false;
      return KV7_NO_MORE_RECORDS;
    }
    // The first step, such as First or Last, is made once. Repeating it would read the same record
    // again.
    sequence = *onwards;
  }
}

bool KV7IteratorImplC::letOthersIn(ObjectLayerLock& lock) const {
  if (tester_ && tester_->IsAbortRequested()) {
    return false;
  }
  // Without dirty reading the locks are kept, so nobody can change the records in the middle of
  // the walk.
  if (d_TransactionC::currentActive().getAllowDirtyReadOnly()) {
    lock.yieldAndReacquire(getTransactionMutex());
  }
  return true;
}

void KV7IteratorImplC::raiseReadError(short status, const char* operation) const {
  // For a class named "X" the context starts with "KV7XIteratorImplC::FW_find()" and a line feed,
  // unless the class asks for plain errors.
  const std::string place = stored_->hasPlainReadErrors ? ""
                                                        : "KV7" + std::string(stored_->name) +
                                                              "IteratorImplC::" + operation + '\n';
  throwStorageError(status, place + "An attempt to acces database for reading data failed\n",
                    ERR_Logical_Error);
}

}  // namespace ODM
