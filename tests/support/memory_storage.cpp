/*
 * Keeps databases of the object layer in memory, as clones of their objects by class and number,
 * and notes calls so that tests can see them or let them fail. A MemoryStorage has one database
 * open at a time and hands out a mapper for a class; mappers read and write objects, and the
 * extents they create answer queries through matches(). Several storages can open the same
 * database, so its guard is held around work on its objects. Methods that hold it call others that
 * take it again, so it must be a mutex that its owner can lock repeatedly.
 */
#include "support/memory_storage.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <stdexcept>

#include "object_layer/core/generic_result.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/unit_of_work.h"

namespace surveyjob::test {

namespace {

using ObjectId = ODM::d_ObjectC::ObjectIdC;
using ObjectPtr = std::unique_ptr<ODM::d_ObjectC>;

constexpr ODM::DomainClassIDEnumT lastClass = 40;  // tests have classes of their own

// Objects that others refer to come first.
constexpr ODM::DomainClassIDEnumT writeOrder[] = {4,  8,  12, 13, 14, 18, 16, 17, 15, 3,  10,
                                                  11, 1,  2,  9,  6,  7,  5,  19, 20, 21, 22,
                                                  23, 24, 25, 26, 27, 29, 31, 28, 30, 32, 33};

// The place in writeOrder: class 4 gives 0 and class 12 gives 2. A class that isn't listed, such
// as 34, gives 33, the length of the list, and so comes after the listed ones.
std::uint32_t placeInOrder(const ObjectId& id) {
  return static_cast<std::uint32_t>(
      std::find(std::begin(writeOrder), std::end(writeOrder), id.getClassId()) - writeOrder);
}

// Stored references name no database: who reads an object gives them his.
class Rebound final : public ODM::PartsC {
public:
  explicit Rebound(const ODM::DatabaseRegistryHandleC& database) : database_(database) {}

private:
  void take(ODM::d_Ref_AnyC& reference) override {
    const ObjectId id = reference.getObjectId();
    // Number 0 marks a reference to nothing, which stays as it is.
    if (id.getUniqueId() != 0) {
      reference = ODM::d_Ref_AnyC(ObjectId(database_, id.getClassId(), id.getUniqueId()));
    }
  }
  void take(ODM::GenericResultC* result) override {
    if (result) {
      // The result is written out before it gets its new database and read back afterwards, so
      // that what it contains is built anew with that database set.
      ODM::OutStreamC stored;
      result->serialize(stored);
      ODM::InStreamC read(stored.buffer(), stored.position());
      result->setDatabase(database_);
      result->deserialize(read);
    }
  }
  void take(ODM::VariantC& value) override {
    if (value.isReference()) {
      value.setDatabase(database_);
    }
  }

  // Held by reference, so the handle has to outlive this object; read() uses it just for one call
  // of listParts().
  const ODM::DatabaseRegistryHandleC& database_;
};

}  // namespace

// ---- Queries

class MemoryIterator : public ODM::IteratorImplI {
public:
  // The list is shared and constant: clones walk over the same ids, each with a place of its own,
  // and later changes of the database don't alter it.
  explicit MemoryIterator(std::shared_ptr<std::vector<ObjectId> const> ids) : ids_(ids) {}

  IteratorImplI* clone() const override { return new MemoryIterator(*this); }
  void reset(bool fromEnd) override {
    // From the end of an empty list the place is -1, which notDone() takes for the end, just like
    // a place behind the last element.
    place_ = fromEnd ? static_cast<std::ptrdiff_t>(ids_->size()) - 1 : 0;
  }
  bool notDone() const override {
    return place_ >= 0 && place_ < static_cast<std::ptrdiff_t>(ids_->size());
  }
  void advance() override { ++place_; }
  void stepBack() override { --place_; }
  void getElement(ODM::d_Ref_AnyC& reference) const override {
    // The place isn't checked here, so callers ask notDone() first.
    reference.setObjectId((*ids_)[static_cast<std::size_t>(place_)]);
  }

  const std::vector<ObjectId>& ids() const { return *ids_; }
  // Gives the iterator another list together with the place in it, since a place means nothing in
  // a list of other length or order.
  void moveTo(std::shared_ptr<std::vector<ObjectId> const> ids, std::ptrdiff_t place) {
    ids_ = ids;
    place_ = place;
  }

private:
  std::shared_ptr<std::vector<ObjectId> const> ids_;
  std::ptrdiff_t place_ = 0;
};

class MemoryStorage;

class MemoryExtent : public ODM::ExtentImplI {
public:
  MemoryExtent(MemoryStorage& storage, ODM::DomainClassIDEnumT classId)
      : storage_(storage), classId_(classId) {}

