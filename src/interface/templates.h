// The bodies of the templates that the families of handles are made of. They stand on six small
// functions, and so does everything else in this folder:
//
//   implOf, valueOf  the object behind a handle, or ERR_Null_Pointer
//   hold             a new object, which goes with its handle
//   copyIn           a new handle with a copy of a value, for functions that return one
//   ownHandle        the handle that an object has made for itself, for functions that return a
//                    pointer
//   heldHandle       the same for a new copy, which goes with that handle: Clone
//   createdHandle    one of the two for a new persistent object, by whether it has a database
//
// A family's source includes this file, has the family's operations, and ends with
// SURVEYJOB_FAMILY and its kin, which make the code of its templates. Everywhere else that code is
// only declared.
#pragma once

#include <surveyjob/database.h>
#include <surveyjob/handles.h>

#include <memory>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "object_layer/core/extent.h"
#include "object_layer/core/filter.h"
#include "object_layer/core/object.h"
#include "object_layer/core/persistent.h"

namespace ODM {

/// For the bases of handles that get their object a moment later.
inline constexpr API::ImplObjectC* noObject = nullptr;

// The default arguments are evaluated where the call stands, so this function gets the file and
// line of its caller without a macro. For the calls in this header that is a line of this header,
// not of the operation that wanted the object. As it doesn't return, the code after a test for
// null can use the object at once.
[[noreturn]] void raiseWithoutObject(const char* file = __builtin_FILE(),
                                     std::uint32_t line = __builtin_LINE());

/// The object behind a handle; null when there is none of that class.
template <class Impl>
Impl* findImpl(const API::BaseC& handle) {
  // The qualified name calls the base's own function without virtual dispatch. The GetImpl
  // functions of the families below come back here through implOf, so dispatch to one of them
  // would recurse without end.
  API::ImplObjectC* const object = handle.API::BaseC::GetImpl();
  // No finished object has an abstract class as its exact type, so for such an Impl the quick test
  // could not succeed and is left out.
  if constexpr (!std::is_abstract_v<Impl>) {
    // The test for null has to come first, since typeid of a dereferenced null pointer throws
    // std::bad_typeid. Equal types make the unchecked static_cast correct.
    if (object && typeid(*object) == typeid(Impl)) {  // much faster than the search through bases
      return static_cast<Impl*>(object);
    }
  }
  // Finds objects of classes derived from Impl, which the exact comparison passes over. A null
  // object and an object of an unrelated class both give null, so callers can't tell the two
  // apart.
  return dynamic_cast<Impl*>(object);
}

/// The same; ERR_Null_Pointer when there is none.
template <class Impl>
Impl* implOf(const API::BaseC& handle) {
  Impl* const impl = findImpl<Impl>(handle);
  if (!impl) {
    raiseWithoutObject();
  }
  return impl;
}

/// What an operation gets as an argument: the object of any handle, also of references and of
/// values.h, or ERR_Null_Pointer.
template <class Handle>
auto& valueOf(const Handle& handle) {
  // Goes by the static type of the handle, whose GetImpl decides which class comes back. Some of
  // these functions raise by themselves, but that of ReferenceHandleC gives null, so the test
  // below is needed. GetImpl is const and yet gives a pointer to a modifiable object, so a const
  // handle doesn't protect what is behind it.
  auto* const impl = handle.GetImpl();
  if (!impl) {
    raiseWithoutObject();
  }
  return *impl;
}

/// The same for arguments that may be null.
template <class Handle>
auto* valueOrNull(const Handle* handle) {
  // Only a null pointer becomes null. A handle that is there but has no object still raises, so an
  // optional argument can't get lost unnoticed.
  return handle ? &valueOf(*handle) : nullptr;
}

// Makes an Impl from the arguments and gives it to the handle. Impl must be the class that the
// handle's GetImpl looks for, or one derived from it; otherwise the handle would count as empty.
// If the constructor of Impl throws, the handle stays as it was.
template <class Impl, class... Arguments>
void hold(API::BaseC& handle, Arguments&&... arguments) {
  auto object = std::make_unique<Impl>(std::forward<Arguments>(arguments)...);
  // The unique_ptr lets go only after the handle has the object. If SetImplObject throws, the
  // object is still destroyed; with release first, it would leak.
  handle.SetImplObject(object.get());
  object.release();
}

// Value is deduced from the argument, so the object made has the static type of what the getter
// returned. The caller gets a copy: assigning to the returned handle changes nothing in the object
// that the value came from, and needs the matching setter to take effect.
template <class Handle, class Value>
Handle copyIn(const Value& value) {
  // noObject has a type of its own and so picks the constructor that takes an object. A bare
  // nullptr could also mean a constructor such as the one of ReferenceHandleC that takes an Object
  // pointer.
  Handle handle(noObject);
  hold<Value>(handle, value);
  return handle;
}

/// Null for null, and for an object whose handles nobody makes.
template <class Handle>
Handle* ownHandle(const API::ImplObjectC* object) {
  // The static_cast checks nothing, so Handle must be the class of the handle that this object
  // makes, or a base of it. No object is copied: what is done through the handle reaches the
  // object itself. A const object gives a modifiable handle too, so functions that want to protect
  // it return a pointer to const.
  return object ? static_cast<Handle*>(object->GetApiBase()) : nullptr;
}

// Takes over the copy from the moment of the call. When the copy has no handle, the unique_ptr
// deletes it and the result is null; otherwise the handle gets the object, and deleting the handle
// ends both. A null copy gives null.
template <class Handle>
Handle* heldHandle(API::ImplObjectC* copy) {
  std::unique_ptr<API::ImplObjectC> object(copy);
  Handle* const handle = ownHandle<Handle>(copy);
  if (handle) {
    handle->SetImplObject(object.release());
  }
  return handle;
}

/// A new object that the transaction owns, or a transient one.
template <class Handle>
Handle* createdHandle(d_ObjectC* object) {
  // The object id tells the two cases apart. Without one, nothing but the handle would keep track
  // of the object, so the handle has to hold it. With one, the transaction is the owner, and a
  // handle that held the object as well would make a second owner. The object itself must not be
  // null.
  return object->getObjectId().isNull() ? heldHandle<Handle>(object) : ownHandle<Handle>(object);
}

// ---- Objects

template <class Family>
ObjectHandleC<Family>::ObjectHandleC() : DbObjectC(noObject) {
  // The base starts without an object, and the body adds one of the family's class, so the object
  // isn't made twice.
  hold<Class>(*this);
}
template <class Family>
ObjectHandleC<Family>::ObjectHandleC(const ObjectHandleC& other) : DbObjectC(noObject) {
  // Copies the object, not the pointer, so two handles never share one object through this
  // constructor. A source without an object raises before anything is made.
  hold<Class>(*this, valueOf(other));
}
template <class Family>
ObjectHandleC<Family>& ObjectHandleC<Family>::operator=(const ObjectHandleC& other) {
  // Assigns into the object that this handle already has, so pointers to that object stay valid.
  // With the same handle on both sides there is nothing to copy, and the object's own assignment
  // isn't called.
  if (this != &other) {
    *GetImpl() = valueOf(other);
  }
  return *this;
}
template <class Family>
ObjectHandleC<Family>::~ObjectHandleC() = default;
template <class Family>
DbObjectC* ObjectHandleC<Family>::Clone() const {
  // The copy is made by the object itself, and heldHandle ties it to a new handle, so the caller
  // has one pointer to delete, not two.
  return heldHandle<DbObjectC>(GetImpl()->clone());
}
template <class Family>
auto ObjectHandleC<Family>::GetImpl() const -> Class* {
  // Raises instead of giving null, so the members of this template use the result without a test.
  return implOf<Class>(*this);
}
template <class Family>
typename Family::Object* ObjectHandleC<Family>::create(DbDatabaseC* database) {
  return ownHandle<typename Family::Object>(createObject<Class>(valueOrNull(database)));
}
template <class Family>
typename Family::Object* ObjectHandleC<Family>::create(DbDatabaseC* database,
                                                       const typename Family::Object* prototype) {
  // Only the prototype is required here; a null database goes on to createObject as null.
  if (!prototype) {
    raiseWithoutObject();
  }
  // valueOf gives a modifiable reference. As const, the prototype is forwarded as a const Class&,
  // which is what a copy constructor takes.
  return ownHandle<typename Family::Object>(
      createObject<Class>(valueOrNull(database), std::as_const(valueOf(*prototype))));
}

// ---- References

template <class Family>
ReferenceHandleC<Family>::ReferenceHandleC() : DbRefAnyC(noObject) {
  hold<d_RefC<typename Family::Class>>(*this);
}
template <class Family>
ReferenceHandleC<Family>::ReferenceHandleC(Object* object) : DbRefAnyC(noObject) {
  // A null object is allowed and reaches the reference as a null pointer.
  hold<d_RefC<typename Family::Class>>(*this, valueOrNull(object));
}
template <class Family>
ReferenceHandleC<Family>::ReferenceHandleC(const DbRefAnyC& reference) : DbRefAnyC(noObject) {
  // The source may be a reference of any class; the conversion to the family's class is left to
  // the constructor of d_RefC.
  hold<d_RefC<typename Family::Class>>(*this, valueOf(reference));
}
template <class Family>
ReferenceHandleC<Family>::ReferenceHandleC(const ReferenceHandleC& other) : DbRefAnyC(noObject) {
  hold<d_RefC<typename Family::Class>>(*this, valueOf(other));
}
template <class Family>
ReferenceHandleC<Family>& ReferenceHandleC<Family>::operator=(const ReferenceHandleC& other) {
  // The right side is evaluated first, so a source without a reference raises before this one
  // changes.
  valueOf(*this) = valueOf(other);
  return *this;
}
template <class Family>
ReferenceHandleC<Family>& ReferenceHandleC<Family>::operator=(const DbRefAnyC& reference) {
  // The typed reference is made first and assigned afterwards. If the conversion throws, the old
  // reference is still in place.
  valueOf(*this) = d_RefC<typename Family::Class>(valueOf(reference));
  return *this;
}
template <class Family>
ReferenceHandleC<Family>& ReferenceHandleC<Family>::operator=(DbObjectC* object) {
  // Takes any object, where the constructor wants one of the family's class. Null is passed on as
  // a null pointer.
  valueOf(*this) = valueOrNull(object);
  return *this;
}
template <class Family>
ReferenceHandleC<Family>::~ReferenceHandleC() = default;
template <class Family>
auto ReferenceHandleC<Family>::Ptr() const -> Object* {
  // Gives the object's own handle and no copy, so changes through it reach the object referred to.
  // When ptr gives null, so does this.
  return ownHandle<Object>(valueOf(*this).ptr());
}
template <class Family>
d_RefC<typename Family::Class>* ReferenceHandleC<Family>::GetImpl() const {
  // Gives null where the GetImpl of the other templates here raises. The members above therefore
  // go through valueOf, and new ones should too.
  return findImpl<d_RefC<typename Family::Class>>(*this);
}

// ---- Iterators

template <class Family>
IteratorHandleC<Family>::IteratorHandleC() : DbIterator_Ref_BaseC(noObject) {
  hold<d_IteratorC<typename Family::Class>>(*this);
}
template <class Family>
IteratorHandleC<Family>::IteratorHandleC(const IteratorHandleC& other)
    : DbIterator_Ref_BaseC(noObject) {
  hold<d_IteratorC<typename Family::Class>>(*this, valueOf(other));
}
template <class Family>
IteratorHandleC<Family>& IteratorHandleC<Family>::operator=(const IteratorHandleC& other) {
  DbIterator_Ref_BaseC::operator=(other);
  return *this;
}
template <class Family>
IteratorHandleC<Family>::~IteratorHandleC() = default;
template <class Family>
auto IteratorHandleC<Family>::GetElement() const -> Reference {
  // The element is copied into a handle of its own, which stays as it is when the iterator moves
  // on.
  return copyIn<Reference>(GetImpl()->get_element());
}
template <class Family>
bool IteratorHandleC<Family>::Next(Reference& element) {
  // Writes into the reference that element already holds. The argument is evaluated before next
  // runs, so an element without a reference raises and leaves the iterator where it was.
  return GetImpl()->next(valueOf(element));
}
template <class Family>
d_IteratorC<typename Family::Class>* IteratorHandleC<Family>::GetImpl() const {
  return implOf<d_IteratorC<typename Family::Class>>(*this);
}

// ---- Sort criteria

template <class Family>
SortCriterionHandleC<Family>::SortCriterionHandleC(SortorderEnumT order, std::uint32_t criterion)
    : DbAnySortCriterionC(noObject) {
  hold<SortCriterionC<typename Family::Class>>(*this, order, criterion);
}
template <class Family>
SortCriterionHandleC<Family>::SortCriterionHandleC(const SortCriterionHandleC& other)
    : DbAnySortCriterionC(noObject) {
  hold<SortCriterionC<typename Family::Class>>(*this, valueOf(other));
}
template <class Family>
SortCriterionHandleC<Family>& SortCriterionHandleC<Family>::operator=(
    const SortCriterionHandleC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
template <class Family>
SortCriterionHandleC<Family>::~SortCriterionHandleC() = default;
template <class Family>
SortorderEnumT SortCriterionHandleC<Family>::GetSortOrder() const {
  return GetImpl()->getSortOrder();
}
template <class Family>
std::uint32_t SortCriterionHandleC<Family>::GetSortCrit() const {
  return GetImpl()->getSortCriterion();
}
template <class Family>
SortCriterionC<typename Family::Class>* SortCriterionHandleC<Family>::GetImpl() const {
  return implOf<SortCriterionC<typename Family::Class>>(*this);
}

// ---- Extents

template <class Family>
inline constexpr bool hasFilters = ClassTraits<typename Family::Class>::filterBase >= 0;

template <class Family>
ExtentHandleC<Family>::ExtentHandleC(const DbDatabaseC* database, bool) : DbExtentBaseC(noObject) {
  // The bool has no name and no effect. A null database is passed on as null.
  hold<d_ExtentC<typename Family::Class>>(*this, valueOrNull(database));
}
template <class Family>
ExtentHandleC<Family>::ExtentHandleC(const ExtentHandleC& other) : DbExtentBaseC(noObject) {
  hold<d_ExtentC<typename Family::Class>>(*this, valueOf(other));
}
template <class Family>
ExtentHandleC<Family>& ExtentHandleC<Family>::operator=(const ExtentHandleC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
template <class Family>
ExtentHandleC<Family>::~ExtentHandleC() = default;
template <class Family>
void ExtentHandleC<Family>::SetupIterator(const Criterion* criterion, Iterator& iterator) const {
  GetImpl()->setup_iterator(valueOrNull(criterion), valueOf(iterator));
}
template <class Family>
void ExtentHandleC<Family>::Select(const Filter* filter, const Criterion* criterion,
                                   Iterator& iterator, DbAbortTesterI* tester) const {
  // Fetched before the branch, so a handle without an extent raises in families without filters
  // too. There the rest is discarded at compile time, and the iterator stays untouched. A
  // filterBase of 0 counts as having filters, one of -1 does not.
  const auto* const extent = GetImpl();
  if constexpr (hasFilters<Family>) {
    extent->select(valueOrNull(filter), valueOrNull(criterion), valueOf(iterator), tester);
  }
}
template <class Family>
auto ExtentHandleC<Family>::SelectElement(const Filter* filter, const Criterion* criterion,
                                          DbAbortTesterI* tester) const -> Reference {
  const auto* const extent = GetImpl();
  if constexpr (hasFilters<Family>) {
    return copyIn<Reference>(
        extent->select_element(valueOrNull(filter), valueOrNull(criterion), tester));
  } else {
    // Not an empty handle: the default constructor of a reference handle puts a new reference into
    // it, so valueOf works on the result.
    return {};
  }
}
template <class Family>
bool ExtentHandleC<Family>::ExistsElement(const Filter* filter, const Criterion* criterion,
                                          DbAbortTesterI* tester) const {
  const auto* const extent = GetImpl();
  if constexpr (hasFilters<Family>) {
    return extent->exists_element(valueOrNull(filter), valueOrNull(criterion), tester);
  } else {
    return false;
  }
}
template <class Family>
std::uint32_t ExtentHandleC<Family>::Count(const Filter* filter, const Criterion* criterion,
                                           DbAbortTesterI* tester) const {
  const auto* const extent = GetImpl();
  if constexpr (hasFilters<Family>) {
    return extent->count(valueOrNull(filter), valueOrNull(criterion), tester);
  } else {
    return 0;
  }
}
template <class Family>
auto ExtentHandleC<Family>::CreateRefForUniqueId(std::uint32_t uniqueId) const -> Reference {
  return copyIn<Reference>(GetImpl()->create_ref_for_unique_id(uniqueId));
}
template <class Family>
bool ExtentHandleC<Family>::Find(Iterator& iterator, const Object& key, const Criterion* first,
                                 CompareTypeEnumT comparison, const Criterion* second) const {
  // The iterator and the key must have objects, while both criteria may be null. All arguments are
  // checked before the search starts.
  return GetImpl()->find(valueOf(iterator), valueOf(key), valueOrNull(first), comparison,
                         valueOrNull(second));
}
template <class Family>
d_ExtentC<typename Family::Class>* ExtentHandleC<Family>::GetImpl() const {
  return implOf<d_ExtentC<typename Family::Class>>(*this);
}

// ---- Filters, and other handles of several kinds

template <class Family>
FilterHandleC<Family>::~FilterHandleC() = default;
template <class Family>
FilterC<typename Family::Class>* FilterHandleC<Family>::GetImpl() const {
  // FilterC is the common base of the family's filters, so this finds filters of each kind and
  // lists alike. Select and AppendFilter rely on it.
  return implOf<FilterC<typename Family::Class>>(*this);
}

/// The object behind a filter list of the family.
template <class Family>
FilterListC<typename Family::Class>& listOf(const FilterListHandleC<Family>& handle) {
  // Asks for the list class itself, since the GetImpl of the filter base gives a FilterC, which
  // lacks the functions of a list.
  return *implOf<FilterListC<typename Family::Class>>(handle);
}

template <class Family>
FilterListHandleC<Family>::FilterListHandleC(bool ownsFilters) {
  hold<FilterListC<typename Family::Class>>(*this, ownsFilters);
}
template <class Family>
FilterListHandleC<Family>::FilterListHandleC(const FilterListHandleC& other) : Filter() {
  // The base is made anew and not copied from the other handle; the copied list comes from hold
  // alone.
  hold<FilterListC<typename Family::Class>>(*this, listOf(other));
}
template <class Family>
FilterListHandleC<Family>& FilterListHandleC<Family>::operator=(const FilterListHandleC& other) {
  listOf(*this) = listOf(other);
  return *this;
}
template <class Family>
FilterListHandleC<Family>::~FilterListHandleC() = default;
template <class Family>
DbAnyFilterC* FilterListHandleC<Family>::Clone() const {
  return heldHandle<DbAnyFilterC>(listOf(*this).clone());
}
template <class Family>
void FilterListHandleC<Family>::AppendFilter(Filter* filter) {
  // Fetched before the test, so a handle without a list raises even when the filter is null. A
  // null filter is otherwise ignored.
  auto& list = listOf(*this);
  if (filter) {
    // Passes the address of the object behind the filter's handle; no copy is made here.
    list.appendFilter(&valueOf(*filter));
  }
}
template <class Family>
auto FilterListHandleC<Family>::GetFirstFilter() -> Filter* {
  // Starts a walk that GetNextFilter continues. Neither takes a position, so the state of the walk
  // is kept behind the handle, and two walks over one list would disturb each other. Null from the
  // list comes out as null.
  return ownHandle<Filter>(listOf(*this).getFirstFilter());
}
template <class Family>
auto FilterListHandleC<Family>::GetNextFilter() -> Filter* {
  return ownHandle<Filter>(listOf(*this).getNextFilter());
}

template <class Kind>
KindHandleC<Kind>::KindHandleC(const KindHandleC& other) : Base() {
  hold<typename Kind::Class>(*this, valueOf(other));
}
template <class Kind>
KindHandleC<Kind>& KindHandleC<Kind>::operator=(const KindHandleC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
template <class Kind>
KindHandleC<Kind>::~KindHandleC() = default;
template <class Kind>
auto KindHandleC<Kind>::Clone() const -> Base* {
  // Copies with the constructor of Kind::Class, not with a clone function, so the copy has exactly
  // that class even if the object is of a derived one.
  return heldHandle<Base>(new typename Kind::Class(*GetImpl()));
}
template <class Kind>
typename Kind::Class* KindHandleC<Kind>::GetImpl() const {
  return implOf<typename Kind::Class>(*this);
}

// ---- Children

template <class Family>
ChildSetHandleC<Family>::~ChildSetHandleC() = default;
template <class Family>
void ChildSetHandleC<Family>::SetupIterator(const Criterion* criterion, Iterator& iterator) const {
  GetImpl()->setupIterator(valueOrNull(criterion), valueOf(iterator));
}
template <class Family>
std::uint32_t ChildSetHandleC<Family>::Cardinality() const {
  return GetImpl()->cardinality();
}
template <class Family>
bool ChildSetHandleC<Family>::IsEmpty() const {
  return GetImpl()->isEmpty();
}
template <class Family>
const DbObjectC* ChildSetHandleC<Family>::GetParent() const {
  // The owner's own handle, not a copy; const, so that a set doesn't give out its parent for
  // changes.
  return ownHandle<DbObjectC>(GetImpl()->getOwner());
}
template <class Family>
void ChildSetHandleC<Family>::Select(const Filter* filter, const Criterion* criterion,
                                     Iterator& iterator) const {
  GetImpl()->select(valueOrNull(filter), valueOrNull(criterion), valueOf(iterator));
}
template <class Family>
std::uint32_t ChildSetHandleC<Family>::Count(const Filter* filter) const {
  return GetImpl()->count(valueOrNull(filter));
}
template <class Family>
ChildSetC<typename Family::Class>* ChildSetHandleC<Family>::GetImpl() const {
  return implOf<ChildSetC<typename Family::Class>>(*this);
}

// For the class Transformation this declares ObjectHandleC<TransformationFamily> and its kin as
// instantiated in some other place, so a source that includes this file doesn't make their code
// again. The family's own source may still define them after this declaration. Where a class has
// no such definition, for example of an extent, the declaration costs nothing until somebody uses
// it; then the link fails.
#define SURVEYJOB_MADE_ELSEWHERE(ID, NAME, CRITERIA, FILTERS) \
  extern template class ObjectHandleC<NAME##Family>;          \
  extern template class ReferenceHandleC<NAME##Family>;       \
  extern template class IteratorHandleC<NAME##Family>;        \
  extern template class SortCriterionHandleC<NAME##Family>;   \
  extern template class ExtentHandleC<NAME##Family>;          \
  extern template class FilterHandleC<NAME##Family>;          \
  extern template class ChildSetHandleC<NAME##Family>;
// Applies the macro to the whole list of persistent classes, so a class added there is declared
// here without a further change. Of the four arguments only NAME is used.
SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_MADE_ELSEWHERE)
#undef SURVEYJOB_MADE_ELSEWHERE

}  // namespace ODM

/// The code of one handle class: of the template that it is made of, and its destructor.
#define SURVEYJOB_HANDLE(HANDLE, TEMPLATE, ARGUMENT) \
  template class TEMPLATE<ARGUMENT>;                 \
  HANDLE::~HANDLE() = default;

/// Of a class without extent: the object, with the functions that create one, and its reference.
#define SURVEYJOB_OBJECT(NAME)                                                                  \
  SURVEYJOB_HANDLE(Db##NAME##C, ObjectHandleC, NAME##Family)                                    \
  Db##NAME##C* Db##NAME##C::Create##NAME(DbDatabaseC* database) { return create(database); }    \
  Db##NAME##C* Db##NAME##C::Create##NAME(DbDatabaseC* database, const Db##NAME##C* prototype) { \
    return create(database, prototype);                                                         \
  }                                                                                             \
  SURVEYJOB_HANDLE(Db##NAME##RefC, ReferenceHandleC, NAME##Family)
/// Of any other class: also iterator, sort criterion and extent.
#define SURVEYJOB_FAMILY(NAME)                                                   \
  SURVEYJOB_OBJECT(NAME)                                                         \
  SURVEYJOB_HANDLE(Db##NAME##IteratorC, IteratorHandleC, NAME##Family)           \
  SURVEYJOB_HANDLE(Db##NAME##SortCriterionC, SortCriterionHandleC, NAME##Family) \
  SURVEYJOB_HANDLE(Db##NAME##ExtentC, ExtentHandleC, NAME##Family)
/// What a class with filters has beside these: their base and their list.
#define SURVEYJOB_FILTERS(NAME)                                    \
  SURVEYJOB_HANDLE(Db##NAME##FilterC, FilterHandleC, NAME##Family) \
  SURVEYJOB_HANDLE(Db##NAME##FilterListC, FilterListHandleC, NAME##Family)
/// One kind of filter, Db<NAME>C over the structure <NAME>Kind.
#define SURVEYJOB_KIND(NAME) SURVEYJOB_HANDLE(Db##NAME##C, KindHandleC, NAME##Kind)
/// The children of an object.
#define SURVEYJOB_SET(NAME) SURVEYJOB_HANDLE(Db##NAME##SetC, ChildSetHandleC, NAME##Family)
