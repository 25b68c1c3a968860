#include "object_layer/catalogue/feature.h"

#include "object_layer/catalogue/code_instance.h"
#include "object_layer/catalogue/feature_relation.h"
#include "object_layer/core/raise.h"

namespace ODM {

FeatureC::FeatureC(const ObjectIdC& id, const WStringC<MAX_FEATURE_ID_SIZE>& featureId,
                   const d_RefC<ApplicationC>& creatorApplication, double creationTime,
                   double modificationTime, std::uint8_t featureType,
                   StoredPointKindT storedPointKind, std::uint32_t status,
                   const DisplayAttributesC& displayAttributes,
                   std::unique_ptr<GenericResultC> genericResult, const GeometryPtrC& geometry,
                   std::uint32_t closestGeometryPart, GeometryTypeT geometryType)
    : featureId_(featureId),
      creatorApplication_(creatorApplication),
      creationTime_(creationTime),
      modificationTime_(modificationTime),
      featureType_(featureType),
      geometry_(geometry),
      geometryDatabase_(id.getDatabase()),
      storedPointKind_(storedPointKind),
      status_(status),
      displayAttributes_(displayAttributes),
      genericResult_(*this, std::move(genericResult), resultCapacity),
      closestGeometryPart_(closestGeometryPart),
      geometryType_(geometryType) {
  becomeStored(id);
}

void FeatureC::setGeometry(const GeometryPtrC& geometry) {
  set(geometry_, geometry);
  geometryDatabase_ = getObjectId().getDatabase();
}

void FeatureC::setGenericResult(GenericResultC* result) {
  if (result && result != genericResult_.peek() && result->getCapacity() > resultCapacity) {
    mark_modified();
    raise(ERR_Result_Full);
  }
  genericResult_.set(result);
}

const CodeInstanceSetC& FeatureC::getCodeInstanceSet() const {
  return codeInstances_.get(this, CodeInstanceTypes::OT_Feature);
}

const FeatureRelationSetC& FeatureC::getParentFeatureRelationSet() const {
  return parentRelations_.get(this, false);
}

const FeatureRelationSetC& FeatureC::getChildrenFeatureRelationSet() const {
  return childrenRelations_.get(this, true);
}

void FeatureC::listParts(PartsC& parts) {
  parts.add(creatorApplication_, genericResult_);
}

void FeatureC::completeImage(d_ObjectC& image) const {
  takeStored(image, &FeatureC::geometry_);
}

bool FeatureC::refreshReferenceIds() {
  const DatabaseRegistryHandleC& database = getObjectId().getDatabase();
  if (!database.isNull()) {
    if (!geometryDatabase_.isNull() && !(geometryDatabase_ == database)) {
      status_ &= ~lockedToPoints;
    }
    geometryDatabase_ = database;
    geometryType_ = geometry_ ? geometry_->GetGeometryType() : GMP::GeometryBaseC::Unknown;
  }
  return PersistentC::refreshReferenceIds();
}

}  // namespace ODM