  ExtentImplI* clone() const override { return new MemoryExtent(*this); }
  std::uint32_t cardinality() override;
  bool isEmpty() override { return cardinality() == 0; }
  void setupIterator(const ODM::AnySortCriterionC* criterion,
                     ODM::IteratorImplI*& iterator) override {
    // The same as a selection without a filter: the iterator runs over the whole extent in the
    // order of the criterion.
    select(nullptr, criterion, iterator, nullptr);
  }
  ODM::d_Ref_AnyC selectElement(const ODM::AnyFilterC* filter,
                                const ODM::AnySortCriterionC* criterion,
                                ODM::DbAbortTesterI* tester) override {
    const auto found = matches(filter, criterion, tester);
    // The first in sorted order, not the first that was stored; an empty reference if nothing
    // matches.
    return found->empty() ? ODM::d_Ref_AnyC() : ODM::d_Ref_AnyC(found->front());
  }
  bool existsElement(const ODM::AnyFilterC* filter, const ODM::AnySortCriterionC* criterion,
                     ODM::DbAbortTesterI* tester) override {
    return !matches(filter, criterion, tester)->empty();
  }
  void select(const ODM::AnyFilterC* filter, const ODM::AnySortCriterionC* criterion,
              ODM::IteratorImplI*& iterator, ODM::DbAbortTesterI* tester) override {
    // The caller gets a new iterator through a plain pointer, and what the pointer held before is
    // overwritten without being deleted.
    iterator = new MemoryIterator(matches(filter, criterion, tester));
  }
  bool find(ODM::IteratorImplI* iterator, const ODM::d_ObjectC* key,
            const ODM::AnySortCriterionC* criterion, ODM::CompareTypeEnumT comparison) override;
  std::uint32_t count(const ODM::AnyFilterC* filter, const ODM::AnySortCriterionC* criterion,
                      ODM::DbAbortTesterI* tester) override {
    return static_cast<std::uint32_t>(matches(filter, criterion, tester)->size());
  }

private:
  std::vector<double> sortKey(const ODM::AnySortCriterionC* criterion,
                              const ODM::d_ObjectC& object) const;
  bool passes(const ODM::AnyFilterC* filter, const ODM::d_ObjectC& object) const;
  std::shared_ptr<std::vector<ObjectId> const> matches(const ODM::AnyFilterC* filter,
                                                       const ODM::AnySortCriterionC* criterion,
                                                       ODM::DbAbortTesterI* tester) const;

  MemoryStorage& storage_;
  ODM::DomainClassIDEnumT classId_;
};

class MemoryMapper : public ODM::ClassMapperI {
public:
  MemoryMapper(MemoryStorage& storage, ODM::DomainClassIDEnumT classId)
      : storage_(storage), classId_(classId) {}

  void reservePrimaryKeys(std::uint16_t) override {}
  ObjectId createObjectId() override;
  void returnObjectId(const ObjectId&) override {}
  // Insert and update do the same to the data, namely put a clone in place; they differ in the
  // text that is noted.
  void insertObject(ODM::d_ObjectC* object) override { store("insert", *object); }
  ODM::d_ObjectC* readObject(const ObjectId& id) override;
  void updateObject(ODM::d_ObjectC* object) override { store("update", *object); }
  void deleteObject(const ObjectId& id) override;
  void resetWriteFlag() override {}
  ODM::ExtentImplI* createExtentImpl() override {
    // Classes 1 and 4 have no extent, so callers have to reckon with null.
    const bool hasExtent = classId_ != 1 && classId_ != 4;
    return hasExtent ? new MemoryExtent(storage_, classId_) : nullptr;
  }
  ODM::DomainClassIDEnumT getClassId() const override { return classId_; }

private:
  void store(const char* what, const ODM::d_ObjectC& object);

