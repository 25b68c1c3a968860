// Coordinate conversion: ellipsoids, projections and their parameter sets, and the converter that
// brings a position from one coordinate system into another. Lengths are metres, angles radians.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <variant>

#pragma GCC visibility push(default)

namespace SDI {
class CoordinateReferenceSystemC;
class PositionC;
}  // namespace SDI

namespace CVT {

/// Parameter sets of projections and transformations: metres and radians. Records, persistent
/// objects and the converter share them; without initialisers, so that a record can hold a union.
struct UndefinedPrjT {};
struct TransverseMercatorPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Scale0, ZoneWidth;
};
struct UtmPrjT {
  std::uint16_t ZoneNumber;
  std::uint32_t Hemisphere;  // 0 north, 1 south
};
struct LambertPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Phi, Scale;
};
struct CustomizedPrjT {
  std::uint32_t CustPrjKind;
};
struct ObliqueMercatorPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Angle, Scale;
  std::uint32_t AngleChoice;  // 0 azimuth at the origin, 1 angle between the skew and the true grid
};
struct CassiniSoldnerPrjT {
  double FalseE, FalseN, Phi0, Lambda0;
};
struct MercatorPrjT {
  double FalseE, FalseN, Lambda0;
};
struct Lambert2PrjT {
  double FalseE, FalseN, Phi0, Lambda0, Phi1, Phi2;
};
struct PolarStereographicPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Scale;
};
struct RectifiedSkewedOrthoPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Angle, Scale;
  std::uint32_t AngleChoice;
  bool Rectify;
};
struct DoubleStereographicPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Scale;
};
struct TransverseMercatorXXPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Scale0, ZoneWidth, ShiftdX, ShiftdY, Rotation, Scale;
};
using ProjectionT =  // the index is the kind
    std::variant<UndefinedPrjT, TransverseMercatorPrjT, UtmPrjT, LambertPrjT, CustomizedPrjT,
                 ObliqueMercatorPrjT, CassiniSoldnerPrjT, MercatorPrjT, Lambert2PrjT,
                 PolarStereographicPrjT, RectifiedSkewedOrthoPrjT, DoubleStereographicPrjT,
                 TransverseMercatorXXPrjT>;

struct UndefinedTrfT {};
struct Helmert3dTrfT {
  std::uint32_t Flags, HeightKind;
  double RotationOriginalX, RotationOriginalY, RotationOriginalZ, ShiftdX, ShiftdY, ShiftdZ;
  double RotationX, RotationY, RotationZ, Scale;
  std::uint32_t ModelKind;
};
struct Helmert2dTrfT {
  std::uint32_t Flags;
  double RotationOriginalX, RotationOriginalY, ShiftdX, ShiftdY, Rotation, Scale;
  std::uint32_t ModelKind;
};
struct Affine2dTrfT {
  double X0, Y0, A0, A1, A2, B0, B1, B2;
};
struct Approx1dTrfT {
  std::uint32_t Flags, HeightKind;
  double X0, Y0, ParA, ParB, ParC;
};
struct Hybrid3dTrfT {
  std::uint32_t LocationTransformation, HeightTransformation;  // record numbers
  std::uint32_t HeightKind;
};
struct AffineCol3dTrfT {
  std::uint32_t HeightKind;
  double X0, Y0, Z0, A11, A12, A21, A22, A31, A32, Phi0, Lambda0, SigXY, SigH, CharDist;
  std::uint32_t NumberObservations, NumberPosObservations;
};
using TransformationT = std::variant<UndefinedTrfT, Helmert3dTrfT, Helmert2dTrfT, Affine2dTrfT,
                                     Approx1dTrfT, Hybrid3dTrfT, AffineCol3dTrfT>;

class ConversionErrorC : public std::runtime_error {
public:
  using std::runtime_error::runtime_error;
};

// What is named by a null text has the empty name.

class EllipsoidC {
public:
  const wchar_t* GetName() const { return name_.c_str(); }
  void SetName(const wchar_t* name) { name_ = name ? name : L""; }
  double GetSemiMajorAxis() const { return semiMajorAxis_; }
  void SetSemiMajorAxis(double axis) { semiMajorAxis_ = axis; }
  double GetFlattening() const { return flattening_; }
  void SetFlattening(double flattening) { flattening_ = flattening; }

private:
  std::wstring name_;
  double semiMajorAxis_ = 0;
  double flattening_ = 0;
};

class GeoidModelC {
public:
  const wchar_t* GetName() const { return name_.c_str(); }
  void SetName(const wchar_t* name) { name_ = name ? name : L""; }
  const char* GetFileName() const { return fileName_.c_str(); }
  void SetFileName(const char* name) { fileName_ = name ? name : ""; }
  std::uint32_t GetSystemKind() const { return systemKind_; }
  void SetSystemKind(std::uint32_t kind) { systemKind_ = kind; }
  std::uint32_t GetDatumKind() const { return datumKind_; }
  void SetDatumKind(std::uint32_t kind) { datumKind_ = kind; }

private:
  std::wstring name_;
  std::string fileName_;
  std::uint32_t systemKind_ = 0;
  std::uint32_t datumKind_ = 0;
};

