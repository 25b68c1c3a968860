// The coordinate system that positions are averaged in, and their way into it. Which conversions
// are possible depends on the job, so the systems of the entries are tried one after the other.
#include <algorithm>
#include <iterator>
#include <optional>

#include "object_layer/averaging/average_manager.h"
#include "object_layer/averaging/conversion.h"
#include "object_layer/core/raise.h"

namespace ODM {

namespace {

using Entry = AveragePointListEntryC;
using Entries = std::vector<Entry*>;
using System = CoordinateReferenceSystemC;

// ---- Preference

struct Kinds {
  std::uint32_t system, datum, height;
};

constexpr std::uint32_t ranks = 9;
constexpr Kinds preferred[][ranks] = {  // by datum; the most preferred system first
    {{2, 0, 1},
     {1, 0, 0},
     {3, 1, 2},
     {3, 1, 1},
     {2, 1, 1},
     {2, 1, 2},
     {1, 1, 1},
     {3, 2, 2},
     {3, 2, 1}},
    {{3, 1, 2},
     {3, 1, 1},
     {2, 1, 1},
     {2, 1, 2},
     {1, 1, 1},
     {2, 0, 1},
     {1, 0, 0},
     {3, 2, 2},
     {3, 2, 1}},
    {{3, 2, 2},
     {3, 2, 1},
     {3, 1, 2},
     {3, 1, 1},
     {2, 1, 1},
     {2, 1, 2},
     {1, 1, 1},
     {2, 0, 1},
     {1, 0, 0}}};

// A smaller rank is better.
std::uint32_t rankOf(const System& system, System::GeodeticDatumKindT datum, bool ignoreHeight) {
  std::uint32_t rank = 0;
  for (const Kinds& each : preferred[datum]) {
    if (each.system == system.systemKind && each.datum == system.datumKind &&
        (ignoreHeight || each.height == system.heightKind)) {
      break;
    }
    ++rank;
  }
  return rank;
}

// ---- Conversion of entries

bool isCartesian(const Entry& entry) {
  return entry.pointPosition.system.systemKind == SystemKinds::cartesian;
}

void setNotConverted(Entry& entry, bool flag) {
  entry.internalState &= ~Entry::notConverted;
  entry.internalState |= flag ? Entry::notConverted : 0;
}

// Cartesian ordinates do not divide into position and height: they are converted at once.
bool convertEntryPlanimetry(Entry& entry, const System& target, CVT::ConverterC& converter) {
  const bool isConverted = (isCartesian(entry) ? convertPosition : convertPlanimetry)(
      converter, entry.pointPosition, target, entry.homogenisedPosition);
  setNotConverted(entry, !isConverted);
  return isConverted;
}

// After the position. Without its height the entry keeps its position.
bool convertEntryHeight(Entry& entry, const System& target, CVT::ConverterC& converter) {
  if (isCartesian(entry) ||
      convertPosition(converter, entry.pointPosition, target, entry.homogenisedPosition)) {
    return true;
  }
  entry.homogenisedPosition.system.heightKind = 0;
  return false;
}

// ---- Choice of the target system

class TargetChoiceC {
public:
  TargetChoiceC(const Entries& entries, const TechPointCoordinateSystemFilterC* constraints,
                CVT::ConverterC& converter, System::GeodeticDatumKindT rankingDatum)
      : entries_(entries),
        constraints_(constraints),
        converter_(converter),
        rankingDatum_(rankingDatum) {}

  // Both leave the conversions into the chosen system in the caches. None when no entry offers a
  // system.
  std::optional<System> chooseSystem() {
    std::optional<System> best;
    std::uint32_t leastFailures = 0;
    for (const System& candidate : candidates()) {
      const std::uint32_t failures = tryPlanimetry(candidate);
      if (!best || failures < leastFailures ||
          (failures == leastFailures &&
           rankOf(candidate, rankingDatum_, true) < rankOf(*best, rankingDatum_, true))) {
        best = candidate;
        leastFailures = failures;
        for (Entry* entry : entries_) {
          const bool isConverted = (entry->internalState & Entry::notConverted) == 0;
          entry->cachePosition = isConverted ? entry->homogenisedPosition : PositionC();
          entry->isCacheLocal = false;
        }
      }
    }
    if (best) {
      for (Entry* entry : entries_) {  // back to the best one
        setNotConverted(*entry, entry->cachePosition.system.systemKind == SystemKinds::unset);
        entry->homogenisedPosition = entry->cachePosition;
      }
    }
    return best;
  }

  System::HeightKindT chooseHeightKind(const System& system) {
    System target = system;
    std::optional<System::HeightKindT> best;
    std::uint32_t leastFailures = 0;
    for (System::HeightKindT heightKind : heightKinds()) {
      target.heightKind = heightKind;
      const std::uint32_t failures = tryHeight(target);
      if (!best || failures < leastFailures ||
          (failures == leastFailures &&
           rankOf(target, rankingDatum_, false) < rankOf(system, rankingDatum_, false))) {
        best = heightKind;
        leastFailures = failures;
        for (Entry* entry : entries_) {
          const bool isConverted = (entry->internalState & Entry::notConverted) == 0;
          const PositionC& converted = entry->homogenisedPosition;
          entry->cachePosition.system.heightKind = isConverted ? converted.system.heightKind : 0;
          entry->cachePosition.point.z = isConverted ? converted.point.z : 0;
        }
      }
    }
    return best.value_or(0);
  }

private:
  static bool isOutside(const Entry& entry) {
    return (entry.internalState & Entry::outsideConstraints) != 0;
  }
  static bool isExcluded(const Entry& entry) { return (entry.tempStatus & Entry::excluded) != 0; }

