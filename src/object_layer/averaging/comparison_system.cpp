/*
 * Gives positions plane coordinates in which distances can be calculated. centreOn builds a
 * transverse Mercator projection around one position and stores it in the local converter, which
 * convert then uses for ellipsoidal and cartesian positions. Grid positions and mere heights need
 * no centre and pass through unchanged.
 */
#include "object_layer/averaging/comparison_system.h"

#include "object_layer/core/persistent.h"

namespace ODM {

ComparisonSystemC::ComparisonSystemC(CVT::ConverterC* jobConverter) : jobConverter_(jobConverter) {
  wgs84_.SetSemiMajorAxis(6378137.0);
  wgs84_.SetFlattening(1 / 298.257223563);
}

void ComparisonSystemC::centreOn(const PositionC& centre) {
  constexpr CoordinateReferenceSystemC::GeodeticDatumKindT wgs84Datum = 0, jobDatum = 1, last = 2;
  const CVT::EllipsoidC* ellipsoid = nullptr;
  if (centre.system.datumKind <= last) {
    // Without a job converter, or without an ellipsoid in it, WGS84 stands in for the job's datum.
    if (centre.system.datumKind != wgs84Datum && jobConverter_) {
      ellipsoid = jobConverter_->GetRefEllipsoid();
    }
    if (!ellipsoid) {
      ellipsoid = &wgs84_;
    }
  }

  PositionC geographic;
  switch (centre.system.systemKind) {
    case SystemKinds::cartesian:
      convertPlanimetry(requiredObject(jobConverter_), centre,
                        {SystemKinds::ellipsoidal, ellipsoid == &wgs84_ ? wgs84Datum : jobDatum, 0},
                        geographic);
      break;
    case SystemKinds::ellipsoidal:
      geographic = centre;
      break;
    case SystemKinds::grid:
    case SystemKinds::heightOnly:
      return;
    default:
      break;
  }

  CVT::TransverseMercatorPrjParamC parameters;
  // For ellipsoidal positions x is the latitude and y the longitude, in radians.
  parameters.SetPhi0(geographic.point.x);
  parameters.SetLambda0(geographic.point.y);
  // A scale of 1 keeps lengths true along the central meridian.
  parameters.SetScale0(1);
  parameters.SetZoneWidth(0.10471975511965977);  // 6 degrees
  CVT::ProjectionC projection;
  projection.SetProjectionParameters(parameters);
  CVT::TransformationSetC set;
  set.SetProjection(projection);
  if (ellipsoid) {
    set.SetReferenceEllipsoid(*ellipsoid);
  }
  localConverter_.SetTransformationSet(set);
}

bool ComparisonSystemC::convert(const PositionC& position, PositionC& result) {
  const CoordinateReferenceSystemC local(SystemKinds::grid, 1, 1);
  result = PositionC();
  switch (position.system.systemKind) {
    case SystemKinds::cartesian:
      return convertPosition(localConverter_, position, local, result);
    case SystemKinds::ellipsoidal:
      if (!convertPlanimetry(localConverter_, position, local, result)) {
        return false;
      }
      // convertPlanimetry asks for no height, so the ellipsoidal height is carried over unchanged.
      result.system.heightKind = position.system.heightKind;
      result.point.z = position.point.z;
      return true;
    case SystemKinds::grid:
    case SystemKinds::heightOnly:
      result = position;
      return true;
    default:
      return false;
  }
}

}  // namespace ODM
