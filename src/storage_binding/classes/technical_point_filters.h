// What filters on technical points mean for the library's filter of points.
#pragma once

#include <surveyjob/storage.h>

#include "storage_binding/selection.h"

namespace ODM {

inline std::uint32_t& applicationNumber(KV7_PNTCOORD& record) {
  return record.coord.ApNum;
}
inline std::uint8_t& datumKind(KV7_PNTCOORD& record) {
  return record.coord.DatmK;
}

bool selectTechnicalPoints(const AnyFilterC& filter, SelectionC& selection);
/// Records without a position are none, and with any filter the deleted ones are left out, unless
/// there is one on the status.
void completeTechnicalPoints(SelectionC& selection, const AnyFilterC* filter);

}  // namespace ODM
