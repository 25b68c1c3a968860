// The weighted mean of positions that are in one coordinate system. Who is beyond the limits is
// left out, which moves the mean: so it is repeated until the same ones remain.
#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <memory>
#include <set>

#include "object_layer/averaging/average_manager.h"
#include "object_layer/averaging/comparison_system.h"
#include "object_layer/averaging/mean_quality.h"
#include "object_layer/averaging/ordinate_calculators.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/variant.h"

namespace ODM {

namespace {

using Entry = AveragePointListEntryC;
using Entries = std::vector<Entry*>;

// ---- Entries

// The squares of greater ordinates don't fit the numbers of a quality.
bool isPlace(double ordinate) {
  // A NaN fails this comparison just as an infinite value does, so isAvailable rejects both.
  return std::fabs(ordinate) < 1e15;
}

// Tests just the ordinates that the position has: a useless z does no harm to a position without a
// height, nor do x and y to a mere height.
bool isPlace(const PositionC& position) {
  const CoordinatePointC& point = position.point;
  return (!hasPlanimetry(position) || (isPlace(point.x) && isPlace(point.y))) &&
         (!hasHeight(position) || isPlace(point.z));
}

// Excluded entries still pass here. That lets storeResiduals tell how far they are from a mean
// they were not averaged into.
bool isAvailable(const Entry* entry) {
  constexpr std::uint32_t unavailable =
      Entry::outsideConstraints | Entry::notConverted | Entry::notComparable;
  return (entry->internalState & unavailable) == 0 && isPlace(entry->homogenisedPosition);
}

bool isUsed(const Entry* entry) {
  return isAvailable(entry) && (entry->tempStatus & Entry::excluded) == 0;
}

bool isForced(const Entry* entry) {
  return (entry->tempStatus & Entry::forced) != 0;
}

template <class Test>
Entries select(const Entries& entries, Test passes) {
  // The order of the list is kept, so that iterate can compare two selections from the same
  // entries with ==.
  Entries found;
  std::copy_if(entries.begin(), entries.end(), std::back_inserter(found), passes);
  return found;
}

bool contains(const Entries& entries, const Entry* entry) {
  return std::find(entries.begin(), entries.end(), entry) != entries.end();
}

// The one with the best quality, or else the newest, of those with the most dimensions. The first
// of equal ones.
Entry* bestOf(const Entries& entries) {
  std::uint32_t dimensions = 0;
  for (const Entry* entry : entries) {
    dimensions = std::max(dimensions, entry->homogenisedPosition.getNumOfDimensions());
  }
  Entry* best = nullptr;
  Entry* newest = nullptr;
  float bestQuality = 0;
  for (Entry* entry : entries) {
    const PositionC& position = entry->homogenisedPosition;
    if (position.getNumOfDimensions() != dimensions) {
      continue;
    }
    float quality = 0;
    // The smaller value is the better one. An entry that compareApprox finds equal doesn't
    // displace the earlier one.
    if (position.calculateCQ(dimensions, quality) &&
        (!best || compareApprox(quality, bestQuality, FLT_EPSILON) < 0)) {
      best = entry;
      bestQuality = quality;
    }
    if (!newest || entry->timeStamp > newest->timeStamp) {
      newest = entry;
    }
  }
  // Age decides only when none of the candidates has a quality that can be calculated. Null comes
  // back just for an empty list.
  return best ? best : newest;
}

// ---- Distances

double squaredDistance(const PositionC& one, const PositionC& other) {
  const double x = one.point.x - other.point.x;
  const double y = one.point.y - other.point.y;
  return x * x + y * y;
}

// A distance that is no finite number counts as beyond, one equal to the limit as within. Both
// arguments must be in the same unit; isTooFar passes squares for both.
bool isBeyond(double limit, double distance) {
  return !std::isfinite(distance) ||
         compareApprox(static_cast<float>(limit), static_cast<float>(distance), FLT_EPSILON) < 0;
}

// ---- The calculation

class CalculationC {
public:
  // An object serves a single run: the mean, the weights and the calculators are built up step by
  // step and not set back for a second one. The manager is kept by reference and must outlive the
  // object.
  CalculationC(const AverageManagerC& manager, Entries entries)
      : manager_(manager), entries_(std::move(entries)), comparison_(manager.getConverter()) {}

