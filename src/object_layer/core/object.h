// Persistent objects, their identity, and references to them.
//
// An object is transient until it enters a database (createObject); it is new until a transaction
// has written it, then clean, and modified from its first change on. The transaction that created
// or read an object owns it and frees it at its end; references find it again by its id.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <memory>
#include <utility>

#include "object_layer/core/classes.h"
#include "object_layer/core/handles.h"
#include "object_layer/core/raise.h"  // for everybody: without it, a call could be the system's
#include "object_layer/core/registry.h"

namespace ODM {

class d_ObjectC;
class d_Ref_AnyC;
class d_TransactionC;
class GenericResultC;
class OwnedResultC;
class VariantC;

/// Takes what an object lists: its stored references, its generic results and its single values.
class PartsC {
public:
  template <class... Parts>
  void add(Parts&... parts) {
    (take(parts), ...);
  }

protected:
  ~PartsC() = default;
  virtual void take(d_Ref_AnyC& reference) = 0;
  virtual void take(GenericResultC* result) = 0;  // null for an object without one
  virtual void take(VariantC&) {}                 // it may hold a reference
  virtual void take(OwnedResultC& result);        // hands on what the object has
};

class d_ObjectC : public API::ImplObjectC {
public:
  /// Database, class and number of an object. Without a database for a transient object, without a
  /// unique id until the object is stored.
  class ObjectIdC {
  public:
    ObjectIdC() = default;
    ObjectIdC(DatabaseRegistryHandleC database, DomainClassIDEnumT classId, std::uint32_t uniqueId)
        : database_(std::move(database)), classId_(classId), uniqueId_(uniqueId) {}

    bool isNull() const { return database_.isNull(); }
    /// In a database and written: there is something to be read.
    bool isStored() const { return uniqueId_ != 0 && !isNull(); }
    bool sameDatabaseOrUnset(const ObjectIdC& other) const {
      return isNull() || other.isNull() || database_ == other.database_;
    }
    bool hasClassId(DomainClassIDEnumT classId) const { return classId_ == classId; }
    DomainClassIDEnumT getClassId() const { return classId_; }
    std::uint32_t getUniqueId() const { return uniqueId_; }
    const DatabaseRegistryHandleC& getDatabase() const { return database_; }
    void clear() { *this = ObjectIdC(); }

    bool operator==(const ObjectIdC& other) const {
      return uniqueId_ == other.uniqueId_ && classId_ == other.classId_ &&
             database_ == other.database_;
    }
    /// Maps run from the greatest class and number down.
    bool operator<(const ObjectIdC& other) const;
    struct HashT {
      std::size_t operator()(const ObjectIdC& id) const noexcept {
        return id.uniqueId_ + id.classId_ * std::size_t{0x9E3779B97F4A7C15};
      }
    };

  private:
    DatabaseRegistryHandleC database_;
    DomainClassIDEnumT classId_ = 0;
    std::uint32_t uniqueId_ = 0;
  };

  enum class State : std::uint32_t { unsaved, clean, modified };  // unsaved: new or transient

  /// Leaves the transaction that holds the object; registers nothing.
  ~d_ObjectC() override;

  /// Every setter calls it before it changes anything. ERR_No_Transaction for a clean object that
  /// is not the active transaction's: without it nobody would write the change.
  virtual void mark_modified();
  /// After the object was written or read.
  virtual void mark_clean();
  /// A new transient copy, which the caller owns.
  virtual d_ObjectC* clone() const = 0;

  const ObjectIdC& getObjectId() const { return id_; }
  /// The storage's: a new identity for the object.
  void setObjectId(const ObjectIdC& id);
  State getState() const { return state_; }
  bool belongsToSameDB(const d_Ref_AnyC& reference) const;

  /// Names all references, generic results and single values that are stored with the object.
  virtual void listParts(PartsC& parts);
  /// Before the object is written: its references learn the numbers of objects written before it. A
  /// record names no database, so references into other ones are dropped, also from values. Whether
  /// there was a new number.
  virtual bool refreshReferenceIds();
  /// Points references to the one object to the other one, without marking anything.
  void replaceReference(ObjectIdC from, const d_Ref_AnyC& to);

  /// Deletes an object from its database and frees it; a new or transient one is only freed.
  /// ERR_No_Transaction for a stored object that is not the active transaction's. Null does
  /// nothing.
  static void deleteObject(d_ObjectC* object);
  /// Frees an object, as if nobody had ever known it.
  static void discard(d_ObjectC* object) noexcept;

protected:
  explicit d_ObjectC(DomainClassIDEnumT classId);
  /// Neither identity nor state are ever copied.
  d_ObjectC(const d_ObjectC& other);
  d_ObjectC& operator=(const d_ObjectC&) { return *this; }

  /// The last step of a constructor that builds a stored object.
  void becomeStored(const ObjectIdC& id);
  /// A new object gets its database and its transaction and loses its references into other
  /// databases. A class that has more to do extends it.
  virtual void enterDatabase(d_DatabaseC& database);
  /// Completes the image of this object that a transaction keeps.
  virtual void completeImage(d_ObjectC& image) const;
  /// The object as it is stored; null when it is not.
  std::unique_ptr<d_ObjectC> readStored() const;

private:
  friend class d_Ref_AnyC;
  friend class d_TransactionC;
  friend class UnitOfWorkC;
  friend void enterObject(d_ObjectC& object, d_DatabaseC& database);

