// What the handles of stored objects share: their bases, and for each role one template that all
// families are made of.
//
// A handle only looks at an object of the library, unless its constructor made that object, or a
// Clone: then the object goes with the handle. Handles and objects may be destroyed in any order;
// every operation on a handle without an object, or with such a one as its argument, raises
// ERR_Null_Pointer. Copies of handles are copies of what stands behind them.
//
// How long things live:
// - A pointer that the library hands out (Create..., Ptr, ->, getters, GetFirstFilter) is good as
//   long as the object it belongs to; for a stored object until the transaction ends.
// - A reference (Db...RefC) outlasts that: it finds the object again in any later transaction.
// - What a transaction has read it keeps until it ends, some 0.7 KB for a point. Who walks through
//   a large job begins a new one now and then.
//
// Handles belong to one task, and so do the objects of its transaction. Only databases and
// connections are shared, with their handles, while nobody opens or closes them.
#pragma once

#include <surveyjob/errors.h>
#include <surveyjob/families.h>
#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <concepts>
#include <cstdint>

namespace ODM {

class AnyFilterC;
class AnyFilterListC;
class AnySortCriterionC;
class d_Extent_BaseC;
class d_Iterator_Ref_BaseC;
class d_ObjectC;
class d_Ref_AnyC;
template <class T>
class ChildSetC;
template <class T>
class d_ExtentC;
template <class T>
class d_IteratorC;
template <class T>
class d_RefC;
template <class T>
class FilterC;
template <class T>
class SortCriterionC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbDatabaseC;
class DbRefAnyC;

// Each handle class has a constructor that makes it look at an object of the library. It takes
// exactly this pointer type, so that 0, nullptr and true never mean it.

class DbObjectC : public API::BaseC {
public:
  ~DbObjectC() override;

  /// Setters do it by themselves. ERR_No_Transaction for a stored object outside an active
  /// transaction.
  virtual void mark_modified();
  /// Deletes a stored object, and nothing with it: ERR_Reference_Violated from the commit while
  /// others name it. Measurements and lines don't hold the positions that they name. A transient
  /// object goes with the handle that holds it. The handle is gone afterwards. Null is ignored.
  static void DeleteObject(DbObjectC* object);
  /// Also true when the object or the reference has no database.
  bool belongsToSameDB(const DbRefAnyC& reference) const;
  /// 0 as long as the object is not stored.
  std::uint32_t GetUniqueId() const;
  d_ObjectC* GetImpl() const;  // null without an object

protected:
  explicit DbObjectC(std::same_as<API::ImplObjectC> auto* object) : API::BaseC(object) {}
  DbObjectC(const DbObjectC&) = default;
  DbObjectC& operator=(const DbObjectC&) = default;
};

/// A reference to an object of any class.
class DbRefAnyC : public API::BaseC {
public:
  DbRefAnyC();
  DbRefAnyC(DbObjectC* object);
  explicit DbRefAnyC(std::same_as<API::ImplObjectC> auto* reference) : API::BaseC(reference) {}
  DbRefAnyC(const DbRefAnyC& other);
  DbRefAnyC& operator=(const DbRefAnyC& other);
  ~DbRefAnyC() override;

  void Clear();
  /// Deletes the object and clears the reference, also if the commit refuses then: keep a copy.
  void DeleteObject();
  bool IsNull() const;
  /// Whether the object can be read from a database. ERR_No_Transaction outside an active
  /// transaction.
  bool IsInDB() const;
  d_Ref_AnyC* GetImpl() const;
};

/// Raises ERR_Invalid_Iterator until a query has given it something to walk through, and
/// ERR_Iterator_Exhausted for a step from no element.
class DbIterator_Ref_BaseC : public API::BaseC {
public:
  DbIterator_Ref_BaseC();
  explicit DbIterator_Ref_BaseC(std::same_as<API::ImplObjectC> auto* iterator)
      : API::BaseC(iterator) {}
  /// A copy of an untyped iterator has nothing to walk through; that of a typed one stands where
  /// its source stands.
  DbIterator_Ref_BaseC(const DbIterator_Ref_BaseC& other);
  DbIterator_Ref_BaseC& operator=(const DbIterator_Ref_BaseC& other);
  ~DbIterator_Ref_BaseC() override;

  void Reset(bool fromEnd = false);
  bool Not_done() const;
  void Advance();
  void StepBack();
  d_Iterator_Ref_BaseC* GetImpl() const;
};

class DbExtentBaseC : public API::BaseC {
public:
  ~DbExtentBaseC() override;

