/*
 * Merges four streams, each selected for one application in the order of time, into a single walk.
 * bindDatabase, setApplication and start prepare it; reset and advance then read the streams and
 * let nextItem choose what to report. Before a measurement, nextItem goes through a series of
 * steps that report the objects it refers to where they differ from the last ones. place_ holds
 * the current type, the step to resume at and the objects met so far, and the getters read from it
 * and from the streams.
 */
#include "object_layer/survey/all_iterator.h"

#include "object_layer/catalogue/feature_result.h"
#include "object_layer/core/raise.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

namespace {

// Whether the reference leads to another object, which becomes the current one.
template <class T>
bool take(d_RefC<T>& current, const d_RefC<T>& reference) {
  // A null reference changes nothing: a measurement without a set-up leaves the last set-up
  // current, and none is reported.
  if (reference.is_null() || reference == current) {
    return false;
  }
  current = reference;
  return true;
}

}  // namespace

AllIteratorC::AllIteratorC(const AllIteratorC& other) : AllIteratorC() {
  *this = other;
}

AllIteratorC& AllIteratorC::operator=(const AllIteratorC& other) {
  streams_ = other.streams_;
  database_ = other.database_;
  application_ = other.application_;
  excludeMask_ = other.excludeMask_;
  place_ = other.place_;
  return *this;
}

API::BaseC* AllIteratorC::GetApiBase() const {
  return apiHandle(*this, HandleRole::allIterator);
}

// The order of these calls matters: earliestItem lets the stream visited first win when times are
// equal.
template <class Visit>
void AllIteratorC::forEachStream(Visit visit) {
  visit(AllIteratorTypes::IT_ZNT_Measurement, streams_.measurements);
  visit(AllIteratorTypes::IT_Point_Result, streams_.pointResults);
  visit(AllIteratorTypes::IT_Free_Code, streams_.freeCodes);
  visit(AllIteratorTypes::IT_Feature_Result, streams_.featureResults);
}

void AllIteratorC::bindDatabase(d_DatabaseC* database) {
  if (!database) {
    raise(ERR_Invalid_Connection);
  }
  database_ = database;
  // The application is dropped along with the old place, so setApplication has to follow
  // bindDatabase, not precede it.
  application_.clear();
  place_ = Place();
  forEachStream([](ItemTypeEnumT, auto& stream) { stream.clear(); });
}

void AllIteratorC::start(DbAbortTesterI* tester) {
  if (application_.is_null()) {
    raise(ERR_Null_Reference);
  }
  const ZNTMeasParentFilterC measurements(application_);
  const PointResParentFilterC pointResults(application_);
  const FreeCodeApplicationFilterC freeCodes(application_);
  const FeatureResParentFilterC featureResults(application_);
  constexpr std::uint32_t freeCodesByTime = 2;  // within the application
  streams_.measurements.select(database_, &measurements, ZNTMeasurementTypes::SC_APPLICATION_TIME,
                               tester);
  streams_.pointResults.select(database_, &pointResults, PointResultTypes::SC_APPLICATION_TIME,
                               tester);
  streams_.freeCodes.select(database_, &freeCodes, freeCodesByTime, tester);
  streams_.featureResults.select(database_, &featureResults,
                                 FeatureResultTypes::SC_APPLICATION_TIME, tester);
  reset();
}

void AllIteratorC::reset(bool fromEnd) {
  const ApplicationC* const application = application_.ptr();
  if (!application) {
    raise(ERR_Null_Reference);
  }
  place_ = Place();
  // The application's own instrument and set-up count as met from the start, even if they are left
  // out. A first measurement that refers to the same set-up therefore doesn't have it reported
  // again.
  take(place_.instrument, application->getInstrumentInfo());
  take(place_.setup, application->getInstrumentSetup());
  forEachStream([fromEnd](ItemTypeEnumT, auto& stream) {
    stream.elements.reset(fromEnd);
    stream.current.clear();
  });
  readStreams();
  place_.type = nextItem();
}

void AllIteratorC::advance() {
  if (!not_done()) {
    raise(ERR_Iterator_Exhausted);
  }
  // Kept for the comparison below, because moving and reading the streams may replace the current
  // measurement.
  const d_RefC<ZNTMeasurementC> measurement = streams_.measurements.current;
  forEachStream([this](ItemTypeEnumT type, auto& stream) {
    // Only the stream whose item was reported last moves on. After an instrument, set-up,
    // calibration or correction none does, so the measurement that they precede is still to come.
    if (type == place_.type && takesPart(type)) {
      stream.move(true);
    }
  });
  readStreams();
  // Once the measurement itself has been reported the step is back at earliest, so the regular
  // move to the next measurement doesn't count as a deletion here.
  if (place_.step > Step::earliest && !(measurement == streams_.measurements.current)) {
    place_.step = Step::earliest;  // it has been deleted while the walk stood before it
  }
  place_.type = nextItem();
}

void AllIteratorC::stepBack() {
  raise(ERR_Not_Implemented);
}

// The measurements always do: what they refer to may be asked for.
bool AllIteratorC::takesPart(ItemTypeEnumT type) const {
  return type == AllIteratorTypes::IT_ZNT_Measurement || !isExcluded(type);
}

void AllIteratorC::readStreams() {
  forEachStream([this](ItemTypeEnumT type, auto& stream) {
    // The time is reset before the test, so that a stream left out since the last step has none
    // and earliestItem passes it over.
    stream.time.reset();
    if (takesPart(type)) {
      stream.read();
      if (!stream.elements.not_done()) {
        stream.current.clear();
      }
    }
  });
}

