// The coordinate systems of a job's transformation set, as its state has them.
#pragma once

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// Those of the job's transformation set. They are read again when a record of their file has
/// changed.
const JobCoordinateSystems& coordinateSystemsOf(Job& job);

}  // namespace surveyjob::storage
