// A map projection: its name and the parameters of its kind.
#pragma once

#include <surveyjob/converter.h>

#include "object_layer/catalogue/owned_parameters.h"
#include "object_layer/core/persistent.h"

namespace ODM {

class ProjectionParamC : public ParametersC {
public:
  using AnyValues = CVT::ProjectionT;
  ProjectionKindT getProjectionKind() const { return getKind(); }

protected:
  using ParametersC::ParametersC;
};

template <class Class, class Values>
using ProjectionParamOfC =
    ParametersOfC<Class, ProjectionParamC, Values, HandleRole::projectionParameter>;

class UndefinedPrjParamC : public ProjectionParamOfC<UndefinedPrjParamC, CVT::UndefinedPrjT> {};
class TransverseMercatorPrjParamC
    : public ProjectionParamOfC<TransverseMercatorPrjParamC, CVT::TransverseMercatorPrjT> {};
class UtmPrjParamC : public ProjectionParamOfC<UtmPrjParamC, CVT::UtmPrjT> {};
class LambertPrjParamC : public ProjectionParamOfC<LambertPrjParamC, CVT::LambertPrjT> {};
class CustomizedPrjParamC : public ProjectionParamOfC<CustomizedPrjParamC, CVT::CustomizedPrjT> {
public:
  explicit CustomizedPrjParamC(std::uint32_t kind = 0) { values.CustPrjKind = kind; }
};
class ObliqueMercatorPrjParamC
    : public ProjectionParamOfC<ObliqueMercatorPrjParamC, CVT::ObliqueMercatorPrjT> {};
class CassiniSoldnerPrjParamC
    : public ProjectionParamOfC<CassiniSoldnerPrjParamC, CVT::CassiniSoldnerPrjT> {};
class MercatorPrjParamC : public ProjectionParamOfC<MercatorPrjParamC, CVT::MercatorPrjT> {};
class Lambert2PrjParamC : public ProjectionParamOfC<Lambert2PrjParamC, CVT::Lambert2PrjT> {};
class PolarStereographicPrjParamC
    : public ProjectionParamOfC<PolarStereographicPrjParamC, CVT::PolarStereographicPrjT> {};
class RectifiedSkewedOrthoPrjParamC
    : public ProjectionParamOfC<RectifiedSkewedOrthoPrjParamC, CVT::RectifiedSkewedOrthoPrjT> {
public:
  RectifiedSkewedOrthoPrjParamC() { values.Rectify = true; }
};
class DoubleStereographicPrjParamC
    : public ProjectionParamOfC<DoubleStereographicPrjParamC, CVT::DoubleStereographicPrjT> {};
class TransverseMercatorXXPrjParamC
    : public ProjectionParamOfC<TransverseMercatorXXPrjParamC, CVT::TransverseMercatorXXPrjT> {};

class ProjectionC : public PersistentC<ProjectionC> {
public:
  static constexpr std::uint32_t MAX_NAME_LENGTH = 32;

  ProjectionC() = default;
  /// Parameters are always copied; null makes an undefined projection.
  ProjectionC(const wchar_t* name, double modificationTime, std::uint32_t status,
              const ProjectionParamC* parameters);
  /// From storage.
  ProjectionC(const ObjectIdC& id, const wchar_t* name, double modificationTime,
              std::uint32_t status, const ProjectionParamC* parameters);
  ProjectionC(const ProjectionC&) = default;
  ProjectionC& operator=(const ProjectionC&) = default;
  ~ProjectionC() override;

  const wchar_t* getName() const { return name_.wcstr(); }
  void setName(const wchar_t* name) { setText(name_, name); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  ProjectionKindT getProjectionKind() const { return parameters_.get()->getKind(); }
  /// The projection's own: who changes them sets them again.
  ProjectionParamC* getProjectionParameters() const { return parameters_.get(); }
  void setProjectionParameters(const ProjectionParamC* parameters);

protected:
  void completeImage(d_ObjectC& image) const override;

private:
  WStringC<MAX_NAME_LENGTH> name_;
  double modificationTime_ = 0;
  std::uint32_t status_ = 0;
  OwnedParametersC<ProjectionParamC, UndefinedPrjParamC> parameters_;
};

class PrjStatusFilterC : public MaskFilterC<PrjStatusFilterC, ProjectionC, 601> {
public:
  explicit PrjStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}

  using MaskFilterC::meets_condition;
  bool meets_condition(const ProjectionC* projection) const override;
};

}  // namespace ODM
