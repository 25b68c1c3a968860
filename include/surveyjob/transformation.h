// A transformation between two coordinate systems: its name, the parameters of its kind, and the
// control points from which it was computed.
#pragma once

#include <surveyjob/converter.h>
#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

// Lets programs describe how one coordinate system is turned into another and keep that
// description in a database. A caller fills a parameter object of one kind and gives it to a
// transformation, which takes a copy; a reader asks the transformation for its kind and then uses
// the parameters through the class of that kind. Number accessors work directly on the structure
// behind values(), while the other members are only declared. Thin handle classes refer to stored
// transformations, walk, sort and filter them. The implementation classes are merely named, ahead
// of the visibility push, so the push does not cover their declarations.
class TransformationParamC;
class TrfKindFilterC;
class TrfStatusFilterC;
class UndefinedTrfParamC;
class Helmert3dTrfParamC;
class Helmert2dTrfParamC;
class Affine2dTrfParamC;
class Approx1dTrfParamC;
class Hybrid3dTrfParamC;
class AffineCol3dTrfParamC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// The parameters of a transformation: an object of the caller's own, or what a transformation
/// hands out. The class is that of their kind.
class DbTransformationParamC : public API::BaseC {
public:
  // Not inline, and the first virtual member here that is not pure, so under the Itanium C++ ABI
  // it decides where the vtable and type information are emitted: once, beside its definition.
  // Keep it, and the like destructors of the classes below, out of the header.
  ~DbTransformationParamC() override;

  /// A new copy; it goes with its handle, which the caller deletes.
  virtual DbTransformationParamC* Clone() const = 0;
  /// The kind's place in CVT::TransformationT.
  TransformationKindT GetTransformationKind() const;
  // Hides the function of the same name in API::BaseC to return the precise type. It cannot be
  // written inline: TransformationParamC is incomplete here, and a static_cast down to an
  // incomplete class does not compile.
  TransformationParamC* GetImpl() const;

protected:
  // Protected, like the other constructors, so that parameters are made as objects of a kind's
  // class.
  DbTransformationParamC() = default;
  // The constraint admits a pointer to exactly API::ImplObjectC; a pointer to a derived class or a
  // plain nullptr does not match. The new handle only looks at the object. To become its holder,
  // it needs SetImplObject.
  explicit DbTransformationParamC(std::same_as<API::ImplObjectC> auto* object)
      : API::BaseC(object) {}
  // Copies no parameters: the copy constructor of API::BaseC starts with an empty handle. A class
  // of a kind has to supply the values itself; through this base, Clone is the way to a full copy.
  DbTransformationParamC(const DbTransformationParamC&) = default;
  // Leaves this handle's implementation as it is, since the assignment of API::BaseC does nothing.
  // Being protected, it also keeps callers from assigning one kind to another through base
  // references.
  DbTransformationParamC& operator=(const DbTransformationParamC&) = default;
};

// Getters and setters that several kinds share, over the handle that holds the values.

template <class Holder>
class TrfHeightKindC : public Holder {
public:
  using Holder::Holder;
  using HeightKindT = SDI::CoordinateReferenceSystemC::HeightKindT;

  // values() needs this-> because Holder is a template parameter, and unqualified names are not
  // looked up in such a base. The alias above makes HeightKindT the one of coordinate systems (0
  // none, 1 above the ellipsoid, 2 above the sea) and not ODM::HeightKindT, which is of roads.
  HeightKindT GetHeightKind() const { return this->values().HeightKind; }
  void SetHeightKind(HeightKindT value) { this->values().HeightKind = value; }
};

// These layers add accessors and no data. Each inherits the constructors of the one beneath, so
// that those of ParametersHandleC reach the outermost class; a layer with state of its own would
// break that pattern.
template <class Holder>
class TrfFlagsC : public Holder {
public:
  using Holder::Holder;
  // The cast keeps the low 16 bits, should the field hold more: 0x12345 would come out as 0x2345.
  // SetFlags takes 16 bits from the start.
  std::uint16_t GetFlags() const { return static_cast<std::uint16_t>(this->values().Flags); }
  void SetFlags(std::uint16_t value) { this->values().Flags = value; }
};

// Covers X0 and Y0 only, which is all that Affine2d and Approx1d have; AffineCol3d adds its Z0
// itself.
template <class Holder>
class TrfOriginC : public Holder {
public:
  using Holder::Holder;
  double GetX0() const { return this->values().X0; }
  void SetX0(double value) { this->values().X0 = value; }
  double GetY0() const { return this->values().Y0; }
  void SetY0(double value) { this->values().Y0 = value; }
};

