// A coordinate system as a whole: it names the ellipsoid, the projection, the models and the
// transformations that make it up.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

// Keeps references and descriptive values, and leaves all computing to others. Name, time and
// status resemble those of WithParametersC, but that base would bring parameters along, which a
// set doesn't have.
class TransformationSetC : public PersistentC<TransformationSetC> {
public:
  using KindT = TransformationSetTypes::KindT;
  using ResidualDistributionKindT = TransformationSetTypes::ResidualDistributionKindT;
  using GeodeticDatumKindT = CoordinateReferenceSystemC::GeodeticDatumKindT;
  static constexpr std::uint32_t MAX_NAME_LENGTH = 32;

  /// What a set is made of; each may be null.
  struct ComponentsT {
    d_RefC<EllipsoidC> referenceEllipsoid;
    d_RefC<GeoidModelC> geoidModel;
    d_RefC<LOCGModelC> locgModel;
    d_RefC<ProjectionC> projection;
    // This and the next two have the same type and differ only in their role, so the compiler
    // can't notice when two of them are mixed up.
    d_RefC<TransformationC> datumTransformation;
    d_RefC<TransformationC> projectedTransformation;
    d_RefC<TransformationC> localTransformation;
  };

  // The target datum starts as 1, the other numbers as 0.
  TransformationSetC() = default;
  // Status comes before the time here, while ProjectionC and TransformationC take the time first.
  // Both are numbers that convert into each other, so swapped arguments can still compile. The
  // components aren't among the arguments and have to be set afterwards.
  TransformationSetC(KindT kind, const wchar_t* name, std::uint32_t status,
                     GeodeticDatumKindT targetDatum, double modificationTime,
                     ResidualDistributionKindT residualDistributionKind);
  /// From storage.
  TransformationSetC(const ObjectIdC& id, KindT kind, const ComponentsT& components,
                     const wchar_t* name, std::uint32_t status, GeodeticDatumKindT targetDatum,
                     double modificationTime, ResidualDistributionKindT residualDistributionKind);

  KindT getKind() const { return kind_; }
  // Leaves the components alone: nothing here ties the kind to which of them are present.
  void setKind(KindT kind) { set(kind_, kind); }
  const wchar_t* getName() const { return name_.wcstr(); }
  void setName(const wchar_t* name) { setText(name_, name); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  std::uint32_t getStatus() const { return status_; }
  // Both arguments are bit masks for modifyFlags. Within this method the name set means the mask
  // and hides the inherited function that the other setters call.
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  GeodeticDatumKindT getTargetDatum() const { return targetDatum_; }
  void setTargetDatum(GeodeticDatumKindT datum) { set(targetDatum_, datum); }
  ResidualDistributionKindT getResidualDistributionKind() const {
    return residualDistributionKind_;
  }
  void setResidualDistributionKind(ResidualDistributionKindT kind) {
    set(residualDistributionKind_, kind);
  }

  const d_RefC<EllipsoidC>& getReferenceEllipsoid() const { return parts_.referenceEllipsoid; }
  // Replaces this one component; the others stay, even if they were chosen to go with the former
  // ellipsoid.
  void setReferenceEllipsoid(const d_RefC<EllipsoidC>& ellipsoid) {
    setReference(parts_.referenceEllipsoid, ellipsoid);
  }
  const d_RefC<GeoidModelC>& getGeoidModel() const { return parts_.geoidModel; }
  void setGeoidModel(const d_RefC<GeoidModelC>& m) { setReference(parts_.geoidModel, m); }
  const d_RefC<LOCGModelC>& getLOCGModel() const { return parts_.locgModel; }
  void setLOCGModel(const d_RefC<LOCGModelC>& model) { setReference(parts_.locgModel, model); }
  const d_RefC<ProjectionC>& getProjection() const { return parts_.projection; }
  void setProjection(const d_RefC<ProjectionC>& p) { setReference(parts_.projection, p); }
  const d_RefC<TransformationC>& getDatumTransformation() const {
    return parts_.datumTransformation;
  }
  // Accepts a transformation of any kind, since its getTransformationKind isn't consulted here.
  // The same goes for the projected and the local one.
  void setDatumTransformation(const d_RefC<TransformationC>& transformation) {
    setReference(parts_.datumTransformation, transformation);
  }
  const d_RefC<TransformationC>& getProjectedTransformation() const {
    return parts_.projectedTransformation;
  }
  void setProjectedTransformation(const d_RefC<TransformationC>& transformation) {
    setReference(parts_.projectedTransformation, transformation);
  }
  const d_RefC<TransformationC>& getLocalTransformation() const {
    return parts_.localTransformation;
  }
  void setLocalTransformation(const d_RefC<TransformationC>& transformation) {
    setReference(parts_.localTransformation, transformation);
  }

  // Covers all members of ComponentsT, whether they are set or not.
  void listParts(PartsC& parts) override;

private:
  KindT kind_ = 0;
  WStringC<MAX_NAME_LENGTH> name_;
  double modificationTime_ = 0;
  std::uint32_t status_ = 0;
  GeodeticDatumKindT targetDatum_ = 1;
  // One structure rather than separate fields, so that the constructor for storage can take over
  // everything with a single assignment.
  ComponentsT parts_;
  ResidualDistributionKindT residualDistributionKind_ = 0;
};

}  // namespace ODM
