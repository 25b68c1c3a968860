// What the persistent classes share: attributes that check what they are given, generic results
// that belong to an object, sets of children, and the frame of filters.
//
// A class derives from PersistentC, lists its references, results and single values in listParts,
// and has setters of one line:
//
//   void AbstractPointC::setPointId(const wchar_t* id) { setText(pointId_, id); }
#pragma once

#include <surveyjob/values.h>

#include <cstring>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "object_layer/core/classes.h"
#include "object_layer/core/extent.h"
#include "object_layer/core/filter.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/core/handles.h"
#include "object_layer/core/object.h"
#include "object_layer/core/raise.h"

namespace ODM {

// ---- Attributes

/// ERR_Text_Too_Long, with the text and its limit: it may be one of thousands in an import.
[[noreturn]] void refuseText(const wchar_t* text, std::uint32_t limit);

/// The text, when it has at most N 16-bit units; ERR_Text_Too_Long otherwise. Null is the empty
/// text.
template <std::uint32_t N>
WStringC<N> checkedText(const wchar_t* text) {
  if (text && WStringC<N>::wstrlen(text) > N) {
    refuseText(text, N);
  }
  return WStringC<N>(text);
}
/// The same for at most `limit` bytes.
std::string checkedText(const char* text, std::size_t limit);
/// Its first `limit` bytes.
inline std::string cutText(const char* text, std::size_t limit) {
  return !text ? std::string() : std::string(text, strnlen(text, limit));
}

/// A bit named in both arguments ends up clear.
inline std::uint32_t modifiedFlags(std::uint32_t flags, std::uint32_t set, std::uint32_t clear) {
  return (flags | set) & ~clear;
}

/// The base of the persistent class T.
template <class T>
class PersistentC : public d_ObjectC {
public:
  API::BaseC* GetApiBase() const override {
    return apiHandle(*this, HandleRole::object, ClassTraits<T>::id);
  }
  d_ObjectC* clone() const override { return new T(static_cast<const T&>(*this)); }

protected:
  PersistentC() : d_ObjectC(ClassTraits<T>::id) {}
  PersistentC(const PersistentC&) : d_ObjectC(ClassTraits<T>::id) {}
  PersistentC& operator=(const PersistentC&) = default;

  /// Setters. What is refused changes nothing and marks nothing.
  template <class Value>
  void set(Value& attribute, const std::type_identity_t<Value>& value) {
    mark_modified();
    attribute = value;
  }
  template <std::uint32_t N>
  void setText(WStringC<N>& attribute, const wchar_t* text) {
    set(attribute, checkedText<N>(text));
  }
  void setText(std::string& attribute, const char* text, std::size_t limit) {
    set(attribute, checkedText(text, limit));
  }
  /// ERR_Foreign_Reference for a reference into another database.
  template <class Reference>
  void setReference(Reference& attribute, const std::type_identity_t<Reference>& reference) {
    checkDatabase(reference);
    set(attribute, reference);
  }
  /// For an assignment: what leads into another database than this object's becomes null.
  template <class Reference>
  void takeReference(Reference& attribute, const Reference& reference) {
    attribute = reference;
    if (!belongsToSameDB(attribute)) {
      attribute.clear();
    }
  }
  void modifyFlags(std::uint32_t& flags, std::uint32_t toSet, std::uint32_t toClear) {
    set(flags, modifiedFlags(flags, toSet, toClear));
  }

  /// For an attribute that a getter hands out: whoever has it may have changed it before he told
  /// the object, and only the storage still knows what it was.
  template <class Class, class Value>
  void takeStored(d_ObjectC& image, Value Class::* attribute) const {
    if (const std::unique_ptr<d_ObjectC> stored = readStored()) {
      static_cast<Class&>(image).*attribute = static_cast<const Class&>(*stored).*attribute;
    }
  }

