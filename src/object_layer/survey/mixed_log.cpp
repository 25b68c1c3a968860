/*
 * Merges three streams, of points, free codes and features, each sorted by time, into one walk.
 * start() selects them by the settings and calls reset(), which lets every stream read its first
 * item in the walking direction; choose() then makes the nearest one current. A step moves the
 * stream of the current item on and compares again, while the other two wait on their next items.
 * After a turn those two are first brought to the other side of the current item.
 */
#include "object_layer/survey/mixed_log.h"

#include <utility>

#include "object_layer/catalogue/feature_filters.h"
#include "object_layer/core/raise.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/technical_point_filters.h"

namespace ODM {

namespace {

using Types = MixedLogIteratorTypes;

// Sort criteria: by time, in the whole database or within the creator application.
constexpr std::uint32_t pointsByTime = 2, pointsOfApplication = 3;
constexpr std::uint32_t freeCodesByTime = 1, freeCodesOfApplication = 2;
constexpr std::uint32_t featuresByTime = 2, featuresOfApplication = 4;

}  // namespace

MixedLogIteratorC::MixedLogIteratorC(const MixedLogIteratorC& other) : MixedLogIteratorC() {
  *this = other;
}

MixedLogIteratorC& MixedLogIteratorC::operator=(const MixedLogIteratorC& other) {
  // The streams come first: when they raise for an iterator that was never started, the members
  // below still have their former values.
  streams_ = other.streams_;
  database_ = other.database_;
  settings_ = other.settings_;
  item_ = other.item_;
  forwards_ = other.forwards_;
  return *this;
}

API::BaseC* MixedLogIteratorC::GetApiBase() const {
  return apiHandle(*this, HandleRole::mixedLogIterator);
}

template <class Visit>
void MixedLogIteratorC::forEachStream(Visit visit) {
  visit(Types::IT_Technical_Point, streams_.points);
  visit(Types::IT_Free_Code, streams_.freeCodes);
  visit(Types::IT_Feature, streams_.features);
}

void MixedLogIteratorC::bindDatabase(d_DatabaseC* database) {
  if (!database) {
    raise(ERR_Invalid_Connection);
  }
  database_ = database;
  // A used iterator loses its former application and options here, so the setters have to follow
  // this call.
  settings_ = Settings();
  item_ = Item();
  forEachStream([](ItemTypeEnumT, auto& stream) { stream.clear(); });
}

void MixedLogIteratorC::setApplication(const d_RefC<ApplicationC>& application) {
  settings_.application = application;
  settings_.byApplication = true;
}

void MixedLogIteratorC::start(DbAbortTesterI* tester) {
  TechPointStatusFilterC status(0, settings_.includeLogDeleted ? 0 : TechnicalPointC::logDeleted);
  // Averages are left out of the log, whatever the settings say.
  TechPointCoordinateClassFilterC classes(TechPointCoordinateClassFilterC::all &
                                          ~TechPointCoordinateClassFilterC::averages);
  TechPointApplicationFilterC pointsOf(settings_.application);
  const FreeCodeApplicationFilterC freeCodesOf(settings_.application);
  const FeatureApplicationFilterC featuresOf(settings_.application);

  FilterListC<TechnicalPointC> points;
  points.appendFilter(&status);
  if (settings_.byApplication) {
    points.appendFilter(&pointsOf);
  }
  points.appendFilter(&classes);
  // Filter and sort criterion change together, and either criterion delivers by time, which the
  // merge relies on.
  if (settings_.byApplication) {
    streams_.points.select(database_, &points, pointsOfApplication, tester);
    streams_.freeCodes.select(database_, &freeCodesOf, freeCodesOfApplication, tester);
    streams_.features.select(database_, &featuresOf, featuresOfApplication, tester);
  } else {
    streams_.points.select(database_, &points, pointsByTime, tester);
    streams_.freeCodes.select(database_, nullptr, freeCodesByTime, tester);
    streams_.features.select(database_, nullptr, featuresByTime, tester);
  }
  reset();
}

void MixedLogIteratorC::reset(bool fromEnd) {
  // Forwards means towards later times, not along the sort order. A descending log read from its
  // start gives false == true, so it goes backwards and begins with the latest item.
  const bool forwards = fromEnd == isDescending();
  forEachStream([forwards](ItemTypeEnumT, auto& stream) {
    stream.elements.reset(!forwards);
    stream.read(forwards);
  });
  choose(forwards);
}

void MixedLogIteratorC::step(bool forwards) {
  checkPositioned();
  const bool turns = forwards != forwards_;
  forEachStream([&](ItemTypeEnumT type, auto& stream) {
    if (type == item_.type) {
      stream.move(forwards);
      stream.read(forwards);
      // Once this stream has run out, its getter must not go on returning the item just left.
      if (!stream.elements.not_done()) {
        stream.current.clear();
      }
      return;
    }
    // The other streams stand on their next items in the direction of the last step.
    if (turns) {
      // Walking forwards from a point at 20, the codes may stand on 25; one move back brings them
      // to 15. If they had run out, there is no item to move from, so they start again from their
      // end.
      if (stream.elements.not_done()) {
        stream.move(forwards);
      } else {
        stream.elements.reset(!forwards);
      }
    }
    stream.read(forwards);
    // With the walk turning back at 20, a code added at 35 would come up first after such a
    // restart; it is passed over until one before 20 is found.
    while (turns && stream.time && isBefore({*stream.time, type}, item_, forwards)) {
      stream.move(forwards);  // it has come meanwhile, where the walk turns away from
      stream.read(forwards);
    }
  });
  choose(forwards);
}

// The earliest of the items on which the streams stand, or the latest one.
void MixedLogIteratorC::choose(bool forwards) {
  item_ = Item();
  forEachStream([&](ItemTypeEnumT type, const auto& stream) {
    if (stream.time && (!not_done() || isBefore({*stream.time, type}, item_, forwards))) {
      item_ = {*stream.time, type};
    }
  });
  // When no stream has an item left, the iterator stands nowhere and only reset() or a new start()
  // gets it going again.
  if (not_done()) {
    forwards_ = forwards;
  }
}

// Whether a walk in this direction meets the first item before the second one.
bool MixedLogIteratorC::isBefore(const Item& first, const Item& second, bool forwards) const {
  // Orders by time, then by kind. Free codes count as 4 or 0 instead of their type, so that they
  // fall behind or before a point and a feature of the same time; this needs the types of those
  // two to lie between 0 and 4. Backwards the whole order is reversed, ties included.
  const auto place = [this](const Item& item) {
    const bool isCode = item.type == Types::IT_Free_Code;
    return std::pair(item.time, isCode ? (settings_.freeCodesLast ? 4U : 0U) : item.type);
  };
  return forwards ? place(first) < place(second) : place(second) < place(first);
}

void MixedLogIteratorC::checkPositioned() const {
  if (!not_done()) {
    raise(ERR_Iterator_Exhausted);
  }
}

const d_RefC<TechnicalPointC>& MixedLogIteratorC::getCurrentTechPoint() const {
  checkPositioned();
  return streams_.points.current;
}

const d_RefC<FreeCodeC>& MixedLogIteratorC::getCurrentFreeCode() const {
  checkPositioned();
  return streams_.freeCodes.current;
}

const d_RefC<FeatureC>& MixedLogIteratorC::getCurrentFeature() const {
  checkPositioned();
  return streams_.features.current;
}

// ---- The log

MixedLogC::MixedLogC(d_DatabaseC* database) : database_(database) {
  if (!database) {
    raise(ERR_Invalid_Connection);
  }
}

API::BaseC* MixedLogC::GetApiBase() const {
  return apiHandle(*this, HandleRole::mixedLog);
}

void MixedLogC::setupIterator(MixedLogIteratorC& iterator, bool returnFreeCodesLast,
                              SortorderEnumT sortOrder, bool includeLogDeletedPoints,
                              DbAbortTesterI* tester) const {
  iterator.bindDatabase(database_);
  iterator.setReturnFreeCodesLast(returnFreeCodesLast);
  iterator.setSortOrder(sortOrder);
  iterator.setIncludeLogDeletedPoints(includeLogDeletedPoints);
  iterator.start(tester);
}

void MixedLogC::selectByApplication(d_RefC<ApplicationC> application, MixedLogIteratorC& iterator,
                                    bool returnFreeCodesLast, SortorderEnumT sortOrder,
                                    bool includeLogDeletedPoints, DbAbortTesterI* tester) const {
  iterator.bindDatabase(database_);
  // Has to stand between bindDatabase(), which would clear it, and start(), which chooses filters
  // and sort criteria by it.
  iterator.setApplication(application);
  iterator.setReturnFreeCodesLast(returnFreeCodesLast);
  iterator.setSortOrder(sortOrder);
  iterator.setIncludeLogDeletedPoints(includeLogDeletedPoints);
  iterator.start(tester);
}

}  // namespace ODM
