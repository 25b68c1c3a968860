#include "storage_library/features/spatial_references.h"

#include <surveyjob/values.h>

#include <cstring>
#include <new>
#include <string>

#include "storage_library/features/feature_geometry.h"

namespace {

using surveyjob::storage::JobCoordinateSystems;
using surveyjob::storage::made;
using Reference = GMP::RefCountPtrC<GMP::SpatialReferenceC>;

constexpr std::uint32_t geographic = 2;
constexpr std::uint32_t grid = 3;

/// A text of a record, which may fill its whole field.
template <std::size_t size>
std::string textOf(const char (&field)[size]) {
  return {field, strnlen(field, size)};
}

template <std::size_t size>
ODM::WStringC<255> nameOf(const char (&field)[size]) {
  const std::string text = textOf(field);
  ODM::WStringC<255> name;
  auto length = static_cast<std::uint32_t>(text.size());
  if (name.assignFromUtf8(text.c_str(), length) != 0) {
    name = ODM::WStringC<255>(text.c_str());  // written by a program that did not know UTF-8
  }
  return name;
}

template <class Parameters, auto map, class Block>
bool setParameters(const Block& block, CVT::ProjectionC& projection) {
  Parameters parameters;
  map(block, &parameters);
  projection.SetProjectionParameters(parameters);
  return true;
}

template <class Block, class Parameters>
void setOrigin(const Block& from, Parameters& to) {
  to.SetFalseE(from.FalseE);
  to.SetFalseN(from.FalseN);
  to.SetPhi0(from.Phi0);
  to.SetLambda0(from.Lambda0);
}

void check(GMP::ResultT result) {
  if (result < 0) {  // only for want of memory
    throw std::bad_alloc();
  }
}

Reference makeGrid(const JobCoordinateSystems& systems) {
  CVT::EllipsoidC ellipsoid;
  CVT::ProjectionC projection;
  if (!FeatureDataC::MapKV7Ellipsoid2VYX(systems.ellipsoid, ellipsoid) ||
      !FeatureDataC::MapKV7MapProjection2VYX(systems.projection, projection)) {
    return made(new GMP::UnknownCoordinateSystemC(grid));
  }
  const GMP::RefCountPtrC<GMP::ProjectedCoordinateSystemC> reference =
      made(new GMP::ProjectedCoordinateSystemC);
  check(reference->SetReferenceEllipsoid(ellipsoid));
  check(reference->SetProjection(projection));
  CVT::GeoidModelC geoidModel;
  if (FeatureDataC::MapKV7GeoidModel2VYX(systems.geoidModel, geoidModel)) {
    check(reference->SetGeoidModel(geoidModel));
  }
  CVT::LOCGModelC localGridModel;
  if (FeatureDataC::MapKV7LOCG2VYX(systems.localGridModel, localGridModel)) {
    check(reference->SetLOCGModel(localGridModel));
  }
  return reference;
}

}  // namespace

namespace surveyjob::storage {

Reference makeReference(const JobCoordinateSystems& systems,
                        const ODM::CoordinateReferenceSystemC& is) {
  Reference reference;
  CVT::EllipsoidC ellipsoid;
  if (is.systemKind == grid) {
    reference = makeGrid(systems);
  } else if (is.systemKind == geographic && is.datumKind == 0) {
    reference = made(new GMP::GeographicCoordinateSystemC);
  } else if (FeatureDataC::MapKV7Ellipsoid2VYX(systems.ellipsoid, ellipsoid)) {
    reference = made(new GMP::GeographicCoordinateSystemC);
    check(reference->SetReferenceEllipsoid(ellipsoid));
  } else {
    reference = made(new GMP::UnknownCoordinateSystemC(is.systemKind));
  }
  check(reference->SetCoordinateReferenceSystem(is));
  return reference;
}

}  // namespace surveyjob::storage

// ---- Records as the converter has them. One with the key 0 stands for none.

bool FeatureDataC::MapKV7Ellipsoid2VYX(const KV7_REFELLIPS& record, CVT::EllipsoidC& ellipsoid) {
  if (record.key == 0) {
    return false;
  }
  ellipsoid.SetName(nameOf(record.name).wcstr());
  ellipsoid.SetSemiMajorAxis(record.semiMajorAxis);
  ellipsoid.SetFlattening(record.flattening);
  return true;
}

bool FeatureDataC::MapKV7MapProjection2VYX(const KV7_MAPPRJ& record, CVT::ProjectionC& projection) {
  if (record.key == 0) {
    return false;
  }
  projection.SetName(nameOf(record.name).wcstr());
  const KV7_MAPPRJ_PARAMS& params = record.params;
  switch (record.ePrjType) {
    case 0:
      projection.SetProjectionParameters(CVT::UndefinedPrjParamC());
      return true;
    case 1:
      return setParameters<CVT::TransverseMercatorPrjParamC, mapTransverseMercatorParamFromStruct>(
          params.tmp, projection);
    case 2:
      return setParameters<CVT::UtmPrjParamC, mapUtmParamFromStruct>(params.utm, projection);
    case 3:
      return setParameters<CVT::LambertPrjParamC, mapLambertParamFromStruct>(params.lambertOne,
                                                                             projection);
    case 4:
      return setParameters<CVT::CustomizedPrjParamC, mapCustomizedParamFromStruct>(params.cust,
                                                                                   projection);
    case 5:
      return setParameters<CVT::ObliqueMercatorPrjParamC, mapObliqueMercatorParamFromStruct>(
          params.obliqueMercator, projection);
    case 6:
      return setParameters<CVT::CassiniSoldnerPrjParamC, mapCassiniSoldnerParamFromStruct>(
          params.cassiniSoldner, projection);
    case 7:
      return setParameters<CVT::MercatorPrjParamC, mapMercatorParamFromStruct>(params.mercator,
                                                                               projection);
    case 8:
      return setParameters<CVT::Lambert2PrjParamC, mapLambert2ParamFromStruct>(params.lambertTwo,
                                                                               projection);
    case 9:
      return setParameters<CVT::PolarStereographicPrjParamC, mapPolarStereographicParamFromStruct>(
          params.polarStereographic, projection);
    case 10:
      return setParameters<CVT::RectifiedSkewedOrthoPrjParamC,
                           mapRectifiedSkewedOrthoParamFromStruct>(params.rso, projection);
    case 11:
      return setParameters<CVT::DoubleStereographicPrjParamC,
                           mapDoubleStereographicParamFromStruct>(params.doubleStereographic,
                                                                  projection);
    case 12:
      return setParameters<CVT::TransverseMercatorXXPrjParamC,
                           mapTransverseMercatorXXParamFromStruct>(params.tmpXX, projection);
    default:
      return false;
  }
}

