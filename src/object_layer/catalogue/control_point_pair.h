// A point known in both systems of a transformation, with what the transformation leaves over; the
// pairs of one transformation.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"

namespace ODM {

// A value: a point in one of the two systems.
class TransformationControlPointC : public API::ImplObjectC {
public:
  using CoordinateClassEnumT = PositionC::CoordinateClassEnumT;
  static constexpr std::uint32_t MAX_POINT_ID_SIZE = 16;

  TransformationControlPointC() = default;
  // 20027 for a point id of more than 16 characters.
  TransformationControlPointC(wchar_t const* pointId, CoordinateClassEnumT coordinateClass,
                              CoordinateReferenceSystemC const& system,
                              CoordinatePointC const& point, CoordinateQualityC const& quality);
  API::BaseC* GetApiBase() const override;

  wchar_t const* getPointId() const { return pointId_.wcstr(); }
  void setPointId(wchar_t const* id) { pointId_ = checkedText<MAX_POINT_ID_SIZE>(id); }
  CoordinateClassEnumT getCoordinateClass() const { return coordinateClass_; }
  void setCoordinateClass(CoordinateClassEnumT value) { coordinateClass_ = value; }
  CoordinateReferenceSystemC const& getCoordinateReferenceSystem() const { return system_; }
  void setCoordinateReferenceSystem(CoordinateReferenceSystemC const& s) { system_ = s; }
  CoordinatePointC const& getCoordinatePoint() const { return point_; }
  void setCoordinatePoint(CoordinatePointC const& point) { point_ = point; }
  CoordinateQualityC const& getCoordinateQuality() const { return quality_; }
  void setCoordinateQuality(CoordinateQualityC const& quality) { quality_ = quality; }

private:
  CoordinateClassEnumT coordinateClass_ = 50;
  CoordinateReferenceSystemC system_;
  CoordinatePointC point_;
  CoordinateQualityC quality_;
  WStringC<MAX_POINT_ID_SIZE> pointId_;
};

class ControlPointPairC : public PersistentC<ControlPointPairC> {
public:
  ControlPointPairC() = default;
  ControlPointPairC(d_RefC<TransformationC> const& transformation, std::uint32_t status,
                    TransformationControlPointC const& source,
                    TransformationControlPointC const& destination,
                    CoordinatePointC const& destinationResidual);
  // From storage.
  ControlPointPairC(ObjectIdC const& id, d_RefC<TransformationC> const& transformation,
                    std::uint32_t status, TransformationControlPointC const& source,
                    TransformationControlPointC const& destination,
                    CoordinatePointC const& destinationResidual);
  ControlPointPairC(ControlPointPairC const&) = default;
  ControlPointPairC& operator=(ControlPointPairC const&) = default;
  ~ControlPointPairC() override;

  d_RefC<TransformationC> const& getTransformation() const { return transformation_; }
  void setTransformation(d_RefC<TransformationC> const& t) { setReference(transformation_, t); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  TransformationControlPointC const& getSourcePoint() const { return source_; }
  void setSourcePoint(TransformationControlPointC const& point) { set(source_, point); }
  TransformationControlPointC const& getDestinationPoint() const { return destination_; }
  void setDestinationPoint(TransformationControlPointC const& point) { set(destination_, point); }
  CoordinatePointC const& getDestinationResidual() const { return destinationResidual_; }
  void setDestinationResidual(CoordinatePointC const& r) { set(destinationResidual_, r); }

  void listParts(PartsC& parts) override;

private:
  d_RefC<TransformationC> transformation_;
  std::uint32_t status_ = 0;
  TransformationControlPointC source_;
  TransformationControlPointC destination_;
  CoordinatePointC destinationResidual_;
};

// Any bit of the positive mask will do.
class CtrlPntPairStatusFilterC
    : public MaskFilterC<CtrlPntPairStatusFilterC, ControlPointPairC, 401> {
public:
  explicit CtrlPntPairStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}

  using MaskFilterC::meets_condition;
  bool meets_condition(ControlPointPairC const* pair) const override;
};

class CtrlPntPairParentFilterC
    : public KindOfFilterC<CtrlPntPairParentFilterC, ControlPointPairC, 402> {
public:
  explicit CtrlPntPairParentFilterC(d_RefC<TransformationC> const& parent) : parent_(parent) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(ControlPointPairC const* pair) const override;

  d_RefC<TransformationC> const& getParent() const { return parent_; }
  void setParent(d_RefC<TransformationC> const& parent) { parent_ = parent; }

private:
  d_RefC<TransformationC> parent_;
};

class ControlPointPairSetC : public ChildSetC<ControlPointPairC> {
public:
  explicit ControlPointPairSetC(d_ObjectC const* owner)
      : ChildSetC(owner, ControlPointPairTypes::SC_TRANSFORMATION) {}

protected:
  std::unique_ptr<FilterC<ControlPointPairC>> parentFilter() const override;
};

}  // namespace ODM
