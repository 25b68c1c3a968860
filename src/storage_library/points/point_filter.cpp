/*
 * Decides whether a point passes the job's filter by testing one group of conditions after another
 * and stopping at the first that fails. passesPointFilter leads: numbers, ids, codes and info
 * masks come first, then, unless only the point's info is read, the masks, kinds, time and place
 * of the coordinate. The groups are joined by "and", while within a list of ranges or areas one
 * match is enough. Nothing is stored, so each answer follows the filter as it stands at the call.
 */
#include "storage_library/points/point_filter.h"

#include <cstring>

#include "storage_library/records/iteration.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

// An id as it is compared: copied out of its fixed array and cut at the end of its first line.
// Arrays of different sizes thus become comparable, and what stands on later lines makes no
// difference.
struct Id {
  char text[54];

  template <std::size_t size>
  explicit Id(const char (&id)[size]) {
    copyText(text, id, size);
    text[KV7_firstLineLength(text)] = 0;
  }
  int compare(const Id& other) const { return std::strcmp(text, other.text); }
};

bool hasListedId(const KV7_PNTFILTER& filter, const Id& id) {
  return !filter.pointIds ||
         std::any_of(filter.pointIds, filter.pointIds + filter.pointCount,
                     [&](const char(&listed)[49]) { return id.compare(Id(listed)) == 0; });
}

bool isInRange(const KV7_PNTFILTER& filter, const Id& id) {
  return std::any_of(filter.idRanges, filter.idRanges + filter.idRangeCount,
                     [&](const KV7_IDRANGE& range) {
                       // Both ends belong to the range, and an empty last id leaves it open
                       // upwards: from "B" to "" accepts "B" and "C7" but not "A9". The order is
                       // that of the bytes, so "P10" comes before "P2".
                       return id.compare(Id(range.first)) >= 0 &&
                              (range.last[0] == 0 || id.compare(Id(range.last)) <= 0);
                     });
}

bool hasAcceptedId(const KV7_PNTFILTER& filter, const KV7_PNTINFO& info) {
  if (filter.pointCount == 0 && filter.idRangeCount == 0 && filter.idPattern[0] == 0) {
    return true;
  }
  const Id id(info.PointID);
  // pointCount serves both lists. When numbers are given it counts those, and the listed ids are
  // not looked at.
  if (filter.pointCount != 0 && !filter.pointNumbers && !hasListedId(filter, id)) {
    return false;
  }
  // Ranges and pattern must both agree where both are given. A range count without an array
  // accepts no id.
  return (filter.idRangeCount == 0 || (filter.idRanges && isInRange(filter, id))) &&
         (filter.idPattern[0] == 0 || matchesPattern(Id(filter.idPattern).text, id.text));
}

/// The lists in which an empty one counts as if it held every value.
template <class List>
bool passesKinds(std::uint32_t mode, const List& values, std::size_t count, std::uint32_t value) {
  // Mode 0 accepts all, mode 1 what is listed, any other mode what is not. With the list 3, 5 the
  // value 3 passes in mode 1 and fails in mode 2. An empty list counts as a match, so mode 1 then
  // accepts every value and mode 2 none.
  const bool isFound = count == 0 || isListed(values, count, value);
  return mode == 0 || isFound == (mode == 1);
}

bool hasAcceptedKinds(const KV7_PNTFILTER& filter, const KV7_COORD& coord) {
  // A datum mode whose first datum is 0 does not count on its own; a class mode counts even with
  // an empty list.
  const bool hasLists = (filter.datumMode != 0 || filter.classMode != 0) &&
                        (filter.datums[0] != 0 || filter.classMode != 0);
  if (filter.mainOnly == 0 && hasLists) {
    if ((filter.datumMode != 0 &&
         !passesList(filter.datumMode, filter.datums, filter.datumCount, coord.DatmK)) ||
        (filter.classMode != 0 &&
         !passesList(filter.classMode, filter.classes, filter.classCount, coord.coordinateClass))) {
      return false;
    }
  }
  return passesKinds(filter.systemMode, filter.systems, filter.systemCount, coord.CSysK) &&
         passesKinds(filter.heightMode, filter.heights, filter.heightCount, coord.HghtK) &&
         passesKinds(filter.instrumentGroupMode, filter.instrumentGroups,
                     filter.instrumentGroupCount, coord.instrumentGroup) &&
         passesKinds(filter.attribute2Mode, filter.attribute2Values, filter.attribute2Count,
                     coord.attribute2);
}

bool hasAcceptedTime(const KV7_PNTFILTER& filter, double time) {
  // Both ends of a time range belong to it. A count without an array accepts no time.
  return filter.timeRangeCount == 0 ||
         (filter.timeRanges &&
          std::any_of(
              filter.timeRanges, filter.timeRanges + filter.timeRangeCount,
              [&](const KV7_TIMERANGE& range) { return range.from <= time && time <= range.to; }));
}

