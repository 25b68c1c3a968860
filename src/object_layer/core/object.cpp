#include "object_layer/core/object.h"

#include "object_layer/core/database.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/transaction.h"
#include "object_layer/core/variant.h"

namespace ODM {

namespace {

// Walks through the references of an object.
template <class Visit>
class References final : public PartsC {
public:
  explicit References(Visit visit) : visit_(visit) {}

private:
  void take(d_Ref_AnyC& reference) override { visit_(reference); }
  void take(GenericResultC*) override {}

  Visit visit_;
};

class RefreshedIds final : public PartsC {
public:
  explicit RefreshedIds(const d_ObjectC::ObjectIdC& owner) : owner_(owner) {}

  bool learnt() const { return learnt_; }

private:
  void take(d_Ref_AnyC& reference) override {
    const bool hasNumber = reference.refreshObjectId();
    if (owner_.sameDatabaseOrUnset(reference.getObjectId())) {
      learnt_ |= hasNumber;
    } else {
      reference.clear();
    }
  }
  void take(GenericResultC* result) override {
    if (result) {
      learnt_ |= result->resolveReferences(owner_);
    }
  }
  void take(VariantC& value) override { learnt_ |= value.resolveReference(owner_); }

  const d_ObjectC::ObjectIdC& owner_;
  bool learnt_ = false;
};

class CleanResults final : public PartsC {
  void take(d_Ref_AnyC&) override {}
  void take(GenericResultC* result) override {
    if (result) {
      result->clearModified();
    }
  }
};

}  // namespace

bool d_ObjectC::ObjectIdC::operator<(const ObjectIdC& other) const {
  if (!(database_ == other.database_)) {
    return other.database_ < database_;
  }
  if (classId_ != other.classId_) {
    return static_cast<std::int32_t>(classId_) > static_cast<std::int32_t>(other.classId_);
  }
  return uniqueId_ > other.uniqueId_;
}

d_ObjectC::d_ObjectC(DomainClassIDEnumT classId) : id_(DatabaseRegistryHandleC(), classId, 0) {}

d_ObjectC::d_ObjectC(const d_ObjectC& other) : d_ObjectC(other.id_.getClassId()) {}

d_ObjectC::~d_ObjectC() {
  if (transaction_) {
    transaction_->forgetObject(this);
  }
  if (trace_) {
    trace_->object = nullptr;
  }
}

void d_ObjectC::assignId(const ObjectIdC& id) {
  id_ = id;
  if (trace_) {
    trace_->id = id;
  }
}

void d_ObjectC::becomeStored(const ObjectIdC& id) {
  id_ = id;
  state_ = State::clean;
}

void d_ObjectC::mark_modified() {
  if (id_.isNull() || state_ != State::clean) {
    return;
  }
  d_TransactionC& transaction = d_TransactionC::currentActive();
  if (transaction.isWriting()) {
    return;
  }
  transaction.registerModified(this);
  state_ = State::modified;
}

void d_ObjectC::mark_clean() {
  CleanResults results;
  listParts(results);
  state_ = State::clean;
}

void d_ObjectC::setObjectId(const ObjectIdC& id) {
  if (transaction_) {
    transaction_->rekeyObject(this, id);
  }
  assignId(id);
}

bool d_ObjectC::belongsToSameDB(const d_Ref_AnyC& reference) const {
  return id_.sameDatabaseOrUnset(reference.getObjectId());
}

bool d_ObjectC::refreshReferenceIds() {
  RefreshedIds ids(id_);
  listParts(ids);
  return ids.learnt();
}

void d_ObjectC::replaceReference(ObjectIdC from, const d_Ref_AnyC& to) {
  References references([&](d_Ref_AnyC& reference) {
    if (reference.getObjectId() == from) {
      reference = to;
    }
  });
  listParts(references);
}

void d_ObjectC::enterDatabase(d_DatabaseC& database) {
  d_TransactionC& transaction = d_TransactionC::currentActive();
  assignId(ObjectIdC(database.getRegistryHandle(), id_.getClassId(), 0));
  refreshReferenceIds();
  transaction.registerNew(this);
}

void d_ObjectC::listParts(PartsC&) {}
void d_ObjectC::completeImage(d_ObjectC&) const {}

std::unique_ptr<d_ObjectC> d_ObjectC::readStored() const {
  return d_TransactionC::currentActive().readObject(id_);
}

void d_ObjectC::deleteObject(d_ObjectC* object) {
  if (object && object->id_.isStored()) {
    d_TransactionC::currentChangeable().deleteStored(*object);
  }
  discard(object);
}

void d_ObjectC::discard(d_ObjectC* object) noexcept {
  if (!object) {
    return;
  }
  if (object->transaction_) {
    object->transaction_->forgetObject(object);
  }
  object->id_.clear();  // whatever its parts do from now on concerns nobody
  delete object;
}

void checkCreation(d_DatabaseC* database) {
  if (!database) {
    raise(ERR_Null_Pointer);
  }
  if (database->getAccessStatus() <= AS_Read_Only) {
    raise(ERR_Cannot_Open_Database);
  }
  d_TransactionC::currentChangeable();
}

void enterObject(d_ObjectC& object, d_DatabaseC& database) {
  object.enterDatabase(database);
}

// ---- References

// Not in the header: every source handles references, and this is what takes the compiler long.
d_Ref_AnyC::d_Ref_AnyC() = default;
d_Ref_AnyC::d_Ref_AnyC(d_ObjectC::ObjectIdC id) : id_(std::move(id)) {}
d_Ref_AnyC::d_Ref_AnyC(const d_ObjectC* object) {
  *this = object;
}
d_Ref_AnyC::d_Ref_AnyC(const d_Ref_AnyC& other)
    : API::ImplObjectC(other), trace_(other.trace_), id_(other.id_) {
  refreshObjectId();
}
d_Ref_AnyC::d_Ref_AnyC(d_Ref_AnyC&& other) noexcept
    : trace_(std::move(other.trace_)), id_(std::move(other.id_)) {
  refreshObjectId();
}
d_Ref_AnyC& d_Ref_AnyC::operator=(d_Ref_AnyC&& other) noexcept {
  trace_ = std::move(other.trace_);
  id_ = std::move(other.id_);
  refreshObjectId();
  return *this;
}
d_Ref_AnyC& d_Ref_AnyC::operator=(const d_Ref_AnyC& other) {
  trace_ = other.trace_;
  id_ = other.id_;
  refreshObjectId();
  return *this;
}
d_Ref_AnyC::~d_Ref_AnyC() = default;

d_Ref_AnyC& d_Ref_AnyC::operator=(const d_ObjectC* object) {
  if (!object) {
    clear();
    return *this;
  }
  if (object->id_.isStored()) {
    return *this = d_Ref_AnyC(object->id_);
  }
  if (!object->trace_) {
    object->trace_ = std::make_shared<d_ObjectC::TraceT>(
        d_ObjectC::TraceT{const_cast<d_ObjectC*>(object), object->id_});
  }
  trace_ = object->trace_;
  id_ = object->id_;
  return *this;
}

API::BaseC* d_Ref_AnyC::GetApiBase() const {
  return apiHandle(*this, HandleRole::reference);
}

bool d_Ref_AnyC::is_null() const {
  return !hasUniqueId() && !object() && (!trace_ || trace_->id.getUniqueId() == 0);
}

bool d_Ref_AnyC::refreshObjectId() {
  if (hasUniqueId() || !trace_) {
    return false;
  }
  id_ = trace_->id;
  return hasUniqueId();
}

d_ObjectC* d_Ref_AnyC::resolve(d_ObjectC::ObjectIdC* id) const {
  if (!hasUniqueId()) {
    const d_Ref_AnyC current(*this);
    if (current.hasUniqueId()) {
      return current.resolve(id);
    }
  }
  if (id) {
    *id = id_;
  }
  if (id_.isNull()) {
    return object();
  }
  d_TransactionC& transaction = d_TransactionC::currentActive();
  if (hasUniqueId()) {
    return transaction.loadObject(id_);
  }
  d_ObjectC* const target = object();
  if (!target || !transaction.findObject(target)) {
    return nullptr;
  }
  if (!(target->id_.getDatabase() == id_.getDatabase())) {
    raise(ERR_Invalid_Reference);
  }
  if (id) {
    *id = target->id_;
  }
  return target;
}

d_ObjectC* d_Ref_AnyC::resolveAndCache() {
  d_ObjectC::ObjectIdC id;
  d_ObjectC* const target = resolve(&id);
  *this = target;
  id_ = std::move(id);
  return target;
}

void d_Ref_AnyC::delete_object() {
  if (!is_null()) {
    d_ObjectC::deleteObject(resolve());
  }
  clear();
}

bool d_Ref_AnyC::IsInDB() const {
  if (id_.isNull()) {
    return false;
  }
  try {
    return resolve() != nullptr;
  } catch (const DbErrorC& error) {
    if (error.GetKind() != ERR_Object_Not_Found) {
      throw;
    }
    return false;
  }
}

bool d_Ref_AnyC::isInTransaction() const {
  const d_Ref_AnyC current(*this);
  const d_ObjectC* const target = object();
  if (current.id_.isNull()) {
    return target != nullptr;
  }
  const d_TransactionC& transaction = d_TransactionC::currentActive();
  return current.hasUniqueId() ? transaction.isLoaded(current.id_)
                               : target && transaction.findObject(target);
}

void d_Ref_AnyC::checkClassId(DomainClassIDEnumT classId) const {
  if (id_.getClassId() != 0 && !id_.hasClassId(classId)) {
    raise(ERR_Wrong_Type);
  }
}

void d_Ref_AnyC::assignObject(const d_ObjectC* object, DomainClassIDEnumT classId) {
  if (object && object->id_.getClassId() != 0 && !object->id_.hasClassId(classId)) {
    raise(ERR_Wrong_Type);
  }
  *this = object;
}

bool d_Ref_AnyC::operator==(const d_Ref_AnyC& other) const {
  if (hasUniqueId() && other.hasUniqueId()) {
    return id_ == other.id_;
  }
  const d_Ref_AnyC one(*this), two(other);
  return one.hasUniqueId() || two.hasUniqueId() ? one.id_ == two.id_ : one.object() == two.object();
}

bool d_Ref_AnyC::hasNumberOf(const d_Ref_AnyC& other) const {
  const d_Ref_AnyC one(*this), two(other);
  return one.id_.getUniqueId() == two.id_.getUniqueId() &&
         (one.hasUniqueId() || one.object() == two.object());
}

}  // namespace ODM