bool FeatureDataC::MapKV7GeoidModel2VYX(const KV7_GEOIDMODEL& record, CVT::GeoidModelC& model) {
  if (record.key == 0) {
    return false;
  }
  model.SetName(nameOf(record.name).wcstr());
  model.SetFileName(textOf(record.fileName).c_str());
  model.SetSystemKind(record.CSysK <= 4 ? record.CSysK : 0);
  if (record.DatmK > 2) {
    return false;
  }
  model.SetDatumKind(record.DatmK);
  return true;
}

bool FeatureDataC::MapKV7LOCG2VYX(const KV7_LOCG& record, CVT::LOCGModelC& model) {
  if (record.key == 0) {
    return false;
  }
  model.SetName(nameOf(record.name).wcstr());
  model.SetFileName(textOf(record.fileName).c_str());
  model.SetOriginalFileName(textOf(record.originalFileName).c_str());
  model.SetModelKind(record.modelKind <= 3 ? record.modelKind : 0);
  return true;
}

// ---- Parameters of projections. A choice that the converter does not know keeps its default.

void FeatureDataC::mapTransverseMercatorParamFromStruct(const KV7_TMP& from,
                                                        CVT::TransverseMercatorPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetScale0(from.Scale0);
    to->SetZoneWidth(from.ZoneWidth);
  }
}

void FeatureDataC::mapTransverseMercatorXXParamFromStruct(const KV7_TMP_XX& from,
                                                          CVT::TransverseMercatorXXPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetScale0(from.Scale0);
    to->SetZoneWidth(from.ZoneWidth);
    to->SetRotation(from.Rotation);
    to->SetShiftdX(from.ShiftdX);
    to->SetShiftdY(from.ShiftdY);
    to->SetScale(from.Scale);
  }
}

void FeatureDataC::mapUtmParamFromStruct(const KV7_UTM& from, CVT::UtmPrjParamC* to) {
  if (to) {
    to->SetZoneNumber(from.ZoneNumber);
    if (from.Hemisphere <= 1) {
      to->SetHemisphere(from.Hemisphere);
    }
  }
}

void FeatureDataC::mapLambertParamFromStruct(const KV7_LAMBERT_ONE& from,
                                             CVT::LambertPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetPhi(from.Phi);
    to->SetScale(from.Scale);
  }
}

void FeatureDataC::mapCustomizedParamFromStruct(const KV7_CUST& from,
                                                CVT::CustomizedPrjParamC* to) {
  constexpr std::uint32_t lastKind = 17;
  if (to && from.CustPrjKind <= lastKind) {
    to->SetCustPrjKind(from.CustPrjKind);
  }
}

void FeatureDataC::mapObliqueMercatorParamFromStruct(const KV7_OBLIQUEMERCATOR& from,
                                                     CVT::ObliqueMercatorPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetScale(from.Scale);
    to->SetAngle(from.Angle);
    if (from.AngleChoice <= 1) {
      to->SetAngleChoice(from.AngleChoice);
    }
  }
}

void FeatureDataC::mapCassiniSoldnerParamFromStruct(const KV7_CASSINISOLDNER& from,
                                                    CVT::CassiniSoldnerPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
  }
}

void FeatureDataC::mapMercatorParamFromStruct(const KV7_MERCATOR& from,
                                              CVT::MercatorPrjParamC* to) {
  if (to) {
    to->SetFalseE(from.FalseE);
    to->SetFalseN(from.FalseN);
    to->SetLambda0(from.Lambda0);
  }
}

void FeatureDataC::mapLambert2ParamFromStruct(const KV7_LAMBERT_TWO& from,
                                              CVT::Lambert2PrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetPhi1(from.Phi1);
    to->SetPhi2(from.Phi2);
  }
}

void FeatureDataC::mapPolarStereographicParamFromStruct(const KV7_POLARSTEREOGRAPHIC& from,
                                                        CVT::PolarStereographicPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetScale(from.Scale);
  }
}

void FeatureDataC::mapRectifiedSkewedOrthoParamFromStruct(const KV7_RSO& from,
                                                          CVT::RectifiedSkewedOrthoPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetAngle(from.Angle);
    to->SetScale(from.Scale);
    if (from.AngleChoice <= 1) {
      to->SetAngleChoice(from.AngleChoice);
    }
    to->SetRectify(from.Rectify);
  }
}

void FeatureDataC::mapDoubleStereographicParamFromStruct(const KV7_DOUBLESTEREOGRAPHIC& from,
                                                         CVT::DoubleStereographicPrjParamC* to) {
  if (to) {
    setOrigin(from, *to);
    to->SetScale(from.Scale);
  }
}