  void checkDatabase(const d_Ref_AnyC& reference) const {
    if (!belongsToSameDB(reference)) {
      raise(ERR_Foreign_Reference);
    }
  }
};

// ---- Generic results

/// The generic result of an object, if it has one: the object owns and observes it. Changes of the
/// result mark the object as modified.
class OwnedResultC : private GenericResultObserverI {
public:
  explicit OwnedResultC(d_ObjectC& owner, std::uint32_t capacity = GenericResultC::defaultCapacity)
      : owner_(owner), capacity_(capacity) {}
  /// With a copy of another object's result.
  OwnedResultC(d_ObjectC& owner, const OwnedResultC& other);
  /// From storage: owns the given result, or none.
  OwnedResultC(d_ObjectC& owner, std::unique_ptr<GenericResultC> result,
               std::uint32_t capacity = GenericResultC::defaultCapacity);
  OwnedResultC(const OwnedResultC&) = delete;
  /// Takes a copy of the other one's result. Does not mark the object.
  OwnedResultC& operator=(const OwnedResultC& other);
  ~OwnedResultC() override;

  /// Makes one of the given type when there is none; marks the object then.
  GenericResultC* get(const char* resultType);
  GenericResultC* peek() const { return result_; }
  /// Marks the object, then owns the given result, or none. What belongs to another object is
  /// copied.
  void set(GenericResultC* result);

private:
  friend class PartsC;

  void notify(std::uint32_t kind, GenericResultC* result) override;
  void replace(GenericResultC* result) noexcept;

  d_ObjectC& owner_;
  std::uint32_t capacity_;  // of the results that it makes
  GenericResultC* result_ = nullptr;
};

// ---- Filters

/// The object; ERR_Null_Pointer for null.
template <class T>
T& requiredObject(T* object) {
  if (!object) {
    raise(ERR_Null_Pointer);
  }
  return *object;
}
/// One of the values that a filter asks for; ERR_Out_Of_Range for a place behind the last one.
template <class Value>
const Value& valueAt(const std::vector<Value>& values, std::uint32_t index) {
  if (index >= values.size()) {
    raise(ERR_Out_Of_Range);
  }
  return values[index];
}

/// What all filters of a kind share. The storage evaluates them, unless a class has a test of its
/// own: what is left to this one passes nothing.
template <class Filter, class T, FilterTypeEnumT number>
class KindOfFilterC : public FilterC<T> {
public:
  static constexpr FilterTypeEnumT kind = number;

  API::BaseC* GetApiBase() const override { return apiHandle(*this, HandleRole::filter, kind); }
  FilterC<T>* clone() const override { return new Filter(static_cast<const Filter&>(*this)); }
  using FilterC<T>::meets_condition;
  bool meets_condition(const T*) const override { return false; }

protected:
  KindOfFilterC() : FilterC<T>(kind) {}
};

/// Looks at the bits of a status word: what has a bit of the negative mask is out. What the
/// positive mask asks for depends on the class.
template <class Filter, class T, FilterTypeEnumT kind>
class MaskFilterC : public KindOfFilterC<Filter, T, kind> {
public:
  std::uint32_t getPositiveMask() const { return positive_; }
  void setPositiveMask(std::uint32_t mask) { positive_ = mask; }
  std::uint32_t getNegativeMask() const { return negative_; }
  void setNegativeMask(std::uint32_t mask) { negative_ = mask; }

protected:
  MaskFilterC(std::uint32_t positive, std::uint32_t negative)
      : positive_(positive), negative_(negative) {}

  bool hasAll(std::uint32_t status) const {
    return (status & negative_) == 0 && (status & positive_) == positive_;
  }
  bool hasAny(std::uint32_t status) const {
    return (status & negative_) == 0 && (positive_ == 0 || (status & positive_) != 0);
  }

private:
  std::uint32_t positive_;
  std::uint32_t negative_;
};

/// By the creator application. Looks at unique ids only: null finds the objects without one.
template <class Filter, class T, FilterTypeEnumT kind>
class CreatorFilterC : public KindOfFilterC<Filter, T, kind> {
public:
  explicit CreatorFilterC(const d_RefC<ApplicationC>& application = {})
      : application_(application) {}

  using KindOfFilterC<Filter, T, kind>::meets_condition;
  bool meets_condition(const T* object) const override {
    return requiredObject(object).getCreatorApplication().hasNumberOf(application_);
  }

