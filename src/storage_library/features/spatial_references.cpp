/*
 * Builds the spatial reference of a geometry from the kinds of a coordinate system and from what
 * the job knows of its own. makeReference picks a geographic, projected or unknown system, and
 * define() fills the transformation set that the first two carry. A system that define() refuses
 * becomes an unknown one instead of an error. The kinds are set on the result in each case, and a
 * negative result of the setters is raised.
 */
#include "storage_library/features/spatial_references.h"

#include <surveyjob/values.h>

#include <new>

#include "geometry/access.h"
#include "storage_library/features/feature_geometry.h"
#include "values/system_kinds.h"

namespace {

using ODM::SystemKinds;
using surveyjob::storage::JobCoordinateSystems;
using surveyjob::storage::made;
using Reference = GMP::RefCountPtrC<GMP::SpatialReferenceC>;

void check(GMP::ResultT result) {
  if (result < 0) {  // only for want of memory
    throw std::bad_alloc();
  }
}

/// False: the job's coordinate systems do not define it.
bool define(const JobCoordinateSystems& systems, bool isGrid, CVT::TransformationSetC& set) {
  CVT::EllipsoidC ellipsoid;
  if (!FeatureDataC::MapKV7Ellipsoid2VYX(systems.ellipsoid, ellipsoid)) {
    return false;
  }
  set.SetReferenceEllipsoid(ellipsoid);
  set.SetDatumTransformation(systems.datumTransformation);
  if (!isGrid) {
    return true;
  }
  CVT::ProjectionC projection;
  if (!FeatureDataC::MapKV7MapProjection2VYX(systems.projection, projection)) {
    return false;
  }
  set.SetProjection(projection);
  set.SetProjectedTransformation(systems.projectedTransformation);
  set.SetLocalTransformation(systems.localTransformation);
  CVT::GeoidModelC geoidModel;
  // The geoid and local grid models may be absent: what cannot be mapped is left out, while a
  // missing ellipsoid or projection refuses the whole system.
  if (FeatureDataC::MapKV7GeoidModel2VYX(systems.geoidModel, geoidModel)) {
    set.SetGeoidModel(geoidModel);
  }
  CVT::LOCGModelC localGridModel;
  if (FeatureDataC::MapKV7LOCG2VYX(systems.localGridModel, localGridModel)) {
    set.SetLOCGModel(localGridModel);
  }
  return true;
}

}  // namespace

namespace surveyjob::storage {

Reference makeReference(const JobCoordinateSystems& systems,
                        const ODM::CoordinateReferenceSystemC& system) {
  const bool isGrid = system.systemKind == SystemKinds::grid;
  Reference reference;
  CVT::TransformationSetC set;
  // Comes before define(), so that it works even when the job has no ellipsoid that can be mapped.
  if (system.systemKind == SystemKinds::ellipsoidal && system.datumKind == 0) {
    reference = made(new GMP::GeographicCoordinateSystemC);
  } else if (define(systems, isGrid, set)) {
    if (isGrid) {
      reference = made(new GMP::ProjectedCoordinateSystemC);
    } else {
      reference = made(new GMP::GeographicCoordinateSystemC);
    }
    check(geometry::Access::setTransformationSet(*reference, set));
  } else {
    // define() may have filled the set in part before it gave up, so the set is not used here.
    reference = made(new GMP::UnknownCoordinateSystemC(system.systemKind));
  }
  check(reference->SetCoordinateReferenceSystem(system));
  return reference;
}

}  // namespace surveyjob::storage
