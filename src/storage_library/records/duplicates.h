// What must be unique among the records of a class, beside the keys that the record engine guards.
// A record never collides with itself.
#pragma once

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

// Each answers duplicateKey when another record has it already. `isNew`: the structure is being
// added, not changed.

/// Text keys: the first record of the same name, or of the same id.
Status checkName(Job& job, const RecordClass& row, void* structure, bool isNew);
/// Names of coordinate systems are unique in the work directory; in a job those with the same
/// modification time.
Status checkNameAndTime(Job& job, const RecordClass& row, void* structure, bool isNew);
/// A job has one transformation set.
Status checkTransformationSet(Job& job, const RecordClass& row, void* structure, bool isNew);
/// The short cut, and the code id with its intended use.
Status checkCodeDescriptor(Job& job, const RecordClass& row, void* structure, bool isNew);
/// The name among the attributes of one code.
Status checkAttributeDescriptor(Job& job, const RecordClass& row, void* structure, bool isNew);
/// The two records that this one joins.
Status checkPair(Job& job, const RecordClass& row, void* structure, bool isNew);

}  // namespace surveyjob::storage
