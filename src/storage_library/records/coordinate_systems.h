// The coordinate systems of a job's transformation set, as its state has them.
#pragma once

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

/// A key of 0 where there is none.
struct JobCoordinateSystems {
  KV7_REFELLIPS ellipsoid;
  KV7_MAPPRJ projection;
  KV7_GEOIDMODEL geoidModel;
  KV7_LOCG localGridModel;
  std::uint32_t transformationSet = 0;
  CVT::TransformationT datumTransformation, projectedTransformation, localTransformation;
  std::uint64_t changeMark = 0;
};

/// Those of the job's first transformation set. They are read again when a record of their file has
/// changed.
const JobCoordinateSystems& coordinateSystemsOf(Job& job);

}  // namespace surveyjob::storage
