/*
 * Builds the quality of a mean and stores it in the mean, replacing the old one. Ordinates with
 * several values get the variance that their calculator finds around the compared mean, those with
 * a single value draw on an entry's own quality. normalise then splits the result into cofactors
 * and a common standard deviation. The calculators must still hold the values behind this mean.
 */
#include "object_layer/averaging/mean_quality.h"

#include <algorithm>
#include <cmath>

#include "object_layer/averaging/conversion.h"

namespace ODM {

namespace {

using Entries = std::vector<AveragePointListEntryC*>;

// The quality of the first entry that has such ordinates, or null.
const CoordinateQualityC* qualityOf(const Entries& entries, bool (*has)(const PositionC&)) {
  const auto first = std::find_if(
      entries.begin(), entries.end(),
      [&](const AveragePointListEntryC* entry) { return has(entry->homogenisedPosition); });
  return first != entries.end() ? &(*first)->homogenisedPosition.quality : nullptr;
}

// Takes over what the source knows of an ordinate.
void copyKnown(CoordinateQualityC& quality, float QMatrixC::* cofactor, std::uint8_t flag,
               const CoordinateQualityC* source) {
  if (source) {
    const float value = source->standardDeviation * source->cofactors.*cofactor;
    // A value that is not finite leaves both the cofactor and its flag unset.
    if (std::isfinite(value)) {
      quality.cofactors.*cofactor = value;
      quality.flags |= source->flags & flag;
    }
  }
}

// Turns the variances on the diagonal into cofactors and one standard deviation. The numbers tell
// how many positions and how many heights were averaged.
void normalise(CoordinateQualityC& quality, std::uint32_t dimensions, std::uint32_t positions,
               std::uint32_t heights) {
  QMatrixC& q = quality.cofactors;
  float variance = 0;
  if (positions > 1) {
    // For several positions without heights, q11 = 6 and q22 = 2 give a variance of 4, so the
    // cofactors become 1.5 and 0.5 and the deviation 2.
    variance = heights > 1 ? (q.q11 + q.q22 + q.q33) / static_cast<float>(dimensions)
                           : (q.q11 + q.q22) / 2;
  } else if (heights > 1) {
    variance = q.q33;
  } else if (positions == 1 && heights == 1) {
    // The one position and the one height may come from different entries. Planimetry sets the
    // scale if both its parts are known and not zero; the height does so only if neither part is
    // known.
    const std::uint8_t known = quality.flags & 0x3;
    const bool hasThird = (quality.flags & 0x4) != 0;
    if (known == 0x3 && q.q11 != 0 && q.q22 != 0) {
      variance = (q.q11 + q.q22) / 2;
      q.q33 = hasThird ? q.q33 : 0;
    } else {
      q.q11 = q.q22 = 0;
      q.q33 = known == 0 && hasThird ? q.q33 : 0;
      variance = q.q33;
    }
  }
  // Without a positive variance nothing is divided and the deviation keeps its default.
  if (variance > 0) {
    q = QMatrixC(q.q11 / variance, 0, 0, q.q22 / variance, 0, q.q33 / variance);
    quality.standardDeviation = std::sqrt(variance);
  }
}

}  // namespace

void setMeanQuality(PositionC& mean, const PositionC& compared, const AvrgOrdCalculatorC& first,
                    const AvrgOrdCalculatorC& second, const AvrgOrdCalculatorC& third,
                    const Entries& entries) {
  CoordinateQualityC quality;
  QMatrixC& q = quality.cofactors;
  if (hasPlanimetry(mean)) {
    // A single value has no spread, and its calculator would report a variance of 0.
    if (first.getCount() != 1) {
      q.q11 = static_cast<float>(first.getVarianceOfMean(compared));
      q.q22 = static_cast<float>(second.getVarianceOfMean(compared));
      quality.flags |= 0x3;
    } else {
      const CoordinateQualityC* const source = qualityOf(entries, hasPlanimetry);
      copyKnown(quality, &QMatrixC::q11, 0x1, source);
      copyKnown(quality, &QMatrixC::q22, 0x2, source);
    }
  }
  if (hasHeight(mean)) {
    if (third.getCount() != 1) {
      q.q33 = static_cast<float>(third.getVarianceOfMean(compared));
      quality.flags |= 0x4;
    } else {
      copyKnown(quality, &QMatrixC::q33, 0x4, qualityOf(entries, hasHeight));
    }
  }
  normalise(quality, mean.getNumOfDimensions(), first.getCount(), third.getCount());
  mean.quality = quality;
}

}  // namespace ODM
