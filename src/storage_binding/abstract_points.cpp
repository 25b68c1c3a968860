/*
 * Keeps references to abstract points valid when a point gets another number. The job holds a
 * table that leads from former numbers to the present one, and the constructor redirects outdated
 * references of created and modified objects through it. renumber() carries a change into the
 * loaded objects of the connections that share the job, into the unit's deleted objects and
 * original images, and into the table. The storage and the unit must outlive the object, which is
 * registered with the storage until it is destroyed.
 */
#include "storage_binding/abstract_points.h"

#include <surveyjob/storage.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <vector>

#include "object_layer/catalogue/code_instance.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/filter_scope.h"
#include "storage_binding/open_databases.h"
#include "storage_binding/storage.h"

namespace ODM {

namespace {

constexpr DomainClassIDEnumT abstractPoint = ClassTraits<AbstractPointC>::id;

/// Whoever knows a number that a point has had since the job was opened finds the present one here,
/// in a place that all numbers of the point share.
struct PointNumbersT {
  // After 5 became 7, both keys share one place holding 7. When 7 becomes 9, a single write there
  // makes 5, 7 and 9 lead to 9.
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

}  // namespace

// Null for a numbered point or an empty reference. The object is asked as well, since it may have
// a number that the reference lacks.
AbstractPointC* newPointOf(const TechnicalPointC& position) {
  if (position.getAbstractPoint().hasUniqueId()) {
    return nullptr;
  }
  const d_RefC<AbstractPointC> present(position.getAbstractPoint());
  return present.hasUniqueId() || present.getObjectId().isNull() ? nullptr : present.ptr();
}

// References may have been kept since their points had other numbers.
AbstractPointsC::AbstractPointsC(KV7StorageC& storage, UnitOfWorkC& unit)
    : storage_(storage), unit_(unit) {
  if (!storage.getJob().memory<PointNumbersT>().places.empty()) {
    for (const UnitOfWorkC::Objects* objects : {&unit.created(), &unit.modified()}) {
      for (d_ObjectC* object : *objects) {
        follow(*object);
      }
    }
  }
  storage.setAbstractPoints(this);
}

AbstractPointsC::~AbstractPointsC() {
  storage_.setAbstractPoints(nullptr);
}

void AbstractPointsC::follow(d_ObjectC& object) const {
  const d_ObjectC::ObjectIdC before = pointNamedBy(object).getObjectId();
  const std::uint32_t number = before.getUniqueId();
  const auto& places = storage_.getJob().memory<PointNumbersT>().places;
  const auto found = places.find(number);
  // An entry can lead to its own number, for example after a failed renumbering was undone; the
  // reference is then right as it is.
  if (!before.hasClassId(abstractPoint) || found == places.end() || *found->second == number) {
    return;
  }
  // The number may be a point's again, when somebody has moved positions with storage.h.
  KV7_PNTINFO info{.APntNum = number};
  KV7_ITERATORSTATE state;
  const short handle = storage_.getDbHandle();
  // A point hidden by a filter would count as missing, and its references would be moved to
  // another point.
  const FilterScope scope(KV7_RECTYPE::PointInfo, handle, noFilters());
  if (KV7_Find(handle, info, state, KV7_KEYTYPE::PointNumber, KV7_COMPTYPE::Equal, 0) ==
      KV7_NOT_FOUND) {
    object.replaceReference(before, d_Ref_AnyC(d_ObjectC::ObjectIdC(
                                        before.getDatabase(), abstractPoint, *found->second)));
  }
}

bool AbstractPointsC::isAlone(const AbstractPointC& point) {
  if (named_.empty()) {
    for (const UnitOfWorkC::Objects* objects : {&unit_.created(), &unit_.modified()}) {
      for (const d_ObjectC* object : *objects) {
        if (object->getObjectId().hasClassId(ClassTraits<TechnicalPointC>::id)) {
          // Created positions come first because emplace keeps an existing entry: a point named by
          // both a created and a modified position stays true, so it is not alone. Positions
          // without a new point share the null key, which no lookup uses.
          named_.emplace(newPointOf(*static_cast<const TechnicalPointC*>(object)),
                         objects == &unit_.created());
        }
      }
    }
  }
  const auto found = named_.find(&point);
  if (found == named_.end()) {
    raise(ERR_Parent_Without_Child);
  }
  return !found->second;
}

void AbstractPointsC::renumber(std::uint32_t from, std::uint32_t to) {
  d_TransactionC& transaction = d_TransactionC::currentActive();
  listNaming(transaction);
  const auto [first, last] = naming_.equal_range(from);
  std::vector<d_ObjectC*> naming;
  std::transform(first, last, std::back_inserter(naming), [](auto& each) { return each.second; });
  // The objects were copied out because erasing ends the iterators. They return under the new
  // number, so that a further change finds them.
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
  unit_.deleted().replace(before, after);
  // The id is the map's key, so the node is taken out and put back under the new one; the image's
  // own id must match it.
  if (auto image = unit_.originals().extract(before)) {
    image.key() = after;
    image.mapped()->setObjectId(after);
    unit_.originals().insert(std::move(image));
  }

  surveyjob::storage::Job& job = storage_.getJob();
  auto& places = job.memory<PointNumbersT>().places;
  // If 5 became 7 and a new 5 now becomes 8, the place found for 5 holds 7. A fresh place lets 7
  // go on leading to 7, while 5 leads to 8.
  const auto former = places.try_emplace(from, std::make_shared<std::uint32_t>(from)).first->second;
  // It may have been another point's, when somebody has moved positions with storage.h.
  const auto place = *former == from ? former : std::make_shared<std::uint32_t>(from);
  // Registered before the table changes. Setting the place back also serves the point's older
  // numbers.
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
    for (const auto& [id, image] : unit_.originals()) {
      list(image);
    }
  }
  const std::vector<d_ObjectC*>& objects = transaction.getObjects();
  // Goes on where the last call stopped, so objects loaded since are added and earlier ones not
  // entered twice. This relies on new objects being appended at the end.
  for (; listed_ < objects.size(); ++listed_) {
    list(objects[listed_]);
  }
}

}  // namespace ODM