  /// What references know of an object. It stays with them when the object goes.
  struct TraceT {
    d_ObjectC* object;
    ObjectIdC id;
  };

  void assignId(const ObjectIdC& id);

  ObjectIdC id_;
  State state_ = State::unsaved;
  std::uint32_t place_ = 0;                // among the objects that the transaction holds
  d_TransactionC* transaction_ = nullptr;  // the one that holds the object
  mutable std::shared_ptr<TraceT> trace_;  // made by the first reference to the object itself
};

/// Whether the calling task can create objects in the database now: ERR_Null_Pointer for null,
/// ERR_Cannot_Open_Database when it is not open for writing, ERR_No_Transaction without an active
/// transaction.
void checkCreation(d_DatabaseC* database);
void enterObject(d_ObjectC& object, d_DatabaseC& database);

/// A new object in a database, built from the arguments. Its transaction owns it.
template <class T, class... Arguments>
T* createObject(d_DatabaseC* database, Arguments&&... arguments) {
  checkCreation(database);
  auto object = std::make_unique<T>(std::forward<Arguments>(arguments)...);
  enterObject(*object, *database);
  return object.release();
}

/// A reference to an object of any class: an id, and as long as that has no unique id the object
/// itself. When that object goes without having been stored, the reference is null.
class d_Ref_AnyC : public API::ImplObjectC {
public:
  d_Ref_AnyC();
  explicit d_Ref_AnyC(d_ObjectC::ObjectIdC id);
  explicit d_Ref_AnyC(const d_ObjectC* object);
  /// Copies take the id that the object has got meanwhile.
  d_Ref_AnyC(const d_Ref_AnyC&);
  d_Ref_AnyC(d_Ref_AnyC&&) noexcept;
  d_Ref_AnyC& operator=(const d_Ref_AnyC&);
  d_Ref_AnyC& operator=(d_Ref_AnyC&&) noexcept;
  ~d_Ref_AnyC() override;
  d_Ref_AnyC& operator=(const d_ObjectC* object);
  API::BaseC* GetApiBase() const override;

  void clear() { *this = d_Ref_AnyC(); }
  bool is_null() const;
  bool hasUniqueId() const { return id_.getUniqueId() != 0; }
  const d_ObjectC::ObjectIdC& getObjectId() const { return id_; }
  void setObjectId(d_ObjectC::ObjectIdC id) { id_ = std::move(id); }
  /// Takes the id that the object has got meanwhile. True when that gave the reference its unique
  /// id.
  bool refreshObjectId();

  /// The object, read from its database when needed; null when there is none. ERR_No_Transaction
  /// outside an active transaction, ERR_Object_Not_Found when it is not stored any more.
  d_ObjectC* resolve(d_ObjectC::ObjectIdC* id = nullptr) const;
  d_ObjectC* resolveAndCache();
  /// Deletes the object from its database and clears the reference.
  void delete_object();
  bool IsInDB() const;
  /// Whether the transaction has the object already.
  bool isInTransaction() const;

  /// ERR_Wrong_Type when the reference, or the object, is of another class.
  void checkClassId(DomainClassIDEnumT classId) const;
  void assignObject(const d_ObjectC* object, DomainClassIDEnumT classId);

  /// By identity; as long as neither has a unique id, by the object itself.
  bool operator==(const d_Ref_AnyC& other) const;
  /// The same, but whatever the database and the class: by unique id alone.
  bool hasNumberOf(const d_Ref_AnyC& other) const;

private:
  /// Null when there is none, or when it is gone.
  d_ObjectC* object() const { return trace_ ? trace_->object : nullptr; }

  std::shared_ptr<d_ObjectC::TraceT const> trace_;
  d_ObjectC::ObjectIdC id_;
};

/// A reference to an object of one class.
template <class T>
class d_RefC : public d_Ref_AnyC {
public:
  static constexpr DomainClassIDEnumT classId = ClassTraits<T>::id;

  d_RefC() = default;
  d_RefC(const d_RefC&) = default;
  d_RefC(d_RefC&&) = default;
  /// ERR_Wrong_Type for a reference to an object of another class.
  explicit d_RefC(const d_Ref_AnyC& reference) : d_Ref_AnyC(reference) { checkClassId(classId); }
  explicit d_RefC(const T* object) : d_Ref_AnyC(object) {}
  /// To the stored object of this number.
  d_RefC(const DatabaseRegistryHandleC& database, std::uint32_t uniqueId)
      : d_Ref_AnyC(d_ObjectC::ObjectIdC(database, classId, uniqueId)) {}
  d_RefC& operator=(const d_RefC&) = default;
  d_RefC& operator=(d_RefC&&) = default;
  d_RefC& operator=(const d_ObjectC* object) {
    assignObject(object, classId);
    return *this;
  }
  API::BaseC* GetApiBase() const override {
    return apiHandle(*this, HandleRole::reference, classId);
  }

  /// Null when there is no object, or one of another class.
  T* ptr() const {
    d_ObjectC* const object = resolve();
    return object && object->getObjectId().hasClassId(classId) ? static_cast<T*>(object)
                                                               : dynamic_cast<T*>(object);
  }
  T* operator->() const { return ptr(); }
};

}  // namespace ODM
