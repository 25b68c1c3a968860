/*
 * Collects the values of one ordinate with their weights and derives the mean, the residuals and
 * the variance of the mean. Each value is stored twice: as it is averaged and as it is in the
 * comparison system, where the spread is measured. The ellipsoidal variant shifts longitudes on
 * the way in and back on the way out, so reset must precede a new set of values and residuals need
 * the shift of the current one.
 */
#include "object_layer/averaging/ordinate_calculators.h"

#include <numbers>

namespace ODM {

namespace {

constexpr double pi = std::numbers::pi;

double ordinateOf(const CoordinatePointC& point, std::uint32_t ordinate) {
  switch (ordinate) {
    case 1:
      return point.x;
    case 2:
      return point.y;
    case 3:
      return point.z;
    default:
      return 0;
  }
}

float cofactorOf(const QMatrixC& cofactors, std::uint32_t ordinate) {
  switch (ordinate) {
    case 1:
      return cofactors.q11;
    case 2:
      return cofactors.q22;
    case 3:
      return cofactors.q33;
    default:
      return 0;
  }
}

// From -pi to below pi, for angles at most one turn outside.
double normalised(double angle) {
  return angle >= pi ? angle - 2 * pi : angle < -pi ? angle + 2 * pi : angle;
}

}  // namespace

AvrgOrdCalculatorC::~AvrgOrdCalculatorC() = default;
AvrgOrdCalculatorGridC::~AvrgOrdCalculatorGridC() = default;
AvrgOrdCalculatorEllipsoidalC::~AvrgOrdCalculatorEllipsoidalC() = default;

void AvrgOrdCalculatorC::addEntry(const AveragePointListEntryC& entry) {
  const PositionC& position = entry.homogenisedPosition;
  // Goes through the virtual addValue, which lets the ellipsoidal calculator shift a longitude
  // first.
  addValue(ordinateOf(position.point, ordinate_), ordinateOf(entry.cachePosition.point, ordinate_),
           cofactorOf(position.quality.cofactors, ordinate_), position.quality.standardDeviation);
}

void AvrgOrdCalculatorC::addValue(double value, double comparisonValue, float cofactor,
                                  float standardDeviation) {
  values_.push_back(
      {isWeighted ? weightOf(cofactor, standardDeviation) : 1, value, comparisonValue});
  // The stored mean no longer covers all values.
  isMeanValid_ = false;
}

double AvrgOrdCalculatorC::getMean() {
  if (!isMeanValid_ && !values_.empty()) {
    double sum = 0, weights = 0;
    for (const ValueC& each : values_) {
      sum += each.weight * each.value;
      weights += each.weight;
    }
    mean_ = sum / weights;
    isMeanValid_ = true;
  }
  return mean_;
}

double AvrgOrdCalculatorC::getResidual(double a, double b) const {
  return ordinate_ >= 1 && ordinate_ <= 3 ? a - b : 0;
}

void AvrgOrdCalculatorC::storeResidual(const PositionC& mean, AveragePointListEntryC& entry) const {
  // Also keeps the index into diffOrd within its three elements.
  if (ordinate_ >= 1 && ordinate_ <= 3) {
    entry.diffOrd[ordinate_ - 1] = getResidual(
        ordinateOf(mean.point, ordinate_), ordinateOf(entry.homogenisedPosition.point, ordinate_));
  }
}

void AvrgOrdCalculatorC::reset() {
  values_.clear();
  mean_ = 0;
  isMeanValid_ = false;
}

double AvrgOrdCalculatorC::getVarianceOfMean(const PositionC& mean) const {
  if (values_.size() < 2) {
    return 0;
  }
  const double x = ordinateOf(mean.point, ordinate_);
  double sum = 0, weights = 0;
  for (const ValueC& each : values_) {
    const double difference = x - each.comparisonValue;
    sum += each.weight * difference * difference;
    weights += each.weight;
  }
  // Unweighted values 10, 12 and 14 around 12 give 8 / (2 * 3), about 1.33.
  return sum / (static_cast<double>(values_.size() - 1) * weights);
}

void AvrgOrdCalculatorEllipsoidalC::addValue(double value, double comparisonValue, float cofactor,
                                             float standardDeviation) {
  if (isLongitude()) {
    // The first value fixes the shift for the whole set. If it is 3.1, the shift is -pi: 3.1 and
    // -3.1 become about -0.04 and 0.04 and average to 0, which getMean turns back into half a
    // turn.
    if (getCount() == 0) {
      if (value > pi / 2 && value <= pi) {
        offset_ = -pi;
      } else if (value >= -pi && value < -pi / 2) {
        offset_ = pi;
      }
    }
    value = normalised(value + offset_);
  }
  // The comparison value is not shifted, as it is no angle but a plane coordinate.
  AvrgOrdCalculatorC::addValue(value, comparisonValue, cofactor, standardDeviation);
}

double AvrgOrdCalculatorEllipsoidalC::getMean() {
  const double mean = AvrgOrdCalculatorC::getMean();
  return isLongitude() ? normalised(mean - offset_) : mean;
}

double AvrgOrdCalculatorEllipsoidalC::getResidual(double a, double b) const {
  // Both angles are shifted before the subtraction, so two longitudes on either side of the end
  // differ by a little and not by a whole turn.
  return isLongitude() ? normalised(a + offset_) - normalised(b + offset_)
                       : AvrgOrdCalculatorC::getResidual(a, b);
}

void AvrgOrdCalculatorEllipsoidalC::reset() {
  offset_ = 0;
  AvrgOrdCalculatorC::reset();
}

}  // namespace ODM
