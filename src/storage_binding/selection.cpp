#include "storage_binding/selection.h"

#include <algorithm>

namespace ODM {

SelectionC::SelectionC(const StoredClassT& stored, const DatabaseRegistryHandleC& database,
                       const AnyFilterC* filter)
    : SelectionC(stored, database) {
  if (filter && stored.select) {
    take(*filter);
  }
  if (stored.complete) {
    stored.complete(*this, filter);
  }
}

void SelectionC::take(const AnyFilterC& filter) {
  if (const AnyFilterC::Filters* const filters = filter.getFilters()) {
    for (const AnyFilterC* each : *filters) {
      take(*each);
    }
  } else if (!stored_.select(filter, *this)) {
    rest_.emplace_back(filter.clone());
  }
}

bool SelectionC::accepts(const RecordC& record) const {
  const auto isSame = [&](const KeyFieldT* field) {
    return field->isSame(record.data(), sample_.data());
  };
  if ((isWanted_ && !isWanted_(record.data())) || !std::ranges::all_of(fields_, isSame)) {
    return false;
  }
  if (rest_.empty()) {
    return true;
  }
  const std::unique_ptr<d_ObjectC, void (*)(d_ObjectC*)> object(
      stored_.read(record.data(), {database_, stored_.id, record.number()}).release(),
      [](d_ObjectC* made) { d_ObjectC::discard(made); });
  return std::ranges::all_of(
      rest_, [&](const auto& filter) { return filter->meets_condition(object.get()); });
}

const KeyOrderT& SelectionC::order(std::uint32_t sortKind) const {
  if (const KeyOrderT* const own = sortKind == 0 && hasParent_ ? orderByFields() : nullptr) {
    return *own;
  }
  const KeyOrderT& order = stored_.order(sortKind);
  return isOffMap_ && order.key == KV7_KEYTYPE::Spatial ? stored_.orders[0] : order;
}

// That begins with a field that has one value.
const KeyOrderT* SelectionC::orderByFields() const {
  const auto found = std::ranges::find_if(
      stored_.orders, [this](const KeyOrderT& order) { return fixedFields(order) > 0; });
  return found != stored_.orders.end() ? &*found : nullptr;
}

const KeyOrderT* SelectionC::orderOfFew() const {
  const KeyOrderT* const few = few_ ? few_ : orderByFields();
  return few && few->key == KV7_KEYTYPE::Spatial && isOffMap_ ? nullptr : few;
}

std::size_t SelectionC::fixedFields(const KeyOrderT& order) const {
  const auto isFixed = [this](const KeyFieldT* field) {
    return field && std::ranges::find(fields_, field) != fields_.end();
  };
  return std::ranges::find_if_not(order.fields, isFixed) - std::begin(order.fields);
}

}  // namespace ODM
