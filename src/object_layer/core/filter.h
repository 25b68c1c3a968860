// Conditions and orders of queries. The storage evaluates what it can of a filter; the rest is
// tested in memory.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <algorithm>
#include <vector>

#include "object_layer/core/handles.h"
#include "object_layer/core/object.h"

namespace ODM {

class AnyFilterC : public API::ImplObjectC {
public:
  using Filters = std::vector<AnyFilterC*>;

  /// Null raises ERR_Null_Pointer, an object of another class than the filter's ERR_Wrong_Type.
  virtual bool meets_condition(const d_ObjectC* object) const = 0;
  /// A new copy, which the caller owns; null for an untyped list.
  virtual AnyFilterC* clone() const = 0;
  /// The filters of a list in their order; null for a single filter.
  virtual const Filters* getFilters() const { return nullptr; }
  /// Whether a query with this filter can be sorted by place.
  virtual bool allowsSpatialSort() const { return false; }

  /// The kind of filter: the base number of its class for a list, a number above it for others.
  FilterTypeEnumT getFilterType() const { return filterType_; }
  bool isFilterList() const { return getFilters() != nullptr; }

  static void checkObjectClass(const d_ObjectC* object, DomainClassIDEnumT classId);

protected:
  explicit AnyFilterC(FilterTypeEnumT filterType) : filterType_(filterType) {}

private:
  FilterTypeEnumT filterType_;
};

/// Holds when all of its filters hold; so an empty list admits every object.
class AnyFilterListC : public AnyFilterC {
public:
  /// An owning list keeps clones, another one the caller's filters.
  explicit AnyFilterListC(bool ownsFilters = false) : AnyFilterC(0), owns_(ownsFilters) {}
  AnyFilterListC(const AnyFilterListC& other);
  AnyFilterListC& operator=(const AnyFilterListC& other);
  ~AnyFilterListC() override;
  API::BaseC* GetApiBase() const override;

  bool meets_condition(const d_ObjectC* object) const override;
  AnyFilterC* clone() const override { return nullptr; }
  const Filters* getFilters() const override { return &filters_; }

  bool ownsFilters() const { return owns_; }
  void appendFilter(AnyFilterC* filter);  // ERR_Null_Reference for null
  /// Null at the end, and on a new or copied list until getFirstFilter was called.
  AnyFilterC* getFirstFilter();
  AnyFilterC* getNextFilter();

private:
  Filters filters_;
  std::size_t cursor_ = 0;  // the filter that getNextFilter gives; 0 before the first one
  bool owns_;
};

/// A filter for objects of one class.
template <class T>
class FilterC : public AnyFilterC {
public:
  bool meets_condition(const d_ObjectC* object) const override {
    checkObjectClass(object, ClassTraits<T>::id);
    return meets_condition(static_cast<const T*>(object));
  }
  virtual bool meets_condition(const T* object) const = 0;
  FilterC* clone() const override = 0;

protected:
  using AnyFilterC::AnyFilterC;
};

/// A list of filters for objects of one class; E is the base number of their kinds. It has at most
/// one filter of each kind.
template <class T, FilterTypeEnumT E = ClassTraits<T>::filterBase>
class FilterListC : public FilterC<T> {
public:
  explicit FilterListC(bool ownsFilters = false) : FilterC<T>(E), list_(ownsFilters) {}
  API::BaseC* GetApiBase() const override {
    return apiHandle(*this, HandleRole::filterList, ClassTraits<T>::id);
  }

  using FilterC<T>::meets_condition;
  bool meets_condition(const T* object) const override { return list_.meets_condition(object); }
  FilterListC* clone() const override {
    auto copy = std::make_unique<FilterListC>(true);
    for (AnyFilterC* filter : *getFilters()) {
      copy->list_.appendFilter(filter);
    }
    return copy.release();
  }
  const AnyFilterC::Filters* getFilters() const override { return list_.getFilters(); }
  bool allowsSpatialSort() const override {
    return std::ranges::any_of(*getFilters(), &AnyFilterC::allowsSpatialSort);
  }

  /// Takes the filters of another list one by one, up to the first clash. ERR_Null_Reference for
  /// null, ERR_Filters_Clash for a second filter of a kind. Returns the first filter.
  FilterC<T>* appendFilter(FilterC<T>* filter) {
    appendTyped(list_, filter, E);
    return getFirstFilter();
  }
  FilterC<T>* getFirstFilter() { return static_cast<FilterC<T>*>(list_.getFirstFilter()); }
  FilterC<T>* getNextFilter() { return static_cast<FilterC<T>*>(list_.getNextFilter()); }

private:
  AnyFilterListC list_;
};

/// The rules of a typed list whose filters have kinds above the base number.
void appendTyped(AnyFilterListC& list, AnyFilterC* filter, FilterTypeEnumT base);

class AnySortCriterionC : public API::ImplObjectC {
public:
  explicit AnySortCriterionC(SortorderEnumT order = SO_Ascending) : order_(order) {}
  API::BaseC* GetApiBase() const override;

  SortorderEnumT getSortOrder() const { return order_; }
  std::uint32_t getSortCriterion() const { return criterion_; }

protected:
  AnySortCriterionC(SortorderEnumT order, std::uint32_t criterion)
      : order_(order), criterion_(criterion) {}

private:
  SortorderEnumT order_;
  std::uint32_t criterion_ = 0;  // typed criteria only
};

template <class T>
class SortCriterionC : public AnySortCriterionC {
public:
  /// A criterion that the class does not have becomes 0.
  explicit SortCriterionC(SortorderEnumT order = SO_Ascending, std::uint32_t criterion = 0)
      : AnySortCriterionC(order, static_cast<std::int32_t>(criterion) < ClassTraits<T>::sortCriteria
                                     ? criterion
                                     : 0) {}
  API::BaseC* GetApiBase() const override {
    return apiHandle(*this, HandleRole::sortCriterion, ClassTraits<T>::id);
  }
};

}  // namespace ODM
