// What a commit writes: the new objects, then the changed ones, first up to the points, then the
// lines, which go through these, and the rest. Then it deletes. What is in each other's way waits.
// All of it stands in the frame of its job, which decides at the end.
#include "object_layer/core/unit_of_work.h"

#include <array>

#include "object_layer/catalogue/feature.h"
#include "object_layer/core/raise.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/abstract_points.h"
#include "storage_binding/commit_frame.h"
#include "storage_binding/commit_steps.h"
#include "storage_binding/mapper.h"
#include "storage_binding/storage.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

/// A deleted object as it was, or null. Positions have the name of their point: when that goes with
/// them, it stands for them.
const d_ObjectC* formerObject(UnitOfWorkC& unit, const d_ObjectC::ObjectIdC& id) {
  const auto find = [&images = unit.originals()](const d_ObjectC::ObjectIdC& wanted) {
    const auto image = images.find(wanted);
    return image != images.end() ? image->second : nullptr;
  };
  const d_ObjectC* const object = find(id);
  const auto* const position = dynamic_cast<const TechnicalPointC*>(object);
  const d_ObjectC* const point =
      position ? find(position->getAbstractPoint().getObjectId()) : nullptr;
  return point ? point : object;
}

}  // namespace

void KV7StorageC::commitUnitOfWork(UnitOfWorkC* unit, bool) {
  const ObjectLayerLock lock(getStorageMutex());
  checkInTransaction();
  if (!unit) {
    raise(ERR_Null_Pointer);
  }
  if (!frame_ || !frame_->isOpen()) {
    frame_ = CommitFrameC::of(getJob());
  }
  static const auto places = [&order = getClassWriteOrder()] {
    std::array<std::uint32_t, numberOfClasses + 1> all;
    all.fill(order.at(0));
    for (const auto& [classId, place] : order) {
      all.at(classId) = place;
    }
    return all;
  }();
  const auto place = [](const d_ObjectC::ObjectIdC& id) {
    // A new point comes behind the positions: the first one brings it along.
    const bool isNewPoint = id.hasClassId(ClassTraits<AbstractPointC>::id) && id.getUniqueId() == 0;
    const DomainClassIDEnumT classId = id.getClassId();
    return isNewPoint ? places[ClassTraits<TechnicalPointC>::id] + 1
                      : places[classId <= numberOfClasses ? classId : 0];
  };
  const auto isWrittenFirst = [&](const d_ObjectC* a, const d_ObjectC* b) {
    return place(a->getObjectId()) < place(b->getObjectId());
  };
  unit->created().sort(isWrittenFirst);
  unit->modified().sort(isWrittenFirst);
  unit->deleted().sort([&](const d_ObjectC::ObjectIdC& a, const d_ObjectC::ObjectIdC& b) {
    return place(a) < place(b);
  });
  AbstractPointsC points(*this, *unit);
  CommitStepsC steps;
  for (const bool isDrawn : {false, true}) {
    writeObjects(*unit, true, isDrawn, steps);
    writeObjects(*unit, false, isDrawn, steps);
  }
  deleteRemovedObjects(*unit, steps);
  steps.finish();
  // The new points have their numbers, and come first again: so observers hear of them.
  unit->created().sort(isWrittenFirst);
}

void KV7StorageC::writeObjects(UnitOfWorkC& unit, bool isNew, bool isDrawn, CommitStepsC& steps) {
  const UnitOfWorkC::Objects& objects = isNew ? unit.created() : unit.modified();
  ClassMapperI* mapper = nullptr;
  const StoredClassT* stored = nullptr;
  bool isTheirTurn = false;
  for (auto place = objects.begin(); place != objects.end();) {
    d_ObjectC* const object = *place++;  // it may leave the list
    const DomainClassIDEnumT classId = object->getObjectId().getClassId();
    if (!mapper || mapper->getClassId() != classId) {
      mapper = getClassMapper(classId);
      stored = storedClass(classId);
      const WriteOrder& order = getClassWriteOrder();
      isTheirTurn = isDrawn == (order.at(classId) >= order.at(ClassTraits<FeatureC>::id));
    }
    if (!isTheirTurn) {
      continue;
    }
    const auto itself = [object] { return object; };
    const auto update = [=] {
      object->refreshReferenceIds();
      mapper->updateObject(object);
      object->mark_clean();
    };
    const bool isWrittenLast = stored->isWrittenLast && stored->isWrittenLast(*object);
    if (isNew) {
      steps.run(itself, [=] {
        object->refreshReferenceIds();
        mapper->insertObject(object);
        object->mark_clean();
      });
    }
    if (isWrittenLast) {
      steps.runLast(itself, update);
    } else if (!isNew) {
      steps.run(itself, update);
    }
  }
}

// What refers to others goes before them. Only set-ups, their stations and their applications do so
// in a circle, which is opened first.
void KV7StorageC::deleteRemovedObjects(UnitOfWorkC& unit, CommitStepsC& steps) {
  for (const d_ObjectC::ObjectIdC& id : unit.deleted()) {
    if (id.hasClassId(ClassTraits<ApplicationC>::id)) {
      static_cast<KV7ClassMapperC*>(getClassMapper(id.getClassId()))->makeWay(id.getUniqueId());
    }
  }
  // One that waits may get another number meanwhile: then the list has it.
  for (auto place = unit.deleted().rbegin(); place != unit.deleted().rend(); ++place) {
    const d_ObjectC::ObjectIdC& id = *place;
    steps.run([&unit, &id] { return formerObject(unit, id); },
              [mapper = getClassMapper(id.getClassId()), &id] { mapper->deleteObject(id); });
  }
}

// The object layer asks for it when a commit has failed.
void KV7StorageC::flushUnitOfWork(UnitOfWorkC* unit, bool) {
  const ObjectLayerLock lock(getStorageMutex());
  checkInTransaction();
  if (!unit) {
    raise(ERR_Null_Pointer);
  }
  if (frame_ && frame_->isKept()) {
    raise(ERR_Storage_Request_Failed);  // it is safe already; another database has failed since
  }
  dropFrame();
}

}  // namespace ODM
