// The coordinate systems of a job's transformation set, as its state has them.
#pragma once

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// Reads the coordinate systems of the job's transformation set into its state. Done when a job
/// opens and after each change of such a record; a change that fails later restores the old ones.
void cacheCoordinateSystems(Job& job);
/// Reads them again if that has failed.
const JobCoordinateSystems& coordinateSystemsOf(Job& job);

}  // namespace surveyjob::storage
