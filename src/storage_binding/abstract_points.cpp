#include "storage_binding/abstract_points.h"

#include <surveyjob/storage.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <set>
#include <vector>

#include "object_layer/catalogue/code_instance.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/commit_steps.h"
#include "storage_binding/filter_scope.h"
#include "storage_binding/open_databases.h"
#include "storage_binding/point_mappers.h"
#include "storage_binding/storage.h"

namespace ODM {

namespace {

constexpr DomainClassIDEnumT abstractPoint = ClassTraits<AbstractPointC>::id;

/// Whoever knows a number that a point has had since the job was opened finds the present one here,
/// in a place that all numbers of the point share.
struct PointNumbersT {
  std::unordered_map<std::uint32_t, std::shared_ptr<std::uint32_t>> places;
};

// Whose records name abstract points.
bool namesPoints(const d_ObjectC& object) {
  const d_ObjectC::ObjectIdC& id = object.getObjectId();
  return id.hasClassId(ClassTraits<TechnicalPointC>::id) ||
         id.hasClassId(ClassTraits<CodeInstanceC>::id);
}

d_Ref_AnyC pointNamedBy(const d_ObjectC& object) {
  if (const auto* const position = dynamic_cast<const TechnicalPointC*>(&object)) {
    return position->getAbstractPoint();
  }
  const auto* const code = dynamic_cast<const CodeInstanceC*>(&object);
  return code ? code->getOwner() : d_Ref_AnyC();
}

// A new object to which a reference leads; null once it has a number.
const d_ObjectC* newTarget(const d_Ref_AnyC& reference) {
  const d_Ref_AnyC present(reference);
  return present.hasUniqueId() || present.is_null() ? nullptr : present.resolve();
}

AbstractPointC* newPoint(const d_Ref_AnyC& reference) {
  return dynamic_cast<AbstractPointC*>(const_cast<d_ObjectC*>(newTarget(reference)));
}

}  // namespace

AbstractPointC* AbstractPointsC::takeNew(const d_Ref_AnyC& reference) {
  AbstractPointC* const point = newPoint(reference);
  return point && (new_.remove(point) || refused_.remove(point)) ? point : nullptr;
}

void AbstractPointsC::checkWritten(const d_Ref_AnyC& reference) const {
  if (!refused_.empty() && refused_.contains(newPoint(reference))) {
    raise(ERR_Reference_Violated);
  }
}

void AbstractPointsC::writeRest(UnitOfWorkC& unit, CommitStepsC& steps) {
  if (new_.empty()) {
    return;
  }
  std::set<const d_ObjectC*> named;
  for (const d_ObjectC* object : unit.modified()) {
    if (object->getObjectId().hasClassId(ClassTraits<TechnicalPointC>::id)) {
      named.insert(newTarget(static_cast<const TechnicalPointC*>(object)->getAbstractPoint()));
    }
  }
  while (!new_.empty()) {
    AbstractPointC* const point = new_.front();
    const auto itself = [point] { return point; };
    if (named.count(point) == 0) {
      steps.run(itself, [] { raise(ERR_Parent_Without_Child); });
    }
    new_.remove(point);
    giveBack(*point);
    steps.run(itself, [this, point] {
      static_cast<KV7AbstractPointMapperC*>(storage_.getClassMapper(abstractPoint))
          ->insertAlone(*point);
      refused_.remove(point);
    });
  }
}

void AbstractPointsC::renumber(std::uint32_t from, std::uint32_t to) {
  d_TransactionC& transaction = d_TransactionC::currentActive();
  listNaming(transaction);
  const auto [first, last] = naming_.equal_range(from);
  std::vector<d_ObjectC*> naming;
  std::transform(first, last, std::back_inserter(naming), [](auto& each) { return each.second; });
  naming_.erase(first, last);
  // Other connections to the job have objects of their own for the same records.
  for (const DatabaseRegistryHandleC& database :
       KV7StorageRegistryC::instance().sharedDatabases(storage_)) {
    const d_ObjectC::ObjectIdC former(database, abstractPoint, from);
    const d_ObjectC::ObjectIdC present(database, abstractPoint, to);
    transaction.renumber(former, present);
    for (d_ObjectC* object : naming) {
      object->replaceReference(former, d_Ref_AnyC(present));
    }
  }
  for (d_ObjectC* object : naming) {
    naming_.emplace(to, object);
  }

  const DatabaseRegistryHandleC& database = storage_.getRegistryHandle();
  const d_ObjectC::ObjectIdC before(database, abstractPoint, from);
  const d_ObjectC::ObjectIdC after(database, abstractPoint, to);
  unit_->deleted().replace(before, after);
  if (auto image = unit_->originals().extract(before)) {
    image.key() = after;
    image.mapped()->setObjectId(after);
    unit_->originals().insert(std::move(image));
  }

  surveyjob::storage::Job& job = storage_.getJob();
  auto& places = job.memory<PointNumbersT>().places;
  const auto former = places.try_emplace(from, std::make_shared<std::uint32_t>(from)).first->second;
  // It may have been another point's, when somebody has moved positions with storage.h.
  const auto place = *former == from ? former : std::make_shared<std::uint32_t>(from);
  job.onFailure([&places, former, place, from, to] {
    *place = from;
    places[from] = former;
    places.erase(to);
  });
  *place = to;
  places[from] = places[to] = place;
}

// A commit may load objects on its way.
void AbstractPointsC::listNaming(const d_TransactionC& transaction) {
  const auto list = [this](d_ObjectC* object) {
    if (namesPoints(*object)) {
      naming_.emplace(pointNamedBy(*object).getObjectId().getUniqueId(), object);
    }
  };
  if (listed_ == 0) {
    for (const auto& [id, image] : unit_->originals()) {
      list(image);
    }
  }
  const std::vector<d_ObjectC*>& objects = transaction.getObjects();
  for (; listed_ < objects.size(); ++listed_) {
    list(objects[listed_]);
  }
}

// References may have been kept since their points had other numbers.
AbstractPointsC::UnitScope::UnitScope(AbstractPointsC& points, UnitOfWorkC& unit)
    : points_(points) {
  if (!points.storage_.getJob().memory<PointNumbersT>().places.empty()) {
    for (const UnitOfWorkC::Objects* objects : {&unit.created(), &unit.modified()}) {
      for (d_ObjectC* object : *objects) {
        points.follow(*object);
      }
    }
  }
  points.unit_ = &unit;
}

AbstractPointsC::UnitScope::~UnitScope() {
  points_.unit_ = nullptr;
  points_.naming_.clear();
  points_.listed_ = 0;
}

void AbstractPointsC::follow(d_ObjectC& object) const {
  const d_ObjectC::ObjectIdC before = pointNamedBy(object).getObjectId();
  const std::uint32_t number = before.getUniqueId();
  const auto& places = storage_.getJob().memory<PointNumbersT>().places;
  const auto found = places.find(number);
  if (!before.hasClassId(abstractPoint) || found == places.end() || *found->second == number) {
    return;
  }
  // The number may be a point's again, when somebody has moved positions with storage.h.
  KV7_PNTINFO info{.APntNum = number};
  KV7_ITERATORSTATE state;
  const short handle = storage_.getDbHandle();
  const FilterScope scope(KV7_RECTYPE::PointInfo, handle, noFilters());
  if (KV7_Find(handle, info, state, KV7_KEYTYPE::PointNumber, KV7_COMPTYPE::Equal, 0) ==
      KV7_NOT_FOUND) {
    object.replaceReference(before, d_Ref_AnyC(d_ObjectC::ObjectIdC(
                                        before.getDatabase(), abstractPoint, *found->second)));
  }
}

void AbstractPointsC::clear() {
  new_.clear();
  refused_.clear();
}

}  // namespace ODM
