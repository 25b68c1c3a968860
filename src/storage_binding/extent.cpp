/*
 * Answers questions about the stored objects of a class by walking its records or by asking the
 * library for their number. The reading operations take the storage mutex, enlist the database in
 * the current transaction through enlisted(), and then mostly build a cursor with
 * createIterator(), which already stands on its first element. find() instead moves a cursor that
 * the caller has. The mutex is taken again by nested calls, as when count() calls cardinality(),
 * so it has to allow that.
 */
#include "storage_binding/extent.h"

#include "object_layer/core/locks.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"
#include "storage_binding/errors.h"
#include "storage_binding/storage.h"

namespace ODM {

namespace {

// Without a criterion the walk is ascending; any sort order other than SO_Ascending counts as
// descending.
bool isDescending(const AnySortCriterionC* criterion) {
  return criterion && criterion->getSortOrder() != SO_Ascending;
}

// 0 stands for no criterion and is looked up in the class's orders like the other kinds.
std::uint32_t sortKind(const AnySortCriterionC* criterion) {
  return criterion ? criterion->getSortCriterion() : 0;
}

// Callers of some operations learn of an error by its number alone.
template <class Action>
auto withPlainErrors(Action&& action) {
  // A new error is raised from the kind alone, so the context that throwStorageError() put into
  // the first one is dropped.
  try {
    return action();
  } catch (const DbErrorC& error) {
    raise(static_cast<int>(error.GetKind()));
  }
}

}  // namespace

KV7StorageC& KV7ExtentImplC::enlisted() const {
  // The opening is checked before the storage is fetched, so an extent that outlived its database
  // raises an error here. Some callers ignore the result and call this for the enlisting and the
  // check.
  d_TransactionC::currentActive().enlistDatabase(opening_.getDatabase());
  opening_.check();
  return KV7StorageC::of(opening_.getDatabase());
}

std::uint32_t KV7ExtentImplC::cardinality() {
  const ObjectLayerLock lock(getStorageMutex());
  const short handle = enlisted().getDbHandle();
  std::uint32_t count = 0;
  // A class may bring its own way of counting; for the others the library knows the number of
  // records of the type.
  const short status = stored_->count ? stored_->count(handle, count)
                                      : KV7_GetNumRec(handle, stored_->record.type, count);
  if (status == KV7_NO_FILE) {  // nothing of the class has ever been stored
    return 0;
  }
  checkStatus(status, ": Call to KV7_GetNumRec() failed!", ERR_Runtime_Error);
  return count;
}

// A class that counts its records reads all of them for that.
bool KV7ExtentImplC::isEmpty() {
  return stored_->count ? !existsElement(nullptr, nullptr, nullptr) : cardinality() == 0;
}

std::unique_ptr<KV7IteratorImplC> KV7ExtentImplC::createIterator(const AnyFilterC* filter,
                                                                 const AnySortCriterionC* criterion,
                                                                 DbAbortTesterI* tester) const {
  // The selection is shared with the record iterator, which goes on using it after this function
  // has returned.
  const auto selection =
      std::make_shared<const SelectionC>(*stored_, opening_.getDatabase(), filter);
  const KeyOrderT& order = selection->order(sortKind(criterion));
  // This asks for the class's own order for the criterion, while the walk uses the one that the
  // selection gives. A spatial order needs a filter that permits it, and it can't be walked
  // backwards.
  if (stored_->order(sortKind(criterion)).key == KV7_KEYTYPE::Spatial) {
    if (!filter || !filter->allowsSpatialSort()) {
      raise(ERR_Wrong_Index);
    }
    if (isDescending(criterion)) {
      raise(ERR_Not_Implemented);
    }
  }
  auto iterator = std::make_unique<KV7IteratorImplC>(*stored_, opening_.getDatabase(),
                                                     KV7RecordIteratorC(*stored_, selection, order),
                                                     isDescending(criterion), tester);
  // Reads the first accepted record, or the last for a descending walk, so notDone() and
  // getElement() can be used at once. Read errors come out here.
  iterator->reset(false);
  return iterator;
}

void KV7ExtentImplC::setupIterator(const AnySortCriterionC* criterion, IteratorImplI*& iterator) {
  select(nullptr, criterion, iterator, nullptr);
}

void KV7ExtentImplC::select(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                            IteratorImplI*& iterator, DbAbortTesterI* tester) {
  const ObjectLayerLock lock(getStorageMutex());
  (void)enlisted();
  // The caller owns the iterator from here on. When creating it throws, the caller's pointer is
  // unchanged.
  iterator = createIterator(filter, criterion, tester).release();
}

d_Ref_AnyC KV7ExtentImplC::selectElement(const AnyFilterC* filter,
                                         const AnySortCriterionC* criterion,
                                         DbAbortTesterI* tester) {
  const ObjectLayerLock lock(getStorageMutex());
  (void)enlisted();
  return withPlainErrors([&] {
    d_Ref_AnyC element;
    // getElement() leaves the reference alone when nothing was found, so the caller gets a null
    // one.
    createIterator(filter, criterion, tester)->getElement(element);
    return element;
  });
}

bool KV7ExtentImplC::existsElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                                   DbAbortTesterI* tester) {
  const ObjectLayerLock lock(getStorageMutex());
  (void)enlisted();
  return createIterator(filter, criterion, tester)->notDone();
}

bool KV7ExtentImplC::find(IteratorImplI* iterator, const d_ObjectC* key,
                          const AnySortCriterionC* criterion, CompareTypeEnumT comparison) {
  const ObjectLayerLock lock(getStorageMutex());
  (void)enlisted();
  auto* const cursor = dynamic_cast<KV7IteratorImplC*>(iterator);
  if (!cursor) {  // through the children of an object that is not stored
    return false;
  }
  const KeyOrderT& order = stored_->order(sortKind(criterion));
  if (order.key == KV7_KEYTYPE::Spatial) {
    raise(ERR_Wrong_Index);
  }
  if (!key) {
    // Without a key the cursor's present record serves as one, which changes the order while
    // starting from the same element.
    return cursor->find(cursor->record(), order, isDescending(criterion), comparison);
  }
  // The key object is written into a record of its own, as if it were to be stored. writeKey()
  // comes after write() because it adjusts the same data to the kind of comparison.
  const auto record = std::make_shared<RecordC>(stored_->record);
  record->setNumber(key->getObjectId().getUniqueId());
  stored_->write(*key, record->data());
  if (stored_->writeKey) {
    stored_->writeKey(*key, record->data(), comparison);
  }
  return cursor->find(record, order, isDescending(criterion), comparison);
}

std::uint32_t KV7ExtentImplC::count(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                                    DbAbortTesterI* tester) {
  const ObjectLayerLock lock(getStorageMutex());
  (void)enlisted();
  return withPlainErrors([&] {
    // The order doesn't change the number, so the criterion is ignored here. With a tester the
    // records are walked even without a filter, so that it can be asked. If it ends the walk, the
    // count reached by then is returned.
    if (!filter && !tester) {
      return cardinality();
    }
    std::uint32_t count = 0;
    for (const auto iterator = createIterator(filter, criterion, tester); iterator->notDone();
         iterator->advance()) {
      ++count;
    }
    return count;
  });
}

}  // namespace ODM
