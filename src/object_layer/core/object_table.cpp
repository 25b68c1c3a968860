// An entry stands in the place that follows from its class and number, or in the next one that was
// free. So no free place is between the two.
#include "object_layer/core/object_table.h"

namespace ODM {

// Four numbers that follow each other, of two classes, have places side by side: they are mostly
// asked for together, such as a point and its position.
std::size_t ObjectTableC::placeOf(DomainClassIDEnumT classId, std::uint32_t uniqueId) const {
  constexpr std::uint64_t spread = 0x9E3779B97F4A7C15;
  const std::uint64_t eight = ((std::uint64_t{classId / 2} << 32) + uniqueId / 4) * spread >> 32;
  return (eight * 8 + uniqueId % 4 * 2 + classId % 2) & (places_.size() - 1);
}

ObjectTableC::EntryT* ObjectTableC::entryOf(const d_ObjectC::ObjectIdC& id) {
  if (places_.empty()) {
    return nullptr;
  }
  for (std::size_t place = placeOf(id.getClassId(), id.getUniqueId());; place = behind(place)) {
    EntryT& entry = places_[place];
    if (entry.uniqueId == 0) {
      return nullptr;
    }
    if (entry.uniqueId == id.getUniqueId() && entry.classId == id.getClassId()) {
      return &entry;
    }
  }
}

void ObjectTableC::put(const d_ObjectC::ObjectIdC& id, d_ObjectC* object) {
  if (EntryT* const present = entryOf(id)) {
    present->object = object;
  } else {
    add(id, object);
  }
}

void ObjectTableC::add(const d_ObjectC::ObjectIdC& id, d_ObjectC* object) {
  if (used_ * 3 >= places_.size() * 2) {
    grow();
  }
  settle({id.getClassId(), id.getUniqueId(), object});
  ++used_;
}

void ObjectTableC::settle(const EntryT& entry) {
  std::size_t place = placeOf(entry.classId, entry.uniqueId);
  while (places_[place].uniqueId != 0) {
    place = behind(place);
  }
  places_[place] = entry;
}

void ObjectTableC::grow() {
  std::vector<EntryT> former(places_.empty() ? 16 : places_.size() * 2);
  former.swap(places_);
  for (const EntryT& entry : former) {
    if (entry.uniqueId != 0) {
      settle(entry);
    }
  }
}

// Entries behind the one that goes move up, unless they would leave their own place.
void ObjectTableC::remove(const d_ObjectC::ObjectIdC& id, const d_ObjectC* object) noexcept {
  const EntryT* const found = entryOf(id);
  if (!found || found->object != object) {
    return;
  }
  std::size_t free = static_cast<std::size_t>(found - places_.data());
  const auto distance = [this](std::size_t from, std::size_t to) {
    return (to - from) & (places_.size() - 1);
  };
  for (std::size_t next = behind(free); places_[next].uniqueId != 0; next = behind(next)) {
    if (distance(placeOf(places_[next].classId, places_[next].uniqueId), next) >=
        distance(free, next)) {
      places_[free] = places_[next];
      free = next;
    }
  }
  places_[free] = {};
  --used_;
}

}  // namespace ODM