  // The steps depend on their order: the system of the mean selects the calculators, and the
  // weights and cache positions must be there before the first mean. The info is written only
  // after an iteration; the shortcuts leave it as the caller passed it.
  bool run(PositionC& result, AverageManagerTypes::CalcInfoT* info) {
    const Entries used = select(entries_, isUsed);
    if (used.empty()) {
      raise(ERR_No_Input);
    }
    // The whole list is counted here, not the used entries: with others beside the used one the
    // steps below still run, so that their residuals can be stored.
    if (entries_.size() == 1) {
      result = asAverage(*used.front());
      return true;
    }
    settleSystem(used);
    checkSystems(used);
    // Fails for a system kind without a calculator; the result then stays as it was.
    if (!makeCalculators()) {
      return false;
    }
    decideWeighting();
    if (!prepareComparison()) {
      result = asAverage(*bestOf(used));
      return true;
    }
    if (used.size() == 1) {
      // This mean is replaced at once by the entry itself. The call is needed to fill the
      // calculators, because storeResidual relies on the longitude shift that adding an entry
      // leaves in them.
      computeMean(used, nullptr);
      mean_ = asAverage(*used.front());
      storeResiduals();
      result = mean_;
      return true;
    }
    const std::uint32_t iterations = iterate();
    // Must come before count, which reads the resultState that is set here.
    storeResiduals();
    // The iteration may have left a copy of an entry in mean_, so the class and these fields are
    // set for either outcome.
    mean_.coordinateClass = AverageManagerC::averageClass;
    mean_.attribute2 = mean_.instrumentGroup = mean_.attribute4 = mean_.attribute5 = 0;
    result = mean_;
    if (info) {
      *info = count();
      // The loop counts from zero: settling at index 1 is reported as 2. This has to follow count,
      // whose result replaces the whole structure.
      info->ulNumIterations = iterations + 1;
    }
    return true;
  }

private:
  static PositionC asAverage(const Entry& entry) {
    PositionC position = entry.homogenisedPosition;
    position.coordinateClass = AverageManagerC::averageClass;
    return position;
  }

  // ---- What is averaged

  // The mean takes the first position system and the first height kind that there is.
  void settleSystem(const Entries& used) {
    CoordinateReferenceSystemC& system = mean_.system;
    // heightOnly serves as "no planimetry found yet". A mere height of height kind 1 followed by a
    // grid position without a height gives a grid mean with height kind 1.
    system.systemKind = SystemKinds::heightOnly;
    for (const Entry* entry : used) {
      const CoordinateReferenceSystemC& each = entry->homogenisedPosition.system;
      if (system.systemKind == SystemKinds::heightOnly) {
        system.systemKind = each.systemKind;
        system.datumKind = each.datumKind;
      }
      if (system.heightKind == 0) {
        system.heightKind = each.heightKind;
      }
    }
    if (system.systemKind == SystemKinds::cartesian) {
      raise(ERR_Logical_Error);
    }
  }

  void checkSystems(const Entries& used) const {
    for (const Entry* entry : used) {
      const PositionC& position = entry->homogenisedPosition;
      // An entry has to match only in the parts it has, so a mere height fits a grid mean if the
      // height kinds agree.
      const bool fits =
          position.coordinateClass == AverageManagerC::toBeAveragedClass &&
          (!hasPlanimetry(position) || (position.system.systemKind == mean_.system.systemKind &&
                                        position.system.datumKind == mean_.system.datumKind)) &&
          (!hasHeight(position) || position.system.heightKind == mean_.system.heightKind);
      if (!fits) {
        raise(ERR_Logical_Error);
      }
    }
  }

  bool makeCalculators() {
    std::uint32_t ordinate = 0;
    for (auto& calculator : calculators_) {
      ++ordinate;
      switch (mean_.system.systemKind) {
        case SystemKinds::ellipsoidal:
          calculator = std::make_unique<AvrgOrdCalculatorEllipsoidalC>(ordinate);
          break;
        case SystemKinds::grid:
        // Mere heights get all three calculators too, because computeMean resets them by index;
        // the first two then stay empty.
        case SystemKinds::heightOnly:
          calculator = std::make_unique<AvrgOrdCalculatorGridC>(ordinate);
          break;
        default:
          return false;
      }
    }
    return true;
  }

