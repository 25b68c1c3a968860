// A map projection: its name and the parameters of its kind.
#pragma once

#include <surveyjob/converter.h>
#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class PrjStatusFilterC;
class ProjectionParamC;
class UndefinedPrjParamC;
class TransverseMercatorPrjParamC;
class UtmPrjParamC;
class LambertPrjParamC;
class CustomizedPrjParamC;
class ObliqueMercatorPrjParamC;
class CassiniSoldnerPrjParamC;
class MercatorPrjParamC;
class Lambert2PrjParamC;
class PolarStereographicPrjParamC;
class RectifiedSkewedOrthoPrjParamC;
class DoubleStereographicPrjParamC;
class TransverseMercatorXXPrjParamC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// The parameters of a projection: an object of the caller's own, or what a projection hands out.
/// The class is that of their kind.
class DbProjectionParamC : public API::BaseC {
public:
  ~DbProjectionParamC() override;

  /// A new copy; it goes with its handle, which the caller deletes.
  virtual DbProjectionParamC* Clone() const = 0;
  /// The kind's place in CVT::ProjectionT.
  ProjectionKindT GetProjectionKind() const;
  ProjectionParamC* GetImpl() const;

protected:
  DbProjectionParamC() = default;
  explicit DbProjectionParamC(std::same_as<API::ImplObjectC> auto* object) : API::BaseC(object) {}
  DbProjectionParamC(const DbProjectionParamC&) = default;
  DbProjectionParamC& operator=(const DbProjectionParamC&) = default;
};

// The kinds. Their values have no limits and no units here; all are 0 at first, but Rectify is
// true.

struct UndefinedPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = UndefinedPrjParamC;
  using Values = CVT::UndefinedPrjT;
};
class DbUndefinedPrjParamC : public ParametersHandleC<UndefinedPrjParamKind> {
public:
  using ParametersHandleC::ParametersHandleC;
  ~DbUndefinedPrjParamC() override;
};

struct TransverseMercatorPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = TransverseMercatorPrjParamC;
  using Values = CVT::TransverseMercatorPrjT;
};
class DbTransverseMercatorPrjParamC
    : public CVT::TransverseMercatorPrjValuesC<ParametersHandleC<TransverseMercatorPrjParamKind>> {
public:
  using TransverseMercatorPrjValuesC::TransverseMercatorPrjValuesC;
  ~DbTransverseMercatorPrjParamC() override;
};

struct UtmPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = UtmPrjParamC;
  using Values = CVT::UtmPrjT;
};
class DbUtmPrjParamC : public CVT::UtmPrjValuesC<ParametersHandleC<UtmPrjParamKind>> {
public:
  using UtmPrjValuesC::UtmPrjValuesC;
  ~DbUtmPrjParamC() override;
};

struct LambertPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = LambertPrjParamC;
  using Values = CVT::LambertPrjT;
};
class DbLambertPrjParamC : public CVT::LambertPrjValuesC<ParametersHandleC<LambertPrjParamKind>> {
public:
  using LambertPrjValuesC::LambertPrjValuesC;
  ~DbLambertPrjParamC() override;
};

struct CustomizedPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = CustomizedPrjParamC;
  using Values = CVT::CustomizedPrjT;
};
class DbCustomizedPrjParamC
    : public CVT::CustomizedPrjValuesC<ParametersHandleC<CustomizedPrjParamKind>> {
public:
  explicit DbCustomizedPrjParamC(CustomizedPrjKindT kind = 0);
  using CustomizedPrjValuesC::CustomizedPrjValuesC;
  ~DbCustomizedPrjParamC() override;
};

struct ObliqueMercatorPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = ObliqueMercatorPrjParamC;
  using Values = CVT::ObliqueMercatorPrjT;
};
class DbObliqueMercatorPrjParamC
    : public CVT::ObliqueMercatorPrjValuesC<ParametersHandleC<ObliqueMercatorPrjParamKind>> {
public:
  using ObliqueMercatorPrjValuesC::ObliqueMercatorPrjValuesC;
  ~DbObliqueMercatorPrjParamC() override;
};

struct CassiniSoldnerPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = CassiniSoldnerPrjParamC;
  using Values = CVT::CassiniSoldnerPrjT;
};
class DbCassiniSoldnerPrjParamC
    : public CVT::CassiniSoldnerPrjValuesC<ParametersHandleC<CassiniSoldnerPrjParamKind>> {
public:
  using CassiniSoldnerPrjValuesC::CassiniSoldnerPrjValuesC;
  ~DbCassiniSoldnerPrjParamC() override;
};

struct MercatorPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = MercatorPrjParamC;
  using Values = CVT::MercatorPrjT;
};
class DbMercatorPrjParamC
    : public CVT::MercatorPrjValuesC<ParametersHandleC<MercatorPrjParamKind>> {
public:
  using MercatorPrjValuesC::MercatorPrjValuesC;
  ~DbMercatorPrjParamC() override;
};