  MemoryStorage& storage_;
  ODM::DomainClassIDEnumT classId_;
};

// ---- The storage

class MemoryStorage : public ODM::StorageI {
public:
  explicit MemoryStorage(MemoryStorages& all) : all_(all) {
    for (ODM::DomainClassIDEnumT id = 1; id <= lastClass; ++id) {
      mappers_[id] = std::make_unique<MemoryMapper>(*this, id);
      // The write order that the object layer asks for is the one that commitUnitOfWork() sorts
      // by; the id is made up just to carry the class.
      order_[id] = placeInOrder(ObjectId({}, id, 0));
    }
  }
  ~MemoryStorage() override {
    if (data_) {
      // A storage that goes away without closeDatabase() gives its count back, or the database
      // would look open to the others from then on.
      --data_->opened;
    }
  }

  void connect(const char* address) override {
    call("connect");
    address_ = address ? address : "";
    isConnected_ = true;
  }
  void disconnect() override {
    call("disconnect");
    isConnected_ = false;
  }
  void produceUniqueDatabaseName(char* buffer) override {
    // Counts up within this storage: NEW1, NEW2 and so on.
    std::strcpy(buffer, ("NEW" + std::to_string(++lastName_)).c_str());
  }
  void copyCodelist(const char*, const char*, const char*, const char*) override {}
  void createDatabase(const char* name) override { all_.database(name); }
  void removeDatabase(const char* name) override {
    const std::lock_guard lock(all_.guard_);
    all_.databases_.erase(name);
  }
  bool isDatabaseOpen(const char* name) override { return all_.database(name).opened > 0; }

  void openDatabase(const char* name, ODM::AccessStatusEnumT access,
                    const ODM::DatabaseRegistryHandleC& database) override {
    // name_ is not set before the database is open, so the text is put together with the name from
    // the caller. It is noted before anything changes, which leaves the storage closed if the call
    // is to fail.
    all_.call(std::string(name) + ": openDatabase");
    if (data_) {
      ODM::raise(ODM::ERR_Database_Open);
    }
    MemoryDatabase& data = all_.database(name);
    const std::lock_guard lock(data.guard);
    ++data.opened;
    data_ = &data;
    name_ = name;
    access_ = access;
    handle_ = database;
  }
  void closeDatabase() override {
    // Noted while name_ is still there, since the text begins with it.
    call("closeDatabase");
    MemoryDatabase& data = this->data();
    const std::lock_guard lock(data.guard);
    --data.opened;
    data_ = nullptr;
    access_ = ODM::AS_Not_Open;
    inTransaction_ = false;
    name_.clear();
    // The handle goes last; objects that were read earlier have got theirs from read().
    handle_.release();
  }
  ObjectId lookupRegisteredObject(const char* name) override {
    if (std::strcmp(name, "JOB") != 0) {
      ODM::raise(ODM::ERR_Invalid_Object_Name);
    }
    // Answers without looking whether this object is stored; if it isn't, reading it raises
    // ERR_Object_Not_Found.
    return ObjectId(handle_, 4, 1);
  }
  std::uint32_t getSizeOfOpenDatabase(const char*) override { return 1; }
  std::uint32_t getSize() override { return 1; }
  std::uint32_t getSizeOfClosedDatabase(const char*) override { return 2; }
  std::uint32_t getSizeOfLocalCodelist(const char*) override { return 3; }
  bool queryDatabaseFile(const char* name, ODM::FileInfoC& info, bool next) override {
    // Without next the search starts again at the first file. The place belongs to the storage,
    // not to the name, so two searches can't be mixed.
    file_ = next ? file_ + 1 : 0;
    const std::vector<std::string>& files = all_.database(name).files;
    if (file_ >= files.size()) {
      return false;
    }
    info.group = 1;
    std::strcpy(info.name, files[file_].c_str());
    return true;
  }
  bool queryFileOfKind8(const char*, ODM::FileInfoC&, bool) override { return false; }
  bool getFirstDatabaseInfo(ODM::DatabaseInfoC* info) override {
    info_ = 0;
    return getNextDatabaseInfo(info);
  }
  bool getNextDatabaseInfo(ODM::DatabaseInfoC* info) override {
    const std::lock_guard lock(all_.guard_);
    if (info_ >= all_.databases_.size()) {
      return false;
    }
    *info = ODM::DatabaseInfoC();
    // info_ is a place and not a name: a database added or removed between two calls can shift the
    // ones that follow.
    std::strcpy(info->DatabaseName, std::next(all_.databases_.begin(), info_++)->first.c_str());
    return true;
  }
  void forceDatabaseInfoRefresh(bool) override {}
  void compactDatabase(const ODM::DatabaseInfoC*, const char*) override {}
  void compactGlobalTrafoSet(const char*) override {}
  void setNumRectObjectsPerQuadTreeNode(std::uint32_t, bool) override {}
  void getStorageVersion(std::uint32_t& version) override { version = 1; }
  const WriteOrder& getClassWriteOrder() override { return order_; }
  ODM::ClassMapperI* getClassMapper(ODM::DomainClassIDEnumT classId) override {
    const auto found = mappers_.find(classId);
    // Classes outside of 1 to lastClass have no mapper. The storage keeps the ownership, which is
    // why releaseClassMapper() has nothing to do.
    return found != mappers_.end() ? found->second.get() : nullptr;
  }
  void releaseClassMapper(ODM::ClassMapperI*) override {}

