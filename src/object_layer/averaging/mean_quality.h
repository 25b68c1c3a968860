// How good a mean is.
#pragma once

#include <vector>

#include "object_layer/averaging/ordinate_calculators.h"

namespace ODM {

// From the spread of the averaged values; of an ordinate with a single value from the entry that
// has it. The mean is given a second time as it is where spreads are measured.
void setMeanQuality(PositionC& mean, PositionC const& compared, AvrgOrdCalculatorC const& first,
                    AvrgOrdCalculatorC const& second, AvrgOrdCalculatorC const& third,
                    std::vector<AveragePointListEntryC*> const& entries);

}  // namespace ODM
