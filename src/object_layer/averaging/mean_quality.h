// How good a mean is.
#pragma once

#include <vector>

#include "object_layer/averaging/ordinate_calculators.h"

namespace ODM {

/// From the spread of the averaged values; of an ordinate with a single value from the entry that
/// has it. The mean is given a second time as it is where spreads are measured.
void setMeanQuality(PositionC& mean, const PositionC& compared, const AvrgOrdCalculatorC& first,
                    const AvrgOrdCalculatorC& second, const AvrgOrdCalculatorC& third,
                    const std::vector<AveragePointListEntryC*>& entries);

}  // namespace ODM