// What the plane and the spatial Helmert kinds have in common. The third ordinate and the
// rotations are left to their classes, because one has a single angle and the other three.
template <class Holder>
class TrfHelmertC : public Holder {
public:
  using Holder::Holder;
  double GetRotationOriginalX() const { return this->values().RotationOriginalX; }
  void SetRotationOriginalX(double value) { this->values().RotationOriginalX = value; }
  double GetRotationOriginalY() const { return this->values().RotationOriginalY; }
  void SetRotationOriginalY(double value) { this->values().RotationOriginalY = value; }
  double GetShiftdX() const { return this->values().ShiftdX; }
  void SetShiftdX(double value) { this->values().ShiftdX = value; }
  double GetShiftdY() const { return this->values().ShiftdY; }
  void SetShiftdY(double value) { this->values().ShiftdY = value; }
  double GetScale() const { return this->values().Scale; }
  void SetScale(double value) { this->values().Scale = value; }
  TransformationModelKindT GetModelKind() const { return this->values().ModelKind; }
  void SetModelKind(TransformationModelKindT value) { this->values().ModelKind = value; }
};

// The kinds. Their values have no limits and no units here; all are 0 at first but the height kind,
// which is 1 for Helmert3d and 2 for the others.

struct UndefinedTrfParamKind {
  using Base = DbTransformationParamC;
  using Class = UndefinedTrfParamC;
  using Values = CVT::UndefinedTrfT;
};
// Has no accessors, for there are no numbers to read or set. A transformation constructed with
// null parameters is of this kind.
class DbUndefinedTrfParamC : public ParametersHandleC<UndefinedTrfParamKind> {
public:
  using ParametersHandleC::ParametersHandleC;
  ~DbUndefinedTrfParamC() override;
};

// Ties a kind together for ParametersHandleC: the public base of its handle, the implementation
// class, and the structure that holds its numbers. A new kind needs such a structure and a handle
// class.
struct Helmert3dTrfParamKind {
  using Base = DbTransformationParamC;
  using Class = Helmert3dTrfParamC;
  using Values = CVT::Helmert3dTrfT;
};
// Stacked from the inside out: the handle, then the Helmert numbers, the flags and the height
// kind. With the members below that makes three shifts, three rotations and one scale, the seven
// parameters of a spatial Helmert transformation, besides the point of rotation.
class DbHelmert3dTrfParamC
    : public TrfHeightKindC<TrfFlagsC<TrfHelmertC<ParametersHandleC<Helmert3dTrfParamKind>>>> {
public:
  using TrfHeightKindC::TrfHeightKindC;
  ~DbHelmert3dTrfParamC() override;

  double GetRotationOriginalZ() const { return values().RotationOriginalZ; }
  void SetRotationOriginalZ(double value) { values().RotationOriginalZ = value; }
  double GetShiftdZ() const { return values().ShiftdZ; }
  void SetShiftdZ(double value) { values().ShiftdZ = value; }
  double GetRotationX() const { return values().RotationX; }
  void SetRotationX(double value) { values().RotationX = value; }
  double GetRotationY() const { return values().RotationY; }
  void SetRotationY(double value) { values().RotationY = value; }
  double GetRotationZ() const { return values().RotationZ; }
  void SetRotationZ(double value) { values().RotationZ = value; }
};

struct Helmert2dTrfParamKind {
  using Base = DbTransformationParamC;
  using Class = Helmert2dTrfParamC;
  using Values = CVT::Helmert2dTrfT;
};
// Two shifts, one rotation and one scale, the four parameters of a plane Helmert transformation.
// It leaves out the height kind that the spatial one has.
class DbHelmert2dTrfParamC
    : public TrfFlagsC<TrfHelmertC<ParametersHandleC<Helmert2dTrfParamKind>>> {
public:
  using TrfFlagsC::TrfFlagsC;
  ~DbHelmert2dTrfParamC() override;

  double GetRotation() const { return values().Rotation; }
  void SetRotation(double value) { values().Rotation = value; }
};

struct Affine2dTrfParamKind {
  using Base = DbTransformationParamC;
  using Class = Affine2dTrfParamC;
  using Values = CVT::Affine2dTrfT;
};
// Two groups of three coefficients besides the origin, without flags, height kind or model kind.
class DbAffine2dTrfParamC : public TrfOriginC<ParametersHandleC<Affine2dTrfParamKind>> {
public:
  using TrfOriginC::TrfOriginC;
  ~DbAffine2dTrfParamC() override;

