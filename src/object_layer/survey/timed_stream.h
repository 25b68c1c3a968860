// One of the streams of objects that a walk merges by their times.
#pragma once

#include <optional>

#include "object_layer/core/extent.h"

namespace ODM {

double timeOf(const ZNTMeasurementC& measurement);
double timeOf(const PointResultC& result);
double timeOf(const FreeCodeC& code);
double timeOf(const FeatureResultC& result);
double timeOf(const TechnicalPointC& point);
double timeOf(const FeatureC& feature);

/// Copying and assigning one that was never selected raises ERR_Null_Pointer.
template <class T>
struct TimedStreamC {
  d_IteratorC<T> elements;
  d_RefC<T> current;           // the element that was read last
  std::optional<double> time;  // of the element on which the stream stands

  /// The filter may be null.
  void select(d_DatabaseC* database, const FilterC<T>* filter, std::uint32_t criterion,
              DbAbortTesterI* tester) {
    const SortCriterionC<T> order(SO_Ascending, criterion);
    d_ExtentC<T>(database).select(filter, &order, elements, tester);
  }
  void clear() {
    elements.setIteratorImpl(nullptr);
    current.clear();
    time.reset();
  }
  void move(bool forwards) { forwards ? elements.advance() : elements.stepBack(); }
  /// Takes the element on which the stream stands. What was deleted meanwhile is passed over.
  void read(bool forwards = true) {
    time.reset();
    for (; elements.not_done(); move(forwards)) {
      const d_RefC<T> element = elements.get_element();
      if (element.IsInDB()) {
        current = element;
        time = timeOf(*element.ptr());
        return;
      }
    }
  }
};

}  // namespace ODM
