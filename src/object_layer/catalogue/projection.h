// A map projection: its name and the parameters of its kind.
#pragma once

#include <surveyjob/converter.h>

#include "object_layer/catalogue/owned_parameters.h"

namespace ODM {

// AnyValues is the variant in which ParametersOfC looks up each structure below. The order of the
// types in CVT::ProjectionT therefore decides the kind numbers, and the order of the classes here
// has no influence.
class ProjectionParamC : public ParametersC {
public:
  using AnyValues = CVT::ProjectionT;
  ProjectionKindT getProjectionKind() const { return getKind(); }

protected:
  using ParametersC::ParametersC;
};

// Fixes the family and the handle role, so a kind names only itself and its structure. Class must
// be the class being defined, because clone casts to it before copying.
template <class Class, class Values>
using ProjectionParamOfC =
    ParametersOfC<Class, ProjectionParamC, Values, HandleRole::projectionParameter>;

// OwnedParametersC creates one with new when a projection is given null, so this class must stay
// default constructible.
class UndefinedPrjParamC : public ProjectionParamOfC<UndefinedPrjParamC, CVT::UndefinedPrjT> {};
class TransverseMercatorPrjParamC
    : public ProjectionParamOfC<TransverseMercatorPrjParamC, CVT::TransverseMercatorPrjT> {};
class UtmPrjParamC : public ProjectionParamOfC<UtmPrjParamC, CVT::UtmPrjT> {};
class LambertPrjParamC : public ProjectionParamOfC<LambertPrjParamC, CVT::LambertPrjT> {};
class CustomizedPrjParamC : public ProjectionParamOfC<CustomizedPrjParamC, CVT::CustomizedPrjT> {
public:
  // The argument is a number inside the structure and hides the static kind of the base:
  // CustomizedPrjParamC(3) sets CustPrjKind to 3, while getKind still returns the place in the
  // variant.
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
  // Only a fresh object starts with true. A clone is copy-constructed and doesn't run this, so a
  // caller's false survives.
  RectifiedSkewedOrthoPrjParamC() { values.Rectify = true; }
};
class DoubleStereographicPrjParamC
    : public ProjectionParamOfC<DoubleStereographicPrjParamC, CVT::DoubleStereographicPrjT> {};
class TransverseMercatorXXPrjParamC
    : public ProjectionParamOfC<TransverseMercatorXXPrjParamC, CVT::TransverseMercatorXXPrjT> {};

class ProjectionC : public WithParametersC<ProjectionC, ProjectionParamC, UndefinedPrjParamC> {
public:
  ProjectionC() = default;
  ProjectionC(const wchar_t* name, double modificationTime, std::uint32_t status,
              const ProjectionParamC* parameters);
  /// From storage.
  ProjectionC(const ObjectIdC& id, const wchar_t* name, double modificationTime,
              std::uint32_t status, const ProjectionParamC* parameters);

  // Read from the parameters rather than kept beside them, so the two can't disagree. It needs no
  // null check, since there is always at least an UndefinedPrjParamC.
  ProjectionKindT getProjectionKind() const { return getParameters()->getKind(); }
  /// The projection's own.
  ProjectionParamC* getProjectionParameters() const { return getParameters(); }
  // Changing values through getProjectionParameters doesn't mark the projection as modified;
  // passing that same pointer here does. This works because the clone is made before the old
  // parameters are freed.
  void setProjectionParameters(const ProjectionParamC* p) { setParameters(p); }
};

class PrjStatusFilterC : public StatusFilterC<PrjStatusFilterC, ProjectionC, 601> {
public:
  using StatusFilterC::StatusFilterC;
};

}  // namespace ODM
