#include "object_layer/survey/abstract_point.h"

#include "object_layer/catalogue/code_instance.h"

namespace ODM {

AbstractPointC::AbstractPointC(wchar_t const* pointId)
    : pointId_(checkedText<MAX_POINT_ID_SIZE>(pointId)) {}

AbstractPointC::AbstractPointC(ObjectIdC const& id, wchar_t const* pointId, std::uint32_t status)
    : pointId_(checkedText<MAX_POINT_ID_SIZE>(pointId)), status_(status) {
  becomeStored(id);
}

AbstractPointC::~AbstractPointC() = default;

CodeInstanceSetC const& AbstractPointC::getCodeInstanceSet() const {
  return codeInstances_.get(this, CodeInstanceTypes::OT_Abstract_Point);
}

bool AbstractPointC::isEqual(AbstractPointC const& other) const {
  return status_ == other.status_ && pointId_ == other.pointId_;
}

}  // namespace ODM
