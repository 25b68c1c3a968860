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
  double FalseE, FalseN, Phi0, Lambda0, Scale0;
  double ZoneWidth;  // only kept
};
struct UtmPrjT {
  std::uint16_t ZoneNumber;
  std::uint32_t Hemisphere;  // 0 north, 1 south
};
struct LambertPrjT {  // Phi is the standard parallel, in most grids the same as Phi0
  double FalseE, FalseN, Phi0, Lambda0, Phi, Scale;
};
struct CustomizedPrjT {
  std::uint32_t CustPrjKind;
};
/// The false ordinates are those of the centre: those of the natural origin, as Malaysia defines
/// them, plus u sin(Angle) and u cos(Angle). u is how far the centre is from that origin: its
/// easting in the same grid when that is not rectified and has no false ordinates.
struct ObliqueMercatorPrjT {
  double FalseE, FalseN, Phi0, Lambda0, Angle, Scale;
  /// 0 azimuth at the centre, 1 angle between the skew and the true grid. In a definition that has
  /// both, and different ones, the latter counts.
  std::uint32_t AngleChoice;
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
struct RectifiedSkewedOrthoPrjT {  // as above
  double FalseE, FalseN, Phi0, Lambda0, Angle, Scale;
  std::uint32_t AngleChoice;
  bool Rectify;  // if not, eastings run along the line and begin near the equator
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
#pragma push_macro("B0")  // termios.h defines it, a baud rate
#undef B0
struct Affine2dTrfT {
  double X0, Y0, A0, A1, A2, B0, B1, B2;
};
#pragma pop_macro("B0")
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

// Getters and setters of the values in projection sets. They stand once for all classes that have
// such a set: Holder, from which they derive, says with `values()` where it is.

template <class Holder>
class MercatorPrjValuesC : public Holder {
public:
  using Holder::Holder;
  double GetFalseE() const { return this->values().FalseE; }
  void SetFalseE(double value) { this->values().FalseE = value; }
  double GetFalseN() const { return this->values().FalseN; }
  void SetFalseN(double value) { this->values().FalseN = value; }
  double GetLambda0() const { return this->values().Lambda0; }
  void SetLambda0(double value) { this->values().Lambda0 = value; }
};

template <class Holder>
class CassiniSoldnerPrjValuesC : public MercatorPrjValuesC<Holder> {
public:
  using MercatorPrjValuesC<Holder>::MercatorPrjValuesC;
  double GetPhi0() const { return this->values().Phi0; }
  void SetPhi0(double value) { this->values().Phi0 = value; }
};

template <class Holder>
class PrjScaleC : public Holder {
public:
  using Holder::Holder;
  double GetScale() const { return this->values().Scale; }
  void SetScale(double value) { this->values().Scale = value; }
};

template <class Holder>
using PolarStereographicPrjValuesC = PrjScaleC<CassiniSoldnerPrjValuesC<Holder>>;
template <class Holder>
using DoubleStereographicPrjValuesC = PrjScaleC<CassiniSoldnerPrjValuesC<Holder>>;

template <class Holder>
class LambertPrjValuesC : public PrjScaleC<CassiniSoldnerPrjValuesC<Holder>> {
public:
  using PrjScaleC<CassiniSoldnerPrjValuesC<Holder>>::PrjScaleC;
  double GetPhi() const { return this->values().Phi; }
  void SetPhi(double value) { this->values().Phi = value; }
};

template <class Holder>
class Lambert2PrjValuesC : public CassiniSoldnerPrjValuesC<Holder> {
public:
  using CassiniSoldnerPrjValuesC<Holder>::CassiniSoldnerPrjValuesC;
  double GetPhi1() const { return this->values().Phi1; }
  void SetPhi1(double value) { this->values().Phi1 = value; }
  double GetPhi2() const { return this->values().Phi2; }
  void SetPhi2(double value) { this->values().Phi2 = value; }
};

template <class Holder>
class ObliqueMercatorPrjValuesC : public PrjScaleC<CassiniSoldnerPrjValuesC<Holder>> {
public:
  using AngleChoiceT = std::uint32_t;