template <class T>
bool AllIteratorC::takeInstrumentOf(const d_RefC<T>& reference) {
  // With instruments left out, place_.instrument keeps what it had, and the object isn't asked for
  // its instrument.
  if (isExcluded(AllIteratorTypes::IT_Instrument_Info)) {
    return false;
  }
  const T* const object = reference.ptr();
  return object && take(place_.instrument, object->getInstrumentInfo());
}

AllIteratorC::ItemTypeEnumT AllIteratorC::earliestItem() {
  ItemTypeEnumT earliest = AllIteratorTypes::IT_None;
  double time = 0;
  forEachStream([&](ItemTypeEnumT type, const auto& stream) {
    // The comparison is strict: a measurement and a point result both at 100.0 come in the order
    // of forEachStream, measurement first. IT_None stands for nothing found yet, so the initial 0
    // is never taken for a time.
    if (stream.time && (earliest == AllIteratorTypes::IT_None || *stream.time < time)) {
      earliest = type;
      time = *stream.time;
    }
  });
  return earliest;
}

// Each pass handles one step after setting the following one, so a return leaves the walk ready to
// resume behind the reported item. Take a measurement with a new set-up but the same instrument
// and calibration: setupInstrument remembers the set-up and reports nothing, setup returns it, and
// the next call starts at calibration. If there is no new correction either, that call returns the
// measurement.
AllIteratorC::ItemTypeEnumT AllIteratorC::nextItem() {
  using Types = AllIteratorTypes;
  for (;;) {
    const Step step = place_.step;
    // This counts on the order of the enumerators in Step. For measurement the sum lies beyond the
    // last one, but that case sets the step itself before it is read again.
    place_.step = static_cast<Step>(static_cast<int>(step) + 1);
    const ZNTMeasurementC* const measurement =
        step > Step::earliest ? streams_.measurements.current.ptr() : nullptr;
    switch (step) {
      case Step::applicationInstrument:
        if (!isExcluded(Types::IT_Instrument_Info) && !place_.instrument.is_null()) {
          return Types::IT_Instrument_Info;
        }
        break;
      case Step::applicationSetup:
        if (!isExcluded(Types::IT_ZNT_Instrument_Setup) && !place_.setup.is_null()) {
          return Types::IT_ZNT_Instrument_Setup;
        }
        break;
      case Step::earliest: {
        const ItemTypeEnumT type = earliestItem();
        // Other items, and IT_None at the end, need no steps of their own: the next call compares
        // the streams again. Only a measurement goes on to the cases below.
        if (type != Types::IT_ZNT_Measurement) {
          place_.step = Step::earliest;
          return type;
        }
        break;
      }
      case Step::calibrationInstrument:
        // The change is recorded now but reported only at the calibration step, because the
        // instrument has to come first. By then take would find no difference, hence the flag.
        place_.newCalibration = take(place_.calibration, measurement->getZNTCalibration());
        if (place_.newCalibration && takeInstrumentOf(place_.calibration)) {
          return Types::IT_Instrument_Info;
        }
        break;
      case Step::setupInstrument:
        place_.newSetup = take(place_.setup, measurement->getZNTInstrumentSetup());
        // If the set-up has the instrument that the calibration has just made current, take finds
        // it unchanged and it is reported once, not twice.
        if (place_.newSetup && takeInstrumentOf(place_.setup)) {
          return Types::IT_Instrument_Info;
        }
        break;
      case Step::setup:
        if (place_.newSetup && !isExcluded(Types::IT_ZNT_Instrument_Setup)) {
          return Types::IT_ZNT_Instrument_Setup;
        }
        break;
      case Step::calibration:
        if (place_.newCalibration && !isExcluded(Types::IT_ZNT_Calibration)) {
          return Types::IT_ZNT_Calibration;
        }
        break;
      case Step::correction:
        if (!isExcluded(Types::IT_ZNT_Correction) &&
            take(place_.correction, measurement->getZNTCorrection())) {
          return Types::IT_ZNT_Correction;
        }
        break;
      case Step::measurement:
        place_.step = Step::earliest;
        if (!isExcluded(Types::IT_ZNT_Measurement)) {
          return Types::IT_ZNT_Measurement;
        }
        // Nothing is returned for a measurement that is left out, so advance can't move past it.
        // The stream moves here instead, and the loop goes back to comparing times.
        streams_.measurements.move(true);
        streams_.measurements.read();
        break;
    }
  }
}

// ---- Current items

template <class T>
const T& AllIteratorC::current(const T& reference) const {
  if (!not_done()) {
    raise(ERR_Iterator_Exhausted);
  }
  return reference;
}

const d_RefC<InstrumentInfoC>& AllIteratorC::getCurrentInstrumentInfo() const {
  return current(place_.instrument);
}

const d_RefC<ZNTInstrumentSetupC>& AllIteratorC::getCurrentZNTInstrumentSetup() const {
  return current(place_.setup);
}

const d_RefC<ZNTCalibrationC>& AllIteratorC::getCurrentZNTCalibration() const {
  return current(place_.calibration);
}

const d_RefC<ZNTCorrectionC>& AllIteratorC::getCurrentZNTCorrection() const {
  return current(place_.correction);
}

const d_RefC<ZNTMeasurementC>& AllIteratorC::getCurrentZNTMeasurement() const {
  return current(streams_.measurements.current);
}

const d_RefC<PointResultC>& AllIteratorC::getCurrentPointResult() const {
  return current(streams_.pointResults.current);
}

const d_RefC<FreeCodeC>& AllIteratorC::getCurrentFreeCode() const {
  return current(streams_.freeCodes.current);
}

const d_RefC<FeatureResultC>& AllIteratorC::getCurrentFeatureResult() const {
  return current(streams_.featureResults.current);
}

}  // namespace ODM
