// The parameter objects of projections hand out their sets.
#include <surveyjob/converter.h>

namespace CVT {

ProjectionParamC::~ProjectionParamC() = default;

ProjectionT UndefinedPrjParamC::GetParameters() const {
  return UndefinedPrjT();
}
ProjectionT TransverseMercatorPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT UtmPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT LambertPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT CustomizedPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT ObliqueMercatorPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT CassiniSoldnerPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT MercatorPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT Lambert2PrjParamC::GetParameters() const {
  return set_;
}
ProjectionT PolarStereographicPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT RectifiedSkewedOrthoPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT DoubleStereographicPrjParamC::GetParameters() const {
  return set_;
}
ProjectionT TransverseMercatorXXPrjParamC::GetParameters() const {
  return set_;
}

void ProjectionC::SetProjectionParameters(const ProjectionParamC& parameters) {
  parameters_ = parameters.GetParameters();
}

}  // namespace CVT