  bool isInTransaction() override { return inTransaction_; }
  void startTransaction(bool allowDirtyReadOnly) override {
    call(allowDirtyReadOnly ? "startTransaction (true)" : "startTransaction (false)");
    // Called for its check: it raises ERR_Database_Closed if nothing is open.
    data();
    // A start that is for dirty reading doesn't begin a transaction, and doesn't end one that is
    // running either.
    inTransaction_ = inTransaction_ || !allowDirtyReadOnly;
  }
  void commitTransaction() override {
    // Noted before the check, so a commit without a transaction shows up among the calls as well.
    call("commitTransaction");
    if (!inTransaction_) {
      ODM::raise(ODM::ERR_No_Transaction);
    }
    inTransaction_ = false;
  }
  void abortTransaction() override {
    call("abortTransaction");
    inTransaction_ = false;
  }
  void checkpointTransaction() override { call("checkpointTransaction"); }
  void prepareWrite() override { call("prepareWrite"); }
  bool suppressCommitFlag() override { return false; }
  void commitUnitOfWork(ODM::UnitOfWorkC* unit, bool keepOriginals) override;
  void flushUnitOfWork(ODM::UnitOfWorkC* unit, bool keepOriginals) override;

  void setSpecificParameter(const char*, const wchar_t* value) override { parameter_ = value; }
  const wchar_t* getSpecificParameter(const char*) override { return parameter_.c_str(); }
  const char* getAddress() override { return isConnected_ ? address_.c_str() : nullptr; }
  const char* getDatabaseName() override { return data_ ? name_.c_str() : nullptr; }
  const char* getGlobalTrafoSetName() override { return "GLOBAL_TRAFO_SET"; }
  bool isConnected() override { return isConnected_; }
  ODM::AccessStatusEnumT getAccessStatus() override { return access_; }
  ODM::GPSMeasDataContainerC* createGPSMeasDataContainer(
      const SDI::GPSMeasDataImplC* data) override {
    return all_.makeContainer ? all_.makeContainer(data) : nullptr;
  }
  void flushOutWriteBuffersToFiles() override { call("flushOutWriteBuffersToFiles"); }
  std::uint32_t getSizeOfTransformationSet(const ODM::d_Ref_AnyC&) override { return 4; }

