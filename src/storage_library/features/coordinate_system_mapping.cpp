// Records of coordinate systems as the converter has them. One with the key 0 stands for none.
#include <surveyjob/records.h>
#include <surveyjob/values.h>

#include <cstring>
#include <string>
#include <variant>

namespace {

/// A text of a record, which may fill its whole field.
template <std::size_t size>
std::string textOf(const char (&field)[size]) {
  // strnlen stops at the end of the field, so a text without a terminator is not read beyond it.
  return {field, strnlen(field, size)};
}

// Tries UTF-8 first. If that is refused, the name is built anew from the single bytes, so nothing
// of the failed attempt remains and a record is not rejected for its name.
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

/// Assigns a projection's set. A choice that the converter does not know keeps its default.
template <class Set, class Parameters>
void assign(Set set, Parameters* to) {
  // The functions at the end pass on their caller's pointer, and null means that nothing is
  // assigned.
  if (!to) {
    return;
  }
  // Works on the set that was passed by value, so the record keeps the choice it was stored with.
  // The replacement is what the target has at that moment: the default in a new object, or the
  // caller's own value in one that is already filled.
  const auto check = [](std::uint32_t& choice, std::uint32_t last, std::uint32_t former) {
    choice = choice <= last ? choice : former;
  };
  // Which choices a set has is decided at compile time, so one template serves sets with and
  // without them. A new kind of choice needs a check of its own here, or it passes through as
  // stored.
  if constexpr (requires { set.Hemisphere; }) {
    check(set.Hemisphere, 1, to->GetHemisphere());
  }
  if constexpr (requires { set.AngleChoice; }) {
    check(set.AngleChoice, 1, to->GetAngleChoice());
  }
  if constexpr (requires { set.CustPrjKind; }) {
    // The last known value is included: 17 is taken over, while 18 gives way to the value of the
    // target.
    check(set.CustPrjKind, 17, to->GetCustPrjKind());
  }
  // Comes after the checks, because it takes over the whole set at once, choices included.
  to->SetParameters(set);
}

// Starts from new parameters, so nothing of the projection's former set survives. The result is
// always true, which lets each case of the switch below return the call directly.
template <class Parameters, class Set>
bool setParameters(const Set& set, CVT::ProjectionC& projection) {
  Parameters parameters;
  assign(set, &parameters);
  projection.SetProjectionParameters(parameters);
  return true;
}

}  // namespace

bool FeatureDataC::MapKV7Ellipsoid2VYX(const KV7_REFELLIPS& record, CVT::EllipsoidC& ellipsoid) {
  // Tested before the first assignment, so the ellipsoid keeps its former values when there is
  // none in the record.
  if (record.key == 0) {
    return false;
  }
  ellipsoid.SetName(nameOf(record.name).wcstr());
  ellipsoid.SetSemiMajorAxis(record.semiMajorAxis);
  ellipsoid.SetFlattening(record.flattening);
  return true;
}

