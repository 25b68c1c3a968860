// The bodies of the handles of parameters, for the two sources that know the parameters' classes.
#pragma once

#include "interface/templates.h"

namespace ODM {

template <class Kind>
ParametersHandleC<Kind>::ParametersHandleC() {
  hold<typename Kind::Class>(*this);
}
template <class Kind>
ParametersHandleC<Kind>::~ParametersHandleC() = default;
template <class Kind>
typename Kind::Values& ParametersHandleC<Kind>::values() const {
  return this->GetImpl()->values;
}

}  // namespace ODM

/// One kind of parameters, Db<NAME>ParamC over the structure <NAME>ParamKind.
#define SURVEYJOB_PARAMETERS(NAME)             \
  template class KindHandleC<NAME##ParamKind>; \
  SURVEYJOB_HANDLE(Db##NAME##ParamC, ParametersHandleC, NAME##ParamKind)
