#include "storage_binding/mapper.h"

#include <ostream>

#include "object_layer/core/locks.h"
#include "object_layer/core/raise.h"
#include "storage_binding/conversions.h"
#include "storage_binding/errors.h"
#include "storage_binding/extent.h"
#include "storage_binding/filter_scope.h"
#include "storage_binding/storage.h"
#include "storage_library/records/references.h"

namespace ODM {

namespace {

// The record engine's answers to a record whose parts don't fit.
constexpr short badFieldLength = -25;
constexpr short bufferTooSmall = -28;

}  // namespace

void KV7ClassMapperC::checkWrite(short status, const char* context, std::uint32_t defaultKind,
                                 const char* file, std::uint32_t line) const {
  if (status == badFieldLength || status == bufferTooSmall) {
    throwStorageError(status, std::string(context) + " of an object too large for its record",
                      ERR_Result_Full, file, line);
  }
  try {
    checkStatus(status, context, defaultKind, file, line);
  } catch (DbErrorC& error) {
    if (status == KV7_REFERENCE_VIOLATED) {
      const std::string other(
          nameOfClass(storage_.getJob().memory<surveyjob::storage::ViolatedRelation>().to));
      error << (other.empty() ? "" : "\t\tRelation to: " + other + '\n');
    }
    throw;
  }
}

void KV7ClassMapperC::checkWritable() const {
  storage_.checkWritable();
}

void KV7ClassMapperC::checkWritable(const d_ObjectC* object, bool mustBeStored) const {
  checkWritable();
  if (!object) {
    raise(ERR_Null_Pointer);
  }
  if (mustBeStored) {
    checkId(object->getObjectId());
  } else if (!object->getObjectId().hasClassId(stored_.id)) {
    raise(ERR_Wrong_Type);
  }
}

void KV7ClassMapperC::checkId(const d_ObjectC::ObjectIdC& id) const {
  if (!id.hasClassId(stored_.id)) {
    raise(ERR_Wrong_Type);
  }
  if (id.getUniqueId() == 0) {
    raise(ERR_Null_Reference);
  }
}

void KV7ClassMapperC::reservePrimaryKeys(std::uint16_t count) {
  storage_.reservePrimaryKeys(stored_.id, count);
}

d_ObjectC::ObjectIdC KV7ClassMapperC::createObjectId() {
  return {storage_.getRegistryHandle(), stored_.id, storage_.takeReservedPrimaryKey(stored_.id)};
}

void KV7ClassMapperC::returnObjectId(const d_ObjectC::ObjectIdC& id) {
  if (id.hasClassId(stored_.id) && id.getUniqueId() != 0) {
    storage_.returnPrimaryKey(stored_.id, id.getUniqueId());
  }
}

std::unique_ptr<RecordC> KV7ClassMapperC::recordOf(d_ObjectC& object) const {
  auto record = std::make_unique<RecordC>(stored_.record);
  record->setNumber(object.getObjectId().getUniqueId());
  stored_.write(object, record->data());
  if (stored_.writeParts) {
    stored_.writeParts(object, record->data());
  }
  if (stored_.keep && record->number() != 0) {
    stored_.keep(findRecord(record->number())->data(), record->data());
  }
  return record;
}

std::unique_ptr<RecordC> KV7ClassMapperC::recordOfNew(d_ObjectC& object) {
  std::unique_ptr<RecordC> record = recordOf(object);
  record->setNumber(createObjectId().getUniqueId());
  return record;
}

void KV7ClassMapperC::insertObject(d_ObjectC* object) {
  checkWritable(object, false);
  const std::unique_ptr<RecordC> record = recordOfNew(*object);
  const short status = stored_.record.add(storage_.getDbHandle(), record->data());
  try {
    checkWrite(status, "KV7_Add()", ERR_Cannot_Create_Object);
  } catch (const DbErrorC& error) {
    if (!stored_.refusesAsConstraint) {
      throw;
    }
    ConstraintErrorC refused(error.GetKind());
    static_cast<DbErrorC&>(refused) = error;
    throw refused;
  }
  object->setObjectId({storage_.getRegistryHandle(), stored_.id, record->number()});
}

void KV7ClassMapperC::updateObject(d_ObjectC* object) {
  checkWritable(object, true);
  const std::unique_ptr<RecordC> record = recordOf(*object);
  const short status = stored_.record.update(storage_.getDbHandle(), record->data());
  if (status == KV7_DUPLICATE_KEY || status == KV7_REFERENCE_VIOLATED) {
    makeWay(record->number());
  }
  checkWrite(status, "KV7_Update()", ERR_Cannot_Modify_Object);
}

void KV7ClassMapperC::deleteObject(const d_ObjectC::ObjectIdC& id) {
  checkWritable();
  checkId(id);
  RecordC record(stored_.record);
  record.setNumber(id.getUniqueId());
  const short status = stored_.record.remove(storage_.getDbHandle(), record.data());
  if (status == KV7_REFERENCE_VIOLATED) {
    makeWay(record.number());
  }
  checkWrite(status, "KV7_DelByKey()", ERR_Cannot_Delete_Object);
}

void KV7ClassMapperC::makeWay(std::uint32_t number) const {
  if (stored_.makeWay) {
    const std::shared_ptr<RecordC> record = findRecord(number);
    stored_.makeWay(record->data(), format("\1%u", number).c_str());
    (void)stored_.record.update(storage_.getDbHandle(), record->data());
  }
}

std::shared_ptr<RecordC> KV7ClassMapperC::findRecord(std::uint32_t number) const {
  const short handle = storage_.getDbHandle();
  const FilterScope scope(stored_.record.type, handle, noFilters());
  std::shared_ptr<RecordC> record;
  const short status = stored_.find(handle, number, record);
  if (status != KV7_OK) {
    try {
      throwStorageError(status, describeSearch(number) + "KV7_Find()", ERR_Object_Not_Found);
    } catch (DbErrorC& error) {
      error << "\t\tObject: " + std::string(stored_.name) + " number " + std::to_string(number) +
                   '\n';
      throw;
    }
  }
  return record;
}

RecordPtr KV7ClassMapperC::readRecord(const d_ObjectC::ObjectIdC& id) const {
  if (RecordPtr cached = storage_.getCached(stored_, id.getUniqueId())) {
    return cached;
  }
  return findRecord(id.getUniqueId());
}

d_ObjectC* KV7ClassMapperC::readObject(const d_ObjectC::ObjectIdC& id) {
  const ObjectLayerLock lock(getStorageMutex());
  checkId(id);
  storage_.checkOpen();
  return stored_.read(readRecord(id)->data(), id).release();
}

ExtentImplI* KV7ClassMapperC::createExtentImpl() {
  const ObjectLayerLock lock(getStorageMutex());
  return new KV7ExtentImplC(stored_, storage_.getRegistryHandle());
}

void KV7ClassMapperC::printDBG(std::ostream& stream) {
  const ObjectLayerLock lock(getStorageMutex());
  const DumpT& dump = stored_.dump;
  if (storage_.getAccessStatus() == AS_Not_Open || !dump.heading) {
    return;
  }
  stream << dump.heading;
  if (!dump.header) {
    return;
  }
  const auto line = [](std::size_t dashes) { return std::string(dashes, '-') + '\n'; };
  stream << dump.header << line(dump.dashes);
  const short handle = storage_.getDbHandle();
  KV7RecordIteratorC records(stored_, std::make_shared<const SelectionC>(stored_),
                             stored_.orders[0]);
  for (short status = records.read(handle, KV7_SEQUENCE::First); status == KV7_OK;
       status = records.read(handle, KV7_SEQUENCE::Next)) {
    stream << stored_.describe(records.record()->data());
  }
  stream << line(dump.lastDashes != 0 ? dump.lastDashes : dump.dashes);
}

}  // namespace ODM
