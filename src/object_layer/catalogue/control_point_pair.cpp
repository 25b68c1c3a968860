#include "object_layer/catalogue/control_point_pair.h"

namespace ODM {

TransformationControlPointC::TransformationControlPointC(const wchar_t* pointId,
                                                         CoordinateClassEnumT coordinateClass,
                                                         const CoordinateReferenceSystemC& system,
                                                         const CoordinatePointC& point,
                                                         const CoordinateQualityC& quality)
    : coordinateClass_(coordinateClass),
      system_(system),
      point_(point),
      quality_(quality),
      pointId_(checkedText<MAX_POINT_ID_SIZE>(pointId)) {}

API::BaseC* TransformationControlPointC::GetApiBase() const {
  return apiHandle(*this, HandleRole::transformationControlPoint);
}

ControlPointPairC::ControlPointPairC(const d_RefC<TransformationC>& transformation,
                                     std::uint32_t status,
                                     const TransformationControlPointC& source,
                                     const TransformationControlPointC& destination,
                                     const CoordinatePointC& destinationResidual)
    : transformation_(transformation),
      status_(status),
      source_(source),
      destination_(destination),
      destinationResidual_(destinationResidual) {}

ControlPointPairC::ControlPointPairC(const ObjectIdC& id,
                                     const d_RefC<TransformationC>& transformation,
                                     std::uint32_t status,
                                     const TransformationControlPointC& source,
                                     const TransformationControlPointC& destination,
                                     const CoordinatePointC& destinationResidual)
    : ControlPointPairC(transformation, status, source, destination, destinationResidual) {
  becomeStored(id);
}

void ControlPointPairC::listParts(PartsC& parts) {
  parts.add(transformation_);
}

bool CtrlPntPairStatusFilterC::meets_condition(const ControlPointPairC* pair) const {
  return hasAny(requiredObject(pair).getStatus());
}

bool CtrlPntPairParentFilterC::meets_condition(const ControlPointPairC* pair) const {
  return requiredObject(pair).getTransformation() == getParent();
}

}  // namespace ODM