struct Lambert2PrjParamKind {
  using Base = DbProjectionParamC;
  using Class = Lambert2PrjParamC;
  using Values = CVT::Lambert2PrjT;
};
class DbLambert2PrjParamC
    : public CVT::Lambert2PrjValuesC<ParametersHandleC<Lambert2PrjParamKind>> {
public:
  using Lambert2PrjValuesC::Lambert2PrjValuesC;
  ~DbLambert2PrjParamC() override;
};

struct PolarStereographicPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = PolarStereographicPrjParamC;
  using Values = CVT::PolarStereographicPrjT;
};
class DbPolarStereographicPrjParamC
    : public CVT::PolarStereographicPrjValuesC<ParametersHandleC<PolarStereographicPrjParamKind>> {
public:
  using PrjScaleC::PrjScaleC;
  ~DbPolarStereographicPrjParamC() override;
};

struct RectifiedSkewedOrthoPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = RectifiedSkewedOrthoPrjParamC;
  using Values = CVT::RectifiedSkewedOrthoPrjT;
};
class DbRectifiedSkewedOrthoPrjParamC : public CVT::RectifiedSkewedOrthoPrjValuesC<
                                            ParametersHandleC<RectifiedSkewedOrthoPrjParamKind>> {
public:
  using RectifiedSkewedOrthoPrjValuesC::RectifiedSkewedOrthoPrjValuesC;
  ~DbRectifiedSkewedOrthoPrjParamC() override;
};

struct DoubleStereographicPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = DoubleStereographicPrjParamC;
  using Values = CVT::DoubleStereographicPrjT;
};
class DbDoubleStereographicPrjParamC : public CVT::DoubleStereographicPrjValuesC<
                                           ParametersHandleC<DoubleStereographicPrjParamKind>> {
public:
  using PrjScaleC::PrjScaleC;
  ~DbDoubleStereographicPrjParamC() override;
};

struct TransverseMercatorXXPrjParamKind {
  using Base = DbProjectionParamC;
  using Class = TransverseMercatorXXPrjParamC;
  using Values = CVT::TransverseMercatorXXPrjT;
};
class DbTransverseMercatorXXPrjParamC : public CVT::TransverseMercatorXXPrjValuesC<
                                            ParametersHandleC<TransverseMercatorXXPrjParamKind>> {
public:
  using TransverseMercatorXXPrjValuesC::TransverseMercatorXXPrjValuesC;
  ~DbTransverseMercatorXXPrjParamC() override;
};

class DbProjectionC : public ObjectHandleC<ProjectionFamily>, public ReferenceSystemTypes {
public:
  DbProjectionC() = default;
  /// Null parameters are undefined ones.
  DbProjectionC(const wchar_t* name, double modificationTime, std::uint8_t status,
                const DbProjectionParamC* parameters);
  using ObjectHandleC::ObjectHandleC;
  ~DbProjectionC() override;
  static DbProjectionC* CreateProjection(DbDatabaseC* database);
  static DbProjectionC* CreateProjection(DbDatabaseC* database, const DbProjectionC* prototype);

  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);  // 32 characters
  double GetModificationTime() const;
  void SetModificationTime(double time);  // nothing else changes it
  std::uint8_t GetStatus() const;
  void ModifyStatus(std::uint8_t set, std::uint8_t clear);
  ProjectionKindT GetProjectionKind() const;
  /// The projection's own, to be read by their kind's class. They go when others are set, by an
  /// assignment to the projection, too.
  const DbProjectionParamC* GetProjectionParameters() const;
  void SetProjectionParameters(const DbProjectionParamC* parameters);  // a copy; null is ignored
};

class DbProjectionRefC : public ReferenceHandleC<ProjectionFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbProjectionRefC() override;
};

class DbProjectionIteratorC : public IteratorHandleC<ProjectionFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbProjectionIteratorC() override;
};

class DbProjectionSortCriterionC : public SortCriterionHandleC<ProjectionFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbProjectionSortCriterionC() override;
};

class DbProjectionExtentC : public ExtentHandleC<ProjectionFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbProjectionExtentC() override;
};

class DbProjectionFilterC : public FilterHandleC<ProjectionFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbProjectionFilterC() override;
};

class DbProjectionFilterListC : public FilterListHandleC<ProjectionFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbProjectionFilterListC() override;
};

struct PrjStatusFilterKind {
  using Base = DbProjectionFilterC;
  using Class = PrjStatusFilterC;
};

/// Projections that have all bits of the positive mask and none of the negative one.
class DbPrjStatusFilterC : public KindHandleC<PrjStatusFilterKind> {
public:
  explicit DbPrjStatusFilterC(std::uint8_t positiveMask = 0, std::uint8_t negativeMask = 0);
  using KindHandleC::KindHandleC;
  ~DbPrjStatusFilterC() override;

  std::uint8_t GetPositiveMask() const;
  void SetPositiveMask(std::uint8_t mask);
  std::uint8_t GetNegativeMask() const;
  void SetNegativeMask(std::uint8_t mask);
};

}  // namespace ODM

#pragma GCC visibility pop
