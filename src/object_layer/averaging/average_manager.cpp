// The stored side of the averaging: which points are averaged, and the average point of a point id.
#include "object_layer/averaging/average_manager.h"

#include <algorithm>
#include <optional>

#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"
#include "object_layer/survey/abstract_point.h"

namespace ODM {

namespace {

// The technical points of a point id with positions of certain classes, without those that were
// deleted from the log; of one system only, if there is one.
class PointQueryC {
public:
  // Filters must be in the list before select runs, as it gets the finished list. The list is
  // given the addresses of members, so they stay in place for as long as the iterator is used.
  PointQueryC(d_DatabaseC* database, const wchar_t* pointId, std::uint32_t classes,
              const std::optional<TechPointCoordinateSystemFilterC>& system)
      : id_(pointId, false), classes_(classes), system_(system) {
    filters_.appendFilter(&id_);
    filters_.appendFilter(&classes_);
    filters_.appendFilter(&status_);
    // The address is that of the member's own copy, because the caller may pass a temporary
    // optional, as buildAvrgPointList does.
    if (system_) {
      filters_.appendFilter(&*system_);
    }
    constexpr std::uint32_t byPointId = 1;
    const SortCriterionC<TechnicalPointC> order(SO_Ascending, byPointId);
    d_ExtentC<TechnicalPointC>(database).select(&filters_, &order, points_);
  }
  // A copy would hold a filter list that still points to the filters of the first object.
  PointQueryC(const PointQueryC&) = delete;