  void call(const std::string& text) { all_.call(name_ + ": " + text); }
  // Gives texts such as "insert 4/1", with class and number, behind the name of the database.
  void call(const char* what, const ObjectId& id) {
    call(std::string(what) + ' ' + std::to_string(id.getClassId()) + '/' +
         std::to_string(id.getUniqueId()));
  }
  MemoryDatabase& data() {
    if (!data_) {
      ODM::raise(ODM::ERR_Database_Closed);
    }
    return *data_;
  }
  // Gives a copy, so that changes to it stay out of the database until it is stored. Takes no lock
  // of its own: readObject(), matches() and find() hold the guard when they call it.
  ObjectPtr read(ODM::DomainClassIDEnumT classId, std::uint32_t uniqueId) {
    const MemoryDatabase::Objects& objects = data().objects[classId];
    const auto found = objects.find(uniqueId);
    if (found == objects.end()) {
      ODM::raise(ODM::ERR_Object_Not_Found);
    }
    ObjectPtr object(found->second->clone());
    Rebound rebound(handle_);
    object->listParts(rebound);
    object->setObjectId(ObjectId(handle_, classId, uniqueId));
    // Comes last, so that the copy starts out clean whatever the steps before have done to it.
    object->mark_clean();
    return object;
  }
  MemoryStorages& all() { return all_; }
  const ODM::DatabaseRegistryHandleC& handle() const { return handle_; }

private:
  MemoryStorages& all_;
  std::map<ODM::DomainClassIDEnumT, std::unique_ptr<MemoryMapper>> mappers_;
  WriteOrder order_;
  std::string address_;
  std::string name_;
  std::wstring parameter_;
  bool isConnected_ = false;
  bool inTransaction_ = false;
  // Points into the databases of MemoryStorages, so a database must not be removed while a storage
  // has it open.
  MemoryDatabase* data_ = nullptr;
  ODM::AccessStatusEnumT access_ = ODM::AS_Not_Open;
  ODM::DatabaseRegistryHandleC handle_;
  std::size_t file_ = 0;
  std::size_t info_ = 0;
  std::uint32_t lastName_ = 0;
};

// Writes at once, as a job's files do: only a flush takes it back, and whatever may be written by
// then.
void MemoryStorage::commitUnitOfWork(ODM::UnitOfWorkC* unit, bool keepOriginals) {
  call(keepOriginals ? "commitUnitOfWork (true)" : "commitUnitOfWork (false)");
  // Held to the end, so that other storages don't see half of the unit.
  const std::lock_guard lock(data().guard);
  const auto byOrder = [](const ODM::d_ObjectC* left, const ODM::d_ObjectC* right) {
    return placeInOrder(left->getObjectId()) < placeInOrder(right->getObjectId());
  };
  // With class 4 at place 0 and class 8 at place 1, an object of class 4 gets its number before
  // one of class 8 that refers to it.
  unit->created().sort(byOrder);
  for (ODM::d_ObjectC* object : unit->created()) {
    ODM::ClassMapperI* const mapper = getClassMapper(object->getObjectId().getClassId());
    // The final number is given first and the references are refreshed after it, because the clone
    // that insertObject() stores must have both.
    object->setObjectId(mapper->createObjectId());
    object->refreshReferenceIds();
    // Recorded before the insert: if that fails, a flush deletes a number that isn't there, which
    // does no harm. The other way round, an object could be left behind.
    unit->createdRecords().add(object->getObjectId());
    mapper->insertObject(object);
    object->mark_clean();
  }
  unit->modified().sort(byOrder);
  for (ODM::d_ObjectC* object : unit->modified()) {
    object->refreshReferenceIds();
    unit->updatedRecords().add(object->getObjectId());
    getClassMapper(object->getObjectId().getClassId())->updateObject(object);
    object->mark_clean();
  }
  // The opposite order of the inserts: what refers to others goes before the objects that it
  // refers to.
  unit->deleted().sort([](const ObjectId& left, const ObjectId& right) {
    return placeInOrder(left) > placeInOrder(right);
  });
  for (const ObjectId& id : unit->deleted()) {
    unit->deletedRecords().add(id);
    getClassMapper(id.getClassId())->deleteObject(id);
  }
}

void MemoryStorage::flushUnitOfWork(ODM::UnitOfWorkC* unit, bool keepOriginals) {
  call(keepOriginals ? "flushUnitOfWork (true)" : "flushUnitOfWork (false)");
  // Without originals there is nothing to put back, so what was written stays.
  if (!keepOriginals) {
    return;
  }
  const std::lock_guard lock(data().guard);
  // Goes backwards through the ids and stores the former state of each object. The unit must have
  // an original for each recorded id.
  const auto restore = [&](const auto& ids, bool deleted) {
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
      ODM::ClassMapperI* const mapper = getClassMapper(id->getClassId());
      ODM::d_ObjectC* const image = unit->originals().at(*id);
      deleted ? mapper->insertObject(image) : mapper->updateObject(image);
    }
  };
  // Commit creates, updates and deletes; this undoes it from the end, so deleted objects are back
  // before others are restored and the created ones go last.
  restore(unit->deletedRecords(), true);
  restore(unit->updatedRecords(), false);
  const auto& created = unit->createdRecords();
  for (auto id = created.rbegin(); id != created.rend(); ++id) {
    getClassMapper(id->getClassId())->deleteObject(*id);
  }
}

// ---- One class

ObjectId MemoryMapper::createObjectId() {
  // One counter serves the whole database, so a number isn't given twice even to objects of
  // different classes, nor again after a delete.
  return ObjectId(storage_.handle(), classId_, ++storage_.data().lastId);
}

