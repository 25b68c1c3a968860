// A coordinate system as a whole: it names the ellipsoid, the projection, the models and the
// transformations that make it up.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class TransformationSetC : public PersistentC<TransformationSetC> {
public:
  using KindT = TransformationSetTypes::KindT;
  using ResidualDistributionKindT = TransformationSetTypes::ResidualDistributionKindT;
  using GeodeticDatumKindT = CoordinateReferenceSystemC::GeodeticDatumKindT;
  static constexpr std::uint32_t MAX_NAME_LENGTH = 32;

  // What a set is made of; each may be null.
  struct ComponentsT {
    d_RefC<EllipsoidC> referenceEllipsoid;
    d_RefC<GeoidModelC> geoidModel;
    d_RefC<LOCGModelC> locgModel;
    d_RefC<ProjectionC> projection;
    d_RefC<TransformationC> datumTransformation;
    d_RefC<TransformationC> projectedTransformation;
    d_RefC<TransformationC> localTransformation;
  };

  TransformationSetC() = default;
  TransformationSetC(KindT kind, wchar_t const* name, std::uint32_t status,
                     GeodeticDatumKindT targetDatum, double modificationTime,
                     ResidualDistributionKindT residualDistributionKind);
  // From storage.
  TransformationSetC(ObjectIdC const& id, KindT kind, ComponentsT const& components,
                     wchar_t const* name, std::uint32_t status, GeodeticDatumKindT targetDatum,
                     double modificationTime, ResidualDistributionKindT residualDistributionKind);
  TransformationSetC(TransformationSetC const&) = default;
  TransformationSetC& operator=(TransformationSetC const&) = default;
  ~TransformationSetC() override;

  KindT getKind() const { return kind_; }
  void setKind(KindT kind) { set(kind_, kind); }
  wchar_t const* getName() const { return name_.wcstr(); }
  void setName(wchar_t const* name) { setText(name_, name); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  GeodeticDatumKindT getTargetDatum() const { return targetDatum_; }
  void setTargetDatum(GeodeticDatumKindT datum) { set(targetDatum_, datum); }
  ResidualDistributionKindT getResidualDistributionKind() const {
    return residualDistributionKind_;
  }
  void setResidualDistributionKind(ResidualDistributionKindT kind) {
    set(residualDistributionKind_, kind);
  }

  d_RefC<EllipsoidC> const& getReferenceEllipsoid() const { return parts_.referenceEllipsoid; }
  void setReferenceEllipsoid(d_RefC<EllipsoidC> const& ellipsoid) {
    setReference(parts_.referenceEllipsoid, ellipsoid);
  }
  d_RefC<GeoidModelC> const& getGeoidModel() const { return parts_.geoidModel; }
  void setGeoidModel(d_RefC<GeoidModelC> const& m) { setReference(parts_.geoidModel, m); }
  d_RefC<LOCGModelC> const& getLOCGModel() const { return parts_.locgModel; }
  void setLOCGModel(d_RefC<LOCGModelC> const& model) { setReference(parts_.locgModel, model); }
  d_RefC<ProjectionC> const& getProjection() const { return parts_.projection; }
  void setProjection(d_RefC<ProjectionC> const& p) { setReference(parts_.projection, p); }
  d_RefC<TransformationC> const& getDatumTransformation() const {
    return parts_.datumTransformation;
  }
  void setDatumTransformation(d_RefC<TransformationC> const& transformation) {
    setReference(parts_.datumTransformation, transformation);
  }
  d_RefC<TransformationC> const& getProjectedTransformation() const {
    return parts_.projectedTransformation;
  }
  void setProjectedTransformation(d_RefC<TransformationC> const& transformation) {
    setReference(parts_.projectedTransformation, transformation);
  }
  d_RefC<TransformationC> const& getLocalTransformation() const {
    return parts_.localTransformation;
  }
  void setLocalTransformation(d_RefC<TransformationC> const& transformation) {
    setReference(parts_.localTransformation, transformation);
  }

  void listParts(PartsC& parts) override;

private:
  KindT kind_ = 0;
  WStringC<MAX_NAME_LENGTH> name_;
  double modificationTime_ = 0;
  std::uint32_t status_ = 0;
  GeodeticDatumKindT targetDatum_ = 1;
  ComponentsT parts_;
  ResidualDistributionKindT residualDistributionKind_ = 0;
};

}  // namespace ODM
