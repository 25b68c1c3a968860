// A day's work in the field, and whether all of it has come into another job.
#pragma once

#include <cstdint>
#include <vector>

#include "object_layer/catalogue/transformation_set.h"
#include "object_layer/core/database.h"
#include "object_layer/import/memento.h"

namespace surveyjob::test {

/// Two applications, with a station and that many measured points, each with its position in two
/// systems; results that name points, a vector and a feature; a line. Within a transaction.
void recordDay(ODM::d_DatabaseC& job, std::uint32_t measurements);

/// Two coordinate systems that share their ellipsoid; the first one has two transformations, one a
/// part of the other, and control points. Within a transaction; it is written afterwards.
std::vector<ODM::d_RefC<ODM::TransformationSetC>> recordCoordinateSystems(ODM::d_DatabaseC& job);

/// Expects that every object of the source has a counterpart with the same values, and that each
/// reference of that leads to the counterpart of what the source names. Gives the number of objects
/// that have one. Within a transaction.
std::uint32_t expectCopies(ODM::d_DatabaseC& source, const ODM::JobImportMementoC& memento);

/// Expects that everything in the job can be read, and that no reference leads to nothing. Gives
/// the number of objects. Within a transaction.
std::uint32_t expectWhole(ODM::d_DatabaseC& job);

}  // namespace surveyjob::test