  // An ordinate has weights only when each entry has one for it. A single entry without any quality
  // ends them all.
  void decideWeighting() {
    isWeighted_.fill(!manager_.getUseFixedWeights());
    // Excluded and unavailable entries are looked at as well, so one of them without a quality
    // also turns the weights off.
    for (const Entry* entry : entries_) {
      const CoordinateQualityC& quality = entry->homogenisedPosition.quality;
      if (quality.flags == 0) {
        isWeighted_.fill(false);
        return;
      }
      const float cofactors[] = {quality.cofactors.q11, quality.cofactors.q22,
                                 quality.cofactors.q33};
      for (std::size_t i = 0; i < isWeighted_.size(); ++i) {
        const double weight = AvrgOrdCalculatorC::weightOf(cofactors[i], quality.standardDeviation);
        // Bit i belongs to ordinate i + 1: with flags of 4 the bits 0 and 1 are clear, so x and y
        // lose their weights while the height may keep its own. A cofactor or deviation of zero
        // gives an infinite weight, which would spoil the sums.
        if ((quality.flags >> i & 1) == 0 || !std::isfinite(weight) || weight <= 0) {
          isWeighted_[i] = false;
        }
      }
    }
  }

  // Looks for a centre around which the entries can be compared.
  bool prepareComparison() {
    // Selected once, before marks are set, so an entry that can't be converted around one centre
    // is tried again around the next.
    const Entries available = select(entries_, isAvailable);
    for (const Entry* centre : available) {
      if (hasPlanimetry(mean_) && !hasPlanimetry(centre->homogenisedPosition)) {
        continue;  // a mere height is nowhere
      }
      comparison_.centreOn(centre->homogenisedPosition);
      std::size_t converted = 0;
      for (Entry* entry : available) {
        if (comparison_.convert(entry->homogenisedPosition, entry->cachePosition)) {
          ++converted;
        } else {
          // The cache position is now a default one; the mark makes isAvailable keep the entry out
          // of later distances.
          entry->internalState |= Entry::notComparable;
        }
        const auto systemKind = entry->homogenisedPosition.system.systemKind;
        entry->isCacheLocal =
            systemKind != SystemKinds::grid && systemKind != SystemKinds::heightOnly;
      }
      // A comparison takes two entries, and at least one available entry must still be used after
      // the marking, or there would be nothing to average.
      if (converted > 1 && std::any_of(available.begin(), available.end(), isUsed)) {
        return true;
      }
      // The marks hold for the failed centre only. Left in place, they would hide entries that the
      // next centre can convert.
      for (Entry* entry : entries_) {
        entry->internalState &= ~Entry::notComparable;
      }
    }
    return false;
  }

  // ---- The mean

