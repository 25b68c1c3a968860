// Averages the positions of a point that was measured several times: collects them, brings them
// into one coordinate system, computes their weighted mean, and keeps it as a technical point of
// its own, the average point.
//
// What the manager is given by pointer stays the caller's.
#pragma once

#include <surveyjob/converter.h>
#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include "object_layer/averaging/average_point_list.h"
#include "object_layer/core/database.h"
#include "object_layer/survey/technical_point_filters.h"

namespace ODM {

class AverageManagerC : public API::ImplObjectC, public AverageManagerTypes {
public:
  using GeodeticDatumKindT = CoordinateReferenceSystemC::GeodeticDatumKindT;

  static constexpr PositionC::CoordinateClassEnumT averageClass = 30, toBeAveragedClass = 35;

  AverageManagerC() = default;
  API::BaseC* GetApiBase() const override;

  /// The target system is the one of the point to be maintained, and only points in it are averaged
  /// unless there are constraints.
  bool getDoHomogenousAveraging() const { return homogeneous_; }
  void setDoHomogenousAveraging(bool flag) { homogeneous_ = flag; }
  CVT::ConverterC* getConverter() const { return converter_; }
  void setConverter(CVT::ConverterC* converter) { converter_ = converter; }
  /// How far a position may be from the mean, in metres.
  double getAvgLimitHorDist() const { return horizontalLimit_; }
  void setAvgLimitHorDist(double limit) { horizontalLimit_ = limit; }
  double getAvgLimitVertDist() const { return verticalLimit_; }
  void setAvgLimitVertDist(double limit) { verticalLimit_ = limit; }
  /// Every position counts the same, whatever its quality.
  bool getUseFixedWeights() const { return fixedWeights_; }
  void setUseFixedWeights(bool flag) { fixedWeights_ = flag; }
  d_DatabaseC* getDatabase() const { return database_; }
  void setDatabase(d_DatabaseC* database) { database_ = database; }
  /// The working list of the maintaining operations.
  AveragePointListI* getAveragePointList() const { return list_; }
  void setAveragePointList(AveragePointListI* list) { list_ = list; }
  /// Which systems may be the target and which points may be averaged.
  TechPointCoordinateSystemFilterC* getTargetCrsConstraints() const { return constraints_; }
  void setTargetCRSConstraints(TechPointCoordinateSystemFilterC* constraints) {
    constraints_ = constraints;
  }
  /// What new average points are copied from.
  const TechnicalPointC* getAveragePointPrototype() const { return prototype_; }
  void setAveragePointPrototype(const TechnicalPointC* prototype) { prototype_ = prototype; }
  /// Chooses between target systems that are equally good. A datum that has no order of preference
  /// leaves the present order.
  GeodeticDatumKindT getPreferredDatum() const { return preferredDatum_; }
  void setPreferredDatum(GeodeticDatumKindT datum);

  /// The stored average point of a point id, or null. With homogeneous averaging only one in the
  /// given system counts.
  d_RefC<TechnicalPointC> getAveragePoint(d_DatabaseC* database,
                                          const TechnicalPointC* point) const;
  d_RefC<TechnicalPointC> getAveragePoint(d_DatabaseC* database, const wchar_t* pointId,
                                          const CoordinateReferenceSystemC& system) const;
  /// Appends the technical points with the point's id that are to be averaged, newest first, and
  /// returns the size of the list. The flags: also those with the status "excluded"; also those
  /// outside the constraints, which are marked then.
  std::uint32_t buildAvrgPointList(d_DatabaseC* database, const TechnicalPointC* point,
                                   AveragePointListI* list, bool includeExcluded,
                                   const TechPointCoordinateSystemFilterC* constraints,
                                   bool markOutside) const;

  /// The system into which most entries can be converted. Leaves these conversions in the caches.
  CoordinateReferenceSystemC autoDetermineTargetCRS(
      AveragePointListI* list, const TechPointCoordinateSystemFilterC* constraints) const;
  /// Brings every entry into the target system. Returns how many can't be converted.
  std::uint32_t homogenizeAvrgPointList(AveragePointListI* list,
                                        CoordinateReferenceSystemC target) const;
  /// The mean of the homogenised positions; tells each entry how far it is from it. False, with the
  /// result untouched, when there is no mean in their system.
  bool calculateAveragePosition(AveragePointListI* list, PositionC* result, CalcInfoT* info) const;

  std::uint32_t countEntriesWithModifiedStatus(AveragePointListI* list) const;
  /// Gives the points the statuses that the caller has set in the list; returns how many changed.
  std::uint32_t transferTempStatusToTechPoints(AveragePointListI* list) const;
  /// Stores the mean as the average point of the point's id, in transactions of its own, and
  /// returns that one. Where there is nothing to average, the present one, or null.
  d_RefC<TechnicalPointC> maintainAveragePoint(d_RefC<TechnicalPointC> point);
  /// The same mean in the caller's transaction; nothing is stored. Where there is nothing to
  /// average, result and counters stay untouched.
  void recalcAveragePosition(const TechnicalPointC& point, PositionC* result, CalcInfoT* info);

private:
  /// Fills the list and finds the present average point. Whether there is something to average.
  bool collect(const TechnicalPointC& point, d_RefC<TechnicalPointC>& averagePoint);
  CoordinateReferenceSystemC chooseTarget(const CoordinateReferenceSystemC& pointSystem) const;

  bool homogeneous_ = false;
  CVT::ConverterC* converter_ = nullptr;
  double horizontalLimit_ = 0.1;
  double verticalLimit_ = 0.1;
  bool fixedWeights_ = false;
  d_DatabaseC* database_ = nullptr;
  AveragePointListI* list_ = nullptr;
  TechPointCoordinateSystemFilterC* constraints_ = nullptr;
  const TechnicalPointC* prototype_ = nullptr;
  GeodeticDatumKindT preferredDatum_ = 1;
  GeodeticDatumKindT rankingDatum_ = 1;  // whose order of preference counts
};

}  // namespace ODM