  const d_RefC<ApplicationC>& getApplication() const { return application_; }
  void setApplication(const d_RefC<ApplicationC>& application) { application_ = application; }

private:
  d_RefC<ApplicationC> application_;
};

/// By the parent.
template <class Filter, class T, FilterTypeEnumT kind, class Parent>
class ParentFilterC : public KindOfFilterC<Filter, T, kind> {
public:
  /// ERR_Wrong_Type for a reference to an object of another class.
  explicit ParentFilterC(const d_Ref_AnyC& parent) : parent_(parent) {}

  const d_RefC<Parent>& getParent() const { return parent_; }
  void setParent(const d_Ref_AnyC& parent) { parent_ = d_RefC<Parent>(parent); }

private:
  d_RefC<Parent> parent_;
};

// ---- Children

/// The children of an object that are of class T. The class says which filter finds them.
template <class T>
class ChildSetC : public ResultSet_BaseC {
public:
  API::BaseC* GetApiBase() const override {
    return apiHandle(*this, HandleRole::childSet, ClassTraits<T>::id);
  }

  void setupIterator(const SortCriterionC<T>* criterion, d_IteratorC<T>& iterator) const {
    selectChildren(nullptr, criterion, iterator);
  }
  /// Without a criterion in the set's own order.
  void select(FilterC<T>* filter, const SortCriterionC<T>* criterion,
              d_IteratorC<T>& iterator) const {
    selectChildren(filter, criterion ? criterion : &order_, iterator);
  }
  std::uint32_t count(FilterC<T>* filter) const {
    d_DatabaseC* database = getOwnerDatabase();
    if (!database) {
      return 0;
    }
    const std::unique_ptr<FilterC<T>> children = childrenFilter(filter);
    return d_ExtentC<T>(database).count(children.get(), &order_);
  }
  std::uint32_t cardinality() const { return count(nullptr); }
  bool isEmpty() const {
    d_IteratorC<T> iterator;
    select(nullptr, nullptr, iterator);
    return !iterator.not_done();
  }

protected:
  ChildSetC(const d_ObjectC* owner, std::uint32_t criterion)
      : ResultSet_BaseC(owner), order_(SO_Ascending, criterion) {}

  /// A new filter for the children of getOwner().
  virtual std::unique_ptr<FilterC<T>> parentFilter() const = 0;

private:
  /// Both filters, or the parent's alone.
  std::unique_ptr<FilterC<T>> childrenFilter(FilterC<T>* filter) const {
    std::unique_ptr<FilterC<T>> parent = parentFilter();
    if (!filter) {
      return parent;
    }
    auto both = std::make_unique<FilterListC<T>>(true);
    both->appendFilter(parent.get());
    both->appendFilter(filter);
    return both;
  }
  void selectChildren(FilterC<T>* filter, const SortCriterionC<T>* criterion,
                      d_IteratorC<T>& iterator) const {
    d_DatabaseC* database = getOwnerDatabase();
    if (!database) {
      iterator.setIteratorImpl(new IteratorImplForEmptySetC);
      return;
    }
    const std::unique_ptr<FilterC<T>> children = childrenFilter(filter);
    d_ExtentC<T>(database).select(children.get(), criterion, iterator);
  }

  SortCriterionC<T> order_;
};

/// A set whose filter needs to know the owner only.
template <class T, class ParentFilter, std::uint32_t criterion>
class ChildrenC : public ChildSetC<T> {
public:
  explicit ChildrenC(const d_ObjectC* owner) : ChildSetC<T>(owner, criterion) {}

protected:
  std::unique_ptr<FilterC<T>> parentFilter() const override {
    return std::make_unique<ParentFilter>(d_Ref_AnyC(this->getOwner()));
  }
};

/// An object's own set of children, made on the first request: the class of the object need not
/// know the declaration of the set. Copies and assignments of the object leave each one its own.
template <class Set>
class OwnSetC {
public:
  OwnSetC() = default;
  OwnSetC(const OwnSetC&) {}
  OwnSetC& operator=(const OwnSetC&) { return *this; }

  /// The arguments are those of the set's constructor, the owner first.
  template <class... Arguments>
  const Set& get(const Arguments&... arguments) const {
    if (!set_) {
      set_ = std::make_shared<Set>(arguments...);
    }
    return *set_;
  }

private:
  mutable std::shared_ptr<Set> set_;  // never shared; it can delete what is only declared
};

}  // namespace ODM
