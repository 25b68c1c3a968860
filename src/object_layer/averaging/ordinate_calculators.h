// The weighted mean of one ordinate, the residuals and the variance.
#pragma once

#include <surveyjob/values.h>

#include <vector>

#include "object_layer/averaging/average_point_list.h"

namespace ODM {

class AvrgOrdCalculatorC {
public:
  /// The ordinate is 1, 2 or 3; of any other one everything is 0.
  explicit AvrgOrdCalculatorC(std::uint32_t ordinate, bool weighted = false)
      : isWeighted(weighted), ordinate_(ordinate) {}
  AvrgOrdCalculatorC(const AvrgOrdCalculatorC&) = delete;
  virtual ~AvrgOrdCalculatorC();

  /// Takes the homogenised position; the cache position is where spreads are measured.
  virtual void addEntry(const AveragePointListEntryC& entry);
  virtual void addValue(double value, double comparisonValue, float cofactor,
                        float standardDeviation);
  virtual double getMean();  // 0 without values
  virtual double getResidual(double a, double b) const;
  virtual void storeResidual(const PositionC& mean, AveragePointListEntryC& entry) const;
  virtual void reset();
  /// The variance of the mean, which is given as it is where spreads are measured.
  double getVarianceOfMean(const PositionC& mean) const;

  std::uint32_t getCount() const { return static_cast<std::uint32_t>(values_.size()); }
  /// What a value with this quality counts; may be no finite number.
  static double weightOf(float cofactor, float standardDeviation) {
    return 1 / (double{standardDeviation} * standardDeviation * cofactor);
  }

  bool isWeighted;  // without weights every value counts 1

protected:
  bool handles(std::uint32_t ordinate) const { return ordinate_ == ordinate; }

private:
  struct ValueC {
    double weight, value, comparisonValue;
  };

  std::uint32_t ordinate_;
  std::vector<ValueC> values_;
  bool isMeanValid_ = false;
  double mean_ = 0;
};

/// For grids and mere heights.
class AvrgOrdCalculatorGridC : public AvrgOrdCalculatorC {
public:
  using AvrgOrdCalculatorC::AvrgOrdCalculatorC;
  ~AvrgOrdCalculatorGridC() override;
};

/// For latitude, longitude and height. Longitudes end at plus and minus pi: those near the end are
/// averaged after a shift by half a turn, which keeps them together.
class AvrgOrdCalculatorEllipsoidalC : public AvrgOrdCalculatorC {
public:
  using AvrgOrdCalculatorC::AvrgOrdCalculatorC;
  ~AvrgOrdCalculatorEllipsoidalC() override;

  void addValue(double value, double comparisonValue, float cofactor,
                float standardDeviation) override;
  double getMean() override;
  double getResidual(double a, double b) const override;
  void reset() override;

private:
  bool isLongitude() const { return handles(2); }

  double offset_ = 0;
};

}  // namespace ODM
