#include "storage_binding/abstract_points.h"

#include <surveyjob/storage.h>

#include <memory>

#include "object_layer/catalogue/code_instance.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/commit_steps.h"
#include "storage_binding/filter_scope.h"
#include "storage_binding/point_mappers.h"
#include "storage_binding/storage.h"

namespace ODM {

namespace {

constexpr DomainClassIDEnumT abstractPoint = ClassTraits<AbstractPointC>::id;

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
    if (named.count(point) == 0) {
      raise(ERR_Parent_Without_Child);
    }
    new_.remove(point);
    giveBack(*point);
    steps.run([this, point] {
      static_cast<KV7AbstractPointMapperC*>(storage_.getClassMapper(abstractPoint))
          ->insertAlone(*point);
      refused_.remove(point);
    });
  }
}

void AbstractPointsC::renumber(std::uint32_t from, std::uint32_t to) {
  const DatabaseRegistryHandleC& database = storage_.getRegistryHandle();
  const d_ObjectC::ObjectIdC before(database, abstractPoint, from);
  const d_ObjectC::ObjectIdC after(database, abstractPoint, to);
  const d_Ref_AnyC reference(after);

  d_TransactionC& transaction = d_TransactionC::currentActive();
  d_ObjectC* loaded = nullptr;
  if (transaction.lookupLoaded(before, loaded) && loaded) {
    loaded->setObjectId(after);
  }
  transaction.replaceAbstractPointReference(d_Ref_AnyC(before), reference);

  if (unit_) {
    const auto follow = [&](d_ObjectC* object) {
      if (namesPoints(*object)) {
        object->replaceReference(before, reference);
      }
    };
    for (d_ObjectC* object : unit_->created()) {
      follow(object);
    }
    for (d_ObjectC* object : unit_->modified()) {
      follow(object);
    }
    for (const auto& [id, image] : unit_->originals()) {
      follow(image);
    }
    unit_->deleted().replace(before, after);
    if (auto image = unit_->originals().extract(before)) {
      image.key() = after;
      image.mapped()->setObjectId(after);
      unit_->originals().insert(std::move(image));
    }
  }

  std::vector<std::uint32_t> formers;
  for (auto each = formers_.lower_bound({from, 0}); each != formers_.end() && each->first == from;
       ++each) {
    formers.push_back(each->second);
  }
  for (const std::uint32_t former : formers) {
    note(former, to);
  }
  // Nobody has seen a number that came and went within one commit: it still means what it did.
  for (auto& [number, before] : given_) {
    if (before == from) {
      before = to;
    }
  }
  const auto found = present_.find(to);
  given_.emplace(to, found != present_.end() ? found->second : 0);
  note(to, 0);
  const auto given = given_.find(from);
  note(from, given != given_.end() ? given->second : to);
}

void AbstractPointsC::note(std::uint32_t former, std::uint32_t present) {
  const auto found = present_.find(former);
  before_.push_back({former, found != present_.end() ? found->second : 0});
  set({former, present});
}

void AbstractPointsC::set(const NoteT& note) {
  if (const auto found = present_.find(note.former); found != present_.end()) {
    formers_.erase({found->second, note.former});
    present_.erase(found);
  }
  if (note.present != 0) {
    present_.emplace(note.former, note.present);
    formers_.emplace(note.present, note.former);
  }
}

// A number may be another point's by the end of the commit, so this comes first.
AbstractPointsC::UnitScope::UnitScope(AbstractPointsC& points, UnitOfWorkC& unit)
    : points_(points) {
  if (!points.present_.empty()) {
    for (const UnitOfWorkC::Objects* objects : {&unit.created(), &unit.modified()}) {
      for (d_ObjectC* object : *objects) {
        points.follow(*object);
      }
    }
  }
  points.unit_ = &unit;
}

void AbstractPointsC::follow(d_ObjectC& object) const {
  const d_ObjectC::ObjectIdC before = pointNamedBy(object).getObjectId();
  const auto found =
      before.hasClassId(abstractPoint) ? present_.find(before.getUniqueId()) : present_.end();
  if (found == present_.end()) {
    return;
  }
  // The number may be a point's again.
  KV7_PNTINFO info{.APntNum = before.getUniqueId()};
  KV7_ITERATORSTATE state;
  const short handle = storage_.getDbHandle();
  const FilterScope scope(KV7_RECTYPE::PointInfo, handle, noFilters());
  if (KV7_Find(handle, info, state, KV7_KEYTYPE::PointNumber, KV7_COMPTYPE::Equal, 0) ==
      KV7_NOT_FOUND) {
    object.replaceReference(before, d_Ref_AnyC(d_ObjectC::ObjectIdC(before.getDatabase(),
                                                                    abstractPoint, found->second)));
  }
}

void AbstractPointsC::keep() {
  new_.clear();
  refused_.clear();
  given_.clear();
  before_.clear();
}

void AbstractPointsC::drop() {
  for (auto note = before_.rbegin(); note != before_.rend(); ++note) {
    set(*note);
  }
  keep();
}

void AbstractPointsC::clear() {
  keep();
  present_.clear();
  formers_.clear();
}

}  // namespace ODM