  std::uint32_t Cardinality() const;
  bool IsEmpty() const;
  d_Extent_BaseC* GetImpl() const;

protected:
  explicit DbExtentBaseC(std::same_as<API::ImplObjectC> auto* extent) : API::BaseC(extent) {}
  DbExtentBaseC(const DbExtentBaseC&) = default;
  DbExtentBaseC& operator=(const DbExtentBaseC&) = default;
};

class DbAnyFilterC : public API::BaseC {
public:
  explicit DbAnyFilterC(std::same_as<API::ImplObjectC> auto* filter) : API::BaseC(filter) {}
  ~DbAnyFilterC() override;

  /// The number of the kind of filter; that of a list ends in 00.
  FilterTypeEnumT GetFilterType() const;
  bool IsFilterList() const;
  /// A new copy; it goes with its handle, which the caller deletes.
  virtual DbAnyFilterC* Clone() const = 0;
  AnyFilterC* GetImpl() const;

protected:
  DbAnyFilterC() = default;
  DbAnyFilterC(const DbAnyFilterC&) = default;
  DbAnyFilterC& operator=(const DbAnyFilterC&) = default;
};

/// Any filters, all of which must hold. It names the caller's filters, which must outlive it.
class DbAnyFilterListC : public DbAnyFilterC {
public:
  DbAnyFilterListC();
  explicit DbAnyFilterListC(std::same_as<API::ImplObjectC> auto* list) : DbAnyFilterC(list) {}
  DbAnyFilterListC(const DbAnyFilterListC& other);
  DbAnyFilterListC& operator=(const DbAnyFilterListC& other);
  ~DbAnyFilterListC() override;

  DbAnyFilterC* Clone() const override;  // null: only lists of one class have copies
  void AppendFilter(DbAnyFilterC* filter);
  DbAnyFilterC* GetFirstFilter();
  DbAnyFilterC* GetNextFilter();
  AnyFilterListC* GetImpl() const;
};

class DbAnySortCriterionC : public API::BaseC {
public:
  explicit DbAnySortCriterionC(SortorderEnumT order = SO_Ascending);
  explicit DbAnySortCriterionC(std::same_as<API::ImplObjectC> auto* criterion)
      : API::BaseC(criterion) {}
  DbAnySortCriterionC(const DbAnySortCriterionC& other);
  DbAnySortCriterionC& operator=(const DbAnySortCriterionC& other);
  ~DbAnySortCriterionC() override;

  AnySortCriterionC* GetImpl() const;
};

// ---- One template for each role

/// A stored object, or one of the caller's own that was made by a constructor or Clone.
template <class Family>
class ObjectHandleC : public DbObjectC {
public:
  using Class = typename Family::Class;

  ObjectHandleC();
  explicit ObjectHandleC(std::same_as<API::ImplObjectC> auto* object) : DbObjectC(object) {}
  ObjectHandleC(const ObjectHandleC& other);
  /// Takes the other one's values. The object stays what and where it is, and is not marked as
  /// modified: mark_modified() first, then observers get its former values.
  ObjectHandleC& operator=(const ObjectHandleC& other);
  ~ObjectHandleC() override;

  /// A new copy in no database; it goes with its handle, which the caller deletes.
  virtual DbObjectC* Clone() const;
  Class* GetImpl() const;

protected:
  /// What every Create... does: a new object in the database, which belongs to the calling task's
  /// transaction. ERR_Cannot_Open_Database when the database is not open for writing,
  /// ERR_No_Transaction without a transaction.
  static typename Family::Object* create(DbDatabaseC* database);
  /// With the prototype's values; references into other databases are dropped.
  static typename Family::Object* create(DbDatabaseC* database,
                                         const typename Family::Object* prototype);
};

/// Raises ERR_Wrong_Type when it is given an object of another class.
template <class Family>
class ReferenceHandleC : public DbRefAnyC {
public:
  using Object = typename Family::Object;

  ReferenceHandleC();
  ReferenceHandleC(Object* object);
  ReferenceHandleC(const DbRefAnyC& reference);
  explicit ReferenceHandleC(std::same_as<API::ImplObjectC> auto* reference)
      : DbRefAnyC(reference) {}
  ReferenceHandleC(const ReferenceHandleC& other);
  ReferenceHandleC& operator=(const ReferenceHandleC& other);
  ReferenceHandleC& operator=(const DbRefAnyC& reference);
  ReferenceHandleC& operator=(DbObjectC* object);
  ~ReferenceHandleC() override;