  using PrjScaleC<CassiniSoldnerPrjValuesC<Holder>>::PrjScaleC;
  double GetAngle() const { return this->values().Angle; }
  void SetAngle(double value) { this->values().Angle = value; }
  AngleChoiceT GetAngleChoice() const { return this->values().AngleChoice; }
  void SetAngleChoice(AngleChoiceT value) { this->values().AngleChoice = value; }
};

template <class Holder>
class RectifiedSkewedOrthoPrjValuesC : public ObliqueMercatorPrjValuesC<Holder> {
public:
  using ObliqueMercatorPrjValuesC<Holder>::ObliqueMercatorPrjValuesC;
  bool GetRectify() const { return this->values().Rectify; }
  void SetRectify(bool value) { this->values().Rectify = value; }
};

template <class Holder>
class TransverseMercatorPrjValuesC : public CassiniSoldnerPrjValuesC<Holder> {
public:
  using CassiniSoldnerPrjValuesC<Holder>::CassiniSoldnerPrjValuesC;
  double GetScale0() const { return this->values().Scale0; }
  void SetScale0(double value) { this->values().Scale0 = value; }
  double GetZoneWidth() const { return this->values().ZoneWidth; }
  void SetZoneWidth(double value) { this->values().ZoneWidth = value; }
};

template <class Holder>
class TransverseMercatorXXPrjValuesC : public PrjScaleC<TransverseMercatorPrjValuesC<Holder>> {
public:
  using PrjScaleC<TransverseMercatorPrjValuesC<Holder>>::PrjScaleC;
  double GetShiftdX() const { return this->values().ShiftdX; }
  void SetShiftdX(double value) { this->values().ShiftdX = value; }
  double GetShiftdY() const { return this->values().ShiftdY; }
  void SetShiftdY(double value) { this->values().ShiftdY = value; }
  double GetRotation() const { return this->values().Rotation; }
  void SetRotation(double value) { this->values().Rotation = value; }
};

template <class Holder>
class UtmPrjValuesC : public Holder {
public:
  using HemisphereT = std::uint32_t;

  using Holder::Holder;
  std::uint16_t GetZoneNumber() const { return this->values().ZoneNumber; }
  void SetZoneNumber(std::uint16_t value) { this->values().ZoneNumber = value; }
  HemisphereT GetHemisphere() const { return this->values().Hemisphere; }
  void SetHemisphere(HemisphereT value) { this->values().Hemisphere = value; }
};

template <class Holder>
class CustomizedPrjValuesC : public Holder {
public:
  using CustomizedPrjKindT = std::uint32_t;

  using Holder::Holder;
  CustomizedPrjKindT GetCustPrjKind() const { return this->values().CustPrjKind; }
  void SetCustPrjKind(CustomizedPrjKindT value) { this->values().CustPrjKind = value; }
};

/// Parameters for a projection to copy: one class for each set, which holds it.
class ProjectionParamC {
public:
  virtual ~ProjectionParamC();
  virtual ProjectionT GetParameters() const = 0;
};

/// All values are 0 at first.
template <class Set>
class ProjectionParamOfC : public ProjectionParamC {
public:
  ProjectionT GetParameters() const override { return set_; }
  void SetParameters(const Set& set) { set_ = set; }

protected:
  const Set& values() const { return set_; }
  Set& values() { return set_; }

private:
  Set set_{};
};

class UndefinedPrjParamC : public ProjectionParamOfC<UndefinedPrjT> {};
class TransverseMercatorPrjParamC
    : public TransverseMercatorPrjValuesC<ProjectionParamOfC<TransverseMercatorPrjT>> {};
class UtmPrjParamC : public UtmPrjValuesC<ProjectionParamOfC<UtmPrjT>> {};
class LambertPrjParamC : public LambertPrjValuesC<ProjectionParamOfC<LambertPrjT>> {};
class CustomizedPrjParamC : public CustomizedPrjValuesC<ProjectionParamOfC<CustomizedPrjT>> {
public:
  explicit CustomizedPrjParamC(CustomizedPrjKindT kind = 0) { SetCustPrjKind(kind); }
};
class ObliqueMercatorPrjParamC
    : public ObliqueMercatorPrjValuesC<ProjectionParamOfC<ObliqueMercatorPrjT>> {};
class CassiniSoldnerPrjParamC
    : public CassiniSoldnerPrjValuesC<ProjectionParamOfC<CassiniSoldnerPrjT>> {};
class MercatorPrjParamC : public MercatorPrjValuesC<ProjectionParamOfC<MercatorPrjT>> {};
class Lambert2PrjParamC : public Lambert2PrjValuesC<ProjectionParamOfC<Lambert2PrjT>> {};
class PolarStereographicPrjParamC
    : public PolarStereographicPrjValuesC<ProjectionParamOfC<PolarStereographicPrjT>> {};
class RectifiedSkewedOrthoPrjParamC
    : public RectifiedSkewedOrthoPrjValuesC<ProjectionParamOfC<RectifiedSkewedOrthoPrjT>> {
public:
  RectifiedSkewedOrthoPrjParamC() { SetRectify(true); }
};
class DoubleStereographicPrjParamC
    : public DoubleStereographicPrjValuesC<ProjectionParamOfC<DoubleStereographicPrjT>> {};
class TransverseMercatorXXPrjParamC
    : public TransverseMercatorXXPrjValuesC<ProjectionParamOfC<TransverseMercatorXXPrjT>> {};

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