class LOCGModelC {
public:
  const wchar_t* GetName() const { return name_.c_str(); }
  void SetName(const wchar_t* name) { name_ = name ? name : L""; }
  const char* GetFileName() const { return fileName_.c_str(); }
  void SetFileName(const char* name) { fileName_ = name ? name : ""; }
  const char* GetOriginalFileName() const { return originalFileName_.c_str(); }
  void SetOriginalFileName(const char* name) { originalFileName_ = name ? name : ""; }
  std::uint32_t GetModelKind() const { return modelKind_; }
  void SetModelKind(std::uint32_t kind) { modelKind_ = kind; }

private:
  std::wstring name_;
  std::string fileName_;
  std::string originalFileName_;
  std::uint32_t modelKind_ = 0;
};

/// One class for each projection set: it holds the set, all 0 but Rectify, for the projection to
/// copy.
class ProjectionParamC {
public:
  virtual ~ProjectionParamC();
  virtual ProjectionT GetParameters() const = 0;
};

class UndefinedPrjParamC : public ProjectionParamC {
public:
  ProjectionT GetParameters() const override;
};

class TransverseMercatorPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetScale0() const { return set_.Scale0; }
  void SetScale0(double value) { set_.Scale0 = value; }
  double GetZoneWidth() const { return set_.ZoneWidth; }
  void SetZoneWidth(double value) { set_.ZoneWidth = value; }
  ProjectionT GetParameters() const override;

private:
  TransverseMercatorPrjT set_{};
};

class UtmPrjParamC : public ProjectionParamC {
public:
  std::uint16_t GetZoneNumber() const { return set_.ZoneNumber; }
  void SetZoneNumber(std::uint16_t value) { set_.ZoneNumber = value; }
  std::uint32_t GetHemisphere() const { return set_.Hemisphere; }
  void SetHemisphere(std::uint32_t value) { set_.Hemisphere = value; }
  ProjectionT GetParameters() const override;

private:
  UtmPrjT set_{};
};

class LambertPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetPhi() const { return set_.Phi; }
  void SetPhi(double value) { set_.Phi = value; }
  double GetScale() const { return set_.Scale; }
  void SetScale(double value) { set_.Scale = value; }
  ProjectionT GetParameters() const override;

private:
  LambertPrjT set_{};
};

class CustomizedPrjParamC : public ProjectionParamC {
public:
  explicit CustomizedPrjParamC(std::uint32_t kind = 0) : set_{kind} {}
  std::uint32_t GetCustPrjKind() const { return set_.CustPrjKind; }
  void SetCustPrjKind(std::uint32_t value) { set_.CustPrjKind = value; }
  ProjectionT GetParameters() const override;

private:
  CustomizedPrjT set_;
};

class ObliqueMercatorPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetAngle() const { return set_.Angle; }
  void SetAngle(double value) { set_.Angle = value; }
  double GetScale() const { return set_.Scale; }
  void SetScale(double value) { set_.Scale = value; }
  std::uint32_t GetAngleChoice() const { return set_.AngleChoice; }
  void SetAngleChoice(std::uint32_t value) { set_.AngleChoice = value; }
  ProjectionT GetParameters() const override;

private:
  ObliqueMercatorPrjT set_{};
};

class CassiniSoldnerPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  ProjectionT GetParameters() const override;

private:
  CassiniSoldnerPrjT set_{};
};

class MercatorPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  ProjectionT GetParameters() const override;

private:
  MercatorPrjT set_{};
};

class Lambert2PrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetPhi1() const { return set_.Phi1; }
  void SetPhi1(double value) { set_.Phi1 = value; }
  double GetPhi2() const { return set_.Phi2; }
  void SetPhi2(double value) { set_.Phi2 = value; }
  ProjectionT GetParameters() const override;

private:
  Lambert2PrjT set_{};
};

class PolarStereographicPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetScale() const { return set_.Scale; }
  void SetScale(double value) { set_.Scale = value; }
  ProjectionT GetParameters() const override;

private:
  PolarStereographicPrjT set_{};
};

class RectifiedSkewedOrthoPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetAngle() const { return set_.Angle; }
  void SetAngle(double value) { set_.Angle = value; }
  double GetScale() const { return set_.Scale; }
  void SetScale(double value) { set_.Scale = value; }
  std::uint32_t GetAngleChoice() const { return set_.AngleChoice; }
  void SetAngleChoice(std::uint32_t value) { set_.AngleChoice = value; }
  bool GetRectify() const { return set_.Rectify; }
  void SetRectify(bool value) { set_.Rectify = value; }
  ProjectionT GetParameters() const override;

