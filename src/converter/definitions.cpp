// Turns projections and ellipsoids into the definitions that PROJ reads. Every parameter is
// written out, so that none of PROJ's defaults counts.
#include <charconv>
#include <cmath>
#include <numbers>

#include "converter/operation.h"

namespace surveyjob::converter {

namespace {

// Accurate also far from the central meridian. PROJ's default stands in a file of the machine.
constexpr char accurate[] = "algo=poder_engsager";

class Definition {
public:
  explicit Definition(const char* operation) : text_(std::string("+proj=") + operation) {}

  Definition& flag(const char* name) {
    text_ += std::string(" +") + name;
    return *this;
  }

  // The same in every locale.
  Definition& number(const char* name, double value, const char* unit = "") {
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed);
    if (!std::isfinite(value) || end.ec != std::errc()) {
      throw CVT::ConversionErrorC(std::string("A parameter is not a number: ") + name);
    }
    flag(name);
    text_ += '=';
    text_.append(digits, end.ptr);
    text_ += unit;
    return *this;
  }

  Definition& angle(const char* name, double radians) { return number(name, radians, "r"); }

  Definition& ellipsoid(const CVT::EllipsoidC& ellipsoid) {
    const double axis = ellipsoid.GetSemiMajorAxis();
    const double flattening = ellipsoid.GetFlattening();
    if (!(axis > 0) || !(flattening >= 0 && flattening < 1)) {
      throw CVT::ConversionErrorC("The reference ellipsoid is not defined");
    }
    return flattening == 0 ? number("R", axis) : number("a", axis).number("f", flattening);
  }

  template <class Set>
  Definition& origin(const Set& set) {
    return number("x_0", set.FalseE).number("y_0", set.FalseN).angle("lon_0", set.Lambda0);
  }

  const std::string& text() const { return text_; }

private:
  std::string text_;
};

template <class Set>
Definition oblique(const Set& set, bool isRectified = true) {
  if (set.AngleChoice > 1) {
    throw CVT::ConversionErrorC("The angle of the oblique projection is not defined");
  }
  // Where the line through the centre runs due east, as in Switzerland and Hungary, PROJ's general
  // formulas are decimetres off, and due west worse. The Swiss ones give the same map.
  if (isRectified && set.AngleChoice == 0 && std::abs(std::cos(set.Angle)) < 1e-7) {
    return Definition("somerc").origin(set).angle("lat_0", set.Phi0).number("k_0", set.Scale);
  }
  Definition definition("omerc");  // which has a name of its own for the centre's meridian
  definition.number("x_0", set.FalseE).number("y_0", set.FalseN).angle("lonc", set.Lambda0);
  definition.angle("lat_0", set.Phi0).number("k_0", set.Scale);
  // A line has two directions. PROJ takes another line for the southern one, or another centre.
  // Only a skewed grid with an angle between the grids has its axes run the other way then, as it
  // should.
  const bool isAzimuth = set.AngleChoice == 0;
  const double northwards = std::remainder(set.Angle, std::numbers::pi);
  definition.angle(isAzimuth ? "alpha" : "gamma",
                   isAzimuth || isRectified ? northwards : set.Angle);
  return definition;
}

struct Projections {
  Definition operator()(const CVT::TransverseMercatorPrjT& set) const {
    return Definition("tmerc")
        .flag(accurate)
        .origin(set)
        .angle("lat_0", set.Phi0)
        .number("k_0", set.Scale0);
  }
  Definition operator()(const CVT::UtmPrjT& set) const {
    if (set.ZoneNumber < 1 || set.ZoneNumber > 60 || set.Hemisphere > 1) {
      throw CVT::ConversionErrorC("The UTM zone is not defined");
    }
    Definition definition("utm");
    definition.flag(accurate).number("zone", set.ZoneNumber);
    return set.Hemisphere == 1 ? definition.flag("south") : definition;
  }
  Definition operator()(const CVT::LambertPrjT& set) const {
    return Definition("lcc")
        .origin(set)
        .angle("lat_0", set.Phi0)
        .angle("lat_1", set.Phi)
        .number("k_0", set.Scale);
  }
  Definition operator()(const CVT::ObliqueMercatorPrjT& set) const { return oblique(set); }
  Definition operator()(const CVT::CassiniSoldnerPrjT& set) const {
    return Definition("cass").origin(set).angle("lat_0", set.Phi0);
  }
  Definition operator()(const CVT::MercatorPrjT& set) const {
    return Definition("merc").origin(set);
  }
  Definition operator()(const CVT::Lambert2PrjT& set) const {
    return Definition("lcc")
        .origin(set)
        .angle("lat_0", set.Phi0)
        .angle("lat_1", set.Phi1)
        .angle("lat_2", set.Phi2);
  }
  Definition operator()(const CVT::PolarStereographicPrjT& set) const {
    if (!(std::abs(std::abs(set.Phi0) - std::numbers::pi / 2) < 1e-9)) {
      throw CVT::ConversionErrorC("The polar projection's centre is not a pole");
    }
    return Definition("stere")
        .origin(set)
        .number("lat_0", std::copysign(90, set.Phi0))
        .number("k_0", set.Scale);
  }
  Definition operator()(const CVT::RectifiedSkewedOrthoPrjT& set) const {
    Definition definition = oblique(set, set.Rectify);
    return set.Rectify ? definition : definition.flag("no_rot");
  }
  Definition operator()(const CVT::DoubleStereographicPrjT& set) const {
    return Definition("sterea").origin(set).angle("lat_0", set.Phi0).number("k_0", set.Scale);
  }
  // Undefined ones, and those that are kept without a definition: customized, and transverse
  // Mercator with shift and rotation.
  template <class Set>
  Definition operator()(const Set&) const {
    throw CVT::ConversionErrorC("The projection has no definition");
  }
};

}  // namespace

std::string projectionDefinition(const CVT::ProjectionT& projection,
                                 const CVT::EllipsoidC& ellipsoid) {
  return std::visit(Projections(), projection).ellipsoid(ellipsoid).text();
}

std::string cartesianDefinition(const CVT::EllipsoidC& ellipsoid) {
  return Definition("cart").ellipsoid(ellipsoid).text();
}

}  // namespace surveyjob::converter
