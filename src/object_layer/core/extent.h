// All stored objects of a class in one database, queries on them, and the iterators that walk
// through the results.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <memory>

#include "object_layer/core/filter.h"
#include "object_layer/core/handles.h"
#include "object_layer/core/storage.h"

namespace ODM {

class d_DatabaseC;

/// The time from the opening of a database to its end. Extents and iterators read through the open
/// files, so they are not used any longer.
class OpeningC {
public:
  OpeningC() = default;  // no database: never ends
  explicit OpeningC(DatabaseRegistryHandleC database);

  void check() const;  // ERR_Database_Closed after the end
  const DatabaseRegistryHandleC& getDatabase() const { return database_; }

private:
  DatabaseRegistryHandleC database_;
  std::uint32_t number_ = 0;
};

/// Has no elements and can't be moved.
class IteratorImplForEmptySetC : public IteratorImplI {
public:
  IteratorImplI* clone() const override { return new IteratorImplForEmptySetC; }
  void reset(bool) override {}
  bool notDone() const override { return false; }
  void advance() override;  // ERR_No_Data, and so below
  void stepBack() override;
  void getElement(d_Ref_AnyC& reference) const override;
};

/// ERR_Invalid_Iterator without a storage iterator, which only a query gives;
/// ERR_Iterator_Exhausted for a step from no element.
class d_Iterator_Ref_BaseC : public API::ImplObjectC {
public:
  d_Iterator_Ref_BaseC() = default;
  /// ERR_Null_Pointer for a source without storage iterator.
  d_Iterator_Ref_BaseC(const d_Iterator_Ref_BaseC& other);
  d_Iterator_Ref_BaseC& operator=(const d_Iterator_Ref_BaseC& other);

  virtual void reset(bool fromEnd = false);
  virtual bool not_done() const;
  virtual void advance();
  virtual void stepBack();

  /// Owns it from now on.
  void setIteratorImpl(IteratorImplI* iterator, OpeningC opening = {});
  IteratorImplI* getIteratorImpl() const { return iterator_.get(); }
  void checkImpl() const;

protected:
  void checkNotExhausted() const;
  static void checkCopySource(const d_Iterator_Ref_BaseC& source);
  /// The current element; its class is not tested.
  void currentElement(d_Ref_AnyC& reference) const;
  /// The same, and moves on. False, with the reference untouched, at the end.
  bool takeNext(d_Ref_AnyC& reference);

private:
  std::unique_ptr<IteratorImplI> iterator_;
  OpeningC opening_;
};

template <class T>
class d_IteratorC : public d_Iterator_Ref_BaseC {
public:
  API::BaseC* GetApiBase() const override {
    return apiHandle(*this, HandleRole::iterator, ClassTraits<T>::id);
  }

  d_RefC<T> get_element() const {
    d_RefC<T> element;
    currentElement(element);
    return element;
  }
  /// Hands out the current element and moves on. False, with the reference untouched, at the end.
  bool next(d_RefC<T>& element) { return takeNext(element); }
};

/// Queries wait for the transaction of another task. A filter, a criterion and a tester may be
/// null.
class d_Extent_BaseC : public API::ImplObjectC {
public:
  /// ERR_Null_Pointer without database, ERR_Not_Connected when it is not open, ERR_Unknown_Class
  /// and ERR_Invalid_Extent for a class that the storage does not know, or has no extent for.
  d_Extent_BaseC(d_DatabaseC* database, DomainClassIDEnumT classId);
  d_Extent_BaseC(const d_Extent_BaseC& other);
  d_Extent_BaseC& operator=(const d_Extent_BaseC& other);

  std::uint32_t cardinality() const;
  bool is_empty() const;
  d_DatabaseC* getDatabase() const { return opening_.getDatabase().getDatabase(); }

protected:
  void setupAny(const AnySortCriterionC* criterion, d_Iterator_Ref_BaseC& iterator) const;
  void selectAny(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                 d_Iterator_Ref_BaseC& iterator, DbAbortTesterI* tester) const;
  d_Ref_AnyC selectAnyElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                              DbAbortTesterI* tester) const;
  bool existsAnyElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                        DbAbortTesterI* tester) const;
  std::uint32_t countAny(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                         DbAbortTesterI* tester) const;
  bool findAny(d_Iterator_Ref_BaseC& iterator, const d_ObjectC& key, const AnySortCriterionC* first,
               CompareTypeEnumT comparison, const AnySortCriterionC* second) const;
  d_ObjectC::ObjectIdC idFor(std::uint32_t uniqueId) const;

private:
  ExtentImplI& storageExtent() const;

  OpeningC opening_;
  DomainClassIDEnumT classId_;
  std::unique_ptr<ExtentImplI> extent_;
};

template <class T>
class d_ExtentC : public d_Extent_BaseC {
public:
  explicit d_ExtentC(d_DatabaseC* database) : d_Extent_BaseC(database, ClassTraits<T>::id) {}
  API::BaseC* GetApiBase() const override {
    return apiHandle(*this, HandleRole::extent, ClassTraits<T>::id);
  }

  void setup_iterator(const SortCriterionC<T>* criterion, d_IteratorC<T>& iterator) const {
    setupAny(criterion, iterator);
  }
  void select(const FilterC<T>* filter, const SortCriterionC<T>* criterion,
              d_IteratorC<T>& iterator, DbAbortTesterI* tester = nullptr) const {
    selectAny(filter, criterion, iterator, tester);
  }
  /// Null when nothing matches.
  d_RefC<T> select_element(const FilterC<T>* filter, const SortCriterionC<T>* criterion = nullptr,
                           DbAbortTesterI* tester = nullptr) const {
    return d_RefC<T>(selectAnyElement(filter, criterion, tester));
  }
  bool exists_element(const FilterC<T>* filter, const SortCriterionC<T>* criterion = nullptr,
                      DbAbortTesterI* tester = nullptr) const {
    return existsAnyElement(filter, criterion, tester);
  }
  std::uint32_t count(const FilterC<T>* filter, const SortCriterionC<T>* criterion = nullptr,
                      DbAbortTesterI* tester = nullptr) const {
    return countAny(filter, criterion, tester);
  }
  /// Moves the iterator to the first element that compares to the key under the first criterion,
  /// located through the second one, if given. When there is none, the iterator stays.
  bool find(d_IteratorC<T>& iterator, const T& key, const SortCriterionC<T>* first,
            CompareTypeEnumT comparison, const SortCriterionC<T>* second = nullptr) const {
    return findAny(iterator, key, first, comparison, second);
  }
  /// Nothing is read: the object need not exist.
  d_RefC<T> create_ref_for_unique_id(std::uint32_t uniqueId) const {
    return d_RefC<T>(d_Ref_AnyC(idFor(uniqueId)));
  }
};

/// The children of an object, as a query. It belongs to that object and stays with it.
class ResultSet_BaseC : public API::ImplObjectC {
public:
  ResultSet_BaseC(const ResultSet_BaseC&) = delete;
  ResultSet_BaseC& operator=(const ResultSet_BaseC&) { return *this; }

  /// Null as long as the owner is not stored: it has no children then. ERR_Database_Closed when its
  /// database is gone, or has opened another job.
  d_DatabaseC* getOwnerDatabase() const;
  const d_ObjectC* getOwner() const { return owner_; }
  void setOwner(const d_ObjectC* owner) { owner_ = owner; }

protected:
  explicit ResultSet_BaseC(const d_ObjectC* owner) : owner_(owner) {}

private:
  const d_ObjectC* owner_;
};

}  // namespace ODM
