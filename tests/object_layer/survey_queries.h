// Teaches the storage in memory the filters and orders that storages evaluate for the survey.
#pragma once

#include "support/memory_storage.h"

namespace surveyjob::test {

void teachSurveyQueries(MemoryStorages& storages);

}  // namespace surveyjob::test
