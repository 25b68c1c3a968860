/*
 * Keeps two tables that lead from the identity of a source object to its counterpart: one for
 * settled copies, one for the notes of the transaction under way. References are looked up in
 * both, whereas origins and the through flag come from the settled table alone. note fills the
 * second table and makes room in the first, so that keepNotes can later move the entries over
 * without taking memory; dropNotes forgets them instead.
 */
#include "object_layer/import/memento.h"

#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"

namespace ODM {

namespace {

/// The identity that the object has by now: the reference may be older.
d_ObjectC::ObjectIdC identityOf(const d_Ref_AnyC& reference) {
  return d_Ref_AnyC(reference).getObjectId();
}

}  // namespace

API::BaseC* JobImportMementoC::GetApiBase() const {
  return apiHandle(*this, HandleRole::jobImport);
}

void JobImportMementoC::mapReference(const d_Ref_AnyC& source, d_Ref_AnyC& destination) const {
  const d_ObjectC::ObjectIdC id = identityOf(source);  // the destination may be the same reference
  // Notes are searched first, so an object copied again in the running transaction leads to the
  // new copy, not to the settled one.
  for (const Counterparts* const known : {&notes_, &counterparts_}) {
    if (const auto found = known->find(id); found != known->end()) {
      destination = found->second.copy;
      return;
    }
  }
  destination.clear();
}

void JobImportMementoC::addMapping(const d_Ref_AnyC& source, const d_Ref_AnyC& destination) {
  counterparts_.emplace(identityOf(source), destination);
}

void JobImportMementoC::clear() {
  counterparts_.clear();
  notes_.clear();
}

JobImportMementoC::OriginsT JobImportMementoC::listOrigins(
    const DatabaseRegistryHandleC& source) const {
  OriginsT origins;
  for (const auto& [id, counterpart] : counterparts_) {
    if (id.getDatabase() == source && (id.hasClassId(ClassTraits<AbstractPointC>::id) ||
                                       id.hasClassId(ClassTraits<TechnicalPointC>::id))) {
      origins.emplace(counterpart.copy.getObjectId(), OriginT{d_Ref_AnyC(id), counterpart.pointId});
    }
  }
  return origins;
}

bool JobImportMementoC::isThrough(const d_Ref_AnyC& application) const {
  const auto found = counterparts_.find(identityOf(application));
  return found != counterparts_.end() && found->second.isThrough;
}

void JobImportMementoC::setThrough(const d_Ref_AnyC& application) {
  // Only settled entries are searched: for an application that is still a note nothing happens, so
  // keepNotes has to come first.
  if (const auto found = counterparts_.find(identityOf(application));
      found != counterparts_.end()) {
    found->second.isThrough = true;
  }
}

void JobImportMementoC::note(const d_Ref_AnyC& source, const d_Ref_AnyC& destination) {
  // An existing note stays: a second one for the same source keeps the first copy, and only the
  // point id is read anew.
  CounterpartT& noted = notes_.emplace(identityOf(source), destination).first->second;
  if (source.getObjectId().hasClassId(ClassTraits<TechnicalPointC>::id)) {
    const AbstractPointC* const point = d_RefC<TechnicalPointC>(source)->getAbstractPoint().ptr();
    noted.pointId = point ? point->getPointId() : L"";
  }
  // With 900 settled entries, 124 notes, 1024 buckets and a load factor of 1, 1024 >= 1024 holds
  // and room for 2048 is made.
  if (const std::size_t all = counterparts_.size() + notes_.size();
      all >= counterparts_.max_load_factor() * counterparts_.bucket_count()) {
    counterparts_.reserve(2 * all);  // keepNotes needs the room
  }
}

// The copies are written: from now on their numbers are enough. Nothing here takes memory.
void JobImportMementoC::keepNotes() noexcept {
  for (auto& [id, counterpart] : notes_) {
    counterpart.copy.refreshObjectId();
    counterpart.copy = d_Ref_AnyC(counterpart.copy.getObjectId());
    // merge skips keys that its target already has, so the older entry must go first. Its through
    // flag goes with it, and the new entry starts with false.
    counterparts_.erase(id);
  }
  counterparts_.merge(notes_);
  notes_.clear();
}

}  // namespace ODM