  double GetA0() const { return values().A0; }
  void SetA0(double value) { values().A0 = value; }
  double GetA1() const { return values().A1; }
  void SetA1(double value) { values().A1 = value; }
  double GetA2() const { return values().A2; }
  void SetA2(double value) { values().A2 = value; }
#pragma push_macro("B0")  // termios.h defines it
#undef B0
  // Only the member name after the dot is at risk: with the macro in force, it would turn into a
  // number and fail to compile. GetB0 is a token of its own and is left alone. The pop gives the
  // includer its macro back.
  double GetB0() const { return values().B0; }
  void SetB0(double value) { values().B0 = value; }
#pragma pop_macro("B0")
  double GetB1() const { return values().B1; }
  void SetB1(double value) { values().B1 = value; }
  double GetB2() const { return values().B2; }
  void SetB2(double value) { values().B2 = value; }
};

struct Approx1dTrfParamKind {
  using Base = DbTransformationParamC;
  using Class = Approx1dTrfParamC;
  using Values = CVT::Approx1dTrfT;
};
// Combines an origin in the plane and three coefficients with flags and a height kind.
class DbApprox1dTrfParamC
    : public TrfHeightKindC<TrfFlagsC<TrfOriginC<ParametersHandleC<Approx1dTrfParamKind>>>> {
public:
  using TrfHeightKindC::TrfHeightKindC;
  ~DbApprox1dTrfParamC() override;

  double GetParA() const { return values().ParA; }
  void SetParA(double value) { values().ParA = value; }
  double GetParB() const { return values().ParB; }
  void SetParB(double value) { values().ParB = value; }
  double GetParC() const { return values().ParC; }
  void SetParC(double value) { values().ParC = value; }
};

struct Hybrid3dTrfParamKind {
  using Base = DbTransformationParamC;
  using Class = Hybrid3dTrfParamC;
  using Values = CVT::Hybrid3dTrfT;
};
/// One transformation for the location, another one for the height. Both must be in the database of
/// the transformation that gets these parameters.
class DbHybrid3dTrfParamC : public TrfHeightKindC<ParametersHandleC<Hybrid3dTrfParamKind>> {
public:
  using TrfHeightKindC::TrfHeightKindC;
  ~DbHybrid3dTrfParamC() override;

  // These four are defined elsewhere because DbTransformationRefC is still incomplete here. A
  // reference may be set before the parameters belong to any transformation; the rule about one
  // database is enforced in SetTransformationParameters.
  DbTransformationRefC GetLocationTransformation() const;
  void SetLocationTransformation(const DbTransformationRefC& transformation);
  DbTransformationRefC GetHeightTransformation() const;
  void SetHeightTransformation(const DbTransformationRefC& transformation);
};

struct AffineCol3dTrfParamKind {
  using Base = DbTransformationParamC;
  using Class = AffineCol3dTrfParamC;
  using Values = CVT::AffineCol3dTrfT;
};
// Has the largest set of numbers of all kinds, but no flags and no model kind.
class DbAffineCol3dTrfParamC
    : public TrfHeightKindC<TrfOriginC<ParametersHandleC<AffineCol3dTrfParamKind>>> {
public:
  using TrfHeightKindC::TrfHeightKindC;
  ~DbAffineCol3dTrfParamC() override;

  double GetZ0() const { return values().Z0; }
  void SetZ0(double value) { values().Z0 = value; }
  double GetA11() const { return values().A11; }
  void SetA11(double value) { values().A11 = value; }
  double GetA12() const { return values().A12; }
  void SetA12(double value) { values().A12 = value; }
  double GetA21() const { return values().A21; }
  void SetA21(double value) { values().A21 = value; }
  double GetA22() const { return values().A22; }
  void SetA22(double value) { values().A22 = value; }
  double GetA31() const { return values().A31; }
  void SetA31(double value) { values().A31 = value; }
  double GetA32() const { return values().A32; }
  void SetA32(double value) { values().A32 = value; }
  double GetPhi0() const { return values().Phi0; }
  void SetPhi0(double value) { values().Phi0 = value; }
  double GetLambda0() const { return values().Lambda0; }
  void SetLambda0(double value) { values().Lambda0 = value; }
  double GetSigXY() const { return values().SigXY; }
  void SetSigXY(double value) { values().SigXY = value; }
  double GetSigH() const { return values().SigH; }
  void SetSigH(double value) { values().SigH = value; }
  double GetCharDist() const { return values().CharDist; }
  void SetCharDist(double value) { values().CharDist = value; }
  // Nothing ties the two counts together: the second may be set higher than the first.
  std::uint32_t GetNumberObservations() const { return values().NumberObservations; }
  void SetNumberObservations(std::uint32_t value) { values().NumberObservations = value; }
  std::uint32_t GetNumberPosObservations() const { return values().NumberPosObservations; }
  void SetNumberPosObservations(std::uint32_t value) { values().NumberPosObservations = value; }
};