private:
  RectifiedSkewedOrthoPrjT set_{0, 0, 0, 0, 0, 0, 0, true};
};

class DoubleStereographicPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetScale() const { return set_.Scale; }
  void SetScale(double value) { set_.Scale = value; }
  ProjectionT GetParameters() const override;

private:
  DoubleStereographicPrjT set_{};
};

class TransverseMercatorXXPrjParamC : public ProjectionParamC {
public:
  double GetFalseE() const { return set_.FalseE; }
  void SetFalseE(double value) { set_.FalseE = value; }
  double GetFalseN() const { return set_.FalseN; }
  void SetFalseN(double value) { set_.FalseN = value; }
  double GetPhi0() const { return set_.Phi0; }
  void SetPhi0(double value) { set_.Phi0 = value; }
  double GetLambda0() const { return set_.Lambda0; }
  void SetLambda0(double value) { set_.Lambda0 = value; }
  double GetScale0() const { return set_.Scale0; }
  void SetScale0(double value) { set_.Scale0 = value; }
  double GetZoneWidth() const { return set_.ZoneWidth; }
  void SetZoneWidth(double value) { set_.ZoneWidth = value; }
  double GetShiftdX() const { return set_.ShiftdX; }
  void SetShiftdX(double value) { set_.ShiftdX = value; }
  double GetShiftdY() const { return set_.ShiftdY; }
  void SetShiftdY(double value) { set_.ShiftdY = value; }
  double GetRotation() const { return set_.Rotation; }
  void SetRotation(double value) { set_.Rotation = value; }
  double GetScale() const { return set_.Scale; }
  void SetScale(double value) { set_.Scale = value; }
  ProjectionT GetParameters() const override;

private:
  TransverseMercatorXXPrjT set_{};
};

class ProjectionC {
public:
  const wchar_t* GetName() const { return name_.c_str(); }
  void SetName(const wchar_t* name) { name_ = name ? name : L""; }
  const ProjectionT& GetProjectionParameters() const { return parameters_; }
  void SetProjectionParameters(const ProjectionParamC& parameters);  // keeps a copy

private:
  std::wstring name_;
  ProjectionT parameters_;
};

/// A coordinate system as a whole; keeps copies. What has not been set is null, a transformation
/// undefined.
class TransformationSetC {
public:
  const EllipsoidC* GetReferenceEllipsoid() const { return ellipsoid_ ? &*ellipsoid_ : nullptr; }
  void SetReferenceEllipsoid(const EllipsoidC& ellipsoid) { ellipsoid_ = ellipsoid; }
  const ProjectionC* GetProjection() const { return projection_ ? &*projection_ : nullptr; }
  void SetProjection(const ProjectionC& projection) { projection_ = projection; }
  const GeoidModelC* GetGeoidModel() const { return geoidModel_ ? &*geoidModel_ : nullptr; }
  void SetGeoidModel(const GeoidModelC& model) { geoidModel_ = model; }
  const LOCGModelC* GetLOCGModel() const { return locgModel_ ? &*locgModel_ : nullptr; }
  void SetLOCGModel(const LOCGModelC& model) { locgModel_ = model; }
  const TransformationT& GetDatumTransformation() const { return datum_; }
  void SetDatumTransformation(const TransformationT& transformation) { datum_ = transformation; }
  const TransformationT& GetProjectedTransformation() const { return projected_; }
  void SetProjectedTransformation(const TransformationT& transformation) {
    projected_ = transformation;
  }
  const TransformationT& GetLocalTransformation() const { return local_; }
  void SetLocalTransformation(const TransformationT& transformation) { local_ = transformation; }

private:
  std::optional<EllipsoidC> ellipsoid_;
  std::optional<ProjectionC> projection_;
  std::optional<GeoidModelC> geoidModel_;
  std::optional<LOCGModelC> locgModel_;
  TransformationT datum_, projected_, local_;
};

class ConverterC {  // for one thread at a time; not copied
public:
  ConverterC();
  ~ConverterC();
  ConverterC(const ConverterC&) = delete;
  ConverterC& operator=(const ConverterC&) = delete;

  void SetTransformationSet(const TransformationSetC& set);
  const TransformationSetC& GetTransformationSet() const;
  const EllipsoidC* GetRefEllipsoid() const;  // null without one
  /// The result is the source with converted ordinates and the target as its system. What can't be
  /// converted raises ConversionErrorC with a clear text; the result is then unchanged.
  void Convert2(SDI::PositionC source, const SDI::CoordinateReferenceSystemC& target,
                SDI::PositionC& result);

private:
  struct StateT;
  std::unique_ptr<StateT> state_;
};

}  // namespace CVT

#pragma GCC visibility pop