  /// The object, read from its database when needed; null for a null reference, and for an object
  /// that the transaction itself has deleted. ERR_No_Transaction outside an active transaction,
  /// ERR_Object_Not_Found when the object is not stored any more.
  Object* Ptr() const;
  /// The way to the object's members: ERR_Null_Reference where Ptr gives null.
  class ArrowC {
  public:
    ArrowC(Object* object) : object_(object) {}
    operator Object*() const { return object_; }
    Object* operator->() const {
      if (!object_) {
        DbErrorC::throwSpecializedError(ERR_Null_Reference, "", "", "", 0);
      }
      return object_;
    }

  private:
    Object* object_;
  };
  ArrowC operator->() const { return Ptr(); }
  d_RefC<typename Family::Class>* GetImpl() const;  // null without a reference of this class
};

template <class Family>
class IteratorHandleC : public DbIterator_Ref_BaseC {
public:
  using Reference = typename Family::Reference;

  IteratorHandleC();
  explicit IteratorHandleC(std::same_as<API::ImplObjectC> auto* iterator)
      : DbIterator_Ref_BaseC(iterator) {}
  IteratorHandleC(const IteratorHandleC& other);
  IteratorHandleC& operator=(const IteratorHandleC& other);
  ~IteratorHandleC() override;

  Reference GetElement() const;
  /// Hands out the current element and moves on. False, with the reference untouched, at the end.
  bool Next(Reference& element);
  d_IteratorC<typename Family::Class>* GetImpl() const;
};

template <class Family>
class SortCriterionHandleC : public DbAnySortCriterionC {
public:
  /// The criterion is one of the class's SortCriterionEnumT; any other number becomes 0. That is
  /// the order of the unique ids, but the parts of one parent then come in the parent's order.
  explicit SortCriterionHandleC(SortorderEnumT order = SO_Ascending, std::uint32_t criterion = 0);
  explicit SortCriterionHandleC(std::same_as<API::ImplObjectC> auto* criterion)
      : DbAnySortCriterionC(criterion) {}
  SortCriterionHandleC(const SortCriterionHandleC& other);
  SortCriterionHandleC& operator=(const SortCriterionHandleC& other);
  ~SortCriterionHandleC() override;

  SortCriterionC<typename Family::Class>* GetImpl() const;

protected:
  SortorderEnumT GetSortOrder() const;
  std::uint32_t GetSortCrit() const;
};

/// All objects of a class in one database, which must stay open. Queries belong to a transaction
/// (ERR_No_Transaction without one), but see only what is stored: not what it has created, changed
/// or deleted since its last checkpoint. Their filter, criterion and tester may be null. Classes
/// without filters have no queries by filter: Select leaves the iterator as it was, and the others
/// find nothing.
template <class Family>
class ExtentHandleC : public DbExtentBaseC {
public:
  using Object = typename Family::Object;
  using Reference = typename Family::Reference;
  using Iterator = typename Family::Iterator;
  using Criterion = typename Family::SortCriterion;
  using Filter = typename Family::Filter;

  explicit ExtentHandleC(const DbDatabaseC* database, bool flag = false);  // the flag means nothing
  explicit ExtentHandleC(std::same_as<API::ImplObjectC> auto* extent) : DbExtentBaseC(extent) {}
  ExtentHandleC(const ExtentHandleC& other);
  ExtentHandleC& operator=(const ExtentHandleC& other);
  ~ExtentHandleC() override;

