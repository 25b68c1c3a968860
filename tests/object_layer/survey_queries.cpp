/*
 * Teaches storages kept in memory to answer the queries on survey objects, with filters and sort
 * orders written as plain functions. teachSurveyQueries() registers each under its number; the
 * storages call them later with objects and filters of general types, which the wrappers cast
 * back. A number must therefore be registered with the types that belong to it.
 */
#include "object_layer/survey_queries.h"

#include <algorithm>
#include <string>

#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point_filters.h"
#include "object_layer/survey/timed_stream.h"
#include "object_layer/survey/znt_measurement.h"

namespace surveyjob::test {

using namespace ODM;

namespace {

// An empty text or a star lets each point pass. Otherwise the id must match exactly, and the point
// needs an abstract point, because its id is read from there.
bool passesId(const TechPointIdFilterC& filter, const TechnicalPointC& point) {
  const std::wstring comparison = filter.getComparisonString();
  return comparison.empty() || comparison == L"*" ||
         comparison == point.getAbstractPoint()->getPointId();
}

// The positive bits must all be set and the negative ones all be clear; a mask of 0 demands
// nothing.
bool passesStatus(const TechPointStatusFilterC& filter, const TechnicalPointC& point) {
  const std::uint32_t positive = filter.getPositiveMask();
  return (point.getStatus() & positive) == positive &&
         (point.getStatus() & filter.getNegativeMask()) == 0;
}

bool passesClass(const TechPointCoordinateClassFilterC& filter, const TechnicalPointC& point) {
  // The place in this list is the number of the bit in the filter: class 50 is bit 0, class 35 is
  // bit 5. The order must therefore stay as it is.
  constexpr PositionC::CoordinateClassEnumT classes[] = {50, 15, 20, 25, 30, 35, 40, 45};
  const auto bit = std::find(classes, std::end(classes), point.getCoordinateClass()) - classes;
  return (filter.getCoordinateClass() >> bit & 1) != 0;
}

bool passesParent(const PointResParentFilterC& filter, const PointResultC& result) {
  return result.getApplication() == filter.getParent();
}

bool passesFeatureParent(const FeatureResParentFilterC& filter, const FeatureResultC& result) {
  return result.getApplication() == filter.getParent();
}

template <class Filter, class T>
void teachFilter(MemoryStorages& storages, FilterTypeEnumT kind,
                 bool (*passes)(const Filter&, const T&)) {
  // Captures the function pointer by value, as the lambda outlives this call. The casts are
  // unchecked and rely on the kind.
  storages.setFilterTest(kind, [passes](const AnyFilterC& filter, const d_ObjectC& object) {
    return passes(static_cast<const Filter&>(filter), static_cast<const T&>(object));
  });
}

// Orders: by time, and by the application and time.
template <class T>
void teachOrders(MemoryStorages& storages, std::uint32_t byTime, std::uint32_t ofApplication,
                 const d_RefC<ApplicationC>& (T::*application)() const) {
  storages.setSortKey<T>(byTime, [](const d_ObjectC& object) {
    return std::vector<double>{timeOf(static_cast<const T&>(object))};
  });
  storages.setSortKey<T>(ofApplication, [application](const d_ObjectC& object) {
    const T& item = static_cast<const T&>(object);
    // The number of the application as a double, which holds 32-bit numbers exactly. Being first
    // in the key, it groups the items, and the time decides within a group.
    const double parent = (item.*application)().getObjectId().getUniqueId();
    return std::vector<double>{parent, timeOf(item)};
  });
}

}  // namespace

void teachSurveyQueries(MemoryStorages& storages) {
  teachFilter(storages, 1, passesId);
  teachFilter(storages, 2, passesStatus);
  teachFilter(storages, 3, passesClass);
  teachFilter(storages, 203, passesParent);
  teachFilter(storages, 1403, passesFeatureParent);
  // A number for classes that have no order by time here; teachOrders() still registers one under
  // it.
  constexpr std::uint32_t none = 99;
  // The class to sort is deduced from the getter, so the numbers in front apply to that class
  // alone.
  teachOrders(storages, 2, 3, &TechnicalPointC::getCreatorApplication);
  teachOrders(storages, 1, 2, &FreeCodeC::getCreatorApplication);
  teachOrders(storages, 2, 4, &FeatureC::getCreatorApplication);
  teachOrders(storages, none, 3, &PointResultC::getApplication);
  teachOrders(storages, none, 2, &ZNTMeasurementC::getApplication);
  teachOrders(storages, none, 2, &FeatureResultC::getApplication);
}

}  // namespace surveyjob::test
