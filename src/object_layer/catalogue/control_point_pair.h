// A point known in both systems of a transformation, with what the transformation leaves over; the
// pairs of one transformation.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"

namespace ODM {

/// A value: a point in one of the two systems.
class TransformationControlPointC : public API::ImplObjectC {
public:
  using CoordinateClassEnumT = PositionC::CoordinateClassEnumT;
  static constexpr std::uint32_t MAX_POINT_ID_SIZE = 16;

  TransformationControlPointC() = default;
  /// ERR_Text_Too_Long for a point id of more than 16 characters.
  TransformationControlPointC(const wchar_t* pointId, CoordinateClassEnumT coordinateClass,
                              const CoordinateReferenceSystemC& system,
                              const CoordinatePointC& point, const CoordinateQualityC& quality);
  API::BaseC* GetApiBase() const override;

  const wchar_t* getPointId() const { return pointId_.wcstr(); }
  void setPointId(const wchar_t* id) { pointId_ = checkedText<MAX_POINT_ID_SIZE>(id); }
  CoordinateClassEnumT getCoordinateClass() const { return coordinateClass_; }
  void setCoordinateClass(CoordinateClassEnumT value) { coordinateClass_ = value; }
  const CoordinateReferenceSystemC& getCoordinateReferenceSystem() const { return system_; }
  void setCoordinateReferenceSystem(const CoordinateReferenceSystemC& s) { system_ = s; }
  const CoordinatePointC& getCoordinatePoint() const { return point_; }
  void setCoordinatePoint(const CoordinatePointC& point) { point_ = point; }
  const CoordinateQualityC& getCoordinateQuality() const { return quality_; }
  void setCoordinateQuality(const CoordinateQualityC& quality) { quality_ = quality; }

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
  ControlPointPairC(const d_RefC<TransformationC>& transformation, std::uint32_t status,
                    const TransformationControlPointC& source,
                    const TransformationControlPointC& destination,
                    const CoordinatePointC& destinationResidual);
  /// From storage.
  ControlPointPairC(const ObjectIdC& id, const d_RefC<TransformationC>& transformation,
                    std::uint32_t status, const TransformationControlPointC& source,
                    const TransformationControlPointC& destination,
                    const CoordinatePointC& destinationResidual);

  const d_RefC<TransformationC>& getTransformation() const { return transformation_; }
  void setTransformation(const d_RefC<TransformationC>& t) { setReference(transformation_, t); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  const TransformationControlPointC& getSourcePoint() const { return source_; }
  void setSourcePoint(const TransformationControlPointC& point) { set(source_, point); }
  const TransformationControlPointC& getDestinationPoint() const { return destination_; }
  void setDestinationPoint(const TransformationControlPointC& point) { set(destination_, point); }
  const CoordinatePointC& getDestinationResidual() const { return destinationResidual_; }
  void setDestinationResidual(const CoordinatePointC& r) { set(destinationResidual_, r); }

  void listParts(PartsC& parts) override;

private:
  d_RefC<TransformationC> transformation_;
  std::uint32_t status_ = 0;
  TransformationControlPointC source_;
  TransformationControlPointC destination_;
  CoordinatePointC destinationResidual_;
};

/// Any bit of the positive mask will do.
class CtrlPntPairStatusFilterC
    : public MaskFilterC<CtrlPntPairStatusFilterC, ControlPointPairC, 401> {
public:
  explicit CtrlPntPairStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}

  using MaskFilterC::meets_condition;
  bool meets_condition(const ControlPointPairC* pair) const override;
};

class CtrlPntPairParentFilterC
    : public ParentFilterC<CtrlPntPairParentFilterC, ControlPointPairC, 402, TransformationC> {
public:
  using ParentFilterC::meets_condition;
  using ParentFilterC::ParentFilterC;
  bool meets_condition(const ControlPointPairC* pair) const override;
};

class ControlPointPairSetC : public ChildrenC<ControlPointPairC, CtrlPntPairParentFilterC,
                                              ControlPointPairTypes::SC_TRANSFORMATION> {
public:
  using ChildrenC::ChildrenC;
};

}  // namespace ODM