  // Leaves the mean and its quality. Returns the number of iterations.
  std::uint32_t iterate() {
    // Selected afresh, because prepareComparison may have marked some of the entries that run
    // found usable.
    const Entries used = select(entries_, isUsed);
    // Each change of members moves the mean, which can let entries come and go in a cycle; this
    // bound ends it.
    const std::size_t most = 5 * entries_.size();
    Entries within;                 // the limits around the mean
    Entries previous;               // the same in the last iteration
    const Entry* single = nullptr;  // stands for all of them when there is no mean
    std::uint32_t iteration = 0;
    // With unweighted heights 0, 0.1, 0.2 and 1.5 and a limit of 1, the first mean is 0.45 and 1.5
    // is 1.05 away, so it drops out. The second mean is 0.1, the same three remain, and the loop
    // ends at index 1.
    for (; iteration < most; ++iteration) {
      if (iteration == 0) {
        computeMean(used, nullptr);
      } else {
        // Forced entries are added explicitly, since the previous list lacks them when it was made
        // around a centre without sparing them.
        computeMean(select(used,
                           [&](const Entry* entry) {
                             return isForced(entry) || contains(previous, entry);
                           }),
                    &previous);
      }
      single = nullptr;
      within = withinLimits(mean_, used, true);
      // Happens only when nothing is forced, for forced entries are spared the test above. Heights
      // 0, 0.1, 10 and 10.1 with a limit of 1 have their mean at 5.05, near none of them; the
      // search for a centre then picks one group, which the next iteration averages.
      if (within.empty()) {
        single = bestCentre(used);
        mean_ = single->homogenisedPosition;
        within = withinLimits(mean_, used, false);
        if (within.size() == 1) {
          // Even the best centre has no company, so there is no group to average.
          single = bestOf(used);
          break;
        }
      } else if (iteration != 0 && within == previous) {
        // The same members would give the same mean again.
        break;
      }
      previous = within;
    }
    if (iteration == most) {  // nothing settles: what the caller insists on decides
      const Entries forced = select(used, isForced);
      if (forced.size() == 1) {
        single = forced.front();
      } else if (!forced.empty()) {
        // The calculators must hold exactly the forced entries now, as the quality below is taken
        // from them.
        computeMean(forced, nullptr);
        single = nullptr;
        within = withinLimits(mean_, forced, true);
      }
    }
    if (!single && within.size() == 1) {
      // A lone member is taken over as it is, with its own quality, instead of a mean of one value
      // that has no spread.
      single = within.front();
    }
    if (single) {
      mean_ = single->homogenisedPosition;
    } else {
      // Spreads are measured in the comparison system, so the mean is needed there too. The
      // calculators still hold the values of the last computeMean.
      PositionC compared;
      comparison_.convert(mean_, compared);
      setMeanQuality(mean_, compared, *calculators_[0], *calculators_[1], *calculators_[2], within);
    }
    return iteration;
  }

  // The second list may be null.
  void computeMean(const Entries& averaged, const Entries* within) {
    for (std::size_t i = 0; i < calculators_.size(); ++i) {
      calculators_[i]->reset();
      // Has to be set before entries are added, because the weight is fixed when a value is
      // stored.
      calculators_[i]->isWeighted = isWeighted_[i];
    }
    for (const Entry* entry : averaged) {
      if (hasPlanimetry(entry->homogenisedPosition)) {
        calculators_[0]->addEntry(*entry);
        calculators_[1]->addEntry(*entry);
      }
      if (hasHeight(entry->homogenisedPosition)) {
        calculators_[2]->addEntry(*entry);
      }
    }

    if (calculators_[0]->getCount() == 0) {
      // What no averaged entry contributes is removed from the system of the mean, so that later
      // tests don't compare it.
      mean_.system.systemKind = SystemKinds::heightOnly;
    }
    if (calculators_[2]->getCount() == 0) {
      mean_.system.heightKind = 0;
    } else if (mean_.system.heightKind == 0 && within) {
      const auto first = std::find_if(within->begin(), within->end(), [](const Entry* entry) {
        return hasHeight(entry->homogenisedPosition);
      });
      if (first != within->end()) {
        // A centre without a height may have been copied into mean_. If its neighbours have
        // heights, the kind is taken from them again.
        mean_.system.heightKind = (*first)->homogenisedPosition.system.heightKind;
      }
    }
    if (hasPlanimetry(mean_)) {
      mean_.point.x = calculators_[0]->getMean();
      mean_.point.y = calculators_[1]->getMean();
    }
    mean_.point.z = hasHeight(mean_) ? calculators_[2]->getMean() : 0;
  }

  // The entries that are near enough to the position: none to one that can't be compared. Forced
  // ones may be spared the test.
  Entries withinLimits(const PositionC& position, const Entries& entries, bool spareForced) {
    PositionC centre;
    // If this fails, the only entries that can pass are forced ones that are spared.
    const bool isComparable = comparison_.convert(position, centre);
    return select(entries, [&](const Entry* entry) {
      return (spareForced && isForced(entry)) ||
             (isComparable && !isTooFar(centre, *entry) &&
              !(centre.system.heightKind != 0 && isTooHighOrLow(centre, *entry)));
    });
  }
  bool isTooFar(const PositionC& centre, const Entry& entry) const {
    // Squares on both sides save the root: a limit of 2 and offsets of 3 and 4 compare 4 with 25.
    const double limit = manager_.getAvgLimitHorDist();
    return hasPlanimetry(entry.homogenisedPosition) &&
           isBeyond(limit * limit, squaredDistance(centre, entry.cachePosition));
  }
  bool isTooHighOrLow(const PositionC& centre, const Entry& entry) const {
    return hasHeight(entry.homogenisedPosition) &&
           isBeyond(manager_.getAvgLimitVertDist(),
                    std::fabs(centre.point.z - entry.cachePosition.point.z));
  }

