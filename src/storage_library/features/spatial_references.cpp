#include "storage_library/features/spatial_references.h"

#include <surveyjob/values.h>

#include <new>

#include "storage_library/features/feature_geometry.h"

namespace {

using surveyjob::storage::JobCoordinateSystems;
using surveyjob::storage::made;
using Reference = GMP::RefCountPtrC<GMP::SpatialReferenceC>;

constexpr std::uint32_t geographic = 2;
constexpr std::uint32_t grid = 3;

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
