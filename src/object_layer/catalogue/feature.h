// A line, an area or another figure of the survey, built from points.
#pragma once

#include <surveyjob/geometry.h>

#include <memory>

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeInstanceSetC;
class FeatureRelationSetC;

class FeatureC : public PersistentC<FeatureC> {
public:
  using StoredPointKindT = FeatureTypes::StoredPointKindT;
  using GeometryPtrC = GMP::RefCountPtrC<GMP::GeometryBaseC>;
  using GeometryTypeT = GMP::GeometryBaseC::TypeT;
  static constexpr std::uint32_t MAX_FEATURE_ID_SIZE = 16;
  /// A feature's record has less room for named values than others.
  static constexpr std::uint32_t resultCapacity = 4096;
  static constexpr std::uint32_t lockedToPoints = 0x4;  // status: the geometry follows its points

  FeatureC() = default;
  /// From storage.
  FeatureC(const ObjectIdC& id, const WStringC<MAX_FEATURE_ID_SIZE>& featureId,
           const d_RefC<ApplicationC>& creatorApplication, double creationTime,
           double modificationTime, std::uint8_t featureType, StoredPointKindT storedPointKind,
           std::uint32_t status, const DisplayAttributesC& displayAttributes,
           std::unique_ptr<GenericResultC> genericResult, const GeometryPtrC& geometry,
           std::uint32_t closestGeometryPart, GeometryTypeT geometryType);
  /// A copy shares the geometry object.
  FeatureC(const FeatureC& other) : FeatureC() { *this = other; }
  FeatureC& operator=(const FeatureC&) = default;

  const wchar_t* getFeatureId() const { return featureId_.wcstr(); }
  void setFeatureId(const wchar_t* id) { setText(featureId_, id); }
  const d_RefC<ApplicationC>& getCreatorApplication() const { return creatorApplication_; }
  void setCreatorApplication(const d_RefC<ApplicationC>& application) {
    setReference(creatorApplication_, application);
  }
  double getCreationTime() const { return creationTime_; }
  void setCreationTime(double time) { set(creationTime_, time); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  std::uint8_t getFeatureType() const { return featureType_; }
  void setFeatureType(std::uint8_t type) { set(featureType_, type); }
  StoredPointKindT getStoredPointKind() const { return storedPointKind_; }
  void setStoredPointKind(StoredPointKindT kind) { set(storedPointKind_, kind); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  const DisplayAttributesC& getDisplayAttributes() const { return displayAttributes_; }
  void setDisplayAttributes(const DisplayAttributesC& a) { set(displayAttributes_, a); }
  /// The feature's own: who changes it sets it again.
  const GeometryPtrC& getGeometry() const { return geometry_; }
  void setGeometry(const GeometryPtrC& geometry);
  GeometryTypeT getGeometryType() const { return geometryType_; }
  void setGeometryType(GeometryTypeT type) { set(geometryType_, type); }
  /// Set by a search on the map.
  std::uint32_t getClosestGeometryPart() const { return closestGeometryPart_; }

  GenericResultC* getGenericResult(const char* resultType) {
    return genericResult_.get(resultType);
  }
  GenericResultC* peekGenericResult() const { return genericResult_.peek(); }
  /// ERR_Result_Full for a result with a larger capacity; the feature is marked all the same.
  void setGenericResult(GenericResultC* result);

  const CodeInstanceSetC& getCodeInstanceSet() const;
  /// Those in which the feature is the child.
  const FeatureRelationSetC& getParentFeatureRelationSet() const;
  /// Those in which it is the parent.
  const FeatureRelationSetC& getChildrenFeatureRelationSet() const;

  void listParts(PartsC& parts) override;
  /// A geometry from another database is no longer locked: its vertices name their points by
  /// number. The geometry type becomes that of the geometry.
  bool refreshReferenceIds() override;

protected:
  void completeImage(d_ObjectC& image) const override;

private:
  WStringC<MAX_FEATURE_ID_SIZE> featureId_;
  d_RefC<ApplicationC> creatorApplication_;
  double creationTime_ = 0;
  double modificationTime_ = 0;
  std::uint8_t featureType_ = 0;
  GeometryPtrC geometry_;
  DatabaseRegistryHandleC geometryDatabase_;  // where the points of its vertices are
  StoredPointKindT storedPointKind_ = 0;
  std::uint32_t status_ = 0;
  DisplayAttributesC displayAttributes_;
  OwnedResultC genericResult_{*this, resultCapacity};
  OwnSetC<CodeInstanceSetC> codeInstances_;
  OwnSetC<FeatureRelationSetC> parentRelations_;
  OwnSetC<FeatureRelationSetC> childrenRelations_;
  std::uint32_t closestGeometryPart_ = 0;
  GeometryTypeT geometryType_ = GMP::GeometryBaseC::Unknown;
};

}  // namespace ODM
