// The walk over everything that belongs to one application, in the order of time: first the
// instrument and the set-up of the application itself, then its measurements, point results, free
// codes and feature results. Before a measurement comes whatever has changed since the last one:
// instrument, set-up, calibration, correction.
//
//   application->selectAllRelatedItems(walk, 0, nullptr);
//   for (; walk.not_done(); walk.advance()) switch (walk.getTypeOfCurrentItem()) ...
#pragma once

#include "object_layer/core/persistent.h"
#include "object_layer/survey/timed_stream.h"

namespace ODM {

class AllIteratorC : public d_Iterator_Ref_BaseC {
public:
  using ItemTypeEnumT = AllIteratorTypes::ItemTypeEnumT;

  AllIteratorC() = default;
  /// These take over the place of the other walk. ERR_Null_Pointer for one that was never started.
  AllIteratorC(const AllIteratorC& other);
  AllIteratorC& operator=(const AllIteratorC& other);
  API::BaseC* GetApiBase() const override;

  /// To start a walk, in this order; the exclude mask stays from one walk to the next.
  /// ERR_Invalid_Connection for null.
  void bindDatabase(d_DatabaseC* database);
  void setApplication(const d_RefC<ApplicationC>& application) { application_ = application; }
  void start(DbAbortTesterI* tester);  // ERR_Null_Reference without application

  const d_RefC<ApplicationC>& getCreatorApplication() const { return application_; }
  /// Bit n - 1 leaves out the items of type n, from the next step on.
  std::uint32_t getExcludeMask() const { return excludeMask_; }
  void modifyExcludeMask(std::uint32_t set, std::uint32_t clear) {
    excludeMask_ = modifiedFlags(excludeMask_, set, clear);
  }

  void reset(bool fromEnd = false) override;
  bool not_done() const override { return place_.type != AllIteratorTypes::IT_None; }
  void advance() override;
  void stepBack() override;  // ERR_Not_Implemented

  ItemTypeEnumT getTypeOfCurrentItem() const { return place_.type; }
  /// The last item of each kind that the walk has met, which may be one that it leaves out.
  /// ERR_Iterator_Exhausted when the walk stands nowhere.
  const d_RefC<InstrumentInfoC>& getCurrentInstrumentInfo() const;
  const d_RefC<ZNTInstrumentSetupC>& getCurrentZNTInstrumentSetup() const;
  const d_RefC<ZNTCalibrationC>& getCurrentZNTCalibration() const;
  const d_RefC<ZNTCorrectionC>& getCurrentZNTCorrection() const;
  const d_RefC<ZNTMeasurementC>& getCurrentZNTMeasurement() const;
  const d_RefC<PointResultC>& getCurrentPointResult() const;
  const d_RefC<FreeCodeC>& getCurrentFreeCode() const;
  const d_RefC<FeatureResultC>& getCurrentFeatureResult() const;

private:
  /// What the walk looks at next. The steps after the earliest item concern a measurement.
  enum class Step {
    applicationInstrument,
    applicationSetup,
    earliest,
    calibrationInstrument,
    setupInstrument,
    setup,
    calibration,
    correction,
    measurement
  };
  struct Streams {
    TimedStreamC<ZNTMeasurementC> measurements;
    TimedStreamC<PointResultC> pointResults;
    TimedStreamC<FreeCodeC> freeCodes;
    TimedStreamC<FeatureResultC> featureResults;
  };
  struct Place {
    ItemTypeEnumT type = AllIteratorTypes::IT_None;
    Step step = Step::applicationInstrument;
    bool newCalibration = false;  // of the measurement that comes next
    bool newSetup = false;
    d_RefC<InstrumentInfoC> instrument;
    d_RefC<ZNTInstrumentSetupC> setup;
    d_RefC<ZNTCalibrationC> calibration;
    d_RefC<ZNTCorrectionC> correction;
  };

  bool isExcluded(ItemTypeEnumT type) const { return (excludeMask_ >> (type - 1) & 1) != 0; }
  template <class T>
  const T& current(const T& reference) const;
  template <class Visit>
  void forEachStream(Visit visit);
  bool takesPart(ItemTypeEnumT type) const;
  void readStreams();
  template <class T>
  bool takeInstrumentOf(const d_RefC<T>& reference);
  ItemTypeEnumT earliestItem();
  ItemTypeEnumT nextItem();

  Streams streams_;
  d_DatabaseC* database_ = nullptr;
  d_RefC<ApplicationC> application_;
  std::uint32_t excludeMask_ = 0;
  Place place_;
};

}  // namespace ODM
