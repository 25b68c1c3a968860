// A transaction: it owns every object that its task creates or reads, so that one stored object is
// one object in memory, and hands each database's changes to its storage at the end.
#pragma once

#include <surveyjob/values.h>

#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "object_layer/core/locks.h"
#include "object_layer/core/object.h"
#include "object_layer/core/object_table.h"
#include "object_layer/core/task_context.h"
#include "object_layer/core/unit_of_work.h"

namespace ODM {

class StorageI;

/// Waits for the transaction of another task. Who has one of his own has waited already.
class TurnC {
public:
  TurnC();

private:
  std::optional<ObjectLayerLock> lock_;
};

class d_TransactionC : public API::ImplObjectC {
public:
  d_TransactionC() = default;
  d_TransactionC(const d_TransactionC&) = delete;
  d_TransactionC& operator=(const d_TransactionC&) = delete;
  /// Aborts an active transaction.
  ~d_TransactionC() override;
  API::BaseC* GetApiBase() const override;

  /// Without originals a commit that fails halfway is not taken back. A dirty read-only transaction
  /// does not wait for others; it must not change anything.
  void begin(bool keepOriginals = true, bool allowDirtyReadOnly = false);
  void commit();
  /// Writes everything and goes on.
  void checkpoint();
  void abort();

  bool is_active() const { return state_ == State::active || state_ == State::writing; }
  bool isWriting() const { return state_ == State::writing; }
  bool getAllowDirtyReadOnly() const { return allowDirtyReadOnly_; }

  /// Of the calling task; null when it has never begun one.
  static d_TransactionC* current();
  /// Whether all other tasks wait for its end.
  bool holdsLock() const { return lock_.has_value(); }
  /// ERR_No_Transaction when the calling task has none that is active.
  static d_TransactionC& currentActive();
  /// The same while that one is writing, when nothing can be created or deleted any more.
  static d_TransactionC& currentChangeable();

  /// The object; null when the transaction has deleted it. Reads it when the transaction does not
  /// have it yet: ERR_Object_Not_Found when there is none.
  d_ObjectC* loadObject(const d_ObjectC::ObjectIdC& id);
  /// A new object as it is stored, which the caller owns.
  std::unique_ptr<d_ObjectC> readObject(const d_ObjectC::ObjectIdC& id);
  /// Starts the transaction of the database's storage; whoever reads from a storage does this
  /// first.
  void enlistDatabase(const DatabaseRegistryHandleC& database);
  UnitOfWorkC& getUnitOfWork(const DatabaseRegistryHandleC& database);

  void registerNew(d_ObjectC* object);
  void registerModified(d_ObjectC* object);
  /// Keeps an image of the stored object and deletes it at the end; the caller frees the object.
  void deleteStored(d_ObjectC& object);
  /// The object goes its own way, mostly to its end.
  void forgetObject(d_ObjectC* object) noexcept;

  /// Whether the transaction holds the object.
  bool findObject(const d_ObjectC* object) const { return object->transaction_ == this; }
  /// Whether the transaction has read, or deleted, an object with this id.
  bool isLoaded(const d_ObjectC::ObjectIdC& id) const {
    d_ObjectC* object;
    return lookupLoaded(id, object);
  }
  /// True with the object, null for a deleted one.
  bool lookupLoaded(const d_ObjectC::ObjectIdC& id, d_ObjectC*& object) const;
  /// The object gets another id, or its first one.
  void rekeyObject(d_ObjectC* object, const d_ObjectC::ObjectIdC& to);
  /// Points the references of all objects that the transaction has read to another abstract point.
  void replaceAbstractPointReference(d_Ref_AnyC from, d_Ref_AnyC to);
  /// The storage has given a stored object another number, whether it is read, deleted or neither.
  void renumber(const d_ObjectC::ObjectIdC& from, const d_ObjectC::ObjectIdC& to);
  /// All that it has read, or that is new, in any order.
  const std::vector<d_ObjectC*>& getObjects() const { return held_; }

private:
  enum class State { idle, active, writing, aborting };

  struct Enlisted {
    std::unique_ptr<UnitOfWorkC> work;  // null until something changes
    std::uint32_t opening = 0;          // of the database, when its storage transaction started
    ObjectTableC loaded;                // what was read from it, or deleted there
  };
  /// By the address of the registry entry: databases are always visited in the same order.
  using Databases = std::map<DatabaseRegistryHandleC, Enlisted>;

  void takeLock();
  void leaveSlot();
  /// Null as long as the database is not enlisted.
  const Enlisted* find(const DatabaseRegistryHandleC& database) const;
  Enlisted* find(const DatabaseRegistryHandleC& database) {
    return const_cast<Enlisted*>(std::as_const(*this).find(database));
  }
  Enlisted& enlist(const DatabaseRegistryHandleC& database);
  void checkHeld(const d_ObjectC& object) const;
  void hold(d_ObjectC* object);
  void letGo(d_ObjectC* object) noexcept;
  void write(bool isCheckpoint);
  void withdrawNumbers();
  void checkWritable() const;
  void writeBack();
  static void writeLateNumbers(UnitOfWorkC& work, StorageI& storage);
  bool takeBack(Databases::iterator last);
  bool endStorageTransactions(bool commits);
  void reset();
  void finish();

  State state_ = State::idle;
  bool keepOriginals_ = true;
  bool allowDirtyReadOnly_ = false;
  std::vector<d_ObjectC*> held_;  // every object that it frees at its end
  Databases databases_;
  Databases::value_type* recent_ = nullptr;  // the one that was enlisted last, mostly the only one
  std::optional<ObjectLayerLock> lock_;
  std::shared_ptr<TaskSlot> slot_;  // of the task that began the transaction
};

}  // namespace ODM