void MemoryMapper::store(const char* what, const ODM::d_ObjectC& object) {
  // Comes before the change: a failure planned for this call leaves the stored object as it was.
  storage_.call(what, object.getObjectId());
  MemoryDatabase& data = storage_.data();
  const std::lock_guard lock(data.guard);
  // A clone, since the caller keeps its object and may go on changing it.
  ObjectPtr image(object.clone());
  data.objects[classId_][object.getObjectId().getUniqueId()] = std::move(image);
}

ODM::d_ObjectC* MemoryMapper::readObject(const ObjectId& id) {
  storage_.call("read", id);
  const std::lock_guard lock(storage_.data().guard);
  // The ownership passes to the caller.
  return storage_.read(classId_, id.getUniqueId()).release();
}

void MemoryMapper::deleteObject(const ObjectId& id) {
  storage_.call("delete", id);
  MemoryDatabase& data = storage_.data();
  const std::lock_guard lock(data.guard);
  // A number that isn't stored is no error here; flushUnitOfWork() relies on that.
  data.objects[classId_].erase(id.getUniqueId());
}

std::uint32_t MemoryExtent::cardinality() {
  MemoryDatabase& data = storage_.data();
  const std::lock_guard lock(data.guard);
  return static_cast<std::uint32_t>(data.objects[classId_].size());
}

std::vector<double> MemoryExtent::sortKey(const ODM::AnySortCriterionC* criterion,
                                          const ODM::d_ObjectC& object) const {
  const auto& keys = storage_.all().sortKeys_;
  // Sort keys come from functions that tests register by class and criterion, with 0 for no
  // criterion. If there is none the key is empty, and the order falls back on the numbers of the
  // objects.
  const auto found = keys.find({classId_, criterion ? criterion->getSortCriterion() : 0});
  std::vector<double> key = found != keys.end() ? found->second(object) : std::vector<double>();
  return key;
}

bool MemoryExtent::passes(const ODM::AnyFilterC* filter, const ODM::d_ObjectC& object) const {
  if (!filter) {
    return true;
  }
  // A filter made of others passes if all of them do, to any depth; one with an empty list passes
  // everything.
  if (const ODM::AnyFilterC::Filters* const filters = filter->getFilters()) {
    return std::all_of(filters->begin(), filters->end(),
                       [&](const ODM::AnyFilterC* each) { return passes(each, object); });
  }
  const auto& tests = storage_.all().filterTests_;
  const auto found = tests.find(filter->getFilterType());
  // A test registered for this type of filter goes before the filter's own condition.
  return found != tests.end() ? found->second(*filter, object) : filter->meets_condition(&object);
}

std::shared_ptr<std::vector<ObjectId> const> MemoryExtent::matches(
    const ODM::AnyFilterC* filter, const ODM::AnySortCriterionC* criterion,
    ODM::DbAbortTesterI* tester) const {
  MemoryDatabase& data = storage_.data();
  const std::lock_guard lock(data.guard);
  std::vector<std::pair<std::vector<double>, std::uint32_t>> found;
  for (const auto& [uniqueId, image] : data.objects[classId_]) {
    if (tester && tester->IsAbortRequested()) {
      // An abort isn't an error: what was found so far is sorted and returned.
      break;
    }
    const ObjectPtr object = storage_.read(classId_, uniqueId);
    if (passes(filter, *object)) {
      found.emplace_back(sortKey(criterion, *object), uniqueId);
    }
  }
  // Equal keys are ordered by number. Keys 2, 1 and 1 of the objects 5, 9 and 3 give 3, 9, 5, and
  // descending 5, 9, 3, as the numbers are reversed too.
  std::sort(found.begin(), found.end());
  if (criterion && criterion->getSortOrder() == ODM::SO_Descending) {
    std::reverse(found.begin(), found.end());
  }
  auto ids = std::make_shared<std::vector<ObjectId>>();
  for (const auto& [key, uniqueId] : found) {
    ids->emplace_back(storage_.handle(), classId_, uniqueId);
  }
  return ids;
}

