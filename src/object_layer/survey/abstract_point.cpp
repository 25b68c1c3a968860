/*
 * Builds points from a checked text or from stored values, finds their codes on request and
 * compares them.
 */
#include "object_layer/survey/abstract_point.h"

#include "object_layer/catalogue/code_instance.h"

namespace ODM {

AbstractPointC::AbstractPointC(const wchar_t* pointId)
    : pointId_(checkedText<MAX_POINT_ID_SIZE>(pointId)) {}

AbstractPointC::AbstractPointC(const ObjectIdC& id, const WStringC<MAX_POINT_ID_SIZE>& pointId,
                               std::uint32_t status)
    : pointId_(pointId), status_(status) {
  becomeStored(id);
}

const CodeInstanceSetC& AbstractPointC::getCodeInstanceSet() const {
  return codeInstances_.get(this, CodeInstanceTypes::OT_Abstract_Point);
}

bool AbstractPointC::isEqual(const AbstractPointC& other) const {
  // Codes and identity don't count: two points stored apart are equal once id text and status, the
  // deletion mark included, agree.
  return status_ == other.status_ && pointId_ == other.pointId_;
}

}  // namespace ODM