  bool next(d_RefC<TechnicalPointC>& point) { return points_.next(point); }

private:
  TechPointIdFilterC id_;
  TechPointCoordinateClassFilterC classes_;
  TechPointStatusFilterC status_;
  std::optional<TechPointCoordinateSystemFilterC> system_;
  FilterListC<TechnicalPointC> filters_;
  // Declared last and so destroyed first, while the filters it was selected with still exist.
  d_IteratorC<TechnicalPointC> points_;
};

// ERR_Null_Reference for a point without abstract point.
const wchar_t* pointIdOf(const TechnicalPointC& point) {
  const AbstractPointC* const abstractPoint = point.getAbstractPoint().ptr();
  if (!abstractPoint) {
    raise(ERR_Null_Reference);
  }
  return abstractPoint->getPointId();
}

// Runs the work and, if it throws, empties the list before the same exception goes on. The list
// belongs to the caller and would otherwise keep the entries of a failed run.
template <class Work>
void emptyOnError(AveragePointListI& list, Work work) {
  try {
    work();
  } catch (...) {
    list.removeAll();
    throw;
  }
}

}  // namespace

API::BaseC* AverageManagerC::GetApiBase() const {
  return apiHandle(*this, HandleRole::averageManager);
}

// Takes id and system from the point and leaves the search to the other overload, which uses the
// system only with homogeneous averaging.
d_RefC<TechnicalPointC> AverageManagerC::getAveragePoint(d_DatabaseC* database,
                                                         const TechnicalPointC* point) const {
  requiredObject(database);
  const wchar_t* const pointId = pointIdOf(requiredObject(point));
  return getAveragePoint(database, pointId, point->getPosition().system);
}

d_RefC<TechnicalPointC> AverageManagerC::getAveragePoint(
    d_DatabaseC* database, const wchar_t* pointId, const CoordinateReferenceSystemC& system) const {
  requiredObject(database);
  if (requiredObject(pointId) == L'\0') {  // would be no restriction
    return {};
  }
  std::optional<TechPointCoordinateSystemFilterC> systemFilter;
  if (homogeneous_) {
    systemFilter.emplace(system, false, false, false);
  }
  d_RefC<TechnicalPointC> averagePoint;
  // The temporary query lives until the end of the whole statement, so it still exists while next
  // fills the reference. Only the first match is taken.
  PointQueryC(database, pointId, TechPointCoordinateClassFilterC::averages, systemFilter)
      .next(averagePoint);
  return averagePoint;
}

std::uint32_t AverageManagerC::buildAvrgPointList(
    d_DatabaseC* database, const TechnicalPointC* point, AveragePointListI* list,
    bool includeExcluded, const TechPointCoordinateSystemFilterC* constraints,
    bool markOutside) const {
  requiredObject(database);
  requiredObject(point);
  requiredObject(list);
  const wchar_t* const pointId = pointIdOf(*point);
  if (*pointId == L'\0') {  // would be no restriction
    return list->getSize();
  }
  std::optional<TechPointCoordinateSystemFilterC> system;
  // Explicit constraints win over the homogeneous setting. With neither, system stays empty and
  // points of every system are taken.
  if (constraints) {
    system = *constraints;
  } else if (homogeneous_) {
    system.emplace(point->getPosition().system, false, false, false);
  }

  // Entries are gathered here first, so an exception during the query frees them and leaves the
  // caller's list as it was.
  std::vector<std::unique_ptr<AveragePointListEntryC>> entries;
  // To mark points outside the constraints, the query has to return them: it runs without the
  // system filter then, and the loop tests each point itself.
  PointQueryC points(database, pointId, TechPointCoordinateClassFilterC::toBeAveraged,
                     markOutside ? std::nullopt : system);
  for (d_RefC<TechnicalPointC> each; points.next(each);) {
    const TechnicalPointC* const measured = each.ptr();
    if (!measured) {
      continue;  // deleted in this transaction
    }
    auto entry = std::make_unique<AveragePointListEntryC>(measured);
    // Tests the excluded bit alone: a status of 0x1 is skipped, while 0x2 (forced) gives 0 and is
    // kept.
    if (!includeExcluded && (entry->pointStatus & AveragePointListEntryC::excluded) != 0) {
      continue;
    }
    if (markOutside && system && !system->meets_condition(measured)) {
      entry->internalState |= AveragePointListEntryC::outsideConstraints;
    }
    entries.push_back(std::move(entry));
  }
  // Times 10, 30, 20 become 30, 20, 10; equal times keep the order of the query. Entries that were
  // in the list before are not sorted in.
  std::stable_sort(entries.begin(), entries.end(), [](const auto& left, const auto& right) {
    return left->timeStamp > right->timeStamp;
  });
  for (auto& entry : entries) {
    // The list takes the entry first, and only then is it released. If addEntry throws, the vector
    // still owns this entry and the rest; releasing first would leak it.
    list->addEntry(entry.get());
    entry.release();
  }
  return list->getSize();
}

std::uint32_t AverageManagerC::countEntriesWithModifiedStatus(AveragePointListI* list) const {
  const auto entries = entriesOf(list);
  return static_cast<std::uint32_t>(
      std::count_if(entries.begin(), entries.end(), [](const AveragePointListEntryC* entry) {
        return entry->differsTempStatusFromOrigStatus();
      }));
}

// Opens no transaction of its own. The entries keep their pointStatus, so they still count as
// modified afterwards, and a second call with the same list would count them again.
std::uint32_t AverageManagerC::transferTempStatusToTechPoints(AveragePointListI* list) const {
  std::uint32_t changed = 0;
  for (const AveragePointListEntryC* entry : entriesOf(list)) {
    if (entry->differsTempStatusFromOrigStatus()) {
      TechnicalPointC& point = requiredObject(entry->technicalPoint.ptr());
      // The status is replaced in two steps: the bits set now are taken away, then those of
      // tempStatus are added. From 0x1 to 0x2 the calls are (0, 0x1) and (0x2, 0); the second
      // alone would leave 0x3.
      point.modifyAveragingStatus(0, point.getAveragingStatus());
      point.modifyAveragingStatus(entry->tempStatus, 0);
      ++changed;
    }
  }
  return changed;
}

// Database and list must be set, which both callers check. They also empty the list first, because
// the size compared below counts entries that were already there.
bool AverageManagerC::collect(const TechnicalPointC& point, d_RefC<TechnicalPointC>& averagePoint) {
  averagePoint = getAveragePoint(database_, &point);
  const std::uint32_t size =
      buildAvrgPointList(database_, &point, list_, false, constraints_, false);
  // One measured point is enough to renew an existing average, but a new one needs two. A single
  // point without an average gives 1 >= 2, so nothing is created.
  return size >= (averagePoint.hasUniqueId() ? 1U : 2U);
}

// Without homogeneous averaging the choice is made from the entries, so the list must have been
// filled by collect.
CoordinateReferenceSystemC AverageManagerC::chooseTarget(
    const CoordinateReferenceSystemC& pointSystem) const {
  return homogeneous_ ? pointSystem : autoDetermineTargetCRS(list_, constraints_);
}

// Works in two transactions: the first reads the points and chooses the target system, the second
// stores the result. The calculation runs between them on the positions copied into the entries,
// with no transaction of this method open.
d_RefC<TechnicalPointC> AverageManagerC::maintainAveragePoint(d_RefC<TechnicalPointC> point) {
  requiredObject(database_);
  if (!point.hasUniqueId()) {
    raise(ERR_Invalid_Reference);
  }
  requiredObject(list_);
  requiredObject(prototype_);
  list_->removeAll();

  // The point ends with the transaction that reads it.
  d_TransactionC transaction;
  d_RefC<TechnicalPointC> averagePoint;
  d_RefC<AbstractPointC> abstractPoint;
  CoordinateReferenceSystemC system;
  bool isEnough = false;
  // What is needed after the reading transaction is copied into the variables outside the lambda.
  emptyOnError(*list_, [&] {
    transaction.begin(false, true);
    const TechnicalPointC& measured = requiredObject(point.ptr());
    abstractPoint = measured.getAbstractPoint();
    system = measured.getPosition().system;
    isEnough = collect(measured, averagePoint);
  });
  if (isEnough) {
    system = chooseTarget(system);  // the constraints look at the points
  }
  // Nothing was changed, so the reading transaction is aborted, not committed.
  emptyOnError(*list_, [&] { transaction.abort(); });

  PositionC mean;
  if (isEnough) {
    homogenizeAvrgPointList(list_, system);
    // Needs the homogenised positions from the line before. On false, mean holds no result, so the
    // storing step is skipped and the present average point is returned unchanged.
    isEnough = calculateAveragePosition(list_, &mean, nullptr);
  }
  if (isEnough) {
    transaction.begin();
    TechnicalPointC* average = nullptr;
    // An existing average point only gets a new position and keeps its time stamp. A new one is
    // copied from the prototype and also needs the abstract point, through which it gets its point
    // id.
    if (averagePoint.hasUniqueId()) {
      average = &requiredObject(averagePoint.ptr());
    } else {
      average = createObject<TechnicalPointC>(database_, *prototype_);
      average->setAbstractPoint(abstractPoint);
      // The list was filled newest first, so the first entry has the latest time: with 30, 20, 10
      // the average gets 30.
      average->setTimeStamp(requiredObject(list_->getFirstEntry()).timeStamp);
    }
    // Set before setPosition, so that the stored position carries the class of an average, by
    // which getAveragePoint searches.
    mean.coordinateClass = averageClass;
    average->setPosition(mean);
    transaction.checkpoint();
    // The checkpoint keeps the transaction open, so the pointer can still be used here; after the
    // commit it could not.
    averagePoint = average;
    transaction.commit();
  }
  list_->removeAll();
  return averagePoint;
}

void AverageManagerC::recalcAveragePosition(const TechnicalPointC& point, PositionC* result,
                                            CalcInfoT* info) {
  requiredObject(database_);
  requiredObject(list_);
  requiredObject(prototype_);
  requiredObject(result);
  list_->removeAll();
  // Everything from collecting to calculating is inside, so a failure in any step leaves an empty
  // list. The result of calculateAveragePosition is not passed on: on false the caller's result
  // simply stays untouched. The info pointer isn't required, unlike result.
  emptyOnError(*list_, [&] {
    d_RefC<TechnicalPointC> averagePoint;
    if (collect(point, averagePoint)) {
      homogenizeAvrgPointList(list_, chooseTarget(point.getPosition().system));
      calculateAveragePosition(list_, result, info);
    }
  });
  list_->removeAll();
}

}  // namespace ODM
