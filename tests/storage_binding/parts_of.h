#pragma once

#include <vector>

#include "object_layer/core/object.h"

namespace surveyjob::test {

/// The parts of an object, in the order in which its class lists them.
class PartsOf final : public ODM::PartsC {
public:
  explicit PartsOf(ODM::d_ObjectC& object) { object.listParts(*this); }

  std::vector<ODM::d_Ref_AnyC*> references;
  std::vector<ODM::GenericResultC*> results;

private:
  void take(ODM::d_Ref_AnyC& reference) override { references.push_back(&reference); }
  void take(ODM::GenericResultC* result) override { results.push_back(result); }
};

}  // namespace surveyjob::test