  // The entry with the most others around it. The search starts with the first one, whatever its
  // state.
  Entry* bestCentre(const Entries& used) {
    const auto neighbours = [&](const Entry* entry) {
      // Forced entries are not spared here; otherwise they would count as neighbours of every
      // centre.
      return withinLimits(entry->homogenisedPosition, used, false).size();
    };
    Entry* best = entries_.front();
    std::size_t most = neighbours(best);
    for (Entry* entry : used) {
      if (entry == entries_.front()) {
        continue;
      }
      const std::size_t present = neighbours(entry);
      // With equal numbers bestOf decides. The entry is listed before the current best, so a
      // complete tie goes to the later one.
      if (present > most || (present == most && bestOf({entry, best}) == entry)) {
        best = entry;
        most = present;
      }
    }
    return best;
  }

  // ---- Results

  // An entry is compared with the mean in what both of them have.
  void storeResiduals() {
    PositionC centre;
    if (!comparison_.convert(mean_, centre)) {
      return;
    }
    // Entries marked as not comparable are left out, for their cache positions mean nothing.
    for (Entry* entry : select(entries_, isAvailable)) {
      if (hasPlanimetry(mean_) && hasPlanimetry(entry->homogenisedPosition)) {
        entry->diffPos = std::sqrt(squaredDistance(centre, entry->cachePosition));
        calculators_[0]->storeResidual(mean_, *entry);
        calculators_[1]->storeResidual(mean_, *entry);
        entry->resultState |= isTooFar(centre, *entry) ? Entry::beyondHorizontalLimit : 0;
      }
      if (hasHeight(mean_) && hasHeight(entry->homogenisedPosition)) {
        // Signed, unlike diffPos: negative when the entry is above the mean.
        entry->diffHgt = centre.point.z - entry->cachePosition.point.z;
        calculators_[2]->storeResidual(mean_, *entry);
        entry->resultState |= isTooHighOrLow(centre, *entry) ? Entry::beyondVerticalLimit : 0;
      }
    }
  }

  AverageManagerTypes::CalcInfoT count() const {
    AverageManagerTypes::CalcInfoT info;
    std::set<std::uint32_t> datumKinds, systemKinds;
    for (const Entry* entry : select(entries_, isUsed)) {
      ++info.ulNumUsed;
      info.ulNumWithinLimits += entry->resultState == 0 ? 1 : 0;
      // Taken from pointPosition, because checkSystems has already made the homogenised positions
      // agree in their kinds.
      datumKinds.insert(entry->pointPosition.system.datumKind);
      systemKinds.insert(entry->pointPosition.system.systemKind);
    }
    info.ulNumEntries = static_cast<std::uint32_t>(entries_.size());
    info.ulNumDatumKinds = static_cast<std::uint32_t>(datumKinds.size());
    info.ulNumSystemKinds = static_cast<std::uint32_t>(systemKinds.size());
    return info;
  }

  const AverageManagerC& manager_;
  Entries entries_;
  ComparisonSystemC comparison_;
  std::array<std::unique_ptr<AvrgOrdCalculatorC>, 3> calculators_;  // by ordinate, as below
  std::array<bool, 3> isWeighted_{};
  // Holds the working mean. computeMean can take planimetry or height away from its system, and
  // iterate may replace it by a copy of an entry.
  PositionC mean_;
};

}  // namespace

bool AverageManagerC::calculateAveragePosition(AveragePointListI* list, PositionC* result,
                                               CalcInfoT* info) const {
  requiredObject(result);
  Entries entries = requiredEntries(list);
  for (Entry* entry : entries) {
    entry->diffOrd[0] = entry->diffOrd[1] = entry->diffOrd[2] = 0;
    entry->diffPos = entry->diffHgt = 0;
    entry->resultState = 0;
    // A former calculation may have left this mark, which would keep the entry out of this one.
    // The other internal states are kept.
    entry->internalState &= ~Entry::notComparable;
  }
  return CalculationC(*this, std::move(entries)).run(*result, info);
}

}  // namespace ODM
