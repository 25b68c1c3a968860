// How transactions end. Whatever happens on the way, every storage transaction is ended, every
// object is freed and the lock is released before an error reaches the caller.
#include "object_layer/core/transaction.h"

#include <exception>
#include <iterator>

#include "object_layer/core/database.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/storage.h"

namespace ODM {

namespace {

// Null for a database that is closed or gone.
StorageI* openStorage(const DatabaseRegistryHandleC& database) {
  const d_DatabaseC* const present = database.isOpen() ? database.getDatabase() : nullptr;
  return present ? present->getStorage() : nullptr;
}

// False when the call raises anything.
template <class Call>
bool succeeds(Call call) {
  try {
    call();
    return true;
  } catch (...) {
    return false;
  }
}

}  // namespace

d_TransactionC::~d_TransactionC() {
  if (state_ == State::active) {
    succeeds([this] { abort(); });
  }
  leaveSlot();
}

API::BaseC* d_TransactionC::GetApiBase() const {
  return apiHandle(*this, HandleRole::transaction);
}

void d_TransactionC::takeLock() {
  if (!lock_) {
    lock_.emplace(getTransactionMutex());
  }
}

// The slot may be another task's by now, or belong to nobody any more.
void d_TransactionC::leaveSlot() {
  if (slot_) {
    d_TransactionC* self = this;
    slot_->transaction.compare_exchange_strong(self, nullptr);
    slot_ = nullptr;
  }
}

void d_TransactionC::begin(bool keepOriginals, bool allowDirtyReadOnly) {
  if (state_ != State::idle) {
    raise(ERR_Transaction_Active);
  }
  if (!allowDirtyReadOnly) {
    takeLock();
  }
  try {
    const std::shared_ptr<TaskContextC> context = TaskContextC::instance();
    std::shared_ptr<TaskSlot> slot = context->getSlot();
    if (!slot) {
      slot = std::make_shared<TaskSlot>();
      context->setSlot(slot);
    }
    const d_TransactionC* const present = slot->transaction;
    if (present && present->state_ != State::idle) {
      raise(ERR_Transaction_Active);
    }
    if (slot != slot_) {
      leaveSlot();
    }
    slot->transaction = this;
    slot_ = std::move(slot);
  } catch (...) {
    lock_.reset();
    throw;
  }
  keepOriginals_ = keepOriginals;
  allowDirtyReadOnly_ = allowDirtyReadOnly;
  state_ = State::active;
}

TurnC::TurnC() {
  const d_TransactionC* const own = TaskContextC::transaction();
  if (!own || !own->holdsLock()) {
    lock_.emplace(getTransactionMutex());
  }
}

d_TransactionC* d_TransactionC::current() {
  d_TransactionC* const own = TaskContextC::transaction();
  if (own && own->holdsLock()) {
    return own;
  }
  const ObjectLayerLock lock(getTransactionMutex());
  return TaskContextC::transaction();
}

d_TransactionC& d_TransactionC::currentActive() {
  d_TransactionC* const transaction = current();
  if (!transaction || !transaction->is_active()) {
    raise(ERR_No_Transaction);
  }
  return *transaction;
}

d_TransactionC& d_TransactionC::currentChangeable() {
  d_TransactionC& transaction = currentActive();
  if (transaction.isWriting()) {
    raise(ERR_No_Transaction);
  }
  return transaction;
}

// ---- The end

void d_TransactionC::commit() {
  write(false);
  const bool ended = endStorageTransactions(true);
  finish();
  if (!ended) {
    raise(ERR_Storage_Request_Failed);
  }
}

void d_TransactionC::checkpoint() {
  write(true);
  for (const auto& [database, enlisted] : databases_) {
    if (!enlisted.work) {
      continue;
    }
    // What the storage has written stays, and is found by its new id.
    const UnitOfWorkC::Objects& created = enlisted.work->created();
    for (auto place = created.begin(); place != created.end();) {
      d_ObjectC* const object = *place++;
      if (!object->getObjectId().isStored()) {
        d_ObjectC::discard(object);  // and leaves the list
      }
    }
    enlisted.work->clear();
  }
  state_ = State::active;
}

void d_TransactionC::abort() {
  if (state_ != State::active) {
    raise(ERR_No_Transaction);
  }
  state_ = State::aborting;
  if (!databases_.empty()) {
    succeeds([this] { takeLock(); });  // a dirty one has none yet, and somebody may close them
  }
  std::exception_ptr first;
  for (const auto& [database, enlisted] : databases_) {
    try {
      if (StorageI* const storage = openStorage(database)) {
        storage->abortTransaction();
      }
    } catch (...) {
      if (!first) {
        first = std::current_exception();
      }
    }
  }
  finish();
  if (first) {
    std::rethrow_exception(first);
  }
}

// Hands over all changes and tells the observers.
void d_TransactionC::write(bool isCheckpoint) {
  if (state_ != State::active) {
    raise(ERR_No_Transaction);
  }
  takeLock();
  try {
    checkWritable();
    writeBack();
  } catch (...) {
    const bool aborted = endStorageTransactions(false);
    withdrawNumbers();
    finish();
    if (!aborted) {
      raise(isCheckpoint ? ERR_Checkpoint_Failed : ERR_Storage_Request_Failed);
    }
    throw;
  }
  for (const auto& [database, enlisted] : databases_) {
    if (enlisted.work) {
      succeeds([&] { enlisted.work->notifyObservers(); });
    }
  }
}

// What was taken back has no number any more, and references to it lead nowhere.
void d_TransactionC::withdrawNumbers() {
  for (const auto& [database, enlisted] : databases_) {
    if (enlisted.work) {
      for (d_ObjectC* object : enlisted.work->created()) {
        object->setObjectId({database, object->getObjectId().getClassId(), 0});
      }
    }
  }
}

// Before anything is written: can everything be written?
void d_TransactionC::checkWritable() const {
  for (const auto& [database, enlisted] : databases_) {
    if (enlisted.work && enlisted.work->hasChanges()) {
      if (allowDirtyReadOnly_) {
        raise(ERR_Transaction_Read_Only);
      }
      if (!openStorage(database)) {
        raise(ERR_Database_Closed);
      }
    }
  }
}

// First every database writes its changes, then each one makes them safe. So a failure on the way
// finds nothing that could not be taken back, and observers hear only of what is safe.
void d_TransactionC::writeBack() {
  state_ = State::writing;
  const auto inEach = [this](auto&& action, Databases::iterator lastWritten) {
    for (auto place = databases_.begin(); place != databases_.end(); ++place) {
      UnitOfWorkC* const work = place->second.work.get();
      StorageI* const storage = work ? openStorage(place->first) : nullptr;
      if (!storage) {
        continue;
      }
      try {
        action(*work, *storage);
      } catch (...) {
        if (!takeBack(lastWritten == databases_.end() ? place : lastWritten)) {
          raise(ERR_Storage_Request_Failed);
        }
        throw;
      }
    }
  };
  inEach(
      [this](UnitOfWorkC& work, StorageI& storage) {
        storage.startTransaction(false);
        storage.prepareWrite();
        storage.commitUnitOfWork(&work, keepOriginals_);
        writeLateNumbers(work, storage);
      },
      databases_.end());
  if (!databases_.empty()) {
    inEach([](UnitOfWorkC&, StorageI& storage) { storage.checkpointTransaction(); },
           std::prev(databases_.end()));
  }
}

// Storages write one class after the other, and some objects wait for others to go. What refers to
// a new object that was written later, such as an application to its set-up, was written without
// its number: these records are written again.
void d_TransactionC::writeLateNumbers(UnitOfWorkC& work, StorageI& storage) {
  UnitOfWorkC late(work.getDatabase());
  for (const UnitOfWorkC::Objects* objects : {&work.created(), &work.modified()}) {
    for (d_ObjectC* object : *objects) {
      if (object->refreshReferenceIds()) {
        late.modified().add(object);
      }
    }
  }
  if (late.hasChanges()) {
    storage.commitUnitOfWork(&late, false);
  }
}

// Lets the storages revert what they have written, from the last database back to the first one.
bool d_TransactionC::takeBack(Databases::iterator last) {
  bool complete = true;
  for (auto place = std::make_reverse_iterator(std::next(last)); place != databases_.rend();
       ++place) {
    UnitOfWorkC* const work = place->second.work.get();
    StorageI* const storage = work ? openStorage(place->first) : nullptr;
    if (!storage) {
      continue;
    }
    complete &= succeeds([&] {
      storage->startTransaction(false);
      storage->prepareWrite();
      storage->flushUnitOfWork(work, keepOriginals_);
    });
  }
  return complete;
}

bool d_TransactionC::endStorageTransactions(bool commits) {
  bool complete = true;
  for (const auto& [database, enlisted] : databases_) {
    StorageI* const storage = enlisted.work ? openStorage(database) : nullptr;
    if (!storage) {
      continue;
    }
    if (!succeeds([&] { commits ? storage->commitTransaction() : storage->abortTransaction(); })) {
      complete = false;
      succeeds([&] { storage->abortTransaction(); });
    }
  }
  return complete;
}

void d_TransactionC::finish() {
  reset();
  state_ = State::idle;
  lock_.reset();
}

// Ends what still runs in the storages, those that were only read from, and frees all objects.
void d_TransactionC::reset() {
  for (const auto& [database, enlisted] : databases_) {
    if (StorageI* const storage = openStorage(database)) {
      succeeds([&] { storage->abortTransaction(); });
    }
  }
  databases_.clear();
  recent_ = nullptr;
  while (!held_.empty()) {
    d_ObjectC* const object = held_.back();
    letGo(object);
    d_ObjectC::discard(object);
  }
  held_.shrink_to_fit();
}

// ---- Objects

const d_TransactionC::Enlisted* d_TransactionC::find(
    const DatabaseRegistryHandleC& database) const {
  if (recent_ && recent_->first == database) {
    return &recent_->second;
  }
  const auto found = databases_.find(database);
  return found != databases_.end() ? &found->second : nullptr;
}

d_TransactionC::Enlisted& d_TransactionC::enlist(const DatabaseRegistryHandleC& database) {
  Enlisted* const found = find(database);
  const std::uint32_t opening = database.getOpenings();
  if (found && (found->opening == opening || !database.isOpen())) {
    return *found;
  }
  if (!database.isOpen() || !database.getDatabase()) {
    raise(ERR_Database_Closed);
  }
  StorageI* const storage = openStorage(database);
  if (!storage) {
    raise(ERR_Not_Connected);
  }
  const auto [place, isNew] = databases_.try_emplace(database);
  try {
    storage->startTransaction(allowDirtyReadOnly_);
  } catch (...) {
    if (isNew) {
      databases_.erase(place);
    }
    throw;
  }
  place->second.opening = opening;
  recent_ = &*place;
  return place->second;
}

// What belongs to the caller or to another task's transaction is not changed here: it would not be
// written. An object of this one may have been read from a database that is not open any more.
void d_TransactionC::checkHeld(const d_ObjectC& object) const {
  if (object.transaction_ != this) {
    raise(ERR_No_Transaction);
  }
  d_ObjectC* present = nullptr;
  if (!lookupLoaded(object.getObjectId(), present) || present != &object) {
    raise(ERR_Database_Closed);
  }
}

void d_TransactionC::enlistDatabase(const DatabaseRegistryHandleC& database) {
  enlist(database);
}

UnitOfWorkC& d_TransactionC::getUnitOfWork(const DatabaseRegistryHandleC& database) {
  Enlisted& enlisted = enlist(database);
  if (!enlisted.work) {
    enlisted.work = std::make_unique<UnitOfWorkC>(database);
  }
  return *enlisted.work;
}

void d_TransactionC::hold(d_ObjectC* object) {
  held_.push_back(object);
  object->place_ = static_cast<std::uint32_t>(held_.size() - 1);
  object->transaction_ = this;
}

// The last one takes its place.
void d_TransactionC::letGo(d_ObjectC* object) noexcept {
  object->transaction_ = nullptr;
  held_.back()->place_ = object->place_;
  held_[object->place_] = held_.back();
  held_.pop_back();
}

d_ObjectC* d_TransactionC::loadObject(const d_ObjectC::ObjectIdC& id) {
  d_ObjectC* present;
  if (lookupLoaded(id, present)) {
    return present;
  }
  std::unique_ptr<d_ObjectC> object = readObject(id);
  if (object) {
    hold(object.get());
    find(id.getDatabase())->loaded.add(id, object.get());
  }
  return object.release();
}

std::unique_ptr<d_ObjectC> d_TransactionC::readObject(const d_ObjectC::ObjectIdC& id) {
  const TurnC turn;
  if (id.isNull()) {
    raise(ERR_Invalid_Reference);
  }
  if (id.getClassId() == 0) {
    raise(ERR_Null_Reference);
  }
  enlist(id.getDatabase());
  StorageI* const storage = openStorage(id.getDatabase());
  if (!storage) {
    raise(ERR_Database_Closed);  // closed since it was enlisted
  }
  return std::unique_ptr<d_ObjectC>(mapperOf(*storage, id.getClassId())->readObject(id));
}

void d_TransactionC::registerNew(d_ObjectC* object) {
  UnitOfWorkC& work = getUnitOfWork(object->getObjectId().getDatabase());
  hold(object);
  work.addCreated(object);
}

void d_TransactionC::registerModified(d_ObjectC* object) {
  UnitOfWorkC& work = getUnitOfWork(object->getObjectId().getDatabase());
  checkHeld(*object);
  work.addModified(object, keepOriginals_);
}

void d_TransactionC::deleteStored(d_ObjectC& object) {
  const d_ObjectC::ObjectIdC id = object.getObjectId();
  UnitOfWorkC& work = getUnitOfWork(id.getDatabase());
  checkHeld(object);
  work.registerOriginal(object, keepOriginals_);
  work.addDeleted(id);
  enlist(id.getDatabase()).loaded.put(id, nullptr);
}

void d_TransactionC::forgetObject(d_ObjectC* object) noexcept {
  letGo(object);
  Enlisted* const enlisted = find(object->getObjectId().getDatabase());
  if (!enlisted) {
    return;
  }
  enlisted->loaded.remove(object->getObjectId(), object);
  if (enlisted->work) {
    enlisted->work->removeObject(object);
  }
}

bool d_TransactionC::lookupLoaded(const d_ObjectC::ObjectIdC& id, d_ObjectC*& object) const {
  const Enlisted* const enlisted = find(id.getDatabase());
  if (!enlisted) {
    return false;
  }
  const ObjectTableC::EntryT* const found = enlisted->loaded.find(id);
  if (!found) {
    return false;
  }
  object = found->object;
  return true;
}

void d_TransactionC::rekeyObject(d_ObjectC* object, const d_ObjectC::ObjectIdC& to) {
  const d_ObjectC::ObjectIdC& from = object->getObjectId();
  if (from == to) {
    return;
  }
  if (Enlisted* const enlisted = find(to.getDatabase()); enlisted && to.isStored()) {
    enlisted->loaded.put(to, object);
  }
  if (Enlisted* const enlisted = find(from.getDatabase())) {
    enlisted->loaded.remove(from, object);
  }
}

void d_TransactionC::replaceAbstractPointReference(d_Ref_AnyC from, d_Ref_AnyC to) {
  for (d_ObjectC* object : held_) {
    const d_ObjectC::ObjectIdC& id = object->getObjectId();
    if (id.hasClassId(ClassTraits<TechnicalPointC>::id) ||
        id.hasClassId(ClassTraits<CodeInstanceC>::id)) {
      object->replaceReference(from.getObjectId(), to);
    }
  }
}

void d_TransactionC::renumber(const d_ObjectC::ObjectIdC& from, const d_ObjectC::ObjectIdC& to) {
  d_ObjectC* object = nullptr;
  if (!lookupLoaded(from, object)) {
    return;
  }
  if (object) {
    object->setObjectId(to);
  } else {  // deleted
    ObjectTableC& loaded = find(from.getDatabase())->loaded;
    loaded.remove(from, nullptr);
    loaded.put(to, nullptr);
  }
}

}  // namespace ODM