bool MemoryExtent::find(ODM::IteratorImplI* iterator, const ODM::d_ObjectC* key,
                        const ODM::AnySortCriterionC* criterion, ODM::CompareTypeEnumT comparison) {
  // Held over the whole search, so that the ids from matches() can still be read in the loop.
  const std::lock_guard lock(storage_.data().guard);
  const auto ids = matches(nullptr, criterion, nullptr);
  ObjectPtr element;
  // Without a key the search starts from the element that the iterator stands on, so it must stand
  // on one. element keeps the copy alive for as long as key points to it.
  if (!key) {
    ODM::d_Ref_AnyC reference;
    iterator->getElement(reference);
    element = storage_.read(classId_, reference.getObjectId().getUniqueId());
    key = element.get();
  }
  const std::uint32_t uniqueId = key->getObjectId().getUniqueId();
  std::vector<double> wanted = sortKey(criterion, *key);
  if (wanted.empty()) {
    // Without sort keys the numbers are compared, here and for each candidate below.
    wanted.push_back(uniqueId);
  }
  for (std::size_t i = 0; i < ids->size(); ++i) {
    const ObjectPtr object = storage_.read(classId_, (*ids)[i].getUniqueId());
    std::vector<double> present = sortKey(criterion, *object);
    if (present.empty()) {
      present.push_back((*ids)[i].getUniqueId());
    }
    // comparison is the index. For a wanted key 5 among 3, 5 and 8 in ascending order, 1 and 3
    // find 5, 2 finds 8, and 4 and 5 find 3, the first that holds. 6 also asks for the same
    // object, which matters where several share a key.
    const std::array<bool, 7> holds = {false,
                                       present == wanted,
                                       present > wanted,
                                       present >= wanted,
                                       present < wanted,
                                       present <= wanted,
                                       present == wanted && (*ids)[i].getUniqueId() == uniqueId};
    if (comparison < holds.size() && holds[comparison]) {
      // The cast isn't checked: the iterator has to come from an extent of this storage. It gets
      // the new list, and if nothing is found it stays where it was.
      static_cast<MemoryIterator*>(iterator)->moveTo(ids, static_cast<std::ptrdiff_t>(i));
      return true;
    }
  }
  return false;
}

// ---- All storages

ODM::StorageI* MemoryStorages::createStorage() {
  return new MemoryStorage(*this);
}

bool MemoryStorages::registerFactory() {
  // The registry gets a pointer to this object, so unregisterFactory() has to come before its end.
  return ODM::StorageFactoryRegistryC::instance()->registerFactory(ODM::defaultStorageFactoryName,
                                                                   this);
}

bool MemoryStorages::unregisterFactory() {
  return ODM::StorageFactoryRegistryC::instance()->unregisterFactory(
      ODM::defaultStorageFactoryName);
}

Calls MemoryStorages::takeCalls() {
  const std::lock_guard lock(guard_);
  // Leaves an empty list, so the next call returns just what was noted in between.
  return std::exchange(calls_, {});
}

void MemoryStorages::failAt(std::string call, std::uint32_t kind) {
  const std::lock_guard lock(guard_);
  // Each entry is good for one failure; the same text given twice lets two calls fail.
  failures_.emplace_back(std::move(call), kind);
}

void MemoryStorages::call(const std::string& text) {
  const std::lock_guard lock(guard_);
  if (records_) {
    calls_.push_back(text);
  }
  const auto failure = std::find_if(failures_.begin(), failures_.end(), [&](const auto& each) {
    // The beginning of the text is enough, so "X: insert 4" also hits "X: insert 40/2"; with "X:
    // insert 4/" it is class 4 alone. If several entries fit, the one added first is taken.
    return text.compare(0, each.first.size(), each.first) == 0;
  });
  if (failure != failures_.end()) {
    const std::uint32_t kind = failure->second;
    // Removed before the throw, so that a second try gets through.
    failures_.erase(failure);
    // Kind 0 stands for an exception from outside the object layer; other kinds are raised as its
    // own errors.
    if (kind == 0) {
      throw std::runtime_error(text);
    }
    ODM::raise(kind);
  }
}

MemoryDatabase& MemoryStorages::database(const std::string& name) {
  const std::lock_guard lock(guard_);
  // A name that isn't known yet gets an empty database, also when the caller just asks whether it
  // is open.
  return databases_[name];
}

MemoryJob::MemoryJob(MemoryStorages&, const char* name, ODM::AccessStatusEnumT access)
    : database(name) {
  // The connection must be chosen and connected before the database uses it, and the database
  // needs it to open.
  connection.selectStorageType(nullptr);
  connection.connect("");
  database.useConnection(&connection);
  database.open(name, access);
}

}  // namespace surveyjob::test
