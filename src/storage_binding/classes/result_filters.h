// What the filters of results at points and of results at features mean.
#pragma once

#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

template <class LibraryFilter, class Filter>
void selectRole(const Filter& filter, SelectionC& selection) {
  putBytes(selection.inLibrary<LibraryFilter>().roleName, filter.getRolename());
}

template <class LibraryFilter, class Filter>
void selectFlags(const Filter& filter, SelectionC& selection) {
  constexpr std::uint32_t known = 0x3;
  auto& own = selection.inLibrary<LibraryFilter>();
  selectBits(filter.getPositiveMask(), known, true, own.positiveMode, own.positiveMask);
  selectBits(filter.getNegativeMask(), known, false, own.negativeMode, own.negativeMask);
}

}  // namespace ODM