/// The next character of a UTF-8 text.
const char* behindCharacter(const char* text) {
  // The text must not be at its end, since the first byte is passed unseen. Bytes of the form
  // 10xxxxxx continue a character, so C3 A9 is passed as one; the closing zero is no such byte and
  // stops the loop.
  ++text;
  while ((*text & 0xC0) == 0x80) {
    ++text;
  }
  return text;
}

}  // namespace

bool isInAreas(std::span<const KV7_FILTERRECTANGLE> areas, const KV7_COORD& coord) {
  const auto isBetween = [](double a, double value, double b) {
    return (a <= value && value <= b) || (b <= value && value <= a);
  };
  return std::ranges::none_of(areas, isSet) ||
         std::ranges::any_of(areas, [&](const KV7_FILTERRECTANGLE& slot) {
           const KV7_RECTANGLE& area = slot.rectangle;
           // Numbers are compared only within the same system and datum. Once any area is set, a
           // coordinate of the class without place lies in none.
           return isSet(slot) && area.CSysK == coord.CSysK && area.DatmK == coord.DatmK &&
                  coord.coordinateClass != classWithoutPlace &&
                  isBetween(area.first.X, coord.X, area.second.X) &&
                  isBetween(area.first.Y, coord.Y, area.second.Y);
         });
}

bool matchesPattern(const char* pattern, const char* text) {
  // Only the last star is remembered, as an earlier one gains nothing by a longer run. For "A*1"
  // and "A11" the star first takes nothing and the first 1 matches, but text is left over; so the
  // star takes that 1, and the second one completes the match.
  const char* afterStar = nullptr;
  const char* retry = nullptr;
  while (*text != 0) {
    if (*pattern == '*') {
      afterStar = ++pattern;
      retry = text;
    } else if (*pattern == '?') {
      ++pattern;
      text = behindCharacter(text);
    } else if (*pattern == *text) {
      ++pattern;
      ++text;
    } else if (afterStar) {  // the run takes one character more
      retry = behindCharacter(retry);
      pattern = afterStar;
      text = retry;
    } else {
      return false;
    }
  }
  // Stars left at the end match an empty run; anything else left over means that the text was too
  // short.
  while (*pattern == '*') {
    ++pattern;
  }
  return *pattern == 0;
}

bool passesPointFilter(Job& job, KV7_RECTYPE readAs, const KV7_PNTCOORD& point) {
  const auto& [filter, isOn] = filtersOf(job).points;
  if (isOn == 0) {
    return true;
  }
  const bool hasInfo = readAs != KV7_RECTYPE::Coordinate;
  const bool hasCoordinate = readAs != KV7_RECTYPE::PointInfo;
  const KV7_COORD& coord = point.coord;

  if (filter.pointCount != 0 && filter.pointNumbers &&
      !isListed(std::span(filter.pointNumbers, filter.pointCount), filter.pointCount,
                hasInfo ? point.info.APntNum : coord.PntNum)) {
    return false;
  }
  if (hasInfo && !hasAcceptedId(filter, point.info)) {
    return false;
  }
  // Without an array the span gets length 0, whatever the count says, so that a null pointer is
  // never read through.
  const std::span codes(filter.codeDescriptors,
                        filter.codeDescriptors ? filter.codeDescriptorCount : 0);
  const std::span groups(filter.codeGroups, filter.codeGroups ? filter.codeGroupCount : 0);
  const bool isOwner = !hasCoordinate || coord.APntNum == 0;  // there may be no coordinate yet
  if (!hasCode(job, ownerPoint, isOwner ? point.info.APntNum : coord.APntNum, codes, groups)) {
    return false;
  }
  if (hasInfo && !passesMasks(point.info.InfFlg, filter.positiveInfoMode, filter.positiveInfoMask,
                              filter.negativeInfoMode, filter.negativeInfoMask)) {
    return false;
  }
  // Of a point read without its coordinate, the conditions below would test values that do not
  // count.
  if (!hasCoordinate) {
    return true;
  }
  if (!passesMasks(coord.flags, filter.positiveFlagsMode, filter.positiveFlagsMask,
                   filter.negativeFlagsMode, filter.negativeFlagsMask) ||
      !passesMasks(coord.status, filter.positiveStatusMode, filter.positiveStatusMask,
                   filter.negativeStatusMode, filter.negativeStatusMask) ||
      !hasAcceptedKinds(filter, coord) || !hasAcceptedTime(filter, coord.Time)) {
    return false;
  }
  // A search on the map has compared the places already.
  return currentIndex(job, readAs) == mapIndex || isInAreas(filter.rectangles, coord);
}

}  // namespace surveyjob::storage
