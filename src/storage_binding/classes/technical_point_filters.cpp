/*
 * Translates the object layer's filters for technical points into what a storage search
 * understands. selectTechnicalPoints gives selectWith one function per kind of filter; these share
 * the KV7_PNTFILTER inside the selection, or narrow the selection itself by key values. Lists that
 * the library filter only points to are handed to selection.keep, so that they outlive the
 * function that made them. completeTechnicalPoints has to come last: it limits the search to
 * records with a position and picks the way of searching from what the other functions have set.
 */
#include "storage_binding/classes/technical_point_filters.h"

#include <algorithm>
#include <cstring>

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point_filters.h"
#include "storage_binding/conversions.h"
#include "storage_library/schema/record_values.h"

namespace ODM {

namespace {

// Modes of the library's filters.
constexpr std::uint32_t listedOnly = 1;
constexpr std::uint32_t allButListed = 2;
constexpr std::uint32_t allBits = 1;

KV7_PNTFILTER& libraryFilter(SelectionC& selection) {
  return selection.inLibrary<KV7_PNTFILTER>();
}

void selectId(const TechPointIdFilterC& filter, SelectionC& selection) {
  // An empty id sets no condition; it does not look for points with an empty id.
  if (*filter.getComparisonString() == 0) {
    return;
  }
  // An array cannot be the element of a vector, so it is wrapped. pointIds then points to the
  // whole array of 49 characters inside the kept element, not to the local id.
  struct IdT {
    char text[49] = {};
  };
  IdT id;
  putText(id.text, filter.getComparisonString());
  if (filter.getUseWildcardsFlag()) {
    // The whole buffer is copied, including the zeros behind the text, so idPattern needs room for
    // at least 49 bytes.
    std::memcpy(libraryFilter(selection).idPattern, id.text, sizeof id.text);
  } else {
    libraryFilter(selection).pointCount = 1;
    libraryFilter(selection).pointIds = &selection.keep(std::vector{id})->text;
    // An exact id matches few records, so the search is also pointed to the order by point id. A
    // pattern gets no such hint.
    selection.few(TechnicalPointTypes::SC_POINT_ID);
  }
}

void selectMainPoints(const TechPointMainPointFilterC&, SelectionC& selection) {
  // completeTechnicalPoints reads this as well: with it the list of datums stays in force and the
  // spatial order is not asked for.
  libraryFilter(selection).mainOnly = 1;
  libraryFilter(selection).fullMainChoice = 1;
}

void selectIdRange(const TechPointIdRangeFilterC& filter, SelectionC& selection) {
  if (*filter.getStartPointId() == 0 && *filter.getEndPointId() == 0) {
    return;
  }
  // The last one of 16 bits stands for the end of all ids, also of those with characters behind it.
  const WStringC<16> end(filter.getEndPointId());
  KV7_IDRANGE range;
  putText(range.first, filter.getStartPointId());
  putText(range.last, std::wcscmp(end.wcstr(), L"\xFFFF") == 0 ? L"" : end.wcstr());
  libraryFilter(selection).idRangeCount = 1;
  libraryFilter(selection).idRanges = selection.keep(std::vector{range});
}

void selectStatus(const TechPointStatusFilterC& filter, SelectionC& selection) {
  constexpr std::uint32_t known = 0x23F;
  KV7_PNTFILTER& points = libraryFilter(selection);
  selectBits(filter.getPositiveMask(), known, true, points.positiveStatusMode,
             points.positiveStatusMask);
  selectBits(filter.getNegativeMask(), known, false, points.negativeStatusMode,
             points.negativeStatusMask);
}

void selectClasses(const TechPointCoordinateClassFilterC& filter, SelectionC& selection) {
  constexpr std::uint8_t classes[] = {50, 15, 20, 25, 30, 35, 40, 45};  // from the lowest bit on
  const std::uint32_t mask = filter.getCoordinateClass();
  if (mask == 0) {
    return;
  }
  // Checked before the library filter is touched, so an unknown bit leaves no half-filled list
  // behind.
  if ((mask & ~TechPointCoordinateClassFilterC::all) != 0) {
    raise(ERR_Invalid_Enum_Value);
  }
  KV7_PNTFILTER& points = libraryFilter(selection);
  points.classMode = listedOnly;
  // Counting from zero again means that a second filter of this kind replaces the list of the
  // first instead of adding to it.
  points.classCount = 0;
  // The place in the table is the number of the bit: a mask of 0x05 has bits 0 and 2 set and gives
  // the classes 50 and 20, with a count of 2.
  for (std::size_t bit = 0; bit < std::size(classes); ++bit) {
    if ((mask >> bit & 1) != 0) {
      points.classes[points.classCount++] = classes[bit];
    }
  }
}

void selectSystem(const TechPointCoordinateSystemFilterC& filter, SelectionC& selection) {
  const CoordinateReferenceSystemC& system = filter.getCoordinateReferenceSystem();
  KV7_PNTFILTER& points = libraryFilter(selection);
  // Height, system and datum are independent conditions. One that is to be ignored leaves its mode
  // and list as they were.
  if (!filter.getIgnoreHeightKindFlag()) {
    points.heightMode = listedOnly;
    points.heightCount = 1;
    points.heights[0] = static_cast<std::uint8_t>(system.heightKind);
  }
  if (!filter.getIgnoreSystemKindFlag()) {
    points.systemMode = listedOnly;
    points.systemCount = 1;
    points.systems[0] = static_cast<std::uint8_t>(system.systemKind);
  }
  if (!filter.getIgnoreDatumKindFlag()) {
    points.datumMode = listedOnly;
    points.datumCount = 1;
    points.datums[0] = static_cast<std::uint8_t>(system.datumKind);
    // The datum is also required of the records directly, because completeTechnicalPoints empties
    // the library's list of datums unless only main points are wanted. Without this line the
    // condition would then be lost.
    selection.equal<datumKind>(points.datums[0]);
  }
}

void selectTimes(const TechPointTimeRangeFilterC& filter, SelectionC& selection) {
  const KV7_TIMERANGE range{filter.getStartDateTime(), filter.getEndDateTime()};
  libraryFilter(selection).timeRangeCount = 1;
  libraryFilter(selection).timeRanges = selection.keep(std::vector{range});
}

void selectApplication(const TechPointApplicationFilterC& filter, SelectionC& selection) {
  const d_RefC<ApplicationC>& application = filter.getApplication();
  const std::uint32_t number = numberOf(application);
  if (number == 0 && !application.is_null()) {  // a new one, which nothing stored refers to
    selection.nothing();
  } else {
    // A number of 0 gets here only with a null reference and then finds the records whose
    // application number is 0.
    selection.equal<applicationNumber>(number);
  }
}

// An empty list asks for nothing.
void selectCodeGroups(const TechPointCodeGroupFilterC& filter, SelectionC& selection) {
  if (filter.getCount() != 0) {
    libraryFilter(selection).codeGroupCount = filter.getCount();
    libraryFilter(selection).codeGroups =
        selection.keep(numbersOf(filter, &TechPointCodeGroupFilterC::getCodeGroupAt));
  }
}

void selectCodes(const TechPointCodeDescriptorFilterC& filter, SelectionC& selection) {
  if (filter.getCount() != 0) {
    libraryFilter(selection).codeDescriptorCount = filter.getCount();
    libraryFilter(selection).codeDescriptors =
        selection.keep(numbersOf(filter, &TechPointCodeDescriptorFilterC::getCodeDescriptorAt));
  }
}

void selectRectangles(const TechPointRectangleFilterC& filter, SelectionC& selection) {
  if (filter.checkConsistency() == TechPointRectangleFilterC::CR_Unsuitable_System) {
    raise(ERR_Wrong_Coordinate_System);
  }
  KV7_PNTFILTER& points = libraryFilter(selection);
  const std::uint32_t appended = filter.getNumOfRectangles();
  if (appended > std::size(points.rectangles)) {
    raise(ERR_Null_Pointer);
  }
  // With no rectangle appended the loop still runs once and takes the filter's single rectangle.
  // With three appended, places 0 to 2 are filled by getRectangleAt. Place 0 is thus set in either
  // case, which the checks at the end of the translation rely on.
  for (std::uint32_t i = 0; i < std::max(appended, 1U); ++i) {
    RectangleC rectangle = filter.getRectangle();
    if (appended != 0) {
      (void)filter.getRectangleAt(i, &rectangle);
    }
    points.rectangles[i].isSet = 1;
    putRectangle(points.rectangles[i].rectangle, rectangle);
  }
}

void sortByDistance(const TechPointDistanceSortFilterC& filter, SelectionC& selection) {
  if (filter.checkConsistency() == TechPointRectangleFilterC::CR_Unsuitable_System) {
    raise(ERR_Wrong_Coordinate_System);
  }
  KV7_DISTANCESORT& sort = libraryFilter(selection).distanceSort;
  putSystem(sort, filter.getCRS());
  putPoint(sort.point, filter.getReferencePoint());
  sort.isOn = 1;
}

void selectInstruments(const TechPointInstrumentGroupFilterC& filter, SelectionC& selection) {
  const std::uint32_t count = filter.getCount();
  if (count == 0) {
    return;
  }
  KV7_PNTFILTER& points = libraryFilter(selection);
  // Too many groups raise an error rather than being cut off, since a shortened list would change
  // the meaning of the search, above all when it excludes.
  if (count > std::size(points.instrumentGroups)) {
    raise(ERR_Too_Many_Filter_Values);
  }
  points.instrumentGroupMode = filter.getExclusionMode() ? allButListed : listedOnly;
  points.instrumentGroupCount = static_cast<std::uint16_t>(count);
  for (std::uint32_t i = 0; i < count; ++i) {
    points.instrumentGroups[i] = static_cast<std::uint8_t>(filter.getInstrumentGroupAt(i));
  }
}

// A search on the map is one in one system.
bool hasAreasInSeveralSystems(const KV7_PNTFILTER& points) {
  const KV7_RECTANGLE& first = points.rectangles[0].rectangle;
  // Comparing with the first rectangle is enough, as places are filled from 0 on. Unset places are
  // skipped, so without rectangles the answer is false.
  return std::ranges::any_of(points.rectangles, [&](const KV7_FILTERRECTANGLE& each) {
    return each.isSet != 0 &&
           (each.rectangle.CSysK != first.CSysK || each.rectangle.DatmK != first.DatmK);
  });
}

bool hasStatusFilter(const AnyFilterC& filter) {
  // A filter with a list of others is judged by its members, to whatever depth; only one without a
  // list is judged by its own type. An empty list gives false.
  const AnyFilterC::Filters* const filters = filter.getFilters();
  return filters ? std::ranges::any_of(
                       *filters, [](const AnyFilterC* each) { return hasStatusFilter(*each); })
                 : filter.getFilterType() == TechPointStatusFilterC::kind;
}

}  // namespace

bool selectTechnicalPoints(const AnyFilterC& filter, SelectionC& selection) {
  return selectWith(filter, selection, selectId, selectStatus, selectClasses, selectMainPoints,
                    selectIdRange, selectSystem, selectTimes, selectApplication, selectCodeGroups,
                    selectCodes, selectRectangles, sortByDistance, selectInstruments);
}

void completeTechnicalPoints(SelectionC& selection, const AnyFilterC* filter) {
  if (!filter) {
    // Without a filter the condition is a test on the raw record, which therefore has to be a
    // KV7_PNTCOORD. It passes over records that hold an abstract point but no position.
    selection.only([](const void* record) {
      const KV7_PNTINFO& info = static_cast<const KV7_PNTCOORD*>(record)->info;
      return (info.InfFlg & surveyjob::storage::hasCoordinate) != 0;
    });
    return;
  }
  libraryFilter(selection).positiveInfoMode = allBits;
  libraryFilter(selection).positiveInfoMask = surveyjob::storage::hasCoordinate;
  // If the caller says nothing about the status, the masks of a default-constructed status filter
  // apply. A status filter nested deeper in the given one counts as the caller's own and prevents
  // this.
  if (!hasStatusFilter(*filter)) {
    selectStatus(TechPointStatusFilterC(), selection);
  }
  KV7_PNTFILTER& points = libraryFilter(selection);
  if (points.mainOnly == 0) {  // the library's list of datums would give one position of each point
    points.datumMode = 0;
    points.datumCount = 0;
    points.datums[0] = 0;
  }
  // Rectangles in different systems keep the search off the map unless a distance sort is on.
  // Otherwise the spatial order is preferred as soon as the first rectangle is set and not only
  // main points are wanted; a distance sort without rectangles does not ask for it.
  if (hasAreasInSeveralSystems(points) && points.distanceSort.isOn == 0) {
    selection.stayOffMap();
  } else if (points.rectangles[0].isSet != 0 && points.mainOnly == 0) {
    selection.few(TechnicalPointTypes::SC_SPATIAL);
  }
}

}  // namespace ODM