  // Whether the entry may decide the target system.
  bool decides(const Entry& entry) const {
    return !isOutside(entry) && !isExcluded(entry) &&
           (!constraints_ || constraints_->meets_condition(entry.technicalPoint.ptr()));
  }

  std::vector<System> candidates() const {
    std::vector<System> found;
    for (const Entry* entry : entries_) {
      const System& system = entry->pointPosition.system;
      const bool isKnown = std::any_of(found.begin(), found.end(), [&](const System& each) {
        return isSameButHeight(each, system);
      });
      if (!isKnown && !isCartesian(*entry) && decides(*entry)) {
        found.push_back(system);
      }
    }
    return found;
  }

  // The one of the first entry with a height, then the others; empty when there is no height.
  std::vector<System::HeightKindT> heightKinds() const {
    for (const Entry* entry : entries_) {
      const System::HeightKindT first = entry->pointPosition.system.heightKind;
      if (first != 0 && (entry->internalState & Entry::notConverted) == 0 && decides(*entry)) {
        std::vector<System::HeightKindT> kinds{first};
        for (System::HeightKindT other : {1U, 2U}) {
          if (other != first) {
            kinds.push_back(other);
          }
        }
        return kinds;
      }
    }
    return {};
  }

  static bool isSameButHeight(const System& one, const System& other) {
    return one.systemKind == other.systemKind && one.datumKind == other.datumKind;
  }

  // These return how many entries would be missing in the mean.
  std::uint32_t tryPlanimetry(const System& target) {
    std::uint32_t failures = 0;
    for (Entry* entry : entries_) {
      setNotConverted(*entry, false);
      if (isOutside(*entry)) {
        continue;
      }
      bool isConverted = true;
      if (isSameButHeight(entry->pointPosition.system, target)) {
        entry->homogenisedPosition = entry->pointPosition;
      } else {
        isConverted = convertEntryPlanimetry(*entry, target, converter_);
      }
      failures += isExcluded(*entry) || !isConverted ? 1 : 0;
    }
    return failures;
  }
  std::uint32_t tryHeight(const System& target) {
    std::uint32_t failures = 0;
    for (Entry* entry : entries_) {
      if (isOutside(*entry)) {
        continue;
      }
      bool isConverted = true;
      if (entry->pointPosition.system.isEqual(target)) {
        entry->homogenisedPosition = entry->pointPosition;
      } else {
        isConverted = convertEntryHeight(*entry, target, converter_);
      }
      failures += isExcluded(*entry) || !isConverted ? 1 : 0;
    }
    return failures;
  }

  const Entries& entries_;
  const TechPointCoordinateSystemFilterC* constraints_;
  CVT::ConverterC& converter_;
  System::GeodeticDatumKindT rankingDatum_;
};

}  // namespace

void AverageManagerC::setPreferredDatum(GeodeticDatumKindT datum) {
  preferredDatum_ = datum;
  if (datum < std::size(preferred)) {
    rankingDatum_ = datum;
  }
}

CoordinateReferenceSystemC AverageManagerC::autoDetermineTargetCRS(
    AveragePointListI* list, const TechPointCoordinateSystemFilterC* constraints) const {
  const Entries entries = requiredEntries(list);
  CVT::ConverterC& converter = requiredObject(converter_);
  Entries eligible;
  std::copy_if(entries.begin(), entries.end(), std::back_inserter(eligible), [](Entry* entry) {
    return (entry->tempStatus & Entry::excluded) == 0 &&
           (entry->internalState & Entry::outsideConstraints) == 0;
  });
  if (eligible.empty()) {
    raise(ERR_No_Input);
  }
  const System& first = eligible.front()->pointPosition.system;
  if (eligible.size() == 1) {
    return first;
  }
  TargetChoiceC choice(entries, constraints, converter, rankingDatum_);
  std::optional<System> target = choice.chooseSystem();
  if (!target && first.systemKind == SystemKinds::cartesian) {  // no system to average in
    return {SystemKinds::ellipsoidal, first.datumKind, 1};
  }
  if (!target) {
    return first;
  }
  target->heightKind = choice.chooseHeightKind(*target);
  return *target;
}

std::uint32_t AverageManagerC::homogenizeAvrgPointList(AveragePointListI* list,
                                                       CoordinateReferenceSystemC target) const {
  const Entries entries = requiredEntries(list);
  CVT::ConverterC& converter = requiredObject(converter_);
  std::uint32_t failures = 0;
  for (Entry* entry : entries) {
    if (entry->pointPosition.system.isEqual(target)) {
      entry->homogenisedPosition = entry->pointPosition;
      setNotConverted(*entry, false);
    } else if (entry->cachePosition.system.isEqual(target) && !entry->isCacheLocal) {
      entry->homogenisedPosition = entry->cachePosition;
      setNotConverted(*entry, false);
    } else {
      failures += convertEntryPlanimetry(*entry, target, converter) ? 0 : 1;
      convertEntryHeight(*entry, target, converter);
    }
  }
  return failures;
}

}  // namespace ODM
