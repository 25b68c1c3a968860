// Finds the objects that a transaction has of one database by their class and number.
#pragma once

#include <vector>

#include "object_layer/core/object.h"

namespace ODM {

class ObjectTableC {
public:
  struct EntryT {
    DomainClassIDEnumT classId = 0;
    std::uint32_t uniqueId = 0;   // 0: the place is free
    d_ObjectC* object = nullptr;  // null for one that was deleted
  };

  /// Null when there is no entry.
  const EntryT* find(const d_ObjectC::ObjectIdC& id) const {
    return const_cast<ObjectTableC*>(this)->entryOf(id);
  }
  /// A new entry: there must be none yet.
  void add(const d_ObjectC::ObjectIdC& id, d_ObjectC* object);
  /// In the place of the former entry, if there is one.
  void put(const d_ObjectC::ObjectIdC& id, d_ObjectC* object);
  /// Takes out the entry that has this object.
  void remove(const d_ObjectC::ObjectIdC& id, const d_ObjectC* object) noexcept;
  void clear() { *this = ObjectTableC(); }

  /// All places, free ones too.
  std::vector<EntryT>::const_iterator begin() const { return places_.begin(); }
  std::vector<EntryT>::const_iterator end() const { return places_.end(); }

private:
  EntryT* entryOf(const d_ObjectC::ObjectIdC& id);
  std::size_t placeOf(DomainClassIDEnumT classId, std::uint32_t uniqueId) const;
  std::size_t behind(std::size_t place) const { return (place + 1) & (places_.size() - 1); }
  void settle(const EntryT& entry);
  void grow();

  std::vector<EntryT> places_;  // none, or a power of two
  std::size_t used_ = 0;
};

}  // namespace ODM
