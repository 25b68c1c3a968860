// The coordinate systems of a job as geometries have them.
#pragma once

#include <surveyjob/geometry.h>

#include "storage_library/records/coordinate_systems.h"

namespace surveyjob::storage {

/// A new reference with these kinds and what the job's coordinate systems tell of them. One that
/// they cannot define converts nothing; longitude and latitude on the world's datum need none.
GMP::RefCountPtrC<GMP::SpatialReferenceC> makeReference(
    const JobCoordinateSystems& systems, const ODM::CoordinateReferenceSystemC& system);

}  // namespace surveyjob::storage
