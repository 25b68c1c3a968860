#include "object_layer/core/extent.h"

#include <utility>

#include "object_layer/core/database.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"

namespace ODM {

OpeningC::OpeningC(DatabaseRegistryHandleC database)
    : database_(database), number_(database.getOpenings()) {}

void OpeningC::check() const {
  if (database_.isNull()) {
    return;
  }
  if (!database_.isOpen() || database_.getOpenings() != number_) {
    raise(ERR_Database_Closed);
  }
}

void IteratorImplForEmptySetC::advance() {
  raise(ERR_No_Data);
}
void IteratorImplForEmptySetC::stepBack() {
  raise(ERR_No_Data);
}
void IteratorImplForEmptySetC::getElement(d_Ref_AnyC&) const {
  raise(ERR_No_Data);
}

d_Iterator_Ref_BaseC::d_Iterator_Ref_BaseC(const d_Iterator_Ref_BaseC& other)
    : API::ImplObjectC(other) {
  d_Iterator_Ref_BaseC::operator=(other);
}

d_Iterator_Ref_BaseC& d_Iterator_Ref_BaseC::operator=(const d_Iterator_Ref_BaseC& other) {
  if (this == &other) {
    return *this;
  }
  checkCopySource(other);
  setIteratorImpl(other.iterator_->clone(), other.opening_);
  return *this;
}

void d_Iterator_Ref_BaseC::setIteratorImpl(IteratorImplI* iterator, OpeningC opening) {
  iterator_.reset(iterator);
  opening_ = std::move(opening);
}

void d_Iterator_Ref_BaseC::checkCopySource(const d_Iterator_Ref_BaseC& source) {
  if (!source.iterator_) {
    raise(ERR_Null_Pointer);
  }
  source.opening_.check();
}

void d_Iterator_Ref_BaseC::checkImpl() const {
  if (!iterator_) {
    raise(ERR_Invalid_Iterator);
  }
  opening_.check();
}

void d_Iterator_Ref_BaseC::checkNotExhausted() const {
  if (!not_done()) {
    raise(ERR_Iterator_Exhausted);
  }
}

void d_Iterator_Ref_BaseC::reset(bool fromEnd) {
  const TurnC turn;
  checkImpl();
  iterator_->reset(fromEnd);
}

bool d_Iterator_Ref_BaseC::not_done() const {
  checkImpl();
  return iterator_->notDone();
}

void d_Iterator_Ref_BaseC::advance() {
  const TurnC turn;
  checkNotExhausted();
  iterator_->advance();
}

void d_Iterator_Ref_BaseC::stepBack() {
  const TurnC turn;
  checkNotExhausted();
  iterator_->stepBack();
}

void d_Iterator_Ref_BaseC::currentElement(d_Ref_AnyC& reference) const {
  checkNotExhausted();
  iterator_->getElement(reference);
}

bool d_Iterator_Ref_BaseC::takeNext(d_Ref_AnyC& reference) {
  checkImpl();
  if (!iterator_->notDone()) {
    return false;
  }
  iterator_->getElement(reference);
  const TurnC turn;
  opening_.check();  // somebody may have closed the database meanwhile
  iterator_->advance();
  return true;
}

d_Extent_BaseC::d_Extent_BaseC(d_DatabaseC* database, DomainClassIDEnumT classId)
    : classId_(classId) {
  if (!database) {
    raise(ERR_Null_Pointer);
  }
  const TurnC turn;
  StorageI* storage = database->getStorage();
  if (!storage) {
    raise(ERR_Not_Connected);
  }
  opening_ = OpeningC(database->getRegistryHandle());
  extent_.reset(mapperOf(*storage, classId)->createExtentImpl());
  if (!extent_) {
    raise(ERR_Invalid_Extent);
  }
}

d_Extent_BaseC::d_Extent_BaseC(const d_Extent_BaseC& other)
    : API::ImplObjectC(other),
      opening_(other.opening_),
      classId_(other.classId_),
      extent_(other.storageExtent().clone()) {}

d_Extent_BaseC& d_Extent_BaseC::operator=(const d_Extent_BaseC& other) {
  if (this == &other) {
    return *this;
  }
  extent_.reset(other.storageExtent().clone());
  opening_ = other.opening_;
  return *this;
}

ExtentImplI& d_Extent_BaseC::storageExtent() const {
  if (!extent_) {
    raise(ERR_Null_Pointer);
  }
  opening_.check();
  return *extent_;
}

std::uint32_t d_Extent_BaseC::cardinality() const {
  const TurnC turn;
  return storageExtent().cardinality();
}

bool d_Extent_BaseC::is_empty() const {
  const TurnC turn;
  return storageExtent().isEmpty();
}

void d_Extent_BaseC::setupAny(const AnySortCriterionC* criterion,
                              d_Iterator_Ref_BaseC& iterator) const {
  const TurnC turn;
  IteratorImplI* result = nullptr;
  storageExtent().setupIterator(criterion, result);
  iterator.setIteratorImpl(result, opening_);
}

void d_Extent_BaseC::selectAny(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                               d_Iterator_Ref_BaseC& iterator, DbAbortTesterI* tester) const {
  const TurnC turn;
  IteratorImplI* result = nullptr;
  storageExtent().select(filter, criterion, result, tester);
  iterator.setIteratorImpl(result, opening_);
}

d_Ref_AnyC d_Extent_BaseC::selectAnyElement(const AnyFilterC* filter,
                                            const AnySortCriterionC* criterion,
                                            DbAbortTesterI* tester) const {
  const TurnC turn;
  return storageExtent().selectElement(filter, criterion, tester);
}

bool d_Extent_BaseC::existsAnyElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                                      DbAbortTesterI* tester) const {
  const TurnC turn;
  return storageExtent().existsElement(filter, criterion, tester);
}

std::uint32_t d_Extent_BaseC::countAny(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                                       DbAbortTesterI* tester) const {
  const TurnC turn;
  return storageExtent().count(filter, criterion, tester);
}

bool d_Extent_BaseC::findAny(d_Iterator_Ref_BaseC& iterator, const d_ObjectC& key,
                             const AnySortCriterionC* first, CompareTypeEnumT comparison,
                             const AnySortCriterionC* second) const {
  const TurnC turn;
  if (!first) {
    raise(ERR_Null_Pointer);
  }
  iterator.checkImpl();
  ExtentImplI& extent = storageExtent();
  std::unique_ptr<IteratorImplI> moved(iterator.getIteratorImpl()->clone());
  if (!extent.find(moved.get(), &key, first, comparison)) {
    return false;
  }

  const bool refine = second && (second->getSortCriterion() != first->getSortCriterion() ||
                                 second->getSortOrder() != first->getSortOrder());
  if (refine) {
    d_Ref_AnyC element;
    moved->getElement(element);
    // What the transaction has deleted is not found. If it has changed the object, what is stored
    // of it counts.
    if (!element.resolve() || !extent.find(moved.get(), nullptr, second, CT_Same_Object)) {
      return false;
    }
  }
  iterator.setIteratorImpl(moved.release(), opening_);
  return true;
}

d_ObjectC::ObjectIdC d_Extent_BaseC::idFor(std::uint32_t uniqueId) const {
  return {opening_.getDatabase(), classId_, uniqueId};
}

d_DatabaseC* ResultSet_BaseC::getOwnerDatabase() const {
  if (!owner_ || !owner_->getObjectId().isStored()) {
    return nullptr;
  }
  d_DatabaseC* const database = owner_->getObjectId().getDatabase().getDatabase();
  if (!database) {
    raise(ERR_Database_Closed);
  }
  return database;
}

}  // namespace ODM