// ReferenceSystemTypes is an empty base that only lends its names, so that
// DbTransformationC::SC_NAME can be written.
class DbTransformationC : public ObjectHandleC<TransformationFamily>, public ReferenceSystemTypes {
public:
  DbTransformationC() = default;
  /// Null parameters are undefined ones.
  DbTransformationC(const wchar_t* name, double modificationTime, std::uint8_t status,
                    const DbTransformationParamC* parameters);
  using ObjectHandleC::ObjectHandleC;
  ~DbTransformationC() override;
  static DbTransformationC* CreateTransformation(DbDatabaseC* database);
  static DbTransformationC* CreateTransformation(DbDatabaseC* database,
                                                 const DbTransformationC* prototype);

  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);  // 32 characters
  double GetModificationTime() const;
  // After a new name, status or parameters, a caller who wants the time to show it has to set it
  // here.
  void SetModificationTime(double time);  // nothing else changes it
  std::uint8_t GetStatus() const;
  // Takes two masks instead of a new value. Keep them disjoint, as a bit in both would be asked to
  // be set and cleared at once.
  void ModifyStatus(std::uint8_t set, std::uint8_t clear);
  // There is no setter for the kind: it changes by setting parameters of another kind.
  TransformationKindT GetTransformationKind() const;
  /// The transformation's own, to be read by their kind's class. They go when others are set, by an
  /// assignment to the transformation, too.
  const DbTransformationParamC* GetTransformationParameters() const;
  /// Takes a copy; null is ignored. ERR_Foreign_Reference for hybrid ones with a part in another
  /// database.
  void SetTransformationParameters(const DbTransformationParamC* parameters);
  /// The pairs that name this transformation. A copy has none.
  const DbControlPointPairSetC* GetControlPointPairSet() const;
};

// The operators of the base are named because the assignment that the compiler declares for this
// class would otherwise hide them.
class DbTransformationRefC : public ReferenceHandleC<TransformationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbTransformationRefC() override;
};

class DbTransformationIteratorC : public IteratorHandleC<TransformationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbTransformationIteratorC() override;
};

class DbTransformationSortCriterionC : public SortCriterionHandleC<TransformationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbTransformationSortCriterionC() override;
};

class DbTransformationExtentC : public ExtentHandleC<TransformationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbTransformationExtentC() override;
};

// The common base of the two filters below, which name it as Base in their kind structures.
class DbTransformationFilterC : public FilterHandleC<TransformationFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbTransformationFilterC() override;
};

class DbTransformationFilterListC : public FilterListHandleC<TransformationFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbTransformationFilterListC() override;
};

// Lacks the Values of the parameter kinds, as the accessors of a filter are not written over
// values().
struct TrfStatusFilterKind {
  using Base = DbTransformationFilterC;
  using Class = TrfStatusFilterC;
};

/// Transformations that have all bits of the positive mask and none of the negative one.
class DbTrfStatusFilterC : public KindHandleC<TrfStatusFilterKind> {
public:
  // Without arguments both masks are 0 and each status passes. With 0x03 and 0x04, status 0x03 and
  // 0x0B pass, but 0x01 lacks a bit and 0x07 has a forbidden one. A bit in both masks admits
  // nothing.
  explicit DbTrfStatusFilterC(std::uint8_t positiveMask = 0, std::uint8_t negativeMask = 0);
  using KindHandleC::KindHandleC;
  ~DbTrfStatusFilterC() override;

  std::uint8_t GetPositiveMask() const;
  void SetPositiveMask(std::uint8_t mask);
  std::uint8_t GetNegativeMask() const;
  void SetNegativeMask(std::uint8_t mask);
};

struct TrfKindFilterKind {
  using Base = DbTransformationFilterC;
  using Class = TrfKindFilterC;
};

/// Transformations of certain kinds, or of all others. Without kinds it admits nothing, or
/// everything.
class DbTrfKindFilterC : public KindHandleC<TrfKindFilterKind> {
public:
  DbTrfKindFilterC();
  DbTrfKindFilterC(TransformationKindT kind, bool exclusion);
  using KindHandleC::KindHandleC;
  ~DbTrfKindFilterC() override;

  // With kinds 1 and 3 in the list, a filter without exclusion admits just these two; with
  // exclusion, it admits 0, 2 and 4 but not 1 or 3.
  void AppendTransformationKind(TransformationKindT kind);
  int GetCount() const;
  TransformationKindT GetTransformationKindAt(
      int index) const;  // ERR_Out_Of_Range outside the list
  // Turns the result to an extreme until a kind is appended again: nothing passes, or everything
  // in exclusion mode.
  void ClearTrfKinds();
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

}  // namespace ODM

#pragma GCC visibility pop
