// Brings a position from one coordinate system into another, by way of latitude and longitude.
#include <surveyjob/converter.h>
#include <surveyjob/values.h>

#include <cmath>
#include <numbers>

#include "converter/operation.h"
#include "values/system_kinds.h"

namespace CVT {

using ODM::SystemKinds;
using surveyjob::converter::Operation;
using surveyjob::converter::Triple;

namespace {

bool isDefined(const TransformationT& transformation) {
  return !std::holds_alternative<UndefinedTrfT>(transformation);
}

EllipsoidC wgs84() {
  EllipsoidC ellipsoid;
  ellipsoid.SetSemiMajorAxis(6378137);
  ellipsoid.SetFlattening(1 / 298.257223563);
  return ellipsoid;
}

// Cartesian coordinates hold the ellipsoidal height, whatever their system says.
std::uint32_t heightKind(const ODM::CoordinateReferenceSystemC& system) {
  return system.systemKind == SystemKinds::cartesian ? 1 : system.heightKind;
}

// What passes is cartesian, grid or a kind between them. read and write take that one for latitude
// and longitude in their default branch, where an unknown kind would otherwise end up too.
void refuseUnknown(const ODM::CoordinateReferenceSystemC& system) {
  if (system.systemKind < SystemKinds::cartesian || system.systemKind > SystemKinds::grid ||
      system.datumKind > 2) {
    throw ConversionErrorC("There is no conversion from or to this coordinate system");
  }
}

[[noreturn]] void refuseOutside() {
  throw ConversionErrorC("The position can't be converted: outside the projection");
}

}  // namespace

// The operations are built from the set and are not rebuilt when it changes, so a new set needs a
// new state.
struct ConverterC::StateT {
  TransformationSetC set;
  // Made when they are first needed: each costs as much as a hundred conversions.
  std::unique_ptr<Operation> projection, cartesian, cartesianWgs84;

  const EllipsoidC& ellipsoid() const {
    if (!set.GetReferenceEllipsoid()) {
      throw ConversionErrorC("The coordinate system has no reference ellipsoid");
    }
    return *set.GetReferenceEllipsoid();
  }

  // The refusals come before the cached projection is looked at, so they hold on every call.
  const Operation& gridOperation() {
    if (isDefined(set.GetProjectedTransformation()) || isDefined(set.GetLocalTransformation()) ||
        set.GetLOCGModel()) {
      throw ConversionErrorC("Local transformations of grid coordinates are not supported");
    }
    if (!projection) {
      if (!set.GetProjection()) {
        throw ConversionErrorC("The coordinate system has no projection");
      }
      projection = std::make_unique<Operation>(surveyjob::converter::projectionDefinition(
          set.GetProjection()->GetProjectionParameters(), ellipsoid()));
    }
    return *projection;
  }

  // Far outside its domain a projection still gives ordinates, but those of another place. Only the
  // way back tells.
  Triple toGrid(const Triple& place) {
    const Operation& operation = gridOperation();
    const Triple grid = operation.forward(place);
    const Triple back = operation.inverse(grid);
    // Longitudes may differ by a full turn and still be one place: 3.14 and -3.14 are 0.003 apart
    // here, not 6.28. The cosine below shrinks the difference as meridians converge, and the
    // negated comparison also refuses a NaN.
    const double aside = std::remainder(back.first - place.first, 2 * std::numbers::pi);
    // To 6 mm on the ground.
    if (!(std::hypot(aside * std::cos(place.second), back.second - place.second) <= 1e-9)) {
      refuseOutside();
    }
    return grid;
  }
  // The check runs the opposite way to that of toGrid: the place found is projected again and has
  // to land within 0.01 of the given ordinates.
  Triple fromGrid(const Triple& grid) {
    const Operation& operation = gridOperation();
    const Triple place = operation.inverse(grid);
    const auto meets = [&](double aside) {
      const Triple back = operation.forward({place.first + aside, place.second, 0});
      return std::hypot(back.first - grid.first, back.second - grid.second) <= 0.01;
    };
    // Where the map is cut open, a place stands on both edges.
    if (!meets(0) && !meets(1e-11) && !meets(-1e-11)) {
      refuseOutside();
    }
    return place;
  }

  const Operation& toCartesian(std::uint32_t datumKind) {
    // Datum kind 0 has its own ellipsoid and so works without a reference ellipsoid in the set.
    // The other kinds share one operation on the set's ellipsoid.
    std::unique_ptr<Operation>& operation = datumKind == 0 ? cartesianWgs84 : cartesian;
    if (!operation) {
      operation = std::make_unique<Operation>(
          surveyjob::converter::cartesianDefinition(datumKind == 0 ? wgs84() : ellipsoid()));
    }
    return *operation;
  }