// False means no usable projection. With key 0 the target is untouched, but with an unknown kind
// it already has the new name beside its former parameters, so callers have to go by the result.
bool FeatureDataC::MapKV7MapProjection2VYX(const KV7_MAPPRJ& record, CVT::ProjectionC& projection) {
  if (record.key == 0) {
    return false;
  }
  projection.SetName(nameOf(record.name).wcstr());
  const KV7_MAPPRJ_PARAMS& sets = record.params;
  // The 13 kinds are the cases 0 to 12. A kind added to the converter stops the build here until
  // it has a case and the count is raised.
  static_assert(std::variant_size_v<CVT::ProjectionT> == 13, "A kind is missing here");
  // The stored kind decides which of the parameter sets is read. The case numbers are those found
  // in records, so they can't be rearranged to suit the converter.
  switch (record.ePrjType) {
    // A projection of undefined kind is a valid result, unlike a kind that is not known.
    case 0:
      projection.SetProjectionParameters(CVT::UndefinedPrjParamC());
      return true;
    case 1:
      return setParameters<CVT::TransverseMercatorPrjParamC>(sets.tmp, projection);
    case 2:
      return setParameters<CVT::UtmPrjParamC>(sets.utm, projection);
    case 3:
      return setParameters<CVT::LambertPrjParamC>(sets.lambertOne, projection);
    case 4:
      return setParameters<CVT::CustomizedPrjParamC>(sets.cust, projection);
    case 5:
      return setParameters<CVT::ObliqueMercatorPrjParamC>(sets.obliqueMercator, projection);
    case 6:
      return setParameters<CVT::CassiniSoldnerPrjParamC>(sets.cassiniSoldner, projection);
    case 7:
      return setParameters<CVT::MercatorPrjParamC>(sets.mercator, projection);
    case 8:
      return setParameters<CVT::Lambert2PrjParamC>(sets.lambertTwo, projection);
    case 9:
      return setParameters<CVT::PolarStereographicPrjParamC>(sets.polarStereographic, projection);
    case 10:
      return setParameters<CVT::RectifiedSkewedOrthoPrjParamC>(sets.rso, projection);
    case 11:
      return setParameters<CVT::DoubleStereographicPrjParamC>(sets.doubleStereographic, projection);
    case 12:
      return setParameters<CVT::TransverseMercatorXXPrjParamC>(sets.tmpXX, projection);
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
  // An unknown system kind is softened to 0, so 5 becomes 0 and the mapping goes on.
  model.SetSystemKind(record.CSysK <= 4 ? record.CSysK : 0);
  // An unknown datum kind is not replaced but fails the mapping: 2 is accepted, 3 is not. The
  // names and the system kind are assigned by then, so a refused model is partly filled.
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
  // A kind above 3 becomes 0 and the mapping still succeeds, so key 0 is the one reason for false
  // here.
  model.SetModelKind(record.modelKind <= 3 ? record.modelKind : 0);
  return true;
}

// This function and those below assign one set to parameters that the caller owns. Unlike in
// setParameters, a choice out of range leaves the value which these parameters already have, and
// null is allowed.
void FeatureDataC::mapTransverseMercatorParamFromStruct(const KV7_TMP& from,
                                                        CVT::TransverseMercatorPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapTransverseMercatorXXParamFromStruct(const KV7_TMP_XX& from,
                                                          CVT::TransverseMercatorXXPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapUtmParamFromStruct(const KV7_UTM& from, CVT::UtmPrjParamC* to) {
  assign(from, to);
}
// The two Lambert kinds are easily mixed up: this pair belongs to case 3 of the switch above, and
// the one with Lambert2PrjParamC to case 8.
void FeatureDataC::mapLambertParamFromStruct(const KV7_LAMBERT_ONE& from,
                                             CVT::LambertPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapCustomizedParamFromStruct(const KV7_CUST& from,
                                                CVT::CustomizedPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapObliqueMercatorParamFromStruct(const KV7_OBLIQUEMERCATOR& from,
                                                     CVT::ObliqueMercatorPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapCassiniSoldnerParamFromStruct(const KV7_CASSINISOLDNER& from,
                                                    CVT::CassiniSoldnerPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapMercatorParamFromStruct(const KV7_MERCATOR& from,
                                              CVT::MercatorPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapLambert2ParamFromStruct(const KV7_LAMBERT_TWO& from,
                                              CVT::Lambert2PrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapPolarStereographicParamFromStruct(const KV7_POLARSTEREOGRAPHIC& from,
                                                        CVT::PolarStereographicPrjParamC* to) {
  assign(from, to);
}
void FeatureDataC::mapRectifiedSkewedOrthoParamFromStruct(const KV7_RSO& from,
                                                          CVT::RectifiedSkewedOrthoPrjParamC* to) {
  assign(from, to);
}
// As in the functions before it, nothing is returned: a caller can't tell from the call that a
// choice was replaced.
void FeatureDataC::mapDoubleStereographicParamFromStruct(const KV7_DOUBLESTEREOGRAPHIC& from,
                                                         CVT::DoubleStereographicPrjParamC* to) {
  assign(from, to);
}
