// What object ids know of a database: a plain value, which stays comparable when the database
// object is gone.
//
// Each database object has a place here as long as it lives. The next one may get the same place,
// so a handle names the place and the number of its user.
#pragma once

#include <atomic>
#include <compare>
#include <cstdint>
#include <string>

namespace ODM {

class d_DatabaseC;

class DatabaseRegistryHandleC {
public:
  /// No database.
  DatabaseRegistryHandleC() = default;
  /// A new place.
  explicit DatabaseRegistryHandleC(d_DatabaseC& database);
  /// The database object goes. Handles that are left don't lead to it any more.
  void giveBack() noexcept;
  /// The name tells what is open now: where it is and what it is called there.
  void setOpen(std::string name) const noexcept;
  void setClosed() const;

  void release() { *this = DatabaseRegistryHandleC(); }
  bool isNull() const { return place_ == nullptr; }
  /// Null when it is gone.
  d_DatabaseC* getDatabase() const { return read(&PlaceT::database, nullptr); }
  bool isOpen() const { return read(&PlaceT::isOpen, false); }
  /// How often the database has been opened: whoever remembers the number notices a reopening.
  std::uint32_t getOpenings() const { return read(&PlaceT::openings, 0); }
  /// Another number than before: another database was opened, in which ids mean other objects.
  std::uint32_t getContents() const { return read(&PlaceT::contents, 0); }
  /// Whether these are still the contents; those of a database that is gone don't change any more.
  bool hasContents(std::uint32_t contents) const {
    return read(&PlaceT::contents, contents) == contents;
  }

  auto operator<=>(const DatabaseRegistryHandleC& other) const = default;

private:
  struct PlaceT {
    std::atomic<std::uint32_t> user{0};  // another number for each
    std::atomic<d_DatabaseC*> database{nullptr};
    std::atomic<bool> isOpen{false};
    std::atomic<std::uint32_t> openings{0};
    std::atomic<std::uint32_t> contents{0};
    std::string openName;
    PlaceT* nextFree = nullptr;
  };
  struct PlacesT;

  // A value counts only if the user is the same after it was read.
  template <class Value>
  Value read(std::atomic<Value> PlaceT::*member, std::type_identity_t<Value> otherwise) const {
    if (!place_) {
      return otherwise;
    }
    const Value value = place_->*member;
    return place_->user == user_ ? value : otherwise;
  }

  PlaceT* place_ = nullptr;
  std::uint32_t user_ = 0;
};

}  // namespace ODM
