// The databases of this process. Object ids name a database by its entry here, so that they stay
// comparable when the database object is gone.
//
// Entries are never destroyed: the next database may get that of one that is gone. And a database
// may open one job after the other, in which the same numbers belong to other objects. So a handle,
// a plain value, names the entry and the number of its user: a database with the job that it has
// opened.
#pragma once

#include <atomic>
#include <compare>
#include <cstdint>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

namespace ODM {

class d_DatabaseC;

class DatabaseRegistryEntryC {
public:
  enum State : std::uint32_t { closed, open, destroyed };

  /// Once the database is destroyed, it stays so.
  void setState(State state) noexcept;
  void setOpen(std::uint32_t user) noexcept;
  State getState() const { return state_; }
  d_DatabaseC* getDatabase() const { return database_; }
  std::uint16_t getId() const { return id_; }
  const std::string& getName() const { return name_; }

private:
  friend class DatabaseRegistryC;
  friend class DatabaseRegistryHandleC;

  std::atomic<std::uint32_t> user_{0};           // the present one
  std::atomic<d_DatabaseC*> database_{nullptr};  // null once it is destroyed
  std::atomic<State> state_{destroyed};
  std::atomic<std::uint32_t> openings_{0};
  std::uint32_t lastUser_ = 0;
  std::map<std::string, std::uint32_t> users_;  // by the places that the database has opened
  std::uint16_t id_ = 0;
  std::string name_;
};

/// Null for no database.
class DatabaseRegistryHandleC {
public:
  DatabaseRegistryHandleC() = default;
  DatabaseRegistryHandleC(DatabaseRegistryEntryC* entry, std::uint32_t user)
      : entry_(entry), user_(user) {}

  void release() { *this = DatabaseRegistryHandleC(); }
  bool isNull() const { return entry_ == nullptr; }
  /// Null when it is gone, or has opened another job.
  d_DatabaseC* getDatabase() const { return read(&DatabaseRegistryEntryC::database_, nullptr); }
  DatabaseRegistryEntryC::State getState() const {
    return read(&DatabaseRegistryEntryC::state_, DatabaseRegistryEntryC::destroyed);
  }
  bool isOpen() const { return getState() == DatabaseRegistryEntryC::open; }
  /// How often the database has been opened: whoever remembers the number notices a reopening.
  std::uint32_t getOpenings() const { return read(&DatabaseRegistryEntryC::openings_, 0); }
  /// For the database object itself, as long as it lives.
  DatabaseRegistryEntryC* getEntry() const { return entry_; }

  auto operator<=>(const DatabaseRegistryHandleC& other) const = default;

private:
  // A value counts only if the user is the same after it was read.
  template <class Value>
  Value read(std::atomic<Value> DatabaseRegistryEntryC::* member,
             std::type_identity_t<Value> otherwise) const {
    if (!entry_) {
      return otherwise;
    }
    const Value value = entry_->*member;
    return entry_->user_ == user_ ? value : otherwise;
  }

  DatabaseRegistryEntryC* entry_ = nullptr;
  std::uint32_t user_ = 0;
};

class DatabaseRegistryC {
public:
  /// Made on first use, and never destroyed.
  static DatabaseRegistryC& instance();

  /// Always the same entry for the same database; null for null.
  DatabaseRegistryHandleC registerDatabase(d_DatabaseC* database, const std::string& name);
  /// Null for a database that is not registered.
  DatabaseRegistryHandleC findEntry(const d_DatabaseC* database) const;
  /// The user number of the database with what is at the place: the same one as long as that is
  /// there.
  std::uint32_t userAt(DatabaseRegistryEntryC& entry, const std::string& place);
  /// What was there is removed; the next one is another.
  void forgetPlace(const std::string& place);
  /// Gives the entries of databases that are gone to the next ones.
  void purge();

private:
  std::uint16_t lastId_ = 0;
  std::vector<DatabaseRegistryEntryC*> entries_;  // in the order of registration
  std::vector<DatabaseRegistryEntryC*> free_;
};

}  // namespace ODM
