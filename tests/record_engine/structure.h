// Looks at the pages of a closed record file as other programs will: every tree has to be in order.
#pragma once

#include <span>
#include <string>

#include "record_engine/field.h"

namespace surveyjob::engine {

/// What is wrong with the pages of a file; empty: nothing.
std::string structureFault(const std::string& path, std::span<const IDX_KEYDEF> keys);

}  // namespace surveyjob::engine
