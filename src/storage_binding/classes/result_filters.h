// The filters that results at points and results at features have in common.
#pragma once

#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

/// The field is the one that names the application; the filters are those for its role name, its
/// status and its application.
template <auto application, class LibraryFilter, class RoleName, class Status, class Parent>
bool selectResults(const AnyFilterC& filter, SelectionC& selection) {
  if (const auto* const name = dynamic_cast<const RoleName*>(&filter)) {
    putBytes(selection.inLibrary<LibraryFilter>().roleName, name->getRolename());
  } else if (const auto* const status = dynamic_cast<const Status*>(&filter)) {
    constexpr std::uint32_t known = 0x3;
    auto& own = selection.inLibrary<LibraryFilter>();
    selectBits(status->getPositiveMask(), known, true, own.positiveMode, own.positiveMask);
    selectBits(status->getNegativeMask(), known, false, own.negativeMode, own.negativeMask);
  } else if (const auto* const parent = dynamic_cast<const Parent*>(&filter)) {
    selection.equalIfStored<application>(parent->getParent());
  } else {
    return false;
  }
  return true;
}

}  // namespace ODM
