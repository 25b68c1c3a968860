// A day's work in the field, and whether all of it has come into another job.
#pragma once

#include <cstdint>

#include "object_layer/core/database.h"
#include "object_layer/import/memento.h"

namespace surveyjob::test {

/// Two applications, with a station and that many measured points, each with its position in two
/// systems; results that name points, a vector and a feature; a line. Within a transaction.
void recordDay(ODM::d_DatabaseC& job, std::uint32_t measurements);

/// Expects that every object of the source has a counterpart with the same values, and that each
/// reference of that leads to the counterpart of what the source names. Gives the number of objects
/// that have one. Within a transaction.
std::uint32_t expectCopies(ODM::d_DatabaseC& source, const ODM::JobImportMementoC& memento);

/// Expects that everything in the job can be read, and that no reference leads to nothing. Gives
/// the number of objects. Within a transaction.
std::uint32_t expectWhole(ODM::d_DatabaseC& job);

}  // namespace surveyjob::test
