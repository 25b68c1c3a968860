/*
 * Fills the objects that tie a coordinate system together. A new one starts with default
 * components and gets them one by one through the setters; a stored one gets all of them in one
 * block and then its id. Afterwards listParts hands out the same references.
 */
#include "object_layer/catalogue/transformation_set.h"

namespace ODM {

TransformationSetC::TransformationSetC(KindT kind, const wchar_t* name, std::uint32_t status,
                                       GeodeticDatumKindT targetDatum, double modificationTime,
                                       ResidualDistributionKindT residualDistributionKind)
    : kind_(kind),
      name_(checkedText<MAX_NAME_LENGTH>(name)),
      modificationTime_(modificationTime),
      status_(status),
      targetDatum_(targetDatum),
      residualDistributionKind_(residualDistributionKind) {}

TransformationSetC::TransformationSetC(const ObjectIdC& id, KindT kind,
                                       const ComponentsT& components, const wchar_t* name,
                                       std::uint32_t status, GeodeticDatumKindT targetDatum,
                                       double modificationTime,
                                       ResidualDistributionKindT residualDistributionKind)
    : TransformationSetC(kind, name, status, targetDatum, modificationTime,
                         residualDistributionKind) {
  // A plain assignment, not the setters, so no setReference runs for values that come from
  // storage.
  parts_ = components;
  becomeStored(id);
}

void TransformationSetC::listParts(PartsC& parts) {
  // Written out member by member: a new reference in ComponentsT must be added here as well, or it
  // won't be listed.
  parts.add(parts_.referenceEllipsoid, parts_.geoidModel, parts_.locgModel, parts_.projection,
            parts_.datumTransformation, parts_.projectedTransformation, parts_.localTransformation);
}

}  // namespace ODM
