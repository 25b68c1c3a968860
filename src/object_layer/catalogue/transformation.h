// A transformation between two coordinate systems: its name, the parameters of its kind, and the
// control points from which it was computed.
#pragma once

#include <surveyjob/converter.h>

#include <vector>

#include "object_layer/catalogue/owned_parameters.h"
#include "object_layer/core/persistent.h"

namespace ODM {

class ControlPointPairSetC;

class TransformationParamC : public ParametersC {
public:
  using AnyValues = CVT::TransformationT;
  TransformationKindT getTransformationKind() const { return getKind(); }

protected:
  using ParametersC::ParametersC;
};

template <class Class, class Values>
using TransformationParamOfC =
    ParametersOfC<Class, TransformationParamC, Values, HandleRole::transformationParameter>;

class UndefinedTrfParamC : public TransformationParamOfC<UndefinedTrfParamC, CVT::UndefinedTrfT> {};
class Helmert3dTrfParamC : public TransformationParamOfC<Helmert3dTrfParamC, CVT::Helmert3dTrfT> {
public:
  Helmert3dTrfParamC() { values.HeightKind = 1; }
};
class Helmert2dTrfParamC : public TransformationParamOfC<Helmert2dTrfParamC, CVT::Helmert2dTrfT> {};
class Affine2dTrfParamC : public TransformationParamOfC<Affine2dTrfParamC, CVT::Affine2dTrfT> {};
class Approx1dTrfParamC : public TransformationParamOfC<Approx1dTrfParamC, CVT::Approx1dTrfT> {
public:
  Approx1dTrfParamC() { values.HeightKind = 2; }
};
// One transformation for the location, another one for the height. The record numbers in `values`
// are the storage's; here the references count.
class Hybrid3dTrfParamC : public TransformationParamOfC<Hybrid3dTrfParamC, CVT::Hybrid3dTrfT> {
public:
  Hybrid3dTrfParamC() { values.HeightKind = 2; }

  d_RefC<TransformationC> const& getLocationTransformation() const { return location; }
  void setLocationTransformation(d_RefC<TransformationC> const& t) { location = t; }
  d_RefC<TransformationC> const& getHeightTransformation() const { return height; }
  void setHeightTransformation(d_RefC<TransformationC> const& t) { height = t; }

  d_RefC<TransformationC> location;
  d_RefC<TransformationC> height;
};
class AffineCol3dTrfParamC
    : public TransformationParamOfC<AffineCol3dTrfParamC, CVT::AffineCol3dTrfT> {
public:
  AffineCol3dTrfParamC() { values.HeightKind = 2; }
};

class TransformationC : public PersistentC<TransformationC> {
public:
  static constexpr std::uint32_t MAX_NAME_LENGTH = 32;

  TransformationC() = default;
  // Parameters are always copied; null makes an undefined transformation. 20015 when the two parts
  // of a hybrid transformation are in different databases.
  TransformationC(wchar_t const* name, double modificationTime, std::uint32_t status,
                  TransformationParamC const* parameters);
  // From storage.
  TransformationC(ObjectIdC const& id, wchar_t const* name, double modificationTime,
                  std::uint32_t status, TransformationParamC const* parameters);
  TransformationC(TransformationC const&) = default;
  TransformationC& operator=(TransformationC const&) = default;
  ~TransformationC() override;

  wchar_t const* getName() const { return name_.wcstr(); }
  void setName(wchar_t const* name) { setText(name_, name); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  TransformationKindT getTransformationKind() const { return parameters_.get()->getKind(); }
  // The transformation's own.
  TransformationParamC* getTransformationParameters() const { return parameters_.get(); }
  // 20015 for a hybrid transformation with a part in another database.
  void setTransformationParameters(TransformationParamC const* parameters);
  ControlPointPairSetC const& getControlPointPairSet() const;

  void listParts(PartsC& parts) override;

private:
  void checkParameters(TransformationParamC const* parameters) const;

  WStringC<MAX_NAME_LENGTH> name_;
  double modificationTime_ = 0;
  std::uint32_t status_ = 0;
  OwnedParametersC<TransformationParamC, UndefinedTrfParamC> parameters_;
  OwnSetC<ControlPointPairSetC> controlPointPairs_;
};

class TrfStatusFilterC : public MaskFilterC<TrfStatusFilterC, TransformationC, 501> {
public:
  explicit TrfStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}

  using MaskFilterC::meets_condition;
  bool meets_condition(TransformationC const* transformation) const override;
};

class TrfKindFilterC : public KindOfFilterC<TrfKindFilterC, TransformationC, 502> {
public:
  TrfKindFilterC() = default;
  TrfKindFilterC(TransformationKindT kind, bool exclusionMode)
      : kinds_{kind}, exclusionMode_(exclusionMode) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(TransformationC const* transformation) const override;

  void appendTransformationKind(TransformationKindT kind) { kinds_.push_back(kind); }
  void clearTransformationKinds() { kinds_.clear(); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(kinds_.size()); }
  TransformationKindT getTransformationKindAt(std::uint32_t index) const {
    return valueAt(kinds_, index);
  }
  // All kinds but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  std::vector<TransformationKindT> kinds_;
  bool exclusionMode_ = false;
};

}  // namespace ODM
