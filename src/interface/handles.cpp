/*
 * Implements the base handles for objects, references, iterators, extents, filters and sort
 * criteria. A handle is given its object-layer counterpart by hold, and GetImpl() fetches it back
 * in the right type for the forwarding methods. Assignments write into the counterpart already
 * held instead of replacing it. Deleting an object needs the most care, because the handle and the
 * database object may or may not go together.
 */
#include <surveyjob/handles.h>

#include "interface/templates.h"

namespace ODM {

// The caller's file and line are passed on so that the error names the place where the object was
// lacking, not this function.
void raiseWithoutObject(const char* file, std::uint32_t line) {
  DbErrorC::throwSpecializedError(ERR_Null_Pointer,
                                  "API-Wrapper-Class: in GetImpl(void)-Function: cannot "
                                  "'dynamic_cast' from OO-Layer-Object",
                                  "", file, line);
}

// ---- Objects

DbObjectC::~DbObjectC() = default;
void DbObjectC::mark_modified() { valueOf(*this).mark_modified(); }
// A null pointer is ignored. An object with a null id is not in the database, so only the handle
// is deleted. A database object is deleted through d_ObjectC, which takes its own handle with it;
// a further handle to the same object is not covered by that and is deleted separately.
void DbObjectC::DeleteObject(DbObjectC* object) {
  if (!object) {
    return;
  }
  d_ObjectC* const impl = object->GetImpl();
  // Both flags are worked out before deleteObject, because impl must not be read after it.
  const bool isInDatabase = impl && !impl->getObjectId().isNull();
  const bool isOwn = impl && impl->API::ImplObjectC::GetApiBase() == object;
  if (isInDatabase) {
    d_ObjectC::deleteObject(impl);
  }
  if (!isInDatabase || !isOwn) {  // the object's own handle has gone with it
    delete object;
  }
}
bool DbObjectC::belongsToSameDB(const DbRefAnyC& reference) const {
  return valueOf(*this).belongsToSameDB(valueOf(reference));
}
std::uint32_t DbObjectC::GetUniqueId() const { return valueOf(*this).getObjectId().getUniqueId(); }
// Gives null for a handle without an object instead of going on to implOf. DeleteObject relies on
// this when it tests impl.
d_ObjectC* DbObjectC::GetImpl() const {
  return API::BaseC::GetImpl() ? implOf<d_ObjectC>(*this) : nullptr;
}

// ---- References

DbRefAnyC::DbRefAnyC() { hold<d_Ref_AnyC>(*this); }
// valueOrNull lets a null object through, so a reference can be built from a null pointer.
DbRefAnyC::DbRefAnyC(DbObjectC* object) { hold<d_Ref_AnyC>(*this, valueOrNull(object)); }
// The base is default-constructed, not copied; the new handle then holds a d_Ref_AnyC of its own
// built from the other's value.
DbRefAnyC::DbRefAnyC(const DbRefAnyC& other) : API::BaseC() {
  hold<d_Ref_AnyC>(*this, valueOf(other));
}
DbRefAnyC& DbRefAnyC::operator=(const DbRefAnyC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbRefAnyC::~DbRefAnyC() = default;
void DbRefAnyC::Clear() { GetImpl()->clear(); }
void DbRefAnyC::DeleteObject() { GetImpl()->delete_object(); }
bool DbRefAnyC::IsNull() const { return GetImpl()->is_null(); }
bool DbRefAnyC::IsInDB() const { return GetImpl()->IsInDB(); }
d_Ref_AnyC* DbRefAnyC::GetImpl() const { return implOf<d_Ref_AnyC>(*this); }

// ---- Iterators and extents

DbIterator_Ref_BaseC::DbIterator_Ref_BaseC() { hold<d_Iterator_Ref_BaseC>(*this); }
// The source is ignored: a copy starts out like a default-constructed iterator. Only assignment
// carries over the other iterator's state.
DbIterator_Ref_BaseC::DbIterator_Ref_BaseC(const DbIterator_Ref_BaseC&) : DbIterator_Ref_BaseC() {}
DbIterator_Ref_BaseC& DbIterator_Ref_BaseC::operator=(const DbIterator_Ref_BaseC& other) {
  if (this != &other) {
    *GetImpl() = valueOf(other);
  }
  return *this;
}
DbIterator_Ref_BaseC::~DbIterator_Ref_BaseC() = default;
void DbIterator_Ref_BaseC::Reset(bool fromEnd) { GetImpl()->reset(fromEnd); }
bool DbIterator_Ref_BaseC::Not_done() const { return GetImpl()->not_done(); }
void DbIterator_Ref_BaseC::Advance() { GetImpl()->advance(); }
void DbIterator_Ref_BaseC::StepBack() { GetImpl()->stepBack(); }
d_Iterator_Ref_BaseC* DbIterator_Ref_BaseC::GetImpl() const {
  return implOf<d_Iterator_Ref_BaseC>(*this);
}

DbExtentBaseC::~DbExtentBaseC() = default;
std::uint32_t DbExtentBaseC::Cardinality() const { return GetImpl()->cardinality(); }
bool DbExtentBaseC::IsEmpty() const { return GetImpl()->is_empty(); }
d_Extent_BaseC* DbExtentBaseC::GetImpl() const { return implOf<d_Extent_BaseC>(*this); }

// ---- Filters and sort criteria

DbAnyFilterC::~DbAnyFilterC() = default;
FilterTypeEnumT DbAnyFilterC::GetFilterType() const { return GetImpl()->getFilterType(); }
bool DbAnyFilterC::IsFilterList() const { return GetImpl()->isFilterList(); }
AnyFilterC* DbAnyFilterC::GetImpl() const { return implOf<AnyFilterC>(*this); }

DbAnyFilterListC::DbAnyFilterListC() { hold<AnyFilterListC>(*this); }
DbAnyFilterListC::DbAnyFilterListC(const DbAnyFilterListC& other) : DbAnyFilterC() {
  hold<AnyFilterListC>(*this, valueOf(other));
}
DbAnyFilterListC& DbAnyFilterListC::operator=(const DbAnyFilterListC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbAnyFilterListC::~DbAnyFilterListC() = default;
DbAnyFilterC* DbAnyFilterListC::Clone() const {
  return heldHandle<DbAnyFilterC>(GetImpl()->clone());
}
void DbAnyFilterListC::AppendFilter(DbAnyFilterC* filter) {
  // The list is fetched before the null test, so GetImpl() runs even if there is nothing to
  // append. A null filter leaves the list unchanged.
  AnyFilterListC* const list = GetImpl();
  if (filter) {
    list->appendFilter(&valueOf(*filter));
  }
}
DbAnyFilterC* DbAnyFilterListC::GetFirstFilter() {
  return ownHandle<DbAnyFilterC>(GetImpl()->getFirstFilter());
}
// No position is passed in, so it has to be kept behind the list. Two interleaved loops over the
// same list would therefore disturb each other.
DbAnyFilterC* DbAnyFilterListC::GetNextFilter() {
  return ownHandle<DbAnyFilterC>(GetImpl()->getNextFilter());
}
AnyFilterListC* DbAnyFilterListC::GetImpl() const { return implOf<AnyFilterListC>(*this); }

DbAnySortCriterionC::DbAnySortCriterionC(SortorderEnumT order) {
  hold<AnySortCriterionC>(*this, order);
}
DbAnySortCriterionC::DbAnySortCriterionC(const DbAnySortCriterionC& other) : API::BaseC() {
  hold<AnySortCriterionC>(*this, valueOf(other));
}
DbAnySortCriterionC& DbAnySortCriterionC::operator=(const DbAnySortCriterionC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbAnySortCriterionC::~DbAnySortCriterionC() = default;
AnySortCriterionC* DbAnySortCriterionC::GetImpl() const { return implOf<AnySortCriterionC>(*this); }

}  // namespace ODM