  void SetupIterator(const Criterion* criterion, Iterator& iterator) const;
  /// The tester is asked as long as the iterator lives.
  void Select(const Filter* filter, const Criterion* criterion, Iterator& iterator,
              DbAbortTesterI* tester = nullptr) const;
  /// A null reference when there is none.
  Reference SelectElement(const Filter* filter, const Criterion* criterion = nullptr,
                          DbAbortTesterI* tester = nullptr) const;
  bool ExistsElement(const Filter* filter, const Criterion* criterion = nullptr,
                     DbAbortTesterI* tester = nullptr) const;
  std::uint32_t Count(const Filter* filter, const Criterion* criterion = nullptr,
                      DbAbortTesterI* tester = nullptr) const;
  /// Reads nothing: whether there is such an object shows when the reference is used.
  Reference CreateRefForUniqueId(std::uint32_t uniqueId) const;
  /// Moves an iterator that a query has set up to the object that compares so with the key under
  /// the first criterion; "greater" and "less" mean the key's values, whatever the order. The
  /// second criterion, which may be null, is the order in which the iterator goes on. False, with
  /// the iterator as it was, when there is none.
  bool Find(Iterator& iterator, const Object& key, const Criterion* first,
            CompareTypeEnumT comparison, const Criterion* second = nullptr) const;
  d_ExtentC<typename Family::Class>* GetImpl() const;
};

/// What the filters of a class and lists of them have in common: queries take either.
template <class Family>
class FilterHandleC : public DbAnyFilterC {
public:
  explicit FilterHandleC(std::same_as<API::ImplObjectC> auto* filter) : DbAnyFilterC(filter) {}
  ~FilterHandleC() override;

  FilterC<typename Family::Class>* GetImpl() const;

protected:
  FilterHandleC() = default;
  FilterHandleC(const FilterHandleC&) = default;
  FilterHandleC& operator=(const FilterHandleC&) = default;
};

/// Filters of one class, at most one of each kind, all of which must hold. An owning list keeps
/// copies; another one names the caller's filters, which must outlive it.
template <class Family>
class FilterListHandleC : public Family::Filter {
public:
  using Filter = typename Family::Filter;

  explicit FilterListHandleC(bool ownsFilters = false);
  explicit FilterListHandleC(std::same_as<API::ImplObjectC> auto* list) : Filter(list) {}
  /// A copy has the same filters.
  FilterListHandleC(const FilterListHandleC& other);
  FilterListHandleC& operator=(const FilterListHandleC& other);
  ~FilterListHandleC() override;

  DbAnyFilterC* Clone() const override;
  /// Takes the filters of another list one by one. Null is ignored; ERR_Filters_Clash for a second
  /// filter of a kind.
  void AppendFilter(Filter* filter);
  Filter* GetFirstFilter();
  Filter* GetNextFilter();  // null at the end
};

/// A handle of one kind among several that have a base in common, such as the filters of a class. A
/// structure names both: Base, the common handle, and Class, what stands behind this one.
template <class Kind>
class KindHandleC : public Kind::Base {
public:
  using Base = typename Kind::Base;

  explicit KindHandleC(std::same_as<API::ImplObjectC> auto* object) : Base(object) {}
  KindHandleC(const KindHandleC& other);
  KindHandleC& operator=(const KindHandleC& other);
  virtual ~KindHandleC();  // no `override` here: not every base has a Clone to override

  /// A new copy; it goes with its handle, which the caller deletes.
  virtual Base* Clone() const;
  typename Kind::Class* GetImpl() const;

protected:
  KindHandleC() = default;  // a constructor of the derived class makes the object
};

/// The parameters of a projection or a transformation. Its structure names also Values, the plain
/// structure of converter.h that holds them; the getters and setters of derived classes go there.
template <class Kind>
class ParametersHandleC : public KindHandleC<Kind> {
public:
  ParametersHandleC();  // new ones, with the defaults of the kind
  explicit ParametersHandleC(std::same_as<API::ImplObjectC> auto* object)
      : KindHandleC<Kind>(object) {}
  ~ParametersHandleC() override;

protected:
  typename Kind::Values& values() const;
};

/// The objects of a class that belong to one object, which hands out the set. It is empty as long
/// as that object is not stored.
template <class Family>
class ChildSetHandleC : public API::BaseC {
public:
  using Iterator = typename Family::Iterator;
  using Criterion = typename Family::SortCriterion;
  using Filter = typename Family::Filter;

  explicit ChildSetHandleC(std::same_as<API::ImplObjectC> auto* set) : API::BaseC(set) {}
  ~ChildSetHandleC() override;

  void SetupIterator(const Criterion* criterion, Iterator& iterator) const;
  std::uint32_t Cardinality() const;
  bool IsEmpty() const;
  const DbObjectC* GetParent() const;
  ChildSetC<typename Family::Class>* GetImpl() const;

protected:
  ChildSetHandleC(const ChildSetHandleC&) = delete;
  /// Without a criterion in the set's own order.
  void Select(const Filter* filter, const Criterion* criterion, Iterator& iterator) const;
  std::uint32_t Count(const Filter* filter) const;
};

}  // namespace ODM

#pragma GCC visibility pop