  // Longitude, latitude and height from the ordinates of a system, and back.
  Triple read(const ODM::CoordinatePointC& point, const ODM::CoordinateReferenceSystemC& system) {
    switch (system.systemKind) {
      case SystemKinds::cartesian:
        return toCartesian(system.datumKind).inverse({point.x, point.y, point.z});
      case SystemKinds::grid: {
        // A grid point holds north in x and east in y, while the operation wants east first. The
        // height goes round the projection, so it comes out exactly as it went in.
        const Triple place = fromGrid({point.y, point.x, 0});
        return {place.first, place.second, point.z};
      }
      default:
        return {point.y, point.x, point.z};
    }
  }
  ODM::CoordinatePointC write(const Triple& place, const ODM::CoordinateReferenceSystemC& system) {
    switch (system.systemKind) {
      case SystemKinds::cartesian: {
        const Triple to = toCartesian(system.datumKind).forward(place);
        return {to.first, to.second, to.third};
      }
      case SystemKinds::grid: {
        const Triple to = toGrid({place.first, place.second, 0});
        return {to.second, to.first, place.third};
      }
      default:
        return {place.second, place.first, place.third};
    }
  }

  // Checks first, then goes through longitude and latitude only where the ordinates really change.
  // Without a datum transformation, latitude and longitude count as the same on both datums.
  ODM::CoordinatePointC convert(const ODM::CoordinatePointC& point,
                                const ODM::CoordinateReferenceSystemC& from,
                                const ODM::CoordinateReferenceSystemC& to) {
    refuseUnknown(from);
    refuseUnknown(to);
    if (from.datumKind != to.datumKind && isDefined(set.GetDatumTransformation())) {
      throw ConversionErrorC("Transformations between datums are not supported");
    }
    // Kind 0 means no height. From kind 2 to kind 0 the result gets z = 0, while from 2 to 1, or
    // from 0 to 1, is refused.
    const bool dropsHeight = heightKind(to) == 0;
    if (!dropsHeight && heightKind(from) != heightKind(to)) {
      throw ConversionErrorC(
          "Heights are not converted: the target needs the kind that the source has, or none");
    }
    if (!std::isfinite(point.x) || !std::isfinite(point.y)) {
      throw ConversionErrorC("The position has no horizontal coordinates");
    }
    ODM::CoordinatePointC converted = point;
    // Cartesian coordinates depend on the ellipsoid, so another datum alone sends them through
    // read and write. Latitude and longitude stay as they are in that case.
    if (from.systemKind != to.systemKind ||
        (from.systemKind == SystemKinds::cartesian && from.datumKind != to.datumKind)) {
      converted = write(read(point, from), to);
    } else if (from.systemKind == SystemKinds::grid && from.datumKind != to.datumKind) {
      // Called for its exceptions alone: the ordinates stay the same, but a set without a usable
      // projection is still refused.
      gridOperation();  // one projection serves both datums, if there is one
    }
    if (dropsHeight) {
      converted.z = 0;
    }
    return converted;
  }
};

ConverterC::ConverterC() : state_(std::make_unique<StateT>()) {}
ConverterC::~ConverterC() = default;

void ConverterC::SetTransformationSet(const TransformationSetC& set) {
  // The new state is complete before it replaces the old one, so an exception while copying leaves
  // the converter as it was. References and pointers got from the getters below end with the old
  // state.
  auto state = std::make_unique<StateT>();
  state->set = set;
  state_ = std::move(state);
}

const TransformationSetC& ConverterC::GetTransformationSet() const {
  return state_->set;
}

const EllipsoidC* ConverterC::GetRefEllipsoid() const {
  return state_->set.GetReferenceEllipsoid();
}

void ConverterC::Convert2(SDI::PositionC source, const SDI::CoordinateReferenceSystemC& target,
                          SDI::PositionC& result) {
  if (!source.GetImpl() || !target.GetImpl() || !result.GetImpl()) {
    throw ConversionErrorC("There is no position to convert");
  }
  ODM::PositionC& position = *source.GetImpl();
  const ODM::CoordinateReferenceSystemC& system = *target.GetImpl();
  // Equal systems skip convert and all its checks, so such a position is handed on even if its
  // kind is unknown or its ordinates are not finite. The result is written last and stays
  // untouched when convert raises.
  if (!position.system.isEqual(system)) {
    position.point = state_->convert(position.point, position.system, system);
    position.system = system;
  }
  *result.GetImpl() = position;
}

}  // namespace CVT
