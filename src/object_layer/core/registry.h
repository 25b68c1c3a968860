// The databases of this process by number. Object ids name a database through its entry here, so
// that they stay comparable when the database object is gone.
#pragma once

#include <atomic>
#include <compare>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace ODM {

class d_DatabaseC;

class DatabaseRegistryEntryC {
public:
  enum State : std::uint32_t { closed, open, destroyed };

  DatabaseRegistryEntryC(d_DatabaseC* database, std::uint16_t id, std::string name, State state)
      : database_(database), id_(id), name_(std::move(name)), state_(state) {}

  /// Once the database is destroyed, it stays so.
  void setState(State state);
  /// The name tells what is open now: where it is and what it is called there.
  void setOpen(const std::string& name);
  State getState() const { return state_; }
  d_DatabaseC* getDatabase() const { return database_; }
  std::uint16_t getId() const { return id_; }
  const std::string& getName() const { return name_; }
  /// How often the database has been opened: whoever remembers the number notices a reopening.
  std::uint32_t getOpenings() const { return openings_; }
  /// Another number than before: another database was opened, in which ids mean other objects.
  std::uint32_t getContents() const { return contents_; }

private:
  std::atomic<d_DatabaseC*> database_;  // null once it is destroyed
  std::uint16_t id_;
  std::string name_;
  std::atomic<State> state_;
  std::atomic<std::uint32_t> openings_{0};
  std::string openName_;
  std::atomic<std::uint32_t> contents_{0};
};

/// Keeps an entry alive, which is all that a database leaves behind. Null for no database.
class DatabaseRegistryHandleC {
public:
  DatabaseRegistryHandleC() = default;
  explicit DatabaseRegistryHandleC(std::shared_ptr<DatabaseRegistryEntryC> entry)
      : entry_(std::move(entry)) {}

  void release() { entry_ = nullptr; }
  bool isNull() const { return entry_ == nullptr; }
  d_DatabaseC* getDatabase() const { return entry_ ? entry_->getDatabase() : nullptr; }
  DatabaseRegistryEntryC::State getState() const {
    return entry_ ? entry_->getState() : DatabaseRegistryEntryC::destroyed;
  }
  bool isOpen() const { return getState() == DatabaseRegistryEntryC::open; }
  DatabaseRegistryEntryC* getEntry() const { return entry_.get(); }

  bool operator==(const DatabaseRegistryHandleC& other) const { return entry_ == other.entry_; }
  bool operator<(const DatabaseRegistryHandleC& other) const {
    return std::less<>()(entry_.get(), other.entry_.get());
  }

private:
  std::shared_ptr<DatabaseRegistryEntryC> entry_;
};

class DatabaseRegistryC {
public:
  /// Made on first use, and anew after a clean-up.
  static std::shared_ptr<DatabaseRegistryC> instance();
  static void cleanUp();

  /// Always the same entry for the same database; null for null.
  DatabaseRegistryHandleC registerDatabase(d_DatabaseC* database, const std::string& name);
  /// Null for a database that is not registered.
  DatabaseRegistryHandleC findEntry(const d_DatabaseC* database) const;
  /// Takes out all entries, or only those that nobody else uses. Who has one goes on using it.
  void purge(bool keepUsed);

private:
  using Entries = std::vector<std::shared_ptr<DatabaseRegistryEntryC>>;

  Entries::const_iterator find(const d_DatabaseC* database) const;

  std::uint16_t lastId_ = 0;
  Entries entries_;  // in the order of registration
};

}  // namespace ODM
