/*
 * Stores in a projection the parameters that a parameter object returns.
 */
#include <surveyjob/converter.h>

namespace CVT {

ProjectionParamC::~ProjectionParamC() = default;

void ProjectionC::SetProjectionParameters(const ProjectionParamC& parameters) {
  parameters_ = parameters.GetParameters();
}

}  // namespace CVT
